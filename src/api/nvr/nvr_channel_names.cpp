#include "qvnet/nvr_channel_names.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/nvr_channel_names.h"

int32_t QVNET_GetNetChName(int32_t lLoginID, NVR_NET_CH_NAME_CFG* pConfig) {
    return GetF5<CJosnNetChName>(lLoginID, pConfig);
}
int32_t QVNET_SetNetChName(int32_t lLoginID, const NVR_NET_CH_NAME_CFG* pConfig) {
    return SetF5<CJosnNetChName>(lLoginID, pConfig);
}
