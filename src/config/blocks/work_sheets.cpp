#include "config/blocks/work_sheets.h"

static_assert(sizeof(QVNET_TSECT) == 28);
static_assert(sizeof(QVNET_SCHEDULE) == 1176);

namespace {

struct CWorkSheet {
    uint32_t nNumber;  // from 0; not read back
    QVNET_SCHEDULE schedule;
};

BLOCK_TABLE(Section, QVNET_TSECT, 28) = {
    AT(0, dwFlags),   AT(4, iBeginHour), AT(8, iBeginMin), AT(12, iBeginSec),
    AT(16, iEndHour), AT(20, iEndMin),   AT(24, iEndSec),
};

BLOCK_TABLE(Schedule, QVNET_SCHEDULE, 1176) = {
    AT(0, stSect).Of<Section>(),
};

BLOCK_TABLE(Sheet, CWorkSheet, 1180) = {
    AT(0, nNumber).WriteOnly(),
    AT(4, schedule).Of<Schedule>(),
};

constexpr size_t kMostSheets = 255;  // their number travels in a byte, from 1

CBlockPlace PlaceOf(ESheetKind eKind, size_t nSheet) {
    constexpr int32_t kWorkSheets = 125;
    return {kWorkSheets, uint32_t{eKind} << 16 | static_cast<uint32_t>(nSheet + 1)};
}

}  // namespace

uint32_t QueryWorkSheets(const CConfigCall& call, ESheetKind eKind, std::span<QVNET_SCHEDULE> schedules,
                         uint32_t nFirst) {
    if (nFirst + schedules.size() > kMostSheets) return QVNET_ERROR_FAILED;
    std::vector<uint8_t> block;
    for (size_t i = 0; i < schedules.size(); ++i) {
        if (call.QueryBlock(PlaceOf(eKind, nFirst + i), {kBlock<Sheet>.nSize}, block) != kSuccess)
            return QVNET_ERROR_FAILED;
        CWorkSheet sheet;
        ReadBlock(block, sheet, kBlock<Sheet>);
        schedules[i] = sheet.schedule;
    }
    return kSuccess;
}

uint32_t SetupWorkSheets(const CConfigCall& call, ESheetKind eKind, std::span<const QVNET_SCHEDULE> schedules,
                         uint32_t nFirst) {
    if (nFirst + schedules.size() > kMostSheets) return QVNET_ERROR_FAILED;
    uint32_t nResult = kSuccess;
    std::vector<uint8_t> block(kBlock<Sheet>.nSize);
    for (size_t i = 0; i < schedules.size(); ++i) {
        const CWorkSheet sheet{static_cast<uint32_t>(nFirst + i), schedules[i]};
        const uint32_t nSheet = WriteBlock(std::span(block), sheet, kBlock<Sheet>)
                                    ? call.SetupBlock(PlaceOf(eKind, nFirst + i), block)
                                    : QVNET_ERROR_PARAMETER;
        if (nResult == kSuccess) nResult = nSheet;
        if (nSheet == QVNET_ERROR_NO_ANSWER) break;  // nor would there be one for the others
    }
    return nResult;
}
