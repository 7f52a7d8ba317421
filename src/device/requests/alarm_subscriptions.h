// Subscriptions to what a device reports in alarm events. They return as the functions in device_requests.h do, as soon
// as the request is written: devices don't say whether they agree.
//
// What lets the events through to the application is switched on before the request goes out, or the first would be
// lost, and gets its former value when that fails.
#pragma once

#include <cstdint>

#include "device/endpoint/analytics_debug.h"

class CApiCommMdl;

uint32_t SubscribeToAlarms(int32_t nLoginID);
uint32_t SubscribeToAnalytics(int32_t nLoginID);
// After a reconnection: repeats what the login has subscribed to.
void RenewAlarmSubscriptions(const CApiCommMdl& endpoint);
// Keeps the mask, and tells it to a device that has been subscribed to.
uint32_t SetAnalyticsMask(int32_t nLoginID, uint32_t nMask);
uint32_t SubscribeToGps(int32_t nLoginID, bool bOn, uint32_t nValueA, uint32_t nValueB);
// kNoDebug ends the subscription.
uint32_t SendIvaSubscribe(int32_t nLoginID, uint8_t nSubType, EDebugKind eKind);
