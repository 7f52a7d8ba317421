#include "protocol/qvav/frame_clock.h"

#include <chrono>
#include <utility>

#include "runtime/date_time.h"

namespace {

std::optional<int64_t> ReadSecond(uint32_t nPackedTime) {
    const CDateTime time = UnpackDateTime(nPackedTime);
    if (time.nMonth == 0 || time.nDay == 0) return std::nullopt;
    const std::chrono::sys_days day =
        std::chrono::year(static_cast<int>(time.nYear)) / std::chrono::month(time.nMonth) / std::chrono::day(time.nDay);
    return ((int64_t{day.time_since_epoch().count()} * 24 + time.nHour) * 60 + time.nMinute) * 60 + time.nSecond;
}

}  // namespace

uint32_t GetPackedTime(const FrameInfo& frame) {
    return PackDateTime({frame.nYear + 2000, frame.nMonth, frame.nDay, frame.nHour, frame.nMinute, frame.nSecond});
}

std::optional<int64_t> CFrameClock::Advance(uint32_t nPackedTime, int64_t nLongest) {
    const std::optional<int64_t> nNow = ReadSecond(nPackedTime);
    const std::optional<int64_t> nBefore = std::exchange(m_nSecond, nNow);
    if (!nNow || !nBefore || *nNow < *nBefore || *nNow - *nBefore > nLongest) return std::nullopt;
    return *nNow - *nBefore;
}
