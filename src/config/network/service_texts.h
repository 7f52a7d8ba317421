// Servers that devices keep as texts: auto-register, the server account and DNS, commands 23, 27 and 28.
#pragma once

#include "config/config_call.h"
#include "qvnet/service_config.h"

uint32_t GetAutoRegisterCfg(const CConfigCall& call, QVNET_AUTO_REGISTER& config);
uint32_t SetAutoRegisterCfg(const CConfigCall& call, const QVNET_AUTO_REGISTER& config);

uint32_t GetConfig27(const CConfigCall& call, QVNET_SERVER_ACCOUNT_CFG& config);
uint32_t SetConfig27(const CConfigCall& call, const QVNET_SERVER_ACCOUNT_CFG& config);

uint32_t GetDnsCfg(const CConfigCall& call, QVNET_DNS_CFG& config);
uint32_t SetDnsCfg(const CConfigCall& call, const QVNET_DNS_CFG& config);
