#include "qvnet/analytics_rules.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_rules.h"

int32_t QVNET_IVA_GetBZSAlgorithm(int32_t lLoginID, QVNET_IVA_BZS_ALGORITHM* pConfig) {
    return GetF5<CJosnBZSAlgorithm>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetBZSAlgorithm(int32_t lLoginID, const QVNET_IVA_BZS_ALGORITHM* pConfig) {
    return SetF5<CJosnBZSAlgorithm>(lLoginID, pConfig);
}
int32_t QVNET_IVA_GetBZSAlgorithmV2(int32_t lLoginID, QVNET_IVA_BZS_ALGORITHM* pConfig, int32_t nChannel) {
    return GetF5<CJosnBZSAlgorithm>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetBZSAlgorithmV2(int32_t lLoginID, const QVNET_IVA_BZS_ALGORITHM* pConfig, int32_t nChannel) {
    return SetF5<CJosnBZSAlgorithm>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetBZSOneLineAlarmRule(int32_t lLoginID, QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig) {
    return GetF5<CJosnBZSOneLineRule>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetBZSOneLineAlarmRule(int32_t lLoginID, const QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig) {
    return SetF5<CJosnBZSOneLineRule>(lLoginID, pConfig);
}
int32_t QVNET_IVA_GetBZSOneLineAlarmRuleV2(int32_t lLoginID, QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig,
                                           int32_t nChannel) {
    return GetF5<CJosnBZSOneLineRule>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetBZSOneLineAlarmRuleV2(int32_t lLoginID, const QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig,
                                           int32_t nChannel) {
    return SetF5<CJosnBZSOneLineRule>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetBZSTwoLineAlarmRule(int32_t lLoginID, QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig) {
    return GetF5<CJosnBZSTwoLineRule>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetBZSTwoLineAlarmRule(int32_t lLoginID, const QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig) {
    return SetF5<CJosnBZSTwoLineRule>(lLoginID, pConfig);
}
int32_t QVNET_IVA_GetBZSTwoLineAlarmRuleV2(int32_t lLoginID, QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig,
                                           int32_t nChannel) {
    return GetF5<CJosnBZSTwoLineRule>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetBZSTwoLineAlarmRuleV2(int32_t lLoginID, const QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig,
                                           int32_t nChannel) {
    return SetF5<CJosnBZSTwoLineRule>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetBZSAreaAlarmRule(int32_t lLoginID, QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig) {
    return GetF5<CJosnBZSAreaRule>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetBZSAreaAlarmRule(int32_t lLoginID, const QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig) {
    return SetF5<CJosnBZSAreaRule>(lLoginID, pConfig);
}
int32_t QVNET_IVA_GetBZSAreaAlarmRuleV2(int32_t lLoginID, QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig, int32_t nChannel) {
    return GetF5<CJosnBZSAreaRule>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetBZSAreaAlarmRuleV2(int32_t lLoginID, const QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig,
                                        int32_t nChannel) {
    return SetF5<CJosnBZSAreaRule>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_SetBackgroundUpdate(int32_t lLoginID, const QVNET_IVA_BACKGROUND_UPDATE* pCommand) {
    return SetF5<CJosnBackgroundUpdate>(lLoginID, pCommand);
}
int32_t QVNET_IVA_SetBackgroundUpdateV2(int32_t lLoginID, const QVNET_IVA_BACKGROUND_UPDATE* pCommand,
                                        int32_t nChannel) {
    return SetF5<CJosnBackgroundUpdate>(lLoginID, pCommand, {.nChannel = nChannel});
}
