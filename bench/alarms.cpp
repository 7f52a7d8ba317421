// A burst of alarms with pictures for 100 logins, against a plain recv loop over the same bytes; and what a callback
// that blocks costs.
#include <poll.h>

#include <array>
#include <atomic>
#include <fstream>
#include <future>
#include <span>
#include <thread>
#include <vector>

#include "devices.h"
#include "measure.h"
#include "plain_sockets.h"
#include "qvnet/alarm_messages.h"
#include "qvnet/analytics_alarms.h"
#include "qvnet/f6_events.h"
#include "qvnet/management.h"
#include "simulator/alarm_source.h"

using namespace std::chrono_literals;

namespace {

// One login more than this is made in main: the blocked one, which takes no part in the compared
// bursts.
constexpr size_t kLogins = 100;
constexpr uint32_t kAlarms = 50;
constexpr uint32_t kPicture = 60 << 10;
// A flood sends four times this much, 64 MiB * 4 = 256 MiB, which is the figure that
// MeasureBlocked prints.
constexpr size_t kLimit = 64 << 20;

// ReceiveBurst passes the value as the third argument of the subscription, and SendBurst finds it
// in byte 28 of the frame. kAnalytics has to stay 0, since the request of ReceivePlainly leaves
// that byte unset and still counts on the analytics burst.
enum EBurst : uint8_t { kAnalytics, kF6, kFlood };

// Each alarm is followed by the same picture twice, so a burst holds 50 alarms and 100 pictures,
// about 6 MB. Alarms are numbered from 0 without gaps, which is what the callbacks of CLogin check
// the order by.
std::string MakeBurst(EBurst eBurst) {
    const std::string strPicture(kPicture, 'p');
    std::string strBytes;
    for (uint32_t i = 0; i < kAlarms; ++i) {
        const CAnalyticsRecord record{.nId = i, .nPictures = 2};
        const std::string strIndex = R"("index":")" + std::to_string(i) + '"';
        const bool bF6 = eBurst == kF6;
        strBytes +=
            (bF6 ? F6Event(R"({"code":"VideoMotion",)" + strIndex + "}") : AlarmEvent(160, AnalyticsRecord(record)))
                .Encode();
        const CFrames picture = bF6 ? F6EventPicture(R"("realtime":true,)" + strIndex, strPicture)
                                    : AnalyticsPicture(record, strPicture, {0, 1});
        strBytes += picture.Encode() + picture.Encode();
    }
    return strBytes;
}

// --- The device. It is too slow a sender to be measured against, so a relay in front of it writes the bursts: a GPS
// subscription asks for one.

// False for a frame that is meant for the device.
bool SendBurst(int nSocket, const CDeviceFrame& frame, const std::array<std::string, 2>& bursts) {
    if (frame.GetCommand() != 0x68 || frame.Get8(12) != 155) return false;
    // The comparison picks the index: kF6 gives 1, while kAnalytics and kFlood both give 0, so a
    // flood is made of analytics bursts.
    const std::string& strBurst = bursts[frame.Get8(28) == kF6];
    // The limit of 1 gives a single pass, while a flood repeats whole bursts until 256 MiB are
    // reached. nSent counts what was handed over and not what arrived, so the loop also ends after
    // the connection has gone.
    for (size_t nSent = 0; nSent < (frame.Get8(28) == kFlood ? 4 * kLimit : 1); nSent += strBurst.size())
        SendAll(nSocket, strBurst);
    return true;
}

// Runs on a thread of its own for each connection and owns both sockets, so returning closes both
// sides. While SendBurst is stuck on a client that doesn't read, only this connection stands
// still.
void Relay(CFileDescriptor client, uint16_t nDevicePort, const std::array<std::string, 2>& bursts) {
    const CFileDescriptor device = ConnectToLoopback(nDevicePort);
    pollfd sides[] = {{client.Get(), POLLIN, 0}, {device.Get(), POLLIN, 0}};
    std::string received[2];
    char buffer[65536];
    while (poll(sides, 2, -1) > 0) {
        // One side is served in each round. If both are readable, the client goes first and the
        // next poll reports the device again.
        const size_t nFrom = sides[0].revents != 0 ? 0 : 1;
        const ssize_t n = recv(sides[nFrom].fd, buffer, sizeof(buffer), 0);
        if (n <= 0) return;
        std::string& strBytes = received[nFrom].append(buffer, static_cast<size_t>(n));
        CDeviceFrame frame;
        // A recv can end inside a frame or bring several. Whole frames are taken off the front,
        // and the remainder waits in strBytes for the next bytes from that side.
        while (const size_t nUsed = frame.Decode(strBytes)) {
            // A burst goes back to the client and its request never reaches the device. Any other
            // frame is passed on unchanged to the opposite side.
            if (!SendBurst(client.Get(), frame, bursts)) SendAll(sides[1 - nFrom].fd, strBytes.substr(0, nUsed));
            strBytes.erase(0, nUsed);
        }
    }
}

