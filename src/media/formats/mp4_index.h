// The index of an MP4 file: the moov box, which tells players what the tracks hold and where.
#pragma once

#include <cstdint>
#include <vector>

#include "media/formats/mp4_muxer.h"

inline constexpr uint32_t kAacSamples = 1024;  // of each channel in an AAC frame

// The code for a sample rate in the headers of AAC, or -1 for a rate that AAC doesn't know.
int32_t AacRateIndex(uint32_t nSampleRate);
uint32_t AacRateFromIndex(uint32_t nIndex);  // 0 for a reserved index

std::vector<uint8_t> MP4_MakeIndex(const mp4muxer_t& muxer);
