#include "config/f6_config_converter.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <span>
#include <type_traits>

#include "config/tables/row_builder.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_message_calls.h"
#include "f6/analysis_rules.h"
#include "f6/encode.h"
#include "f6/event_groups.h"
#include "f6/gateway_config.h"
#include "f6/general_config.h"
#include "f6/sensor_config.h"
#include "f6/serial_ports.h"
#include "f6/video_input.h"
#include "qvnet/device_config.h"
#include "runtime/error_codes.h"

namespace {

struct CF6ConfigCall {
    int32_t nLoginID;
    uint32_t nExtra;   // means something to single commands only
    int32_t nChannel;  // -1 for all
    uint32_t nWaitMs;
};

struct CF6Command : CRowBuilder<CF6Command> {
    using GetFunction = uint32_t (*)(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned);
    using SetFunction = uint32_t (*)(const CF6ConfigCall& call, std::span<const uint8_t> buffer);

    // Read and changed by a message for this structure. Of records as many travel as the buffer holds. A message that
    // is made from a number gets the extra argument.
    template <class Message>
    consteval CF6Command By() const;
    // Read by a function of its own, which gets the whole buffer.
    consteval CF6Command GetBy(GetFunction pFunction) const { return With(&CF6Command::pGet, pFunction); }
    consteval CF6Command SetBy(SetFunction pFunction) const { return With(&CF6Command::pSet, pFunction); }

    consteval CF6Command ReadOnly() const { return With(&CF6Command::bReadOnly, true); }
    // The channel can't be -1.
    consteval CF6Command OfOneChannel() const { return With(&CF6Command::bOneChannel, true); }
    // What a get answers to a buffer that is too short.
    consteval CF6Command ErrorShort(uint32_t nError) const { return With(&CF6Command::nErrorShort, nError); }

