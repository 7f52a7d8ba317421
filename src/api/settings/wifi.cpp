#include "qvnet/wifi.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/wifi.h"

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
