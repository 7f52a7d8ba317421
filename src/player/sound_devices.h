// ALSA's default device, for 16-bit samples of one channel. Nothing here waits, and nothing here keeps time: some
// devices take and give without delay. One thread at a time uses each object.
#pragma once

extern "C" {  // its header forgets this for snd_lib_error_set_local
#include <alsa/asoundlib.h>
}

#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct PcmCloser {
    void operator()(snd_pcm_t* pDevice) const { snd_pcm_close(pDevice); }
};
using PcmPtr = std::unique_ptr<snd_pcm_t, PcmCloser>;

// Tells sound that comes in bursts, as some devices send a second's at once, from sound that has been held up on its
// way. That would keep all that follows it behind the pictures, or behind the speaker's lips.
class CSoundDelay {
  public:
    // To be called before each new piece. True when there has been too much before every piece for longer than a burst
    // lasts, and it is to be dropped.
    bool IsForGood(bool bTooMuchWaits);

  private:
    std::chrono::steady_clock::time_point m_lastInTime;
};

class CSpeaker {
  public:
    bool Open();
    // Plays behind what it has been given before; when it is live, not long behind. The volume goes from 0 to
    // IPlayPort::kMaxVolume.
    void Play(std::span<const int16_t> samples, uint32_t nSampleRate, uint32_t nVolume, bool bLive);
    // Passes on what the device had no room for. True when some still waits.
    bool Refill();
    void Silence();  // drops what has not been heard yet

  private:
    size_t CountUnheard() const;

    PcmPtr m_pDevice;
    uint32_t m_nSampleRate = 0;
    bool m_bReady = false;  // the device has taken that rate
    size_t m_nBufferSize = 0;
    std::vector<int16_t> m_waiting;
    CSoundDelay m_delay;
    // Samples of what is yet to come that are dropped to make up for a delay. What waits bridges the next halt.
    size_t m_nSurplus = 0;
};

class CMicrophone {
  public:
    bool Open(uint32_t nSampleRate);
    // What has been heard, as far as there is room: the number of samples, or -1 when the device is gone.
    ptrdiff_t Read(std::span<int16_t> samples);

  private:
    PcmPtr m_pDevice;
};
