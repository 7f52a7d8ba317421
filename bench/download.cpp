// What a download costs. The devices run in a process of their own.
//
//   rate     to a raw file through the exported functions, against a plain loop of recv and write
//   memory   behind a slow callback, of a device that pauses and of one that doesn't
//
// A device is paused when 180 pieces wait, and what it has sent by then still comes. At the pace of a network that is
// little. Without any limit it is what the socket buffers hold and a late thread lets through: some MiB, different at
// each pause, so that the highest mark rises now and then without anything being kept.
#include <fcntl.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "devices.h"
#include "measure.h"
#include "plain_sockets.h"
#include "qvnet/qvnet.h"
#include "runtime/settings.h"
#include "simulator/simulated_device.h"
#include "simulator/test_files.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t kPiece = 32 * 1024;
constexpr uint32_t kPieces = 16384;
constexpr double kMiB = 1024 * 1024;

struct CPorts {
    uint16_t nPausing;
    uint16_t nPaced;
    uint16_t nDeaf;
};

CPorts StartDevices() {
    constexpr uint32_t kGigabit = 3800;  // pieces in a second
    const auto start = [](uint32_t nPerSecond = 0) {
        auto* const pDevice = new CSimulatedDevice({.features = {}});
        pDevice->SetPlaybackStream({.nFrames = kPieces, .nBytes = kPiece, .nPerSecond = nPerSecond});
        return pDevice;
    };
    CSimulatedDevice* const pDeaf = start();
    pDeaf->On(0xCC, [](const CDeviceRequest&) { return CFrames(); });
    CSimulatedDevice* const pPausing = start();
    // The same stream for a connection that doesn't log in.
    pPausing->On(CAsked(0xA1, 0xFE), [pPausing](const CDeviceRequest& request) {
        pPausing->StartStream(request.m_nLink, "plain", CDeviceFrame(0xBB),
                              {.nFrames = kPieces, .nBytes = kPiece, .nPerSecond = 0});
        return CFrames();
    });
    return {pPausing->GetPort(), start(kGigabit)->GetPort(), pDeaf->GetPort()};
}

double MeasurePlainRate(uint16_t nPort, const std::string& strPath) {
    const CFileDescriptor socket = ConnectToLoopback(nPort);
    const CFileDescriptor file(open(strPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600));
    const std::string strRequest = CDeviceFrame(0xA1).Set8(8, 0xFE).Encode();
    std::vector<char> buffer(128 * 1024);
    const auto start = Clock::now();
    send(socket.Get(), strRequest.data(), strRequest.size(), 0);
    for (size_t nLeft = kPieces * (kPiece + CDeviceFrame::kHeaderSize); nLeft > 0;) {
        const ssize_t n = recv(socket.Get(), buffer.data(), buffer.size(), 0);
        if (n <= 0 || write(file.Get(), buffer.data(), static_cast<size_t>(n)) != n) std::abort();
        nLeft -= static_cast<size_t>(n);
    }
    return kPieces * kPiece / Seconds(start);
}

struct CProgress {
    std::atomic<bool> bFailed{false};
    std::atomic<bool> bEnded{false};
};

void OnPosition(int32_t, uint32_t, uint32_t nPosition, void* pUser) {
    auto& progress = *static_cast<CProgress*>(pUser);
    if (nPosition == QVNET_DOWNLOAD_FAILED) progress.bFailed = true;
    if (nPosition == QVNET_POSITION_END) progress.bEnded = true;
}

int32_t Download(int32_t lLoginID, const char* szPath, DownloadDataCallBack pOnData, CProgress& progress) {
    RecordFileInfo record{};
    record.nLength = kPieces * kPiece / 1024;
    const int32_t lHandle =
        QVNET_DownloadByRecordFileV3(lLoginID, &record, szPath, OnPosition, &progress, pOnData, nullptr, nullptr);
    if (lHandle == 0) std::abort();
    return lHandle;
}

double MeasureRate(int32_t lLoginID, const std::string& strPath) {
    CProgress progress;
    const auto start = Clock::now();
    const int32_t lHandle = Download(lLoginID, strPath.c_str(), nullptr, progress);
    while (!progress.bEnded)
        std::this_thread::sleep_for(1ms);
    const double dSeconds = Seconds(start);
    QVNET_StopDownload(lHandle);
    if (progress.bFailed || std::filesystem::file_size(strPath) != kPieces * kPiece) std::abort();
    return kPieces * kPiece / dSeconds;
}

double GetResidentMiB() {
    return static_cast<double>(GetResidentBytes()) / kMiB;
}

int32_t TakeSlowly(int32_t, uint32_t, const uint8_t*, uint32_t, void*) {
    std::this_thread::sleep_for(1ms);
    return 1;
}

void MeasureMemory(uint16_t nPort, const char* szDevice, const char* szGoal) {
    const int32_t lLoginID = LogIn(nPort);
    const double dBefore = GetResidentMiB();
    CProgress progress;
    Download(lLoginID, nullptr, TakeSlowly, progress);
    double dMost[5] = {};
    for (double& dOfSecond : dMost) {
        for (const auto start = Clock::now(); Clock::now() - start < 1s; std::this_thread::sleep_for(2ms))
            dOfSecond = std::max(dOfSecond, GetResidentMiB() - dBefore);
    }
    std::printf("memory, %s, second by second:", szDevice);
    for (const double dOfSecond : dMost)
        std::printf(" +%.0f", dOfSecond);
    std::printf(" MiB%s (goal: %s)\n", progress.bFailed ? ", ended early" : "", szGoal);
    QVNET_Logout(lLoginID);
}

}  // namespace

int main() {
    const CDeviceProcess<CPorts> devices(StartDevices);
    const media_test::TestFolder folder;
    if (!QVNET_Init(nullptr, nullptr)) return 1;
    MeasureMemory(devices.GetPorts().nPaced, "a device that pauses, at 1 Gbit/s", "flat");
    MeasureMemory(devices.GetPorts().nPausing, "on top of that, at full speed", "flat but for what is on its way");
    SetSetting("stream.limit", "67108864");
    MeasureMemory(devices.GetPorts().nDeaf, "one that doesn't", "about the limit of 64 MiB at most");
    ClearSetting("stream.limit");

    const int32_t lLoginID = LogIn(devices.GetPorts().nPausing);
    double dPlain = 0, dLibrary = 0;
    for (int i = 0; i < 3; ++i) {
        dPlain = std::max(dPlain, MeasurePlainRate(devices.GetPorts().nPausing, folder / "saved"));
        std::filesystem::remove(folder / "saved");
        dLibrary = std::max(dLibrary, MeasureRate(lLoginID, folder / "saved"));
        std::filesystem::remove(folder / "saved");
    }
    std::printf("rate: %.0f MiB/s, plain %.0f MiB/s: %.2f of it (goal: 0.5 or more)\n", dLibrary / kMiB, dPlain / kMiB,
                dLibrary / dPlain);
    QVNET_Cleanup();
    return 0;
}
