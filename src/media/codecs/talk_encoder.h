// Turns the microphone's sound into the frames that a device understands. For one thread at a time.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/speech_decoder.h"
#include "qvnet/talk_formats.h"

class CTalkEncoder {
  public:
    using Bytes = std::vector<uint8_t>;

    // The speech codec may be null, and must outlive the encoder.
    explicit CTalkEncoder(const SpeechDecoder* pSpeech) : m_pSpeech(pSpeech) {}
    ~CTalkEncoder();
    CTalkEncoder(const CTalkEncoder&) = delete;
    CTalkEncoder& operator=(const CTalkEncoder&) = delete;

    // The frames of one block of 16-bit samples at 8000 Hz for an encode type (QVNET_TALK_...; others get A-law):
    // mostly one, with AMR one for each 20 ms, and none when it can't be encoded.
    std::vector<Bytes> Encode(int32_t nEncodeType, uint8_t nSubType, std::span<const uint8_t> block);

    // Sound at 8000 Hz as a frame; empty without sound.
    static Bytes PackSound(uint8_t nCodec, std::span<const uint8_t> sound, uint8_t nChannels = 1);
    static Bytes EncodeG711(uint8_t nCodec, std::span<const uint8_t> block);

  private:
    static uint8_t MapVoiceFrameType(int32_t nEncodeType, uint8_t nSubType);
    Bytes EncodeSpeech(uint8_t nCodec, std::span<const uint8_t> block);
    Bytes EncodeAmr(std::span<const uint8_t> samples);

    const SpeechDecoder* const m_pSpeech;
    SpeechDecoderState m_voiceEncoder;
    int32_t m_voiceCodec = 0;  // that it was last reset to
    void* m_amrEncoder = nullptr;
};
