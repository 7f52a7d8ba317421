// The speech decoder of the play library, for the speech codecs that only the play library knows.
//
// It is no part of this library: a player that brings one registers it here. While there is none, sound in those codecs
// can't be decoded.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

struct SpeechDecoderState {
    alignas(16) uint8_t bytes[128];
};

struct SpeechDecoder {
    // Prepares a state for the frames of one codec. False when the decoder doesn't know it.
    bool (*HI_VOICE_DecReset)(SpeechDecoderState& state, int32_t nCodecType);
    // Decodes one frame, which starts with its header of 4 bytes. Returns the number of samples written.
    size_t (*HI_VOICE_DecodeFrame)(SpeechDecoderState& state, std::span<const uint8_t> frame,
                                   std::span<int16_t> samples);
};

// The decoder must outlive its use; null takes it away. Streams that are open keep the one they started with.
void SetSpeechDecoder(const SpeechDecoder* pDecoder);
const SpeechDecoder* GetSpeechDecoder();
