#include "media/codecs/amr_encoder.h"

#include <gtest/gtest.h>
#include <opencore-amrnb/interf_dec.h>

#include <array>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

using Samples = std::array<int16_t, kAmrFrameSamples>;
using Frame = std::vector<uint8_t>;

class Encoder {
  public:
    explicit Encoder(int16_t nDtx = 0) { EXPECT_EQ(AmrEncoderInit(&m_pEncoder, nDtx), 0); }
    ~Encoder() {
        AmrEncoderExit(&m_pEncoder);
        EXPECT_EQ(m_pEncoder, nullptr);
    }
    Frame Encode(Samples samples, int32_t nMode, int32_t nPacking) {
        Frame frame(kAmrMaxFrameSize);
        const int32_t nLength = AmrEncoderFrame(m_pEncoder, samples.data(), frame.data(), nMode, nPacking);
        EXPECT_GE(nLength, 1);
        frame.resize(static_cast<size_t>(nLength));
        return frame;
    }
    void* Get() { return m_pEncoder; }

  private:
    void* m_pEncoder = nullptr;
};

// 400 Hz: 8 periods in a frame, so that frames join.
Samples Tone(double fVolume = 8000) {
    Samples samples;
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] = static_cast<int16_t>(fVolume * std::sin(2 * M_PI * static_cast<double>(i) / 20));
    }
    return samples;
}

// The coded bits behind the head of a frame, in their order.
std::vector<int> Bits(const Frame& frame, size_t nStart, size_t nCount, bool bFromTop) {
    std::vector<int> bits;
    for (size_t i = nStart; i < nStart + nCount; ++i) {
        bits.push_back(frame[i / 8] >> (bFromTop ? 7 - i % 8 : i % 8) & 1);
    }
    return bits;
}

TEST(AmrEncoderTest, EveryPackingCarriesTheSameBits) {
    constexpr size_t kBits[] = {95, 103, 118, 134, 148, 159, 204, 244, 39};
    constexpr size_t kSizes[3][9] = {
        {13, 14, 16, 18, 20, 21, 27, 32, 6}, {15, 16, 18, 20, 22, 23, 29, 34, 8}, {13, 14, 16, 18, 19, 21, 26, 31, 6}};
    for (int32_t nMode = 0; nMode <= 8; ++nMode) {
        SCOPED_TRACE(nMode);
        Encoder encoders[3];
        Frame frames[3];
        for (int32_t nPacking = 0; nPacking < 3; ++nPacking) {
            frames[nPacking] = encoders[nPacking].Encode(Tone(), nMode, nPacking);
            EXPECT_EQ(frames[nPacking].size(), kSizes[nPacking][nMode]);
        }
        EXPECT_EQ(frames[0][0], nMode * 8 + 4);
        EXPECT_EQ(frames[1][0], nMode * 16 + 8 + (nMode < 8 ? nMode : 0));
        EXPECT_EQ(frames[1][1], (nMode * 32) & 0xFF);
        EXPECT_EQ(frames[1][2], 0);
        EXPECT_EQ(frames[2][0] & 15, nMode);
        const auto bits = Bits(frames[0], 8, kBits[nMode], true);
        EXPECT_EQ(Bits(frames[1], 24, kBits[nMode], true), bits);
        EXPECT_EQ(Bits(frames[2], 4, kBits[nMode], false), bits);
    }
}

TEST(AmrEncoderTest, SpeechComesBackFromAnIndependentDecoder) {
    Encoder encoder;
    void* pDecoder = Decoder_Interface_init();
    Samples decoded{};
    for (int32_t i = 0; i < 20; ++i) {
        Decoder_Interface_Decode(pDecoder, encoder.Encode(Tone(), 6, 0).data(), decoded.data(), 0);
    }
    Decoder_Interface_exit(pDecoder);
    double fSine = 0, fCosine = 0, fEnergy = 0;
    for (size_t i = 0; i < decoded.size(); ++i) {
        const double fAngle = 2 * M_PI * static_cast<double>(i) / 20;
        fSine += decoded[i] * std::sin(fAngle);
        fCosine += decoded[i] * std::cos(fAngle);
        fEnergy += static_cast<double>(decoded[i]) * decoded[i];
    }
    const double fTone = 2 * (fSine * fSine + fCosine * fCosine) / kAmrFrameSamples;
    EXPECT_GT(fTone, 0.9 * fEnergy);
    EXPECT_NEAR(std::sqrt(2 * fEnergy / kAmrFrameSamples), 8000, 1500);
}

TEST(AmrEncoderTest, SilenceSendsAlmostNothingWithDtx) {
    constexpr uint8_t kNoData[] = {0x7C, 0xF0, 0x0F};
    for (int32_t nPacking = 0; nPacking < 3; ++nPacking) {
        Encoder encoder(1);
        int32_t nEmpty = 0;
        for (int32_t i = 0; i < 40; ++i) {
            const Frame frame = encoder.Encode({}, 7, nPacking);
            if (frame.size() == 1 && frame[0] == kNoData[nPacking]) ++nEmpty;
        }
        EXPECT_GT(nEmpty, 20);

        Encoder plain;
        for (int32_t i = 0; i < 40; ++i) {
            EXPECT_GE(plain.Encode({}, 7, nPacking).size(), 31U);
        }
    }
}

TEST(AmrEncoderTest, AHomingFrameStartsAfresh) {
    Encoder fresh;
    Encoder used;
    for (int32_t i = 0; i < 5; ++i) {
        used.Encode(Tone(), 7, 0);
    }
    Samples homing;
    homing.fill(8);
    used.Encode(homing, 7, 0);
    for (int32_t i = 0; i < 5; ++i) {
        EXPECT_EQ(used.Encode(Tone(3000), 7, 0), fresh.Encode(Tone(3000), 7, 0));
    }
}

TEST(AmrEncoderTest, ClearsTheLowestBitsOfTheCallersSamples) {
    Encoder encoder;
    Samples samples = Tone();
    Samples expected = samples;
    for (int16_t& nSample : expected) {
        nSample = static_cast<int16_t>(nSample & ~7);
    }
    uint8_t out[kAmrMaxFrameSize];
    AmrEncoderFrame(encoder.Get(), samples.data(), out, 6, 0);
    EXPECT_EQ(samples, expected);
}

TEST(AmrEncoderTest, RefusesWrongArgumentsInOrder) {
    Encoder encoder;
    Samples samples{};
    uint8_t out[kAmrMaxFrameSize];
    const auto encode = [&](void* pEncoder, int16_t* pSamples, uint8_t* pOut, int32_t nMode, int32_t nPacking) {
        return static_cast<uint32_t>(AmrEncoderFrame(pEncoder, pSamples, pOut, nMode, nPacking));
    };
    EXPECT_EQ(encode(nullptr, nullptr, nullptr, 9, 3), 0xB1222011U);
    EXPECT_EQ(encode(encoder.Get(), nullptr, nullptr, 9, 3), 0xB1222012U);
    EXPECT_EQ(encode(encoder.Get(), samples.data(), nullptr, 9, 3), 0xB1222013U);
    EXPECT_EQ(encode(encoder.Get(), samples.data(), out, 9, 3), 0xB1222001U);
    EXPECT_EQ(encode(encoder.Get(), samples.data(), out, -1, 0), 0xB1222001U);
    EXPECT_EQ(encode(encoder.Get(), samples.data(), out, 8, 3), 0xB1222002U);
    EXPECT_EQ(static_cast<uint32_t>(AmrEncoderInit(nullptr, 0)), 0xB1222101U);
    AmrEncoderExit(nullptr);
}

}  // namespace
