#include "transport/sdk_clients.h"

#include <algorithm>

#include "message/inner_messages.h"
#include "runtime/address.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"

namespace {

std::span<const uint8_t> SkipPrefix(std::span<const uint8_t> datagram) {
    constexpr size_t kMediaPrefix = 8;
    return datagram.subspan(std::min(kMediaPrefix, datagram.size()));
}

}  // namespace

int32_t CSDKTcpClient::onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress&) {
    if (m_delivery.OnData(data) != CCommHelper::kBroken) return 0;
    SetRecvPaused(true);  // what follows makes no sense either
    Disconnect(kPeerGone);
    return 0;
}

int32_t CSDKTcpClient::onSendDataAck(uint32_t, int32_t nConnId, int32_t, bool bSuccess) {
    if (!bSuccess) WriteLog("CSDKTcpClient::onSendDataAck FAIL, conid = %d", nConnId);
    return 0;
}

int32_t CSDKTcpClient::onConnect(uint32_t nEngineId, int32_t, const CNetAddress&, bool bSuccess) {
    m_delivery.OnRecvPdu(AX_OS::MakeRef<CInterOnConnect>(nEngineId, m_delivery.GetClientId(), bSuccess));
    return 0;
}

int32_t CSDKTcpClient::onDisconnect(uint32_t nEngineId, int32_t nConnId) {
    CPduSocket::onDisconnect(nEngineId, nConnId);
    const uint32_t nClientId = m_delivery.GetClientId();
    WriteLog("CSDKTcpClient::onDisconnect, m_nConState = %u, m_nClientId = %u", m_nConState.exchange(1), nClientId);
    m_delivery.OnRecvPdu(AX_OS::MakeRef<CInterOnDisconnect>(nEngineId, nClientId));
    return 0;
}

int32_t CSDKUdpClient::onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress&) {
    DeliverDatagram(SkipPrefix(data));
    return 0;
}

// Each datagram stands alone: what one sender leaves unfinished mustn't swallow the answer of the next.
int32_t CSDKBroadcast::onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress&) {
    m_delivery.OnData(data);
    m_delivery.Reset();
    return 0;
}

void ScramblePnp(std::span<uint8_t> data) {
    const std::string strKey = GetSetting("pnp.key", "QVNET_PLUG_AND_PLAY_01");
    for (size_t i = 0; i < data.size() && !strKey.empty(); ++i)
        data[i] ^= static_cast<uint8_t>(strKey[i % strKey.size()]);
}

CPNPBroadcast::Datagrams CPNPBroadcast::GetDevices() {
    std::lock_guard lock(m_mutex);
    return std::exchange(m_datagrams, {});
}

int32_t CPNPBroadcast::onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress&) {
    auto datagram = CAutoBuffer::CreateCopy(static_cast<int32_t>(data.size()), data.data());
    if (!datagram) return 0;
    ScramblePnp({datagram->GetData(), data.size()});
    constexpr size_t kMaxWaiting = 4096;  // anybody on the network may send
    std::lock_guard lock(m_mutex);
    if (m_datagrams.size() < kMaxWaiting) m_datagrams.push_back(std::move(datagram));
    return 0;
}

int32_t CSDKMulticast::onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress& source) {
    if (Ipv4ToText(source.nAddress) == m_strSource) DeliverDatagram(SkipPrefix(data));
    return 0;
}
