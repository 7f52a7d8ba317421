// When and how the channels record: command 5.
#pragma once

#include "config/config_call.h"
#include "qvnet/record_config.h"

uint32_t GetRecordCfg(const CConfigCall& call, std::span<QVNET_RECORD_CFG> configs);
uint32_t SetRecordCfg(const CConfigCall& call, std::span<const QVNET_RECORD_CFG> configs);
