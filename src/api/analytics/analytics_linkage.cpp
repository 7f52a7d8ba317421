#include "qvnet/analytics_linkage.h"

#include "api/analytics/iva_api_server.h"
#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_linkage.h"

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
