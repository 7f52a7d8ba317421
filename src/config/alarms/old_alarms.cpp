#include "config/alarms/old_alarms.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "config/alarms/alarm_block.h"
#include "config/blocks/block_exchange.h"
#include "config/state/alarm_io.h"
#include "config/tables/bit_mask.h"

struct COldAlarm {
    // A byte that is one bit of dwActionMask.
    struct CAction {
        size_t nPlace;
        uint32_t nBit;
    };

    uint32_t dwSupportActions;
    uint32_t dwAlways;  // an action that can't be switched off
    std::span<const CAction> actions;
    CBlockRows numbers{};
    size_t nOutputsPlace;                   // of the mask of byAlarmOut
    std::optional<uint32_t> outputs{};      // its bits, unless they are as many as the device has outputs
    std::optional<size_t> channelsPlace{};  // of the mask of byChannelA
};

namespace {

constexpr size_t kLeastRecords = 16;  // that there is room for

constexpr CBlockPlace kInputBlock{7};
constexpr CBlockPlace kChannelBlock{6};

BLOCK_TABLE(OldInput, QVNET_ALARM_CHANNEL_CFG, 56) = {
    AT(16, stuHandler.dwAlarmOutParam),
    AT(20, byValue0),
    AT(21, stuHandler.dwChannelAParam).U8(),
};

BLOCK_TABLE(OldChannel, QVNET_REGION_CHANNEL_CFG, 112) = {
    AT(16, stuHandler.dwAlarmOutParam),
    AT(100, wLevel).U8(),
};

constexpr COldAlarm::CAction kActions243[] = {{22, 0x20}, {52, 0x10}, {53, 0x08}, {54, 0x01}};
constexpr COldAlarm::CAction kActions246[] = {{105, 0x08}, {106, 0x01}};
constexpr COldAlarm::CAction kActions247[] = {{103, 0x20}, {105, 0x08}, {106, 0x01}};
constexpr COldAlarm::CAction kActions248[] = {{104, 0x20}, {105, 0x08}, {106, 0x01}};

}  // namespace

constexpr COldAlarm kOldAlarm243{.dwSupportActions = 0xFB,
                                 .dwAlways = 0x02,
                                 .actions = kActions243,
                                 .numbers = kBlock<OldInput>,
                                 .nOutputsPlace = 8,
                                 .channelsPlace = 12};
constexpr COldAlarm kOldAlarm246{.dwSupportActions = 0x4B,
                                 .dwAlways = 0x40,
                                 .actions = kActions246,
                                 .numbers = kBlock<OldChannel>,
                                 .nOutputsPlace = 12,
                                 .channelsPlace = 8};
constexpr COldAlarm kOldAlarm247{
    .dwSupportActions = 0x68, .dwAlways = 0x40, .actions = kActions247, .nOutputsPlace = 92, .outputs = 16};
constexpr COldAlarm kOldAlarm248{
    .dwSupportActions = 0x68, .dwAlways = 0x40, .actions = kActions248, .nOutputsPlace = 96};

