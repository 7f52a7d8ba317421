#include "f6/event_details.h"

#include <algorithm>

#include "f6/code_tables.h"
#include "f6/event_objects.h"
#include "f6/f6_fields.h"
#include "f6/face_records.h"
#include "f6/sensor_values.h"
#include "qvnet/f6_event_types.h"

static_assert(sizeof(F6_ALARM_DETAIL) == 8192);

namespace {

// --- Sensors

void ReadSensorValue(CJsonView point, SENSOR_POINT_VALUE& value) {
    ParseSensorPointValue(point, value, GetSensorValueType(point["type"]));
}

JSON_TABLE(Sensor, SENSOR_ALARM_DETAIL) = {
    FIELD_AS("EventCode", nEvent).Words(kSensorEvents),
    FIELD_AS("SensorID", nSensorID),
    FIELD_AS("SensorType", szSensorType),
    FIELD_AS("Name", szName),
    LIST_AS("params.table", values, nValueCount).By<ReadSensorValue, nullptr>().Counts(),
    FIELD_AS("CustomKey", szCustomKey),
};

// --- Lines, regions and counts

JSON_TABLE(CrossLine, CROSS_LINE_DETAIL) = {
    FIELD_AS("DetectLine", line).By<GetJsonPolygon, nullptr>(),
    FIELD_AS("StatResult", nStatResult),
    FIELD_AS("Direction", nDirection).By<DirectionNameToCode, nullptr>(),
};

JSON_TABLE(CrossFence, CROSS_FENCE_DETAIL) = {
    FIELD_AS("UpstairsLine", upperLine).By<GetJsonPolygon, nullptr>(),
    FIELD_AS("DownstairsLine", lowerLine).By<GetJsonPolygon, nullptr>(),
    FIELD_AS("Direction", nDirection).By<DirectionNameToCode, nullptr>(),
};

constexpr CJsonWord kRegionActions[] = {{"Cross", 0}, {"Appear", 1}, {"Disappear", 2}, {"Inside", 3}};
constexpr CJsonWord kRegionDirections[] = {{"Enter", 0}, {"Leave", 1}, {"Both", 2}};

JSON_TABLE(CrossRegion, CROSS_REGION_DETAIL) = {
    FIELD_AS("Action", nAction).Words(kRegionActions),
    FIELD_AS("Direction", nDirection).Words(kRegionDirections),
};

JSON_TABLE(FlowStat, FLOW_STAT_DETAIL) = {
    FIELD_AS("Forward", nForward),
    FIELD_AS("Backward", nBackward),
    FIELD_AS("UpperLimit", nUpperLimit),
};

constexpr CJsonWord kOverKinds[] = {{"EnterOver", 1}, {"InsideOver", 2}, {"ExitOver", 3}};

JSON_TABLE(NumberStat, NUMBER_STAT_DETAIL) = {
    FIELD_AS("Number", nNumber),
    FIELD_AS("EnteredNumber", nEnteredNumber),
    FIELD_AS("ExitedNumber", nExitedNumber),
    FIELD_AS("UpperLimit", nUpperLimit),
    FIELD_AS("Type", nOverKind).Words(kOverKinds),
};

JSON_TABLE(Retrograde, RETROGRADE_DETAIL) = {FIELD_AS("Direction", nDirection)};
JSON_TABLE(Density, int32_t) = {WHOLE("Density")};
JSON_TABLE(Number, int32_t) = {WHOLE("Number")};
JSON_TABLE(Distance, int32_t) = {WHOLE("Distance")};

// --- Parking

JSON_TABLE(ParkingGateway, PARKING_GATEWAY_DETAIL) = {
    FIELD_AS("PlateInfo", plate).By<ParsePlateInfo, nullptr>(),
    FIELD_AS("FirstColor", nFirstColor),
    FIELD_AS("FirstColorRate", fFirstColorRate),
    FIELD_AS("SecondColorRate", fSecondColorRate),
    FIELD_AS("Lane", nLane),
    FIELD_AS("Speed", fSpeed),
    FIELD_AS("Shutter", nShutter),
    FIELD_AS("Gain", nGain),
    FIELD_AS("FillLightState", nFillLightState),
    FIELD_AS("TriggerType", nTriggerType),
    FIELD_AS("TriggerId", nTriggerId),
};

constexpr CJsonWord kSpaceStates[] = {{"ParkingSpaceFree", 0}, {"ParkingSpaceUse", 1}, {"ParkingSpaceBook", 2}};

JSON_TABLE(ParkingSpace, PARKING_SPACE_DETAIL) = {
    FIELD_AS("ParkingSpaceNumber", nSpaceNumber),
    FIELD_AS("Status", nStatus).Words(kSpaceStates),
};

JSON_TABLE(PlateLicense, PLATE_LICENSE_DETAIL) = {
    FIELD_AS("ParkingSpaceNumber", nSpaceNumber),
    FIELD_AS("PlateInfo", plate).By<ParsePlateInfo, nullptr>(),
    FIELD_AS("CarColor", szCarColor),
    FIELD_AS("AutoLogo", szCarLogo),
    FIELD_AS("CarType", szCarType),
};

// --- People

void ReadFirstTarget(CJsonView data, FACE_MATCH_RECORD& match) {
    ParseFaceMatchRecord(data["Target"][0], match);
}

JSON_TABLE(Face, FACE_MATCH_RECORD) = {CODE(ReadFirstTarget, nullptr)};

// Gives a face what its event knows.
void CompleteFace(F6_ALARM_INFO& alarm) {
    FACE_MATCH_RECORD& match = alarm.detail.face;
    SafeStrCopy(match.szIndex, alarm.szIndex);
    match.nChannel = alarm.nChannel;
    for (const ALARM_SNAP_INFO& snap : alarm.snaps) {  // those that aren't in use have no kind
        if (snap.nChannel == alarm.nChannel && snap.nKind > match.snap.nKind) match.snap = snap;
    }
}

void ReadFirstPerson(CJsonView persons, FACE_PERSON_INFO& person) {
    ParseFacePerson(persons[0], person);
}

constexpr CJsonWord kFaceStates[] = {{"NoSupport", 1}, {"FaceAlignment", 2}, {"FaceStranger", 3}};

JSON_TABLE(DressCode, DRESS_CODE_DETAIL) = {
    FIELD_AS("FaceAlignState", nFaceState).Words(kFaceStates),
    FIELD_AS("Persons", person).By<ReadFirstPerson, nullptr>(),
};

// --- Others

constexpr CJsonWord kCharacterDirections[] = {{"Obverse", 0}, {"Reverse", 1}, {"None", 2}};

JSON_TABLE(Character, int32_t) = {WHOLE("Direction").Words(kCharacterDirections)};

JSON_TABLE(Diagnosis, VIDEO_DIAGNOSIS_DETAIL) = {
    FIELD_AS("FaultDetail", szFault),
    FIELD_AS("Description", szDescription),
};

JSON_TABLE(ThermalRule, THERMAL_DETAIL) = {
    FIELD_AS("Thermal.Condition", nCondition).Words(kTempConditions),
    FIELD_AS("Thermal.Result", nKind).Words(kTempKinds),
    FIELD_AS("Thermal.Temp", fTemperature),
    FIELD_AS("Thermal.Unit", szUnit),
};

JSON_TABLE(ThermalContrast, THERMAL_DETAIL) = {
    FIELD_AS("Thermal.Condition", nCondition).Words(kTempConditions),
    FIELD_AS("Thermal.Result", nKind).Words(kTempKinds),
    FIELD_AS("Thermal.Unit", szUnit),
    FIELD_AS("Thermal.TempContrast", fContrast),
};

JSON_TABLE(ThermalTracking, THERMAL_DETAIL) = {
    FIELD_AS("Thermal.Temp", fTemperature),
    FIELD_AS("Thermal.Unit", szUnit),
};

struct CDetailRow {
    int32_t nFirstType;
    int32_t nLastType;
    CJsonRows rows;
    const char* szDetailKey = nullptr;  // the member that is the record's detail text
    void (*pComplete)(F6_ALARM_INFO&) = nullptr;
};

constexpr CDetailRow kDetails[] = {
    {QVNET_EVENT_ALARM_LOCAL, QVNET_EVENT_SMART_SENSOR_ALARM, kTable<Sensor>, "EventCode"},
    {QVNET_EVENT_CROSS_LINE_DETECTION, QVNET_EVENT_CROSS_LINE_DETECTION, kTable<CrossLine>, "Direction"},
    {QVNET_EVENT_CROSS_FENCE_DETECTION, QVNET_EVENT_CROSS_FENCE_DETECTION, kTable<CrossFence>},
    {QVNET_EVENT_CROSS_REGION_DETECTION, QVNET_EVENT_CROSS_REGION_DETECTION, kTable<CrossRegion>, "Direction"},
    {QVNET_EVENT_FLOW_STAT, QVNET_EVENT_FLOW_STAT, kTable<FlowStat>},
    {QVNET_EVENT_NUMBER_STAT, QVNET_EVENT_NUMBER_STAT, kTable<NumberStat>},
    {QVNET_EVENT_RETROGRADE_DETECTION, QVNET_EVENT_RETROGRADE_DETECTION, kTable<Retrograde>},
    {QVNET_EVENT_DENSITY_DETECTION, QVNET_EVENT_DENSITY_DETECTION, kTable<Density>},
    {QVNET_EVENT_HDCT_DENSITY, QVNET_EVENT_HDCT_HUMAN_NUMS, kTable<Number>},
    {QVNET_EVENT_PARKING_GATEWAY, QVNET_EVENT_PARKING_GATEWAY, kTable<ParkingGateway>},
    {QVNET_EVENT_PARKING_SPACE_DETECTION, QVNET_EVENT_PARKING_SPACE_DETECTION, kTable<ParkingSpace>},
    {QVNET_EVENT_PLATE_LICENSE_DETECTION, QVNET_EVENT_PLATE_LICENSE_DETECTION, kTable<PlateLicense>},
    {QVNET_EVENT_FACE_ALIGNMENT, QVNET_EVENT_FACE_STRANGER, kTable<Face>, nullptr, CompleteFace},
    {QVNET_EVENT_MOTION_DIRECTED_DISTANCE, QVNET_EVENT_MOTION_DIRECTED_DISTANCE, kTable<Distance>},
    {QVNET_EVENT_DRESS_CODE_DETECTION, QVNET_EVENT_DRESS_CODE_DETECTION, kTable<DressCode>},
    {QVNET_EVENT_CHARACTER_DETECTION, QVNET_EVENT_CHARACTER_DETECTION, kTable<Character>},
    {QVNET_EVENT_DARK_BRIGHTNESS_DETECTION, QVNET_EVENT_UNBALANCE_DETECTION, kTable<Diagnosis>, "FaultDetail"},
    {QVNET_EVENT_THERMAL_TEMP_RULES_ALARM, QVNET_EVENT_THERMAL_TEMP_RULES_ALARM, kTable<ThermalRule>},
    {QVNET_EVENT_THERMAL_TEMP_CONTRAST, QVNET_EVENT_THERMAL_TEMP_CONTRAST, kTable<ThermalContrast>},
    {QVNET_EVENT_THERMAL_COLD_TRACKING, QVNET_EVENT_THERMAL_HOT_TRACKING, kTable<ThermalTracking>},
};

}  // namespace

void ParseEventDetail(CJsonView data, F6_ALARM_INFO& alarm) {
    const auto* const pRow = std::ranges::find_if(kDetails, [&alarm](const CDetailRow& row) {
        return alarm.nAlarmType >= row.nFirstType && alarm.nAlarmType <= row.nLastType;
    });
    if (pRow == std::end(kDetails)) return;
    ReadRows(data, &alarm.detail, pRow->rows, JsonReading::kStrict);
    if (pRow->szDetailKey) GetJsonString(data[pRow->szDetailKey], alarm.szDetail);
    if (pRow->pComplete) pRow->pComplete(alarm);
}
