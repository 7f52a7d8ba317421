#include "runtime/date_time.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <mutex>

#include "runtime/text.h"

namespace {

// Devices send any 64-bit number as a time. The calendar knows the years 1 to 9999.
int64_t WithinCalendar(int64_t nTime) {
    return std::clamp<int64_t>(nTime, -62135596800, 253402300799);
}

// A daylight-saving field below 0 lets the C library find out. Fields that make no date wrap instead of overflowing.
std::tm MakeTm(const CDateTime& time, int nDaylightSaving = -1) {
    std::tm tm{};
    tm.tm_year = static_cast<int>(time.nYear - 1900);
    tm.tm_mon = static_cast<int>(time.nMonth - 1);
    tm.tm_mday = static_cast<int>(time.nDay);
    tm.tm_hour = static_cast<int>(time.nHour);
    tm.tm_min = static_cast<int>(time.nMinute);
    tm.tm_sec = static_cast<int>(time.nSecond);
    tm.tm_isdst = nDaylightSaving;
    return tm;
}

CDateTime MakeRecord(int32_t nYear, int32_t nMonth, int32_t nDay, int32_t nHour, int32_t nMinute, int32_t nSecond) {
    return {static_cast<uint32_t>(nYear), static_cast<uint32_t>(nMonth),  static_cast<uint32_t>(nDay),
            static_cast<uint32_t>(nHour), static_cast<uint32_t>(nMinute), static_cast<uint32_t>(nSecond)};
}

CDateTime ToLocalDateTime(int64_t nTime) {
    const std::tm tm = TimeToLocalTm(nTime);
    return MakeRecord(tm.tm_year + 1900, tm.tm_mon + 1, tm.tm_mday, tm.tm_hour, tm.tm_min, tm.tm_sec);
}

CDateTime ToDateTime(int64_t nTime, int64_t nOffset) {
    using namespace std::chrono;
    const sys_seconds time(seconds(WithinCalendar(WithinCalendar(nTime) + nOffset)));
    const auto midnight = floor<days>(time);
    const year_month_day date(midnight);
    const hh_mm_ss clock(time - midnight);
    return {static_cast<uint32_t>(static_cast<int>(date.year())),
            static_cast<unsigned>(date.month()),
            static_cast<unsigned>(date.day()),
            static_cast<uint32_t>(clock.hours().count()),
            static_cast<uint32_t>(clock.minutes().count()),
            static_cast<uint32_t>(clock.seconds().count())};
}

// Without a zone, as all that is compared here comes from devices.
int64_t CountSeconds(const CDateTime& time) {
    return MakeUtcTime64(MakeTm(time));
}

// Years with two digits are taken as they stand.
uint32_t PackYear(uint32_t nYear) {
    return nYear < 100 ? nYear & 63 : std::clamp(nYear, 2000U, 2063U) - 2000;
}

// The three numbers of a date or of a time. Missing ones read 0.
void ReadNumbers(std::string_view strText, std::string_view strSeparator, uint32_t& nFirst, uint32_t& nSecond,
                 uint32_t& nThird) {
    std::string_view strNumber;
    for (uint32_t* pNumber : {&nFirst, &nSecond, &nThird}) {
        const bool bFound = SplitAtSeparator(strText, strSeparator, strNumber, strText);
        *pNumber = bFound ? static_cast<uint32_t>(TextToInt(strNumber)) : 0;
    }
}

std::string_view BoundedText(const char* szText, int32_t nLength) {
    return szText && nLength > 0 ? FieldText(szText, static_cast<size_t>(nLength)) : std::string_view();
}

}  // namespace

uint32_t PackDateTime(const CDateTime& time) {
    return PackYear(time.nYear) << 26 | (time.nMonth & 15) << 22 | (time.nDay & 31) << 17 | (time.nHour & 31) << 12 |
           (time.nMinute & 63) << 6 | (time.nSecond & 63);
}

CDateTime UnpackDateTime(uint32_t nPacked) {
    return {(nPacked >> 26) + 2000, nPacked >> 22 & 15, nPacked >> 17 & 31,
            nPacked >> 12 & 31,     nPacked >> 6 & 63,  nPacked & 63};
}

// The C library reads the time zone anew under a lock of its own, which the thread sanitizer doesn't see.
static constinit std::mutex g_zoneMutex;

std::tm TimeToLocalTm(int64_t nTime) {
    const std::time_t time = WithinCalendar(nTime);
    std::tm tm{};
    std::lock_guard lock(g_zoneMutex);
    localtime_r(&time, &tm);
    return tm;
}

int64_t MakeLocalTime64(std::tm time) {
    std::lock_guard lock(g_zoneMutex);
    return std::mktime(&time);
}

int64_t MakeUtcTime64(std::tm time) {
    return timegm(&time);
}

int64_t MakeTime64(int32_t nYear, int32_t nMonth, int32_t nDay, int32_t nHour, int32_t nMinute, int32_t nSecond,
                   int32_t nMode) {
    const std::tm time = MakeTm(MakeRecord(nYear, nMonth, nDay, nHour, nMinute, nSecond));
    return nMode == kLocalZone ? MakeLocalTime64(time) : MakeUtcTime64(time);
}

