#include "media/codecs/convert.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace {

constexpr WaveFormat kUpload = WaveFormat::Pcm(1, 8000, 16);

std::vector<uint8_t> Convert(const WaveFormat& source, const std::vector<uint8_t>& data, const WaveFormat& target) {
    std::vector<uint8_t> out{1, 2, 3};
    const size_t nLength = CConvert::ConvertPcmToPcm(source, data, target, out);
    EXPECT_EQ(nLength, out.size());
    return out;
}

// One second of a tone with 16 bits, the same in all channels.
std::vector<uint8_t> Tone(const WaveFormat& format, double fFrequency, double fVolume = 10000) {
    std::vector<uint8_t> data(format.nAvgBytesPerSec);
    for (size_t i = 0; i < data.size() / 2; ++i) {
        const double fTime = static_cast<double>(i / format.nChannels) / format.nSamplesPerSec;
        const auto nSample = static_cast<int16_t>(std::lround(fVolume * std::sin(2 * M_PI * fFrequency * fTime)));
        std::memcpy(data.data() + 2 * i, &nSample, 2);
    }
    return data;
}

// The largest difference, without the ends, where the sound starts and stops at once.
int32_t Difference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    EXPECT_EQ(a.size(), b.size());
    int32_t nMax = 0;
    for (size_t i = 200; i + 200 < std::min(a.size(), b.size()); i += 2) {
        int16_t nA, nB;
        std::memcpy(&nA, a.data() + i, 2);
        std::memcpy(&nB, b.data() + i, 2);
        nMax = std::max(nMax, std::abs(nA - nB));
    }
    return nMax;
}

TEST(ConvertTest, KeepsTheSoundAtEveryRate) {
    const auto expected = Tone(kUpload, 1000);
    for (const uint32_t nRate : {4000U, 11025U, 16000U, 22050U, 44100U, 48000U}) {
        for (const uint16_t nChannels : {uint16_t{1}, uint16_t{2}}) {
            const auto source = WaveFormat::Pcm(nChannels, nRate, 16);
            EXPECT_LE(Difference(Convert(source, Tone(source, 1000), kUpload), expected), 20) << nRate;
        }
    }
}

TEST(ConvertTest, FiltersOutWhatTheLowerRateCannotCarry) {
    const auto source = WaveFormat::Pcm(1, 44100, 16);
    const std::vector<uint8_t> silence(kUpload.nAvgBytesPerSec);
    for (const double fFrequency : {4500.0, 7000.0, 12000.0, 20000.0}) {
        EXPECT_LE(Difference(Convert(source, Tone(source, fFrequency), kUpload), silence), 20) << fFrequency;
    }
}

TEST(ConvertTest, ChangesWidthsAndChannels) {
    const auto mono8 = WaveFormat::Pcm(1, 8000, 8);
    const auto mono24 = WaveFormat::Pcm(1, 8000, 24);
    const auto stereo16 = WaveFormat::Pcm(2, 8000, 16);
    using Bytes = std::vector<uint8_t>;
    EXPECT_EQ(Convert(mono8, {0x00, 0x80, 0xFF}, kUpload), (Bytes{0x00, 0x80, 0x00, 0x00, 0x00, 0x7F}));
    EXPECT_EQ(Convert(kUpload, {0x00, 0x80, 0x00, 0x00, 0xFF, 0x7F}, mono8), (Bytes{0x00, 0x80, 0xFF}));
    EXPECT_EQ(Convert(mono24, {0xFF, 0x34, 0x12, 0x00, 0x00, 0x80}, kUpload), (Bytes{0x35, 0x12, 0x00, 0x80}));
    EXPECT_EQ(Convert(stereo16, {0x10, 0x00, 0x30, 0x00, 0x77}, kUpload), (Bytes{0x20, 0x00}));
    EXPECT_EQ(Convert(kUpload, {0x34, 0x12}, stereo16), (Bytes{0x34, 0x12, 0x34, 0x12}));
}

TEST(ConvertTest, CopiesTheSameFormatAndRefusesTheRest) {
    WaveFormat other = kUpload;
    other.nFormatTag = 34;
    EXPECT_EQ(Convert(other, {1, 2, 3}, other), (std::vector<uint8_t>{1, 2, 3}));
    EXPECT_TRUE(Convert(other, {1, 2, 3, 4}, kUpload).empty());
    EXPECT_TRUE(Convert(WaveFormat{}, {1, 2, 3, 4}, kUpload).empty());
    EXPECT_TRUE(Convert(WaveFormat::Pcm(2, 8000, 16), {1, 2, 3}, kUpload).empty()) << "no whole sample";

    WaveFormat noByteRate = WaveFormat::Pcm(1, 16000, 16);
    noByteRate.nAvgBytesPerSec = 0;
    EXPECT_EQ(Convert(noByteRate, std::vector<uint8_t>(32000), kUpload).size(), 16000U);
}

}  // namespace
