// What a login costs. The devices run in a process of their own.
//
//   request   a synchronous F5 request through an exported function, against the same bytes on a plain socket
//   logins    500 at once: threads, memory, and processor time while nothing happens
#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "platform/socket_handle.h"
#include "qvnet/qvnet.h"
#include "simulator/simulated_device.h"

namespace {

constexpr char kRequest[] = R"({"Request":{"OperateType":"GetConfig","Name":"UPNP_STATE"}})";
constexpr char kAnswer[] = R"({"Request":{"OperateType":"AckGetConfig","Name":"UPNP_STATE"},"nSize":24,"nState":1})";

double Seconds(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

void SendAll(int nSocket, const std::string& strBytes) {
    if (send(nSocket, strBytes.data(), strBytes.size(), MSG_NOSIGNAL) != static_cast<ssize_t>(strBytes.size())) {
        std::abort();
    }
}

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

// As little as a device can do: takes every login, refuses every question but one, and waits in recv.
CDeviceFrame AnswerPlainly(const CDeviceFrame& request) {
    switch (request.GetCommand()) {
        case 0xD2:
            return CDeviceFrame(0xB0).Set8(10, 1).Set32(16, 1).Set8(20, 1);
        case 0xF5:
            return F5Message(kAnswer);
        case 0xF1:
            return CDeviceFrame(0xF1).Set32(8, 1).Set8(12, request.Get8(12)).Set8(13, request.Get8(13));
        case 0xA1:
            return CDeviceFrame(0xB1);
        default:
            return CDeviceFrame(0xB4).Set8(8, request.Get8(8)).Set8(16, 1);
    }
}

void ServePlainly(CSocketHandle socket) {
    std::string strReceived;
    for (CDeviceFrame request; ReadFrame(socket.Get(), strReceived, request);)
        SendAll(socket.Get(), AnswerPlainly(request).Encode());
}

CSocketHandle SetNoDelay(CSocketHandle socket) {
    const int nOn = 1;
    setsockopt(socket.Get(), IPPROTO_TCP, TCP_NODELAY, &nOn, sizeof(nOn));
    return socket;
}

sockaddr_in MakeAddress(uint16_t nPort) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(nPort);
    return address;
}

struct CPorts {
    uint16_t nPlain;
    uint16_t nSimulated;
};

// Until the process is killed, or the one that measures is gone.
[[noreturn]] void RunDevices(int nPipe) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const CSocketHandle listener(socket(AF_INET, SOCK_STREAM, 0));
    sockaddr_in address = MakeAddress(0);
    socklen_t nSize = sizeof(address);
    bind(listener.Get(), reinterpret_cast<sockaddr*>(&address), nSize);
    listen(listener.Get(), 16);
    getsockname(listener.Get(), reinterpret_cast<sockaddr*>(&address), &nSize);

    const CSimulatedDevice device;
    const CPorts ports{ntohs(address.sin_port), device.GetPort()};
    if (write(nPipe, &ports, sizeof(ports)) != sizeof(ports)) std::abort();
    for (;;)
        std::thread(ServePlainly, SetNoDelay(CSocketHandle(accept(listener.Get(), nullptr, nullptr)))).detach();
}

// --- Measuring

int32_t LogIn(uint16_t nPort) {
    const CDeviceSettings settings;
    int32_t nError = 0;
    const int32_t lLoginID =
        QVNET_Login("127.0.0.1", nPort, settings.strUser.c_str(), settings.strPassword.c_str(), nullptr, &nError);
    if (lLoginID > 0) return lLoginID;
    std::fprintf(stderr, "a login has failed for reason %d\n", nError);
    std::exit(1);
}

constexpr int kRequests = 20000;

double MeasurePlainRequests(uint16_t nPort) {
    const CSocketHandle socket = SetNoDelay(CSocketHandle(::socket(AF_INET, SOCK_STREAM, 0)));
    const sockaddr_in address = MakeAddress(nPort);
    if (connect(socket.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0) std::abort();
    const std::string strRequest = F5Message(kRequest).Encode();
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

size_t GetResidentBytes() {
    size_t nTotal = 0;
    size_t nResident = 0;
    std::ifstream("/proc/self/statm") >> nTotal >> nResident;
    return nResident * static_cast<size_t>(getpagesize());
}

ptrdiff_t CountThreads() {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
}

// In thousandths of one processor.
double MeasureIdleLoad() {
    constexpr int kSeconds = 5;
    const auto getProcessorSeconds = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
               static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
    };
    const double dBefore = getProcessorSeconds();
    std::this_thread::sleep_for(std::chrono::seconds(kSeconds));
    return (getProcessorSeconds() - dBefore) / kSeconds * 1000;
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
        const double dPlain = MeasurePlainRequests(ports.nPlain);
        const double dRequest = MeasureRequests(lLoginID);
        std::printf("request   %.1f us, plain %.1f us: %.1f times\n", dRequest, dPlain, dRequest / dPlain);
    }
    QVNET_Logout(lLoginID);
    MeasureLogins(ports.nSimulated);
    QVNET_Cleanup();
}

}  // namespace

int main() {
    const rlimit files{4096, 4096};
    setrlimit(RLIMIT_NOFILE, &files);
    int pipes[2];
    if (pipe(pipes) != 0) return 1;
    const pid_t nDevices = fork();
    if (nDevices == 0) RunDevices(pipes[1]);
    CPorts ports{};
    const bool bStarted = nDevices > 0 && read(pipes[0], &ports, sizeof(ports)) == sizeof(ports);
    if (bStarted) Measure(ports);
    if (nDevices > 0) kill(nDevices, SIGKILL);
    return bStarted ? 0 : 1;
}
