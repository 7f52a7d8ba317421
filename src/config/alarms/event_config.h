// Events and audio detection: commands 25 and 30.
#pragma once

#include "config/config_call.h"
#include "qvnet/event_config.h"

uint32_t GetEventCfg25(const CConfigCall& call, QVNET_EVENT_CFG& config);
uint32_t SetEventCfg25(const CConfigCall& call, const QVNET_EVENT_CFG& config);

uint32_t GetAudioDetectCfg(const CConfigCall& call, QVNET_AUDIO_DETECT_CFG& config);
uint32_t SetAudioDetectCfg(const CConfigCall& call, const QVNET_AUDIO_DETECT_CFG& config);
