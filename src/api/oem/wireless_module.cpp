#include "qvnet/wireless_module.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/wireless_module.h"

int32_t QVNET_GetNQWireless(int32_t lLoginID, QVNET_NQ_WIRELESS_CFG* pConfig) {
    return GetF5<CJsonNQWirelessCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetNQWireless(int32_t lLoginID, const QVNET_NQ_WIRELESS_CFG* pConfig) {
    return SetF5<CJsonNQWirelessCfg>(lLoginID, pConfig);
}

int32_t QVNET_GetNQWirelessState(int32_t lLoginID, QVNET_NQ_WIRELESS_STATE* pInfo) {
    return GetF5<CJsonNQWirelessState>(lLoginID, pInfo);
}

int32_t QVNET_SetNQWirelessChannel(int32_t lLoginID, const QVNET_NQ_WIRELESS_CHANNEL* pConfig) {
    return SetF5<CJsonNQWirelessChannel>(lLoginID, pConfig);
}
