#include "config/alarms/event_config.h"

#include <algorithm>
#include <optional>

#include "config/alarms/event_handler.h"
#include "config/blocks/block_exchange.h"
#include "config/blocks/work_sheets.h"
#include "config/tables/text_table.h"
#include "device/requests/device_requests.h"

static_assert(sizeof(QVNET_EVENT_ENTRY) == 1976);
static_assert(offsetof(QVNET_EVENT_ENTRY, stuSchedule) == 284);
static_assert(offsetof(QVNET_EVENT_CFG, stListB) == 2567);
static_assert(offsetof(QVNET_EVENT_CFG, stEvent) == 5128);
static_assert(sizeof(QVNET_AUDIO_DETECT_ENTRY) == 1832);
static_assert(offsetof(QVNET_AUDIO_DETECT_ENTRY, stuSchedule) == 140);

namespace {

constexpr size_t kMostEntries = 16;

// --- What events and sources of sound have in common: a record that ends with a handler and two words, and a schedule

constexpr size_t kBehindHandler = 8;

template <class Byte>
std::span<Byte> HandlerOf(std::span<Byte> record) {
    return record.last(kWideHandler + kBehindHandler).first(kWideHandler);
}

template <class Entry>
void ReadEntries(std::span<const uint8_t> block, Entry (&entries)[kMostEntries], CBlockTable<Entry> table) {
    for (size_t i = 0; i < kMostEntries && ReadBlock(block, entries[i], table, i); ++i) {
        ParseEventHandler(HandlerOf(GetRecord(block, i, table.nSize)), {}, entries[i].stuHandler);
        entries[i].dwSupportActions = kEventActions;
    }
}

// What a structure has entries for. One that comes from a device with fewer leaves the others of this one alone;
// without a count all are meant.
template <class Entry>
std::span<const Entry> Given(const Entry (&entries)[kMostEntries], size_t nCount) {
    return std::span(entries).first(nCount == 0 ? kMostEntries : std::min(nCount, kMostEntries));
}

template <class Entry>
void WriteEntries(std::span<uint8_t> block, std::span<const Entry> entries, CBlockTable<Entry> table) {
    for (size_t i = 0; i < entries.size() && WriteBlock(block, entries[i], table, i); ++i)
        BuildEventHandler(HandlerOf(GetRecord(block, i, table.nSize)), {}, entries[i].stuHandler);
}

// Of as many entries as the device has. They are read first, to see that it has them.
template <class Entry>
uint32_t SetSchedules(const CConfigCall& call, ESheetKind eKind, std::span<const Entry> entries, size_t nPresent) {
    entries = entries.first(std::min(entries.size(), nPresent));
    std::vector<QVNET_SCHEDULE> schedules(entries.size());
    if (const uint32_t nError = QueryWorkSheets(call, eKind, schedules)) return nError;
    return SetupSchedules(call, eKind, entries);
}

// --- Events

struct CEventCounts {
    int32_t nPresent;
    int32_t nEvents;
    int32_t nListA;
    int32_t nListB;
};
TEXT_TABLE(Counts, CEventCounts, "::") = {AT(0, nPresent), AT(1, nEvents), AT(2, nListA), AT(3, nListB)};

// None when the device has no events.
std::optional<CEventCounts> QueryCounts(const CConfigCall& call) {
    constexpr int32_t kEventInfo = 27;
    std::string strText;
    CEventCounts counts{};
    if (QueryDevSystemInfo(call.nLoginID, kEventInfo, {strText, 128}, call.nWaitMs) == kSuccess) {
        ReadText(strText.c_str(), counts, kText<Counts>);
    }
    return counts.nPresent == 1 ? std::optional(counts) : std::nullopt;
}

uint8_t Shown(int32_t nCount) {
    return static_cast<uint8_t>(std::clamp<int32_t>(nCount, 0, kMostEntries));
}

BLOCK_TABLE(EventText, QVNET_EVENT_TEXT, 160) = {AT(0, szText1).Terminated(), AT(64, szText2).Terminated()};

BLOCK_TABLE(Event, QVNET_EVENT_ENTRY, 660) = {
    AT(0, szTextB).Terminated(), AT(64, dwValueB),  AT(196, dwValueC), AT(200, dwValueD), AT(204, szTextA).Terminated(),
    AT(268, dwValueA),           AT(272, dwValueE), AT(276, dwValueF), AT(280, dwValueG),
};

constexpr CBlockExchange EventBlock(CBlockPlace place, size_t nRecord) {
    return {.place = place,
            .length = CBlockLength::Records(nRecord, kMostEntries),
            .nNoBlock = QVNET_ERROR_GET_EVENTS,
            .nWrongLength = QVNET_ERROR_GET_EVENTS,
            .nNotWritten = QVNET_ERROR_SET_EVENTS};
}
constexpr CBlockExchange kListA = EventBlock({134, 1}, EventText::kSize);
constexpr CBlockExchange kListB = EventBlock({134, 2}, EventText::kSize);
constexpr CBlockExchange kEvents = EventBlock({254}, Event::kSize);

bool GetList(const CConfigCall& call, const CBlockExchange& exchange, int32_t nCount, std::span<QVNET_EVENT_TEXT> list,
             uint8_t& byCount) {
    if (nCount > 0 && exchange.Get(call, list, kBlock<EventText>) != kSuccess) return false;
    byCount = Shown(nCount);
    return true;
}

// What is empty behind the structure's own count says nothing.
uint32_t SetList(const CConfigCall& call, const CBlockExchange& exchange, int32_t nCount,
                 std::span<const QVNET_EVENT_TEXT> list, size_t nGiven) {
    while (list.size() > nGiven && list.back().szText1[0] == '\0' && list.back().szText2[0] == '\0')
        list = list.first(list.size() - 1);
    return nCount > 0 ? exchange.Set(call, list, kBlock<EventText>) : kSuccess;
}

uint32_t SetEvents(const CConfigCall& call, const QVNET_EVENT_CFG& config) {
    std::vector<uint8_t> block;
    if (const uint32_t nError = kEvents.Query(call, block)) return nError;
    WriteEntries(block, Given(config.stEvent, config.byEventCount), kBlock<Event>);
    return kEvents.Setup(call, block);
}

// --- Audio detection

BLOCK_TABLE(Source, QVNET_AUDIO_DETECT_ENTRY, 388) = {AT(0, dwParam1), AT(4, dwParam2), AT(8, dwParam3)};

constexpr CBlockPlace kSources{255};
constexpr auto kSourcesLength = CBlockLength::Records(Source::kSize, 256);  // those behind the structure's stay

}  // namespace

