// The disks of a device as its control commands see them: their identifiers, and whether they can be divided. The
// commands themselves are answered by every simulated device, and refused with CDisturbance::refusal.
#pragma once

#include <cstdint>
#include <vector>

#include "simulator/simulated_device.h"

class CDeviceDisks {
  public:
    // One entry of the disk state for each identifier, behind a head of 144 or 288 bytes.
    static void List(CSimulatedDevice& device, const std::vector<uint32_t>& partitions, size_t nHead = 144);
    // 0 for disks that can't be divided.
    static void AllowPartitions(CSimulatedDevice& device, int nMost);
};
