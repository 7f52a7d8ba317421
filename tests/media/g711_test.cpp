#include "media/codecs/g711.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <vector>

namespace {

uint8_t ToALaw(int16_t nSample) {
    uint8_t nCode = 0;
    uint32_t nLength = 0;
    g711_pcm16_to_alaw(&nSample, &nCode, sizeof(nSample), &nLength);
    return nCode;
}

TEST(G711Test, EncodesSignAndMagnitude) {
    struct Case {
        int16_t nSample;
        uint8_t nALaw;
        uint8_t nMuLaw;
    };
    constexpr Case kCases[] = {
        {0, 0xD5, 0xFF},     {3, 0xD5, 0xFF},      {4, 0xD5, 0xFE},      {11, 0xD5, 0xFE},   {12, 0xD5, 0xFD},
        {-1, 0x55, 0x7F},    {-3, 0x55, 0x7F},     {-4, 0x55, 0x7E},     {16, 0xD4, 0xFD},   {-16, 0x54, 0x7D},
        {32767, 0xAA, 0x80}, {-32767, 0x2A, 0x00}, {-32768, 0x2A, 0x00}, {1000, 0xFA, 0xCE}, {-1000, 0x7A, 0x4E},
    };
    for (const Case& test : kCases) {
        EXPECT_EQ(ToALaw(test.nSample), test.nALaw) << test.nSample;
        EXPECT_EQ(g711_sample_to_ulaw(test.nSample), test.nMuLaw) << test.nSample;
    }
}

TEST(G711Test, IgnoresALastOddByte) {
    const std::array<uint8_t, 5> input{0x00, 0x00, 0xFF, 0x7F, 0x55};
    std::array<uint8_t, 3> output{1, 1, 0x77};
    uint32_t nLength = 0;
    EXPECT_EQ(g711_pcm16_to_ulaw(input.data(), output.data(), input.size(), &nLength), 1);
    EXPECT_EQ(nLength, 2U);
    EXPECT_EQ(output, (std::array<uint8_t, 3>{0xFF, 0x80, 0x77}));
}

TEST(G711Test, DecodingStaysWithinHalfAStep) {
    for (int32_t nSample = -32768; nSample <= 32767; ++nSample) {
        const int32_t nTolerance = std::max(8, std::abs(nSample) / 32 + 1);
        const int32_t nDecoded = g711_alaw_to_pcm16(ToALaw(static_cast<int16_t>(nSample)));
        ASSERT_NEAR(nDecoded, nSample, nTolerance + (nSample == 0));
    }
}

// Levels of the recommendation's table 3, counted from 0 in mu-law and from 1 in A-law.
TEST(G711Test, ConvertsMuLawByTheTableOfTheRecommendation) {
    constexpr std::array<int32_t, 2> kLevels[] = {
        {0, 1},   {1, 1},   {2, 2},   {15, 8},  {16, 9},  {32, 25}, {33, 27}, {36, 33}, {47, 44}, {48, 46},  {49, 48},
        {50, 49}, {63, 62}, {64, 64}, {65, 65}, {79, 79}, {80, 80}, {81, 82}, {95, 96}, {96, 97}, {127, 128}};
    for (const auto& [nMuLaw, nALaw] : kLevels) {
        EXPECT_EQ(g711_ulaw_to_alaw(static_cast<uint8_t>(~nMuLaw)), (nALaw - 1) ^ 0xD5) << nMuLaw;
        EXPECT_EQ(g711_ulaw_to_alaw(static_cast<uint8_t>(~nMuLaw & 0x7F)), (nALaw - 1) ^ 0x55) << nMuLaw;
    }
}

}  // namespace
