#include "config/blocks/numbered_blocks.h"

#include <algorithm>
#include <cstring>

#include "config/blocks/block_exchange.h"
#include "config/tables/text_table.h"
#include "runtime/text.h"

static_assert(offsetof(QVNET_CONFIG04, byValue9) == 9);
static_assert(offsetof(QVNET_CONFIG16_L11, stEntry) == 148);
static_assert(offsetof(QVNET_CONFIG21, szItem) == 56);
static_assert(offsetof(QVNET_CONFIG22, byReserved2) == 928);

namespace {

// --- Commands 4 and 10, whose writes fail with the code of the clock

constexpr CBlockExchange kBlock04{.place = {12}, .length = {32}, .nNotWritten = QVNET_ERROR_SET_CONFIG_4_10};
BLOCK_TABLE(Config04, QVNET_CONFIG04, 32) = {AT(0, byValue9)};

constexpr CBlockExchange kBlock10{.place = {18}, .length = {24}, .nNotWritten = QVNET_ERROR_SET_CONFIG_4_10};
BLOCK_TABLE(Config10, QVNET_CONFIG10, 24) = {AT(8, byValue4), AT(9, byValue5), AT(10, byValue6)};

// --- Command 16

BLOCK_TABLE(Layout4, QVNET_CONFIG16_L4, 500) = {AT(0, byData)};
BLOCK_TABLE(Layout10, QVNET_CONFIG16_L10, 148) = {AT(0, byData)};

BLOCK_TABLE(Layout11Entry, QVNET_CONFIG16_ENTRY, 36) = {
    AT(0, dwValue).U8(),
    AT(4, szText).Width(31).Raw(),
};
BLOCK_TABLE(Layout11, QVNET_CONFIG16_L11, 1788) = {
    AT(0, dwValue4).U8(),
    AT(1, dwValue8).U8(),
    AT(2, dwValue12).U16(),
    AT(4, szAddress).Address(),
    AT(8, wValue32),
    AT(12, szText34).Width(15).Raw(),
    AT(28, szText50).Width(31).Raw(),
    AT(60, stEntry).Of<Layout11Entry>(),
    AT(1212, szText82).Width(31).Raw(),
    AT(1244, szText114).Width(31).Raw(),
};

CBlockExchange LayoutBlock(const CConfigCall& call, size_t nLength) {
    return {.place = {190, static_cast<uint32_t>(call.nChannel)},
            .length = {nLength},
            .nRoom = Layout11::kSize,
            .nWrongLength = QVNET_ERROR_FAILED};
}

template <class T>
uint32_t GetConfig16(const CConfigCall& call, T& config, CBlockTable<T> table) {
    return FailureAs(LayoutBlock(call, table.nSize).Get(call, config, table), QVNET_ERROR_FAILED);
}
template <class T>
uint32_t SetConfig16(const CConfigCall& call, const T& config, CBlockTable<T> table) {
    return LayoutBlock(call, table.nSize).Set(call, config, table);
}

// --- Commands 21 and 22

constexpr int32_t kAnnounces21And22 = 18;

constexpr CBlockExchange kBlock21{.place = {131}, .length = {200}, .nNotWritten = QVNET_ERROR_SET_CONFIG_21};
BLOCK_TABLE(Config21, QVNET_CONFIG21, 200) = {
    AT(0, dwValue0),   AT(4, szText4).Terminated(), AT(40, dwValue40),    AT(44, dwMode),
    AT(48, dwValue48), AT(52, dwValue52),           AT(56, szItem).Raw(), AT(184, dwValue184),
};
TEXT_TABLE(Items21, QVNET_CONFIG21, "&&") = {AT(0, szItem[0]), AT(1, szItem[1]), AT(2, szItem[2]), AT(3, szItem[3])};

// In these modes the device keeps the items as one text, in the place of all four.
bool HasJoinedItems(const QVNET_CONFIG21& config) {
    return config.dwMode != 4 && config.dwMode != 5;
}

constexpr CBlockExchange kBlock22{
    .place = {135}, .length = CBlockLength::Records(44, 32), .nNotWritten = QVNET_ERROR_SET_CONFIG_22};
BLOCK_TABLE(Entry22, QVNET_CONFIG22_ENTRY, 44) = {AT(0, szText).Terminated(), AT(36, dwValueA), AT(40, dwValueB)};

}  // namespace

uint32_t GetConfig04(const CConfigCall& call, QVNET_CONFIG04& config) {
    return FailureAs(kBlock04.Get(call, config, kBlock<Config04>), QVNET_ERROR_GET_CONFIG_4);
}
uint32_t SetConfig04(const CConfigCall& call, const QVNET_CONFIG04& config) {
    return kBlock04.SetAnyway(call, config, kBlock<Config04>);
}