int64_t MakeLocalTime64Dst(int32_t nYear, int32_t nMonth, int32_t nDay, int32_t nHour, int32_t nMinute, int32_t nSecond,
                           uint32_t nFlags) {
    const auto nDaylightSaving = static_cast<int16_t>(nFlags >> 16);
    return MakeLocalTime64(MakeTm(MakeRecord(nYear, nMonth, nDay, nHour, nMinute, nSecond), nDaylightSaving));
}

bool IsDateTimeNotBefore(const CDateTime& first, const CDateTime& second) {
    return CountSeconds(first) >= CountSeconds(second);
}

bool IsPackedTimeRangeValid(uint32_t nFirst, uint32_t nSecond) {
    const auto unpack = [](uint32_t nPacked) {
        CDateTime time = UnpackDateTime(nPacked);
        if (time.nHour == 24) {
            time.nHour = 23;
            time.nMinute = 59;
            time.nSecond = 59;
        }
        return time;
    };
    return IsDateTimeNotBefore(unpack(nFirst), unpack(nSecond));
}

uint32_t DiffDateTimeSeconds(const CDateTime& a, const CDateTime& b) {
    const int64_t nSeconds = std::abs(CountSeconds(a) - CountSeconds(b));
    return static_cast<uint32_t>(std::min<int64_t>(nSeconds, std::numeric_limits<uint32_t>::max()));
}

CDateTime Time64ToDateTime(int64_t nTime, int32_t nZoneHours) {
    return nZoneHours == kLocalZone ? ToLocalDateTime(nTime) : ToDateTime(nTime, int64_t{nZoneHours} * 3600);
}

CDateTimeTz Time64ToDateTimeTz(int64_t nTime, int32_t nZoneHours, int32_t nZoneMinutes, bool bDaylightSaving) {
    const int64_t nOffset = int64_t{nZoneHours} * 3600 + int64_t{nZoneMinutes} * 60;
    return {nZoneHours == kLocalZone ? ToLocalDateTime(nTime) : ToDateTime(nTime, nOffset), 0, bDaylightSaving};
}

std::string FormatTime64(int64_t nTime) {
    return FormatDateTime(ToLocalDateTime(nTime));
}

std::string FormatDateTime(const CDateTime& time) {
    char szText[80];
    const int nLength = std::snprintf(szText, sizeof(szText), "%04u-%02u-%02u %02u:%02u:%02u", time.nYear, time.nMonth,
                                      time.nDay, time.nHour, time.nMinute, time.nSecond);
    return {szText, static_cast<size_t>(nLength)};
}

CDateTime ParseDateTimeText(std::string_view strText) {
    CDateTime time;
    std::string_view strDate;
    std::string_view strClock;
    SplitAtSeparator(TrimBlanks(strText), " ", strDate, strClock);
    ReadNumbers(strDate, "-", time.nYear, time.nMonth, time.nDay);
    ReadNumbers(strClock, ":", time.nHour, time.nMinute, time.nSecond);
    return time;
}

int32_t ParseDateTimeFields(const std::string& strText, CDateTime& time) {
    uint32_t* const fields[] = {&time.nYear, &time.nMonth, &time.nDay, &time.nHour, &time.nMinute, &time.nSecond};
    int nValues[6];
    // Nine digits are more than any field has and can't overflow.
    const int nRead = std::sscanf(strText.c_str(), "%9d-%9d-%9d %9d:%9d:%9d", &nValues[0], &nValues[1], &nValues[2],
                                  &nValues[3], &nValues[4], &nValues[5]);
    for (int i = 0; i < nRead; ++i)
        *fields[i] = static_cast<uint32_t>(nValues[i]);
    return std::max(nRead, 0);
}

int32_t ParseDateTimeToPacked(const char* szText, int32_t nLength, uint32_t& nPacked) {
    const std::string_view strText = BoundedText(szText, nLength);
    if (strText.empty()) return -1;
    nPacked = PackDateTime(ParseDateTimeText(strText));
    return 0;
}

int32_t ParseTimeSection(const char* szText, int32_t nLength, uint8_t (&section)[8]) {
    const std::string_view strText = BoundedText(szText, nLength);
    if (strText.empty()) return -1;
    const size_t nDash = std::min(strText.rfind('-'), strText.size());
    uint32_t nTimes[6];
    ReadNumbers(strText.substr(0, nDash), ":", nTimes[0], nTimes[1], nTimes[2]);
    ReadNumbers(strText.substr(std::min(nDash + 1, strText.size())), ":", nTimes[3], nTimes[4], nTimes[5]);
    std::transform(nTimes, nTimes + 6, section + 1, [](uint32_t nValue) { return static_cast<uint8_t>(nValue); });
    return 0;
}

bool IsLeapYear(int32_t nYear) {
    return nYear % 4 == 0 && (nYear % 100 != 0 || nYear % 400 == 0);
}
