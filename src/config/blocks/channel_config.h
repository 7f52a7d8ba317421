// The channels and their streams: commands 3 and 13.
#pragma once

#include "config/config_call.h"
#include "qvnet/channel_config.h"

uint32_t GetChannelCfg(const CConfigCall& call, std::span<QVNET_CHANNEL_CFG> configs);
uint32_t SetChannelCfg(const CConfigCall& call, std::span<const QVNET_CHANNEL_CFG> configs);

uint32_t GetConfig13(const CConfigCall& call, std::span<QVNET_CONFIG13> configs);
uint32_t SetConfig13(const CConfigCall& call, std::span<const QVNET_CONFIG13> configs);
