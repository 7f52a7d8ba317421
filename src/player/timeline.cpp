#include "player/timeline.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace {

// A second with so many times the pictures that it should have is a clock that stands still.
constexpr uint32_t kFullestSecond = 3;

}  // namespace

void CTimeline::SetRate(uint32_t nPicturesPerSecond) {
    const uint32_t nRate = nPicturesPerSecond != 0 ? nPicturesPerSecond : kDefaultRate;
    if (std::exchange(m_nAnnounced, nRate) == nRate) return;
    m_nRate = nRate;
    if (m_nCount != 0) m_lastSeconds.fill(nRate);
}

PictureStamp CTimeline::Next(uint32_t nPackedTime) {
    const std::optional<int64_t> nGap = m_clock.Advance(nPackedTime);
    // The part of a second that a stream has joined tells only of a higher rate.
    if (nGap == 1 && (m_bSeenStart || m_nInSecond > m_nRate)) EndSecond();
    const StreamTime interval = (1s - 1us) / m_nRate + 1us;  // rounded up, so that the pictures of a second fill it
    const StreamTime byRate = m_nCount == 0 ? StreamTime() : m_last + interval;
    FollowClock(nGap, byRate);
    m_last = std::clamp<StreamTime>(byRate, m_secondStart, m_secondStart + 1s - 1ms);
    return {m_nCount++, m_last, nPackedTime};
}

// Finds when the second of the picture began, which by its rate would come at that time.
void CTimeline::FollowClock(std::optional<int64_t> nGap, StreamTime time) {
    m_nInSecond = nGap == 0 ? m_nInSecond + 1 : 1;
    if (!nGap || m_nInSecond > kFullestSecond * std::max(m_nRate, m_nAnnounced)) {
        m_secondStart = time;
        m_bSeenStart = false;
    } else if (*nGap > 0) {
        const StreamTime latest = m_secondStart + std::chrono::seconds(*nGap);
        m_secondStart = m_bSeenStart ? latest : std::clamp<StreamTime>(time, latest - 1s, latest);
        m_bSeenStart = true;
    }
}

// The middle one of the last three sets the pace: a single second that lacks pictures doesn't change it. Up to the
// announced rate one is enough, and one picture more or fewer is that rate.
void CTimeline::EndSecond() {
    const auto [nBefore, nEarlier] = m_lastSeconds;
    const bool bAsAnnounced = m_nInSecond + 1 >= m_nAnnounced && m_nInSecond <= m_nAnnounced + 1;
    m_nRate = bAsAnnounced
                  ? m_nAnnounced
                  : std::clamp(m_nInSecond, std::min(nBefore, nEarlier), std::max({nBefore, nEarlier, m_nAnnounced}));
    m_lastSeconds = {m_nInSecond, nBefore};
}
