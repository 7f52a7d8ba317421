// All alarms in one structure, and the alarms of the whole device, which are its last two sections.
#pragma once

#include "config/config_call.h"
#include "qvnet/alarm_config.h"

uint32_t GetAlarmCfg(const CConfigCall& call, QVNET_ALARM_CFG& config);
uint32_t SetAlarmCfg(const CConfigCall& call, const QVNET_ALARM_CFG& config);
uint32_t GetAlarmCfg62(const CConfigCall& call, QVNET_ALARM_CFG_249_251& config);
uint32_t SetAlarmCfg62(const CConfigCall& call, const QVNET_ALARM_CFG_249_251& config);
uint32_t GetAlarmCfg63(const CConfigCall& call, QVNET_ALARM_CFG_252& config);
uint32_t SetAlarmCfg63(const CConfigCall& call, const QVNET_ALARM_CFG_252& config);
