#include "config/blocks/record_config.h"

#include <algorithm>

#include "config/blocks/block_exchange.h"
#include "config/blocks/work_sheets.h"

static_assert(sizeof(QVNET_RECORD_CFG) == 1184);

namespace {

constexpr size_t kMostChannels = 32;

BLOCK_TABLE(Record, QVNET_RECORD_CFG, 16) = {
    AT(0, byRecordA).U32(),
    AT(4, byRecordB).U32(),
    AT(13, byRecordC),
};

constexpr CBlockExchange kRecords{.place = {123}, .length = CBlockLength::Records(kBlock<Record>.nSize, kMostChannels)};

// Unlike other commands, this one needs a record for every structure.
bool ReadAllRecords(const CConfigCall& call, std::span<QVNET_RECORD_CFG> configs) {
    std::vector<uint8_t> block;
    if (kRecords.Query(call, block) != kSuccess) return false;
    CBlockExchange::ReadEach(block, configs, kBlock<Record>, call.nFirst);
    return call.nFirst + configs.size() <= block.size() / kBlock<Record>.nSize;
}

// --- Devices with an older protocol keep all of it in one block, the schedules in short.

constexpr CBlockPlace kOldBlock{3};
constexpr size_t kOldChannels = 16;

uint32_t ToOldFlags(uint32_t dwFlags) {
    return (dwFlags & 1) << 2 | (dwFlags & 2) << 2 | (dwFlags & 4) >> 1;
}

BLOCK_TABLE(OldSection, QVNET_TSECT, 8) = {
    AT(0, iBeginHour).U8(),
    AT(1, iBeginMin).U8(),
    AT(2, iBeginSec).U8(),
    AT(3, iEndHour).U8(),
    AT(4, iEndMin).U8(),
    AT(5, iEndSec).U8(),
    AT(6, dwFlags).U8().By<nullptr, ToOldFlags>(),
};

BLOCK_TABLE(OldRecord, QVNET_RECORD_CFG, 348) = {
    AT(8, stSchedule.stSect).Of<OldSection>(),
    AT(344, byRecordA),
    AT(345, byRecordB),
};

uint32_t SetOldRecordCfg(const CConfigCall& call, std::span<const QVNET_RECORD_CFG> configs) {
    std::vector<uint8_t> block;
    const uint32_t nResult = call.QueryBlock(kOldBlock, {kOldChannels * kBlock<OldRecord>.nSize}, block);
    if (nResult != kSuccess) return nResult;
    for (size_t i = 0; i < configs.size(); ++i)
        if (!WriteBlock(std::span(block), configs[i], kBlock<OldRecord>, call.nFirst + i)) return QVNET_ERROR_PARAMETER;
    return call.SetupBlock(kOldBlock, block);
}

// --- Schedules

std::vector<QVNET_SCHEDULE> GetSchedules(std::span<const QVNET_RECORD_CFG> configs) {
    std::vector<QVNET_SCHEDULE> schedules(configs.size());
    std::ranges::transform(configs, schedules.begin(), &QVNET_RECORD_CFG::stSchedule);
    return schedules;
}

// All sheets are written, also for a single channel: devices take them together. But the other channels keep theirs
// when it isn't sure that the sheets that were read are those.
uint32_t SetSchedules(const CConfigCall& call, std::span<const QVNET_RECORD_CFG> configs) {
    const size_t nChannels = std::min<size_t>(call.device->GetInfo(kInfoChannelCount), kMostChannels);
    if (call.nFirst + configs.size() > nChannels) return QVNET_ERROR_PARAMETER;
    std::vector<QVNET_SCHEDULE> schedules(nChannels);
    if (configs.size() < nChannels) {
        bool bInDoubt = false;
        CConfigCall reading = call;
        reading.pbInDoubt = &bInDoubt;
        const uint32_t nResult = QueryWorkSheets(reading, kRecordSheets, schedules);
        if (nResult != kSuccess) return nResult;
        if (bInDoubt) return SetupWorkSheets(call, kRecordSheets, GetSchedules(configs), call.nFirst);
    }
    std::ranges::copy(GetSchedules(configs), schedules.begin() + call.nFirst);
    return SetupWorkSheets(call, kRecordSheets, schedules);
}

}  // namespace

uint32_t GetRecordCfg(const CConfigCall& call, std::span<QVNET_RECORD_CFG> configs) {
    constexpr uint32_t kLastSingleChannel = 16;
    if (call.nChannel >= 0 && call.nFirst > kLastSingleChannel) return QVNET_ERROR_FAILED;
    std::vector<QVNET_SCHEDULE> schedules(configs.size());
    if (!ReadAllRecords(call, configs) || QueryWorkSheets(call, kRecordSheets, schedules, call.nFirst) != kSuccess) {
        return QVNET_ERROR_GET_RECORD;
    }
    for (size_t i = 0; i < configs.size(); ++i)
        configs[i].stSchedule = schedules[i];
    return kSuccess;
}

uint32_t SetRecordCfg(const CConfigCall& call, std::span<const QVNET_RECORD_CFG> configs) {
    configs = configs.first(std::min(configs.size(), kMostChannels));
    if (call.IsOldDevice()) {
        if (call.nFirst >= kMostChannels) return QVNET_ERROR_PARAMETER;
        return FailureAs(SetOldRecordCfg(call, configs), QVNET_ERROR_SET_RECORD);
    }
    // A failure of one doesn't keep the other from being written.
    const uint32_t nRecords = kRecords.Set(call, configs, kBlock<Record>);
    const uint32_t nSchedules = SetSchedules(call, configs);
    return nRecords == kSuccess && nSchedules == kSuccess ? kSuccess : QVNET_ERROR_SET_RECORD;
}
