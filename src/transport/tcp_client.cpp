#include "transport/tcp_client.h"

#include "runtime/address.h"
#include "transport/socket_calls.h"

TPTCPClient::TPTCPClient(ITPListener* pOwner, uint32_t nEngineId)
    : TPPortContext(ETransport::kTcp, pOwner, nEngineId) {}

TPTCPClient::TPTCPClient(ITPListener* pOwner, uint32_t nEngineId, int32_t nConnId, CFileDescriptor socket,
                         const CNetAddress& peer)
    : TPPortContext(pOwner, nEngineId, nConnId, std::move(socket), peer) {}

int32_t TPTCPClient::BeginConnect(const CNetAddress& peer, int32_t nConnectFailed, CFileDescriptor& socket) {
    if (const int32_t nResult = CheckOpen()) return nResult;
    socket = MakeTcpSocket();
    if (!socket) return kTransportFailed;
    const CNetAddress local = GetBindAddress();
    if (local.nPort != 0 && !BindSocket(socket.Get(), local)) return kTransportBindFailed;
    return StartConnect(socket.Get(), peer) ? kTransportDone : nConnectFailed;
}

int32_t TPTCPClient::Open(const char* szPeer, uint16_t nPeerPort) {
    const CNetAddress peer{TextToIpv4(szPeer), nPeerPort};
    CFileDescriptor socket;
    const int32_t nResult = BeginConnect(peer, kTransportPostFailed, socket);
    return nResult == kTransportDone ? StartConnecting(std::move(socket), peer) : nResult;
}

int32_t TPTCPClient::Connect(const char* szPeer, uint16_t nPeerPort, int32_t nWaitMs) {
    const CNetAddress peer{TextToIpv4(szPeer), nPeerPort};
    CFileDescriptor socket;
    const int32_t nResult = BeginConnect(peer, kTransportNotConnected, socket);
    if (nResult != kTransportDone) return nResult;
    if (!WaitConnected(socket.Get(), std::chrono::milliseconds(nWaitMs))) return kTransportNotConnected;
    return StartReceiving(std::move(socket), peer);
}

int32_t TPTCPClient::BindConnect(const char* szLocal, uint16_t nLocalPort, const char* szPeer, uint16_t nPeerPort) {
    constexpr int32_t kWaitMs = 1500;
    SetBindAddress({TextToIpv4(szLocal), nLocalPort});
    return Connect(szPeer, nPeerPort, kWaitMs);
}