uint16_t StartDevice() {
    // All three are static because the detached threads go on using them after this function has
    // returned.
    static const std::array bursts{MakeBurst(kAnalytics), MakeBurst(kF6)};
    static CSimulatedDevice device;
    static const CPlainServer server;
    std::thread([] {
        for (;;)
            std::thread(Relay, server.Accept(), device.GetPort(), std::cref(bursts)).detach();
    }).detach();
    return server.GetPort();
}

// --- The receivers

double ReceivePlainly(uint16_t nPort, size_t nBytes) {
    std::vector<CFileDescriptor> sockets;
    std::vector<pollfd> waits;
    // Connecting is left out of the measured time. The poll entries only borrow the descriptors,
    // and the vector of sockets keeps them open until the return.
    for (size_t i = 0; i < kLogins; ++i)
        waits.push_back({sockets.emplace_back(ConnectToLoopback(nPort)).Get(), POLLIN, 0});
    std::vector<char> buffer(1 << 20);
    const auto start = Clock::now();
    for (const CFileDescriptor& socket : sockets)
        SendAll(socket.Get(), CDeviceFrame(0x68).Set8(12, 155).Encode());
    // nBytes has to be exactly what all the bursts add up to: it is counted down, and the loop
    // ends when it reaches 0.
    while (nBytes > 0 && poll(waits.data(), waits.size(), -1) > 0) {
        for (const pollfd& wait : waits) {
            if (wait.revents != 0) nBytes -= static_cast<size_t>(recv(wait.fd, buffer.data(), buffer.size(), 0));
        }
    }
    return Seconds(start);
}

// Counts what has come whole and in its turn.
struct CLogin {
    int32_t lLoginID = 0;
    // The counters are atomic because the callbacks raise them while ReceiveBurst polls them from
    // the main thread.
    std::atomic<uint32_t> nAlarms = 0;
    std::atomic<uint32_t> nPictures = 0;

    // The count doubles as the number expected next. If 0, 1, 3 arrive, it stays at 2 from then
    // on, and ReceiveBurst runs into its time limit.
    static void OnAlarm(int32_t, const IVA_SCENE_ALARM* pAlarm, void* pUser) {
        auto& self = *static_cast<CLogin*>(pUser);
        if (pAlarm->record.head.dwAlarmID == self.nAlarms) ++self.nAlarms;
        for (const IVA_ALARM_PICTURE& picture : pAlarm->pictures)
            self.nPictures += picture.dwLength == kPicture;
    }
    static void OnEvent(int32_t, const F6_ALARM_INFO* pAlarm, void* pUser) {
        auto& self = *static_cast<CLogin*>(pUser);
        if (pAlarm->szIndex == std::to_string(self.nAlarms)) ++self.nAlarms;
    }
    // Two pictures belong to each event, so half the count is the index that is due: pictures 0
    // and 1 need "0", pictures 2 and 3 need "1".
    static void OnPicture(int32_t, const F6_ALARM_PICTURE* pPicture, void* pUser) {
        auto& self = *static_cast<CLogin*>(pUser);
        if (pPicture->szIndex == std::to_string(self.nPictures / 2) && pPicture->dwLength == kPicture) ++self.nPictures;
    }
};

// Asks for a burst on each login and returns the seconds until the last one is complete. An
// earlier burst has to be complete before, or its rest would be counted into this one.
double ReceiveBurst(std::span<CLogin> logins, EBurst eBurst) {
    const auto start = Clock::now();
    for (CLogin& login : logins) {
        // Reset ahead of the request, since the first alarms can come in before the call returns.
        login.nAlarms = login.nPictures = 0;
        if (!QVNET_SubcribeGPS(login.lLoginID, 1, eBurst, 0)) std::fputs("a burst can't be asked for\n", stderr);
    }
    for (const CLogin& login : logins) {
        while (login.nAlarms != kAlarms || login.nPictures != 2 * kAlarms) {
            std::this_thread::sleep_for(1ms);
            // The 20 seconds run from the start of the burst and are shared by all logins, not
            // granted to each.
            if (Seconds(start) < 20) continue;
            std::fprintf(stderr, "burst %d for %zu logins is lost or out of order: %u alarms, %u pictures\n", eBurst,
                         logins.size(), +login.nAlarms, +login.nPictures);
            // Ends at once without running destructors, while callbacks may still be busy. The
            // devices' process goes too, as it has asked for SIGKILL on its parent's death.
            std::_Exit(1);
        }
    }
    return Seconds(start);
}

