#include "player/capture.h"

#include <algorithm>
#include <array>

using namespace std::chrono_literals;

namespace {

// A little less than a block lasts: a device whose clock is faster than ours must not run over.
constexpr auto kBlockInterval = 39950us;
constexpr auto kLongestCatchUp = 1s;
constexpr auto kDeviceWait = 10ms;  // for the rest of a block

}  // namespace

void CCapture::Run() {
    std::array<int16_t, IPlayer::kCaptureBlockSize / sizeof(int16_t)> block{};
    size_t nFill = 0;
    Clock::time_point due = Clock::now() + kBlockInterval;
    while (!IsStopping()) {
        const ptrdiff_t nRead = nFill < block.size() ? m_microphone.Read(std::span(block).subspan(nFill)) : 0;
        if (nRead < 0) return m_host.Log("the microphone is gone");
        nFill += static_cast<size_t>(nRead);
        const Clock::time_point now = Clock::now();
        if (now < due || nFill < block.size()) {
            Sleep(now < due ? due : now + kDeviceWait);
            continue;
        }
        if (!IsStopping()) m_onBlock({reinterpret_cast<const uint8_t*>(block.data()), sizeof(block)});
        nFill = 0;
        due = std::max(due, now - kLongestCatchUp) + kBlockInterval;
    }
}

void CCapture::Release() {
    m_microphone = {};
    m_onBlock = nullptr;
}
