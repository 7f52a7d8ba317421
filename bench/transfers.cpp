// What file transfers cost, with 64 MiB on loopback.
//
//   firmware    the memory that announcing a file takes
//   alarm file  saved in pieces of 8 KiB, against a plain loop that receives and writes the same bytes
#include <sys/resource.h>
#include <sys/socket.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <string>
#include <vector>

#include "devices.h"
#include "measure.h"
#include "plain_sockets.h"
#include "qvnet/analytics_files.h"
#include "qvnet/file_transfers.h"
#include "qvnet/management.h"
#include "simulator/simulated_device.h"
#include "simulator/test_files.h"
#include "simulator/upload_desk.h"

namespace {

constexpr size_t kFileSize = 64 << 20;
constexpr size_t kPieceSize = 8192;
constexpr uint32_t kPieces = kFileSize / kPieceSize;
constexpr double kMiB = 1 << 20;

void Need(bool bDone, const char* szWhat) {
    if (bDone) return;
    std::fprintf(stderr, "failed: %s\n", szWhat);
    std::_Exit(1);
}

double GetPeakMiB() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return static_cast<double>(usage.ru_maxrss) / 1024;
}

void MeasureFirmware(int32_t lLoginID, const std::string& strPath) {
    std::ofstream(strPath) << "QV";
    std::filesystem::resize_file(strPath, kFileSize);
    const double fBefore = GetPeakMiB();
    Need(QVNET_StopUpgrade(QVNET_StartUpgrade(lLoginID, strPath.c_str(), nullptr, nullptr)) == 1, "the announcement");
    std::printf("firmware    %.1f MiB to announce %.0f MiB (goal: at most %.1f)\n", GetPeakMiB() - fBefore,
                kFileSize / kMiB, kFileSize / kMiB / 10);
}

constexpr uint8_t kDownload = 0xD3;
constexpr uint8_t kPlainRequest = 0x81;  // which the device takes without a login

uint16_t StartDevice() {
    static CSimulatedDevice device({.features = {{"NewFs", 1}}});
    const CUploadDesk desk(device);
    const auto start = [](const CDeviceRequest& request) {
        if (request.Get8(17) == 1) return CFrames();  // the stop
        const CDeviceFrame piece = CDeviceFrame(kDownload).Set32(8, kFileSize).Set8(18, 2).Set8(19, 1);
        const CStreamPlan plan{kPieces, kPieceSize, 0, [](uint32_t) { return std::string(kPieceSize, 'x'); }};
        device.StartStream(request.m_nLink, "alarm file", piece, plan);
        return CFrames();
    };
    device.On(kDownload, start);
    device.On(kPlainRequest, start);
    return device.GetPort();
}

void SavePlainly(uint16_t nPort, const std::string& strPath) {
    const CFileDescriptor socket = ConnectToLoopback(nPort);
    const std::string strRequest = CDeviceFrame(kPlainRequest).Encode();
    send(socket.Get(), strRequest.data(), strRequest.size(), 0);

    std::ofstream file(strPath, std::ios::binary);
    std::vector<char> frame(CDeviceFrame::kHeaderSize + kPieceSize);
    for (uint32_t i = 0; i < kPieces; ++i) {
        Need(recv(socket.Get(), frame.data(), frame.size(), MSG_WAITALL) == std::ssize(frame), "receiving");
        file.write(frame.data() + CDeviceFrame::kHeaderSize, kPieceSize);
    }
}

void SaveByLibrary(int32_t lLoginID, const std::string& strFolder) {
    std::promise<void> done;
    const auto onProgress = [](int32_t, int32_t nTotal, int32_t nPosition, void* pUser) {
        Need(nPosition >= 0, "the download");
        if (nPosition == nTotal) static_cast<std::promise<void>*>(pUser)->set_value();
    };
    Need(QVNET_IVA_DownloadFileIDVR(lLoginID, 1, strFolder.c_str(), 0, onProgress, &done, 0) > 0, "starting");
    done.get_future().wait();
    QVNET_IVA_StopDownload(lLoginID);
}

// The best of a few, in MiB a second.
template <class Save>
double MeasureSpeed(const std::string& strPath, Save save) {
    double fBest = 0;
    for (int i = 0; i < 5; ++i) {
        const auto start = Clock::now();
        save();
        fBest = std::max(fBest, kFileSize / kMiB / Seconds(start));
        Need(std::filesystem::file_size(strPath) == kFileSize, "saving all");
        std::filesystem::remove(strPath);
    }
    return fBest;
}

}  // namespace

int main() {
    const CDeviceProcess<uint16_t> device(StartDevice);
    const media_test::TestFolder folder;
    QVNET_Init(nullptr, nullptr);
    const int32_t lLoginID = LogIn(device.GetPorts());
    MeasureFirmware(lLoginID, folder / "firmware");

    const std::string strPath = folder / "1.dav";
    const double fPlain = MeasureSpeed(strPath, [&] { SavePlainly(device.GetPorts(), strPath); });
    const double fLibrary = MeasureSpeed(strPath, [&] { SaveByLibrary(lLoginID, folder / "."); });
    std::printf("alarm file  %.0f MiB/s, plain %.0f MiB/s: %.2f of it (goal: at least 0.50)\n", fLibrary, fPlain,
                fLibrary / fPlain);
    QVNET_Cleanup();
}