// The field is given with its colon, "VmRSS:", because the file is read word by word. The result
// is 0 if the field isn't found.
double GetMemoryMiB(const std::string& strField) {
    std::ifstream status("/proc/self/status");
    double fKiB = 0;
    for (std::string strWord; status >> strWord;) {
        if (strWord == strField) status >> fKiB;
    }
    return fKiB / 1024;
}

// Uses up the first login. It has to run before the other measurements: VmHWM is the highest mark
// since the process began, and a peak of theirs would count as growth here.
void MeasureBlocked(std::span<CLogin> logins) {
    std::promise<void> release;
    std::shared_future<void> released = release.get_future();
    const int32_t lBlocked = logins[0].lLoginID;
    QVNET_IVA_ListenAlarmATMIDVR(
        lBlocked, [](int32_t, const IVA_SCENE_ALARM*, void* pUser) { static_cast<decltype(released)*>(pUser)->wait(); },
        &released);
    std::this_thread::sleep_for(100ms);  // for the rest of that subscription
    const double fBefore = GetMemoryMiB("VmRSS:");
    QVNET_SubcribeGPS(lBlocked, 1, kFlood, 0);
    // Each burst must arrive complete while the first login's callback hangs, or ReceiveBurst ends
    // the program.
    for (size_t i = 1; i <= 10; ++i)
        ReceiveBurst(logins.subspan(i, 1), kAnalytics);
    // The relay handles a connection's frames in turn, so it passes this request on only after the
    // flood is written. Success means that the flood has been read and the peak can be taken.
    while (!QVNET_StartListen(lBlocked)) {
        // its answer comes behind the flood
    }
    std::printf(
        "a blocked callback, 256 MiB sent: the process grows by %.0f MiB (goal: 96 at most), the others lose nothing\n",
        GetMemoryMiB("VmHWM:") - fBefore);
    // The callback waits on a local variable of this function, so it is let go before the logout
    // and before that variable disappears.
    release.set_value();
    QVNET_Logout(lBlocked);
}

// The address of the login is handed out as user data, so it must not move afterwards. main
// therefore creates the vector at its full size.
void Listen(CLogin& login, uint16_t nPort) {
    login.lLoginID = LogIn(nPort);
    QVNET_IVA_ListenAlarmATMIDVR(login.lLoginID, CLogin::OnAlarm, &login);
    QVNET_F6_SetAlarmUpCallback(login.lLoginID, CLogin::OnEvent, &login);
    QVNET_F6_SetAlarmPictureCallback(login.lLoginID, CLogin::OnPicture, &login);
}

}  // namespace

int main() {
    // Forks, so it comes before QVNET_Init and whatever threads that may start.
    const CDeviceProcess device(StartDevice);
    const uint16_t nPort = device.GetPorts();
    QVNET_Init(nullptr, nullptr);
    std::vector<CLogin> logins(kLogins + 1);
    for (CLogin& login : logins)
        Listen(login, nPort);
    MeasureBlocked(logins);

    const auto others = std::span(logins).subspan(1);
    const size_t nBytes = kLogins * MakeBurst(kAnalytics).size();
    double fPlain = 1e9, fLibrary = 1e9;
    // Both ways take turns, and the shortest time of three counts for each, which keeps a passing
    // disturbance out of the ratio.
    for (int i = 0; i < 3; ++i) {
        fPlain = std::min(fPlain, ReceivePlainly(nPort, nBytes));
        fLibrary = std::min(fLibrary, ReceiveBurst(others, kAnalytics));
    }
    const double fMiB = static_cast<double>(nBytes) / (1 << 20);
    // The bytes are the same, so the ratio of speeds is the inverse ratio of times: 2 s plainly
    // and 4 s through the library give 0.50.
    std::printf("analytics alarms: %.0f MiB/s, plain recv %.0f MiB/s: %.2f of it (goal: 0.25 or more)\n",
                fMiB / fLibrary, fMiB / fPlain, fPlain / fLibrary);
    std::printf("F6 events: all whole and in order after %.2f s, of which the pictures are held for 1\n",
                ReceiveBurst(others, kF6));
    QVNET_Cleanup();
}
