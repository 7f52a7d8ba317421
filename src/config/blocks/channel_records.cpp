#include "config/blocks/channel_records.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "config/blocks/block_exchange.h"
#include "config/blocks/channel_names.h"
#include "config/tables/text_table.h"
#include "device/requests/device_requests.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_CONFIG17_ENTRY) == 52);
static_assert(offsetof(QVNET_CONFIG17, byHeader) == 872);
static_assert(offsetof(QVNET_CONFIG20, szData) == 144);
static_assert(offsetof(QVNET_CONFIG24, dwValue16) == 16);
static_assert(sizeof(QVNET_CFG_35_ITEM) == 100);

namespace {

// --- Command 17: a block for each channel, of a head and as many entries as this says

constexpr int32_t kListType = 34;
constexpr size_t kListChannel = 0;  // counts from 1
constexpr size_t kListCount = 1;
constexpr uint8_t kMostEntries = 16;
constexpr size_t kListsRead = 16;

BLOCK_TABLE(ListHead, QVNET_CONFIG17, 32) = {AT(2, byHeader)};
BLOCK_TABLE(ListEntry, QVNET_CONFIG17_ENTRY, 52) = {
    AT(0, byData), AT(16, dwValue), AT(20, byValue20), AT(21, byValue21), AT(22, byValue22),
};

// Devices are asked for the channel's number plus 1, but told the number itself.
bool QueryList(const CConfigCall& call, uint32_t nChannel, std::vector<uint8_t>& block) {
    constexpr auto kLength = CBlockLength::Records(ListEntry::kSize, kMostEntries).Behind(ListHead::kSize);
    return call.QueryBlock({kListType, nChannel + 1}, kLength, block) == kSuccess;
}

uint8_t QueryMaxCount(const CConfigCall& call) {
    constexpr int32_t kListInfo = 15;
    std::vector<uint8_t> answer;
    const bool bTold = QueryDevSystemInfo(call.nLoginID, kListInfo, answer, call.nWaitMs) == kSuccess &&
                       answer.size() == 64 && answer[0] == 1;
    return bTold ? answer[1] : kMostEntries;
}

bool GetList(const CConfigCall& call, uint32_t nChannel, QVNET_CONFIG17& config) {
    std::vector<uint8_t> block;
    if (!QueryList(call, nChannel, block)) return false;
    const auto entries = std::span(block).subspan(ListHead::kSize);
    config.byCount = block[kListCount];
    if (call.nChannel >= 0) ReadBlock(block, config, kBlock<ListHead>);
    CBlockExchange::ReadEach<QVNET_CONFIG17_ENTRY>(entries, config.stEntry, kBlock<ListEntry>);
    return config.byCount == entries.size() / ListEntry::kSize;
}

uint32_t SetList(const CConfigCall& call, uint32_t nChannel, const QVNET_CONFIG17& config) {
    std::vector<uint8_t> block;
    if (!QueryList(call, nChannel, block)) return QVNET_ERROR_GET_CONFIG_17;
    block.resize(ListHead::kSize + config.byCount * ListEntry::kSize);
    block[kListChannel] = static_cast<uint8_t>(nChannel + 1);
    block[kListCount] = config.byCount;
    CBlockExchange::WriteEach<QVNET_CONFIG17_ENTRY>(std::span(block).subspan(ListHead::kSize), config.stEntry,
                                                    kBlock<ListEntry>);
    return FailureAs(call.SetupBlock({kListType, nChannel}, block), QVNET_ERROR_SET_CONFIG_17);
}

bool IsAllZeros(const QVNET_CONFIG17& config) {
    static constexpr QVNET_CONFIG17 kZeros{};
    return std::memcmp(&config, &kZeros, sizeof(config)) == 0;
}

// --- Command 20: one text for all channels, whose records begin with their channel's number plus 1

constexpr int32_t kAnnounces20 = 17;
constexpr CBlockPlace kBlock20{29};
constexpr size_t kRoom20 = 65856;
constexpr size_t kKindField = 3;
constexpr size_t kTextField = 4;
constexpr uint32_t kShortKind = 1;
constexpr uint32_t kLongKind = 2;

TEXT_TABLE(Numbers20, QVNET_CONFIG20, "::", "&&") = {AT(1, dwValue8), AT(2, dwValue4), AT(kKindField, dwKind)};
TEXT_TABLE(Short20, QVNET_CONFIG20, "::", "&&") = {AT(kTextField, szText).IfFits()};
TEXT_TABLE(Long20, QVNET_CONFIG20, "::", "&&") = {AT(kTextField, szData)};

bool HasText(const QVNET_CONFIG20& config) {
    return config.dwKind == kShortKind || config.dwKind == kLongKind;
}
CTextTable<QVNET_CONFIG20> TextOf(const QVNET_CONFIG20& config) {
    return config.dwKind == kShortKind ? kText<Short20> : kText<Long20>;
}

// By channel. An empty record ends the list, and of two for one channel the later counts.
std::map<int64_t, std::string> SplitRecords20(const std::string& strText) {
    std::map<int64_t, std::string> records;
    for (std::string& strRecord : SplitText(strText, "&&")) {
        if (TrimBlanks(strRecord).empty()) break;
        const int64_t nChannel = int64_t{TextToInt(TrimBlanks(strRecord))} - 1;
        records[nChannel] = std::move(strRecord);
    }
    return records;
}

// Changes the device's record, or makes one in place of an empty text.
bool BuildRecord20(const QVNET_CONFIG20& config, size_t nChannel, std::string& strRecord) {
    std::vector<std::string> fields = SplitText(strRecord, "::");
    if (fields.empty()) fields.push_back(std::to_string(nChannel + 1));
    const bool bSameKind =
        fields.size() > kKindField && TextToInt(TrimBlanks(fields[kKindField])) == int64_t{config.dwKind};
    if (!bSameKind && fields.size() > kTextField) fields[kTextField].clear();  // it was the other kind's
    strRecord = JoinText(fields, "::");
    const auto write = bSameKind ? ChangeText<QVNET_CONFIG20> : WriteText<QVNET_CONFIG20>;
    return write(strRecord, config, kText<Numbers20>) && write(strRecord, config, TextOf(config));
}

// --- Command 24

constexpr size_t kRead24 = 16;
constexpr size_t kWritten24 = 32;

BLOCK_TABLE(Record24, QVNET_CONFIG24, 128) = {
    AT(0, byValue),         AT(5, byFlag9).Bit(4).ReadOnly(),
    AT(5, byFlag10).Bit(0), AT(6, byValue11),
    AT(7, byValue12),       AT(8, dwValue16),
    AT(12, dwValue20),      AT(16, byValue13),
};

constexpr CBlockExchange Block24(size_t nMost) {
    return {.place = {38},
            .length = CBlockLength::Records(Record24::kSize, nMost),
            .nWrongLength = QVNET_ERROR_GET_CONFIG_24,
            .nNotWritten = QVNET_ERROR_SET_CONFIG_24};
}

// --- Command 35

constexpr CBlockPlace kBlock35{44};
constexpr size_t kRead35 = 32;

BLOCK_TABLE(Item35, QVNET_CFG_35_ITEM, 96) = {
    AT(0, dwParam1),  AT(4, dwParam2),       AT(8, byData),  AT(24, dwParam3).U8(),
    AT(25, byParam5), AT(28, dwParam4).U8(), AT(32, szName),
};
BLOCK_TABLE(Record35, QVNET_CFG_35, 960) = {AT(192, stItem).Of<Item35>()};

}  // namespace

