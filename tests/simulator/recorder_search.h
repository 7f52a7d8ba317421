// The search for cameras that a recorder runs (0x90): after its start the recorder sends what it has found.
#pragma once

#include <string>
#include <vector>

#include "simulator/simulated_device.h"

class CRecorderSearch {
  public:
    // Each result is the body of one frame, which has 168 bytes when all is well.
    static void Teach(CSimulatedDevice& device, std::vector<std::string> results);
};
