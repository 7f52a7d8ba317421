// States that devices tell as texts: lists of records and fields with separators between them. They are in the table of
// dev_state.cpp.
#pragma once

#include "config/state/device_query.h"
#include "qvnet/device_state.h"

uint32_t QueryAccountAddresses(const CDeviceQuery& query);
uint32_t QueryLanguages(const CDeviceQuery& query, QVNET_LANGUAGE_LIST& list);
uint32_t QueryTextPair(const CDeviceQuery& query, QVNET_TEXT_PAIR& pair);
uint32_t QueryStateList(const CDeviceQuery& query, QVNET_STATE_LIST& list);
uint32_t QuerySnapAbility(const CDeviceQuery& query, QVNET_SNAP_ABILITY& ability);

// The texts themselves; all are false for a text that is malformed.
bool ParseStateList(std::string_view strText, QVNET_STATE_LIST& list);
bool ParseSnapAbility(std::string_view strText, QVNET_SNAP_ABILITY& ability);
