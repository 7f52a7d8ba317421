#include "config/network/service_blocks.h"

#include "config/blocks/block_exchange.h"

static_assert(sizeof(QVNET_SNIFFER_ENTRY) == 1180);
static_assert(offsetof(QVNET_SNIFFER_ENTRY, stGroup) == 68);
static_assert(offsetof(QVNET_CFG_34, dwHasExtra) == 20);

namespace {

// --- Sniffer. Devices keep the heads of all groups of an entry before their items.

BLOCK_TABLE(Item, QVNET_SNIFFER_ITEM, 40) = {AT(0, byData), AT(16, szText)};
BLOCK_TABLE(GroupHead, QVNET_SNIFFER_GROUP, 24) = {AT(0, byHead)};
BLOCK_TABLE(GroupItems, QVNET_SNIFFER_GROUP, 160) = {AT(0, stItem).Of<Item>()};
BLOCK_TABLE(Entry, QVNET_SNIFFER_ENTRY, 1156) = {
    AT(0, szIP1).Address(),
    AT(4, dwParam1),
    AT(8, szIP2).Address(),
    AT(12, dwParam2),
    AT(44, stGroup).Of<GroupHead>(),
    AT(188, stGroup).Of<GroupItems>(),
    AT(1148, dwParam3),
    AT(1152, dwParam4),
};
BLOCK_TABLE(Sniffer, QVNET_SNIFFER_CFG, 4624) = {AT(0, stEntry).Of<Entry>()};

constexpr CBlockExchange kSniffer{.place = {15}, .length = {Sniffer::kSize}, .nNotWritten = QVNET_ERROR_SET_TEXT_BLOCK};

bool HasSniffer(const CConfigCall& call) {
    CAbilities abilities;
    return QueryAbilities(call.nLoginID, abilities, call.nWaitMs) == kSuccess &&
           (abilities[kAbilityCommSniffer] != 0 || abilities[kAbilityNetSniffer] != 0);
}

// --- Command 34: a host in the main block of the network, and a small block that not all devices have

constexpr CBlockExchange kNetwork{
    .place = {2}, .length = {88, 96, 164}, .nNoBlock = QVNET_ERROR_FAILED, .nWrongLength = QVNET_ERROR_FAILED};
BLOCK_TABLE(Host, QVNET_CFG_34, 88) = {AT(40, szIP).Address(), AT(44, wValue), AT(84, byValue)};

constexpr CBlockExchange kExtra{.place = {120}, .length = {8}};
BLOCK_TABLE(Extra, QVNET_CFG_34, 8) = {AT(0, dwExtra1), AT(4, dwExtra2)};

}  // namespace

uint32_t GetSnifferCfg(const CConfigCall& call, QVNET_SNIFFER_CFG& config) {
    if (!HasSniffer(call)) return NoSuchSetting(config);
    return FailureAs(kSniffer.Get(call, config, kBlock<Sniffer>), QVNET_ERROR_WRONG_ANSWER);
}

uint32_t SetSnifferCfg(const CConfigCall& call, const QVNET_SNIFFER_CFG& config) {
    return HasSniffer(call) ? kSniffer.Set(call, config, kBlock<Sniffer>) : QVNET_ERROR_FAILED;
}

uint32_t GetConfig34(const CConfigCall& call, QVNET_CFG_34& config) {
    if (const uint32_t nError = kNetwork.Get(call, config, kBlock<Host>)) return nError;
    config.dwHasExtra = kExtra.Get(call, config, kBlock<Extra>) == kSuccess;
    return kSuccess;
}

uint32_t SetConfig34(const CConfigCall& call, const QVNET_CFG_34& config) {
    if (const uint32_t nError = kNetwork.Set(call, config, kBlock<Host>)) return nError;
    std::vector<uint8_t> block;
    if (kExtra.Query(call, block) != kSuccess) return config.dwHasExtra == 0 ? kSuccess : QVNET_ERROR_FAILED;
    // Zeros that no get has brought aren't meant.
    QVNET_CFG_34 known{};
    if (config.dwHasExtra == 0) ReadBlock(block, known, kBlock<Extra>);
    if (config.dwExtra1 != 0) known.dwExtra1 = config.dwExtra1;
    if (config.dwExtra2 != 0) known.dwExtra2 = config.dwExtra2;
    return WriteBlock(std::span(block), known, kBlock<Extra>) ? kExtra.Setup(call, block) : QVNET_ERROR_PARAMETER;
}
