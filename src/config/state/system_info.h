// What a device can do, as far as the library puts it together from several answers.
#pragma once

#include "config/state/device_query.h"
#include "qvnet/system_info.h"

// Whether the device's disks have partitions. Its buffer isn't used.
uint32_t QueryPartitions(const CDeviceQuery& query, QVNET_PARTITION_ABILITY& ability);
