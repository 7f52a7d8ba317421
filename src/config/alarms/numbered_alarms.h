// The alarms that QVNET_ALARM_CFG doesn't hold, and the block that passes through as it is.
#pragma once

#include <span>

#include "config/config_call.h"
#include "qvnet/alarm_config.h"

uint32_t GetAlarmCfg50(const CConfigCall& call, QVNET_ALARM_CFG_257& config);
uint32_t SetAlarmCfg50(const CConfigCall& call, const QVNET_ALARM_CFG_257& config);
uint32_t GetAlarmCfg51(const CConfigCall& call, QVNET_ALARM_CFG_257& config);
uint32_t SetAlarmCfg51(const CConfigCall& call, const QVNET_ALARM_CFG_257& config);
uint32_t GetAlarmCfg52(const CConfigCall& call, std::span<QVNET_ALARM_CFG_245> entries);
uint32_t SetAlarmCfg52(const CConfigCall& call, std::span<const QVNET_ALARM_CFG_245> entries);
uint32_t GetAlarmCfg55(const CConfigCall& call, QVNET_ALARM_CFG_259& config);
uint32_t SetAlarmCfg55(const CConfigCall& call, const QVNET_ALARM_CFG_259& config);
uint32_t GetAlarmCfg72(const CConfigCall& call, QVNET_ALARM_CFG_260& config);
uint32_t SetAlarmCfg72(const CConfigCall& call, const QVNET_ALARM_CFG_260& config);
uint32_t GetConfig73(const CConfigCall& call, QVNET_CFG_45& config);
uint32_t SetConfig73(const CConfigCall& call, const QVNET_CFG_45& config);
