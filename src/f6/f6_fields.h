// Single values of F6 messages: readers and writers that work alone, and as the functions of a table's rows, as in
// FIELD(DetectRegion).By<GetJsonPolygon, SetJsonPolygon>().
//
// A reader is false, and leaves the field, when the value has another type. Texts need no conversion: the local code
// page is UTF-8.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "qvnet/date_time.h"
#include "qvnet/f6_types.h"
#include "qvnet/schedule.h"
#include "runtime/json/json.h"
#include "runtime/text.h"

bool GetJsonInt(CJsonView value, int32_t& nField);     // integers, true and false
bool GetJsonNumber(CJsonView value, int32_t& nField);  // integers alone
bool GetJsonFloat(CJsonView value, float& fField);
template <size_t N>
bool GetJsonString(CJsonView value, char (&szField)[N]) {
    std::string strText;
    if (value.Get(strText) != JsonRead::kOk) return false;
    SafeStrCopy(szField, strText);
    return true;
}
void SetJsonBool(CJsonRef place, const int32_t& nField);  // true for exactly 1

// [[x, y], [x, y], ...], at most as many points as a list holds. A list without points is null.
bool GetJsonPolygon(CJsonView value, F6_POINT_LIST& list);
void SetJsonPolygon(CJsonRef place, const F6_POINT_LIST& list);

// An array of exactly four integers.
bool GetJsonRect(CJsonView value, int32_t (&rect)[4]);
void SetJsonRect(CJsonRef place, const int32_t (&rect)[4]);
bool GetJsonColor(CJsonView value, uint8_t (&color)[4]);
void SetJsonColor(CJsonRef place, const uint8_t (&color)[4]);

// 0 from left to right or entering, 1 from right to left or leaving, 2 for any other word.
bool DirectionNameToCode(CJsonView value, int32_t& nCode);
// "Both", else the word for a line or a region that is crossed one way.
void SetJsonDirection(CJsonRef place, bool bBothWays, bool bRegion);

// "2024-03-05 08:00:00". Leading zeros may be missing, and the numbers that a text doesn't give read 0.
bool GetJsonDateTime(CJsonView value, DateTime& time);
void SetJsonDateTime(CJsonRef place, const DateTime& time);

// "1 08:00:00-18:30:00": an enable flag, then hour, minute and second of the start and of the end.
bool GetJsonTimeSection(CJsonView value, QVNET_TSECT& section);
void SetJsonTimeSection(CJsonRef place, const QVNET_TSECT& section);
