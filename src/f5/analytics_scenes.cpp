/*
 * Maps the settings of perimeters, halls, rooms and cameras between structs and JSON. The scenes
 * share the DetectArea table for their polygons, and two of them also share the functions that
 * turn a matrix into one number and back. The perimeter has a step of its own on writing, which
 * replaces the first region. Constructors join each table to a setting name, and one table can
 * serve two names.
 */
#include "f5/analytics_scenes.h"

#include <algorithm>
#include <iterator>

static_assert(sizeof(QVNET_IVA_DETECT_AREA) == 88);
static_assert(sizeof(QVNET_IVA_BZS_BASIC_SET) == 984);
static_assert(sizeof(QVNET_IVA_SSB_HALL_FUNC) == 1864);
static_assert(sizeof(QVNET_IVA_SSB_HALL_ABNORMAL) == 124);
// The limit of 20 areas in the table is the room in the struct: 12 bytes of numbers, 20 × 88 =
// 1760 for the areas and 16 bytes of numbers make 1788.
static_assert(sizeof(QVNET_IVA_SSB_ROOM_FUNC) == 1788);
static_assert(sizeof(QVNET_IVA_ALARM_ENABLE) == 16);
static_assert(sizeof(QVNET_IVA_CAMERA_ABNORMAL) == 60);

