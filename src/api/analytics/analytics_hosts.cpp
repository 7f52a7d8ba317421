#include "qvnet/analytics_hosts.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_hosts.h"

int32_t QVNET_IVA_RegistDev(int32_t lLoginID, const REGISTER_DEV_INFO* pHost) {
    return SetF5<CJosnResistDev>(lLoginID, pHost);
}

int32_t QVNET_IVA_GetRegistDevList(int32_t lLoginID, REGISTER_DEV_LIST_CFG* pConfig) {
    return GetF5<CJosnOpRegistDevList>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetRegistDevList(int32_t lLoginID, const REGISTER_DEV_LIST_CFG* pConfig) {
    return SetF5<CJosnOpRegistDevList>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetOnlineConfig(int32_t lLoginID, USER_ONLINE_CFG* pConfig) {
    return GetF5<CJosnUserOnline>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetOnlineConfig(int32_t lLoginID, const USER_ONLINE_CFG* pConfig) {
    return SetF5<CJosnUserOnline>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetMultiUserParam(int32_t lLoginID, QVNET_IVA_MULTI_USER* pConfig, int32_t nChannel) {
    return GetF5<CJosnMultiUser>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetMultiUserParam(int32_t lLoginID, const QVNET_IVA_MULTI_USER* pConfig, int32_t nChannel) {
    return SetF5<CJosnMultiUser>(lLoginID, pConfig, {.nChannel = nChannel});
}
