#include "f6/measuring_points.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdio>
#include <string>

#include "f6/code_tables.h"
#include "f6/f6_fields.h"
#include "f6/sensor_values.h"

static_assert(sizeof(MEASURING_POINT_CONDITION) == 1560);
static_assert(sizeof(MEASURING_POINT_INFO) == 8604);
static_assert(sizeof(MEASURING_VALUE_CONDITION) == 1164);

namespace {

// --- The search

void ClearUnselected(CJsonRef object, const MEASURING_POINT_CONDITION& condition) {
    if (condition.bByNameKeys == 0) object["NameKeys"].SetNull();
    if (condition.bByIndexRange == 0) object["IndexRange"].SetNull();
    if (condition.bBySubDevices == 0) object["SubDevice"].SetNull();
}

JSON_TABLE(Condition, MEASURING_POINT_CONDITION) = {
    FIELD_AS("SensorID", nSensorID),     FIELD_AS("NameKeys", szNameKeys).IfSet(),
    FIELD_AS("IndexRange", nIndexRange), FIELD_AS("SubDevice", szSubDevices).IfSet(),
    CODE(nullptr, ClearUnselected),
};
JSON_TABLE(Find, MEASURING_POINT_CONDITION) = {WHOLE("params.condition").Of<Condition>()};

void ReadKey(CJsonView reply, int32_t& nKey) {
    if (!GetJsonNumber(reply["params"]["findKey"], nKey)) nKey = -1;
}

JSON_TABLE(Key, int32_t) = {CODE(ReadKey, nullptr)};

// --- A point

constexpr CJsonWord kRangeTypes[] = {
    {"bit", QVNET_RANGE_BIT}, {"continuous", QVNET_RANGE_CONTINUOUS}, {"discrete", QVNET_RANGE_DISCRETE}};

void ReadValueType(CJsonView word, int32_t& nType) {
    if (word.IsString()) nType = DataTypeNameToCode(word.Or(""));
}

void ReadAccess(CJsonView words, int32_t& nAccess) {
    for (size_t i = 0; i < words.GetSize(); ++i) {
        const std::string strWord = words[i].Or("");
        if (strWord == "read") nAccess += QVNET_POINT_READ;
        if (strWord == "write") nAccess += QVNET_POINT_WRITE;
    }
}

void ReadDiscrete(CJsonView object, MEASURING_POINT_INFO& point) {
    for (const std::string& strKey : object.GetNames()) {
        if (point.nDiscreteCount == std::ssize(point.discrete)) break;
        MEASURING_DISCRETE_VALUE& value = point.discrete[point.nDiscreteCount++];
        SafeStrCopy(value.szKey, strKey);
        GetJsonString(object[strKey], value.szText);
    }
}

void ReadBounds(CJsonView object, MEASURING_POINT_INFO& point) {
    if (point.nRangeType != QVNET_RANGE_CONTINUOUS) return;
    const CJsonView bounds = object["continuous"];
    if (!bounds.IsArray()) point.nRangeType = 0;
    if (bounds.GetSize() == 0) return;
    GetJsonFloat(bounds[0], point.fLower);
    GetJsonFloat(bounds[bounds.GetSize() - 1], point.fUpper);
}

JSON_TABLE(Point, MEASURING_POINT_INFO) = {
    FIELD_AS("pointID", szPointID),
    FIELD_AS("platformID", szPlatformID),
    FIELD_AS("name", szName),
    FIELD_AS("unit", szUnit),
    FIELD_AS("desc", szDescription),
    FIELD_AS("mode", nAccess).By<ReadAccess, nullptr>(),
    FIELD_AS("type", nValueType).By<ReadValueType, nullptr>(),
    FIELD_AS("rangeType", nRangeType).Words(kRangeTypes),
    WHOLE("discrete").By<ReadDiscrete, nullptr>(),
    WHOLE("").By<ReadBounds, nullptr>(),
};

// --- Values

JSON_TABLE(PointIds, MEASURING_VALUE_CONDITION) = {
    FIELD_AS("params.SensorID", nSensorID),
    LIST_AS("params.PointIDs", szPointIDs, nPointCount).WriteOnly(),
};

// "081500", or "20210601_081500".
std::string FormatTimeValue(const DateTime& time, bool bWithDate) {
    const auto t = std::bit_cast<std::array<int32_t, 6>>(time);
    char szText[80];
    if (bWithDate) {
        std::snprintf(szText, sizeof(szText), "%04d%02d%02d_%02d%02d%02d", t[0], t[1], t[2], t[3], t[4], t[5]);
    } else {
        std::snprintf(szText, sizeof(szText), "%02d%02d%02d", t[3], t[4], t[5]);
    }
    return szText;
}

void WriteValue(CJsonRef params, const SENSOR_POINT_VALUE& value) {
    switch (value.nValueType) {
        case QVNET_VALUE_OTHER:
            params["value"] = value.nValue;
            break;
        case QVNET_VALUE_NUMBER:
            params["value"] = double{value.fValue};
            break;
        case QVNET_VALUE_TEXT:
            params["value"] = FieldText(value.szValue);
            break;
        case QVNET_VALUE_DATE_TIME:
        case QVNET_VALUE_TIME:
            params["value"] = FormatTimeValue(value.stValue, value.nValueType == QVNET_VALUE_DATE_TIME);
            break;
        default:
            break;
    }
}

JSON_TABLE(NewValue, SENSOR_POINT_VALUE) = {
    FIELD_AS("params.pointID", szPointID),
    WHOLE("params").By<nullptr, WriteValue>(),
};

}  // namespace

CF6JsonSensorFindPoint::CF6JsonSensorFindPoint() : CF6Message({kTable<Find>, kTable<Key>}) {}

CF6JsonSensorFindPointNext::CF6JsonSensorFindPointNext(int32_t nSensorID, int32_t nKey, size_t nCount)
    : CF6Message({.reply = kTable<Point>, .szRecords = "params.infos"}) {
    Member("params.SensorID") = nSensorID;
    Member("params.findKey") = nKey;
    Member("params.count") = nCount;
}

CF6JsonSensorFindPointClose::CF6JsonSensorFindPointClose(int32_t nSensorID, int32_t nKey) : CF6Message(CTables{}) {
    Member("params.SensorID") = nSensorID;
    Member("params.findKey") = nKey;
}

CF6JsonSensorValueByID::CF6JsonSensorValueByID() : CF6Message({.request = kTable<PointIds>}) {}

bool CF6JsonSensorValueByID::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    std::ranges::fill(out, uint8_t{0});
    CJson reply;
    if (!reply.Parse(strReply)) return false;
    const CJsonView list = reply.View()["params"]["Values"];
    const std::span values(reinterpret_cast<Output*>(out.data()), out.size() / sizeof(Output));
    for (size_t i = 0; i < std::min(list.GetSize(), values.size()) && !list[i].IsNull(); ++i) {
        ParseSensorPointValue(list[i], values[i], QVNET_VALUE_UNKNOWN);
        nOutLength += sizeof(Output);
    }
    return true;
}

CF6JsonSensorSetValue::CF6JsonSensorSetValue(int32_t nSensorID) : CF6Message({.request = kTable<NewValue>}) {
    Member("params.SensorID") = nSensorID;
}
