#include "protocol/qvav/frame_splitter.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <string_view>
#include <utility>

#include "protocol/qvav/frame_format.h"
#include "runtime/byte_reader.h"
#include "runtime/date_time.h"
#include "runtime/memory_pool.h"

// Frames are returned where they lie in the input, without another copy. When the buffer has no room left at its end,
// what still waits moves to the start: of the other buffer when the caller may still look at a frame in this one.
struct FrameSplitter {
    AX_OS::CRefPtr<CMemeryBlock> input;
    AX_OS::CRefPtr<CMemeryBlock> other;
    size_t nRead = 0;
    size_t nWrite = 0;
    bool bFrameInUse = false;  // the frame last returned lies in input

    size_t GetCount() const { return nWrite - nRead; }
    const uint8_t* GetData() const { return input->GetBuffer() + nRead; }
};

namespace {

constexpr size_t kMinFrame = 48;
// Room for twice what may wait: however slowly that shrinks, as much comes in as is moved to the start.
constexpr size_t kBufferSize = 2 * kFrameSplitterCapacity;

// The pool takes so large a block from the system and gives it back. On the heap those that come and go with each
// recording would leave ever more pages behind.
AX_OS::CRefPtr<CMemeryBlock> MakeBuffer() try {
    return CMemeryPool::GetInstance().AllocForOverwrite(kBufferSize);
} catch (const std::bad_alloc&) {
    return nullptr;
}

void MoveToStart(FrameSplitter& splitter) {
    const size_t nCount = splitter.GetCount();
    if (splitter.bFrameInUse) {
        std::memcpy(splitter.other->GetBuffer(), splitter.GetData(), nCount);
        std::swap(splitter.input, splitter.other);
        splitter.bFrameInUse = false;
    } else {
        std::memmove(splitter.input->GetBuffer(), splitter.GetData(), nCount);
    }
    splitter.nRead = 0;
    splitter.nWrite = nCount;
}

// Drops what stands before the next tag. False when none is there; the last bytes stay, they may be its beginning.
bool FrameSplitter_SearchTag(FrameSplitter& splitter) {
    const std::string_view waiting(reinterpret_cast<const char*>(splitter.GetData()), splitter.GetCount());
    const size_t nTag = waiting.find(QvavFrame::kTag);
    if (nTag != std::string_view::npos) {
        splitter.nRead += nTag;
        return true;
    }
    splitter.nRead = splitter.nWrite - std::min(waiting.size(), QvavFrame::kTag.size());
    return false;
}

// What the extension blocks of a frame say, and where they end.
struct Extension {
    size_t nEnd = QvavFrame::kHeaderSize;
    uint32_t nCodec = 0;
    uint32_t nFrameRate = 0;
    uint32_t nWidth = 0;
    uint32_t nHeight = 0;
    uint32_t nChannels = 0;
    uint32_t nSampleRateCode = 0;
};

Extension ReadExtension(CByteReader& frame, size_t nLength) {
    Extension extension;
    size_t& nAt = extension.nEnd;
    while (nAt < QvavFrame::kHeaderSize + nLength) {
        switch (frame.U8At(nAt)) {
            case QvavFrame::kSmallSizeBlock:
                extension.nWidth = frame.U8At(nAt + 2) * 8U;
                extension.nHeight = frame.U8At(nAt + 3) * 8U;
                nAt += 4;
                break;
            case QvavFrame::kVideoBlock:
                extension.nCodec = frame.U8At(nAt + 2);
                extension.nFrameRate = frame.U8At(nAt + 3);
                nAt += 4;
                break;
            case QvavFrame::kLargeSizeBlock:
                extension.nWidth = frame.U16At(nAt + 4);
                extension.nHeight = frame.U16At(nAt + 6);
                nAt += 8;
                break;
            case QvavFrame::kAudioBlock:
                extension.nChannels = frame.U8At(nAt + 1);
                extension.nCodec = frame.U8At(nAt + 2);
                extension.nSampleRateCode = frame.U8At(nAt + 3);
                nAt += 4;
                break;
            case QvavFrame::kChecksumBlock:
                nAt += 8;
                break;
            default:
                ++nAt;
        }
    }
    return extension;
}

void FillTime(FrameInfo& info, uint32_t nPacked) {
    const CDateTime time = UnpackDateTime(nPacked);
    info.nYear = time.nYear - 2000;
    info.nMonth = time.nMonth;
    info.nDay = time.nDay;
    info.nHour = time.nHour;
    info.nMinute = time.nMinute;
    info.nSecond = time.nSecond;
}

void FillByType(FrameInfo& info, uint8_t nType, const Extension& extension) {
    switch (nType) {
        case QvavFrame::kAudio:
            info.nKind = FrameKind_Audio;
            info.nChannels = extension.nChannels;
            info.nSampleRateCode = extension.nSampleRateCode;
            break;
        case QvavFrame::kData:
            info.nKind = FrameKind_Data;
            return;
        case QvavFrame::kKeyPicture:
            info.nVideoKind = 1;
            info.nFrameRate = extension.nFrameRate;
            break;
        case QvavFrame::kPicture:
            info.nVideoKind = 2;
            break;
        case QvavFrame::kSizedPicture:
            info.nVideoKind = 3;
            break;
        default:
            return;
    }
    info.nCodec = extension.nCodec;
    if (info.nVideoKind == 0) return;
    info.nKind = FrameKind_Video;
    if (info.nVideoKind == 2) return;
    info.nWidth = extension.nWidth;
    info.nHeight = extension.nHeight;
}

// Fills the record for a whole frame. False when its parts are longer than the frame.
bool ReadFrame(uint8_t* pFrame, size_t nLength, FrameInfo& info) {
    CByteReader frame(pFrame, nLength);
    const uint8_t nType = frame.U8At(4);
    const size_t nExtension = std::min<size_t>(frame.U8At(22), QvavFrame::kMaxExtension);
    const Extension extension = ReadExtension(frame, nExtension);
    size_t nExtraArea = 0;
    if (nType != QvavFrame::kAudio && nType != QvavFrame::kData &&
        frame.U8At(extension.nEnd) == QvavFrame::kExtraAreaBlock) {
        nExtraArea = __builtin_bswap16(frame.U16At(extension.nEnd + 2));
    }
    const size_t nPayloadAt = QvavFrame::kHeaderSize + nExtension + nExtraArea;
    if (nPayloadAt + QvavFrame::kTrailerSize > nLength) return false;

    info.pFrame = pFrame;
    info.pPayload = pFrame + nPayloadAt;
    info.nFrameLength = static_cast<uint32_t>(nLength);
    info.nPayloadLength = static_cast<uint32_t>(nLength - nPayloadAt - QvavFrame::kTrailerSize);
    info.nSequence = frame.U32At(8);
    FillByType(info, nType, extension);
    if (info.nKind != FrameKind_Other) {
        FillTime(info, frame.U32At(16));
        info.nHeaderValue = frame.U16At(20);
    }
    return true;
}

bool HasTrailer(const uint8_t* pFrame, size_t nLength) {
    return std::memcmp(pFrame + nLength - QvavFrame::kTrailerSize, QvavFrame::kTrailerTag.data(),
                       QvavFrame::kTrailerTag.size()) == 0;
}

}  // namespace

