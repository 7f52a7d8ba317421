#include "api/nvr_api_server.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "api/common_f5_api_server.h"
#include "api/common_f6_api_server.h"
#include "f5/nvr_channels.h"
#include "f6/network_status.h"

static_assert(sizeof(QVNET_NVR_CHANNEL_STATE) == 1288);

int32_t CNvrApiServer::GetNvrChnState(int32_t lLoginID, QVNET_NVR_CHANNEL_STATE* pState) {
    if (!pState) return CSDKDataCenterEx::SetLastError(kErrorParameter);
    const auto all = std::make_unique<QVNET_NVR_NET_CHANNEL_STATE>();
    if (!GetF5<CJosnNVRChannelState>(lLoginID, all.get())) return 0;
    pState->nNetChnNum = std::min<int32_t>(all->nNetChnNum, std::size(pState->NetChnState));
    std::copy_n(all->NetChnState, pState->nNetChnNum, pState->NetChnState);
    return 1;
}

int32_t CNvrApiServer::GetNetChnState(int32_t lLoginID, QVNET_NVR_NET_CHANNEL_STATE* pState) {
    constexpr uint32_t kWaitMs = 3000;
    if (!CCommonF6ApiServer::IsSupportF6(lLoginID, kF6NetApp)) return GetF5<CJosnNVRChannelState>(lLoginID, pState);
    if (!pState) return CSDKDataCenterEx::SetLastError(kErrorParameter);
    CF6JsonChannelState message;
    return CCommonF6ApiServer::CallF6Method(lLoginID, message, "netApp.getRemoteDeviceStatus", *pState, -1, kWaitMs);
}

// --- The exported functions

int32_t QVNET_NVR_GetNetConfig(int32_t lLoginID, QVNET_NVR_NET_CONFIG* pConfig) {
    return GetF5<CJosnNVRConfigNet>(lLoginID, pConfig);
}
int32_t QVNET_NVR_SetNetConfig(int32_t lLoginID, QVNET_NVR_NET_CONFIG config) {
    return SetF5<CJosnNVRConfigNet>(lLoginID, &config);
}
int32_t QVNET_NVR_GetNetConfigEx(int32_t lLoginID, QVNET_NVR_NET_CONFIG_EX* pConfig) {
    return GetF5<CJosnNVRConfigNetEx>(lLoginID, pConfig);
}
int32_t QVNET_NVR_SetNetConfigEx(int32_t lLoginID, const QVNET_NVR_NET_CONFIG_EX* pConfig) {
    return SetF5<CJosnNVRConfigNetEx>(lLoginID, pConfig);
}

int32_t QVNET_NVR_GetCurNetChannelInfo(int32_t lLoginID, QVNET_NVR_CUR_CHANNEL_INFO* pInfo) {
    return GetF5<CJosnNVRCurChnInfo>(lLoginID, pInfo);
}
int32_t QVNET_GetSearchedOutDevIP(int32_t lLoginID, QVNET_NVR_SEARCHED_DEV_IP* pInfo, int32_t) {
    return GetF5<CJsonNvrMixedDevCfg>(lLoginID, pInfo);
}
int32_t QVNET_SetSearchedOutDevIP(int32_t lLoginID, const QVNET_NVR_SEARCHED_DEV_IP* pInfo, int32_t) {
    return SetF5<CJsonNvrMixedDevCfg>(lLoginID, pInfo, {.nWaitMs = 5000});
}
int32_t QVNET_GetProtocolSort(int32_t lLoginID, QVNET_NVR_PROTOCOL_SORT* pInfo) {
    return GetF5<CJsonProtocolSort>(lLoginID, pInfo);
}

int32_t QVNET_NVR_GetChannelInfo(int32_t lLoginID, QVNET_NVR_CHANNEL_INFO* pInfo) {
    return GetF5<CJosnNVRChn>(lLoginID, pInfo);
}
int32_t QVNET_Nvr_GetChannelMode(int32_t lLoginID, QVNET_NVR_CHANNEL_MODE* pConfig) {
    return GetF5<CJosnNVRChannelMode>(lLoginID, pConfig);
}
int32_t QVNET_Nvr_SetChannelMode(int32_t lLoginID, const QVNET_NVR_CHANNEL_MODE* pConfig) {
    return SetF5<CJosnNVRChannelMode>(lLoginID, pConfig);
}
int32_t QVNET_Nvr_GetNvrChnState(int32_t lLoginID, QVNET_NVR_CHANNEL_STATE* pState) {
    return Forward<&CNvrApiServer::GetNvrChnState>(lLoginID, pState);
}
int32_t QVNET_GetNetChnState(int32_t lLoginID, QVNET_NVR_NET_CHANNEL_STATE* pState) {
    return Forward<&CNvrApiServer::GetNetChnState>(lLoginID, pState);
}
