// The network settings: command 2.
#pragma once

#include "config/config_call.h"
#include "qvnet/network_config.h"

uint32_t GetNetCfg(const CConfigCall& call, QVNET_NET_CFG& config);
uint32_t SetNetCfg(const CConfigCall& call, const QVNET_NET_CFG& config);
