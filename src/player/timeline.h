// Gives each picture of a stream its time.
//
// Frames carry whole seconds, and key pictures a frame rate, which a camera may not keep. Pictures are spaced by what
// the last seconds have held, and held to their own; a jump of the device's clock is not waited out.
#pragma once

#include <array>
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
    void EndSecond();

    uint32_t m_nAnnounced = kDefaultRate;
    uint32_t m_nRate = kDefaultRate;
    std::array<uint32_t, 2> m_lastSeconds{};  // how many pictures they have held, or 0 for none
    uint32_t m_nCount = 0;
    StreamTime m_last{};

    CFrameClock m_clock;
    StreamTime m_secondStart{};
    bool m_bSeenStart = false;  // else the stream has joined this second somewhere in its course
    uint32_t m_nInSecond = 0;   // pictures so far
};
