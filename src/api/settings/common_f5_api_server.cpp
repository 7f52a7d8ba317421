#include "api/settings/common_f5_api_server.h"

#include <cstring>
#include <mutex>
#include <string>
#include <string_view>

#include "device/requests/device_requests.h"
#include "device/requests/reading_before_writing.h"
#include "f5/network_access.h"

namespace {

void SetHeader(CJosnParser& message, const char* szOperateType, const CF5Options& options) {
    message.SetHeader(options.szName, szOperateType, options.nChannel);
    for (const auto& [szKey, nValue] : options.params)
        message.AddRequestParam(szKey, nValue);
}

}  // namespace

int32_t CCommonF5ApiServer::GetAnyConfig(int32_t lLoginID, void* pStructure, size_t nSize, CJosnParser& message,
                                         const CF5Options& options) {
    if (!pStructure) return ToResult(QVNET_ERROR_PARAMETER);
    if (lLoginID <= 0) {
        std::memset(pStructure, 0, nSize);
        return ToResult(QVNET_ERROR_INVALID_HANDLE);
    }
    // The structure may say what is asked for.
    std::string strRequest;
    SetHeader(message, "GetConfig", options);
    const bool bWritten = message.GetJsonStrCmd(strRequest, pStructure);
    std::memset(pStructure, 0, nSize);
    if (!bWritten) return 0;

    std::string strReply;
    CF5Result result;
    const uint32_t nError =
        F5JsonRequest(lLoginID, strRequest, {strReply, message.GetMaxText()}, result, options.nWaitMs);
    if (nError != kSuccess) return ToResult(nError);
    const auto device = message.IsReadFirst() ? CSDKDeviceInfo::Find(lLoginID) : nullptr;
    if (device) device->SetAnswered(message.MakeQuestion());
    return message.ParseJson(strReply, pStructure) ? 1 : 0;
}

int32_t CCommonF5ApiServer::SetAnyConfig(int32_t lLoginID, const void* pStructure, CJosnParser& message,
                                         const CF5Options& options) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_FAILED);
    if (!pStructure) return ToResult(QVNET_ERROR_PARAMETER);
    std::string strRequest;
    SetHeader(message, "SetConfig", options);
    if (!message.BuildJson(pStructure, strRequest)) return 0;
    if (strRequest.empty()) return ToResult(QVNET_ERROR_PARAMETER);
    const auto device = message.IsReadFirst() ? CSDKDeviceInfo::Find(lLoginID) : nullptr;  // outlives its lock
    std::unique_lock<std::mutex> lock;
    if (device) {
        lock = std::unique_lock(device->GetConfigMutex());
        const uint32_t nError = KeepFurtherEntries(lLoginID, *device, pStructure, message, options, strRequest);
        if (nError != kSuccess) return ToResult(nError);
    }
    CF5Result result;
    return ToResult(F5JsonRequest(lLoginID, strRequest, nullptr, result, options.nWaitMs));
}

// Reads what the request would replace. It stays as it is where the device doesn't tell.
uint32_t CCommonF5ApiServer::KeepFurtherEntries(int32_t lLoginID, CSDKDeviceInfo& device, const void* pStructure,
                                                const CJosnParser& message, const CF5Options& options,
                                                std::string& strRequest) {
    const std::string strQuestion = message.MakeQuestion();
    std::string strReply;
    const auto ask = [&](uint32_t nWaitMs) {
        CF5Result result;
        return F5JsonRequest(lLoginID, strQuestion, {strReply, message.GetMaxText()}, result, nWaitMs);
    };
    bool bPaused = false;
    const bool bInVain = !options.bNeedsAnswer && device.IsUntold(strQuestion);
    const uint32_t nRead = bInVain ? QVNET_ERROR_NO_ANSWER
                                   : ReadBeforeWriting(lLoginID, device, strQuestion, options.nWaitMs, ask, bPaused);
    const bool bKept = nRead == kSuccess && message.ChangeJson(strReply, pStructure, strRequest);
    // What it has told it can tell again: a refusal may be a late one of another request.
    const bool bRefused = nRead != kSuccess && device.HasAnswered(strQuestion);
    if (bKept || (!bPaused && !bRefused && !options.bNeedsAnswer)) return kSuccess;
    return nRead != kSuccess ? nRead : QVNET_ERROR_WRONG_ANSWER;
}

int32_t CCommonF5ApiServer::GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize,
                                            int32_t* pnResult, uint32_t nWaitMs) {
    if (!szRequest || !szReply || nSize == 0 || !pnResult) return ToResult(QVNET_ERROR_PARAMETER);
    std::memset(szReply, 0, nSize);
    std::string strReply;
    CF5Result result;
    const uint32_t nError = F5JsonRequest(lLoginID, szRequest, {strReply, nSize - 1}, result, nWaitMs);
    *pnResult = result.nResult;
    std::memcpy(szReply, strReply.data(), strReply.size());
    return ToResult(nError);
}

int32_t CCommonF5ApiServer::SetNewDevConfig(int32_t lLoginID, const char* szRequest, uint32_t nLength,
                                            int32_t* pnResult, int32_t* pnSecondResult, uint32_t nWaitMs) {
    if (!szRequest || nLength == 0 || !pnResult || !pnSecondResult) {
        return ToResult(QVNET_ERROR_PARAMETER);
    }
    CF5Result result;
    const uint32_t nError = F5JsonRequest(lLoginID, {szRequest, nLength}, nullptr, result, nWaitMs);
    *pnResult = result.nResult;
    *pnSecondResult = result.nSecondResult;
    return ToResult(nError);
}

int32_t CCommonF5ApiServer::Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo) {
    CJosnDevEnable message;
    return GetConfig(lLoginID, pInfo, message);
}
