#include "qvnet/network_access.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/network_access.h"

int32_t QVNET_Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo) {
    return GetF5<CJosnDevEnable>(lLoginID, pInfo);
}
int32_t QVNET_GetRvLinkConfig(int32_t lLoginID, REGSERVER_CONFIG* pConfig) {
    return GetF5<CJsonRevLinkConfig>(lLoginID, pConfig);
}
int32_t QVNET_SetRvLinkConfig(int32_t lLoginID, const REGSERVER_CONFIG* pConfig) {
    return SetF5<CJsonRevLinkConfig>(lLoginID, pConfig);
}
int32_t QVNET_GetIPFilterCfg(int32_t lLoginID, NET_IP_FILTER_CFG* pConfig) {
    return GetF5<CJosnIPFilter>(lLoginID, pConfig);
}
int32_t QVNET_SetIPFilterCfg(int32_t lLoginID, const NET_IP_FILTER_CFG* pConfig) {
    return SetF5<CJosnIPFilter>(lLoginID, pConfig);
}
int32_t QVNET_GetUpnpState(int32_t lLoginID, UPNP_STATE_INFO* pInfo) {
    return GetF5<CJosnUpnpState>(lLoginID, pInfo);
}
int32_t QVNET_GetRtspCfg(int32_t lLoginID, RTSP_URL_INFO* pInfo) {
    return GetF5<CJosnRtspCfg>(lLoginID, pInfo);
}
