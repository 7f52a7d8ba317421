// ALSA's default device, for 16-bit samples of one channel. Nothing here waits, and nothing here keeps time: some
// devices take and give without delay. One thread at a time uses each object.
#pragma once

extern "C" {  // its header forgets this for snd_lib_error_set_local
#include <alsa/asoundlib.h>
}

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct PcmCloser {
    void operator()(snd_pcm_t* pDevice) const { snd_pcm_close(pDevice); }
};
using PcmPtr = std::unique_ptr<snd_pcm_t, PcmCloser>;

class CSpeaker {
  public:
    bool Open();
    // Plays behind what it has been given before. The volume goes from 0 to IPlayPort::kMaxVolume.
    void Play(std::span<const int16_t> samples, uint32_t nSampleRate, uint32_t nVolume);
    // Passes on what the device had no room for. True when some still waits.
    bool Refill();
    void Silence();  // drops what has not been heard yet

  private:
    PcmPtr m_pDevice;
    uint32_t m_nSampleRate = 0;
    bool m_bReady = false;  // the device has taken that rate
    std::vector<int16_t> m_waiting;
};

class CMicrophone {
  public:
    bool Open(uint32_t nSampleRate);
    // What has been heard, as far as there is room: the number of samples, or -1 when the device is gone.
    ptrdiff_t Read(std::span<int16_t> samples);

  private:
    PcmPtr m_pDevice;
};
