#include "qvnet/mobile.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/mobile.h"

int32_t QVNET_GetPhonePushCfg(int32_t lLoginID, PHONE_PUSH_CFG* pConfig) {
    return GetF5<CJsonPhonePushCofig>(lLoginID, pConfig);
}
int32_t QVNET_SetPhonePushCfg(int32_t lLoginID, const PHONE_PUSH_CFG* pConfig) {
    return SetF5<CJsonPhonePushCofig>(lLoginID, pConfig);
}

int32_t QVNET_GetPushCfg(int32_t lLoginID, PUSH_CONFIG_CFG* pConfig) {
    return GetF5<CJsonPushConfig>(lLoginID, pConfig);
}
int32_t QVNET_SetPushCfg(int32_t lLoginID, const PUSH_CONFIG_CFG* pConfig) {
    return SetF5<CJsonPushConfig>(lLoginID, pConfig);
}

int32_t QVNET_Get3GCfg(int32_t lLoginID, MOBILE_3G_CFG* pConfig) {
    return GetF5<CJson3GCofig>(lLoginID, pConfig);
}
int32_t QVNET_Set3GCfg(int32_t lLoginID, const MOBILE_3G_CFG* pConfig) {
    return SetF5<CJson3GCofig>(lLoginID, pConfig);
}