// Fills all that it can, also when it fails.
uint32_t GetEventCfg25(const CConfigCall& call, QVNET_EVENT_CFG& config) {
    const auto counts = QueryCounts(call);
    if (!counts) return NoSuchSetting(config);
    const bool bListA = GetList(call, kListA, counts->nListA, config.stListA, config.byListACount);
    const bool bListB = GetList(call, kListB, counts->nListB, config.stListB, config.byListBCount);
    std::vector<uint8_t> block;
    if (const uint32_t nError = kEvents.Query(call, block)) return nError;
    config.byEventCount = Shown(counts->nEvents);
    ReadEntries(block, config.stEvent, kBlock<Event>);
    const bool bSchedules =
        QuerySchedules(call, kEventSheets, std::span(config.stEvent, config.byEventCount)) == kSuccess;
    return bListA && bListB && bSchedules ? kSuccess : QVNET_ERROR_GET_EVENTS;
}

// A block that can't be read doesn't keep the others from being written; one that can't be written does.
uint32_t SetEventCfg25(const CConfigCall& call, const QVNET_EVENT_CFG& config) {
    const auto counts = QueryCounts(call);
    if (!counts) return QVNET_ERROR_FAILED;
    const uint32_t nListA = SetList(call, kListA, counts->nListA, config.stListA, config.byListACount);
    if (nListA == QVNET_ERROR_SET_EVENTS) return nListA;
    const uint32_t nListB = SetList(call, kListB, counts->nListB, config.stListB, config.byListBCount);
    if (nListB == QVNET_ERROR_SET_EVENTS) return nListB;
    if (const uint32_t nError = SetEvents(call, config)) return nError;
    if (nListA != kSuccess || nListB != kSuccess) return QVNET_ERROR_GET_EVENTS;
    return SetSchedules(call, kEventSheets, Given(config.stEvent, config.byEventCount), Shown(counts->nEvents));
}

uint32_t GetAudioDetectCfg(const CConfigCall& call, QVNET_AUDIO_DETECT_CFG& config) {
    if (QueryAbility(call, kAbilityAudioDetect) == 0) return NoSuchSetting(config);
    std::vector<uint8_t> block;
    if (call.QueryBlock(kSources, kSourcesLength, block) != kSuccess) return QVNET_ERROR_GET_AUDIO_DETECT;
    config.dwCount = static_cast<uint32_t>(std::min(block.size() / Source::kSize, kMostEntries));
    call.device->SetInfo(kInfoAudioDetections, config.dwCount);
    ReadEntries(block, config.stEntry, kBlock<Source>);
    return QuerySchedules(call, kAudioDetectSheets, std::span(config.stEntry, config.dwCount));
}

uint32_t SetAudioDetectCfg(const CConfigCall& call, const QVNET_AUDIO_DETECT_CFG& config) {
    if (QueryAbility(call, kAbilityAudioDetect) == 0) return QVNET_ERROR_FAILED;
    const size_t nLastSeen = call.device->GetInfo(kInfoAudioDetections);
    std::vector<uint8_t> block =
        call.QueryBlockOr(kSources, kSourcesLength, (nLastSeen > 0 ? nLastSeen : kMostEntries) * Source::kSize);
    const std::span given = Given(config.stEntry, config.dwCount);
    WriteEntries(block, given, kBlock<Source>);
    if (call.SetupBlock(kSources, block) != kSuccess) return QVNET_ERROR_SET_AUDIO_DETECT;
    return SetSchedules(call, kAudioDetectSheets, given, block.size() / Source::kSize);
}
