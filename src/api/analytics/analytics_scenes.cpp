#include "qvnet/analytics_scenes.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_scenes.h"

int32_t QVNET_IVA_GetAlarmEnable(int32_t lLoginID, QVNET_IVA_ALARM_ENABLE* pConfig, int32_t nChannel) {
    return GetF5<CJosnAtmAlarmEnable>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetAlarmEnable(int32_t lLoginID, const QVNET_IVA_ALARM_ENABLE* pConfig, int32_t nChannel) {
    return SetF5<CJosnAtmAlarmEnable>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetBZSBasicSet(int32_t lLoginID, QVNET_IVA_BZS_BASIC_SET* pConfig) {
    return GetF5<CJosnBZSBasicSet>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetBZSBasicSet(int32_t lLoginID, const QVNET_IVA_BZS_BASIC_SET* pConfig) {
    return SetF5<CJosnBZSBasicSet>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetBZSBasicSetV2(int32_t lLoginID, QVNET_IVA_BZS_BASIC_SET* pConfig, int32_t nChannel) {
    return GetF5<CJosnBZSBasicSet>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetBZSBasicSetV2(int32_t lLoginID, const QVNET_IVA_BZS_BASIC_SET* pConfig, int32_t nChannel) {
    return SetF5<CJosnBZSBasicSet>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetBZSCameraAbnormal(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig) {
    return GetF5<CJosnBZSCameraAbnormal>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetBZSCameraAbnormal(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig) {
    return SetF5<CJosnBZSCameraAbnormal>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetBZSCameraAbnormalV2(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig, int32_t nChannel) {
    return GetF5<CJosnBZSCameraAbnormal>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetBZSCameraAbnormalV2(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig, int32_t nChannel) {
    return SetF5<CJosnBZSCameraAbnormal>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetSSBHallFunc(int32_t lLoginID, QVNET_IVA_SSB_HALL_FUNC* pConfig, int32_t nChannel) {
    return GetF5<CJosnSSBHallFunc>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetSSBHallFunc(int32_t lLoginID, const QVNET_IVA_SSB_HALL_FUNC* pConfig, int32_t nChannel) {
    return SetF5<CJosnSSBHallFunc>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetSSBHallAbnormal(int32_t lLoginID, QVNET_IVA_SSB_HALL_ABNORMAL* pConfig, int32_t nChannel) {
    return GetF5<CJosnSSBHallAbnormal>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetSSBHallAbnormal(int32_t lLoginID, const QVNET_IVA_SSB_HALL_ABNORMAL* pConfig, int32_t nChannel) {
    return SetF5<CJosnSSBHallAbnormal>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetSSBRoomFunc(int32_t lLoginID, QVNET_IVA_SSB_ROOM_FUNC* pConfig, int32_t nChannel) {
    return GetF5<CJosnSSBRoomFunc>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetSSBRoomFunc(int32_t lLoginID, const QVNET_IVA_SSB_ROOM_FUNC* pConfig, int32_t nChannel) {
    return SetF5<CJosnSSBRoomFunc>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetSSBCameraAbnormal(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig, int32_t nChannel) {
    return GetF5<CJosnSSBCameraAbnormal>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetSSBCameraAbnormal(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig, int32_t nChannel) {
    return SetF5<CJosnSSBCameraAbnormal>(lLoginID, pConfig, {.nChannel = nChannel});
}
