#include "player/timeline.h"

#include <algorithm>

#include "runtime/date_time.h"

using namespace std::chrono_literals;

namespace {

constexpr int64_t kLongestGap = 2;  // seconds; more is a jump
// A second with so many times the pictures that it should have is a clock that stands still.
constexpr uint32_t kFullestSecond = 3;

std::optional<int64_t> ReadSecond(uint32_t nPackedTime) {
    const CDateTime time = UnpackDateTime(nPackedTime);
    if (time.nMonth == 0 || time.nDay == 0) return std::nullopt;
    const std::chrono::sys_days day =
        std::chrono::year(static_cast<int>(time.nYear)) / std::chrono::month(time.nMonth) / std::chrono::day(time.nDay);
    return ((int64_t{day.time_since_epoch().count()} * 24 + time.nHour) * 60 + time.nMinute) * 60 + time.nSecond;
}

}  // namespace

void CTimeline::SetRate(uint32_t nPicturesPerSecond) {
    m_nRate = nPicturesPerSecond != 0 ? nPicturesPerSecond : kDefaultRate;
}

PictureStamp CTimeline::Next(uint32_t nPackedTime) {
    const StreamTime interval = (1s - 1us) / m_nRate + 1us;  // rounded up, so that the pictures of a second fill it
    const StreamTime byRate = m_nCount == 0 ? StreamTime() : m_last + interval;
    FollowClock(ReadSecond(nPackedTime), byRate);
    m_last = std::clamp<StreamTime>(byRate, m_secondStart, m_secondStart + 1s - 1ms);
    return {m_nCount++, m_last, nPackedTime};
}

// Finds when the second of the picture began, which by its rate would come at that time.
void CTimeline::FollowClock(std::optional<int64_t> nSecond, StreamTime time) {
    const int64_t nGap = nSecond && m_nSecond ? *nSecond - *m_nSecond : -1;
    m_nSecond = nSecond;
    m_nInSecond = nGap == 0 ? m_nInSecond + 1 : 1;
    if (nGap < 0 || nGap > kLongestGap || m_nInSecond > kFullestSecond * m_nRate) {
        m_secondStart = time;
        m_bSeenStart = false;
    } else if (nGap > 0) {
        const StreamTime latest = m_secondStart + std::chrono::seconds(nGap);
        m_secondStart = m_bSeenStart ? latest : std::clamp<StreamTime>(time, latest - 1s, latest);
        m_bSeenStart = true;
    }
}
