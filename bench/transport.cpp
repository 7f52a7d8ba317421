// What the transport costs over plain sockets, both measured in the same run on loopback.
//
//   frames     device frames of 8 KiB, cut and handed to a listener that only counts them, against a plain recv loop
//   requests   a small frame and its answer, against the same on plain sockets
//   idle       processor time and memory of 1,000 connections on which nothing happens
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <semaphore>
#include <thread>
#include <vector>

#include "measure.h"
#include "plain_sockets.h"
#include "protocol/parsers.h"
#include "runtime/text_bytes.h"
#include "transport/sdk_clients.h"
#include "transport/socket_engine.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kFrameSize = 8 * 1024;
constexpr size_t kTotal = size_t{3} << 30;

class CListener : public ISDKTPListener {
  public:
    void OnNetPacket(CoreFrame::CPduRef, ISDKConnection*, uint32_t) override {
        if (++m_nFrames % m_nWanted == 0) m_done.release();
    }
    std::atomic<size_t> m_nFrames{0};
    size_t m_nWanted = 1;
    std::counting_semaphore<> m_done{0};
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

void StreamFrames(int nSocket) {
    constexpr uint8_t kRealMedia = 0xBC;
    const Bytes frames = MakeFrames(kRealMedia, kFrameSize, 32);
    for (size_t n = 0; n < kTotal; n += frames.size())
        SendAll(nSocket, BytesAsText(frames));
}

double MeasurePlainStream(const CPlainServer& peer) {
    const CFileDescriptor client = SetNoDelay(ConnectToLoopback(peer.GetPort()));
    const CFileDescriptor server = SetNoDelay(peer.Accept());
    Bytes buffer(128 * 1024);
    const auto start = Clock::now();
    std::thread sender([&] { StreamFrames(server.Get()); });
    for (size_t n = 0; n < kTotal;)
        n += static_cast<size_t>(std::max<ssize_t>(recv(client.Get(), buffer.data(), buffer.size(), 0), 0));
    const double dSeconds = Seconds(start);
    sender.join();
    return static_cast<double>(kTotal) / dSeconds / 1e9;
}

double MeasureFrames(const CPlainServer& peer) {
    CListener listener;
    listener.m_nWanted = kTotal / kFrameSize;
    const auto client = AX_OS::MakeRef<CSDKTcpClient>(&listener, 0, kDvripParser);
    if (client->Connect("127.0.0.1", peer.GetPort(), 1000) != 0) std::abort();
    const CFileDescriptor server = SetNoDelay(peer.Accept());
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
            SendAll(nSocket, BytesAsText(buffer));
    });
}

double MeasurePlainRequests(const CPlainServer& peer) {
    CFileDescriptor client = SetNoDelay(ConnectToLoopback(peer.GetPort()));
    const CFileDescriptor server = SetNoDelay(peer.Accept());
    std::thread echo = Echo(server.Get());
    Bytes request = MakeFrames(kStatusAnswer, kRequestSize, 1);
    const auto start = Clock::now();
    for (int i = 0; i < kRequests; ++i) {
        SendAll(client.Get(), BytesAsText(request));
        if (recv(client.Get(), request.data(), request.size(), MSG_WAITALL) <= 0) std::abort();
    }
    const double dSeconds = Seconds(start);
    client.Reset();
    echo.join();
    return dSeconds / kRequests * 1e6;
}

double MeasureRequests(const CPlainServer& peer) {
    CListener listener;
    const auto client = AX_OS::MakeRef<CSDKTcpClient>(&listener, 0, kDvripParser);
    if (client->Connect("127.0.0.1", peer.GetPort(), 1000) != 0) std::abort();
    const CFileDescriptor server = SetNoDelay(peer.Accept());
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

// Of this process, in a second in which nobody asks it for anything.
double MeasureIdleMilliseconds() {
    constexpr int kSeconds = 3;
    std::this_thread::sleep_for(std::chrono::milliseconds(500));  // until what went before has died away
    const double dBefore = GetProcessorSeconds();
    std::this_thread::sleep_for(std::chrono::seconds(kSeconds));
    return (GetProcessorSeconds() - dBefore) * 1000 / kSeconds;
}

void MeasureIdle(const CPlainServer& peer) {
    constexpr size_t kConnections = 1000;
    CListener listener;
    std::vector<CFileDescriptor> servers;
    std::vector<AX_OS::CRefPtr<CSDKTcpClient>> clients;
    servers.reserve(kConnections);
    clients.reserve(kConnections);
    const double dWithout = MeasureIdleMilliseconds();
    const size_t nBefore = GetResidentBytes();
    for (size_t i = 0; i < kConnections; ++i) {
        clients.push_back(AX_OS::MakeRef<CSDKTcpClient>(&listener, 0, kDvripParser));
        if (clients.back()->Connect("127.0.0.1", peer.GetPort(), 1000) != 0) std::abort();
        servers.push_back(SetNoDelay(peer.Accept()));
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
    const CPlainServer peer;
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