namespace {

// 20 points of 4 bytes, the count and the type fill the 88 bytes.
JSON_TABLE(DetectArea, QVNET_IVA_DETECT_AREA) = {
    FIELD(pointNum).AtMost(20),
    LIST(point, pointNum),
    FIELD(regionType),
};

// Devices have one number for what is a matrix here.
void ReadTransform(CJsonView value, float (&matrix)[9]) {
    // All nine elements get the device's number, or 0 if it is missing. With 1.5 the whole matrix
    // is 1.5, so WriteTransform sends 1.5 back whichever element it takes.
    std::ranges::fill(matrix, value.Or(0.0F));
}
void WriteTransform(CJsonRef place, const float (&matrix)[9]) {
    // The last element stands for the matrix. If an application has set the elements to different
    // values, the other eight aren't sent.
    place = matrix[8];
}

// --- The perimeter

// Devices expect the whole picture as the first region, whatever the application has there.
void WriteWholePicture(CJsonRef body, const QVNET_IVA_BZS_BASIC_SET&) {
    // The corners go round the picture in order. Each holds two 16-bit halves: 0x015F011F is 351
    // and 287, the corner opposite to 0 and 0.
    constexpr uint32_t kCorners[] = {0x00000000, 0x015F0000, 0x015F011F, 0x0000011F};
    // Replaces entry 0 only. The count and the later regions go out as the struct has them.
    const CJsonRef area = body["pPolygonNoProc"]["detectArea"].At(0);
    area["pointNum"] = std::size(kCorners);
    area["regionType"] = 30;
    for (size_t i = 0; i < std::size(kCorners); ++i)
        area["point"].At(i) = kCorners[i];
}

// WriteWholePicture stands after detectArea because it has to replace what that field has written.
// It has no counterpart for reading, so the struct gets the first region as the device reports it.
JSON_TABLE(BZSBasicSet, QVNET_IVA_BZS_BASIC_SET) = {
    FIELD(nSize),
    FIELD(nWidth),
    FIELD(nHeight),
    FIELD(nForegroundTh),
    FIELD(pPolygonNoProc.size),
    FIELD(pPolygonNoProc.areaNum).AtMost(10),
    FIELD(pPolygonNoProc.detectArea).Of<DetectArea>(),
    CODE(nullptr, WriteWholePicture),
    FIELD(nObjHeight),
    FIELD(bImgTransform),
    FIELD(fTransformParam).By<ReadTransform, WriteTransform>(),
    FIELD(fTransformParamInv).By<ReadTransform, WriteTransform>(),
};

// --- Halls and rooms

JSON_TABLE(SSBHallFunc, QVNET_IVA_SSB_HALL_FUNC) = {
    FIELD(nSize),
    FIELD(nWidth),
    FIELD(nHeight),
    FIELD(nForegroundTh),
    FIELD(PolygonNoProc.size),
    FIELD(PolygonNoProc.areaNum).AtMost(20),
    LIST(PolygonNoProc.detectArea, PolygonNoProc.areaNum).Of<DetectArea>(),
    FIELD(nObjHeight),
    FIELD(bImgTransform),
    FIELD(fTransformParam).By<ReadTransform, WriteTransform>(),
    FIELD(fTransformParamInv).By<ReadTransform, WriteTransform>(),
};

JSON_TABLE(SSBHallAbnormal, QVNET_IVA_SSB_HALL_ABNORMAL) = {
    FIELD(nSize),
    FIELD(nCmd),
    FIELD(nMinSizeWidthHeight),
    FIELD(nMaxRectArea),
    FIELD(nMinForegroundArea),
    FIELD(nThresholdTime),
    FIELD(nTotaolDisLingering),
    FIELD(nTotalStayingTime),
    FIELD(nTotalStayInterval),
    FIELD(nGatherNum),
    FIELD(nWarningInterval),
    FIELD(nTotalMultiPeoTime),
    FIELD(nTotalFellTime),
    FIELD(nStatAtmSideTime),
    FIELD(nIntervalAlarm),
    FIELD(nInForbiddenAreaTime),
    FIELD(nTotalFightingTime),
    FIELD(nIntervalFighting),
    FIELD(nFightThInFrame),
    FIELD(nFightThInFramePixel),
    FIELD(bBottomRule),
    FIELD(bHeightChangeRule),
    FIELD(nFrameGrayChangeTh),
    FIELD(bUnused),
};

// Uses the same polygons as the hall, with the same limit, but has no picture size and no
// transform.
JSON_TABLE(SSBRoomFunc, QVNET_IVA_SSB_ROOM_FUNC) = {
    FIELD(nSize),
    FIELD(PolygonNoProc.size),
    FIELD(PolygonNoProc.areaNum).AtMost(20),
    LIST(PolygonNoProc.detectArea, PolygonNoProc.areaNum).Of<DetectArea>(),
    FIELD(nThFg),
    FIELD(nThArea),
    FIELD(nWarningInterval),
    FIELD(nNoProcess),
};

// --- All scenes

JSON_TABLE(AlarmEnable, QVNET_IVA_ALARM_ENABLE) = {
    FIELD(size),
    FIELD(nType),
    FIELD(nSubType),
    FIELD(atmAlarmEnable),
};

// The size has a name for each direction.
JSON_TABLE(CameraAbnormal, QVNET_IVA_CAMERA_ABNORMAL) = {
    FIELD_AS("nSize", nSize).ReadOnly(),
    FIELD_AS("size", nSize).WriteOnly(),
    FIELD(bDetectBright),
    FIELD(bDetectNoSignal),
    FIELD(bDetectBlock),
    FIELD(bDetectColor),
    FIELD(bDetectBlur),
    FIELD(bDetectNoise),
    FIELD(nBrightSensitivity),
    FIELD(nNoSignalSensitivity),
    FIELD(nBlockSensitivity),
    FIELD(nColorSensitivity),
    FIELD(nBlurSensitivity),
    FIELD(nNoiseSensitivity),
    FIELD(nAlarmDurationTh),
    FIELD(nBrightTh),
};

}  // namespace

CJosnBZSBasicSet::CJosnBZSBasicSet() : CF5Setting("BZS_INITPARAM", kTable<BZSBasicSet>) {}
CJosnAtmAlarmEnable::CJosnAtmAlarmEnable() : CF5Setting("ALARM_ENABLE", kTable<AlarmEnable>) {}
CJosnSSBHallFunc::CJosnSSBHallFunc() : CF5Setting("SSB1_HALLFUNC", kTable<SSBHallFunc>) {}
CJosnSSBHallAbnormal::CJosnSSBHallAbnormal() : CF5Setting("SBB1_ABNORMALPARAM", kTable<SSBHallAbnormal>) {}
CJosnSSBCameraAbnormal::CJosnSSBCameraAbnormal() : CF5Setting("SSB1_CAMEREABNORMAL", kTable<CameraAbnormal>) {}
// Shares its table with the SSB camera setting, so a change to CameraAbnormal changes both.
CJosnBZSCameraAbnormal::CJosnBZSCameraAbnormal() : CF5Setting("BZS_CAMERAABNORMAL", kTable<CameraAbnormal>) {}
CJosnSSBRoomFunc::CJosnSSBRoomFunc() : CF5Setting("SSB1_ROOMPARAM", kTable<SSBRoomFunc>) {}
