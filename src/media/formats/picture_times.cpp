#include "media/formats/picture_times.h"

#include <algorithm>
#include <iterator>
#include <utility>

using namespace std::chrono_literals;

namespace {

// Seconds. What is missing for longer isn't waited for: recordings that follow each other may lie hours apart.
constexpr int64_t kLongestGap = 60;
constexpr size_t kRecentSeconds = 5;

}  // namespace

CPictureTimes::CPictureTimes(uint32_t nPicturesPerSecond)
    : m_announced(Time(1s) / std::max(nPicturesPerSecond, 1U)), m_step(m_announced) {}

bool CPictureTimes::Add(uint32_t nPackedTime, bool bFollows) {
    const uint32_t nPicture = m_nCount++;
    const int64_t nHeard = std::exchange(m_nHeard, 0);
    const auto nGap =
        m_clock.Advance(nPackedTime, bFollows ? std::max(nHeard + 1, CFrameClock::kLongestGap) : kLongestGap);
    if (nPicture == 0) return false;
    if (!nGap) m_bAdrift = true;
    if (!nGap || (*nGap == 0 && bFollows)) return false;

    const Time gap = std::chrono::seconds(*nGap);
    const bool bFull = IsFull(nPicture, gap);
    const Time stood = std::exchange(m_stood, 0s);
    if (stood > 0s && bFull) {
        m_nRecent = m_seconds.size() - 2;  // the camera has become faster
    } else if (stood > 0s) {
        m_seconds.back().begin += stood;
        m_seconds.back().before += stood;
        m_second += stood;
    }
    if (!bFollows || *nGap > CFrameClock::kLongestGap) {
        GoOnAfterGap(nPicture, gap);
        return false;
    }
    const Time length = (nPicture - m_seconds.back().nFirst) * m_step;
    if (bFull && stood == 0s) m_stood = length - gap;
    // What is missing may come with the next second, and its sound then needs the room.
    const bool bLacked = std::exchange(m_bLacks, length + 200ms < gap);
    EndSecond(nPicture, gap);
    return m_stood == 0s && (!m_bLacks || bLacked) && m_seconds.size() > 2;
}

// Whether the last second holds far more pictures than fit in it. Those that came late are missing in the seconds
// before.
bool CPictureTimes::IsFull(uint32_t nPicture, Time gap) const {
    if (!m_bWhole || m_bAdrift || m_seconds.size() < m_nRecent + 2) return false;
    constexpr std::chrono::milliseconds kTooMuch(800);
    const CSecond& last = m_seconds.back();
    const CSecond& from = m_stood > 0s ? last : m_seconds[m_nRecent];
    return (nPicture - last.nFirst) * m_announced > gap + kTooMuch + m_announced &&
           (nPicture - from.nFirst) * m_step > m_second - from.begin + gap + kTooMuch + m_step;
}

// The next second will tell when the picture was taken. Until then it takes the middle of its own.
void CPictureTimes::GoOnAfterGap(uint32_t nPicture, Time gap) {
    const Time end = GetEnd(nPicture);
    m_second = (m_bAdrift ? end : m_second) + gap;
    m_seconds.push_back({nPicture, gap > 0s ? std::max(end, m_second + 500ms) : end, end});
    m_bWhole = m_bAdrift = false;
}

// The picture is the first of the next one. A second of a clock that is adrift lasts as long as its pictures.
void CPictureTimes::EndSecond(uint32_t nPicture, Time gap) {
    CSecond& last = m_seconds.back();
    const Time length = (nPicture - last.nFirst) * m_step;
    m_second = m_bAdrift ? last.begin + length : m_second + gap;
    if (!m_bWhole) {
        if (!m_bAdrift)
            last.begin = m_seconds.size() == 1 ? m_second - length : std::max(last.before, m_second - length);
        m_nRecent = m_seconds.size();
    }
    m_seconds.push_back({nPicture, m_second, m_second});
    if (m_bWhole && m_stood == 0s) LearnStep();
    m_bWhole = true;
    m_bAdrift = false;
}

