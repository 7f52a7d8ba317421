// Where a device does more with an F5 setting than give back what was set.
#pragma once

#include "simulator/simulated_device.h"

class CF5Habits {
  public:
    // From now on the device
    //   - answers the count of face areas by another name than it was set with,
    //   - finds a plate region that was set with "RegionType" also without it,
    //   - takes an upload command without forgetting the setting of the same name.
    static void Teach(CSimulatedDevice& device);
};
