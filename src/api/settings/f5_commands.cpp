#include "api/settings/f5_commands.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "api/api_server.h"
#include "device/requests/device_requests.h"
#include "f5/common_command.h"

namespace {

constexpr uint32_t kGetWaitMs = 1500;

uint32_t Send(int32_t lLoginID, const CJsonCommon& message, CAnswerBuffer answer, uint32_t nWaitMs) {
    std::string strRequest;
    if (!message.GetJsonStrCmd(strRequest)) return QVNET_ERROR_FAILED;
    CF5Result result;
    return F5JsonRequest(lLoginID, strRequest, answer, result, nWaitMs);
}

// GetReplyIntValue has -1 both for what it can't read and for a device's own -1.
bool HasValue(std::string_view strReply, const char* szKey, EF5MinusOne eMinusOne) {
    if (CJsonCommon::GetReplyIntValue(strReply, szKey) != -1) return true;
    CJson reply;
    return eMinusOne == kMinusOneIsValue && reply.Parse(strReply) && reply.View()[szKey].IsNumber();
}

}  // namespace

int32_t GetF5Values(int32_t lLoginID, const char* szName, CF5Outputs outputs, EF5MinusOne eMinusOne) noexcept {
    return Report([&]() -> uint32_t {
        if (lLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
        if (std::ranges::any_of(outputs, [](const auto& output) { return !output.second; }))
            return QVNET_ERROR_PARAMETER;

        CJsonCommon message;
        message.SetHeader(szName, "GetConfig", -1);
        std::string strReply;
        const uint32_t nError = Send(lLoginID, message, {strReply, message.GetMaxText()}, kGetWaitMs);
        if (nError != kSuccess) return nError;

        for (const auto& [szKey, pnValue] : outputs)
            if (!HasValue(strReply, szKey, eMinusOne)) return QVNET_ERROR_FAILED;
        for (const auto& [szKey, pnValue] : outputs)
            *pnValue = CJsonCommon::GetReplyIntValue(strReply, szKey);
        return kSuccess;
    });
}

int32_t SetF5Values(int32_t lLoginID, const char* szName, const CF5Command& command) noexcept {
    return Report([&]() -> uint32_t {
        if (lLoginID <= 0) return command.nNoLogin;
        CJsonCommon message;
        message.SetHeader(szName, "SetConfig", command.nChannel);
        for (const auto& [szKey, nValue] : command.integers)
            message.AddIntParam(szKey, nValue);
        for (const auto& [szKey, szValue] : command.texts) {
            if (!szValue) return QVNET_ERROR_PARAMETER;
            message.AddStringParam(szKey, szValue);
        }
        return Send(lLoginID, message, nullptr, command.nWaitMs);
    });
}