void FrameSplitterCloser::operator()(FrameSplitter* pSplitter) const {
    delete pSplitter;
}

uint32_t FrameSplitter_Create(FrameSplitterPtr& pSplitter) {
    FrameSplitterPtr pNew(new (std::nothrow) FrameSplitter);
    if (!pNew) return FrameSplitter_NoContext;
    pNew->other = MakeBuffer();
    if (!pNew->other) return FrameSplitter_NoFrameBuffer;
    pNew->input = MakeBuffer();
    if (!pNew->input) return FrameSplitter_NoInputBuffer;
    pSplitter = std::move(pNew);
    return FrameSplitter_Ok;
}

uint32_t FrameSplitter_Destroy(FrameSplitterPtr& pSplitter) {
    if (!pSplitter) return FrameSplitter_BadHandle;
    pSplitter.reset();
    return FrameSplitter_Ok;
}

uint32_t FrameSplitter_InputData(FrameSplitter* pSplitter, const void* pData, size_t nLength) {
    if (!pSplitter) return FrameSplitter_BadHandle;
    if (!pData) return FrameSplitter_BadData;
    const size_t nTaken = std::min(nLength, kFrameSplitterCapacity);
    const uint8_t* pTaken = static_cast<const uint8_t*>(pData) + (nLength - nTaken);

    FrameSplitter& splitter = *pSplitter;
    if (splitter.GetCount() + nTaken > kFrameSplitterCapacity) splitter.nRead = splitter.nWrite;
    // Moving little things early keeps a small stream within a small part of the buffer, which stays in the cache.
    const bool bCheap = !splitter.bFrameInUse && splitter.nRead >= 4 * splitter.GetCount();
    if (bCheap || splitter.nWrite + nTaken > kBufferSize) MoveToStart(splitter);
    std::memcpy(splitter.input->GetBuffer() + splitter.nWrite, pTaken, nTaken);
    splitter.nWrite += nTaken;
    return FrameSplitter_Ok;
}

uint32_t FrameSplitter_GetFrame(FrameSplitter* pSplitter, FrameInfo* pInfo) {
    if (!pSplitter) return FrameSplitter_BadHandle;
    if (!pInfo) return FrameSplitter_BadInfo;
    FrameSplitter& splitter = *pSplitter;
    splitter.bFrameInUse = false;
    for (;;) {
        *pInfo = {};
        if (splitter.GetCount() < kMinFrame || !FrameSplitter_SearchTag(splitter) || splitter.GetCount() < kMinFrame) {
            return FrameSplitter_NeedData;
        }
        uint8_t* pFrame = splitter.input->GetBuffer() + splitter.nRead;
        const size_t nLength = std::max<size_t>(CByteReader(pFrame, kMinFrame).U32At(12), kMinFrame);
        if (nLength <= kFrameSplitterCapacity) {
            if (nLength > splitter.GetCount()) return FrameSplitter_Incomplete;
            if (HasTrailer(pFrame, nLength) && ReadFrame(pFrame, nLength, *pInfo)) {
                splitter.nRead += nLength;
                splitter.bFrameInUse = true;
                return FrameSplitter_Ok;
            }
        }
        // No frame begins here after all: the next tag may be a real one.
        splitter.nRead += QvavFrame::kTag.size();
    }
}

size_t FrameSplitter_GetWaiting(const FrameSplitter& splitter) {
    return splitter.GetCount();
}

void FrameSplitter_SkipIncomplete(FrameSplitter& splitter) {
    splitter.nRead += std::min(splitter.GetCount(), QvavFrame::kTag.size());
}
