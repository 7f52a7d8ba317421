// Further settings that devices have for each channel: commands 17, 20, 24 and 35.
#pragma once

#include "config/config_call.h"
#include "qvnet/channel_config.h"

uint32_t GetConfig17(const CConfigCall& call, std::span<QVNET_CONFIG17> configs);
uint32_t SetConfig17(const CConfigCall& call, std::span<const QVNET_CONFIG17> configs);

uint32_t GetConfig20(const CConfigCall& call, std::span<QVNET_CONFIG20> configs);
uint32_t SetConfig20(const CConfigCall& call, std::span<const QVNET_CONFIG20> configs);

uint32_t GetConfig24(const CConfigCall& call, std::span<QVNET_CONFIG24> configs);
uint32_t SetConfig24(const CConfigCall& call, std::span<const QVNET_CONFIG24> configs);

uint32_t GetConfig35(const CConfigCall& call, std::span<QVNET_CFG_35> configs);
uint32_t SetConfig35(const CConfigCall& call, std::span<const QVNET_CFG_35> configs);

// The device's record of one channel, from the structure alone and with every text terminated.
std::vector<uint8_t> BuildConfig35Record(const QVNET_CFG_35& config);
