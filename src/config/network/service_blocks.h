// Addresses that devices keep as bytes: the sniffer and command 34.
#pragma once

#include "config/config_call.h"
#include "qvnet/service_config.h"

uint32_t GetSnifferCfg(const CConfigCall& call, QVNET_SNIFFER_CFG& config);
uint32_t SetSnifferCfg(const CConfigCall& call, const QVNET_SNIFFER_CFG& config);

uint32_t GetConfig34(const CConfigCall& call, QVNET_CFG_34& config);
uint32_t SetConfig34(const CConfigCall& call, const QVNET_CFG_34& config);
