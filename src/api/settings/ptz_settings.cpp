#include "qvnet/ptz_settings.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/ptz_settings.h"

int32_t QVNET_GetPtzControl(int32_t lLoginID, PTZ_CONTROL_CFG* pConfig) {
    return GetF5<CJosnPtzControl>(lLoginID, pConfig);
}
int32_t QVNET_SetPtzControl(int32_t lLoginID, const PTZ_CONTROL_CFG* pConfig) {
    return SetF5<CJosnPtzControl>(lLoginID, pConfig);
}

int32_t QVNET_GetPtzConfig(int32_t lLoginID, PTZ_CONFIG_INFO* pConfig) {
    return GetF5<CJsonPtzCofig>(lLoginID, pConfig);
}
int32_t QVNET_SetPtzConfig(int32_t lLoginID, const PTZ_CONFIG_INFO* pConfig) {
    return SetF5<CJsonPtzCofig>(lLoginID, pConfig);
}

int32_t QVNET_GetPtzSimulationCtrlCfg(int32_t lLoginID, PTZ_SIMULATION_CFG* pConfig) {
    return GetF5<CJsonPtzSimulationCtrl>(lLoginID, pConfig);
}
int32_t QVNET_SetPtzSimulationCtrlCfg(int32_t lLoginID, const PTZ_SIMULATION_CFG* pConfig) {
    return SetF5<CJsonPtzSimulationCtrl>(lLoginID, pConfig);
}
