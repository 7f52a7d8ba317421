#include "media/formats/picture_times.h"

#include <algorithm>
#include <iterator>
#include <utility>

using namespace std::chrono_literals;

namespace {

// Seconds. What is missing for longer isn't waited for: recordings that follow each other may lie hours apart.
constexpr int64_t kLongestGap = 60;

}  // namespace

CPictureTimes::CPictureTimes(uint32_t nPicturesPerSecond)
    : m_announced(Time(1s) / std::max(nPicturesPerSecond, 1U)),
      m_tolerance(150ms + m_announced),
      m_parts{{0, 0, 0s, m_announced}} {}

bool CPictureTimes::Add(uint32_t nPackedTime, bool bFollows) {
    const uint32_t nPicture = m_nCount++;
    const int64_t nHeard = std::exchange(m_nHeard, 0);
    const auto nGap =
        m_clock.Advance(nPackedTime, bFollows ? std::max(nHeard + 1, CFrameClock::kLongestGap) : kLongestGap);
    if (nPicture == 0) return false;
    if (m_nFullEnd != 0 && (!nGap || !bFollows || *nGap > CFrameClock::kLongestGap)) {
        EndSecond(std::exchange(m_nFullEnd, 0), m_fullGap, true);
    }
    if (!nGap) {
        m_bAdrift = true;
        return false;
    }
    if (!bFollows || *nGap > CFrameClock::kLongestGap) {
        GoOnAfterGap(nPicture, std::chrono::seconds(*nGap));
        return false;
    }
    if (*nGap == 0) return false;

    // A second that holds far more pictures than the announced and the one before was none, unless the next does too.
    const uint32_t nInSecond = nPicture - (m_nFullEnd != 0 ? m_nFullEnd : m_nSecondStart);
    const auto nUsual = std::max(m_nInLastSecond, static_cast<uint32_t>(1s / m_announced));
    const bool bFull = m_nInLastSecond > 0 && !m_bAdrift && nInSecond > nUsual + nUsual / 2 + 1;
    if (const uint32_t nFullEnd = std::exchange(m_nFullEnd, 0); nFullEnd != 0) {
        EndSecond(nFullEnd, m_fullGap, !bFull);
    } else if (bFull) {
        m_nFullEnd = nPicture;
        m_fullGap = std::chrono::seconds(*nGap);
        return false;
    }
    EndSecond(nPicture, std::chrono::seconds(*nGap), std::exchange(m_bAdrift, false));
    return m_parts.size() > 1 || m_longest > 0s;
}

// The picture is the first of the next one. A second of a clock that is adrift lasts as long as its pictures.
void CPictureTimes::EndSecond(uint32_t nPicture, Time gap, bool bAdrift) {
    const uint32_t nInSecond = nPicture - m_nSecondStart;
    const Time duration = bAdrift ? nInSecond * m_parts.back().step : gap;
    if (m_bAnchored) {
        m_lastSecond = {m_nSecondStart, m_nSecondStart, m_second, duration / nInSecond};
        if (!bAdrift) m_nInLastSecond = nInSecond;
    }
    m_second += duration;
    m_nSecondStart = nPicture;
    LeadToSecond(nPicture);
}

// The next second will tell when the picture was taken. Until then it takes the middle of its own.
void CPictureTimes::GoOnAfterGap(uint32_t nPicture, Time gap) {
    const CPart& before = m_parts.back();
    Time time = before.GetTime(nPicture);
    m_second = (m_bAdrift ? time : m_second) + gap;
    if (gap > 0s) time = std::max(time, m_second + 500ms);
    m_parts.push_back({nPicture, nPicture, time, before.step});
    m_bAnchored = m_bAdrift = false;
    m_longest = 0s;
    m_nSecondStart = nPicture;
}

// The picture is the first of its second.
void CPictureTimes::LeadToSecond(uint32_t nPicture) {
    CPart& part = m_parts.back();
    if (!m_bAnchored) {
        m_bAnchored = true;
        part.nAnchor = nPicture;
        part.anchorTime = m_second;
    } else if (!NarrowStep(nPicture) && part.nFirst < m_lastSecond.nFirst) {
        // Even steps led to the second before, but don't lead here.
        const uint32_t nBefore = m_lastSecond.nFirst;
        m_parts.push_back({nBefore, nBefore, part.GetTime(nBefore), part.step});
        m_longest = 0s;
        NarrowStep(nPicture);
    }
}

// False when no step leads to this second and to those before it.
bool CPictureTimes::NarrowStep(uint32_t nPicture) {
    CPart& part = m_parts.back();
    const int64_t nSteps = int64_t{nPicture} - part.nAnchor;
    Time shortest = std::max<Time>((m_second - m_tolerance - part.anchorTime) / nSteps, 1us);
    Time longest = (m_second + m_tolerance - part.anchorTime) / nSteps;
    if (m_longest > 0s) {
        shortest = std::max(shortest, m_shortest);
        longest = std::min(longest, m_longest);
    }
    if (shortest > longest) return false;
    m_shortest = shortest;
    m_longest = longest;
    const bool bAsAnnounced = shortest <= m_announced && m_announced <= longest;
    part.step = bAsAnnounced ? m_announced : (shortest + longest) / 2;
    return true;
}

CPictureTimes::Time CPictureTimes::GetClockTime(uint32_t nPicture) const {
    if (m_longest > 0s && nPicture >= m_lastSecond.nFirst) return m_lastSecond.GetTime(nPicture);
    const auto next = std::upper_bound(m_parts.begin() + 1, m_parts.end(), nPicture,
                                       [](uint32_t n, const CPart& part) { return n < part.nFirst; });
    CPart part = *std::prev(next);
    if (next == m_parts.end() && m_longest > 0s) part.step = (m_shortest + m_longest) / 2;
    return part.GetTime(nPicture);
}

CPictureTimes::Time CPictureTimes::GetTime(uint32_t nPicture) const {
    return GetClockTime(nPicture) - GetClockTime(0);
}

std::vector<PictureSteps> CPictureTimes::GetSteps() const {
    std::vector<PictureSteps> steps;
    if (m_parts.size() == 1 && m_parts.front().step == m_announced) return steps;
    const auto add = [&](uint32_t nCount, Time step) {
        if (!steps.empty() && steps.back().step == step) {
            steps.back().nCount += nCount;
        } else if (nCount > 0) {
            steps.push_back({nCount, step});
        }
    };
    Time time = m_parts.front().GetTime(0);
    for (size_t i = 0; i < m_parts.size(); ++i) {
        const CPart& part = m_parts[i];
        const bool bLast = i + 1 == m_parts.size();
        const uint32_t nCount = (bLast ? m_nCount : m_parts[i + 1].nFirst) - part.nFirst;
        add(nCount - 1, part.step);
        time += (nCount - 1) * part.step;
        // The last one stays until the next part begins.
        const Time last = bLast ? part.step : std::max<Time>(m_parts[i + 1].GetTime(m_parts[i + 1].nFirst) - time, 1us);
        add(1, last);
        time += last;
    }
    return steps;
}
