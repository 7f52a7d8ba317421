#include "config/alarms/numbered_alarms.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "config/alarms/alarm_block.h"
#include "config/blocks/block_exchange.h"

static_assert(sizeof(QVNET_ALARM_CFG_257_ENTRY) == 1716);
static_assert(offsetof(QVNET_ALARM_CFG_257_ENTRY, stuSchedule) == 24);
static_assert(offsetof(QVNET_ALARM_CFG_245, stHandler) == 1252);
static_assert(offsetof(QVNET_ALARM_CFG_245, dwHandlerCount) == 9508);
static_assert(offsetof(QVNET_ALARM_CFG_260, byReserved) == 16640);
static_assert(offsetof(QVNET_CFG_45, dwChannel) == 40);

namespace {

// --- 257 and 258: 16 wide records on every device

constexpr size_t kChannelRecords = 16;

uint32_t GetChannelAlarms(const CConfigCall& call, const CAlarmType& type, QVNET_ALARM_CFG_257& config) {
    CAlarmBlock block(call, type, CAlarmBlock::kWideOnly);
    if (!block.Query({kChannelRecords * type.GetRecordSize(true)})) return QVNET_ERROR_FAILED;
    const std::span entries(config.stEntry, std::min(type.CountOn(call), kChannelRecords));
    config.dwCount = static_cast<uint32_t>(entries.size());
    block.Read(entries, {});
    return QuerySchedules(call, type.eSheets, entries);
}

uint32_t SetChannelAlarms(const CConfigCall& call, const CAlarmType& type, const QVNET_ALARM_CFG_257& config) {
    if (config.dwCount == 0) return QVNET_ERROR_FAILED;
    CAlarmBlock block(call, type, CAlarmBlock::kWideOnly);
    if (!block.Query({kChannelRecords * type.GetRecordSize(true)})) block.FillUp(kChannelRecords);
    const std::span entries(config.stEntry, std::min<size_t>(config.dwCount, kChannelRecords));
    block.Write(entries, {});
    if (const uint32_t nError = block.Setup(call.nWaitMs)) return nError;
    const size_t nSheets = std::min(entries.size(), type.CountOn(call));
    return FailureAs(SetupSchedules(call, type.eSheets, entries.first(nSheets)), QVNET_ERROR_FAILED);
}

// --- 245: a block for each entry, with eight handlers

constexpr int32_t kType245 = 245;
constexpr uint32_t kHandlers = 8;
constexpr CHandlerScope kScope245{.bFurtherParams = false};

BLOCK_TABLE(Alarm245, QVNET_ALARM_CFG_245, 3112) = {AT(0, dwValue1), AT(4, dwValue2), AT(8, byValues).First(32)};

std::span<uint8_t> HandlerOf(std::span<uint8_t> block, size_t nHandler) {
    return block.subspan(48 + 384 * nHandler, kWideHandler);
}

uint32_t GetEntry245(const CConfigCall& call, uint32_t nEntry, QVNET_ALARM_CFG_245& entry) {
    std::vector<uint8_t> block;
    if (call.QueryBlock({kType245, nEntry}, {Alarm245::kSize}, block) != kSuccess) return QVNET_ERROR_FAILED;
    std::ranges::fill(entry.byValues, uint8_t{0xFF});
    ReadBlock(block, entry, kBlock<Alarm245>);
    entry.dwValuesCount = entry.dwHandlerCount = kHandlers;
    for (size_t i = 0; i < kHandlers; ++i) {
        entry.stHandler[i].dwSupportActions = kEventActions;
        ParseEventHandler(HandlerOf(block, i), kScope245, entry.stHandler[i].stuHandler);
    }
    return QueryWorkSheets(call, kAlarm245Sheets, {&entry.stuSchedule, 1}, nEntry);
}

uint32_t SetEntry245(const CConfigCall& call, uint32_t nEntry, const QVNET_ALARM_CFG_245& entry) {
    std::vector<uint8_t> block;
    if (call.QueryBlock({kType245, nEntry}, {Alarm245::kSize}, block) != kSuccess) return QVNET_ERROR_FAILED;
    if (!WriteBlock(std::span(block), entry, kBlock<Alarm245>)) return QVNET_ERROR_PARAMETER;
    for (size_t i = 0; i < kHandlers; ++i)
        BuildEventHandler(HandlerOf(block, i), kScope245, entry.stHandler[i].stuHandler);
    if (const uint32_t nError = call.SetupBlock({kType245, nEntry}, block)) return nError;
    return SetupWorkSheets(call, kAlarm245Sheets, {&entry.stuSchedule, 1}, nEntry);
}

// --- 259 and 260: one source and many, in the form that the answer has

CHandlerScope ScopeOfSources(const CConfigCall& call, const CAlarmType& type) {
    CHandlerScope scope = ScopeOfDevice(call);
    scope.nLinks = 32;
    scope.bParamH = type.Has(CAlarmType::kParamH);
    return scope;
}

constexpr size_t kRoom260 = 16940;

// --- 45

constexpr int32_t kType45 = 45;

}  // namespace

