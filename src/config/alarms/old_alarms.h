// The alarms of devices with a protocol version of 2 or less. They have no schedules, and two blocks with a few fields
// of each handler: one with a record for each input, and one with a record for each channel that three alarms share.
#pragma once

#include <cstdint>
#include <span>

#include "config/config_call.h"
#include "qvnet/alarm_config.h"

// What an alarm has in its block.
struct COldAlarm;
extern const COldAlarm kOldAlarm243, kOldAlarm246, kOldAlarm247, kOldAlarm248;

// For the inputs or channels from call.nFirst on. All return 0 or QVNET_ERROR_FAILED.
uint32_t GetOldAlarms(const CConfigCall& call, const COldAlarm& alarm, std::span<QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t GetOldAlarms(const CConfigCall& call, const COldAlarm& alarm, std::span<QVNET_REGION_CHANNEL_CFG> entries);
uint32_t SetOldAlarms(const CConfigCall& call, const COldAlarm& alarm,
                      std::span<const QVNET_ALARM_CHANNEL_CFG> entries);
uint32_t SetOldAlarms(const CConfigCall& call, const COldAlarm& alarm,
                      std::span<const QVNET_REGION_CHANNEL_CFG> entries);
