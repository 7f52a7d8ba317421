#include "config/alarms/source_alarms.h"

#include <algorithm>

#include "config/alarms/alarm_block.h"
#include "config/alarms/old_alarms.h"
#include "config/blocks/block_exchange.h"

static_assert(offsetof(QVNET_ALARM_CHANNEL_CFG, stuHandler) == 1184);
static_assert(offsetof(QVNET_REGION_CHANNEL_CFG, stuHandler) == 2212);

namespace {

// An answer may have so many bytes for each input or channel, of which at least 16 count.
constexpr size_t kAmpleRoom = 1180;
size_t RoomFor(const CConfigCall& call, const CAlarmType& type, size_t nEach) {
    return std::max<size_t>(type.CountOn(call), 16) * nEach;
}

template <class Entry>
uint32_t GetAlarms(const CConfigCall& call, const CAlarmType& type, std::span<Entry> entries) {
    if (!call.HasRight(kAlarmConfigRight) || (type.IsOfInputs() && entries.empty())) return QVNET_ERROR_FAILED;
    if (call.IsOldDevice()) return type.pOld ? GetOldAlarms(call, *type.pOld, entries) : QVNET_ERROR_FAILED;

    const bool bSingle = call.nChannel >= 0;
    CAlarmBlock block(call, type, CAlarmBlock::kWideOnly);
    if (!block.QueryUpTo(RoomFor(call, type, bSingle || type.IsOfInputs() ? type.GetRecordSize(true) : kAmpleRoom)) ||
        (bSingle && call.nFirst >= block.CountRecords())) {
        return QVNET_ERROR_FAILED;
    }
    block.Read(entries, ScopeOfDevice(call), call.nFirst);
    return QuerySchedules(call, type.eSheets, entries, call.nFirst);
}

template <class Entry>
uint32_t SetAlarms(const CConfigCall& call, const CAlarmType& type, std::span<const Entry> entries) {
    if (!call.HasRight(kAlarmConfigRight) || entries.empty()) return QVNET_ERROR_FAILED;
    if (call.IsOldDevice()) return type.pOld ? SetOldAlarms(call, *type.pOld, entries) : QVNET_ERROR_FAILED;

    CAlarmBlock block(call, type, CAlarmBlock::kWideOnly);
    if (!block.QueryUpTo(RoomFor(call, type, kAmpleRoom)) || block.CountRecords() < type.CountOn(call)) {
        return QVNET_ERROR_FAILED;
    }
    block.Write(entries, ScopeOfDevice(call), call.nFirst);
    if (const uint32_t nError = block.Setup(kAlarmWriteWaitMs)) return nError;
    const uint32_t nWaitMs = call.nChannel >= 0 ? kAlarmWriteWaitMs : call.nWaitMs;
    return FailureAs(SetupSchedules(call.Waiting(nWaitMs), type.eSheets, entries, call.nFirst), QVNET_ERROR_FAILED);
}

}  // namespace

uint32_t GetAlarmCfg57(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    return GetAlarms(call, kAlarm243, entries);
}
uint32_t SetAlarmCfg57(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    return SetAlarms(call, kAlarm243, entries);
}

uint32_t GetAlarmCfg58(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    return GetAlarms(call, kAlarm244, entries);
}
uint32_t SetAlarmCfg58(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    return SetAlarms(call, kAlarm244, entries);
}

uint32_t GetAlarmCfg59(const CConfigCall& call, std::span<QVNET_REGION_CHANNEL_CFG> entries) {
    return GetAlarms(call, kAlarm246, entries);
}
uint32_t SetAlarmCfg59(const CConfigCall& call, std::span<const QVNET_REGION_CHANNEL_CFG> entries) {
    return SetAlarms(call, kAlarm246, entries);
}

uint32_t GetAlarmCfg60(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    return GetAlarms(call, kAlarm248, entries);
}
uint32_t SetAlarmCfg60(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    return SetAlarms(call, kAlarm248, entries);
}

uint32_t GetAlarmCfg61(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    return GetAlarms(call, kAlarm247, entries);
}
uint32_t SetAlarmCfg61(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    return SetAlarms(call, kAlarm247, entries);
}
