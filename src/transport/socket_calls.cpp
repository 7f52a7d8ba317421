#include "transport/socket_calls.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>

#include "platform/host_address.h"
#include "runtime/intervals.h"

namespace {

sockaddr_in ToSystem(const CNetAddress& address) {
    sockaddr_in system{};
    system.sin_family = AF_INET;
    system.sin_port = htons(address.nPort);
    system.sin_addr.s_addr = address.nAddress;
    return system;
}

CNetAddress FromSystem(const sockaddr_in& system) {
    return {system.sin_addr.s_addr, ntohs(system.sin_port)};
}

sockaddr* AsAny(sockaddr_in& address) {
    return reinterpret_cast<sockaddr*>(&address);
}

template <class Call>
auto Uninterrupted(Call call) {
    for (;;) {
        const auto result = call();
        if (result >= 0 || errno != EINTR) return result;
    }
}

}  // namespace

CFileDescriptor MakeTcpSocket() {
    CFileDescriptor handle(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (handle) PrepareTcpSocket(handle.Get());
    return handle;
}

CFileDescriptor MakeUdpSocket() {
    CFileDescriptor handle(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // A key picture comes at once, and faster than a busy machine reads. The system may allow less or give more.
    constexpr int kRoom = 1024 * 1024;
    int nRoom = 0;
    socklen_t nSize = sizeof(nRoom);
    getsockopt(handle.Get(), SOL_SOCKET, SO_RCVBUF, &nRoom, &nSize);
    if (nRoom < kRoom) SetOption(handle.Get(), SOL_SOCKET, SO_RCVBUF, kRoom);
    return handle;
}

void PrepareTcpSocket(int nSocket) {
    const linger reset{.l_onoff = 1, .l_linger = 0};
    setsockopt(nSocket, SOL_SOCKET, SO_LINGER, &reset, sizeof(reset));
    // Frames are written whole; a small one must not wait until the one before it is acknowledged.
    SetOption(nSocket, IPPROTO_TCP, TCP_NODELAY, 1);
    // Many links carry nothing for hours. A firewall would forget them, and nobody would notice.
    const int nSeconds = std::max(static_cast<int>(Intervals().nHeartbeatMs / 1000), 1);
    SetOption(nSocket, SOL_SOCKET, SO_KEEPALIVE, 1);
    SetOption(nSocket, IPPROTO_TCP, TCP_KEEPIDLE, nSeconds);
    // Twelve in the time of three heartbeats: a line that loses a few packets would soon lose three in a row.
    SetOption(nSocket, IPPROTO_TCP, TCP_KEEPINTVL, (nSeconds + 3) / 4);
    SetOption(nSocket, IPPROTO_TCP, TCP_KEEPCNT, 12);
}

void LeaveToSystem(int nSocket) {
    const linger none{};
    setsockopt(nSocket, SOL_SOCKET, SO_LINGER, &none, sizeof(none));
    SetOption(nSocket, IPPROTO_TCP, TCP_USER_TIMEOUT, 10000);
}

CFileDescriptor MakeMulticastSender(const CNetAddress& group, int nTimeToLive) {
    CFileDescriptor socket = MakeUdpSocket();
    if (!SetOption(socket.Get(), SOL_SOCKET, SO_REUSEADDR, 1) ||
        !SetOption(socket.Get(), IPPROTO_IP, IP_MULTICAST_TTL, nTimeToLive) ||
        !SetOption(socket.Get(), IPPROTO_IP, IP_MULTICAST_LOOP, 0)) {
        return {};
    }
    // A network of cameras often has no gateway, and then no route leads to the group.
    if (!StartConnect(MakeUdpSocket().Get(), group)) {
        ip_mreqn first{};
        first.imr_ifindex = GetFirstHostInterface().nIndex;
        setsockopt(socket.Get(), IPPROTO_IP, IP_MULTICAST_IF, &first, sizeof(first));
    }
    return socket;
}

bool SetOption(int nSocket, int nLevel, int nOption, int nValue) {
    return setsockopt(nSocket, nLevel, nOption, &nValue, sizeof(nValue)) == 0;
}

bool BindSocket(int nSocket, const CNetAddress& address) {
    sockaddr_in system = ToSystem(address);
    return bind(nSocket, AsAny(system), sizeof(system)) == 0;
}

bool StartConnect(int nSocket, const CNetAddress& peer) {
    // The system would take "no address" for this machine.
    if (peer.nAddress == 0) return false;
    sockaddr_in system = ToSystem(peer);
    return connect(nSocket, AsAny(system), sizeof(system)) == 0 || errno == EINPROGRESS || errno == EINTR;
}

bool WaitConnected(int nSocket, std::chrono::milliseconds wait) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + wait;
    pollfd writable{.fd = nSocket, .events = POLLOUT, .revents = 0};
    for (;;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        const int n = poll(&writable, 1, static_cast<int>(std::max<int64_t>(left, 0)));
        if (n > 0) return GetSocketError(nSocket) == 0;
        if (n == 0 || errno != EINTR) return false;
    }
}

int32_t GetSocketError(int nSocket) {
    int nError = 0;
    socklen_t nSize = sizeof(nError);
    return getsockopt(nSocket, SOL_SOCKET, SO_ERROR, &nError, &nSize) == 0 ? nError : errno;
}

ssize_t ReceiveFrom(int nSocket, std::span<uint8_t> buffer, CNetAddress* pSource) {
    if (!pSource) return Uninterrupted([&] { return recv(nSocket, buffer.data(), buffer.size(), 0); });
    sockaddr_in system{};
    socklen_t nSize = sizeof(system);
    const ssize_t n =
        Uninterrupted([&] { return recvfrom(nSocket, buffer.data(), buffer.size(), 0, AsAny(system), &nSize); });
    if (n >= 0) *pSource = FromSystem(system);
    return n;
}

ssize_t SendTo(int nSocket, std::span<const uint8_t> data, const CNetAddress* pTarget) {
    if (!pTarget) return Uninterrupted([&] { return send(nSocket, data.data(), data.size(), MSG_NOSIGNAL); });
    if (pTarget->nAddress == 0) {
        errno = EDESTADDRREQ;
        return -1;
    }
    sockaddr_in system = ToSystem(*pTarget);
    return Uninterrupted(
        [&] { return sendto(nSocket, data.data(), data.size(), MSG_NOSIGNAL, AsAny(system), sizeof(system)); });
}

CNetAddress GetSocketAddress(int nSocket) {
    sockaddr_in system{};
    socklen_t nSize = sizeof(system);
    getsockname(nSocket, AsAny(system), &nSize);
    return FromSystem(system);
}

CFileDescriptor AcceptSocket(int nSocket, CNetAddress& peer) {
    sockaddr_in system{};
    socklen_t nSize = sizeof(system);
    const int nAccepted =
        Uninterrupted([&] { return accept4(nSocket, AsAny(system), &nSize, SOCK_NONBLOCK | SOCK_CLOEXEC); });
    if (nAccepted >= 0) PrepareTcpSocket(nAccepted);
    peer = FromSystem(system);
    return CFileDescriptor(nAccepted);
}
