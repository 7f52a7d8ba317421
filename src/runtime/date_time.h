// The forms in which dates and times are met: calendar seconds, six-field records, packed 32-bit values and texts.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

// Six fields with the full year and a month from 1 to 12.
struct CDateTime {
    uint32_t nYear = 0;
    uint32_t nMonth = 0;
    uint32_t nDay = 0;
    uint32_t nHour = 0;
    uint32_t nMinute = 0;
    uint32_t nSecond = 0;
};

struct CDateTimeTz : CDateTime {
    uint16_t nReserved = 0;
    uint16_t bDaylightSaving = 0;
};

// A zone of this value means the machine's local time.
inline constexpr int32_t kLocalZone = -99;

// One 32-bit value: year - 2000, month, day, hour, minute, second in 6, 4, 5, 5, 6 and 6 bits from the top.
uint32_t PackDateTime(const CDateTime& time);
CDateTime UnpackDateTime(uint32_t nPacked);

std::tm TimeToLocalTm(int64_t nTime);
int64_t MakeLocalTime64(std::tm time);
int64_t MakeUtcTime64(std::tm time);
// Reads the fields as local time when nMode is kLocalZone, else as UTC.
int64_t MakeTime64(int32_t nYear, int32_t nMonth, int32_t nDay, int32_t nHour, int32_t nMinute, int32_t nSecond,
                   int32_t nMode);
int64_t MakeLocalTime64Dst(int32_t nYear, int32_t nMonth, int32_t nDay, int32_t nHour, int32_t nMinute, int32_t nSecond,
                           uint32_t nFlags);  // daylight saving in the high 16 bits

bool IsDateTimeNotBefore(const CDateTime& first, const CDateTime& second);
bool IsPackedTimeRangeValid(uint32_t nFirst, uint32_t nSecond);  // an hour of 24 is the day's last second
uint32_t DiffDateTimeSeconds(const CDateTime& a, const CDateTime& b);

// From calendar seconds, with a zone in whole hours, or kLocalZone.
CDateTime Time64ToDateTime(int64_t nTime, int32_t nZoneHours);
CDateTimeTz Time64ToDateTimeTz(int64_t nTime, int32_t nZoneHours, int32_t nZoneMinutes, bool bDaylightSaving);

// "2023-05-06 07:08:09"
std::string FormatTime64(int64_t nTime);  // local time
std::string FormatDateTime(const CDateTime& time);
inline std::string FormatDateTimeRecord(const CDateTime& time) {
    return FormatDateTime(time);
}

// Forgiving readers of device texts: what is missing reads 0.
CDateTime ParseDateTimeText(std::string_view strText);
// Returns the number of fields read, from the left.
int32_t ParseDateTimeFields(const std::string& strText, CDateTime& time);
// 0, or -1 for a null or empty text. The year may have two digits or four.
int32_t ParseDateTimeToPacked(const char* szText, int32_t nLength, uint32_t& nPacked);
// "08:00:00-18:30:00" into bytes 1 to 6 of a time section; bytes 0 and 7 stay. 0, or -1 as above.
int32_t ParseTimeSection(const char* szText, int32_t nLength, uint8_t (&section)[8]);

bool IsLeapYear(int32_t nYear);