uint32_t GetConfig10(const CConfigCall& call, QVNET_CONFIG10& config) {
    return FailureAs(kBlock10.Get(call, config, kBlock<Config10>), QVNET_ERROR_GET_CONFIG_10);
}
uint32_t SetConfig10(const CConfigCall& call, const QVNET_CONFIG10& config) {
    return kBlock10.SetAnyway(call, config, kBlock<Config10>);
}

uint32_t GetConfig16L4(const CConfigCall& call, QVNET_CONFIG16_L4& config) {
    return GetConfig16(call, config, kBlock<Layout4>);
}
uint32_t SetConfig16L4(const CConfigCall& call, const QVNET_CONFIG16_L4& config) {
    return SetConfig16(call, config, kBlock<Layout4>);
}
uint32_t GetConfig16L10(const CConfigCall& call, QVNET_CONFIG16_L10& config) {
    return GetConfig16(call, config, kBlock<Layout10>);
}
uint32_t SetConfig16L10(const CConfigCall& call, const QVNET_CONFIG16_L10& config) {
    return SetConfig16(call, config, kBlock<Layout10>);
}
uint32_t GetConfig16L11(const CConfigCall& call, QVNET_CONFIG16_L11& config) {
    return GetConfig16(call, config, kBlock<Layout11>);
}
uint32_t SetConfig16L11(const CConfigCall& call, const QVNET_CONFIG16_L11& config) {
    return SetConfig16(call, config, kBlock<Layout11>);
}

uint32_t GetConfig21(const CConfigCall& call, QVNET_CONFIG21& config) {
    if (!IsAnnounced(call, kAnnounces21And22)) return QVNET_ERROR_FAILED;
    if (kBlock21.Get(call, config, kBlock<Config21>) != kSuccess) return QVNET_ERROR_GET_CONFIG_21;
    if (!HasJoinedItems(config)) return kSuccess;
    char szJoined[sizeof(config.szItem)];
    std::memcpy(szJoined, config.szItem, sizeof(szJoined));
    std::memset(config.szItem, 0, sizeof(config.szItem));
    ReadText(FieldText(szJoined), config, kText<Items21>);
    return szJoined[0] == '\0' ? QVNET_ERROR_FAILED : kSuccess;
}

uint32_t SetConfig21(const CConfigCall& call, const QVNET_CONFIG21& config) {
    if (!IsAnnounced(call, kAnnounces21And22)) return QVNET_ERROR_FAILED;
    QVNET_CONFIG21 sent = config;
    if (HasJoinedItems(config)) {
        std::string strJoined;
        if (!WriteText(strJoined, config, kText<Items21>) || strJoined.size() >= sizeof(sent.szItem)) {
            return QVNET_ERROR_PARAMETER;
        }
        strJoined.resize(sizeof(sent.szItem));
        std::memcpy(sent.szItem, strJoined.data(), sizeof(sent.szItem));
    }
    return kBlock21.SetFromZeros(call, sent, kBlock<Config21>);
}

uint32_t GetConfig22(const CConfigCall& call, QVNET_CONFIG22& config) {
    if (!IsAnnounced(call, kAnnounces21And22)) return NoSuchSetting(config);
    std::vector<uint8_t> block;
    if (kBlock22.Query(call, block) != kSuccess) return QVNET_ERROR_GET_CONFIG_22;
    config.byCount = static_cast<uint8_t>(std::min(block.size() / Entry22::kSize, std::size(config.stEntry)));
    CBlockExchange::ReadEach<QVNET_CONFIG22_ENTRY>(block, config.stEntry, kBlock<Entry22>);
    return kSuccess;
}

uint32_t SetConfig22(const CConfigCall& call, const QVNET_CONFIG22_ENTRY& entry) {
    constexpr uint32_t kListSize = sizeof(QVNET_CONFIG22);  // the list that was read begins so, but no text
    if (std::memcmp(entry.szText, &kListSize, sizeof(kListSize)) == 0) return QVNET_ERROR_PARAMETER;
    if (!IsAnnounced(call, kAnnounces21And22)) return QVNET_ERROR_FAILED;
    return kBlock22.SetFromZeros(call, entry, kBlock<Entry22>);
}

uint32_t SetConfig71(const CConfigCall& call, const QVNET_CONFIG71& config) {
    if (static_cast<int32_t>(call.nWaitMs) < 0) return QVNET_ERROR_PARAMETER;
    return FailureAs(call.SetupBlock({9, config.dwSubType}, config.byData), QVNET_ERROR_SET_GENERAL);
}