uint32_t GetAlarmCfg50(const CConfigCall& call, QVNET_ALARM_CFG_257& config) {
    return GetChannelAlarms(call, kAlarm257, config);
}
uint32_t SetAlarmCfg50(const CConfigCall& call, const QVNET_ALARM_CFG_257& config) {
    return SetChannelAlarms(call, kAlarm257, config);
}

uint32_t GetAlarmCfg51(const CConfigCall& call, QVNET_ALARM_CFG_257& config) {
    return GetChannelAlarms(call, kAlarm258, config);
}
uint32_t SetAlarmCfg51(const CConfigCall& call, const QVNET_ALARM_CFG_257& config) {
    return SetChannelAlarms(call, kAlarm258, config);
}

uint32_t GetAlarmCfg52(const CConfigCall& call, std::span<QVNET_ALARM_CFG_245> entries) {
    for (uint32_t i = 0; i < entries.size(); ++i)
        if (const uint32_t nError = GetEntry245(call, call.nFirst + i, entries[i])) return nError;
    return kSuccess;
}

// An entry that fails doesn't keep the others from being written; the first failure is returned.
uint32_t SetAlarmCfg52(const CConfigCall& call, std::span<const QVNET_ALARM_CFG_245> entries) {
    uint32_t nResult = kSuccess;
    for (uint32_t i = 0; i < entries.size(); ++i) {
        const uint32_t nEntry = SetEntry245(call, call.nFirst + i, entries[i]);
        if (nResult == kSuccess) nResult = nEntry;
    }
    return nResult;
}

uint32_t GetAlarmCfg55(const CConfigCall& call, QVNET_ALARM_CFG_259& config) {
    CAlarmBlock block(call, kAlarm259, CAlarmBlock::kEitherForm);
    if (!block.QuerySingle()) return QVNET_ERROR_FAILED;
    block.ReadSingle(config, ScopeOfSources(call, kAlarm259));
    return kSuccess;
}

uint32_t SetAlarmCfg55(const CConfigCall& call, const QVNET_ALARM_CFG_259& config) {
    CAlarmBlock block(call, kAlarm259, CAlarmBlock::kEitherForm);
    if (!block.QuerySingle()) return QVNET_ERROR_FAILED;
    block.WriteSingle(config, ScopeOfSources(call, kAlarm259));
    return block.Setup(kAlarmWriteWaitMs);
}

// The sources of 260 are those of 259, but for the switches standing apart.
uint32_t GetAlarmCfg72(const CConfigCall& call, QVNET_ALARM_CFG_260& config) {
    CAlarmBlock block(call, kAlarm260, CAlarmBlock::kEitherForm);
    if (!block.QueryUpTo(kRoom260)) return QVNET_ERROR_FAILED;
    std::vector<QVNET_ALARM_CFG_259> sources(std::size(config.stEntry));
    block.Read(std::span(sources), ScopeOfSources(call, kAlarm260));
    for (size_t i = 0; i < sources.size(); ++i) {
        config.dwEnable[i] = sources[i].dwEnable;
        config.stEntry[i] = {sources[i].dwSupportActions, sources[i].stuHandler};
    }
    return kSuccess;
}

uint32_t SetAlarmCfg72(const CConfigCall& call, const QVNET_ALARM_CFG_260& config) {
    CAlarmBlock block(call, kAlarm260, CAlarmBlock::kEitherForm);
    if (!block.QueryUpTo(kRoom260)) return QVNET_ERROR_FAILED;
    std::vector<QVNET_ALARM_CFG_259> sources(std::size(config.stEntry));
    for (size_t i = 0; i < sources.size(); ++i) {
        sources[i].dwEnable = config.dwEnable[i];
        sources[i].stuHandler = config.stEntry[i].stuHandler;
    }
    block.Write<QVNET_ALARM_CFG_259>(sources, ScopeOfSources(call, kAlarm260));
    return block.Setup(kAlarmWriteWaitMs);
}

uint32_t GetConfig73(const CConfigCall& call, QVNET_CFG_45& config) {
    std::vector<uint8_t> block;
    const CBlockPlace place{kType45, static_cast<uint32_t>(call.nChannel)};
    if (call.QueryBlock(place, {sizeof(config)}, block) != kSuccess) return QVNET_ERROR_FAILED;
    std::memcpy(&config, block.data(), sizeof(config));
    return kSuccess;
}

uint32_t SetConfig73(const CConfigCall& call, const QVNET_CFG_45& config) {
    if (call.nWaitMs > INT32_MAX) return QVNET_ERROR_PARAMETER;
    const std::span block(reinterpret_cast<const uint8_t*>(&config), sizeof(config));
    return FailureAs(call.SetupBlock({kType45, config.dwChannel}, block), QVNET_ERROR_SET_GENERAL);
}
