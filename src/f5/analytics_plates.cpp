/*
 * Maps the licence plate settings between structs and JSON: the search region, the overlay, the
 * recognition limits and the alarm. Each struct has one table, and each constructor joins that
 * table to the name of its setting.
 */
#include "f5/analytics_plates.h"

#include "f5/analytics_shapes.h"

static_assert(sizeof(QVNET_IVA_PLATE_REGION) == 448);
static_assert(sizeof(QVNET_IVA_PLATE_OSD) == 24);
static_assert(sizeof(QVNET_IVA_PLATE_CONFIG) == 36);
static_assert(sizeof(QVNET_IVA_PLATE_ALARM) == 16);

namespace {

// The count travels as a number of its own. detectArea is a FIELD and not a LIST, so alarmAreaNum
// doesn't decide how much of it is carried.
JSON_TABLE(PlateRegion, QVNET_IVA_PLATE_REGION) = {
    FIELD(size),
    FIELD(alarmAreaNum),
    FIELD(detectArea).Of<IvaWholeAreaTable>(),
};

JSON_TABLE(PlateOsd, QVNET_IVA_PLATE_OSD) = {
    FIELD(size),          FIELD(superimposedType), FIELD(superimposedX),
    FIELD(superimposedY), FIELD(superimposedSize), FIELD(superimposedTime),
};

JSON_TABLE(PlateConfig, QVNET_IVA_PLATE_CONFIG) = {
    FIELD(size),        FIELD(IVSPlateIDSpringType), FIELD(nMinPlateWidth), FIELD(nMaxPlateWidth),
    FIELD(nConfigFlag), FIELD(nLocalProvince),       FIELD(fSlantAngle),
};

JSON_TABLE(PlateAlarm, QVNET_IVA_PLATE_ALARM) = {
    FIELD(size),
    FIELD(nEnable),
    FIELD(nDirection),
    FIELD(nScore),
};

}  // namespace

CJosnLicensePlateRegion::CJosnLicensePlateRegion() : CF5Setting("LICENSE_PLATE_REGION", kTable<PlateRegion>) {}
CJosnOsdLicensePlateConfig::CJosnOsdLicensePlateConfig() : CF5Setting("LICENSE_PLATE_OSDPARAM", kTable<PlateOsd>) {}
CJosnLicensePlateConfig::CJosnLicensePlateConfig() : CF5Setting("LICENSE_PLATE_PARAM", kTable<PlateConfig>) {}
CJosnLicensePlateAlarm::CJosnLicensePlateAlarm() : CF5Setting("LICENSE_PLATE_ALARM", kTable<PlateAlarm>) {}
