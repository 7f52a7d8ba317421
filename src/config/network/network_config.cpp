#include "config/network/network_config.h"

#include "config/network/network_hosts.h"
#include "config/network/network_interfaces.h"

static_assert(sizeof(QVNET_NET_IF) == 92);
static_assert(sizeof(QVNET_REMOTE_HOST) == 116);
static_assert(sizeof(QVNET_NET_SERVICE) == 628);
static_assert(offsetof(QVNET_NET_CFG, szHostFValue) == 912);
static_assert(offsetof(QVNET_NET_CFG, stService) == 1224);
static_assert(sizeof(QVNET_NET_CFG) == 1928);

namespace {

// --- The main block. Newer devices have a longer one.

constexpr CBlockPlace kMainBlock{2};
constexpr size_t kLongestMain = 164;
constexpr CBlockLength kMainLength{88, 96, kLongestMain};

BLOCK_TABLE(Main, QVNET_NET_CFG, 88) = {
    AT(8, szName).Raw(),
    AT(36, szAddress36).Address().IfSet(),
    AT(62, wValue62),
    AT(64, wValue64),
    AT(66, wValue66),
    AT(68, wValue68),
    AT(70, wValue70),
    AT(72, wValue72),
    AT(76, stHostD.szAddress).Address(),
    AT(80, stHostD.wPort),
};
BLOCK_TABLE(HostA, QVNET_NET_CFG, 88) = {
    AT(40, stHostA.szAddress).Address(),
    AT(44, stHostA.wPort),
    AT(84, stHostA.byEnable),
};
BLOCK_TABLE(HostB, QVNET_NET_CFG, 88) = {
    AT(56, stHostB.szAddress).Address(),
    AT(60, stHostB.wPort),
};
BLOCK_TABLE(HostC, QVNET_NET_CFG, 88) = {
    AT(48, stHostC.szAddress).Address(),
    AT(52, stHostC.wPort),
};
BLOCK_TABLE(HostDSwitch, QVNET_NET_CFG, kLongestMain) = {
    AT(104, stHostD.byEnable),
};

// These two need a longer structure, too.
BLOCK_TABLE(Values96, QVNET_NET_CFG, 96) = {
    AT(88, dwValue88),
    AT(92, dwValue92),
};
BLOCK_TABLE(Values164, QVNET_NET_CFG, kLongestMain) = {
    AT(96, dwValue96),
    AT(100, dwValue100),
};

void ReadMain(std::span<const uint8_t> block, QVNET_NET_CFG& config) {
    for (const auto& table : {kBlock<Main>, kBlock<HostA>, kBlock<HostB>, kBlock<HostC>, kBlock<HostDSwitch>,
                              kBlock<Values96>, kBlock<Values164>})
        ReadBlock(block, config, table);
}

// False when an address isn't one.
bool WriteMain(std::span<uint8_t> block, const QVNET_NET_CFG& config, size_t nSize) {
    const auto write = [&](bool bNeeded, CBlockTable<QVNET_NET_CFG> table) {
        return !bNeeded || block.size() < table.nSize || WriteBlock(block, config, table);
    };
    return CNetInterfaces::WriteMain(block, config.stInterface) && write(true, kBlock<Main>) &&
           write(config.stHostA.szAddress[0] != '\0', kBlock<HostA>) &&
           write(config.stHostB.szAddress[0] != '\0', kBlock<HostB>) &&
           write(config.stHostC.szAddress[0] != '\0', kBlock<HostC>) && write(true, kBlock<HostDSwitch>) &&
           write(nSize > offsetof(QVNET_NET_CFG, dwValue92), kBlock<Values96>) &&
           write(nSize > offsetof(QVNET_NET_CFG, dwValue100), kBlock<Values164>);
}

}  // namespace

uint32_t GetNetCfg(const CConfigCall& call, QVNET_NET_CFG& config) {
    std::vector<uint8_t> block;
    if (call.QueryBlock(kMainBlock, kMainLength, block) != kSuccess) return QVNET_ERROR_GET_NETWORK;
    config.dwSize = static_cast<uint32_t>(call.nSize);
    ReadMain(block, config);
    const CNetInterfaces interfaces(call, block);
    interfaces.Show(config.stInterface);
    CNetworkGaps gaps;
    gaps.bInterfaces = !interfaces.IsWhole();
    gaps.bNames = !interfaces.KnowsNames();
    ReadHosts(call, interfaces, config, gaps);
    gaps.known = config;
    call.device->SetNetworkGaps(gaps);
    return ReadService(call, config.stService);
}

uint32_t SetNetCfg(const CConfigCall& call, const QVNET_NET_CFG& config) {
    // What can't be written is refused before the device is asked for anything.
    std::vector<uint8_t> block(kLongestMain);
    if (!WriteMain(block, config, call.nSize) || !CNetInterfaces::CanWrite(config.stInterface) ||
        !CanWriteHosts(config)) {
        return QVNET_ERROR_PARAMETER;
    }
    if (call.QueryBlock(kMainBlock, kMainLength, block) != kSuccess) return QVNET_ERROR_SET_NETWORK;
    CNetInterfaces interfaces(call, block);
    CNetworkGaps gaps = call.device->GetNetworkGaps();
    if (!gaps.bNames) interfaces.ForgetGuess();  // the application knows which is the first
    const bool bHosts = WriteHosts(call, interfaces, gaps, config);
    // What can't be compared with the device's own is compared with what the application has seen.
    QVNET_NET_CFG known{};
    interfaces.Show(known.stInterface);
    if (!gaps.known && !interfaces.KnowsDefault()) known.stInterface[0].byDefault = 0;  // that was a guess
    if (gaps.known && (gaps.bInterfaces || !interfaces.IsWhole())) known = *gaps.known;
    QVNET_NET_CFG filled = config;
    if (gaps.bInterfaces) interfaces.KeepUnchanged(known.stInterface, filled.stInterface);
    interfaces.Write(call, known.stInterface, filled.stInterface);
    const bool bInterfaces = interfaces.HasWritten(known.stInterface, config.stInterface);
    // The last, since the device may be somewhere else afterwards.
    const bool bMain = WriteMain(block, filled, call.nSize) && call.SetupBlock(kMainBlock, block) == kSuccess;
    if (!bHosts || !bInterfaces || !bMain) return QVNET_ERROR_SET_NETWORK;
    gaps.known = config;
    call.device->SetNetworkGaps(gaps);
    return kSuccess;
}
