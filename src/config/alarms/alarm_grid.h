// The grid over a channel's picture whose cells an alarm watches. Devices keep a mask word for each row.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

#include "config/config_call.h"

using CGridCells = uint8_t[32][32];

template <class Entry>
concept HasGrid = requires(Entry entry) {
    entry.abyRegion;
};

struct CGridSize {
    uint16_t nRows;
    uint16_t nColumns;
};

// No larger than the cells. A device that doesn't tell has 12 rows of 16.
CGridSize QueryGridSize(const CConfigCall& call);

// Only the cells within the size travel, and only in the rows that there are words for.
void ReadGrid(std::span<const uint8_t> words, CGridSize size, CGridCells& cells);
void WriteGrid(std::span<uint8_t> words, CGridSize size, const CGridCells& cells);

// Gives the entries the size of the device's grid, as far as its records have rows. Asks once for all of them.
template <HasGrid Entry>
void FillGridSizes(const CConfigCall& call, std::span<Entry> entries, uint16_t nMostRows) {
    if (entries.empty()) return;
    const CGridSize size = QueryGridSize(call);
    for (Entry& entry : entries) {
        entry.wRows = std::min(size.nRows, nMostRows);
        entry.wCols = size.nColumns;
    }
}
