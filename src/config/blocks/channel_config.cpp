#include "config/blocks/channel_config.h"

#include <algorithm>

#include "config/blocks/block_exchange.h"
#include "config/blocks/channel_names.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_STREAM_FMT) == 24);
static_assert(offsetof(QVNET_STREAM_FMT, byEnableC) == 14);
static_assert(sizeof(QVNET_CHANNEL_EXTRA) == 36);
static_assert(offsetof(QVNET_CHANNEL_CFG, byValue316) == 316);
static_assert(offsetof(QVNET_CHANNEL_CFG, wFixed344) == 344);

namespace {

constexpr size_t kMostChannels = 32;
constexpr size_t kLeastRecords = 16;  // that devices take of some blocks

// --- The channels' records

constexpr CBlockPlace kChannelBlock{127};

BLOCK_TABLE(Stream, QVNET_STREAM_FMT, 8) = {
    AT(0, byValue4),         AT(1, byValue1),         AT(2, byValue5).Bits(0x7F), AT(3, byValue2),
    AT(4, byEnableA).Bit(0), AT(4, byEnableB).Bit(1), AT(4, byEnableC).Bit(2),
};
BLOCK_TABLE(StreamEnd, QVNET_STREAM_FMT, 8) = {AT(5, byValue20), AT(6, wValue6)};

BLOCK_TABLE(Channel, QVNET_CHANNEL_CFG, 180) = {
    AT(8, stStream).Of<Stream>(), AT(8, stStream).Of<StreamEnd>(),
    AT(56, stStream[0].byShared), AT(57, byValue336),
    AT(60, byValue316),           AT(76, dwValue252),
    AT(80, dwValue256),           AT(84, dwValue260).U16(),
    AT(86, dwValue264).U16(),     AT(88, dwValue268).U16(),
    AT(90, dwValue272).U16(),     AT(92, byValue276),
    AT(96, byValue280),           AT(104, dwValue288).U16(),
    AT(106, dwValue292).U16(),    AT(108, dwValue296).U16(),
    AT(110, dwValue300).U16(),    AT(112, byValue304),
    AT(134, byValue338),          AT(136, byValue2),
    AT(138, byValue340),
};

// byValue342 is read from two bytes, and written to the first.
constexpr size_t kCodeFirst = 140;
constexpr size_t kCodeSecond = 142;

uint8_t ReadCode(std::span<const uint8_t> record) {
    const uint8_t nSecond = record[kCodeSecond];
    if (nSecond >= 1 && nSecond <= 4) return nSecond;
    return record[kCodeFirst] == 1 && nSecond == 5 ? 6 : record[kCodeFirst];
}

void ReadChannel(std::span<const uint8_t> record, QVNET_CHANNEL_CFG& config) {
    if (!ReadBlock(record, config, kBlock<Channel>)) return;
    for (QVNET_STREAM_FMT& stream : config.stStream)
        stream.byShared = config.stStream[0].byShared;
    config.byValue342 = ReadCode(record);
    config.byFixed343 = 1;
    config.wFixed344 = 8000;
    config.byFixed346 = 16;
}

bool WriteChannel(std::span<uint8_t> record, const QVNET_CHANNEL_CFG& config) {
    if (config.byValue342 != ReadCode(record)) record[kCodeFirst] = config.byValue342;
    return WriteBlock(record, config, kBlock<Channel>);
}

// --- What newer devices have beside them

uint32_t Not(uint32_t nValue) {
    return nValue == 0;
}

BLOCK_TABLE(Extra, QVNET_CHANNEL_EXTRA, 16) = {
    AT(0, dwValue4).U8(),
    AT(1, dwValue8).U8(),
    AT(2, dwValue12).U8(),
    AT(3, dwValue16).U8(),
    AT(4, dwValue20).U8(),
    AT(5, dwValue24).U8(),
    AT(6, dwValue0).U8(),
    AT(8, byValue28),
    AT(9, byValue29),
    AT(10, byValue30),
    AT(11, byValue31),
    AT(12, byMagnitude).Bits(0x7F),
    AT(12, bySign).Bit(7).By<Not, Not>(),
    AT(13, byValue34),
};
BLOCK_TABLE(Extras, QVNET_CHANNEL_CFG, 40) = {AT(8, stExtra).Of<Extra>()};

// A block of another length is no failure: the device has none of these values then.
constexpr CBlockExchange kExtras{
    .place = {126}, .length = CBlockLength::Records(Extras::kSize, 144).OrEmpty(), .nWrongLength = kSuccess};

bool HasExtras(const CConfigCall& call) {
    return call.device->GetInfo(kInfoProtocolVersion) >= 3;
}

// --- Command 13

constexpr CBlockPlace kRecordBlock{123};
BLOCK_TABLE(Record13, QVNET_CONFIG13, 16) = {AT(8, byValue4)};
BLOCK_TABLE(Channel13, QVNET_CONFIG13, 180) = {AT(116, stStream).Of<Stream>(), AT(132, wValue6)};

CBlockLength LengthFor13(size_t nRecord, size_t nChannels) {
    return CBlockLength::Records(nRecord, std::max(nChannels, kMostChannels)).OrEmpty();
}

// --- Writing

template <class Table>
bool WriteByTable(std::span<uint8_t> record, const typename Table::S& config) {
    return WriteBlock(record, config, kBlock<Table>);
}

// Fills the block up to its least length and changes the records of the structures. Of a record that the device hasn't
// sent a get shows zeros, and these aren't written. False when any other value has no record to go into.
template <class T>
bool ChangeRecords(std::vector<uint8_t>& block, size_t nLeast, size_t nRecord, size_t nFirst,
                   std::span<const T> configs, bool (*pWrite)(std::span<uint8_t>, const T&)) {
    const auto bytesOf = [=](const T& config) {
        std::vector<uint8_t> record(nRecord);
        pWrite(record, config);
        return record;
    };
    const size_t nSent = block.size() / nRecord;
    block.resize(std::max(block.size(), nLeast));
    bool bAll = true;
    for (size_t i = 0; i < configs.size(); ++i) {
        if (nFirst + i >= nSent && bytesOf(configs[i]) == bytesOf(T{})) continue;
        const std::span<uint8_t> record = GetRecord(std::span(block), nFirst + i, nRecord);
        if (record.empty() || !pWrite(record, configs[i])) bAll = false;
    }
    return bAll;
}

// QVNET_ERROR_PARAMETER, with nothing sent, for names that can't be written.
uint32_t SetNames(const CConfigCall& call, std::span<const QVNET_CHANNEL_CFG> configs) {
    CChannelNames names(call);
    if (names.Query() != kSuccess) return QVNET_ERROR_SET_CHANNEL;
    bool bAll = true;
    for (size_t i = 0; i < configs.size(); ++i) {
        const std::string_view strName = FieldText(configs[i].szChannelName);
        if (strName.empty()) continue;
        if (call.nFirst + i >= names.GetRoom()) {
            bAll = false;
        } else if (!names.Change(call.nFirst + i, strName)) {
            return QVNET_ERROR_PARAMETER;
        }
    }
    if (!names.Fits()) return QVNET_ERROR_PARAMETER;
    return names.Setup() == kSuccess && bAll ? kSuccess : QVNET_ERROR_SET_CHANNEL;
}

bool SetChannels(const CConfigCall& call, std::span<const QVNET_CHANNEL_CFG> configs) {
    std::vector<uint8_t> block;
    if (call.QueryBlock(kChannelBlock, CBlockLength::Records(Channel::kSize, kMostChannels), block) != kSuccess)
        return false;
    const bool bAll = ChangeRecords(block, 0, Channel::kSize, call.nFirst, configs, WriteChannel);
    return call.SetupBlock(kChannelBlock, block) == kSuccess && bAll;
}

bool SetExtras(const CConfigCall& call, std::span<const QVNET_CHANNEL_CFG> configs) {
    std::vector<uint8_t> block;
    if (kExtras.Query(call, block) != kSuccess) return false;
    const bool bUsable = kExtras.length.Allows(block.size());
    if (!bUsable) block.clear();
    const size_t nLeast = bUsable ? std::max(configs.size(), kLeastRecords) * Extras::kSize : 0;
    const bool bAll = ChangeRecords(block, nLeast, Extras::kSize, call.nFirst, configs, WriteByTable<Extras>);
    return (!bUsable || kExtras.Setup(call, block) == kSuccess) && bAll;
}

template <class Table>
bool SetBlock13(const CConfigCall& call, CBlockPlace place, std::span<const QVNET_CONFIG13> configs) {
    std::vector<uint8_t> block;
    if (call.QueryBlock(place, LengthFor13(Table::kSize, configs.size()), block) != kSuccess) return false;
    const bool bAll = ChangeRecords(block, kLeastRecords * Table::kSize, Table::kSize, 0, configs, WriteByTable<Table>);
    return call.SetupBlock(place, block) == kSuccess && bAll;
}

uint32_t GetBlock13(const CConfigCall& call, CBlockPlace place, std::span<QVNET_CONFIG13> configs,
                    CBlockTable<QVNET_CONFIG13> table) {
    std::vector<uint8_t> block;
    const uint32_t nResult = call.QueryBlock(place, LengthFor13(table.nSize, configs.size()), block);
    CBlockExchange::ReadEach(block, configs, table);
    return nResult;
}

uint32_t GetChannels(const CConfigCall& call, std::span<QVNET_CHANNEL_CFG> configs) {
    std::vector<uint8_t> block;
    if (call.QueryBlock(kChannelBlock, CBlockLength::Records(Channel::kSize, kMostChannels), block) != kSuccess) {
        return QVNET_ERROR_NOT_SUPPORTED;
    }
    for (size_t i = 0; i < configs.size(); ++i)
        ReadChannel(GetRecord(std::span(block), call.nFirst + i, Channel::kSize), configs[i]);
    if (!HasExtras(call)) return kSuccess;
    if (const uint32_t nError = kExtras.Query(call, block)) return nError;
    if (kExtras.length.Allows(block.size())) CBlockExchange::ReadEach(block, configs, kBlock<Extras>, call.nFirst);
    return kSuccess;
}

}  // namespace

