// A decoder that gives back what it was told to show: sources by output or screen and by window, scenes and plans by
// screen. What was never set is answered with empty "params". It must live as long as the device is asked.
#pragma once

#include <map>
#include <mutex>
#include <string>

#include "simulator/simulated_device.h"

class CVideoWall {
  public:
    explicit CVideoWall(CSimulatedDevice& device);

  private:
    void Keep(CSimulatedDevice& device, const char* szGet, const char* szSet);
    void SetWindows(CJsonView call);

    std::mutex m_mutex;
    std::map<std::string, CJson> m_params;  // of the answers, by method and place
};
