// Finds out when the pictures of a recording were taken, so that it shows them at the right speed.
//
// Frames carry whole seconds, and key pictures a whole frame rate, which a camera may keep only nearly or not at all.
// So each second of the clock gets its place in the recording, and its pictures are spread over it: an odd one affects
// only itself. In the end pictures are spaced evenly over as many seconds as that does for, at the announced rate where
// it can be.
//
// A clock that jumps or stands still isn't followed. A gap in the stream lasts as long as the clock says.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "protocol/qvav/frame_clock.h"

// So many pictures that are shown equally long.
struct PictureSteps {
    uint32_t nCount;
    std::chrono::microseconds step;
};

class CPictureTimes {
  public:
    using Time = std::chrono::microseconds;

    explicit CPictureTimes(uint32_t nPicturesPerSecond);

    // The next picture; bFollows is false when some may be missing before it. True when it begins a second that tells
    // when those before it were taken.
    bool Add(uint32_t nPackedTime, bool bFollows);
    // Sound between the pictures shows that time passes while none come.
    void AddSound(uint32_t nPackedTime) { m_nHeard += m_soundClock.Advance(nPackedTime).value_or(0); }
    uint32_t GetCount() const { return m_nCount; }
    // When a picture was taken, by the clock and counted from the first.
    Time GetTime(uint32_t nPicture) const;
    // How long each is shown. Empty when the announced rate says it.
    std::vector<PictureSteps> GetSteps() const;

  private:
    // Pictures that carry the same second.
    struct CSecond {
        uint32_t nFirst;
        Time begin;   // of the first picture
        Time before;  // the end of the pictures before it: earlier than that when some are missing
    };

    bool IsFull(uint32_t nPicture, Time gap) const;
    void GoOnAfterGap(uint32_t nPicture, Time gap);
    void EndSecond(uint32_t nPicture, Time gap);
    void LearnStep();
    Time GetStep(size_t nSecond) const;
    Time GetEnd(uint32_t nPicture) const;

    const Time m_announced;
    uint32_t m_nCount = 0;

    CFrameClock m_soundClock;
    int64_t m_nHeard = 0;  // seconds since the last picture

    CFrameClock m_clock;
    std::vector<CSecond> m_seconds{{}};
    Time m_second{};         // where the last one begins by the clock
    bool m_bWhole = false;   // it has been seen from its beginning
    bool m_bAdrift = false;  // the clock has jumped or stood still in it
    size_t m_nRecent = 0;    // the first of the last few whole seconds
    Time m_step;             // the shortest in them: a second with fewer pictures lacks some
    bool m_bLacks = false;   // far fewer have come in the second before than fill it
    Time m_stood{};          // how long the clock stood still in the second before, unless this one is as full
};
