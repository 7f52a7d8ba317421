// Converts PCM sound between sample rates, sample widths and numbers of channels.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

constexpr uint16_t kWaveFormatPcm = 1;

// Describes sound as the head of a WAV file does.
struct WaveFormat {
    uint16_t nFormatTag = kWaveFormatPcm;
    uint16_t nChannels = 0;
    uint32_t nSamplesPerSec = 0;
    uint32_t nAvgBytesPerSec = 0;
    uint16_t nBlockAlign = 0;  // bytes of one sample of all channels
    uint16_t nBitsPerSample = 0;

    static constexpr WaveFormat Pcm(uint16_t nChannels, uint32_t nSamplesPerSec, uint16_t nBitsPerSample) {
        const auto nBlockAlign = static_cast<uint16_t>(nChannels * nBitsPerSample / 8);
        return {kWaveFormatPcm, nChannels, nSamplesPerSec, nSamplesPerSec * nBlockAlign, nBlockAlign, nBitsPerSample};
    }
    bool operator==(const WaveFormat&) const = default;
};

// PCM with 8 (unsigned), 16, 24 or 32 bits, 1 to 8 channels and 1000 to 384000 samples a second. The average byte rate
// isn't looked at: it follows from the rest, and many files have it wrong.
bool CanConvertWave(const WaveFormat& source, const WaveFormat& target);

// Converts all whole samples of the data. Empty when the formats can't be converted or there is no whole sample.
std::vector<uint8_t> ConvertWave(const WaveFormat& source, std::span<const uint8_t> data, const WaveFormat& target);
