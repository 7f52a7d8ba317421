// Where recordings are stored: commands 15 and 31.
#pragma once

#include "config/config_call.h"
#include "qvnet/storage_config.h"

uint32_t GetStorePositionCfg(const CConfigCall& call, QVNET_STORE_POSITION_CFG& config);
uint32_t SetStorePositionCfg(const CConfigCall& call, const QVNET_STORE_POSITION_CFG& config);

uint32_t GetChannelStorePositionCfg(const CConfigCall& call, std::span<QVNET_CHANNEL_STORE_POSITION> configs);
uint32_t SetChannelStorePositionCfg(const CConfigCall& call, std::span<const QVNET_CHANNEL_STORE_POSITION> configs);
