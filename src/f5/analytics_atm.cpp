/*
 * Moves the settings of cash machine analytics between structs and the JSON of the devices. Tables
 * pair the members with their keys, smaller tables for areas and sections are nested in larger
 * ones, and each constructor hands CF5Setting a name and a table. DropRepeatedPoints stands apart
 * from this: it changes a configuration in place, so it has to run before that configuration is
 * written.
 */
#include "f5/analytics_atm.h"

#include <algorithm>
#include <iterator>
#include <span>

static_assert(sizeof(ATM_ALARMAREA_FACE_CFG) == 84);
static_assert(sizeof(ATM_ALARMAREA_CFG) == 1772);
static_assert(sizeof(ATM_PARAM_CFG) == 32);
static_assert(sizeof(VIDEO_COLOR_SECTION) == 60);
static_assert(sizeof(VIDEO_COLOR_CFG) == 120);
static_assert(sizeof(ATM_ARNORMAL_FACE_CFG) == 48);

namespace {

JSON_TABLE(FaceArea, ATM_FACE_AREA) = {
    FIELD(maxsize), FIELD(minsize), FIELD(left), FIELD(top), FIELD(right), FIELD(bottom),
};

JSON_TABLE(FaceAreas, ATM_ALARMAREA_FACE_CFG) = {
    FIELD(size),
    FIELD(logicChn),
    FIELD_AS("faceareanum", faceAreaNum).ReadOnly(),  // the count has a name for each direction
    FIELD(faceAreaNum).WriteOnly(),
    LIST(faceArea, faceAreaNum).Of<FaceArea>(),
};

JSON_TABLE(DetectArea, ATM_DETECT_AREA) = {
    FIELD(pointNum),
    LIST(point, pointNum),
    FIELD(regionType),
};

JSON_TABLE(AlarmAreas, ATM_ALARMAREA_CFG) = {
    FIELD(size),
    FIELD(logicChn),
    FIELD(alarmAreaNum),
    LIST(detectArea, alarmAreaNum).Of<DetectArea>(),
};

JSON_TABLE(AtmParam, ATM_PARAM_CFG) = {
    FIELD(size),         FIELD(waittime),     FIELD(updatebk),    FIELD(camerablocked), FIELD(atmcamerathreold),
    FIELD(operatorlong), FIELD(gradientline), FIELD(monitorarea),
};

// The struct keeps times and colours side by side, while the JSON sorts them under TimeSection and
// dstColor. iEnable has neither prefix and is a different member from enable.
JSON_TABLE(ColorSection, VIDEO_COLOR_SECTION) = {
    FIELD_AS("TimeSection.enable", enable),
    FIELD_AS("TimeSection.startHour", startHour),
    FIELD_AS("TimeSection.startMinute", startMinute),
    FIELD_AS("TimeSection.startSecond", startSecond),
    FIELD_AS("TimeSection.endHour", endHour),
    FIELD_AS("TimeSection.endMinute", endMinute),
    FIELD_AS("TimeSection.endSecond", endSecond),
    FIELD_AS("dstColor.nBrightness", nBrightness),
    FIELD_AS("dstColor.nContrast", nContrast),
    FIELD_AS("dstColor.nSaturation", nSaturation),
    FIELD_AS("dstColor.nHue", nHue),
    FIELD_AS("dstColor.mGain", mGain),
    FIELD_AS("dstColor.mWhitebalance", mWhitebalance),
    FIELD(iEnable),
};

JSON_TABLE(VideoColor, VIDEO_COLOR_CFG) = {
    FIELD(dstVideoColor).Of<ColorSection>(),
};

JSON_TABLE(AbnormalFace, ATM_ARNORMAL_FACE_CFG) = {
    FIELD(size),         FIELD(enable),    FIELD(holdtime), FIELD(tracktime),  FIELD(forebg), FIELD(tagminarea),
    FIELD(stillperfect), FIELD(stillness), FIELD(face),     FIELD(facedetect), FIELD(alarm),  FIELD(score),
};

}  // namespace

CJosnATMAlarmAreaFace::CJosnATMAlarmAreaFace() : CF5Setting("ATM1_ALARMAREA_FACE", kTable<FaceAreas>) {}
CJosnATMAlarmArea::CJosnATMAlarmArea() : CF5Setting("ATM1_ALARMAREA", kTable<AlarmAreas>) {}
CJosnATMParm::CJosnATMParm() : CF5Setting("ATM1_PARAM", kTable<AtmParam>) {}
CJosnVideoColor::CJosnVideoColor() : CF5Setting("COMMAND_VIDEO_COLOR", kTable<VideoColor>) {}
CJosnATMArnomalFace::CJosnATMArnomalFace() : CF5Setting("ATM1_ARNORMAL_FACE_PARAM", kTable<AbnormalFace>) {}

void DropRepeatedPoints(ATM_ALARMAREA_CFG& config) {
    const auto inUse = [](auto& array, int32_t nCount) {
        // A count below 0 gives an empty span and one beyond the array is cut to its size, so a
        // count from the application can't lead outside the array.
        return std::span(array, std::clamp<int32_t>(nCount, 0, std::size(array)));
    };
    for (ATM_DETECT_AREA& area : inUse(config.detectArea, config.alarmAreaNum)) {
        const std::span points = inUse(area.point, area.pointNum);
        // Compares neighbours only: A A B A becomes A B A, with pointNum going from 4 to 3. A last
        // corner that equals the first one stays.
        const auto end = std::unique(points.begin(), points.end());
        // Without a repeat the count is left just as the application set it.
        if (end != points.end()) area.pointNum = static_cast<int16_t>(end - points.begin());
    }
}
