#include "api/iva_api_server.h"

#include <string>

#include "api/common_f5_api_server.h"
#include "f5/analytics_linkage.h"
#include "f5/analytics_scenes.h"

namespace {

// What the settings of a scene begin with.
const char* GetScene(int32_t nAlarmType) {
    constexpr struct {
        int32_t nFirst;
        int32_t nLast;
        const char* szScene;
    } kScenes[] = {{51, 51, "PLATEID_"}, {61, 63, "HDCT_"}, {71, 83, "SSB1_"}, {101, 114, "BZS_"}, {131, 133, "FACE_"}};
    for (const auto& scene : kScenes)
        if (nAlarmType >= scene.nFirst && nAlarmType <= scene.nLast) return scene.szScene;
    return "ATM1_";
}

// A setting that each scene has for each of its alarm types.
template <class Message>
int32_t GetOfScene(const char* szSetting, int32_t lLoginID, int32_t nAlarmType, typename Message::Structure* pConfig,
                   int32_t nChannel) {
    if (lLoginID <= 0) return CSDKDataCenterEx::SetLastError(kErrorNoLogin);
    const std::string strName = std::string(GetScene(nAlarmType)) + szSetting;
    return GetF5<Message>(lLoginID, pConfig,
                          {.nChannel = nChannel, .szName = strName.c_str(), .params = {{"alarmType", nAlarmType}}});
}
template <class Message>
int32_t SetOfScene(const char* szSetting, int32_t lLoginID, int32_t nAlarmType,
                   const typename Message::Structure* pConfig, int32_t nChannel) {
    if (lLoginID <= 0) return CSDKDataCenterEx::SetLastError(kErrorNoLogin);
    const std::string strName = std::string(GetScene(nAlarmType)) + szSetting;
    return SetF5<Message>(lLoginID, pConfig,
                          {.nChannel = nChannel, .szName = strName.c_str(), .params = {{"alarmType", nAlarmType}}});
}

}  // namespace

int32_t CIvaApiServer::GetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, ALARMASSC_CFG* pConfig, int32_t nChannel) {
    return GetOfScene<CJosnAlarmConfig>("ALARMASSC", lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t CIvaApiServer::SetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, const ALARMASSC_CFG* pConfig,
                                    int32_t nChannel) {
    return SetOfScene<CJosnAlarmConfig>("ALARMASSC", lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t CIvaApiServer::GetWorkSheet(int32_t lLoginID, int32_t nAlarmType, ALARMWORKSHEET_CFG* pConfig,
                                    int32_t nChannel) {
    return GetOfScene<CJsonAlarmWorkSheet>("ALARMWORKSHEET", lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t CIvaApiServer::SetWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ALARMWORKSHEET_CFG* pConfig,
                                    int32_t nChannel) {
    return SetOfScene<CJsonAlarmWorkSheet>("ALARMWORKSHEET", lLoginID, nAlarmType, pConfig, nChannel);
}

// --- The exported functions

int32_t QVNET_IVA_GetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, ALARMASSC_CFG* pConfig, int32_t nChannel) {
    return Forward<&CIvaApiServer::GetAlarmAssc>(lLoginID, nAlarmType, pConfig, nChannel);
}
int32_t QVNET_IVA_SetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, const ALARMASSC_CFG* pConfig, int32_t nChannel) {
    return Forward<&CIvaApiServer::SetAlarmAssc>(lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t QVNET_IVA_GetWorkSheet(int32_t lLoginID, int32_t nAlarmType, ALARMWORKSHEET_CFG* pConfig, int32_t nChannel) {
    return Forward<&CIvaApiServer::GetWorkSheet>(lLoginID, nAlarmType, pConfig, nChannel);
}
int32_t QVNET_IVA_SetWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ALARMWORKSHEET_CFG* pConfig,
                               int32_t nChannel) {
    return Forward<&CIvaApiServer::SetWorkSheet>(lLoginID, nAlarmType, pConfig, nChannel);
}

int32_t QVNET_IVA_GetAudioWorkSheet(int32_t lLoginID, int32_t nAlarmType, ATM_AUDIOWORKSHEET_CFG* pConfig,
                                    int32_t nChannel) {
    return GetF5<CJsonAudioWorkSheet>(lLoginID, pConfig, {.nChannel = nChannel, .params = {{"alarmType", nAlarmType}}});
}
int32_t QVNET_IVA_SetAudioWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ATM_AUDIOWORKSHEET_CFG* pConfig,
                                    int32_t nChannel) {
    return SetF5<CJsonAudioWorkSheet>(lLoginID, pConfig, {.nChannel = nChannel, .params = {{"alarmType", nAlarmType}}});
}

int32_t QVNET_IVA_GetGpiAssc(int32_t lLoginID, ATM_GPI_ALARMASSC_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJosnGPIAssc>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetGpiAssc(int32_t lLoginID, const ATM_GPI_ALARMASSC_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJosnGPIAssc>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetGpiWorkSheet(int32_t lLoginID, ALARMWORKSHEET_CFG* pConfig, int32_t nChannel) {
    return GetF5<CJsonAlarmWorkSheet>(lLoginID, pConfig, {.nChannel = nChannel, .szName = "ATM_GPI_ALARMWORKSHEET"});
}
int32_t QVNET_IVA_SetGpiWorkSheet(int32_t lLoginID, const ALARMWORKSHEET_CFG* pConfig, int32_t nChannel) {
    return SetF5<CJsonAlarmWorkSheet>(lLoginID, pConfig, {.nChannel = nChannel, .szName = "ATM_GPI_ALARMWORKSHEET"});
}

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
