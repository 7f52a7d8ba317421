// What live views cost, through the exported functions and against plain sockets. The devices run in a process of their
// own.
//
//   one    a single view as fast as it goes, against a plain recv loop
//   many   256 views of 4 Mbit/s on 16 logins, against a plain epoll loop that reads the same
#include <sys/epoll.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <thread>

#include "devices.h"
#include "measure.h"
#include "plain_sockets.h"
#include "qvnet/qvnet.h"
#include "simulator/simulated_device.h"

namespace {

using namespace std::chrono_literals;

constexpr int kLogins = 16;
constexpr int kChannels = 16;
constexpr int kViews = kLogins * kChannels;
constexpr auto kMeasured = 3s;

// --- The devices' process

// They stream to logins, and to a plain connection that sends a single heartbeat marked as that.
struct CPorts {
    uint16_t nLarge;
    uint16_t nSmall;
    uint16_t nPaced;
};
constexpr uint8_t kPlainMark = 0x77;

uint16_t StartDevice(const CStreamPlan& plan) {
    auto& device = *new CSimulatedDevice({.nChannels = kChannels, .features = {}});
    device.SetLiveStream(plan);
    device.On({0xA1, kPlainMark}, [&device, plan](const CDeviceRequest& request) {
        device.StartStream(request.m_nLink, "plain " + std::to_string(request.m_nLink), CDeviceFrame(0xBC), plan);
        return CFrames();
    });
    return device.GetPort();
}

CPorts StartDevices() {
    return {StartDevice({.nBytes = 32768, .nPerSecond = 0}), StartDevice({.nBytes = 8192, .nPerSecond = 0}),
            StartDevice({.nBytes = 4'000'000 / 8 / 25, .nPerSecond = 25})};
}

// --- Plain sockets

CFileDescriptor OpenPlainStream(uint16_t nPort) {
    CFileDescriptor socket = ConnectToLoopback(nPort);
    const std::string strRequest = CDeviceFrame(0xA1).Set8(8, kPlainMark).Encode();
    if (send(socket.Get(), strRequest.data(), strRequest.size(), 0) < 0) std::abort();
    return socket;
}

// In bytes a second.
double MeasurePlainRate(uint16_t nPort) {
    const CFileDescriptor socket = OpenPlainStream(nPort);
    std::vector<uint8_t> buffer(128 * 1024);
    double dBytes = 0;
    const auto start = Clock::now();
    while (Clock::now() - start < kMeasured)
        dBytes += static_cast<double>(recv(socket.Get(), buffer.data(), buffer.size(), 0));
    return dBytes / Seconds(start);
}

// In processor seconds a second: the least of several, since whatever else the machine does adds to it.
template <class Pass>
double MeasureLoad(Pass passTime) {
    double dLeast = 1e9;
    for (int i = 0; i < 5; ++i) {
        const double dBefore = GetProcessorSeconds();
        const auto start = Clock::now();
        passTime(1s);
        dLeast = std::min(dLeast, (GetProcessorSeconds() - dBefore) / Seconds(start));
    }
    return dLeast;
}

double MeasurePlainLoad(uint16_t nPort) {
    const CFileDescriptor poll(epoll_create1(0));
    std::vector<CFileDescriptor> sockets;
    std::vector<uint8_t> buffer(128 * 1024);
    const auto readFor = [&](Clock::duration time) {
        for (const auto end = Clock::now() + time; Clock::now() < end;) {
            std::array<epoll_event, 64> events;
            const int nEvents = epoll_wait(poll.Get(), events.data(), events.size(), 1);
            for (int i = 0; i < nEvents; ++i)
                recv(events[static_cast<size_t>(i)].data.fd, buffer.data(), buffer.size(), 0);
        }
    };
    for (int i = 0; i < kViews; ++i) {
        sockets.push_back(OpenPlainStream(nPort));
        epoll_event event{.events = EPOLLIN, .data = {.fd = sockets.back().Get()}};
        epoll_ctl(poll.Get(), EPOLL_CTL_ADD, event.data.fd, &event);
        readFor(2ms);  // cameras don't take their pictures at the same moment
    }
    return MeasureLoad(readFor);
}

// --- The library

// Counts bytes, and by their numbers the pieces that are missing.
struct CCounter {
    std::atomic<uint64_t> nBytes{0};
    std::atomic<uint32_t> nLost{0};
    uint32_t nLast = 0;

    static void OnData(int32_t, uint32_t, const uint8_t* pData, uint32_t nLength, void* pUser) {
        auto& counter = *static_cast<CCounter*>(pUser);
        uint32_t nNumber = 0;
        std::memcpy(&nNumber, pData, sizeof(nNumber));
        if (counter.nBytes.fetch_add(nLength) > 0) counter.nLost += nNumber - counter.nLast - 1;
        counter.nLast = nNumber;
    }
};

void StartView(int32_t lLoginID, int32_t nChannel, CCounter& counter) {
    if (!QVNET_SetRealDataCallBack(QVNET_RealPlay(lLoginID, nChannel, nullptr), CCounter::OnData, &counter))
        std::abort();
}

void MeasureOne(uint16_t nPort, const char* szPieces, const char* szGoal) {
    const double dPlain = MeasurePlainRate(nPort);
    const int32_t lLoginID = LogIn(nPort);
    CCounter counter;
    StartView(lLoginID, 0, counter);
    const auto start = Clock::now();
    std::this_thread::sleep_for(kMeasured);
    const double dRate = static_cast<double>(counter.nBytes) / Seconds(start);
    QVNET_Logout(lLoginID);
    std::printf("one    pieces of %s: %.0f MB/s, plain %.0f MB/s: %.2f of it%s; %u lost\n", szPieces, dRate / 1e6,
                dPlain / 1e6, dRate / dPlain, szGoal, counter.nLost.load());
}

void MeasureMany(uint16_t nPort) {
    const double dPlain = MeasurePlainLoad(nPort);
    std::vector<CCounter> counters(kViews);
    std::vector<int32_t> logins;
    for (int i = 0; i < kLogins; ++i)
        logins.push_back(LogIn(nPort));
    const ptrdiff_t nThreads = CountThreads();
    for (size_t i = 0; i < counters.size(); ++i)
        StartView(logins[i / kChannels], static_cast<int32_t>(i % kChannels), counters[i]);

    const double dLoad = MeasureLoad([](Clock::duration time) { std::this_thread::sleep_for(time); });
    const ptrdiff_t nMoreThreads = CountThreads() - nThreads;
    for (const int32_t lLoginID : logins)
        QVNET_Logout(lLoginID);
    uint32_t nLost = 0;
    for (const CCounter& counter : counters)
        nLost += counter.nBytes == 0 ? 1 : counter.nLost.load();
    std::printf("many   %.1f %% of a core, plain %.1f %%: %.2f times (goal: 2 at most); %u lost; %td threads more\n",
                dLoad * 100, dPlain * 100, dLoad / dPlain, nLost, nMoreThreads);
}

}  // namespace

int main() {
    const CDeviceProcess<CPorts> devices(StartDevices);
    if (!QVNET_Init(nullptr, nullptr)) return 1;
    MeasureOne(devices.GetPorts().nLarge, "32 KiB", " (goal: 0.5 or more)");
    MeasureOne(devices.GetPorts().nSmall, "8 KiB", "");
    MeasureMany(devices.GetPorts().nPaced);
    QVNET_Cleanup();
    return 0;
}
