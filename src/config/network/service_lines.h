// Settings that devices keep as lines of keys and values: NTP and dial-up, commands 29 and 36.
#pragma once

#include "config/config_call.h"
#include "qvnet/service_config.h"

uint32_t GetNtpCfg(const CConfigCall& call, QVNET_NTP_CFG& config);
uint32_t SetNtpCfg(const CConfigCall& call, const QVNET_NTP_CFG& config);

uint32_t GetDialCfg(const CConfigCall& call, QVNET_DIAL_CFG& config);
uint32_t SetDialCfg(const CConfigCall& call, const QVNET_DIAL_CFG& config);
