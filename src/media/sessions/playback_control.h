// What the playback controls need of a module, whether it plays a device's recording or a local file. Speed, steps and
// jumps go to its render (IRenderOwner).
#pragma once

#include <cstdint>

#include "qvnet/date_time.h"

// Zeros for what is not known.
struct PlaybackTimes {
    DateTime picture{};
    DateTime start{};
    DateTime end{};
};

class IPlaybackControl {
  public:
    static constexpr uint32_t kNoOffset = 0xFFFFFFFF;

    virtual ~IPlaybackControl() = default;
    // These two return what the exported function does, 1 or 0, and set the last error where they have a reason.
    virtual int32_t SeekPlay(uint32_t nSeconds, uint32_t nOffset) = 0;
    virtual int32_t PausePlay(bool bPause) = 0;
    // The application's stop. The caller frees the handle afterwards.
    virtual void StopPlay() = 0;
    virtual PlaybackTimes GetPlayTimes() = 0;
};
