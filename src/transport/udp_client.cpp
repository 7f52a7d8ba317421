#include "transport/udp_client.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include "platform/host_address.h"
#include "runtime/address.h"
#include "runtime/settings.h"
#include "runtime/threads.h"
#include "transport/socket_calls.h"
#include "transport/socket_engine.h"

namespace {

// A network of cameras often has no gateway, and then the system finds no way for a broadcast to everybody.
void FindWayForBroadcast(int nSocket, const CNetAddress& target) {
    const CFileDescriptor probe = MakeUdpSocket();
    SetOption(probe.Get(), SOL_SOCKET, SO_BROADCAST, 1);
    if (StartConnect(probe.Get(), target)) return;
    SetOption(nSocket, IPPROTO_IP, IP_UNICAST_IF, static_cast<int>(htonl(GetFirstHostInterface().nIndex)));
}

// On the interface that has the local address, if one is given.
bool JoinGroup(int nSocket, uint32_t nGroup, uint32_t nLocal) {
    ip_mreqn membership{};
    membership.imr_multiaddr.s_addr = nGroup;
    membership.imr_address.s_addr = nLocal;
    const auto join = [&] {
        return setsockopt(nSocket, IPPROTO_IP, IP_ADD_MEMBERSHIP, &membership, sizeof(membership)) == 0;
    };
    if (!SetOption(nSocket, IPPROTO_IP, IP_MULTICAST_ALL, 0)) return false;
    if (join()) return true;
    if (nLocal != 0) return false;
    membership.imr_ifindex = GetFirstHostInterface().nIndex;  // again there may be no gateway
    return join();
}

}  // namespace

int32_t TPUDPClient::Open(const char* szPeer, uint16_t nPeerPort) {
    if (const int32_t nResult = CheckOpen()) return nResult;
    CFileDescriptor socket = MakeUdpSocket();
    if (!socket) return kTransportFailed;
    if (GetBindAddress().nPort == 0) {
        if (const int32_t nResult = BindToFreePort(socket.Get())) return nResult;
    } else if (!BindSocket(socket.Get(), GetBindAddress())) {
        return kTransportBindFailed;
    }
    return StartReceiving(std::move(socket), {TextToIpv4(szPeer), nPeerPort});
}

int32_t TPUDPClient::BindToFreePort(int nSocket) {
    constexpr uint16_t kFirstPort = 10000;
    constexpr uint16_t kLastPort = 20000;
    constexpr int32_t kMaxAttempts = 10000;
    CNetAddress local = GetBindAddress();
    if (local.nAddress == 0) local.nAddress = GetFirstHostInterface().nAddress;
    if (local.nAddress == 0) return kTransportNoAddress;
    for (int32_t i = 0; i < kMaxAttempts; ++i) {
        local.nPort = NextLocalPort(kFirstPort, kLastPort);
        if (BindSocket(nSocket, local)) return kTransportDone;
    }
    return kTransportBindFailed;
}

int32_t TPBroadcast::Open(const char* szTarget, uint16_t nTargetPort) {
    if (CheckOpen() != kTransportDone) return kTransportFailed;
    CFileDescriptor socket = MakeUdpSocket();
    if (!socket || !SetOption(socket.Get(), SOL_SOCKET, SO_BROADCAST, 1)) return kTransportFailed;

    CNetAddress target{szTarget ? TextToIpv4(szTarget) : INADDR_BROADCAST, nTargetPort};
    const std::string strTestTarget = GetSetting("broadcast.target", "");
    if (target.nAddress == INADDR_BROADCAST && !strTestTarget.empty()) {
        target.nAddress = TextToIpv4(strTestTarget.c_str());
        SetOption(socket.Get(), SOL_SOCKET, SO_REUSEADDR, 1);
    }
    FindWayForBroadcast(socket.Get(), target);

    CNetAddress local = GetBindAddress();
    if (local.nPort == 0) local.nPort = nTargetPort;
    if (!BindSocket(socket.Get(), local)) return kTransportFailed;
    return StartReceiving(std::move(socket), target);
}

int32_t TPMulticastClient::Open(const char* szGroup, uint16_t nGroupPort) {
    constexpr int32_t kMaxAttempts = 50;  // the port may still be held by a receiver that is just being closed
    if (const int32_t nResult = CheckOpen()) return nResult;
    const CNetAddress group{TextToIpv4(szGroup), nGroupPort};
    CFileDescriptor socket = MakeUdpSocket();
    if (!socket || (m_bSharePort && !SetOption(socket.Get(), SOL_SOCKET, SO_REUSEADDR, 1))) {
        return kTransportFailed;
    }
    // Bound to any address: datagrams to a group don't reach a socket that is bound to an address of this machine.
    for (int32_t i = 1; !BindSocket(socket.Get(), {0, nGroupPort}); ++i) {
        if (i == kMaxAttempts) return kTransportBindFailed;
        AX_OS::SleepMs(5);
    }

    return JoinGroup(socket.Get(), group.nAddress, GetBindAddress().nAddress) ? StartReceiving(std::move(socket), group)
                                                                              : int32_t{kTransportJoinFailed};
}
