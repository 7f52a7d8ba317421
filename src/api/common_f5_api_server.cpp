#include "api/common_f5_api_server.h"

#include <cstring>
#include <string>
#include <string_view>

#include "device/device_requests.h"
#include "f5/ddns.h"
#include "f5/network_access.h"
#include "f5/network_cards.h"
#include "f5/wifi.h"

namespace {

// The result of an exported function.
int32_t ToResult(uint32_t nError) {
    return nError == kSuccess ? 1 : CSDKDataCenterEx::SetLastError(nError);
}

void SetHeader(CJosnParser& message, const char* szOperateType, const CF5Options& options) {
    message.SetHeader(options.szName, szOperateType, options.nChannel);
    for (const auto& [szKey, nValue] : options.params)
        message.AddRequestParam(szKey, nValue);
}

}  // namespace

int32_t CCommonF5ApiServer::GetAnyConfig(int32_t lLoginID, void* pStructure, size_t nSize, CJosnParser& message,
                                         const CF5Options& options) {
    if (!pStructure) return CSDKDataCenterEx::SetLastError(kErrorParameter);
    if (lLoginID <= 0) {
        std::memset(pStructure, 0, nSize);
        return CSDKDataCenterEx::SetLastError(kErrorNoLogin);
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
    return message.ParseJson(strReply, pStructure) ? 1 : 0;
}

int32_t CCommonF5ApiServer::SetAnyConfig(int32_t lLoginID, const void* pStructure, CJosnParser& message,
                                         const CF5Options& options) {
    if (lLoginID <= 0) return CSDKDataCenterEx::SetLastError(kErrorRefused);
    if (!pStructure) return CSDKDataCenterEx::SetLastError(kErrorParameter);
    std::string strRequest;
    SetHeader(message, "SetConfig", options);
    if (!message.BuildJson(pStructure, strRequest)) return 0;
    if (strRequest.empty()) return CSDKDataCenterEx::SetLastError(kErrorParameter);
    CF5Result result;
    return ToResult(F5JsonRequest(lLoginID, strRequest, nullptr, result, options.nWaitMs));
}

int32_t CCommonF5ApiServer::GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize,
                                            int32_t* pnResult, uint32_t nWaitMs) {
    if (!szRequest || !szReply || nSize == 0 || !pnResult) return CSDKDataCenterEx::SetLastError(kErrorParameter);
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
        return CSDKDataCenterEx::SetLastError(kErrorParameter);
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

// --- The exported functions

int32_t QVNET_Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo) {
    return GetF5<CJosnDevEnable>(lLoginID, pInfo);
}

int32_t QVNET_GetWifiEnable(int32_t lLoginID, WIFI_ENABLE_CFG* pConfig) {
    return GetF5<CJosnWifiEnable>(lLoginID, pConfig);
}
int32_t QVNET_SetWifiEnable(int32_t lLoginID, const WIFI_ENABLE_CFG* pConfig) {
    return SetF5<CJosnWifiEnable>(lLoginID, pConfig);
}
int32_t QVNET_GetWifiConnType(int32_t lLoginID, WIFI_ENABLE_CFG* pConfig) {
    return GetF5<CJosnWifiConnectionType>(lLoginID, pConfig);
}
int32_t QVNET_SetWifiConnType(int32_t lLoginID, const WIFI_ENABLE_CFG* pConfig) {
    return SetF5<CJosnWifiConnectionType>(lLoginID, pConfig);
}
int32_t QVNET_GetWifiCfg(int32_t lLoginID, WIFI_CONFIG_INFO* pConfig) {
    return GetF5<CJosnWifiCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetWifiCfg(int32_t lLoginID, const WIFI_CONFIG_INFO* pConfig) {
    return SetF5<CJosnWifiCfg>(lLoginID, pConfig);
}
int32_t QVNET_ScanWifiNetwork(int32_t lLoginID, WIFI_NETWORK_LIST* pNetworks) {
    return GetF5<CJosnWifiNetWork>(lLoginID, pNetworks);
}

int32_t QVNET_DdnsRegister(int32_t lLoginID, const DDNS_REGISTER_CFG* pConfig) {
    return SetF5<CJsonDdnsRegister>(lLoginID, pConfig);
}
int32_t QVNET_GetDdnsState(int32_t lLoginID, DDNS_STATE_INFO* pInfo) {
    return GetF5<CJsonDdnsState>(lLoginID, pInfo);
}

int32_t QVNET_GetNetCardMode(int32_t lLoginID, NET_CARD_MODE_CFG* pConfig) {
    return GetF5<CJosnNetCardMode>(lLoginID, pConfig);
}
int32_t QVNET_SetNetCardMode(int32_t lLoginID, const NET_CARD_MODE_CFG* pConfig) {
    return SetF5<CJosnNetCardMode>(lLoginID, pConfig, {.nWaitMs = 5000});
}

int32_t QVNET_GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize, int32_t* pnResult,
                              uint32_t nWait) {
    return Forward<&CCommonF5ApiServer::GetNewDevConfig>(lLoginID, szRequest, szReply, nSize, pnResult, nWait);
}

int32_t QVNET_SetNewDevConfig(int32_t lLoginID, const char* szRequest, uint32_t nLength, int32_t* pnResult,
                              int32_t* pnSecondResult, uint32_t nWait) {
    return Forward<&CCommonF5ApiServer::SetNewDevConfig>(lLoginID, szRequest, nLength, pnResult, pnSecondResult, nWait);
}
