// Cuts whole media frames out of a byte stream that arrives in pieces of any size.
//
// Give it each piece, and get the frames that it completes:
//
//     FrameSplitter_Split(pSplitter.get(), piece, [&](const FrameInfo& frame) { ... });
//
// Whoever can't take them all at once adds data with FrameSplitter_InputData, no more than there is room for, and takes
// frames with FrameSplitter_GetFrame until there is none.
//
// What is lost or damaged costs the frames it belongs to: the splitter goes on at the next frame that is whole.
// Nothing is allocated after FrameSplitter_Create. A splitter is used by one thread at a time.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

// Results.
inline constexpr uint32_t FrameSplitter_Ok = 0;
inline constexpr uint32_t FrameSplitter_NoContext = 0x80000000;      // no memory for the splitter itself
inline constexpr uint32_t FrameSplitter_NoFrameBuffer = 0x80000001;  // nor for its buffers
inline constexpr uint32_t FrameSplitter_NoInputBuffer = 0x80000002;
inline constexpr uint32_t FrameSplitter_NeedData = 0xA0000001;    // no frame has begun yet
inline constexpr uint32_t FrameSplitter_Incomplete = 0xA0000002;  // one has begun, and its end is missing
inline constexpr uint32_t FrameSplitter_BadHandle = 0xF0000001;
inline constexpr uint32_t FrameSplitter_BadData = 0xF0000002;
inline constexpr uint32_t FrameSplitter_BadInfo = 0xF0000003;

// The longest frame, and the most that may wait to be cut.
inline constexpr size_t kFrameSplitterCapacity = 2 * 1024 * 1024;

enum FrameKind : uint32_t { FrameKind_Other = 0, FrameKind_Video = 1, FrameKind_Audio = 2, FrameKind_Data = 3 };

// What is known of a frame; 0 where its type doesn't carry the value.
struct FrameInfo {
    uint8_t* pFrame = nullptr;  // a copy that stays until the next GetFrame or Destroy
    uint8_t* pPayload = nullptr;
    uint32_t nFrameLength = 0;
    uint32_t nPayloadLength = 0;
    uint32_t nKind = FrameKind_Other;
    uint32_t nVideoKind = 0;  // 1 key picture, 2 other picture, 3 picture with a size but no frame rate
    uint32_t nCodec = 0;
    uint32_t nYear = 0;  // counted from 2000
    uint32_t nMonth = 0;
    uint32_t nDay = 0;
    uint32_t nHour = 0;
    uint32_t nMinute = 0;
    uint32_t nSecond = 0;
    uint32_t nHeaderValue = 0;  // the 16 bits of the header that are passed on
    uint32_t nFrameRate = 0;    // key pictures only
    uint32_t nWidth = 0;
    uint32_t nHeight = 0;
    uint32_t nSequence = 0;
    uint32_t nChannels = 0;
    uint32_t nSampleRateCode = 0;
};

struct FrameSplitter;

// Frees the splitter with its pointer.
struct FrameSplitterCloser {
    void operator()(FrameSplitter* pSplitter) const;
};
using FrameSplitterPtr = std::unique_ptr<FrameSplitter, FrameSplitterCloser>;

uint32_t FrameSplitter_Create(FrameSplitterPtr& pSplitter);
uint32_t FrameSplitter_Destroy(FrameSplitterPtr& pSplitter);

// Adds a piece of the stream. When more would wait than the splitter holds, all that waited is dropped; of a piece
// that is itself too long the end is kept.
uint32_t FrameSplitter_InputData(FrameSplitter* pSplitter, const void* pData, size_t nLength);

uint32_t FrameSplitter_GetFrame(FrameSplitter* pSplitter, FrameInfo* pInfo);

// The bytes that were put in and have been neither returned nor dropped.
size_t FrameSplitter_GetWaiting(const FrameSplitter& splitter);
// For the end of a stream, after FrameSplitter_Incomplete: gives that frame up, so that those behind it are found.
void FrameSplitter_SkipIncomplete(FrameSplitter& splitter);

// Nothing without a splitter.
template <class OnFrame>
void FrameSplitter_Split(FrameSplitter* pSplitter, std::span<const uint8_t> piece, OnFrame onFrame) {
    while (pSplitter && !piece.empty()) {
        // An F6 message may be larger than the splitter.
        const size_t nPart = std::min(piece.size(), kFrameSplitterCapacity - FrameSplitter_GetWaiting(*pSplitter));
        FrameSplitter_InputData(pSplitter, piece.data(), nPart);
        piece = piece.subspan(nPart);
        FrameInfo frame;
        while (FrameSplitter_GetFrame(pSplitter, &frame) == FrameSplitter_Ok)
            onFrame(frame);
    }
}
