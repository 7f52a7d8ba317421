// Blocking TCP on loopback, without the library: what the benchmarks measure it against.
#pragma once

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "platform/file_descriptor.h"

// Port 0 is allowed for binding and lets the system choose a free one.
inline sockaddr_in MakeAddress(uint16_t nPort) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(nPort);
    return address;
}

inline CFileDescriptor ConnectToLoopback(uint16_t nPort) {
    CFileDescriptor socket(::socket(AF_INET, SOCK_STREAM, 0));
    const sockaddr_in address = MakeAddress(nPort);
    if (connect(socket.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0) std::abort();
    return socket;
}

// Takes the descriptor over and hands it back, so it can wrap a call that returns one. Small
// writes then go out without waiting for earlier ones to be acknowledged.
inline CFileDescriptor SetNoDelay(CFileDescriptor socket) {
    const int nOn = 1;
    setsockopt(socket.Get(), IPPROTO_TCP, TCP_NODELAY, &nOn, sizeof(nOn));
    return socket;
}

// Gives up when the connection has ended.
inline void SendAll(int nSocket, std::string_view strBytes) {
    // send may take only a part, so the view is shortened until it is empty. MSG_NOSIGNAL turns a
    // closed connection into an error here, where SIGPIPE would end the process.
    for (ssize_t n = 0; !strBytes.empty() && (n = send(nSocket, strBytes.data(), strBytes.size(), MSG_NOSIGNAL)) > 0;)
        strBytes.remove_prefix(static_cast<size_t>(n));
}

// Listens on a free port.
class CPlainServer {
  public:
    CPlainServer() {
        sockaddr_in address = MakeAddress(0);
        socklen_t nSize = sizeof(address);
        auto* const pAddress = reinterpret_cast<sockaddr*>(&address);
        // The long queue lets many clients connect at once before Accept gets round to them.
        if (bind(m_socket.Get(), pAddress, nSize) != 0 || listen(m_socket.Get(), 1024) != 0) std::abort();
        // Overwrites the address that was bound with port 0, and so reveals the port the system
        // chose.
        getsockname(m_socket.Get(), pAddress, &nSize);
        m_nPort = ntohs(address.sin_port);
    }

    uint16_t GetPort() const { return m_nPort; }
    // Blocks until a client comes, and the caller owns the new socket.
    CFileDescriptor Accept() const { return CFileDescriptor(accept(m_socket.Get(), nullptr, nullptr)); }

  private:
    const CFileDescriptor m_socket{socket(AF_INET, SOCK_STREAM, 0)};
    uint16_t m_nPort = 0;
};