void CPictureTimes::LearnStep() {
    if (m_seconds.size() == 3) {
        // Now it shows how long the pictures before the first whole second took.
        const uint32_t nBefore = m_seconds[1].nFirst;
        const Time longest = std::max<Time>(m_announced, m_seconds[1].begin / nBefore);
        m_seconds[0].begin = m_seconds[1].begin - nBefore * std::min(GetStep(1), longest);
    }
    const size_t nEnd = m_seconds.size() - 1;
    if (nEnd - m_nRecent > kRecentSeconds) m_nRecent = nEnd - kRecentSeconds;
    if (nEnd - m_nRecent > 1) m_step = Time::max();  // a single second may be an odd one
    for (size_t i = m_nRecent; i < nEnd; ++i)
        m_step = std::min(m_step, GetStep(i));
}

// Between the pictures of a second.
CPictureTimes::Time CPictureTimes::GetStep(size_t nSecond) const {
    if (nSecond + 1 == m_seconds.size()) return m_step;
    const CSecond& second = m_seconds[nSecond];
    const CSecond& next = m_seconds[nSecond + 1];
    return (next.before - second.begin) / (next.nFirst - second.nFirst);
}

// Of the pictures before one of the last second.
CPictureTimes::Time CPictureTimes::GetEnd(uint32_t nPicture) const {
    return m_seconds.back().begin + (nPicture - m_seconds.back().nFirst) * m_step;
}

CPictureTimes::Time CPictureTimes::GetTime(uint32_t nPicture) const {
    const auto next = std::upper_bound(m_seconds.begin() + 1, m_seconds.end(), nPicture,
                                       [](uint32_t n, const CSecond& second) { return n < second.nFirst; });
    const auto nSecond = static_cast<size_t>(std::distance(m_seconds.begin(), next)) - 1;
    const CSecond& second = m_seconds[nSecond];
    return second.begin + (nPicture - second.nFirst) * GetStep(nSecond) - m_seconds[0].begin;
}

std::vector<PictureSteps> CPictureTimes::GetSteps() const {
    std::vector<PictureSteps> steps;
    if (m_nCount == 0) return steps;
    const auto add = [&](uint32_t nCount, Time step) {
        if (!steps.empty() && steps.back().step == step) {
            steps.back().nCount += nCount;
        } else if (nCount > 0) {
            steps.push_back({nCount, step});
        }
    };
    const Time tolerance = 150ms + m_announced;
    std::vector<CSecond> ends(m_seconds.begin() + 1, m_seconds.end());
    ends.push_back({m_nCount, GetEnd(m_nCount), GetEnd(m_nCount)});
    uint32_t nFirst = 0;
    Time time = m_seconds[0].begin;
    for (auto next = ends.begin(); next != ends.end();) {
        // As many seconds as even steps lead to, up to a gap.
        Time shortest = 1us;
        Time longest = Time::max();
        bool bGap = false;
        for (; next != ends.end() && !bGap; ++next) {
            const int64_t nPictures = next->nFirst - nFirst;
            const Time least = std::max(shortest, (next->before - tolerance - time) / nPictures);
            const Time most = std::min(longest, std::max<Time>((next->before + tolerance - time) / nPictures, 1us));
            if (least > most) break;
            shortest = least;
            longest = most;
            bGap = next->begin > next->before;
        }
        const CSecond& end = *std::prev(next);
        const bool bAsAnnounced = shortest <= m_announced && m_announced <= longest;
        const Time step = bAsAnnounced ? m_announced : (shortest + longest) / 2;
        const uint32_t nBeforeLast = end.nFirst - nFirst - 1;
        time += nBeforeLast * step;
        // The last picture stays until the next one.
        const Time last = bGap ? std::max<Time>(end.begin - time, 1us) : step;
        add(nBeforeLast, step);
        add(1, last);
        time += last;
        nFirst = end.nFirst;
    }
    if (steps.size() == 1 && steps[0].step == m_announced) steps.clear();
    return steps;
}
