#include "config/blocks/port_config.h"

#include <algorithm>
#include <bit>
#include <optional>

#include "config/blocks/block_exchange.h"
#include "config/f6_config_converter.h"
#include "device/requests/device_requests.h"
#include "f6/capabilities.h"
#include "f6/serial_ports.h"
#include "runtime/byte_reader.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_PORT_ATTR) == 8);
static_assert(offsetof(QVNET_COMM_CFG, stCom) == 2028);

namespace {

constexpr size_t kComConfigRight = 69;
constexpr size_t kPtzConfigRight = 73;

// --- Protocols

enum EProtocolList : uint8_t { kPtzProtocols = 0, kComProtocols = 1, kPtzOptions = 2 };
constexpr size_t kProtocolName = 20;
constexpr size_t kPtzNameShown = 12;
constexpr uint32_t kMaskBits = 32;

struct CProtocolList {
    std::vector<uint8_t> names;
    uint32_t nOffered = 0;  // a bit for each serial protocol

    bool Query(const CConfigCall& call, EProtocolList eList, size_t nMost) {
        CProtocolValues values;
        const uint32_t nResult =
            DevProtocalRequest(call.nLoginID, eList, 0, {names, nMost * kProtocolName}, values, call.nWaitMs);
        nOffered = values.nWord;
        return nResult == kSuccess && names.size() % kProtocolName == 0;
    }
    uint32_t GetCount() const { return static_cast<uint32_t>(names.size() / kProtocolName); }
    std::string_view GetName(size_t nIndex, size_t nWidth = kProtocolName) const {
        return CByteReader(names).TextAt(nIndex * kProtocolName, nWidth);
    }
};

void CopyProtocolNames(const CProtocolList& list, QVNET_COMM_CFG& config) {
    for (uint32_t i = 0; i < list.GetCount() && config.dwComProtocolNum < std::size(config.szComProtocol); ++i)
        if (list.nOffered >> i & 1) SafeStrCopy(config.szComProtocol[config.dwComProtocolNum++], list.GetName(i));
}

// Devices name a serial protocol by its bit in the mask, applications by its place among those that are offered.
uint32_t CountMaskBits(uint32_t nNumber, uint32_t nOffered) {
    return static_cast<uint32_t>(std::popcount(nNumber < kMaskBits ? nOffered & ((1U << nNumber) - 1) : nOffered));
}
std::optional<uint32_t> FindMaskBit(uint32_t nPosition, uint32_t nOffered) {
    for (uint32_t i = 0; i < kMaskBits; ++i)
        if ((nOffered >> i & 1) && nPosition-- == 0) return i;
    return nPosition == 0 ? std::optional(kMaskBits) : std::nullopt;  // none, as it is read
}

// --- Ports

std::optional<uint32_t> BaudRateOf(uint32_t nIndex) {
    return nIndex < kBaudRates.size() ? std::optional(kBaudRates[nIndex]) : std::nullopt;
}
uint32_t LessFive(uint32_t nBits) {
    return nBits - 5;
}
uint32_t PlusFive(uint32_t nCode) {
    return nCode + 5;
}

BLOCK_TABLE(PtzPort, QVNET_PORT_ATTR, 32) = {
    AT(8, byBaudIndex).U32().By<BaudRateIndex, BaudRateOf>(),
    AT(12, byDataBits).By<LessFive, PlusFive>(),
    AT(13, byFrameC),
    AT(14, byFrameB),
    AT(16, byValue6).U16(),
    AT(18, byProtocol).U16(),
    AT(23, byValue7),
    AT(24, byValue5),
};
constexpr CBlockExchange kPtzPorts{.place = {5}, .length = CBlockLength::Records(PtzPort::kSize, 32).OrEmpty()};

// For the mask of the offered protocols.
BLOCK_TABLE(ComPort, QVNET_PORT_ATTR, 16) = {
    AT(8, byProtocol).By<CountMaskBits, FindMaskBit>(),
    AT(9, byDataBits).By<LessFive, PlusFive>(),
    AT(10, byFrameB),
    AT(11, byFrameC),
    AT(12, byBaudIndex).U32().By<BaudRateIndex, BaudRateOf>(),
};
constexpr CBlockExchange kComPort{.place = {1}, .length = {ComPort::kSize}};

uint32_t GetPortBlocks(const CConfigCall& call, QVNET_COMM_CFG& config) {
    const bool bPtz = call.HasRight(kPtzConfigRight);
    const bool bCom = call.HasRight(kComConfigRight);
    CProtocolList ptzList;
    CProtocolList comList;
    if (bPtz && !ptzList.Query(call, kPtzProtocols, std::size(config.szPtzProtocol)))
        return QVNET_ERROR_GET_PTZ_PROTOCOLS;
    if (bCom && !comList.Query(call, kComProtocols, kMaskBits)) return QVNET_ERROR_GET_COM_PROTOCOLS;
    config.dwPtzProtocolNum = ptzList.GetCount();
    for (uint32_t i = 0; i < ptzList.GetCount(); ++i)
        SafeStrCopy(config.szPtzProtocol[i], ptzList.GetName(i, kPtzNameShown));
    CopyProtocolNames(comList, config);

    std::vector<uint8_t> block;
    if (bPtz && kPtzPorts.Query(call, block) != kSuccess) return QVNET_ERROR_GET_PTZ_PORTS;
    CBlockExchange::ReadEach<QVNET_PORT_ATTR>(block, config.stPtz, kBlock<PtzPort>);
    if (!bCom) return kSuccess;
    return FailureAs(kComPort.Get(call, config.stCom[0], kBlock<ComPort>.For(comList.nOffered)),
                     QVNET_ERROR_GET_COM_PORT);
}

// --- The layout of F6 devices

bool HasF6Ports(const CConfigCall& call) {
    return call.device->GetF6Caps()[kF6Comm] == 1;
}

using CProtocolNames = std::span<const char[16]>;

void AddPort(COMM_ATTR_CFG& layout, int32_t nBus, const QVNET_PORT_ATTR& attr, CProtocolNames names) {
    COMM_PORT_ATTR& port = layout.stPort[layout.nPortNum];
    port.nPort = layout.nPortNum++;
    port.nBus = nBus;
    port.nAddress = attr.byValue6;
    port.byDataBits = attr.byDataBits;
    port.byStopBits = attr.byFrameB;
    port.byParity = attr.byFrameC;
    port.byBaudRate = attr.byBaudIndex;
    if (attr.byProtocol < names.size()) SafeStrCopy(port.szProtocolName, names[attr.byProtocol]);
}

// Two ports of each kind, and the serial protocols before the others.
void ConvertToLayout(const QVNET_COMM_CFG& config, COMM_ATTR_CFG& layout) {
    for (const QVNET_PORT_ATTR& attr : config.stCom)
        AddPort(layout, QVNET_BUS_RS232, attr, config.szComProtocol);
    for (const QVNET_PORT_ATTR& attr : std::span(config.stPtz, 2))
        AddPort(layout, QVNET_BUS_RS485, attr, config.szPtzProtocol);
    size_t nNames = 0;
    for (const CProtocolNames names : {CProtocolNames(config.szComProtocol, config.dwComProtocolNum),
                                       CProtocolNames(config.szPtzProtocol, config.dwPtzProtocolNum)})
        for (const auto& szName : names)
            if (nNames < std::size(layout.stProtocols.szName)) SafeStrCopy(layout.stProtocols.szName[nNames++], szName);
}

}  // namespace

