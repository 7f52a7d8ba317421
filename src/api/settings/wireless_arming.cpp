#include "qvnet/wireless_arming.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/wireless_arming.h"

int32_t QVNET_GetMVWirelessArming(int32_t lLoginID, MV_WIRELESS_ARMING_INFO* pInfo) {
    if (!pInfo) return Report([] { return QVNET_ERROR_PARAMETER; });
    return GetF5<CJosnWirelessArming>(
        lLoginID, pInfo,
        {.nWaitMs = pInfo->nOperateType == 1 ? 30000U : 1500U,
         .params = {
             {"nMVType", pInfo->nMVType}, {"nOperateType", pInfo->nOperateType}, {"nChannel", pInfo->nChannel}}});
}

int32_t QVNET_SetMVWirelessArming(int32_t lLoginID, const MV_WIRELESS_ARMING_INFO* pInfo) {
    return SetF5<CJosnWirelessArming>(lLoginID, pInfo);
}
