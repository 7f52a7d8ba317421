// Turns the audio of a device stream into AAC frames for the MP4 writer.
//
// Append one device frame, then take AAC frames until there is none:
//
//     AAC_EncAppend(pContext.get(), pData, nLength);
//     uint32_t nSize = 0;
//     while (const uint8_t* pFrame = AAC_EncEncode(pContext.get(), &nSize)) {
//         if (nSize > 0) ...  // pFrame is valid until the next call
//     }
//
// and at the end the same once more after AAC_EncFinish. The sound begins kAacDelay samples of each channel behind the
// beginning of the first frame.
//
// A context is used by one thread at a time.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>

// What the device sends, and with it how it is decoded before it is encoded again.
enum class AACDecoderKind : uint8_t {
    G711ALaw = 0,
    G711MuLaw = 1,
    // Frames of 80, 120, 160 and 200 bytes for the speech decoder, in its two families.
    Speech80 = 2,
    Speech120 = 3,
    Speech160 = 4,
    Speech200 = 5,
    SpeechB80 = 6,
    SpeechB120 = 7,
    SpeechB160 = 8,
    SpeechB200 = 9,
    Pcm16 = 10,
};

inline constexpr uint32_t kAacDelay = 1024;

struct AACEncContext;

// Leaves the encoder to other contexts: resetting the pointer is AAC_EncClose.
struct AACEncCloser {
    void operator()(AACEncContext* pContext) const;
};
using AACEncContextPtr = std::unique_ptr<AACEncContext, AACEncCloser>;

// Opens an encoder for AAC LC with ADTS headers of 7 bytes. AAC begins at 7350 Hz: slower sound comes out at twice its
// rate, and lasts as long. Returns the PCM samples that make one AAC frame, all channels together, or -1 with pContext
// empty: when the encoder refuses the rate or the channels, and for a speech kind without the player.
int32_t AAC_EncOpen(AACEncContextPtr& pContext, uint32_t nSampleRate, uint32_t nSampleSize, uint32_t nChannels,
                    AACDecoderKind kind);

void AAC_EncClose(AACEncContextPtr& pContext);
// Frees the encoders of closed contexts, which wait for others. When the process ends.
void AAC_EncFreeIdle();

// Adds audio as the device sent it. Returns 0, or -1 when there is no context or no room: between two encodes it takes
// four bytes for each sample of an AAC frame, and what doesn't fit is dropped whole.
int32_t AAC_EncAppend(AACEncContext* pContext, const uint8_t* pData, size_t nLength);

// The next AAC frame with its ADTS header, or null when no full frame of samples is waiting. The encoder looks ahead,
// so that a frame may be empty (size 0) while more follow.
const uint8_t* AAC_EncEncode(AACEncContext* pContext, uint32_t* pnOutLength);

// Adds silence instead, no more than fills an AAC frame. Before and after it the frames that are ready are taken.
void AAC_EncAppendSilence(AACEncContext& context, std::chrono::microseconds duration);
// How long the sound is so far, once the frames that are ready have been taken.
std::chrono::microseconds AAC_EncGetDuration(const AACEncContext& context);
// How long so much of the device's sound is.
std::chrono::microseconds AAC_EncGetDuration(const AACEncContext& context, size_t nBytes);

// Nothing more will be appended: AAC_EncEncode gives out the rest, the last frame filled up with silence.
void AAC_EncFinish(AACEncContext& context);