uint32_t GetCommCfg(const CConfigCall& call, QVNET_COMM_CFG& config) {
    if (!HasF6Ports(call)) return GetPortBlocks(call, config);
    // What such a device tells doesn't fit into this structure.
    COMM_ATTR_CFG layout{};
    const uint32_t nResult = GetCommAttrLayout(call, layout);
    return nResult == kSuccess ? QVNET_ERROR_PARAMETER : nResult;
}

// Both blocks are made before the first is written, since a value of either may be refused. Otherwise a failure of one
// doesn't keep the other from being written.
uint32_t SetCommCfg(const CConfigCall& call, const QVNET_COMM_CFG& config) {
    const bool bPtz = call.HasRight(kPtzConfigRight);
    const bool bCom = call.HasRight(kComConfigRight);
    std::vector<uint8_t> ptzBlock;
    std::vector<uint8_t> comBlock;
    CProtocolList list;
    const bool bPtzRead = bPtz && kPtzPorts.Query(call, ptzBlock) == kSuccess;
    const bool bComRead =
        bCom && list.Query(call, kComProtocols, kMaskBits) && kComPort.Query(call, comBlock) == kSuccess;
    if ((bPtzRead && !CBlockExchange::WriteEach<QVNET_PORT_ATTR>(ptzBlock, config.stPtz, kBlock<PtzPort>)) ||
        (bComRead && !WriteBlock(std::span(comBlock), config.stCom[0], kBlock<ComPort>.For(list.nOffered)))) {
        return QVNET_ERROR_PARAMETER;
    }
    const bool bPtzWritten = bPtzRead && kPtzPorts.Setup(call, ptzBlock) == kSuccess;
    const bool bComWritten = bComRead && kComPort.Setup(call, comBlock) == kSuccess;
    return bPtzWritten == bPtz && bComWritten == bCom ? kSuccess : QVNET_ERROR_SET_PORTS;
}

uint32_t GetCommAttrLayout(const CConfigCall& call, COMM_ATTR_CFG& config) {
    if (HasF6Ports(call)) return CF6ConfigConverter::GetCommAttrCfg(call.nLoginID, config, call.nChannel, call.nWaitMs);
    QVNET_COMM_CFG blocks{};
    if (const uint32_t nError = GetPortBlocks(call, blocks)) return nError;
    ConvertToLayout(blocks, config);
    return kSuccess;
}

uint32_t SetCommAttrLayout(const CConfigCall& call, const COMM_ATTR_CFG& config) {
    if (!HasF6Ports(call)) return QVNET_ERROR_NO_F6;  // its blocks are written from a QVNET_COMM_CFG
    return CF6ConfigConverter::SetCommAttrCfg(call.nLoginID, config, call.nChannel, call.nWaitMs);
}

uint32_t GetPtzOptAttr(int32_t nLoginID, std::span<uint8_t> attributes, uint32_t nProtocol, uint32_t nWaitMs) {
    uint32_t nLength = 0;
    CProtocolValues values;
    const uint32_t nResult =
        DevProtocalRequest(nLoginID, kPtzOptions, static_cast<uint8_t>(nProtocol),
                           {attributes.data(), static_cast<int32_t>(attributes.size()), &nLength}, values, nWaitMs);
    return nResult == kSuccess && nLength > 0 ? kSuccess : QVNET_ERROR_FAILED;
}
