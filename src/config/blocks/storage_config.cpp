#include "config/blocks/storage_config.h"

#include <algorithm>

#include "config/blocks/block_exchange.h"

static_assert(sizeof(QVNET_STORE_TIME) == 56);
static_assert(sizeof(QVNET_STORE_POSITION) == 25624);
static_assert(offsetof(QVNET_STORE_POSITION, stTime) == 408);
static_assert(offsetof(QVNET_STORE_POSITION, stTime[31][6][1].byValue4) == 25492);
static_assert(offsetof(QVNET_STORE_POSITION, nTailValue) == 25568);
static_assert(offsetof(QVNET_CHANNEL_STORE_POSITION, dwParam7) == 268);

namespace {

// --- Servers. The record of each is a head, the week of each of its channels, and a tail.

BLOCK_TABLE(Head, QVNET_STORE_POSITION, 388) = {
    AT(0, dwValue1),
    AT(4, szServerIP).Address(),
    AT(8, wPort),
    AT(10, stTime[31][6][1].byValue4),
    AT(11, stTime[31][6][1].byValue5).ReadOnly(),
    AT(12, szText1).Terminated(),
    AT(252, szText2).Terminated(),
    AT(316, byText3).First(63),
    AT(380, dwValue2),
    AT(384, dwValue3),
};
BLOCK_TABLE(Time, QVNET_STORE_TIME, 36) = {AT(0, dwBytes).U8(), AT(8, dwWord1), AT(12, dwWord2), AT(16, dwWord3)};
BLOCK_TABLE(Tail, QVNET_STORE_POSITION, 128) = {AT(0, dwTailValue), AT(4, byTailText).First(63),
                                                AT(68, nTailValue).I8()};

constexpr size_t kDays = 7;
constexpr size_t kDay = 2 * Time::kSize;

// Which servers a block has is told by its length.
struct CStoreLayout {
    size_t nChannels;  // of the main servers; secondary ones have none
    bool bSecondary;
    bool bDual;

    constexpr bool Has(size_t nEntry) const { return (nEntry < 2 || bDual) && (nEntry % 2 == 0 || bSecondary); }
    constexpr size_t GetDays(size_t nEntry) const { return nEntry % 2 == 0 ? nChannels * kDays : 0; }
    constexpr size_t GetSize(size_t nEntry) const {
        return Has(nEntry) ? Head::kSize + GetDays(nEntry) * kDay + Tail::kSize : 0;
    }
    constexpr size_t GetLength() const { return GetSize(0) + GetSize(1) + GetSize(2) + GetSize(3); }
};
constexpr CStoreLayout kLayouts[] = {
    {16, false, false}, {16, true, false}, {32, false, false}, {32, true, false}, {32, false, true}, {32, true, true},
};
static_assert(kLayouts[0].GetLength() == 8580 && kLayouts[3].GetLength() == 17160 && kLayouts[5].GetLength() == 34320);

constexpr CBlockPlace kServers{37};

// Null without a usable block.
const CStoreLayout* QueryServers(const CConfigCall& call, std::vector<uint8_t>& block) {
    if (call.QueryBlock(kServers, CBlockLength::Records(1, kLayouts[5].GetLength()), block) != kSuccess) return nullptr;
    const auto it = std::ranges::find(kLayouts, block.size(), &CStoreLayout::GetLength);
    return it == std::end(kLayouts) ? nullptr : it;
}

// Takes a function such as ReadBlock or WriteBlock through the servers, until it fails.
template <class Entry, class Carry>
bool CarryServers(std::span<uint8_t> block, const CStoreLayout& layout, std::span<Entry> entries, Carry carry) {
    for (size_t i = 0; i < entries.size(); block = block.subspan(layout.GetSize(i)), ++i) {
        if (!layout.Has(i)) continue;
        const std::span<uint8_t> record = block.first(layout.GetSize(i));
        if (!carry(record, entries[i], kBlock<Head>) || !carry(record.last(Tail::kSize), entries[i], kBlock<Tail>)) {
            return false;
        }
        for (size_t nTime = 0; nTime < 2 * layout.GetDays(i); ++nTime)
            carry(record.subspan(Head::kSize), entries[i].stTime[nTime / 2 / kDays][nTime / 2 % kDays][nTime % 2],
                  kBlock<Time>, nTime);
    }
    return true;
}

// --- Channels

BLOCK_TABLE(Channel, QVNET_CHANNEL_STORE_POSITION, 344) = {
    AT(0, dwParam1),  AT(4, dwParam2),  AT(8, dwParam3), AT(12, dwParam4),
    AT(16, dwParam5), AT(20, dwParam6), AT(24, byData),  AT(264, dwParam7).ReadOnly(),
};

CBlockExchange ChannelsBlock(const CConfigCall& call) {
    return {.place = {41},
            .length = {call.device->GetInfo(kInfoChannelCount) * Channel::kSize},
            .nWrongLength = QVNET_ERROR_GET_STORE_POSITION};
}

}  // namespace

uint32_t GetStorePositionCfg(const CConfigCall& call, QVNET_STORE_POSITION_CFG& config) {
    config.stEntry[0].dwAbility = std::max(QueryAbility(call, kAbilityStorePosition), 1U);
    std::vector<uint8_t> block;
    const CStoreLayout* const pLayout = QueryServers(call, block);
    if (!pLayout) return QVNET_ERROR_FAILED;
    for (size_t i = 0; i < std::size(config.stEntry); ++i) {
        const bool bAbsent = !pLayout->Has(i) && pLayout->Has(i / 2 * 2);  // beside a main server that is there
        config.stEntry[i].dwSize = bAbsent ? QVNET_STORE_ABSENT : sizeof(config.stEntry[i]);
    }
    config.dwDualServer = pLayout->bDual;
    CarryServers<QVNET_STORE_POSITION>(block, *pLayout, config.stEntry,
                                       [](auto&&... args) { return ReadBlock(args...); });
    return kSuccess;
}

uint32_t SetStorePositionCfg(const CConfigCall& call, const QVNET_STORE_POSITION_CFG& config) {
    std::vector<uint8_t> block;
    const CStoreLayout* const pLayout = QueryServers(call, block);
    if (!pLayout) return QVNET_ERROR_FAILED;
    const std::span given(config.stEntry, call.nSize / sizeof(QVNET_STORE_POSITION));
    if (!CarryServers(block, *pLayout, given, [](auto&&... args) { return WriteBlock(args...); }))
        return QVNET_ERROR_PARAMETER;
    return call.SetupBlock(kServers, block);
}

uint32_t GetChannelStorePositionCfg(const CConfigCall& call, std::span<QVNET_CHANNEL_STORE_POSITION> configs) {
    constexpr size_t kMostAtOnce = 16;
    if (configs.size() > kMostAtOnce || QueryAbility(call, kAbilityStorePosition) == 0) return QVNET_ERROR_FAILED;
    return FailureAs(ChannelsBlock(call).Get(call, configs, kBlock<Channel>), QVNET_ERROR_GET_STORE_POSITION);
}

uint32_t SetChannelStorePositionCfg(const CConfigCall& call, std::span<const QVNET_CHANNEL_STORE_POSITION> configs) {
    if (QueryAbility(call, kAbilityStorePosition) == 0) return QVNET_ERROR_FAILED;
    return ChannelsBlock(call).Set(call, configs, kBlock<Channel>);
}
