#include "platform/wave_conversion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

constexpr uint32_t kMinRate = 1000;
constexpr uint32_t kMaxRate = 384000;
constexpr uint16_t kMaxChannels = 8;

bool IsPcm(const WaveFormat& format) {
    const uint16_t nBits = format.nBitsPerSample;
    return format.nFormatTag == kWaveFormatPcm && (nBits == 8 || nBits == 16 || nBits == 24 || nBits == 32) &&
           format.nChannels >= 1 && format.nChannels <= kMaxChannels &&
           format.nBlockAlign == format.nChannels * nBits / 8 && format.nSamplesPerSec >= kMinRate &&
           format.nSamplesPerSec <= kMaxRate;
}

// Samples are floats of -1 to 1 between reading and writing. They are kept at the top of 32 bits on both ways, which
// makes all widths alike; 8-bit sound alone is unsigned.
constexpr float kFullScale = 2147483648.0F;

float ReadSample(const uint8_t* pData, size_t nBytes) {
    uint32_t nValue = 0;
    std::memcpy(reinterpret_cast<uint8_t*>(&nValue) + 4 - nBytes, pData, nBytes);
    if (nBytes == 1) nValue ^= 0x80000000U;
    return static_cast<float>(static_cast<int32_t>(nValue)) / kFullScale;
}

void WriteSample(float fSample, uint8_t* pData, size_t nBytes) {
    const double fUnits = std::ldexp(1.0, static_cast<int>(8 * nBytes - 1));
    const double fValue = std::clamp(std::nearbyint(fSample * fUnits), -fUnits, fUnits - 1);
    auto nValue = static_cast<uint32_t>(static_cast<int32_t>(fValue));
    if (nBytes == 1) nValue ^= 0x80U;
    std::memcpy(pData, &nValue, nBytes);
}

// All source channels go into a single one at equal parts; otherwise a target channel takes the source channel of its
// number, counted round.
std::vector<float> ReadFrames(const WaveFormat& source, std::span<const uint8_t> data, uint16_t nChannels) {
    const size_t nFrames = data.size() / source.nBlockAlign;
    const size_t nBytes = source.nBitsPerSample / 8;
    std::vector<float> frames(nFrames * nChannels);
    for (size_t i = 0; i < nFrames; ++i) {
        const uint8_t* pFrame = data.data() + i * source.nBlockAlign;
        float* pOut = frames.data() + i * nChannels;
        if (nChannels == 1) {
            for (size_t c = 0; c < source.nChannels; ++c) {
                pOut[0] += ReadSample(pFrame + c * nBytes, nBytes);
            }
            pOut[0] /= source.nChannels;
        } else {
            for (size_t c = 0; c < nChannels; ++c) {
                pOut[c] = ReadSample(pFrame + c % source.nChannels * nBytes, nBytes);
            }
        }
    }
    return frames;
}

// One half of a low-pass filter: a sinc function under a Blackman window, with a table step of 1/256 of the distance
// between two zeros.
class LowPass {
  public:
    static constexpr int32_t kZeros = 24;

    static const LowPass& Get() {
        static const LowPass filter;
        return filter;
    }
    // fDistance in zeros from the middle.
    float At(float fDistance) const {
        const float fIndex = fDistance * kSteps;
        const auto nIndex = static_cast<size_t>(fIndex);
        if (nIndex >= kZeros * kSteps) return 0;
        return m_table[nIndex] + (m_table[nIndex + 1] - m_table[nIndex]) * (fIndex - static_cast<float>(nIndex));
    }

  private:
    static constexpr int32_t kSteps = 256;

    LowPass() {
        m_table[0] = 1;
        for (int32_t i = 1; i < kZeros * kSteps; ++i) {
            const double fAngle = std::numbers::pi * i / kSteps;
            const double fWindow = 0.42 + 0.5 * std::cos(fAngle / kZeros) + 0.08 * std::cos(2 * fAngle / kZeros);
            m_table[static_cast<size_t>(i)] = static_cast<float>(std::sin(fAngle) / fAngle * fWindow);
        }
    }

    std::array<float, kZeros * kSteps + 1> m_table{};
};

// What lies above half the lower rate is filtered out, or it would come back as a whistle. Beyond both ends the first
// and the last sample go on.
std::vector<float> Resample(const std::vector<float>& frames, size_t nChannels, uint32_t nFrom, uint32_t nTo) {
    constexpr double kPassband = 0.9;  // leaves room for the filter's slope
    const LowPass& filter = LowPass::Get();
    const auto fScale = static_cast<float>(kPassband * std::min(1.0, static_cast<double>(nTo) / nFrom));
    const auto nReach = static_cast<int64_t>(LowPass::kZeros / fScale) + 1;
    const auto nFrames = static_cast<int64_t>(frames.size() / nChannels);
    const int64_t nOutFrames = (nFrames * nTo + nFrom - 1) / nFrom;

    std::vector<float> out(static_cast<size_t>(nOutFrames) * nChannels);
    for (int64_t n = 0; n < nOutFrames; ++n) {
        const int64_t nMiddle = n * nFrom / nTo;
        const float fFraction = static_cast<float>(n * nFrom % nTo) / static_cast<float>(nTo);
        float* pOut = out.data() + static_cast<size_t>(n) * nChannels;
        float fWeights = 0;
        for (int64_t i = -nReach; i <= nReach; ++i) {
            const float fWeight = filter.At(std::abs(static_cast<float>(i) - fFraction) * fScale);
            const float* pFrame =
                frames.data() + static_cast<size_t>(std::clamp<int64_t>(nMiddle + i, 0, nFrames - 1)) * nChannels;
            fWeights += fWeight;
            for (size_t c = 0; c < nChannels; ++c) {
                pOut[c] += fWeight * pFrame[c];
            }
        }
        for (size_t c = 0; c < nChannels; ++c) {
            pOut[c] /= fWeights;
        }
    }
    return out;
}

}  // namespace

bool CanConvertWave(const WaveFormat& source, const WaveFormat& target) {
    return IsPcm(source) && IsPcm(target);
}

std::vector<uint8_t> ConvertWave(const WaveFormat& source, std::span<const uint8_t> data, const WaveFormat& target) {
    if (!CanConvertWave(source, target) || data.size() < source.nBlockAlign) return {};
    std::vector<float> samples = ReadFrames(source, data, target.nChannels);
    if (source.nSamplesPerSec != target.nSamplesPerSec) {
        samples = Resample(samples, target.nChannels, source.nSamplesPerSec, target.nSamplesPerSec);
    }
    const size_t nBytes = target.nBitsPerSample / 8;
    std::vector<uint8_t> out(samples.size() * nBytes);
    for (size_t i = 0; i < samples.size(); ++i) {
        WriteSample(samples[i], out.data() + i * nBytes, nBytes);
    }
    return out;
}
