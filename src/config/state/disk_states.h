// The disks of a device and what is recorded on them: states of the table in dev_state.cpp.
#pragma once

#include <optional>

#include "config/state/device_query.h"
#include "qvnet/disk_state.h"

// Asks an F6 device in its own way.
uint32_t QueryDiskState(const CDeviceQuery& query);
uint32_t QueryDiskList(const CDeviceQuery& query, QVNET_DISK_STATE& state);
uint32_t QueryRecordTimes(const CDeviceQuery& query);

// What a device's commands call an entry of its disk state. Nothing when it has no such entry, or doesn't tell which.
std::optional<uint32_t> FindPartition(int32_t nLoginID, int32_t nEntry);
