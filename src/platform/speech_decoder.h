// The speech codec of the player, for the kinds of sound that only the player knows.
//
// A block of speech is 320 samples. Encoded, it stands behind a header of 4 bytes, {0, 1, its bytes / 2, 0}, which
// media frames don't carry.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

inline constexpr size_t kSpeechHeaderSize = 4;
inline constexpr size_t kSpeechBlockSamples = 320;
inline constexpr size_t kMaxSpeechFrameSize = kSpeechHeaderSize + 200;

// What the codec remembers between the blocks of one stream. It begins empty, may be reset any number of times, and is
// given to HI_VOICE_Free in the end. One thread at a time uses it.
struct SpeechDecoderState {
    void* pCodec = nullptr;
};

struct SpeechDecoder {
    // Prepares a state for the frames of one codec. False when the decoder doesn't know it.
    bool (*HI_VOICE_DecReset)(SpeechDecoderState& state, int32_t nCodecType) = nullptr;
    // Decodes one frame, which starts with its header. Returns the number of samples written.
    size_t (*HI_VOICE_DecodeFrame)(SpeechDecoderState& state, std::span<const uint8_t> frame,
                                   std::span<int16_t> samples) = nullptr;
    // Makes the state empty again.
    void (*HI_VOICE_Free)(SpeechDecoderState& state) = nullptr;

    bool (*HI_VOICE_EncReset)(SpeechDecoderState& state, int32_t nCodecType) = nullptr;
    // Encodes one block. Returns the bytes written, the header included; 0 for a failure.
    size_t (*HI_VOICE_EncodeFrame)(SpeechDecoderState& state, std::span<const int16_t> samples,
                                   std::span<uint8_t> frame) = nullptr;
};

// Another codec in place of the player's. It must outlive its use; null takes it away. Streams that are open keep the
// one they started with.
void SetSpeechDecoder(const SpeechDecoder* pDecoder);
const SpeechDecoder* GetSpeechDecoder();