uint32_t GetConfig17(const CConfigCall& call, std::span<QVNET_CONFIG17> configs) {
    CChannelNames names(call);
    if (names.Query() != kSuccess) return QVNET_ERROR_GET_CHANNEL_NAMES;
    const uint8_t nMaxCount = QueryMaxCount(call);
    for (uint32_t i = 0; i < configs.size(); ++i) {
        names.Show(call.nFirst + i, configs[i].szChannelName);
        configs[i].byMaxCount = nMaxCount;
        if (!GetList(call, call.nFirst + i, configs[i])) return QVNET_ERROR_GET_CONFIG_17;
    }
    return kSuccess;
}

uint32_t SetConfig17(const CConfigCall& call, std::span<const QVNET_CONFIG17> configs) {
    if (std::ranges::any_of(configs, [](const auto& config) { return config.byCount > kMostEntries; })) {
        return QVNET_ERROR_PARAMETER;
    }
    for (uint32_t i = 0; i < configs.size(); ++i) {
        if (i >= kListsRead && IsAllZeros(configs[i])) continue;  // as a get has left it
        if (const uint32_t nError = SetList(call, call.nFirst + i, configs[i])) return nError;
    }
    return kSuccess;
}

uint32_t GetConfig20(const CConfigCall& call, std::span<QVNET_CONFIG20> configs) {
    if (!IsAnnounced(call, kAnnounces20)) {
        std::ranges::for_each(configs, NoSuchSetting<QVNET_CONFIG20>);
        return QVNET_ERROR_FAILED;
    }
    const CTextBlock block = call.QueryText(kBlock20, kRoom20);
    if (!block.bAnswered) return QVNET_ERROR_GET_CONFIG_20;
    if (block.strText.empty()) return QVNET_ERROR_FAILED;
    std::map<int64_t, std::string> records = SplitRecords20(block.strText);
    for (uint32_t i = 0; i < configs.size(); ++i) {
        const std::string& strRecord = records[call.nFirst + i];
        ReadText(strRecord, configs[i], kText<Numbers20>);
        if (HasText(configs[i])) ReadText(strRecord, configs[i], TextOf(configs[i]));
    }
    return kSuccess;
}

