// Reads a WAV file in blocks, as the sound that a device is given: 8000 samples a second, 16 bits, mono.
//
// The header is taken to be the plain one of 44 bytes, and is not checked.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/wave_conversion.h"
#include "runtime/sdk_file.h"

class CWaveReader {
  public:
    enum EResult { kBlock, kNoMore, kUnknownFormat };

    bool Open(const char* szPath);
    void Close() { m_file.Close(); }
    // A block may be empty when the file ends within a sample.
    EResult Read(std::vector<uint8_t>& samples);

    int64_t GetSize() const { return m_file.GetSize(); }
    int64_t Tell() const { return m_file.Tell(); }
    // These two as devices are told them: those of the file, whatever has become of it.
    uint8_t GetChannels() const { return static_cast<uint8_t>(m_format.nChannels); }
    int32_t GetSampleCount() const;

  private:
    EResult ConvertAudioToPcm8k(std::vector<uint8_t>& samples);

    CSDKFile m_file;
    WaveFormat m_format;
    std::vector<uint8_t> m_data;  // between two reads, the part of a sample that the last one has left
};