namespace {

// --- Records

template <class Entry>
void ReadRecord(std::span<const uint8_t> record, const COldAlarm& alarm, const CHandlerScope& scope, Entry& entry) {
    QVNET_EVENT_HANDLER_WIDE& handler = entry.stuHandler;
    ReadRows(record, &entry, alarm.numbers);
    entry.dwSupportActions = alarm.dwSupportActions;
    handler.dwActionMask = alarm.dwAlways;
    for (const auto& [nPlace, nBit] : alarm.actions)
        if (record[nPlace] != 0) handler.dwActionMask |= nBit;
    ReadMask(LoadWord(record, alarm.nOutputsPlace), handler.byAlarmOut, alarm.outputs.value_or(scope.nOutputs));
    if (alarm.channelsPlace) ReadMask(LoadWord(record, *alarm.channelsPlace), handler.byChannelA, scope.nChannels);
}

template <class Entry>
void WriteRecord(std::span<uint8_t> record, const COldAlarm& alarm, const CHandlerScope& scope, const Entry& entry) {
    const QVNET_EVENT_HANDLER_WIDE& handler = entry.stuHandler;
    WriteRows(record, &entry, alarm.numbers);  // plain numbers, of which none is refused
    for (const auto& [nPlace, nBit] : alarm.actions) {
        const bool bOn = (handler.dwActionMask & nBit) != 0;
        if (bOn != (record[nPlace] != 0)) record[nPlace] = bOn;
    }
    const auto writeMask = [&](size_t nPlace, std::span<const uint8_t> list, size_t nEntries) {
        StoreWord(record, nPlace, ChangeMask(LoadWord(record, nPlace), list, nEntries));
    };
    writeMask(alarm.nOutputsPlace, handler.byAlarmOut, alarm.outputs.value_or(scope.nOutputs));
    if (alarm.channelsPlace) writeMask(*alarm.channelsPlace, handler.byChannelA, scope.nChannels);
}

size_t CountRoom(const CConfigCall& call, EInfoNumber eCount) {
    return std::max<size_t>(call.device->GetInfo(eCount), kLeastRecords);
}

bool QueryRecords(const CConfigCall& call, CBlockPlace place, size_t nRecord, size_t nRoom,
                  std::vector<uint8_t>& block) {
    return call.QueryBlock(place, CBlockLength::Records(nRecord, nRoom).OrEmpty(), block) == kSuccess;
}

// --- The switches of the inputs, which aren't in their block

constexpr size_t kMostSwitches = 16;

// None when the device doesn't tell.
std::vector<AlarmIoState> QuerySwitches(const CConfigCall& call, size_t nMost) {
    std::vector<AlarmIoState> switches(nMost);
    uint32_t nInputs = 0;
    const auto nBytes = static_cast<uint32_t>(nMost * sizeof(AlarmIoState));
    QueryIOControlState(call.nLoginID, QVNET_IO_ALARM_INPUT, switches.data(), nBytes, &nInputs, call.nWaitMs);
    switches.resize(std::min<size_t>(nInputs, nMost));
    return switches;
}

// Asks for their number, then for their states. Where the device doesn't tell, the entries stay as they are.
void GetSwitches(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    uint32_t nInputs = kMostSwitches;
    QueryIOControlState(call.nLoginID, QVNET_IO_ALARM_INPUT, nullptr, 0, &nInputs, call.nWaitMs);
    const std::vector<AlarmIoState> switches = QuerySwitches(call, std::min<size_t>(nInputs, kMostSwitches));
    for (size_t i = 0; i < entries.size() && call.nFirst + i < switches.size(); ++i)
        entries[i].byValue1 = static_cast<uint8_t>(switches[call.nFirst + i].wState);
}

uint32_t SetSwitches(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    std::vector<AlarmIoState> switches = QuerySwitches(call, kMostSwitches);
    if (switches.empty()) return QVNET_ERROR_FAILED;
    for (size_t i = 0; i < entries.size() && call.nFirst + i < switches.size(); ++i)
        switches[call.nFirst + i].wState = entries[i].byValue1 != 0;
    const auto nBytes = static_cast<uint32_t>(switches.size() * sizeof(AlarmIoState));
    return FailureAs(IOControl(call.nLoginID, QVNET_IO_ALARM_INPUT, switches.data(), nBytes), QVNET_ERROR_FAILED);
}

// --- Inputs

// Two words that are written alike, with action 0x40 as bit 1 and action 0x20 once more as bit 0.
constexpr size_t kActionWords[] = {40, 44};

uint32_t GetInputs(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    const auto nRoom = static_cast<uint32_t>(CountRoom(call, kInfoAlarmInputs));
    std::vector<uint8_t> block;
    if (!QueryRecords(call, kInputBlock, OldInput::kSize, nRoom, block)) return QVNET_ERROR_FAILED;
    if (call.nChannel >= 0) block.resize(nRoom * OldInput::kSize);  // a single input without a record reads as zeros
    for (size_t i = 0; i < entries.size(); ++i) {
        const auto record = GetRecord(std::span(block), call.nFirst + i, OldInput::kSize);
        if (record.empty()) break;
        ReadRecord(record, kOldAlarm243, {.nChannels = nRoom, .nOutputs = nRoom}, entries[i]);
        if ((LoadWord(record, kActionWords[0]) & 2) != 0) entries[i].stuHandler.dwActionMask |= 0x40;
        entries[i].byValue1 = 1;
    }
    GetSwitches(call, entries);
    return kSuccess;
}

void WriteInput(std::span<uint8_t> record, uint32_t nShown, const QVNET_ALARM_CHANNEL_CFG& entry) {
    WriteRecord(record, kOldAlarm243, {.nChannels = nShown, .nOutputs = 16}, entry);
    // A channel that a get doesn't show can be switched on; its 0 says nothing.
    const size_t nChannels = *kOldAlarm243.channelsPlace;
    StoreWord(record, nChannels, LoadWord(record, nChannels) | ChangeMask(0, entry.stuHandler.byChannelA, 32));
    for (const size_t nPlace : kActionWords)
        StoreWord(record, nPlace, entry.stuHandler.dwActionMask >> 5 & 3);
}

uint32_t SetInputs(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    const auto nRoom = static_cast<uint32_t>(CountRoom(call, kInfoAlarmInputs));
    std::vector<uint8_t> block;
    if (!QueryRecords(call, kInputBlock, OldInput::kSize, nRoom, block)) return QVNET_ERROR_FAILED;
    block.resize((call.nFirst + entries.size()) * OldInput::kSize);  // the device keeps the records behind
    for (size_t i = 0; i < entries.size(); ++i)
        WriteInput(GetRecord(std::span(block), call.nFirst + i, OldInput::kSize), nRoom, entries[i]);
    if (call.SetupBlock(kInputBlock, block) != kSuccess) return QVNET_ERROR_FAILED;
    return SetSwitches(call, entries);
}

// --- Channels

constexpr uint16_t kGridRows = 18;

std::span<uint8_t> GridOf(std::span<uint8_t> record) {
    return record.subspan(20, 4 * kGridRows);
}

template <class Entry>
uint32_t GetChannels(const CConfigCall& call, const COldAlarm& alarm, std::span<Entry> entries) {
    std::vector<uint8_t> block;
    if (!QueryRecords(call, kChannelBlock, OldChannel::kSize, CountRoom(call, kInfoChannelCount), block)) {
        return QVNET_ERROR_FAILED;
    }
    const size_t nRecords = block.size() / OldChannel::kSize;
    if (call.nChannel >= 0 && call.nFirst >= nRecords) return QVNET_ERROR_FAILED;
    entries = entries.first(std::min(entries.size(), nRecords));
    if constexpr (HasGrid<Entry>) FillGridSizes(call, entries, kGridRows);
    for (size_t i = 0; i < entries.size(); ++i) {
        Entry& entry = entries[i];
        const auto record = GetRecord(std::span(block), call.nFirst + i, OldChannel::kSize);
        ReadRecord(record, alarm, ScopeOfDevice(call), entry);
        // These alarms are always on.
        if constexpr (HasGrid<Entry>) {
            entry.byEnable = 1;
            ReadGrid(GridOf(record), {entry.wRows, entry.wCols}, entry.abyRegion);
        } else {
            entry.byValue0 = 1;
        }
    }
    return kSuccess;
}

template <class Entry>
uint32_t SetChannels(const CConfigCall& call, const COldAlarm& alarm, std::span<const Entry> entries) {
    const size_t nRoom = CountRoom(call, kInfoChannelCount);
    std::vector<uint8_t> block;
    if (!QueryRecords(call, kChannelBlock, OldChannel::kSize, nRoom, block) ||
        block.size() / OldChannel::kSize < call.device->GetInfo(kInfoChannelCount)) {
        return QVNET_ERROR_FAILED;
    }
    block.resize(nRoom * OldChannel::kSize);
    for (size_t i = 0; i < entries.size(); ++i) {
        const Entry& entry = entries[i];
        const auto record = GetRecord(std::span(block), call.nFirst + i, OldChannel::kSize);
        if (record.empty()) return QVNET_ERROR_FAILED;
        WriteRecord(record, alarm, ScopeOfDevice(call), entry);
        if constexpr (HasGrid<Entry>) WriteGrid(GridOf(record), {entry.wRows, entry.wCols}, entry.abyRegion);
    }
    return FailureAs(call.Waiting(kAlarmWriteWaitMs).SetupBlock(kChannelBlock, block), QVNET_ERROR_FAILED);
}

}  // namespace

uint32_t GetOldAlarms(const CConfigCall& call, const COldAlarm& alarm, std::span<QVNET_ALARM_CHANNEL_CFG> entries) {
    return &alarm == &kOldAlarm243 ? GetInputs(call, entries) : GetChannels(call, alarm, entries);
}

uint32_t GetOldAlarms(const CConfigCall& call, const COldAlarm& alarm, std::span<QVNET_REGION_CHANNEL_CFG> entries) {
    return GetChannels(call, alarm, entries);
}

uint32_t SetOldAlarms(const CConfigCall& call, const COldAlarm& alarm,
                      std::span<const QVNET_ALARM_CHANNEL_CFG> entries) {
    return &alarm == &kOldAlarm243 ? SetInputs(call.Waiting(kAlarmWriteWaitMs), entries)
                                   : SetChannels(call, alarm, entries);
}

uint32_t SetOldAlarms(const CConfigCall& call, const COldAlarm& alarm,
                      std::span<const QVNET_REGION_CHANNEL_CFG> entries) {
    return SetChannels(call, alarm, entries);
}
