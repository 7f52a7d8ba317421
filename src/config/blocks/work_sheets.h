// Weekly schedules. Devices keep them apart from what they are for, as work sheets: one for each channel, alarm input
// or entry.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "config/config_call.h"
#include "qvnet/schedule.h"

enum ESheetKind : uint8_t {
    kRecordSheets = 1,
    kAlarm243Sheets = 2,
    kAlarm244Sheets = 3,
    kAlarm246Sheets = 4,
    kAudioDetectSheets = 4,
    kAlarm247Sheets = 5,
    kAlarm248Sheets = 6,
    kAlarm245Sheets = 11,
    kEventSheets = 13,
    kAlarm257Sheets = 14,
    kAlarm258Sheets = 15,
};

// Reads the sheets from nFirst on, one for each schedule. A device has no more of them than channels, inputs or
// entries: ask for those only. Returns 0, or QVNET_ERROR_FAILED when one of them can't be read; then the schedules are
// of no use.
uint32_t QueryWorkSheets(const CConfigCall& call, ESheetKind eKind, std::span<QVNET_SCHEDULE> schedules,
                         uint32_t nFirst = 0);

// Writes them. One that the device refuses doesn't keep the others from being written; the first failure is returned.
uint32_t SetupWorkSheets(const CConfigCall& call, ESheetKind eKind, std::span<const QVNET_SCHEDULE> schedules,
                         uint32_t nFirst = 0);

// The same for the stuSchedule of each entry.
template <class Entry>
uint32_t QuerySchedules(const CConfigCall& call, ESheetKind eKind, std::span<Entry> entries, uint32_t nFirst = 0) {
    std::vector<QVNET_SCHEDULE> schedules(entries.size());
    if (const uint32_t nError = QueryWorkSheets(call, eKind, schedules, nFirst)) return nError;
    for (size_t i = 0; i < entries.size(); ++i)
        entries[i].stuSchedule = schedules[i];
    return kSuccess;
}
template <class Entry>
uint32_t SetupSchedules(const CConfigCall& call, ESheetKind eKind, std::span<const Entry> entries,
                        uint32_t nFirst = 0) {
    std::vector<QVNET_SCHEDULE> schedules(entries.size());
    std::ranges::transform(entries, schedules.begin(), &Entry::stuSchedule);
    return SetupWorkSheets(call, eKind, schedules, nFirst);
}
