#include "qvnet/outside_platforms.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/outside_platforms.h"

int32_t QVNET_GetOxaGbCfg(int32_t lLoginID, OXA_GB_CFG* pConfig) {
    return GetF5<CJosnOxaGbCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetOxaGbCfg(int32_t lLoginID, const OXA_GB_CFG* pConfig) {
    return SetF5<CJosnOxaGbCfg>(lLoginID, pConfig);
}

int32_t QVNET_GetMorvitNetCfg(int32_t lLoginID, MORVIT_NET_CFG* pConfig) {
    return GetF5<CJosnMorvitCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetMorvitNetCfg(int32_t lLoginID, const MORVIT_NET_CFG* pConfig) {
    return SetF5<CJosnMorvitCfg>(lLoginID, pConfig);
}

int32_t QVNET_GetBrelCfg(int32_t lLoginID, BREL_SNAP_CFG* pConfig) {
    return GetF5<CJosnBrelCfg>(lLoginID, pConfig);
}
int32_t QVNET_SetBrelCfg(int32_t lLoginID, const BREL_SNAP_CFG* pConfig) {
    return SetF5<CJosnBrelCfg>(lLoginID, pConfig);
}

int32_t QVNET_BrelUpload(int32_t lLoginID, const BREL_UPLOAD_CMD* pCommand) {
    return SetF5<CJosnBrelUpload>(lLoginID, pCommand);
}
