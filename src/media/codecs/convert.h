// Brings PCM sound from one wave format to another, for sound files that are sent to devices.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/wave_conversion.h"

class CConvert {
  public:
    // Converts all of the data into out and returns the length of out. 0, with out empty, when the formats can't be
    // converted or there is nothing to convert.
    static size_t ConvertPcmToPcm(const WaveFormat& source, std::span<const uint8_t> data, const WaveFormat& target,
                                  std::vector<uint8_t>& out);

    // Whether data can be taken over as it is.
    static bool IsSameFormat(const WaveFormat& a, const WaveFormat& b) { return a == b; }
};
