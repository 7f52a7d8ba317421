// Gives each picture of a stream its time.
//
// Frames carry whole seconds, and key pictures a frame rate. Pictures are spaced by that rate and held to those
// seconds; a jump of the device's clock is not waited out.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "protocol/qvav/frame_clock.h"

using StreamTime = std::chrono::microseconds;

// Where a picture stands in its stream.
struct PictureStamp {
    uint32_t nNumber = 0;  // from 0
    StreamTime time{};     // from the first
    uint32_t nPackedTime = 0;
};

class CTimeline {
  public:
    void SetRate(uint32_t nPicturesPerSecond);  // 0 for none
    PictureStamp Next(uint32_t nPackedTime);
    // What follows has nothing to do with the clock so far.
    void Interrupt() { m_clock.Interrupt(); }

  private:
    static constexpr uint32_t kDefaultRate = 25;

    void FollowClock(std::optional<int64_t> nGap, StreamTime time);

    uint32_t m_nRate = kDefaultRate;
    uint32_t m_nCount = 0;
    StreamTime m_last{};

    CFrameClock m_clock;
    StreamTime m_secondStart{};
    bool m_bSeenStart = false;  // else the stream has joined this second somewhere in its course
    uint32_t m_nInSecond = 0;   // pictures so far
};
