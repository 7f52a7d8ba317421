// What the transport costs over plain sockets, both measured in the same run on loopback.
//
//   frames     device frames of 8 KiB, cut and handed to a listener that only counts them, against a plain recv loop
//   requests   a small frame and its answer, against the same on plain sockets
//   idle       processor time and memory of 1,000 connections on which nothing happens
#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <semaphore>
#include <thread>
#include <vector>

#include "protocol/parsers.h"
#include "transport/sdk_clients.h"
#include "transport/socket_engine.h"

namespace {

using Clock = std::chrono::steady_clock;
using Bytes = std::vector<uint8_t>;

constexpr size_t kFrameSize = 8 * 1024;
constexpr size_t kTotal = size_t{3} << 30;

double Seconds(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

class CListener : public ISDKTPListener {
  public:
    void OnNetPacket(CoreFrame::CPduRef, ISDKConnection*, uint32_t) override {
        if (++m_nFrames % m_nWanted == 0) m_done.release();
    }
    std::atomic<size_t> m_nFrames{0};
    size_t m_nWanted = 1;
    std::counting_semaphore<> m_done{0};
};

// A listening socket whose connections are handled by plain code on threads of their own.
class CPeer {
  public:
    CPeer() {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t nSize = sizeof(address);
        bind(m_socket.Get(), reinterpret_cast<sockaddr*>(&address), nSize);
        listen(m_socket.Get(), 1024);
        getsockname(m_socket.Get(), reinterpret_cast<sockaddr*>(&address), &nSize);
        m_address = address;
    }
    uint16_t GetPort() const { return ntohs(m_address.sin_port); }
    CSocketHandle Accept() {
        CSocketHandle handle(accept(m_socket.Get(), nullptr, nullptr));
        const int nOn = 1;
        setsockopt(handle.Get(), IPPROTO_TCP, TCP_NODELAY, &nOn, sizeof(nOn));
        return handle;
    }
    CSocketHandle ConnectPlain() {
        CSocketHandle handle(socket(AF_INET, SOCK_STREAM, 0));
        if (connect(handle.Get(), reinterpret_cast<sockaddr*>(&m_address), sizeof(m_address)) != 0) std::abort();
        const int nOn = 1;
        setsockopt(handle.Get(), IPPROTO_TCP, TCP_NODELAY, &nOn, sizeof(nOn));
        return handle;
    }

  private:
    CSocketHandle m_socket{socket(AF_INET, SOCK_STREAM, 0)};
    sockaddr_in m_address{};
};

Bytes MakeFrames(uint8_t nCommand, size_t nSize, size_t nCount) {
    Bytes frame(nSize);
    const auto nExtension = static_cast<uint32_t>(nSize - 32);
    frame[0] = nCommand;
    frame[3] = 0x68;
    for (int i = 0; i < 4; ++i)
        frame[4 + i] = static_cast<uint8_t>(nExtension >> 8 * i);
    Bytes frames;
    for (size_t i = 0; i < nCount; ++i)
        frames.insert(frames.end(), frame.begin(), frame.end());
    return frames;
}

void SendAll(int nSocket, const Bytes& bytes) {
    for (size_t n = 0; n < bytes.size();)
        n += static_cast<size_t>(std::max<ssize_t>(send(nSocket, &bytes[n], bytes.size() - n, MSG_NOSIGNAL), 0));
}

void StreamFrames(int nSocket) {
    constexpr uint8_t kRealMedia = 0xBC;
    const Bytes frames = MakeFrames(kRealMedia, kFrameSize, 32);
    for (size_t n = 0; n < kTotal; n += frames.size())
        SendAll(nSocket, frames);
}

double MeasurePlainStream(CPeer& peer) {
    const CSocketHandle client = peer.ConnectPlain();
    const CSocketHandle server = peer.Accept();
    Bytes buffer(128 * 1024);
    const auto start = Clock::now();
    std::thread sender([&] { StreamFrames(server.Get()); });
    for (size_t n = 0; n < kTotal;)
        n += static_cast<size_t>(std::max<ssize_t>(recv(client.Get(), buffer.data(), buffer.size(), 0), 0));
    const double dSeconds = Seconds(start);
    sender.join();
    return static_cast<double>(kTotal) / dSeconds / 1e9;
}

double MeasureFrames(CPeer& peer) {
    CListener listener;
    listener.m_nWanted = kTotal / kFrameSize;
    const auto client = AX_OS::MakeRef<CSDKTcpClient>(&listener, 0, kDvripParser);
    if (client->Connect("127.0.0.1", peer.GetPort(), 1000) != 0) std::abort();
    const CSocketHandle server = peer.Accept();
    const auto start = Clock::now();
    std::thread sender([&] { StreamFrames(server.Get()); });
    listener.m_done.acquire();
    const double dSeconds = Seconds(start);
    sender.join();
    client->Close();
    return static_cast<double>(kTotal) / dSeconds / 1e9;
}

constexpr int kRequests = 30000;
constexpr size_t kRequestSize = 32;
constexpr uint8_t kStatusAnswer = 0xB1;

std::thread Echo(int nSocket) {
    return std::thread([nSocket] {
        Bytes buffer(kRequestSize);
        while (recv(nSocket, buffer.data(), buffer.size(), MSG_WAITALL) > 0)
            SendAll(nSocket, buffer);
    });
}

double MeasurePlainRequests(CPeer& peer) {
    CSocketHandle client = peer.ConnectPlain();
    const CSocketHandle server = peer.Accept();
    std::thread echo = Echo(server.Get());
    Bytes request = MakeFrames(kStatusAnswer, kRequestSize, 1);
    const auto start = Clock::now();
    for (int i = 0; i < kRequests; ++i) {
        SendAll(client.Get(), request);
        if (recv(client.Get(), request.data(), request.size(), MSG_WAITALL) <= 0) std::abort();
    }
    const double dSeconds = Seconds(start);
    client.Reset();
    echo.join();
    return dSeconds / kRequests * 1e6;
}

double MeasureRequests(CPeer& peer) {
    CListener listener;
    const auto client = AX_OS::MakeRef<CSDKTcpClient>(&listener, 0, kDvripParser);
    if (client->Connect("127.0.0.1", peer.GetPort(), 1000) != 0) std::abort();
    const CSocketHandle server = peer.Accept();
    std::thread echo = Echo(server.Get());
    const Bytes request = MakeFrames(kStatusAnswer, kRequestSize, 1);
    const auto start = Clock::now();
    for (int i = 0; i < kRequests; ++i) {
        client->Send(1, CAutoBuffer::CreateCopy(static_cast<int32_t>(request.size()), request.data()));
        listener.m_done.acquire();
    }
    const double dSeconds = Seconds(start);
    client->Close();
    echo.join();
    return dSeconds / kRequests * 1e6;
}

size_t GetResidentBytes() {
    size_t nTotal = 0;
    size_t nResident = 0;
    std::ifstream("/proc/self/statm") >> nTotal >> nResident;
    return nResident * static_cast<size_t>(getpagesize());
}

double GetProcessorSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// Of this process, in a second in which nobody asks it for anything.
double MeasureIdleMilliseconds() {
    constexpr int kSeconds = 3;
    std::this_thread::sleep_for(std::chrono::milliseconds(500));  // until what went before has died away
    const double dBefore = GetProcessorSeconds();
    std::this_thread::sleep_for(std::chrono::seconds(kSeconds));
    return (GetProcessorSeconds() - dBefore) * 1000 / kSeconds;
}

void MeasureIdle(CPeer& peer) {
    constexpr size_t kConnections = 1000;
    CListener listener;
    std::vector<CSocketHandle> servers;
    std::vector<AX_OS::CRefPtr<CSDKTcpClient>> clients;
    servers.reserve(kConnections);
    clients.reserve(kConnections);
    const double dWithout = MeasureIdleMilliseconds();
    const size_t nBefore = GetResidentBytes();
    for (size_t i = 0; i < kConnections; ++i) {
        clients.push_back(AX_OS::MakeRef<CSDKTcpClient>(&listener, 0, kDvripParser));
        if (clients.back()->Connect("127.0.0.1", peer.GetPort(), 1000) != 0) std::abort();
        servers.push_back(peer.Accept());
    }
    const size_t nAfter = GetResidentBytes();
    std::printf("idle      %.2f ms of processor time in a second, without connections %.2f ms; %zu bytes for each\n",
                MeasureIdleMilliseconds(), dWithout, (nAfter - std::min(nBefore, nAfter)) / kConnections);
    for (const auto& client : clients)
        client->Close();
}

}  // namespace

int main() {
    rlimit files{4096, 4096};
    setrlimit(RLIMIT_NOFILE, &files);
    CKodvripParser parser;
    SetProtocolParser(kDvripParser, &parser);
    if (IOCPStartup() != 0) return 1;
    CPeer peer;
    MeasureIdle(peer);
    for (int i = 0; i < 3; ++i) {
        const double dPlain = MeasurePlainStream(peer);
        const double dFrames = MeasureFrames(peer);
        std::printf("frames    %.2f GB/s, plain %.2f GB/s: %.0f %%\n", dFrames, dPlain, dFrames / dPlain * 100);
    }
    for (int i = 0; i < 3; ++i) {
        const double dPlain = MeasurePlainRequests(peer);
        const double dRequests = MeasureRequests(peer);
        std::printf("requests  %.1f us, plain %.1f us\n", dRequests, dPlain);
    }
    IOCPCleanup();
    SetProtocolParser(kDvripParser, nullptr);
    return 0;
}
