// The disks of F6 devices: states of the table in dev_state.cpp.
#pragma once

#include <vector>

#include "config/state/device_query.h"
#include "qvnet/disk_state.h"

// What was found before a failure stands in the structure.
uint32_t QueryF6Disks(const CDeviceQuery& query, QVNET_DISK_STATE& state);
// How many of its entries, which are partitions, each disk has.
uint32_t QueryF6Partitions(const CDeviceQuery& query, std::vector<int32_t>& partitions);

uint32_t QueryStorageHealth(const CDeviceQuery& query);
