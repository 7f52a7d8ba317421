// The disks of a device and what is recorded on them: states of the table in dev_state.cpp.
#pragma once

#include "config/state/device_query.h"
#include "qvnet/disk_state.h"

// Asks an F6 device in its own way.
uint32_t QueryDiskState(const CDeviceQuery& query);
uint32_t QueryDiskList(const CDeviceQuery& query, QVNET_DISK_STATE& state);
uint32_t QueryRecordTimes(const CDeviceQuery& query);
