// The network interfaces of a device. It tells them in up to four places: its main network block, which has the address
// of one, and three lists, which only some devices have.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "config/abilities.h"
#include "config/config_call.h"
#include "qvnet/network_config.h"

class CNetInterfaces {
  public:
    // Asks for the lists. One that the device doesn't have, or that can't be read, is left out.
    CNetInterfaces(const CConfigCall& call, std::span<const uint8_t> mainBlock);

    void Show(std::span<QVNET_NET_IF, 2> shown) const;
    bool IsWhole() const { return m_bWhole; }      // every list that the device has could be read
    bool KnowsNames() const { return m_bNames; }   // the one with their names could
    std::string GetName(size_t nInterface) const;  // empty when there is none
    bool KnowsDefault() const { return !m_strDefault.empty(); }

    // Without their names the first has the usual one, which may be another's. Forgets it then.
    void ForgetGuess();

    // Whether the texts can stand in the lists.
    static bool CanWrite(std::span<const QVNET_NET_IF, 2> changed);
    // After a get that has missed a list: what the application has left as it knows it gets the device's values.
    void KeepUnchanged(std::span<const QVNET_NET_IF, 2> known, std::span<QVNET_NET_IF, 2> changed) const;
    // Writes the lists that were read. Interfaces that aren't shown keep what they have.
    void Write(const CConfigCall& call, std::span<const QVNET_NET_IF, 2> known,
               std::span<const QVNET_NET_IF, 2> changed);
    // Whether that has brought to the device what the application wanted to be other than it knew it. The address of
    // the main interface is also in the main block.
    bool HasWritten(std::span<const QVNET_NET_IF, 2> known, std::span<const QVNET_NET_IF, 2> wanted) const;

    // The main interface's part of the main block: its address, unless that is empty.
    [[nodiscard]] static bool WriteMain(std::span<uint8_t> mainBlock, std::span<const QVNET_NET_IF, 2> changed);

    struct CInterface {
        char szName[64];
        char szDuplex[16];
        char szSpeed[16];
        QVNET_NET_IF shown;
    };

  private:
    bool QueryList(const CConfigCall& call, CBlockPlace place, std::string& strList);
    void ReadList(const CConfigCall& call);
    void ReadDefaults(const CConfigCall& call);
    void ReadDhcp(const CConfigCall& call);
    bool WriteList(const CConfigCall& call);
    bool WriteDhcp(const CConfigCall& call);

    CAbilities m_abilities{};
    bool m_bWhole = true;
    bool m_bNames = true;
    std::vector<CInterface> m_interfaces;
    std::vector<std::string> m_list;  // records as the device has them; empty when it has no such list
    bool m_bDhcp = false;             // the next one was read
    std::vector<std::string> m_dhcp;
    std::string m_strDefault;

    // The device has taken them.
    bool m_bListWritten = false;
    bool m_bDefaultWritten = false;
    bool m_bDhcpWritten = false;
};
