#include "config/alarms/alarm_config.h"

#include <algorithm>
#include <type_traits>

#include "config/alarms/alarm_block.h"
#include "device/requests/login_caps.h"

static_assert(offsetof(QVNET_ALARM_CFG, stAlarm246) == 108548);
static_assert(offsetof(QVNET_ALARM_CFG, stAlarm247) == 249988);
static_assert(offsetof(QVNET_ALARM_CFG, stAlarm252) == 309348);

// The sets here can do without the device's blocks: where a query fails, they change records of zeros.

namespace {

enum EDirection { kGet, kSet };

uint32_t ResultOf(bool bDone) {
    return bDone ? kSuccess : QVNET_ERROR_FAILED;
}

// What travels of a handler with QVNET_ALARM_CFG.
CHandlerScope ScopeOfSection(const CAlarmBlock& block, EDirection eDirection) {
    const CAlarmType& type = block.GetType();
    const bool bAll = block.IsWide() || (eDirection == kGet && type.Has(CAlarmType::kAllChannels));
    return {.nChannels = bAll ? 32U : 16U, .bParamH = type.Has(CAlarmType::kParamH)};
}

// --- The sections of inputs and channels

constexpr size_t kSectionEntries = 32;
constexpr size_t kSectionRoom = 37760;

// The inputs or channels that a section has entries for. Only they have sheets.
size_t CountOwn(const CConfigCall& call, const CAlarmType& type) {
    return std::min(type.CountOn(call), kSectionEntries);
}

// The narrow form has its 16 records also on smaller devices.
size_t CountUsual(const CAlarmBlock& block, size_t nOwn) {
    return block.IsWide() ? nOwn : std::max(nOwn, CAlarmBlock::kNarrowRecords);
}

// Inputs are shown also where the answer has no record for them; channels aren't.
size_t CountShown(const CAlarmBlock& block, size_t nOwn) {
    if (&block.GetType() == &kAlarm243) return kSectionEntries;
    if (block.GetType().IsOfInputs()) return CountUsual(block, nOwn);
    return std::min(block.CountRecords(), block.IsWide() ? kSectionEntries : CountUsual(block, nOwn));
}

template <class Entry>
bool GetSection(const CConfigCall& call, const CAlarmType& type, Entry (&entries)[kSectionEntries]) {
    CAlarmBlock block(call, type, CAlarmBlock::kEitherForm);
    if (!block.QueryUpTo(kSectionRoom)) return false;
    const size_t nOwn = CountOwn(call, type);
    const size_t nShown = CountShown(block, nOwn);
    block.FillUp(nShown);
    block.Read(std::span(entries, nShown), ScopeOfSection(block, kGet));
    return QuerySchedules(call, type.eSheets, std::span(entries, nOwn)) == kSuccess;
}

// The mark of a section that a get hasn't read though there may be inputs: the device hadn't told them yet, or the user
// had no right. Writing it back mustn't empty them. An application that clears a section removes the mark.
constexpr uint8_t kUnread = 1;

template <class Entry>
bool IsUnread(const Entry (&entries)[kSectionEntries]) {
    const auto bytes = std::as_bytes(std::span(entries));
    return bytes[offsetof(QVNET_ALARM_ENTRY, byReserved)] == std::byte{kUnread} &&
           std::ranges::count(bytes, std::byte{}) == std::ssize(bytes) - 1;
}

template <class Entry>
bool SetSection(const CConfigCall& call, const CAlarmType& type, const Entry (&entries)[kSectionEntries]) {
    if (type.IsOfInputs() && IsUnread(entries)) return true;
    CAlarmBlock block(call, type, CAlarmBlock::kEitherForm);
    const bool bRead = block.QueryUpTo(kSectionRoom);
    const size_t nOwn = CountOwn(call, type);
    const size_t nWideRecords = &type == &kAlarm244 && !bRead ? kSectionEntries : nOwn;
    block.FillUp(block.IsWide() ? nWideRecords : CAlarmBlock::kNarrowRecords);
    if (block.CountRecords() == 0) return true;  // a device without channels
    block.Write(std::span(entries, &type == &kAlarm243 ? nOwn : CountUsual(block, nOwn)), ScopeOfSection(block, kSet));
    return block.Setup(call.nWaitMs) == kSuccess &&
           SetupSchedules(call, type.eSheets, std::span(entries, nOwn)) == kSuccess;
}

bool ReachesInputs(const CConfigCall& call) {
    return call.device->GetInfo(kInfoAlarmInputs) > 0 && call.HasRight(kAlarmConfigRight);
}

// --- The alarms of the whole device: in a section, or, with the larger handler, by a command of their own

template <class Entry>
constexpr bool kInSection = std::is_same_v<decltype(Entry::stuHandler), QVNET_EVENT_HANDLER>;

template <class Entry>
CAlarmBlock BlockFor(const CConfigCall& call, const CAlarmType& type, const Entry&) {
    return {call, type, kInSection<Entry> ? CAlarmBlock::kEitherForm : CAlarmBlock::kWideOnly};
}

template <class Entry>
uint32_t WriteWaitFor(const CConfigCall& call, const Entry&) {
    return kInSection<Entry> ? call.nWaitMs : kAlarmWriteWaitMs;
}

// Both give the block when they have succeeded.
template <class Entry>
std::optional<CAlarmBlock> GetSingle(const CConfigCall& call, const CAlarmType& type, Entry& entry) {
    CAlarmBlock block = BlockFor(call, type, entry);
    if (!block.QuerySingle()) return std::nullopt;
    block.ReadSingle(entry, kInSection<Entry> ? ScopeOfSection(block, kGet) : ScopeOfDevice(call));
    return block;
}

template <class Entry>
std::optional<CAlarmBlock> SetSingle(const CConfigCall& call, const CAlarmType& type, const Entry& entry) {
    CAlarmBlock block = BlockFor(call, type, entry);
    if (!block.QuerySingle()) block.FillUp(1);
    block.WriteSingle(entry, kInSection<Entry> ? ScopeOfSection(block, kSet) : ScopeOfDevice(call));
    if (block.Setup(WriteWaitFor(call, entry)) != kSuccess) return std::nullopt;
    return block;
}

// The second value of alarm 250 lies in a block of its own, which not every device has, in the form of that alarm.
constexpr CBlockPlace kBlock256{256};

struct CValue256 {
    uint8_t byValue;
};
BLOCK_TABLE(Value256, CValue256, 8) = {AT(4, byValue).U32()};

bool Query256(const CConfigCall& call, const CAlarmBlock& block250, std::vector<uint8_t>& block) {
    return call.QueryBlock(kBlock256, {block250.IsWide() ? 384U : 256U}, block) == kSuccess;
}

template <class Entry>
bool GetAlarms249To251(const CConfigCall& call, Entry (&entries)[3]) {
    if (!GetSingle(call, kAlarm251, entries[1]) || !GetSingle(call, kAlarm249, entries[0])) return false;
    const auto block250 = GetSingle(call, kAlarm250, entries[2]);
    if (!block250) return false;
    CValue256 value{};
    if (std::vector<uint8_t> block; Query256(call, *block250, block)) ReadBlock(block, value, kBlock<Value256>);
    entries[2].byValue1 = value.byValue;
    return true;
}

template <class Entry>
bool SetAlarms249To251(const CConfigCall& call, const Entry (&entries)[3]) {
    if (!SetSingle(call, kAlarm251, entries[1]) || !SetSingle(call, kAlarm249, entries[0])) return false;
    const auto block250 = SetSingle(call, kAlarm250, entries[2]);
    if (!block250) return false;
    bool bSilent = false;  // which is no failure: the block stays as it is
    CConfigCall asking = call;
    asking.pbPaused = &bSilent;
    std::vector<uint8_t> block;
    if (!Query256(asking, *block250, block)) return true;
    return WriteBlock(std::span(block), CValue256{entries[2].byValue1}, kBlock<Value256>) &&
           call.Waiting(WriteWaitFor(call, entries[2])).SetupBlock(kBlock256, block) == kSuccess;
}

// The sections of inputs and channels that the user may see, in the order in which they travel, until one fails.
template <class Config, class Carry>
bool CarrySections(const CConfigCall& call, Config& config, Carry carry) {
    if (ReachesInputs(call) && !(carry(kAlarm243, config.stAlarm243) && carry(kAlarm244, config.stAlarm244))) {
        return false;
    }
    return !call.HasRight(kVideoConfigRight) ||
           (carry(kAlarm246, config.stAlarm246) && carry(kAlarm248, config.stAlarm248) &&
            carry(kAlarm247, config.stAlarm247));
}

}  // namespace

