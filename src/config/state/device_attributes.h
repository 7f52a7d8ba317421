// What a device is and what its parts can do: states of the table in dev_state.cpp.
#pragma once

#include "config/state/device_query.h"
#include "qvnet/device_state.h"

uint32_t QueryItems(const CDeviceQuery& query, QVNET_DEV_ITEM_LIST& list);
uint32_t QueryAttributes(const CDeviceQuery& query, QVNET_DEV_ATTRIBUTE& attributes);
uint32_t QueryDspAbility(const CDeviceQuery& query, QVNET_DSP_ABILITY& ability);
uint32_t QueryTalkFormats(const CDeviceQuery& query, QVNET_CHANNEL_TALK_LIST& list);
