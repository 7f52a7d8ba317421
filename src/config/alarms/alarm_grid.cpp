#include "config/alarms/alarm_grid.h"

#include <vector>

#include "config/tables/bit_mask.h"
#include "device/requests/device_requests.h"

namespace {

constexpr uint32_t kMostCells = 32;  // in each direction

struct CGridInfo {
    uint32_t nPresent;
    uint32_t nColumns;
    uint32_t nRows;
};
BLOCK_TABLE(GridInfo, CGridInfo, 16) = {AT(0, nPresent), AT(4, nColumns), AT(8, nRows)};

size_t CountRows(std::span<const uint8_t> words, CGridSize size) {
    return std::min<size_t>({size.nRows, words.size() / 4, kMostCells});
}

}  // namespace

CGridSize QueryGridSize(const CConfigCall& call) {
    constexpr int32_t kGridInfo = 14;
    std::vector<uint8_t> answer;
    CGridInfo info{};
    if (QueryDevSystemInfo(call.nLoginID, kGridInfo, answer, call.nWaitMs) == kSuccess &&
        answer.size() == GridInfo::kSize) {
        ReadBlock(answer, info, kBlock<GridInfo>);
    }
    if (info.nPresent != 1) return {12, 16};
    return {static_cast<uint16_t>(std::min(info.nRows, kMostCells)),
            static_cast<uint16_t>(std::min(info.nColumns, kMostCells))};
}

void ReadGrid(std::span<const uint8_t> words, CGridSize size, CGridCells& cells) {
    for (size_t i = 0; i < CountRows(words, size); ++i)
        ReadMask(LoadWord(words, 4 * i), cells[i], size.nColumns);
}

void WriteGrid(std::span<uint8_t> words, CGridSize size, const CGridCells& cells) {
    for (size_t i = 0; i < CountRows(words, size); ++i)
        StoreWord(words, 4 * i, ChangeMask(LoadWord(words, 4 * i), cells[i], size.nColumns));
}
