#include "qvnet/device_options.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/device_options.h"

int32_t QVNET_GetComType(int32_t lLoginID, COM_TYPE_CFG* pConfig) {
    return GetF5<CJsonComType>(lLoginID, pConfig);
}
int32_t QVNET_SetComType(int32_t lLoginID, const COM_TYPE_CFG* pConfig) {
    return SetF5<CJsonComType>(lLoginID, pConfig);
}

int32_t QVNET_GetSecurityCfg(int32_t lLoginID, SECURITY_CENTER_CFG* pConfig) {
    return GetF5<CJsonSecurityCenter>(lLoginID, pConfig);
}
int32_t QVNET_SetSecurityCfg(int32_t lLoginID, const SECURITY_CENTER_CFG* pConfig) {
    return SetF5<CJsonSecurityCenter>(lLoginID, pConfig);
}

int32_t QVNET_GetAlgorithmConfig(int32_t lLoginID, ALGORITHM_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJsonAlgorithmConfig>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_SetAlgorithmConfig(int32_t lLoginID, const ALGORITHM_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJsonAlgorithmConfig>(lLoginID, pConfig, {.nChannel = nChannel});
}