uint32_t GetChannelCfg(const CConfigCall& call, std::span<QVNET_CHANNEL_CFG> configs) {
    if (call.device->GetInfo(kInfoChannelCount) > kMostChannels) return QVNET_ERROR_FAILED;
    const uint32_t nResult = GetChannels(call, configs);
    CChannelNames names(call);
    if (names.Query() != kSuccess) return QVNET_ERROR_GET_CHANNEL_NAMES;
    for (size_t i = 0; i < configs.size(); ++i) {
        names.Show(call.nFirst + i, configs[i].szChannelName);
        configs[i].byChannelFlags = call.device->GetInfo(kInfoAnswerByte1) == 1 ? 0b11 : 0b10;
    }
    return nResult;
}

// A failure of one part doesn't keep the others from being written.
uint32_t SetChannelCfg(const CConfigCall& call, std::span<const QVNET_CHANNEL_CFG> configs) {
    if (call.nFirst >= kMostChannels) return QVNET_ERROR_PARAMETER;
    configs = configs.first(std::min(configs.size(), kMostChannels));
    const uint32_t nNames = SetNames(call, configs);
    if (nNames == QVNET_ERROR_PARAMETER) return nNames;
    const bool bChannels = SetChannels(call, configs);
    const bool bExtras = !HasExtras(call) || SetExtras(call, configs);
    return bChannels && bExtras ? nNames : QVNET_ERROR_SET_CHANNEL;
}

uint32_t GetConfig13(const CConfigCall& call, std::span<QVNET_CONFIG13> configs) {
    if (const uint32_t nError = GetBlock13(call, kRecordBlock, configs, kBlock<Record13>)) return nError;
    return GetBlock13(call, kChannelBlock, configs, kBlock<Channel13>);
}

uint32_t SetConfig13(const CConfigCall& call, std::span<const QVNET_CONFIG13> configs) {
    const bool bRecords = SetBlock13<Record13>(call, kRecordBlock, configs);
    const bool bChannels = SetBlock13<Channel13>(call, kChannelBlock, configs);
    return bRecords && bChannels ? kSuccess : QVNET_ERROR_SET_CHANNEL;
}
