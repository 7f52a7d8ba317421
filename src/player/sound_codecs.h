// Decodes every kind of sound, and encodes speech.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/speech_decoder.h"
#include "player/av.h"
#include "player/packets.h"

struct SoundBlock {
    std::vector<int16_t> samples;  // one channel
    uint32_t nSampleRate = 0;
};

// Follows a change of codec or rate.
class CSoundDecoder {
  public:
    // No samples for what is damaged.
    SoundBlock Decode(const StreamFormat& format, const AVPacket& data);
    void Forget() { m_format = {}; }

  private:
    StreamFormat m_format;
    AvCodecPtr m_pCodec;
};

extern const SpeechDecoder kSpeechCodec;
