// What it costs to show a recording of 1920 by 1080 in a window of that size: the processor time of the library and of
// the X server together, with memory that they share and over a socket. Fails when sharing saves less than a fifth.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <thread>

#include "measure.h"
#include "qvnet/qvnet.h"
#include "simulator/media_clips.h"
#include "simulator/test_desktop.h"

namespace {

using namespace std::chrono_literals;

constexpr uint16_t kWidth = 1920;
constexpr uint16_t kHeight = 1080;
constexpr int kSeconds = 4;
constexpr int kPictures = 25 * kSeconds;
constexpr int kRounds = 3;

media_test::Bytes MakeRecording() {
    media_test::Bytes stream;
    for (uint32_t nSecond = 0; nSecond < kSeconds; ++nSecond) {
        const media_test::ClipSettings settings{
            .picture = {2, 25, kWidth, kHeight}, .nKeyInterval = 25, .nFirstSecond = nSecond, .bTestCard = true};
        media_test::Append(stream, media_test::MakeClip(settings).GetStream());
    }
    return stream;
}

double GetProcessorSecondsOf(pid_t nProcess) {
    std::ifstream file("/proc/" + std::to_string(nProcess) + "/stat");
    std::string strField;
    double dTicks = 0;
    for (int n = 1; n <= 15 && file >> strField; ++n) {
        if (n >= 14) dTicks += std::strtod(strField.c_str(), nullptr);  // of the user and of the system
    }
    return dTicks / static_cast<double>(sysconf(_SC_CLK_TCK));
}

// In processor seconds for each picture.
double Play(const std::string& strPath, bool bSharesMemory) {
    CTestDisplay display({.nWidth = kWidth, .nHeight = kHeight, .bSharesMemory = bSharesMemory});
    const auto getSeconds = [&] { return GetProcessorSeconds() + GetProcessorSecondsOf(display.GetServer()); };
    const double dBefore = getSeconds();
    const int32_t lHandle =
        QVNET_PlayBackLocalFile(strPath.c_str(), display.MakeWindow(kWidth, kHeight), nullptr, nullptr);
    if (lHandle <= 0) std::exit(EXIT_FAILURE);
    std::this_thread::sleep_for(std::chrono::seconds(kSeconds) + 500ms);
    const double dSpent = getSeconds() - dBefore;
    QVNET_StopPlayBack(lHandle);
    return dSpent / kPictures;
}

}  // namespace

int main() {
    const media_test::TestFolder folder;
    media_test::WriteFile(folder / "recording", MakeRecording());
    if (!QVNET_Init(nullptr, nullptr)) return EXIT_FAILURE;
    double dShared = 1e9;
    double dSocket = 1e9;
    // By turns and with the least of each, so that other work on the machine hits both alike.
    for (int i = 0; i < kRounds; ++i) {
        dShared = std::min(dShared, Play(folder / "recording", true));
        dSocket = std::min(dSocket, Play(folder / "recording", false));
    }
    QVNET_Cleanup();
    std::printf("window %.1f ms for each picture, over the socket %.1f ms: %.2f of it (goal: 0.8 at most)\n",
                dShared * 1e3, dSocket * 1e3, dShared / dSocket);
    return dShared / dSocket <= 0.8 ? EXIT_SUCCESS : EXIT_FAILURE;
}
