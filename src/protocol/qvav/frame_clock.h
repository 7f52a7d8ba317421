// The clock by which the frames of a stream tell when they were taken. It shows whole seconds.
#pragma once

#include <cstdint>
#include <optional>

#include "protocol/qvav/frame_splitter.h"

// As in the header of the frame.
uint32_t GetPackedTime(const FrameInfo& frame);

class CFrameClock {
  public:
    static constexpr int64_t kLongestGap = 2;  // seconds between frames that follow each other; more is a jump

    // The seconds since the frame before. Nothing where the clock doesn't tell: in the beginning, without a time, and
    // after a jump, which is any step back and one forward by more than nLongest.
    std::optional<int64_t> Advance(uint32_t nPackedTime, int64_t nLongest = kLongestGap);
    // What follows has nothing to do with the clock so far.
    void Interrupt() { m_nSecond.reset(); }

  private:
    std::optional<int64_t> m_nSecond;
};
