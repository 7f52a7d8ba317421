#include "qvnet/platform_accounts.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/platform_accounts.h"

int32_t QVNET_GetLumaVelCfg(int32_t lLoginID, QVNET_LUMAVEL_CFG* pConfig) {
    return GetF5<CJsonLumaVelCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetLumaVelCfg(int32_t lLoginID, const QVNET_LUMAVEL_CFG* pConfig) {
    return SetF5<CJsonLumaVelCfg>(lLoginID, pConfig);
}

int32_t QVNET_GetQuorCfg(int32_t lLoginID, QVNET_QUOR_CFG* pConfig) {
    return GetF5<CJsonQuorCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetQuorCfg(int32_t lLoginID, const QVNET_QUOR_CFG* pConfig) {
    return SetF5<CJsonQuorCfg>(lLoginID, pConfig);
}
