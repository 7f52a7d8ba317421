/*
 * Turns samples into code bytes and back by lookup in tables that are computed at compile time
 * from the level formulas. The formulas know only magnitudes. So the encoding tables hold the
 * codes of samples that aren't negative, and WithSign clears the top bit for the others, while the
 * tables indexed by a whole code have the sign worked in. Nothing is kept from one sample to the
 * next.
 */
#include "media/codecs/g711.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>

namespace {

// A code is a segment (3 bits) and a step in it (4 bits); each segment has twice the range of the one before. A-law
// goes over the wire with every other bit inverted, mu-law with all of them, and both with the top bit set for a sample
// that isn't negative.
constexpr uint8_t kALawMask = 0xD5;
constexpr uint8_t kMuLawMask = 0xFF;
constexpr uint8_t kPositive = 0x80;

constexpr int32_t kMuLawBias = 132;
constexpr int32_t kMuLawClip = 32635;

// The first two segments share a step of 16, so below 32 the level is n itself. Above, the shift
// leaves five bits, and the segment implies the top one: 1000 gives n = 62, a shift of 1 and level
// 2 * 16 + 15 = 47.
constexpr uint8_t ALawLevel(int32_t nMagnitude) {
    const int32_t n = nMagnitude >> 4;
    if (n < 32) return static_cast<uint8_t>(n);
    const int32_t nShift = std::bit_width(static_cast<uint32_t>(n)) - 5;
    return static_cast<uint8_t>((nShift + 1) << 4 | (n >> nShift & 15));
}

// The bias makes the lowest sum 132, which has 8 bits and so segment 0; the clip keeps the highest
// at 32767, in segment 7. 1000 becomes 1132: segment 3, step 1, level 49.
constexpr uint8_t MuLawLevel(int32_t nMagnitude) {
    const int32_t n = std::min(nMagnitude, kMuLawClip) + kMuLawBias;
    const int32_t nSegment = std::bit_width(static_cast<uint32_t>(n)) - 8;
    return static_cast<uint8_t>(nSegment << 4 | (n >> (nSegment + 3) & 15));
}

// Gives the middle of the step, not its start: level 47 comes back as (240 + 264) << 1 = 1008, and
// level 0 as 8.
constexpr int32_t ALawMagnitude(uint8_t nLevel) {
    const int32_t nSegment = nLevel >> 4;
    const int32_t nStep = (nLevel & 15) << 4;
    return nSegment == 0 ? nStep + 8 : (nStep + 0x108) << (nSegment - 1);
}

constexpr int32_t MuLawMagnitude(uint8_t nLevel) {
    return ((((nLevel & 15) << 3) + kMuLawBias) << (nLevel >> 4)) - kMuLawBias;
}

constexpr uint8_t MuLawToALawLevel(uint8_t nLevel) {
    const uint8_t nALaw = ALawLevel(MuLawMagnitude(nLevel));
    // Here the recommendation takes the next level.
    const bool bNext = nLevel == 48 || nLevel == 49 || nLevel == 64 || (nLevel >= 81 && nLevel <= 95);
    // Level 48 decodes to 924, which has A-law level 44, and so becomes 45.
    return static_cast<uint8_t>(nALaw + bNext);
}

template <class T, size_t N, class Entry>
constexpr std::array<T, N> MakeTable(Entry entry) {
    std::array<T, N> table{};
    for (size_t i = 0; i < N; ++i) {
        table[i] = static_cast<T>(entry(static_cast<int32_t>(i)));
    }
    return table;
}

constexpr auto kPcmToALaw = MakeTable<uint8_t, 2048>([](int32_t i) { return ALawLevel(16 * i) ^ kALawMask; });
// Steps begin where the magnitude plus 132 is a multiple of 8, thus at 4, 12, 20: entry i serves
// 8i + 4 to 8i + 11.
constexpr auto kPcmToMuLaw = MakeTable<uint8_t, 4096>([](int32_t i) { return MuLawLevel(8 * i + 4) ^ kMuLawMask; });
constexpr auto kALawToPcm = MakeTable<int16_t, 256>([](int32_t i) {
    const int32_t nMagnitude = ALawMagnitude((i ^ kALawMask) & 0x7F);
    return i & kPositive ? nMagnitude : -nMagnitude;
});
constexpr auto kMuLawToALaw = MakeTable<uint8_t, 256>([](int32_t i) {
    const int32_t nCode = MuLawToALawLevel((i ^ kMuLawMask) & 0x7F) ^ kALawMask;
    return i & kPositive ? nCode : nCode & 0x7F;
});

uint8_t WithSign(uint8_t nCode, int16_t nSample) {
    return nSample < 0 ? nCode & 0x7F : nCode;
}

int32_t Magnitude(int16_t nSample) {
    // Without the limit -32768 would give index 2048, one past the end of kPcmToALaw.
    return std::min(std::abs(static_cast<int32_t>(nSample)), 32767);
}

uint8_t SampleToALaw(int16_t nSample) {
    return WithSign(kPcmToALaw[Magnitude(nSample) >> 4], nSample);
}

template <class Encode>
int32_t EncodeSamples(const void* pInput, uint8_t* pOutput, uint32_t nInputLength, uint32_t* pnOutLength,
                      Encode encode) {
    const auto* pBytes = static_cast<const uint8_t*>(pInput);
    const uint32_t nCount = nInputLength / 2;
    for (uint32_t i = 0; i < nCount; ++i) {
        int16_t nSample;
        std::memcpy(&nSample, pBytes + size_t{2} * i, sizeof(nSample));
        pOutput[i] = encode(nSample);
    }
    *pnOutLength = nCount;
    return 1;
}

}  // namespace

int32_t g711_pcm16_to_alaw(const void* pInput, uint8_t* pOutput, uint32_t nInputLength, uint32_t* pnOutLength) {
    return EncodeSamples(pInput, pOutput, nInputLength, pnOutLength, SampleToALaw);
}

int32_t g711_pcm16_to_ulaw(const void* pInput, uint8_t* pOutput, uint32_t nInputLength, uint32_t* pnOutLength) {
    return EncodeSamples(pInput, pOutput, nInputLength, pnOutLength, g711_sample_to_ulaw);
}

uint8_t g711_sample_to_ulaw(int16_t nSample) {
    const int32_t nMagnitude = Magnitude(nSample);
    // Below 4 the index would be negative; those magnitudes have level 0, whose code is the bare
    // mask.
    return WithSign(nMagnitude < 4 ? kMuLawMask : kPcmToMuLaw[(nMagnitude - 4) >> 3], nSample);
}

int16_t g711_alaw_to_pcm16(uint8_t nCode) {
    return kALawToPcm[nCode];
}

uint8_t g711_ulaw_to_alaw(uint8_t nCode) {
    return kMuLawToALaw[nCode];
}
