// What a device is, its clock, and its transfer policy: commands 1, 8 and 18.
#pragma once

#include "config/config_call.h"
#include "qvnet/system_config.h"

uint32_t GetGeneralCfg(const CConfigCall& call, QVNET_GENERAL_CFG& config);
uint32_t SetGeneralCfg(const CConfigCall& call, const QVNET_GENERAL_CFG& config);

uint32_t GetDevTimeCfg(const CConfigCall& call, QVNET_TIME& config);
uint32_t SetDevTimeCfg(const CConfigCall& call, const QVNET_TIME& config);

uint32_t GetTransferPolicyCfg(const CConfigCall& call, QVNET_TRANSFER_POLICY& config);
uint32_t SetTransferPolicyCfg(const CConfigCall& call, const QVNET_TRANSFER_POLICY& config);
