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
    std::string GetName(size_t nInterface) const;  // empty when there is none

    // Whether the texts can stand in the lists.
    static bool CanWrite(std::span<const QVNET_NET_IF, 2> changed);
    // For interfaces that were shown while a list was missing: what the application has left as it was shown, now and
    // in its former set, gets the device's values.
    void FillGaps(std::span<const QVNET_NET_IF, 2> shown, std::span<const QVNET_NET_IF, 2> former,
                  std::span<QVNET_NET_IF, 2> changed) const;
    // Writes the lists that were read. Interfaces that aren't shown keep what they have.
    void Write(const CConfigCall& call, std::span<const QVNET_NET_IF, 2> changed);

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
    void WriteList(const CConfigCall& call);
    void WriteDhcp(const CConfigCall& call);

    CAbilities m_abilities{};
    bool m_bWhole = true;
    std::vector<CInterface> m_interfaces;
    std::vector<std::string> m_list;  // records as the device has them; empty when it has no such list
    bool m_bDhcp = false;             // the next one was read
    std::vector<std::string> m_dhcp;
    std::string m_strDefault;
};
