#include "qvnet/analytics_modes.h"

#include "api/settings/common_f5_api_server.h"
#include "api/settings/f5_commands.h"
#include "f5/analytics_modes.h"

int32_t QVNET_IVA_GetAtmSsbMode(int32_t lLoginID, int32_t* pnMode) {
    return GetF5<CJosnAtmSsbMode>(lLoginID, pnMode);
}
int32_t QVNET_IVA_SetAtmSsbMode(int32_t lLoginID, int32_t nMode) {
    return SetF5<CJosnAtmSsbMode>(lLoginID, &nMode);
}

int32_t QVNET_IVA_GetLogMode(int32_t lLoginID, int32_t* pnMode) {
    return GetF5<CJosnLogMode>(lLoginID, pnMode);
}
int32_t QVNET_IVA_SetLogMode(int32_t lLoginID, int32_t nMode) {
    return SetF5<CJosnLogMode>(lLoginID, &nMode);
}

int32_t QVNET_IVA_GetDevAnalysisMode(int32_t lLoginID, int32_t* pnMode) {
    return GetF5Values(lLoginID, "COMMAND_ANALYSIS_MODE", {{"AnalysisMode", pnMode}}, kMinusOneFails);
}
int32_t QVNET_IVA_SetDevAnalysisMode(int32_t lLoginID, int32_t nMode) {
    return SetF5Values(lLoginID, "COMMAND_ANALYSIS_MODE", {.nWaitMs = 1500, .integers = {{"AnalysisMode", nMode}}});
}

int32_t QVNET_IVA_GetAlarmRecord(int32_t lLoginID, PRERECORD_CFG* pConfig) {
    return GetF5<CJosnPrerecord>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetAlarmRecord(int32_t lLoginID, PRERECORD_CFG config) {
    return SetF5<CJosnPrerecord>(lLoginID, &config);
}

int32_t QVNET_IVA_GetDevChannelMode(int32_t lLoginID, QVNET_IVA_CHANNEL_MODE* pConfig) {
    return GetF5<CJsonChannelModeSet>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetDevChannelMode(int32_t lLoginID, const QVNET_IVA_CHANNEL_MODE* pConfig) {
    return SetF5<CJsonChannelModeSet>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetVideoMode(int32_t lLoginID, VIDEOMODE_CFG* pConfig) {
    return GetF5<CJosnVideoMode>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetVideoMode(int32_t lLoginID, const VIDEOMODE_CFG* pConfig) {
    return SetF5<CJosnVideoMode>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetArithmeticDebug(int32_t lLoginID, ARITHMETIC_DEBUG_CFG* pConfig) {
    return GetF5<CJosnArithMeticDebug>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetArithmeticDebug(int32_t lLoginID, const ARITHMETIC_DEBUG_CFG* pConfig) {
    return SetF5<CJosnArithMeticDebug>(lLoginID, pConfig);
}

int32_t QVNET_IVA_Get485Overlay(int32_t lLoginID, QVNET_IVA_485_OVERLAY* pConfig, int32_t nChannel) {
    return GetF5<CJson485Overlay>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_Set485Overlay(int32_t lLoginID, const QVNET_IVA_485_OVERLAY* pConfig, int32_t nChannel) {
    return SetF5<CJson485Overlay>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_SimulateAlarm(int32_t lLoginID, int32_t nAlarmType, int32_t nChannel) {
    const SIMULATEALARM_INFO alarm{.alarmType = nAlarmType, .channel = nChannel};
    return SetF5<CJosnSimulateAlarm>(lLoginID, &alarm, {.nChannel = nChannel});
}
