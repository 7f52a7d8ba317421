// What a login costs. The devices run in a process of their own.
//
//   request   a synchronous F5 request through an exported function, against the same bytes on a plain socket
//   tunnel    QVNET_TunnelSend with 1 KiB, against the same
//   logins    500 at once: threads, memory, and processor time while nothing happens

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "devices.h"
#include "measure.h"
#include "plain_sockets.h"
#include "qvnet/qvnet.h"
#include "simulator/simulated_device.h"

namespace {

constexpr char kRequest[] = R"({"Request":{"OperateType":"GetConfig","Name":"UPNP_STATE"}})";
constexpr char kAnswer[] = R"({"Request":{"OperateType":"AckGetConfig","Name":"UPNP_STATE"},"nSize":24,"nState":1})";

// False at the end of the connection.
bool ReadFrame(int nSocket, std::string& strReceived, CDeviceFrame& frame) {
    size_t nUsed = 0;
    while ((nUsed = frame.Decode(strReceived)) == 0) {
        char buffer[4096];
        const ssize_t n = recv(nSocket, buffer, sizeof(buffer), 0);
        if (n <= 0) return false;
        strReceived.append(buffer, static_cast<size_t>(n));
    }
    strReceived.erase(0, nUsed);
    return true;
}

// --- The devices' process

// As little as a device can do: takes every login, refuses every question but those measured, and waits in recv.
CDeviceFrame AnswerPlainly(const CDeviceFrame& request) {
    switch (request.GetCommand()) {
        case 0xD2:
            return CDeviceFrame(0xB0).Set8(10, 1).Set32(16, 1).Set8(20, 1);
        case 0xF5:
            return F5Message(kAnswer);
        case 0xF1:
            return CDeviceFrame(0xF1).Set32(8, 1).Set8(12, request.Get8(12)).Set8(13, request.Get8(13));
        case 0x44:
            return CDeviceFrame(0x44).Set32(9, request.Get32(9)).Set8(20, request.Get8(20));
        case 0xA1:
            return CDeviceFrame(0xB1);
        default:
            return CDeviceFrame(0xB4).Set8(8, request.Get8(8)).Set8(16, 1);
    }
}

void ServePlainly(CFileDescriptor socket) {
    std::string strReceived;
    for (CDeviceFrame request; ReadFrame(socket.Get(), strReceived, request);)
        SendAll(socket.Get(), AnswerPlainly(request).Encode());
}

struct CPorts {
    uint16_t nPlain;
    uint16_t nSimulated;
};

// They stay until the process ends.
CPorts StartDevices() {
    static const CPlainServer server;
    std::thread([] {
        for (;;)
            std::thread(ServePlainly, SetNoDelay(server.Accept())).detach();
    }).detach();
    return {server.GetPort(), (new CSimulatedDevice)->GetPort()};
}

// --- Measuring

constexpr int kRequests = 20000;

double MeasurePlainRequests(uint16_t nPort, const CDeviceFrame& request) {
    const CFileDescriptor socket = SetNoDelay(ConnectToLoopback(nPort));
    const std::string strRequest = request.Encode();
    std::string strReceived;
    CDeviceFrame answer;
    const auto start = Clock::now();
    for (int i = 0; i < kRequests; ++i) {
        SendAll(socket.Get(), strRequest);
        if (!ReadFrame(socket.Get(), strReceived, answer)) std::abort();
    }
    return Seconds(start) / kRequests * 1e6;
}

double MeasureRequests(int32_t lLoginID) {
    char szReply[1024];
    int32_t nResult = 0;
    const auto start = Clock::now();
    for (int i = 0; i < kRequests; ++i) {
        if (!QVNET_GetNewDevConfig(lLoginID, kRequest, szReply, sizeof(szReply), &nResult, 0)) std::abort();
    }
    return Seconds(start) / kRequests * 1e6;
}

void MeasureTunnel(uint16_t nPort, int32_t lLoginID) {
    const std::string strData(1024, 'x');
    const int32_t lTunnel = QVNET_OpenTunnel(lLoginID, 0, nullptr, nullptr);
    const double dPlain = MeasurePlainRequests(nPort, CDeviceFrame(0x44, strData));
    const auto start = Clock::now();
    for (int i = 0; i < kRequests; ++i) {
        if (!QVNET_TunnelSend(lTunnel, strData.data(), static_cast<int32_t>(strData.size()))) std::abort();
    }
    const double dSend = Seconds(start) / kRequests * 1e6;
    std::printf("tunnel    %.1f us, plain %.1f us: %.1f times (goal: 4 at most)\n", dSend, dPlain, dSend / dPlain);
    QVNET_CloseTunnel(lTunnel);
}

// In thousandths of one processor.
double MeasureIdleLoad() {
    constexpr int kSeconds = 5;
    const double dBefore = GetProcessorSeconds();
    std::this_thread::sleep_for(std::chrono::seconds(kSeconds));
    return (GetProcessorSeconds() - dBefore) / kSeconds * 1000;
}

void MeasureLogins(uint16_t nPort) {
    constexpr size_t kLogins = 500;
    constexpr size_t kThreads = 20;
    LogIn(nPort);  // what the first one needs stays
    const ptrdiff_t nThreads = CountThreads();
    const size_t nBytes = GetResidentBytes();
    const auto start = Clock::now();
    std::vector<std::thread> threads;
    for (size_t i = 0; i < kThreads; ++i) {
        threads.emplace_back([nPort] {
            for (size_t n = 0; n < kLogins / kThreads; ++n)
                LogIn(nPort);
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    const double dSeconds = Seconds(start);
    const size_t nGrowth = GetResidentBytes() - std::min(nBytes, GetResidentBytes());
    std::printf("logins    %zu in %.2f s: %td threads, with one login %td; %zu KiB for each; idle %.1f %% of a core\n",
                kLogins, dSeconds, CountThreads(), nThreads, nGrowth / kLogins / 1024, MeasureIdleLoad() / 10);
}

void Measure(const CPorts& ports) {
    if (!QVNET_Init(nullptr, nullptr)) std::abort();
    const int32_t lLoginID = LogIn(ports.nPlain);
    for (int i = 0; i < 3; ++i) {
        const double dPlain = MeasurePlainRequests(ports.nPlain, F5Message(kRequest));
        const double dRequest = MeasureRequests(lLoginID);
        std::printf("request   %.1f us, plain %.1f us: %.1f times\n", dRequest, dPlain, dRequest / dPlain);
        MeasureTunnel(ports.nPlain, lLoginID);
    }
    QVNET_Logout(lLoginID);
    MeasureLogins(ports.nSimulated);
    QVNET_Cleanup();
}

}  // namespace

int main() {
    const CDeviceProcess<CPorts> devices(StartDevices);
    Measure(devices.GetPorts());
    return 0;
}
