#include "media/codecs/amr_encoder.h"

#include <opencore-amrnb/interf_enc.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <utility>

namespace {

constexpr auto kNoEncoder = static_cast<int32_t>(0xB1222011);
constexpr auto kNoInput = static_cast<int32_t>(0xB1222012);
constexpr auto kNoOutput = static_cast<int32_t>(0xB1222013);
constexpr auto kBadMode = static_cast<int32_t>(0xB1222001);
constexpr auto kBadPacking = static_cast<int32_t>(0xB1222002);
constexpr auto kInitFailed = static_cast<int32_t>(0xB1222101);
constexpr auto kEncodeFailed = static_cast<int32_t>(0xB1222102);

constexpr uint8_t kSid = 8;
constexpr uint8_t kNoData = 15;
// Coded bits of a frame for each frame type; a noise description ends with its kind and the mode, 4 bits in all.
constexpr uint8_t kFrameBits[] = {95, 103, 118, 134, 148, 159, 204, 244, 39};

// A frame with this sample throughout returns the encoder to its initial condition.
constexpr int16_t kHomingSample = 0x0008;

struct CoreCloser {
    void operator()(void* pCore) const { Encoder_Interface_exit(pCore); }
};
using CorePtr = std::unique_ptr<void, CoreCloser>;

struct AmrEncoder {
    CorePtr pCore;
    bool bDtx;
};

// The core writes the storage format: one byte with the frame type, then the bits, each byte filled from its top. The
// other two packings carry the same bits in the same order.
int32_t PackInterfaceFormat1(const uint8_t* pFrame, int32_t nLength, int32_t nMode, uint8_t* pOut) {
    const uint8_t nType = pFrame[0] >> 3;
    if (nType == kNoData) {
        pOut[0] = 0xF0;
        return 1;
    }
    pOut[0] = static_cast<uint8_t>(nType << 4 | 0x08 | (nType < kSid ? nMode & 7 : 0));
    pOut[1] = static_cast<uint8_t>(nMode << 5);
    pOut[2] = 0;
    std::memcpy(pOut + 3, pFrame + 1, nLength - 1);
    return nLength + 2;
}

int32_t PackInterfaceFormat2(const uint8_t* pFrame, uint8_t* pOut) {
    const uint8_t nType = pFrame[0] >> 3;
    if (nType == kNoData) {
        pOut[0] = 0x0F;
        return 1;
    }
    const int32_t nEnd = 4 + kFrameBits[nType];
    const int32_t nLength = (nEnd + 7) / 8;
    std::memset(pOut, 0, nLength);
    pOut[0] = nType;
    for (int32_t nTo = 4, nFrom = 8; nTo < nEnd; ++nTo, ++nFrom) {
        const int32_t nBit = pFrame[nFrom / 8] >> (7 - nFrom % 8) & 1;
        pOut[nTo / 8] = static_cast<uint8_t>(pOut[nTo / 8] | nBit << (nTo % 8));
    }
    return nLength;
}

int32_t Encode(AmrEncoder& encoder, int16_t* pSamples, uint8_t* pOut, int32_t nMode, int32_t nPacking) {
    const bool bHoming =
        std::all_of(pSamples, pSamples + kAmrFrameSamples, [](int16_t nSample) { return nSample == kHomingSample; });
    // The encoder works on 13 bits. It filters its input in place, which the caller shouldn't see.
    int16_t samples[kAmrFrameSamples];
    for (int32_t i = 0; i < kAmrFrameSamples; ++i) {
        samples[i] = pSamples[i] = static_cast<int16_t>(pSamples[i] & ~7);
    }

    uint8_t frame[kAmrMaxFrameSize];
    const int32_t nLength =
        Encoder_Interface_Encode(encoder.pCore.get(), static_cast<enum Mode>(nMode), samples, frame, 0);
    if (nLength < 1) return kEncodeFailed;
    if (bHoming) {
        CorePtr pFresh(Encoder_Interface_init(encoder.bDtx));
        if (!pFresh) return kEncodeFailed;
        encoder.pCore = std::move(pFresh);
    }

    if (nPacking == 1) return PackInterfaceFormat1(frame, nLength, nMode, pOut);
    if (nPacking == 2) return PackInterfaceFormat2(frame, pOut);
    std::memcpy(pOut, frame, nLength);
    return nLength;
}

}  // namespace

int32_t AmrEncoderInit(void** ppEncoder, int16_t nDtx) noexcept {
    if (!ppEncoder) return kInitFailed;
    *ppEncoder = nullptr;
    CorePtr pCore(Encoder_Interface_init(nDtx != 0));
    if (!pCore) return kInitFailed;
    *ppEncoder = new (std::nothrow) AmrEncoder{std::move(pCore), nDtx != 0};
    return *ppEncoder ? 0 : kInitFailed;
}

int32_t AmrEncoderFrame(void* pEncoder, int16_t* pSamples, uint8_t* pOut, int32_t nMode, int32_t nPacking) noexcept {
    if (!pEncoder) return kNoEncoder;
    if (!pSamples) return kNoInput;
    if (!pOut) return kNoOutput;
    if (nMode < 0 || nMode > kSid) return kBadMode;
    if (nPacking < 0 || nPacking > 2) return kBadPacking;
    return Encode(*static_cast<AmrEncoder*>(pEncoder), pSamples, pOut, nMode, nPacking);
}

void AmrEncoderExit(void** ppEncoder) noexcept {
    if (ppEncoder) delete static_cast<AmrEncoder*>(std::exchange(*ppEncoder, nullptr));
}
