/*
 * Ties the struct for counting people to the setting STAFF_COUNT_CONFIG, with one table whose
 * three points share IvaPointTable.
 */
#include "f5/analytics_counting.h"

#include "f5/analytics_shapes.h"

// A change of the struct's size stops the build here, a reminder to adapt the table.
static_assert(sizeof(QVNET_IVA_STAFF_COUNT) == 72);

namespace {

JSON_TABLE(StaffCount, QVNET_IVA_STAFF_COUNT) = {
    FIELD(size),
    FIELD(nWidth),
    FIELD(nHeight),
    FIELD(nObjWidth),
    FIELD(ptStart).Of<IvaPointTable>(),
    FIELD(ptEnd).Of<IvaPointTable>(),
    FIELD(ptDirection).Of<IvaPointTable>(),
    FIELD(nPassFrames),
    FIELD(nMutiObjWidth),
    FIELD(nMutiObjWidthEdge),
    FIELD(nThreshBackDiff),
    FIELD(nThreshFrameDiff),
    FIELD(bStartPtLabel),
    FIELD(bEndPtLabel),
    FIELD(nHalfObjW),
};

}  // namespace

CJosnStaffCountConfig::CJosnStaffCountConfig() : CF5Setting("STAFF_COUNT_CONFIG", kTable<StaffCount>) {}
