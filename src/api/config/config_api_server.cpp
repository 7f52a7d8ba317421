#include "api/config/config_api_server.h"

#include <array>
#include <cstring>
#include <string_view>

#include "config/config_command.h"
#include "config/dev_config_converter.h"
#include "config/f6_config_converter.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/control_requests.h"
#include "device/requests/request.h"
#include "protocol/control_messages.h"
#include "runtime/log_writer.h"
#include "runtime/public_time.h"
#include "runtime/text.h"
#include "runtime/text_bytes.h"

static_assert(sizeof(ChannelOsdString) == 148);

namespace {

// The number of a command on the wire.
uint8_t GetPtzCommand(uint32_t dwCommand) {
    constexpr uint32_t kFirst = 6;
    constexpr uint8_t kCommands[] = {7, 8, 9, 10, 16, 17, 18, 15};  // of 6 to 13
    const bool bOther = dwCommand < kFirst || dwCommand - kFirst >= std::size(kCommands);
    return bOther ? static_cast<uint8_t>(dwCommand) : kCommands[dwCommand - kFirst];
}

}  // namespace

uint32_t CConfigApiServer::GetDevConfig(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                        void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait) {
    if (CF6ConfigConverter::HasCommand(dwCommand)) {
        return CF6ConfigConverter::GetF6DevConfig(lLoginID, dwCommand, dwExtra, lChannel, pBuffer, dwSize, pdwReturned,
                                                  nWait);
    }
    if (IsRefusedCommand(dwCommand)) return QVNET_ERROR_FAILED;
    return CDevConfigConverter::GetDevConfig(lLoginID, dwCommand, lChannel, pBuffer, dwSize, pdwReturned, nWait);
}

uint32_t CConfigApiServer::SetDevConfig(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                        const void* pBuffer, uint32_t dwSize, uint32_t nWait) {
    if (CF6ConfigConverter::HasCommand(dwCommand)) {
        return CF6ConfigConverter::SetF6DevConfig(lLoginID, dwCommand, dwExtra, lChannel, pBuffer, dwSize, nWait);
    }
    if (IsRefusedCommand(dwCommand)) return QVNET_ERROR_FAILED;
    return CDevConfigConverter::SetDevConfig(lLoginID, dwCommand, lChannel, pBuffer, dwSize, nWait);
}

uint32_t CConfigApiServer::QueryDeviceTime(int32_t lLoginID, DateTime* pTime, uint32_t nWait) {
    if (!pTime) return QVNET_ERROR_PARAMETER;
    CDateTime time;
    const uint32_t nError = TimeManageRequest(lLoginID, true, time, nWait);
    if (nError == kSuccess) *pTime = ToPublicTime(time);
    return nError;
}

uint32_t CConfigApiServer::SetupDeviceTime(int32_t lLoginID, const DateTime* pTime) {
    if (!pTime) return QVNET_ERROR_PARAMETER;
    CDateTime time = FromPublicTime(*pTime);
    const uint32_t nError = TimeManageRequest(lLoginID, false, time);
    if (nError != kSuccess) {
        WriteLog("SetupDeviceTime [%04d-%02d-%02d %02d:%02d:%02d]FAIL, err = %d", time.nYear, time.nMonth, time.nDay,
                 time.nHour, time.nMinute, time.nSecond, nError);
    }
    return nError;
}

uint32_t CConfigApiServer::SetupChannelOsdString(int32_t lLoginID, int32_t lChannel, const ChannelOsdString* pString,
                                                 uint32_t nSize) {
    constexpr int32_t kChannels = 32;
    if (!pString || nSize != sizeof(*pString) || lChannel < 0 || lChannel >= kChannels) return QVNET_ERROR_PARAMETER;
    for (uint8_t i = 0; i < std::size(pString->szLine); ++i) {
        const std::string_view strLine = FieldText(pString->szLine[i]);
        std::array<uint8_t, 5> fields{1, i, static_cast<uint8_t>(lChannel), 0, 0};
        if (!strLine.empty()) {
            fields[3] = pString->dwEnable != 0;
            fields[4] = static_cast<uint8_t>(pString->dwAttribute[i]);
        }
        const std::span text = TextAsBytes(strLine);
        const uint32_t nError = DevDealInfoRequest(lLoginID, fields, text);
        if (nError != kSuccess) return nError;
    }
    return kSuccess;
}

uint32_t CConfigApiServer::QVPTZControlEx(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwParam1,
                                          uint32_t dwParam2, uint32_t dwParam3, int32_t bStop) {
    constexpr uint32_t kCommands = 128;
    constexpr uint32_t kWideCommand = 51;
    if (lLoginID < 1 || lChannel < 0 || dwCommand >= kCommands) return QVNET_ERROR_PARAMETER;
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    if (static_cast<uint32_t>(lChannel) >= device->GetInfo(kInfoChannelCount)) return QVNET_ERROR_PARAMETER;

    const auto request = CDevPTZControl::Create();
    request->SetDirect(true);
    request->m_nStop = bStop != 0;
    request->m_nChannel = static_cast<uint8_t>(lChannel);
    request->m_nCommand = GetPtzCommand(dwCommand);
    if (dwCommand == kWideCommand) {
        request->m_nWideParam1 = dwParam1;
        request->m_nWideParam2 = dwParam2;
        request->m_nWideParam3 = dwParam3;
    } else {
        request->m_nParam1 = static_cast<uint8_t>(dwParam1);
        request->m_nParam2 = static_cast<uint8_t>(dwParam2);
        request->m_nParam3 = static_cast<uint8_t>(dwParam3);
    }
    const uint32_t nError = AskDevice<CDevPTZControlAck>(lLoginID, request, 0, {.nNoAnswer = QVNET_ERROR_FAILED},
                                                         [](const CDevPTZControlAck&) { return kSuccess; });
    if (nError != kSuccess) WriteLog("QVPTZControlEx error 5");
    return nError;
}
