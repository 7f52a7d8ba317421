#include "qvnet/trans_channels.h"

#include <algorithm>
#include <mutex>

#include "api/f6/common_f6_api_server.h"
#include "api/handle_guard.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_message_calls.h"
#include "f6/serial_ports.h"
#include "media/sessions/trans_comm_mdl.h"
#include "protocol/control_messages.h"

static_assert(sizeof(TransComParamV30) == 12 && offsetof(TransComParamV30, byDataBits) == 8);

namespace {

using Bytes = std::span<const uint8_t>;
using ChannelGuard = CHandleGuard<CTransCommMdl>;

Bytes ToBytes(const void* pData, int32_t nSize) {
    return pData && nSize > 0 ? Bytes(static_cast<const uint8_t*>(pData), static_cast<size_t>(nSize)) : Bytes();
}

// Says goodbye to the device, whose answer doesn't matter, and frees the handle.
int32_t CloseChannel(int32_t lHandle, void (*pTellDevice)(CTransCommMdl& channel)) {
    const auto channel = FindModuleToStop<CTransCommMdl>(kSerialModule, lHandle);
    if (!channel) return 0;
    pTellDevice(*channel);
    CSDKDataCenter::GetInstance().FreeHandle(kSerialModule, lHandle);
    return 1;
}

// --- Serial ports over F6

bool CallPort(CTransCommMdl& channel, const CF6JsonParser& message, std::string_view strMethod, Bytes data = {}) {
    const auto call = MakeF6Call(message, strMethod, channel.GetTransParam().nF6Port);
    call->SetTailData(data);
    const auto answer = channel.DealApiRequest(call, true).Cast<CInterPdu>();
    return answer && answer->m_nResult >= 0;
}

// The table goes back as it came but for this port's line: COMM_ATTR_CFG can't hold all that other entries may have.
int32_t SetUpF6Port(int32_t lLoginID, const TransComParamV30& port) {
    constexpr uint32_t kWaitMs = 3000;
    constexpr size_t kMostPorts = std::extent_v<decltype(COMM_ATTR_CFG::stPort)>;
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    std::lock_guard lock(device->GetConfigMutex());

    COMM_PORT_ATTR line{};
    line.byDataBits = port.byDataBits;
    line.byStopBits = port.byStopBits;
    line.byParity = port.byParity;
    line.byBaudRate = port.byBaudRate;
    const auto change = [&](CJsonRef params) {
        const auto nIndex = static_cast<size_t>(port.nPortIndex);
        if (nIndex >= std::min(params.View()["table"].GetSize(), kMostPorts)) return QVNET_ERROR_PARAMETER;
        const CJsonRef entry = params["table"].At(nIndex);
        entry["Port"] = port.nPortIndex;
        entry["ProtocolName"] = "Transcom";
        WriteCommAttribute(entry["Attribute"], line);
        return kSuccess;
    };
    CF6JsonCommAttr table;
    return ToResult(ChangeF6Config(lLoginID, table, -1, kWaitMs, change), kClearLastError);
}

int32_t OpenF6Port(int32_t lLoginID, const TransComParamV30& port, TransDataCallBack pCallBack, void* pUser) {
    ChannelGuard channel(kSerialModule, lLoginID);
    if (!channel) return 0;
    channel->ChangeTransParam([&](TransParam& param) {
        param.pSerialCallback = pCallBack;
        param.pUser = pUser;
        param.eKind = TransParam::kF6Serial;
        param.nF6Port = port.nPortIndex;
    });
    return SetUpF6Port(lLoginID, port) && CallPort(*channel, CF6JsonCommon(), "devComm.open") ? channel.Keep() : 0;
}

// --- Serial ports

uint32_t SwitchPort(CTransCommMdl& channel, bool bOn) {
    CSerialSettings settings = channel.GetTransParam().serial;
    settings.nOperation = CDevSerial::kSwitch;
    settings.bOn = bOn;
    return DevSerialRequest(channel.GetGateway(), settings);
}

int32_t CreateTransComChannel(int32_t lLoginID, uint8_t nPort, const std::array<uint8_t, 4>& line,
                              TransDataCallBack pCallBack, void* pUser) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_PARAMETER);
    const CSerialSettings settings{CDevSerial::kSetUp, nPort, line, 1};
    ChannelGuard channel(kSerialModule, lLoginID);
    if (!channel) return ToResult(QVNET_ERROR_FAILED);
    channel->ChangeTransParam([&](TransParam& param) {
        param.pSerialCallback = pCallBack;
        param.pUser = pUser;
        param.serial = settings;
    });
    uint32_t nResult = DevSerialRequest(channel->GetGateway(), settings);
    if (nResult == kSuccess) nResult = SwitchPort(*channel, true);
    return ToResult(nResult) ? channel.Keep() : 0;
}

// From the codes of F6 to the numbers of the older devices, which know no mark or space parity.
std::array<uint8_t, 4> ToOlderLine(const TransComParamV30& port) {
    constexpr uint8_t kFourBits = 4, kOdd = 1, kEven = 2, kNoParity = 3;
    return {static_cast<uint8_t>(port.byBaudRate - 1),
            static_cast<uint8_t>(port.byDataBits == kFourBits ? 4 : port.byDataBits + 5),
            static_cast<uint8_t>(port.byStopBits + 1),
            port.byParity == kOdd || port.byParity == kEven ? port.byParity : kNoParity};
}

