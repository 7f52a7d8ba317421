// Masks: a device has a bit for each channel, output or cell where the public structures have a byte.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"

inline uint32_t LoadWord(std::span<const uint8_t> record, size_t nPlace) {
    return CByteReader(record.data(), record.size()).U32At(nPlace);
}
inline void StoreWord(std::span<uint8_t> record, size_t nPlace, uint32_t nWord) {
    CFieldWriter(record.data(), record.size()).U32At(nPlace, nWord);
}

// The first nEntries of the list become 1 or 0.
inline void ReadMask(uint32_t nMask, std::span<uint8_t> list, size_t nEntries) {
    for (size_t i = 0; i < std::min({list.size(), nEntries, size_t{32}}); ++i)
        list[i] = nMask >> i & 1;
}

// The mask with the bits of the first nEntries as the list has them. The others stay.
inline uint32_t ChangeMask(uint32_t nMask, std::span<const uint8_t> list, size_t nEntries) {
    for (size_t i = 0; i < std::min({list.size(), nEntries, size_t{32}}); ++i)
        nMask = list[i] != 0 ? nMask | 1U << i : nMask & ~(1U << i);
    return nMask;
}
