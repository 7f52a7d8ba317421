// Finds out when the pictures of a recording were taken, so that it shows them at the right speed.
//
// Frames carry whole seconds, and key pictures a whole frame rate, which a camera may keep only nearly or not at all.
// Pictures are spaced evenly: by the announced rate as long as that leads to the seconds they carry, otherwise by what
// does. That is settled in hindsight, when later seconds have shown where a spacing leads.
//
// A clock that jumps or stands still isn't followed. A gap in the stream lasts as long as the clock says.
#pragma once

#include <chrono>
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
    // Pictures that are evenly spaced.
    struct CPart {
        uint32_t nFirst;
        uint32_t nAnchor;  // the picture whose time is known, which may be a later one
        Time anchorTime;
        Time step;

        Time GetTime(uint32_t nPicture) const { return anchorTime + (int64_t{nPicture} - nAnchor) * step; }
    };

    void GoOnAfterGap(uint32_t nPicture, Time gap);
    void EndSecond(uint32_t nPicture, Time gap, bool bAdrift);
    void LeadToSecond(uint32_t nPicture);
    bool NarrowStep(uint32_t nPicture);
    Time GetClockTime(uint32_t nPicture) const;

    const Time m_announced;
    const Time m_tolerance;
    uint32_t m_nCount = 0;

    CFrameClock m_soundClock;
    int64_t m_nHeard = 0;  // seconds since the last picture

    CFrameClock m_clock;
    Time m_second{};               // what it shows, without its jumps
    uint32_t m_nSecondStart = 0;   // the first picture of that second
    CPart m_lastSecond{};          // the one before, if it has been seen whole
    uint32_t m_nInLastSecond = 0;  // its pictures; 0 while none has been seen whole
    uint32_t m_nFullEnd = 0;  // the picture behind a second that is suspiciously full and waits for the next; else 0
    Time m_fullGap{};
    bool m_bAdrift = false;  // the clock has jumped or stood still, and is set by the pictures at its next second

    std::vector<CPart> m_parts;
    // Of the last part:
    bool m_bAnchored = false;  // to the beginning of a second
    Time m_shortest{};         // of the steps that lead to each second so far
    Time m_longest{};          // 0 before there is any
};
