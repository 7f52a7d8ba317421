#include "api/f6/common_f6_api_server.h"

#include <algorithm>
#include <cstring>

#include "api/f6/f6_config_name.h"
#include "api/settings/common_f5_api_server.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_calls.h"
#include "device/requests/f6_message_calls.h"
#include "device/requests/login_caps.h"
#include "f6/device_information.h"
#include "runtime/json/json.h"
#include "runtime/text.h"

static_assert(sizeof(F6_GLOBAL_CAPS) == 4356);

namespace {

int32_t CallAndRead(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod, std::span<uint8_t> output,
                    size_t& nLength, CAnswerBuffer tail, int32_t nChannel, uint32_t nWaitMs) {
    if (output.data() == nullptr) return ToResult(QVNET_ERROR_PARAMETER);
    std::fill(output.begin(), output.end(), uint8_t{0});
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    std::string strReply;
    const uint32_t nError = CallF6ForText(lLoginID, message, strMethod, strReply, tail, nChannel, nWaitMs);
    if (!ToResult(nError, kClearLastError) || strReply.empty()) return 0;
    return message.ParseJson(strReply, output, nLength) ? 1 : 0;
}

int32_t SendConfig(int32_t lLoginID, const CJson& request, uint32_t nWaitMs, std::string& strReply) {
    int32_t nResult = 0;
    const uint32_t nError = F6MethodCall(lLoginID, request.ToText(), strReply, nResult, nWaitMs);
    return ToResult(nError, kClearLastError);
}

std::string GetConfigName(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    return GetF6ConfigName(nType, nRule, nChannel, device ? device->GetInfo(kInfoChannelCount) : 0);
}

bool IsOn(const DEVICE_ENABLE_INFO& features, std::string_view strName) {
    for (size_t i = 0; i < std::size(features.szEn); ++i) {
        if (FieldText(features.szEn[i]) == strName) return (features.dwEnMask[i] & 1) != 0;
    }
    return false;
}

}  // namespace

bool CCommonF6ApiServer::IsSupportF6(int32_t lLoginID, int32_t nGroup) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return false;
    if (nGroup == kF6Any) return SpeaksF6(lLoginID, *device);
    // These are there without F6, too: a device that is too old to answer must not hold them up.
    const bool bNeedsF6 = nGroup != kF6VideoInput && nGroup != kF6FileStream && nGroup != kF6Comm;
    if (bNeedsF6) return HasF6Group(lLoginID, *device, nGroup);
    return device->GetF6Caps().at(static_cast<size_t>(nGroup)) != 0;
}

uint32_t CCommonF6ApiServer::CheckF6(int32_t lLoginID, int32_t nGroup, uint32_t nMissing) {
    if (!CSDKDeviceInfo::Find(lLoginID)) return QVNET_ERROR_INVALID_HANDLE;
    return IsSupportF6(lLoginID, nGroup) ? kSuccess : nMissing;
}

int32_t CCommonF6ApiServer::CallF6Method(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                         std::span<uint8_t> output, size_t& nLength, int32_t nChannel,
                                         uint32_t nWaitMs) {
    return CallAndRead(lLoginID, message, strMethod, output, nLength, nullptr, nChannel, nWaitMs);
}

int32_t CCommonF6ApiServer::CallF6MethodWithData(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                                 std::span<uint8_t> output, CAnswerBuffer tail, int32_t nChannel,
                                                 uint32_t nWaitMs) {
    size_t nLength = 0;
    return CallAndRead(lLoginID, message, strMethod, output, nLength, tail, nChannel, nWaitMs);
}

int32_t CCommonF6ApiServer::ExecF6Method(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod,
                                         int32_t nChannel, uint32_t nWaitMs) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_FAILED);
    const uint32_t nError = CallF6(lLoginID, message, strMethod, nChannel, nWaitMs);
    return ToResult(nError, kClearLastError);
}

int32_t CCommonF6ApiServer::GetGlobalCaps(int32_t lLoginID, F6_GLOBAL_CAPS* pCaps, uint32_t nWaitMs) {
    if (!pCaps) return ToResult(QVNET_ERROR_PARAMETER);
    *pCaps = {};
    DEVICE_ENABLE_INFO features;
    if (!CCommonF5ApiServer::GetInstance().Dev_Enable(lLoginID, &features)) {
        // A device that doesn't know the question speaks no F6 either.
        const uint32_t nError = CSDKDataCenterEx::GetLastError();
        return nError == QVNET_ERROR_INVALID_HANDLE || nError == QVNET_ERROR_NO_ANSWER ? 0 : 1;
    }
    if (!IsOn(features, "JSONF6")) return 1;
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (device) device->SetInfo(kInfoSpeaksF6, 1);  // the login may have got no answer to that
    CF6GlobalCaps message;
    if (CallF6Method(lLoginID, message, "Global.getCaps", *pCaps, -1, nWaitMs) && device) {
        device->SetF6Caps(std::to_array(pCaps->byGroup));
    }
    pCaps->nSupport = 1;
    return 1;
}

int32_t CCommonF6ApiServer::QueryOptionCmp(int32_t lLoginID, const SYS_OPTION_CMP_INFO* pInfo) {
    constexpr int32_t kChannel = 164;  // what devices expect here
    constexpr uint32_t kWaitMs = 3000;
    if (const uint32_t nError = CheckF6(lLoginID)) return ToResult(nError);
    CF6OptionCmp message;
    message.m_pInput = pInfo;
    return ExecF6Method(lLoginID, message, "magicBox.sysOptionCmp", kChannel, kWaitMs);
}

int32_t CCommonF6ApiServer::GetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel,
                                           char* szReply, uint32_t nSize, uint32_t* pnLength, uint32_t nWaitMs) {
    if (lLoginID < 0 || !szReply || !pnLength) return ToResult(QVNET_ERROR_PARAMETER);
    if (const uint32_t nError = CheckF6(lLoginID)) return ToResult(nError);
    const std::string strName = GetConfigName(lLoginID, nType, nRule, nChannel);
    if (strName.empty()) return ToResult(QVNET_ERROR_PARAMETER);
    CJson request;
    request["method"] = "configManager.getConfig";
    request["params"]["name"] = strName;

    *pnLength = 0;
    std::string strReply;
    const int32_t nResult = SendConfig(lLoginID, request, nWaitMs, strReply);
    if (strReply.size() < nSize) {
        std::memcpy(szReply, strReply.c_str(), strReply.size() + 1);
        *pnLength = static_cast<uint32_t>(strReply.size());
    }
    return nResult;
}

int32_t CCommonF6ApiServer::SetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel,
                                           const char* szRequest, uint32_t nLength, uint32_t nWaitMs) {
    if (lLoginID < 0 || !szRequest || nLength == 0) return ToResult(QVNET_ERROR_PARAMETER);
    if (const uint32_t nError = CheckF6(lLoginID)) return ToResult(nError);
    const std::string strName = GetConfigName(lLoginID, nType, nRule, nChannel);
    if (strName.empty()) return ToResult(QVNET_ERROR_PARAMETER);
    CJson request;
    if (!request.Parse({szRequest, nLength}) || !request.View().IsObject()) return ToResult(QVNET_ERROR_NO_JSON);
    request["id"] = 0;  // the library gives it one: that of an earlier call could get its late answer
    request["method"] = "configManager.setConfig";
    request["params"]["name"] = strName;
    std::string strReply;
    return SendConfig(lLoginID, request, nWaitMs, strReply);
}