int32_t CreateTransComChannelV30(int32_t lLoginID, const TransComParamV30* pPort, TransDataCallBack pCallBack,
                                 void* pUser) {
    constexpr uint8_t kSlowestRate = 2;
    if (!pPort || pPort->nPortIndex < 0) return ToResult(QVNET_ERROR_PARAMETER);
    if (CCommonF6ApiServer::IsSupportF6(lLoginID, kF6Comm)) return OpenF6Port(lLoginID, *pPort, pCallBack, pUser);
    if (pPort->byBaudRate < kSlowestRate) return ToResult(QVNET_ERROR_NOT_SUPPORTED);
    return CreateTransComChannel(lLoginID, pPort->byPortNo, ToOlderLine(*pPort), pCallBack, pUser);
}

int32_t SendTransComData(int32_t lChannel, Bytes data) {
    const auto channel = FindHandleModule<CTransCommMdl>(kSerialModule, lChannel);
    if (!channel) return 0;
    const TransParam param = channel->GetTransParam();
    if (param.eKind == TransParam::kF6Serial) {
        return CallPort(*channel, CF6JsonCommWrite(static_cast<uint32_t>(data.size())), "devComm.write", data);
    }
    return ToResult(DevSerialRequest(channel->GetGateway(), {CDevSerial::kData, param.serial.nPort}, data));
}

void ClosePort(CTransCommMdl& channel) {
    if (channel.GetTransParam().eKind == TransParam::kF6Serial) {
        CallPort(channel, CF6JsonCommon(), "devComm.close");
    } else {
        SwitchPort(channel, false);
    }
}

uint32_t QueryTransComParams(int32_t lLoginID, int32_t nPort, void* pParams) {
    // The request adds one more: devices number the ports of this question from 2.
    const CSerialSettings query{CDevSerial::kQuery, static_cast<uint8_t>(static_cast<uint32_t>(nPort) + 1)};
    uint32_t nLength = 0;
    return DevSerialRequest(lLoginID, query, {pParams, QVNET_TRANS_COM_PARAMS_SIZE, &nLength});
}

// --- Tunnels

uint32_t AskTunnel(CTransCommMdl& tunnel, uint8_t nOperation, Bytes data = {}) {
    return TunnelProtoRequest(tunnel.GetGateway(), tunnel.GetTransParam().tunnel, nOperation, data);
}

int32_t OpenTunnel(int32_t lLoginID, uint8_t nType, TransDataCallBack pCallBack, void* pUser) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    ChannelGuard tunnel(kSerialModule, lLoginID);
    if (!tunnel) return 0;
    tunnel->ChangeTransParam([&](TransParam& param) {
        param.pTunnelCallback = pCallBack;
        param.pUser = pUser;
        param.tunnel.nType = nType;
    });
    return tunnel->BecomeTunnel() && AskTunnel(*tunnel, CTunnelFields::kOpen) == kSuccess ? tunnel.Keep() : 0;
}

int32_t TunnelSend(int32_t lHandle, Bytes data) {
    if (lHandle <= 0 || data.empty()) return ToResult(QVNET_ERROR_PARAMETER);
    auto tunnel = FindHandleModule<CTransCommMdl>(kSerialModule, lHandle);
    if (!tunnel) {
        const auto tunnels = CTransCommMdl::FindTunnels(lHandle);
        if (tunnels.empty()) return 0;
        tunnel = tunnels.front();
    }
    return ToResult(AskTunnel(*tunnel, CTunnelFields::kData, data));
}

void CloseTunnel(CTransCommMdl& tunnel) {
    AskTunnel(tunnel, CTunnelFields::kClose);
}

}  // namespace

int32_t QVNET_CreateTransComChannel(int32_t lLoginID, int32_t nPort, uint32_t nBaudRate, uint32_t nDataBits,
                                    uint32_t nStopBits, uint32_t nParity, TransDataCallBack pCallBack, void* pUser) {
    const std::array line{static_cast<uint8_t>(nBaudRate), static_cast<uint8_t>(nDataBits),
                          static_cast<uint8_t>(nStopBits), static_cast<uint8_t>(nParity)};
    return ApiCall(
        [&] { return CreateTransComChannel(lLoginID, static_cast<uint8_t>(nPort), line, pCallBack, pUser); });
}

int32_t QVNET_CreateTransComChannelV30(int32_t lLoginID, const TransComParamV30* pParam, TransDataCallBack pCallBack,
                                       void* pUser) {
    return ApiCall([&] { return CreateTransComChannelV30(lLoginID, pParam, pCallBack, pUser); });
}

int32_t QVNET_SendTransComData(int32_t lChannel, const void* pData, int32_t nSize) {
    return ApiCall([&] { return SendTransComData(lChannel, ToBytes(pData, nSize)); });
}

int32_t QVNET_DestroyTransComChannel(int32_t lChannel) {
    return ApiCall([&] { return CloseChannel(lChannel, ClosePort); });
}

int32_t QVNET_QueryTransComParams(int32_t lLoginID, int32_t nPort, void* pParams, uint32_t) {
    return Report([&] { return QueryTransComParams(lLoginID, nPort, pParams); });
}

int32_t QVNET_OpenTunnel(int32_t lLoginID, uint32_t dwType, TransDataCallBack pCallBack, void* pUser) {
    return ApiCall([&] { return OpenTunnel(lLoginID, static_cast<uint8_t>(dwType), pCallBack, pUser); });
}

int32_t QVNET_TunnelSend(int32_t lTunnel, const void* pData, int32_t nSize) {
    return ApiCall([&] { return TunnelSend(lTunnel, ToBytes(pData, nSize)); });
}

int32_t QVNET_CloseTunnel(int32_t lTunnel) {
    return ApiCall([&] { return CloseChannel(lTunnel, CloseTunnel); });
}
