// One kind of alarm of inputs or of channels, for one of them or for all, with the schedules.
#pragma once

#include <span>

#include "config/config_call.h"
#include "qvnet/alarm_config.h"

uint32_t GetAlarmCfg57(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t SetAlarmCfg57(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t GetAlarmCfg58(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t SetAlarmCfg58(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t GetAlarmCfg59(const CConfigCall& call, std::span<QVNET_REGION_CHANNEL_CFG> entries);
uint32_t SetAlarmCfg59(const CConfigCall& call, std::span<const QVNET_REGION_CHANNEL_CFG> entries);
uint32_t GetAlarmCfg60(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t SetAlarmCfg60(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t GetAlarmCfg61(const CConfigCall& call, std::span<QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t SetAlarmCfg61(const CConfigCall& call, std::span<const QVNET_ALARM_CHANNEL_CFG> entries);
