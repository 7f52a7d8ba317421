// The disks of F6 devices: states of the table in dev_state.cpp.
#pragma once

#include "config/state/device_query.h"
#include "qvnet/disk_state.h"

// What was found before a failure stands in the structure.
uint32_t QueryF6Disks(const CDeviceQuery& query, QVNET_DISK_STATE& state);
// The number of its entries, which are partitions.
uint32_t CountF6Disks(const CDeviceQuery& query, size_t& nCount);

uint32_t QueryStorageHealth(const CDeviceQuery& query);
