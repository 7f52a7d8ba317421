#include "qvnet/analytics_atm.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_atm.h"

int32_t QVNET_IVA_GetATMAreaFaceParm(int32_t lLoginID, ATM_ALARMAREA_FACE_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJosnATMAlarmAreaFace>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetATMAreaFaceParm(int32_t lLoginID, const ATM_ALARMAREA_FACE_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJosnATMAlarmAreaFace>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetATMAlarmAreaParm(int32_t lLoginID, ATM_ALARMAREA_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJosnATMAlarmArea>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetATMAlarmAreaParm(int32_t lLoginID, ATM_ALARMAREA_CFG* pConfig, int32_t nChannel) {
    if (lLoginID > 0 && pConfig) DropRepeatedPoints(*pConfig);
    return SetF5<CJosnATMAlarmArea>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetATMParm(int32_t lLoginID, ATM_PARAM_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJosnATMParm>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetATMParm(int32_t lLoginID, const ATM_PARAM_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJosnATMParm>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetATMFaceColorParm(int32_t lLoginID, VIDEO_COLOR_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJosnVideoColor>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetATMFaceColorParm(int32_t lLoginID, const VIDEO_COLOR_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJosnVideoColor>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetATMArnomalFaceParm(int32_t lLoginID, ATM_ARNORMAL_FACE_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJosnATMArnomalFace>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetATMArnomalFaceParm(int32_t lLoginID, const ATM_ARNORMAL_FACE_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJosnATMArnomalFace>(lLoginID, pConfig, {.nChannel = nChannel});
}