// Only the records of these channels are sent; the device keeps the others.
uint32_t SetConfig20(const CConfigCall& call, std::span<const QVNET_CONFIG20> configs) {
    if (!std::ranges::all_of(configs, HasText)) return QVNET_ERROR_FAILED;
    std::map<int64_t, std::string> present = SplitRecords20(call.QueryText(kBlock20, kRoom20).strText);
    std::vector<std::string> records;
    for (uint32_t i = 0; i < configs.size(); ++i)
        if (!BuildRecord20(configs[i], call.nFirst + i, records.emplace_back(present[call.nFirst + i]))) {
            return QVNET_ERROR_PARAMETER;
        }
    const std::string strText = JoinText(records, "&&");
    if (strText.size() >= kRoom20) return QVNET_ERROR_PARAMETER;
    return FailureAs(call.SetupBlock(kBlock20, strText), QVNET_ERROR_SET_TEXT_BLOCK);
}

uint32_t GetConfig24(const CConfigCall& call, std::span<QVNET_CONFIG24> configs) {
    if (configs.size() > kRead24) return QVNET_ERROR_FAILED;
    return FailureAs(Block24(kRead24).Get(call, configs, kBlock<Record24>), QVNET_ERROR_GET_CONFIG_24);
}

uint32_t SetConfig24(const CConfigCall& call, std::span<const QVNET_CONFIG24> configs) {
    return Block24(kWritten24).Set(call, configs, kBlock<Record24>);
}

uint32_t GetConfig35(const CConfigCall& call, std::span<QVNET_CFG_35> configs) {
    const size_t nChannels = call.device->GetInfo(kInfoChannelCount);
    if (nChannels > kRead35) return QVNET_ERROR_PARAMETER;
    std::vector<uint8_t> block;
    const uint32_t nResult = call.QueryBlock(kBlock35, {0, nChannels * Record35::kSize}, block);
    CBlockExchange::ReadEach(block, configs, kBlock<Record35>, call.nFirst);
    return nResult;
}

uint32_t SetConfig35(const CConfigCall& call, std::span<const QVNET_CFG_35> configs) {
    const CBlockExchange exchange{
        .place = kBlock35,
        .length = CBlockLength::Records(Record35::kSize, call.device->GetInfo(kInfoChannelCount)),
        .nNoBlock = QVNET_ERROR_SET_CONFIG_35,
        .nNotWritten = QVNET_ERROR_SET_CONFIG_35};
    return exchange.Set(call, configs, kBlock<Record35>);
}

std::vector<uint8_t> BuildConfig35Record(const QVNET_CFG_35& config) {
    QVNET_CFG_35 terminated = config;
    for (size_t i = 0; i < std::size(config.stItem); ++i)
        SafeStrCopy(terminated.stItem[i].szName, config.stItem[i].szName);
    std::vector<uint8_t> record(Record35::kSize);
    WriteRows(record, &terminated, kBlock<Record35>);
    return record;
}
