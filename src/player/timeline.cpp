#include "player/timeline.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// A second with so many times the pictures that it should have is a clock that stands still.
constexpr uint32_t kFullestSecond = 3;

}  // namespace

void CTimeline::SetRate(uint32_t nPicturesPerSecond) {
    m_nRate = nPicturesPerSecond != 0 ? nPicturesPerSecond : kDefaultRate;
}

PictureStamp CTimeline::Next(uint32_t nPackedTime) {
    const StreamTime interval = (1s - 1us) / m_nRate + 1us;  // rounded up, so that the pictures of a second fill it
    const StreamTime byRate = m_nCount == 0 ? StreamTime() : m_last + interval;
    FollowClock(m_clock.Advance(nPackedTime), byRate);
    m_last = std::clamp<StreamTime>(byRate, m_secondStart, m_secondStart + 1s - 1ms);
    return {m_nCount++, m_last, nPackedTime};
}

// Finds when the second of the picture began, which by its rate would come at that time.
void CTimeline::FollowClock(std::optional<int64_t> nGap, StreamTime time) {
    m_nInSecond = nGap == 0 ? m_nInSecond + 1 : 1;
    if (!nGap || m_nInSecond > kFullestSecond * m_nRate) {
        m_secondStart = time;
        m_bSeenStart = false;
    } else if (*nGap > 0) {
        const StreamTime latest = m_secondStart + std::chrono::seconds(*nGap);
        m_secondStart = m_bSeenStart ? latest : std::clamp<StreamTime>(time, latest - 1s, latest);
        m_bSeenStart = true;
    }
}
