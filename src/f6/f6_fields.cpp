#include "f6/f6_fields.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string_view>

#include "runtime/public_time.h"

namespace {

template <class T, size_t N>
bool GetExactly(CJsonView value, T (&fields)[N]) {
    if (value.GetSize() != N) return false;
    for (size_t i = 0; i < N; ++i)
        fields[i] = static_cast<T>(value[i].Or(int32_t{0}));
    return true;
}

template <class T, size_t N>
void SetAll(CJsonRef place, const T (&fields)[N]) {
    for (size_t i = 0; i < N; ++i)
        place.At(i) = fields[i];
}

}  // namespace

bool GetJsonInt(CJsonView value, int32_t& nField) {
    return (value.IsInteger() || value.IsBool()) && value.Get(nField) == JsonRead::kOk;
}

bool GetJsonNumber(CJsonView value, int32_t& nField) {
    return !value.IsBool() && GetJsonInt(value, nField);
}

bool GetJsonFloat(CJsonView value, float& fField) {
    return value.Get(fField) == JsonRead::kOk;
}

void SetJsonBool(CJsonRef place, const int32_t& nField) {
    place = nField == 1;
}

bool GetJsonPolygon(CJsonView value, F6_POINT_LIST& list) {
    if (!value.IsArray()) return false;
    const size_t nCount = std::min(value.GetSize(), std::size(list.point));
    for (size_t i = 0; i < nCount; ++i)
        list.point[i] = {value[i][0].Or(int32_t{0}), value[i][1].Or(int32_t{0})};
    list.nCount = static_cast<int32_t>(nCount);
    return true;
}

void SetJsonPolygon(CJsonRef place, const F6_POINT_LIST& list) {
    for (size_t i = 0; i < std::size(list.point) && static_cast<int32_t>(i) < list.nCount; ++i) {
        const CJsonRef point = place.At(i);
        point.At(0) = list.point[i].x;
        point.At(1) = list.point[i].y;
    }
}

bool GetJsonRect(CJsonView value, int32_t (&rect)[4]) {
    return GetExactly(value, rect);
}

void SetJsonRect(CJsonRef place, const int32_t (&rect)[4]) {
    SetAll(place, rect);
}

bool GetJsonColor(CJsonView value, uint8_t (&color)[4]) {
    return GetExactly(value, color);
}

void SetJsonColor(CJsonRef place, const uint8_t (&color)[4]) {
    SetAll(place, color);
}

bool DirectionNameToCode(CJsonView value, int32_t& nCode) {
    std::string strName;
    if (value.Get(strName) != JsonRead::kOk) return false;
    if (strName == "LeftToRight" || strName == "Enter") {
        nCode = 0;
    } else {
        nCode = strName == "RightToLeft" || strName == "Leave" ? 1 : 2;
    }
    return true;
}

void SetJsonDirection(CJsonRef place, bool bBothWays, bool bRegion) {
    place = bBothWays ? "Both" : bRegion ? "Enter" : "LeftToRight";
}

bool GetJsonDateTime(CJsonView value, DateTime& time) {
    if (!value.IsString()) return false;
    CDateTime fields;
    ParseDateTimeFields(value.Or(""), fields);
    time = ToPublicTime(fields);
    return true;
}

void SetJsonDateTime(CJsonRef place, const DateTime& time) {
    place = FormatDateTime(FromPublicTime(time));
}

bool GetJsonTimeSection(CJsonView value, QVNET_TSECT& section) {
    std::string strText;
    if (value.Get(strText) != JsonRead::kOk) return false;
    std::string_view strRest = strText;
    // Without its separator the rest stands for all that follows.
    const auto take = [&strRest](char cSeparator) {
        const int32_t nValue = TextToInt(strRest);
        const size_t nEnd = strRest.find(cSeparator);
        if (nEnd != std::string_view::npos) strRest.remove_prefix(nEnd + 1);
        return nValue;
    };
    section.dwFlags = static_cast<uint32_t>(take(' '));
    section.iBeginHour = take(':');
    section.iBeginMin = take(':');
    section.iBeginSec = take('-');
    section.iEndHour = take(':');
    section.iEndMin = take(':');
    section.iEndSec = TextToInt(strRest);
    return true;
}

void SetJsonTimeSection(CJsonRef place, const QVNET_TSECT& section) {
    char szText[128];
    std::snprintf(szText, sizeof(szText), "%d %02d:%02d:%02d-%02d:%02d:%02d", static_cast<int32_t>(section.dwFlags),
                  section.iBeginHour, section.iBeginMin, section.iBeginSec, section.iEndHour, section.iEndMin,
                  section.iEndSec);
    place = szText;
}
