#include "config/f6_config_converter.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_message_calls.h"
#include "f6/general_config.h"
#include "runtime/data_center_ex.h"
#include "runtime/error_codes.h"

namespace {

struct CF6ConfigCall {
    int32_t nLoginID;
    uint32_t nExtra;   // means something to single commands only
    int32_t nChannel;  // -1 for all
    uint32_t nWaitMs;
};

struct CF6Command {
    using GetFunction = uint32_t (*)(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned);
    using SetFunction = uint32_t (*)(const CF6ConfigCall& call, std::span<const uint8_t> buffer);

    // Read and written by a message for exactly this structure.
    template <class Message>
    consteval CF6Command By() const;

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
    GetFunction pGet = nullptr;  // nullptr, both: the message doesn't exist yet
    SetFunction pSet = nullptr;

  private:
    template <class T>
    consteval CF6Command With(T CF6Command::*pMember, std::type_identity_t<T> value) const {
        CF6Command row = *this;
        row.*pMember = value;
        return row;
    }
};

template <class Message>
uint32_t GetSetting(const CF6ConfigCall& call, std::span<uint8_t> buffer, size_t& nReturned) {
    Message message;
    return CallF6(call.nLoginID, message, "configManager.getConfig", buffer.first(sizeof(typename Message::Output)),
                  nReturned, call.nChannel, call.nWaitMs);
}

template <class Message>
uint32_t SetSetting(const CF6ConfigCall& call, std::span<const uint8_t> buffer) {
    Message message;
    message.m_pInput = reinterpret_cast<const typename Message::Input*>(buffer.data());
    return CallF6(call.nLoginID, message, "configManager.setConfig", call.nChannel, call.nWaitMs);
}

template <class Message>
consteval CF6Command CF6Command::By() const {
    if (sizeof(typename Message::Output) != nSize) throw "the message is for another structure";
    return With(&CF6Command::pGet, GetSetting<Message>).With(&CF6Command::pSet, SetSetting<Message>);
}

constexpr CF6Command Command(uint32_t nCommand, size_t nSize) {
    CF6Command row;
    row.nCommand = nCommand;
    row.nSize = nSize;
    return row;
}

constexpr CF6Command kCommands[] = {
    Command(74, 2592).ErrorShort(QVNET_ERROR_BUFFER_TOO_SMALL),
    Command(80, 4100).ReadOnly(),
    Command(256, 486408).OfOneChannel().ErrorShort(QVNET_ERROR_BUFFER_TOO_SMALL),
    Command(257, 4020).OfOneChannel().ErrorShort(QVNET_ERROR_BUFFER_TOO_SMALL),
    Command(258, 2488),
    Command(259, 7180),
    Command(260, 8280),
    Command(261, 4364),
    Command(262, 464),
    Command(263, 412),
    Command(264, 476),
    Command(265, 11332),
    Command(266, 4132).By<CF6JsonGeneral>(),
    Command(267, 11136).By<CF6JsonChannelTitle>(),
    Command(268, 3040),
    Command(269, 8460).ReadOnly(),
};

const CF6Command* FindCommand(uint32_t nCommand) {
    const auto it = std::ranges::find(kCommands, nCommand, &CF6Command::nCommand);
    return it == std::end(kCommands) ? nullptr : it;
}

// 0 when the login has such a channel.
uint32_t CheckChannel(int32_t nLoginID, int32_t nChannel) {
    const auto device = CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    const bool bChannel = nChannel >= -1 && nChannel < static_cast<int32_t>(device->GetInfo(kInfoChannelCount));
    return bChannel ? kSuccess : QVNET_ERROR_PARAMETER;
}

}  // namespace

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
    if (!pCommand->pGet) return QVNET_ERROR_NOT_SUPPORTED;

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
    if (!pCommand->pSet) return QVNET_ERROR_NOT_SUPPORTED;
    return pCommand->pSet({nLoginID, nExtra, nChannel, nWaitMs}, {static_cast<const uint8_t*>(pBuffer), nSize});
}
