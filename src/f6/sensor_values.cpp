#include "f6/sensor_values.h"

#include <charconv>
#include <string>
#include <string_view>

#include "f6/code_tables.h"
#include "f6/f6_fields.h"

static_assert(sizeof(SENSOR_POINT_VALUE) == 420);
static_assert(sizeof(SENSOR_DATA_SOURCE) == 644);

namespace {

void ReadPointID(CJsonView point, SENSOR_POINT_VALUE& value) {
    if (!GetJsonString(point["PointID"], value.szPointID)) GetJsonString(point["pointID"], value.szPointID);
}

JSON_TABLE(Point, SENSOR_POINT_VALUE) = {
    FIELD_AS("dateTime", stSampleTime).By<GetJsonDateTime, nullptr>(),
    FIELD_AS("time", stSampleTime).By<GetJsonDateTime, nullptr>(),  // counts where both are given
    CODE(ReadPointID, nullptr),
    FIELD_AS("unit", szUnit),
    FIELD_AS("name", szName),
    FIELD_AS("platformID", szPlatformID),
};

// "081500", or "20210601_081500".
void ReadTimeText(std::string_view strText, DateTime& time) {
    constexpr size_t kClock = 6, kDateAndClock = 15;
    const auto number = [&strText](size_t nOffset, size_t nDigits) {
        return static_cast<uint32_t>(TextToInt(strText.substr(nOffset, nDigits)));
    };
    if (strText.size() == kDateAndClock) {
        time.dwYear = number(0, 4);
        time.dwMonth = number(4, 2);
        time.dwDay = number(6, 2);
        strText.remove_prefix(kDateAndClock - kClock);
    }
    if (strText.size() != kClock) return;
    time.dwHour = number(0, 2);
    time.dwMinute = number(2, 2);
    time.dwSecond = number(4, 2);
}

// By how it is written: 25.0 is one, and 25 is none.
bool IsFraction(CJsonView json) {
    return json.IsNumber() && json.ToText().find_first_of(".e") != std::string::npos;
}

void ReadFraction(CJsonView json, SENSOR_POINT_VALUE& value) {
    constexpr int kDecimals = 6;
    const double fValue = json.Or(0.0);  // the float is too narrow for some meters
    value.fValue = static_cast<float>(fValue);
    char szText[64];  // with a point, whatever the application's locale
    auto result = std::to_chars(szText, std::end(szText), fValue, std::chars_format::fixed, kDecimals);
    if (result.ec != std::errc()) result = std::to_chars(szText, std::end(szText), fValue);  // with an exponent
    SafeStrCopy(value.szValue, std::string_view(szText, result.ptr));
}

}  // namespace

void ParseSensorPointValue(CJsonView point, SENSOR_POINT_VALUE& value, int32_t nType) {
    ReadFields(point, value, kTable<Point>);
    const CJsonView json = point["value"];
    if (nType == QVNET_VALUE_UNKNOWN && (json.IsNumber() || json.IsBool())) nType = QVNET_VALUE_NUMBER;
    if (nType == QVNET_VALUE_UNKNOWN && json.IsString()) nType = QVNET_VALUE_TEXT;
    value.nValueType = nType;

    if (IsFraction(json)) {
        if (nType == QVNET_VALUE_NUMBER) ReadFraction(json, value);
    } else if (GetJsonInt(json, value.nValue)) {
        // The integer is too narrow for some counters.
        GetJsonFloat(json, value.fValue);
        const std::string strText = json.IsBool() ? std::to_string(value.nValue) : json.ToText();
        SafeStrCopy(value.szValue, TrimBlanks(strText));
    } else if (GetJsonString(json, value.szValue) && (nType == QVNET_VALUE_DATE_TIME || nType == QVNET_VALUE_TIME)) {
        ReadTimeText(value.szValue, value.stValue);
    }
}

int32_t GetSensorValueType(CJsonView word) {
    return word.IsString() ? DataTypeNameToCode(word.Or("")) : QVNET_VALUE_UNKNOWN;
}