uint32_t GetAlarmCfg(const CConfigCall& call, QVNET_ALARM_CFG& config) {
    if (MayHaveUntoldInputs(call.nLoginID, *call.device)) return QVNET_ERROR_NO_ANSWER;
    const auto get = [&](const CAlarmType& type, auto& entries) { return GetSection(call, type, entries); };
    if (!ReachesInputs(call) && call.device->GetInfo(kInfoMostInputs) > 0) {
        config.stAlarm243[0].byReserved[0] = config.stAlarm244[0].byReserved[0] = kUnread;
    }
    return ResultOf(CarrySections(call, config, get) && GetAlarms249To251(call, config.stAlarm251) &&
                    GetSingle(call, kAlarm252, config.stAlarm252));
}

uint32_t SetAlarmCfg(const CConfigCall& call, const QVNET_ALARM_CFG& config) {
    if (MayHaveUntoldInputs(call.nLoginID, *call.device)) return QVNET_ERROR_NO_ANSWER;
    const auto set = [&](const CAlarmType& type, const auto& entries) { return SetSection(call, type, entries); };
    return ResultOf(CarrySections(call, config, set) && SetAlarms249To251(call, config.stAlarm251) &&
                    SetSingle(call, kAlarm252, config.stAlarm252));
}

uint32_t GetAlarmCfg62(const CConfigCall& call, QVNET_ALARM_CFG_249_251& config) {
    return ResultOf(GetAlarms249To251(call, config.stEntry));
}

uint32_t SetAlarmCfg62(const CConfigCall& call, const QVNET_ALARM_CFG_249_251& config) {
    return ResultOf(SetAlarms249To251(call, config.stEntry));
}

uint32_t GetAlarmCfg63(const CConfigCall& call, QVNET_ALARM_CFG_252& config) {
    return ResultOf(GetSingle(call, kAlarm252, config).has_value());
}

uint32_t SetAlarmCfg63(const CConfigCall& call, const QVNET_ALARM_CFG_252& config) {
    return ResultOf(SetSingle(call, kAlarm252, config).has_value());
}
