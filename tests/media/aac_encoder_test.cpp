#include "media/codecs/aac_encoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "platform/speech_decoder.h"
#include "runtime/settings.h"

namespace {

// For the leak checker, which doesn't find what encoders hold.
struct FreesEncoders : testing::Environment {
    void TearDown() override { AAC_EncFreeIdle(); }
};
[[maybe_unused]] const auto* const g_pFreesEncoders = testing::AddGlobalTestEnvironment(new FreesEncoders);

// Sizes of the AAC frames that are ready; each must be one whole ADTS frame, or empty while the encoder looks ahead.
std::vector<uint32_t> TakeFrames(AACEncContext* pContext, uint32_t nChannels = 1) {
    std::vector<uint32_t> sizes;
    uint32_t nSize = 0;
    while (const uint8_t* pFrame = AAC_EncEncode(pContext, &nSize)) {
        sizes.push_back(nSize);
        if (nSize == 0) continue;
        EXPECT_GT(nSize, 7U);
        EXPECT_EQ(pFrame[0], 0xFF);
        EXPECT_EQ(pFrame[1] & 0xF7, 0xF1);  // no checksum: a header of 7 bytes
        EXPECT_EQ(pFrame[2] >> 6, 1);       // AAC LC
        EXPECT_EQ((pFrame[2] & 1) << 2 | pFrame[3] >> 6, static_cast<int32_t>(nChannels));
        EXPECT_EQ((pFrame[3] & 3) << 11 | pFrame[4] << 3 | pFrame[5] >> 5, static_cast<int32_t>(nSize));
    }
    return sizes;
}

size_t Feed(AACEncContext* pContext, size_t nLength, uint32_t nChannels = 1) {
    const std::vector<uint8_t> data(nLength, 0x31);
    EXPECT_EQ(AAC_EncAppend(pContext, data.data(), data.size()), 0);
    return TakeFrames(pContext, nChannels).size();
}

TEST(AacEncoderTest, EncodesEveryFullFrameAndKeepsTheRest) {
    for (const AACDecoderKind kind : {AACDecoderKind::G711ALaw, AACDecoderKind::G711MuLaw}) {
        AACEncContextPtr pContext;
        ASSERT_EQ(AAC_EncOpen(pContext, 8000, 16, 1, kind), 1024);
        EXPECT_EQ(Feed(pContext.get(), 1000), 0U);
        EXPECT_EQ(Feed(pContext.get(), 24), 1U);
        EXPECT_EQ(Feed(pContext.get(), 3000), 2U);
        EXPECT_EQ(Feed(pContext.get(), 71), 0U);
        EXPECT_EQ(Feed(pContext.get(), 1), 1U);
        AAC_EncClose(pContext);
        EXPECT_FALSE(pContext);
    }
}

// One frame more than the sound fills: it begins with the second.
TEST(AacEncoderTest, GivesOutTheRestAtTheEnd) {
    for (const size_t nSamples : {0, 1, 1024, 1025, 10'000}) {
        AACEncContextPtr pContext;
        ASSERT_EQ(AAC_EncOpen(pContext, 8000, 16, 1, AACDecoderKind::G711ALaw), 1024);
        std::vector<uint32_t> sizes;
        const auto take = [&] {
            for (const uint32_t nSize : TakeFrames(pContext.get()))
                if (nSize > 0) sizes.push_back(nSize);
        };
        for (size_t nLeft = nSamples; nLeft > 0;) {
            const std::vector<uint8_t> data(std::min<size_t>(nLeft, 4096), 0x31);
            AAC_EncAppend(pContext.get(), data.data(), data.size());
            nLeft -= data.size();
            take();
        }
        AAC_EncFinish(*pContext);
        take();
        EXPECT_EQ(sizes.size(), (nSamples + 1023) / 1024 + 1);
    }
}

long GetResidentKiB() {
    std::ifstream status("/proc/self/status");
    for (std::string strLine; std::getline(status, strLine);) {
        if (strLine.starts_with("VmRSS:")) return std::atol(strLine.c_str() + 6);
    }
    return 0;
}

// Thirty cameras that begin a new file again and again.
TEST(AacEncoderTest, TakesLittleMemoryForManyFiles) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "the thread sanitizer takes memory of its own for each byte";
#endif
    std::vector<AACEncContextPtr> contexts(30);
    const long nBefore = GetResidentKiB();
    for (int i = 0; i < 5; ++i) {
        for (AACEncContextPtr& pContext : contexts)
            ASSERT_EQ(AAC_EncOpen(pContext, 16000, 16, 1, AACDecoderKind::G711ALaw), 1024);
    }
    EXPECT_LT(GetResidentKiB() - nBefore, 50'000);
}

TEST(AacEncoderTest, TakesPcmInStereo) {
    AACEncContextPtr pContext;
    ASSERT_EQ(AAC_EncOpen(pContext, 32000, 16, 2, AACDecoderKind::Pcm16), 2048);
    EXPECT_EQ(Feed(pContext.get(), 4095, 2), 0U);
    EXPECT_EQ(Feed(pContext.get(), 1, 2), 1U);
    EXPECT_EQ(Feed(pContext.get(), 8192, 2), 2U);
}

TEST(AacEncoderTest, RefusesWhatItCannotEncode) {
    AACEncContextPtr pContext;
    EXPECT_EQ(AAC_EncOpen(pContext, 0, 16, 1, AACDecoderKind::Pcm16), -1);
    EXPECT_EQ(AAC_EncOpen(pContext, 8000, 16, 0, AACDecoderKind::Pcm16), -1);
    EXPECT_EQ(AAC_EncOpen(pContext, 8000, 16, 255, AACDecoderKind::Pcm16), -1);
    SetSetting("player.library", "/nonexistent");
    EXPECT_EQ(AAC_EncOpen(pContext, 8000, 16, 1, AACDecoderKind::Speech80), -1) << "there is no speech decoder";
    ClearSetting("player.library");
    EXPECT_FALSE(pContext);

    const uint8_t nByte = 0;
    uint32_t nSize = 0;
    EXPECT_EQ(AAC_EncAppend(nullptr, &nByte, 1), -1);
    EXPECT_EQ(AAC_EncEncode(nullptr, &nSize), nullptr);
}

TEST(AacEncoderTest, DropsWhatDoesNotFitWhole) {
    AACEncContextPtr pContext;
    ASSERT_EQ(AAC_EncOpen(pContext, 8000, 16, 1, AACDecoderKind::G711ALaw), 1024);
    const std::vector<uint8_t> data(4097, 0x31);
    EXPECT_EQ(AAC_EncAppend(pContext.get(), data.data(), 4097), -1);
    EXPECT_EQ(AAC_EncAppend(pContext.get(), data.data(), 4096), 0);
    EXPECT_EQ(AAC_EncAppend(pContext.get(), data.data(), 1), -1);
    EXPECT_EQ(TakeFrames(pContext.get()).size(), 4U);
}

// Gives 512 samples for each frame that arrives whole and in order.
struct FakeDecoder {
    static inline int32_t nCodecType;
    static inline size_t nFrameSize;
    static inline uint8_t nNext;

    static bool Reset(SpeechDecoderState&, int32_t nType) {
        nCodecType = nType;
        nNext = 0;
        return true;
    }
    static size_t Decode(SpeechDecoderState&, std::span<const uint8_t> frame, std::span<int16_t> samples) {
        const uint8_t header[] = {0, 1, static_cast<uint8_t>(nFrameSize / 2), 0};
        EXPECT_EQ(frame.size(), nFrameSize + 4);
        EXPECT_TRUE(std::equal(header, header + 4, frame.begin()));
        for (const uint8_t nByte : frame.subspan(4)) {
            EXPECT_EQ(nByte, nNext++);
        }
        std::fill_n(samples.begin(), 512, int16_t{100});
        return 512;
    }
    static constexpr SpeechDecoder kDecoder{Reset, Decode};
};

TEST(AacEncoderTest, JoinsSpeechFramesThatComeInPieces) {
    constexpr int32_t kTypes[] = {36, 37, 38, 39, 4, 5, 6, 7};
    constexpr size_t kSizes[] = {80, 120, 160, 200};
    SetSpeechDecoder(&FakeDecoder::kDecoder);
    for (size_t i = 0; i < std::size(kTypes); ++i) {
        FakeDecoder::nFrameSize = kSizes[i % 4];
        AACEncContextPtr pContext;
        ASSERT_EQ(AAC_EncOpen(pContext, 8000, 16, 1, static_cast<AACDecoderKind>(2 + i)), 1024);
        EXPECT_EQ(FakeDecoder::nCodecType, kTypes[i]);

        std::vector<uint8_t> data(10 * FakeDecoder::nFrameSize);
        for (size_t n = 0; n < data.size(); ++n) {
            data[n] = static_cast<uint8_t>(n);
        }
        size_t nFrames = 0;
        for (size_t nDone = 0; nDone < data.size();) {
            const size_t nPiece = std::min<size_t>(data.size() - nDone, 33 + nDone % 300);
            ASSERT_EQ(AAC_EncAppend(pContext.get(), data.data() + nDone, nPiece), 0);
            nDone += nPiece;
            nFrames += TakeFrames(pContext.get()).size();
        }
        EXPECT_EQ(nFrames, 5U);
    }
    SetSpeechDecoder(nullptr);
}

}  // namespace
