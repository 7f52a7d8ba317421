#include "qvnet/nvr_channels.h"

#include "api/nvr/nvr_api_server.h"
#include "api/settings/common_f5_api_server.h"
#include "f5/nvr_channels.h"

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
