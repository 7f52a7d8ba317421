// Settings without a name that devices keep as texts: commands 11, 12, 14, 19 and 33.
#pragma once

#include "config/config_call.h"
#include "qvnet/numbered_config.h"

uint32_t GetConfig11(const CConfigCall& call, QVNET_CONFIG11& config);
uint32_t SetConfig11(const CConfigCall& call, const QVNET_CONFIG11& config);

uint32_t GetConfig12(const CConfigCall& call, QVNET_CONFIG12& config);
uint32_t SetConfig12(const CConfigCall& call, const QVNET_CONFIG12& config);

uint32_t GetConfig14(const CConfigCall& call, QVNET_CONFIG14& config);
uint32_t SetConfig14(const CConfigCall& call, const QVNET_CONFIG14& config);

uint32_t GetConfig19(const CConfigCall& call, QVNET_CONFIG19& config);
uint32_t SetConfig19(const CConfigCall& call, const QVNET_CONFIG19& config);

uint32_t GetConfig33(const CConfigCall& call, QVNET_CFG_33& config);
uint32_t SetConfig33(const CConfigCall& call, const QVNET_CFG_33& config);
