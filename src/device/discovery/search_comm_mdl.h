// Finds devices on the local network, and reads and changes their network settings without a login.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

#include "device/discovery/discovery_mdl.h"
#include "protocol/search_messages.h"
#include "qvnet/device_search.h"

class CSearchCommMdl final : public CDiscoveryMdl {
  public:
    // Fills the buffer with records; the length is theirs. False when nothing could be sent.
    bool SearchDevices(int32_t nMethod, uint32_t nWaitMs, std::span<uint8_t> buffer, size_t& nLength);

    // The check of a password, reading and writing. The outcome stands in the record; false when nothing could be sent.
    bool SetDvrConfigOverNet(SearchNetConfigRecord& record);
    bool SetDvrConfigOverNetEx(SearchNetConfigRecord& record, SearchNetBlock& block);
    bool SetDvrConfigOverNetV2(SearchNetConfigRecord& record, const SearchNetBlock& block);

    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override;

  private:
    static constexpr Ports kUsualPorts{6061, 6060};

    bool SearchOwnProtocol(int32_t nMethod, uint32_t nWaitMs, std::span<uint8_t> buffer, size_t& nLength);
    bool OnvifProbe(std::span<uint8_t> buffer, size_t& nLength);

    // Hands each answer of that class to a function, until it says that it has what it needs. Nothing is kept.
    template <class Answer, class Take>
    bool Ask(CSearchPDU& request, Ports ports, uint32_t nWaitMs, Take take);

    // Set before a link opens, and called one at a time while it is open.
    std::function<bool(const CoreFrame::CPduRef&)> m_take;
};