    uint32_t nCommand = 0;
    size_t nSize = 0;  // of the structure, or of the first of several
    bool bReadOnly = false;
    bool bOneChannel = false;
    uint32_t nErrorShort = QVNET_ERROR_PARAMETER;
    GetFunction pGet = nullptr;
    SetFunction pSet = nullptr;
};

template <class Message>
Message MakeMessage(const CF6ConfigCall& call) {
    if constexpr (std::is_constructible_v<Message, int32_t>) {
        return Message(static_cast<int32_t>(call.nExtra));
    } else {
        return Message();
    }
}

template <class Message>
uint32_t GetSetting(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned) {
    Message message = MakeMessage<Message>(call);
    bool bRecords = false;
    if constexpr (requires { message.HasRecords(); }) bRecords = message.HasRecords();
    return CallF6(call.nLoginID, message, "configManager.getConfig",
                  bRecords ? buffer : buffer.first(sizeof(typename Message::Output)), nReturned, call.nChannel,
                  call.nWaitMs);
}

template <class Message>
uint32_t ChangeSetting(const CF6ConfigCall& call, std::span<const uint8_t> buffer) {
    const auto device = CSDKDeviceInfo::Find(call.nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    std::lock_guard lock(device->GetConfigMutex());
    Message message = MakeMessage<Message>(call);
    message.m_pInput = reinterpret_cast<const typename Message::Input*>(buffer.data());
    if constexpr (requires { message.m_nInputs; }) message.m_nInputs = buffer.size() / sizeof(typename Message::Input);
    return ChangeF6Config(call.nLoginID, message, call.nChannel, call.nWaitMs);
}

// Those of all channels are read at once, but each has a table of its own to be written. An only channel is all.
uint32_t SetEncoding(const CF6ConfigCall& call, std::span<const uint8_t> buffer) {
    const auto device = CSDKDeviceInfo::Find(call.nLoginID);
    CF6ConfigCall one = call;
    if (call.nChannel < 0 && device && device->GetInfo(kInfoChannelCount) == 1) one.nChannel = 0;
    return ChangeSetting<CF6JsonEncode>(one, buffer);
}

// What a channel can do depends on how it encodes now. The two calls share the wait.
uint32_t GetEncodeCaps(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned) {
    const uint32_t nWaitMs = call.nWaitMs == 1 ? 1 : call.nWaitMs / 2;  // 0 would be the usual wait
    CF6JsonEncode encode;
    ENCODE_CFG current;
    const uint32_t nError = CallF6(call.nLoginID, encode, "configManager.getConfig", current, call.nChannel, nWaitMs);
    if (nError != kSuccess) return nError;
    CF6JsonEncodeCaps caps(call.nChannel);
    caps.m_pInput = &current;
    return CallF6(call.nLoginID, caps, "encode.getConfigCaps", buffer.first(sizeof(ENCODE_CAPS)), nReturned, -1,
                  nWaitMs);
}

template <class Message>
consteval CF6Command CF6Command::By() const {
    if (sizeof(typename Message::Output) != nSize) throw "the message is for another structure";
    return With(&CF6Command::pGet, GetSetting<Message>).With(&CF6Command::pSet, ChangeSetting<Message>);
}

constexpr CF6Command Command(uint32_t nCommand, size_t nSize) {
    CF6Command row;
    row.nCommand = nCommand;
    row.nSize = nSize;
    return row;
}

uint32_t GetSerialPorts(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned) {
    COMM_ATTR_CFG config;
    const uint32_t nResult = CF6ConfigConverter::GetCommAttrCfg(call.nLoginID, config, call.nChannel, call.nWaitMs);
    if (nResult != kSuccess) return nResult;
    nReturned = sizeof(config);
    std::memcpy(buffer.data(), &config, nReturned);
    return kSuccess;
}

// A record that is written back must find its way to the output that it came from.
uint32_t GetAlarmOutputs(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned) {
    const uint32_t nResult = GetSetting<CF6JsonAlarmOutCfg>(call, buffer, nReturned);
    auto* const pOutputs = reinterpret_cast<ALARM_OUT_CFG*>(buffer.data());
    for (size_t i = 0; i < nReturned / sizeof(ALARM_OUT_CFG); ++i)
        pOutputs[i].nChannel = call.nChannel >= 0 ? call.nChannel : static_cast<int32_t>(i);
    return nResult;
}

constexpr CF6Command kCommands[] = {
    Command(QVNET_CONFIG_GATEWAY_MODE, 2592).ErrorShort(QVNET_ERROR_BUFFER_TOO_SMALL).By<CF6JsonGatewayWorkMode>(),
    Command(QVNET_CONFIG_VERIFICATION, 4100).ReadOnly().GetBy(GetSetting<CF6GetVerificationCap>),
    Command(QVNET_CONFIG_ANALYSIS_RULES, 486408)
        .OfOneChannel()
        .ErrorShort(QVNET_ERROR_BUFFER_TOO_SMALL)
        .By<CF6JsonRuleCfg>(),
    Command(QVNET_CONFIG_VIDEO_INPUT, 4020)
        .OfOneChannel()
        .ErrorShort(QVNET_ERROR_BUFFER_TOO_SMALL)
        .By<CF6JsonVideoin>(),
    Command(QVNET_CONFIG_SMART_SENSORS, 2488).By<CF6JsonSmartSensorCfg>(),
    Command(QVNET_CONFIG_EVENT_GROUPS, 7180).By<CF6JsonEventGroupCfg>(),
    Command(QVNET_CONFIG_SENSOR_ALARMS, 8280).By<CF6JsonSensorAlarmCfg>(),
    Command(QVNET_CONFIG_SHORT_MESSAGES, 4364).By<CF6JsonShortMsgCfg>(),
    Command(QVNET_CONFIG_ANALOG_INPUTS, 464).By<CF6JsonAISensorCfg>(),
    Command(QVNET_CONFIG_ALARM_INPUTS, 412).By<CF6JsonAlarmInCfg>(),
    Command(QVNET_CONFIG_ALARM_OUTPUTS, 476).By<CF6JsonAlarmOutCfg>().GetBy(GetAlarmOutputs),
    Command(QVNET_CONFIG_SERIAL_PORTS, 11332).By<CF6JsonCommAttr>().GetBy(GetSerialPorts),
    Command(QVNET_CONFIG_GENERAL, 4132).By<CF6JsonGeneral>(),
    Command(QVNET_CONFIG_CHANNEL_TITLES, 11136).By<CF6JsonChannelTitle>(),
    Command(QVNET_CONFIG_F6_ENCODE, 3040).By<CF6JsonEncode>().SetBy(SetEncoding),
    Command(QVNET_CONFIG_F6_ENCODE_CAPS, 8460).ReadOnly().GetBy(GetEncodeCaps),
};

const CF6Command* FindCommand(uint32_t nCommand) {
    const auto it = std::ranges::find(kCommands, nCommand, &CF6Command::nCommand);
    return it == std::end(kCommands) ? nullptr : it;
}

// 0 when the login has such a channel.
uint32_t CheckChannel(int32_t nLoginID, int32_t nChannel) {
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    const bool bChannel = nChannel >= -1 && nChannel < static_cast<int32_t>(device->GetInfo(kInfoChannelCount));
    return bChannel ? kSuccess : QVNET_ERROR_PARAMETER;
}

}  // namespace

bool CF6ConfigConverter::HasCommand(uint32_t nCommand) {
    return FindCommand(nCommand) != nullptr;
}

uint32_t CF6ConfigConverter::GetF6DevConfig(int32_t nLoginID, uint32_t nCommand, uint32_t nExtra, int32_t nChannel,
                                            void* pBuffer, uint32_t nSize, uint32_t* pnReturned, uint32_t nWaitMs) {
    if (!pBuffer || !pnReturned) return QVNET_ERROR_PARAMETER;
    if (const uint32_t nError = CheckChannel(nLoginID, nChannel)) return nError;
    *pnReturned = 0;
    const std::span buffer(static_cast<uint8_t*>(pBuffer), nSize);
    std::ranges::fill(buffer, uint8_t{0});
    const CF6Command* const pCommand = FindCommand(nCommand);
    if (!pCommand) return QVNET_ERROR_FAILED;
    if (nSize < pCommand->nSize) return pCommand->nErrorShort;
    if (pCommand->bOneChannel && nChannel < 0) return QVNET_ERROR_PARAMETER;

    size_t nReturned = 0;
    const uint32_t nResult = pCommand->pGet({nLoginID, nExtra, nChannel, nWaitMs}, buffer, nReturned);
    *pnReturned = static_cast<uint32_t>(nReturned);
    return nResult;
}

uint32_t CF6ConfigConverter::SetF6DevConfig(int32_t nLoginID, uint32_t nCommand, uint32_t nExtra, int32_t nChannel,
                                            const void* pBuffer, uint32_t nSize, uint32_t nWaitMs) {
    if (nLoginID < 1 || !pBuffer) return QVNET_ERROR_PARAMETER;
    if (const uint32_t nError = CheckChannel(nLoginID, nChannel)) return nError;
    const CF6Command* const pCommand = FindCommand(nCommand);
    if (!pCommand || pCommand->bReadOnly) return QVNET_ERROR_FAILED;
    if (nSize < pCommand->nSize || (pCommand->bOneChannel && nChannel < 0)) return QVNET_ERROR_PARAMETER;
    return pCommand->pSet({nLoginID, nExtra, nChannel, nWaitMs}, {static_cast<const uint8_t*>(pBuffer), nSize});
}

uint32_t CF6ConfigConverter::GetCommAttrCfg(int32_t nLoginID, COMM_ATTR_CFG& config, int32_t nPort, uint32_t nWaitMs) {
    constexpr uint32_t kListWaitMs = 3000;
    CF6JsonCommAttr table;
    if (const uint32_t nError = CallF6(nLoginID, table, "configManager.getConfig", config, nPort, nWaitMs)) {
        return nError;
    }
    for (COMM_PORT_ATTR& port : std::span(config.stPort, static_cast<size_t>(config.nPortNum))) {
        CF6JsonCommCaps message;
        COMM_PORT_CAPS caps;  // zeros when the device doesn't tell
        CallF6(nLoginID, message, "devComm.getCaps", caps, port.nPort, nWaitMs);
        port.nBus = caps.nBus;
        port.nMode = caps.nMode;
        port.bIsInternal = caps.bIsInternal;
    }
    CF6JsonCommProtocolList list;
    return CallF6(nLoginID, list, "commPort.getProtocolList", config.stProtocols, -1, kListWaitMs);
}

uint32_t CF6ConfigConverter::SetCommAttrCfg(int32_t nLoginID, const COMM_ATTR_CFG& config, int32_t nPort,
                                            uint32_t nWaitMs) {
    CF6JsonCommAttr table;
    table.m_pInput = &config;
    return ChangeF6Config(nLoginID, table, nPort, nWaitMs);
}
