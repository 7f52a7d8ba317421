// Settings without a name that devices keep as bytes: commands 4, 10, 16, 21, 22 and 71.
#pragma once

#include "config/config_call.h"
#include "qvnet/numbered_config.h"

uint32_t GetConfig04(const CConfigCall& call, QVNET_CONFIG04& config);
uint32_t SetConfig04(const CConfigCall& call, const QVNET_CONFIG04& config);

uint32_t GetConfig10(const CConfigCall& call, QVNET_CONFIG10& config);
uint32_t SetConfig10(const CConfigCall& call, const QVNET_CONFIG10& config);

uint32_t GetConfig16L4(const CConfigCall& call, QVNET_CONFIG16_L4& config);
uint32_t SetConfig16L4(const CConfigCall& call, const QVNET_CONFIG16_L4& config);

uint32_t GetConfig16L10(const CConfigCall& call, QVNET_CONFIG16_L10& config);
uint32_t SetConfig16L10(const CConfigCall& call, const QVNET_CONFIG16_L10& config);

uint32_t GetConfig16L11(const CConfigCall& call, QVNET_CONFIG16_L11& config);
uint32_t SetConfig16L11(const CConfigCall& call, const QVNET_CONFIG16_L11& config);

uint32_t GetConfig21(const CConfigCall& call, QVNET_CONFIG21& config);
uint32_t SetConfig21(const CConfigCall& call, const QVNET_CONFIG21& config);

uint32_t GetConfig22(const CConfigCall& call, QVNET_CONFIG22& config);
uint32_t SetConfig22(const CConfigCall& call, const QVNET_CONFIG22_ENTRY& entry);

uint32_t SetConfig71(const CConfigCall& call, const QVNET_CONFIG71& config);
