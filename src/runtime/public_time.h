// Between the DateTime of the public structures and the forms of date_time.h.
#pragma once

#include <cstdint>

#include "qvnet/date_time.h"
#include "runtime/date_time.h"

inline CDateTime FromPublicTime(const DateTime& time) {
    return {time.dwYear, time.dwMonth, time.dwDay, time.dwHour, time.dwMinute, time.dwSecond};
}
inline DateTime ToPublicTime(const CDateTime& time) {
    return {time.nYear, time.nMonth, time.nDay, time.nHour, time.nMinute, time.nSecond};
}

// Seconds since 1970. The fields are the machine's local time when nMode is kLocalZone, else UTC.
inline int64_t MakeTime64(const DateTime& time, int32_t nMode) {
    const auto field = [](uint32_t nField) { return static_cast<int32_t>(nField); };
    return MakeTime64(field(time.dwYear), field(time.dwMonth), field(time.dwDay), field(time.dwHour),
                      field(time.dwMinute), field(time.dwSecond), nMode);
}

// A device's times are counted without a zone: this machine's clock may skip an hour that the device's doesn't.
inline int64_t ToDeviceSeconds(const DateTime& time) {
    return MakeTime64(time, 0);
}
inline DateTime FromDeviceSeconds(int64_t nSeconds) {
    return ToPublicTime(Time64ToDateTime(nSeconds, 0));
}
