// Serial ports (0x20 and "devComm") and tunnels (0x44) that send back what is written to them.
#pragma once

#include <cstdint>
#include <string>

#include "simulator/simulated_device.h"

class CEchoChannels {
  public:
    static void Teach(CSimulatedDevice& device);

    // Data that the device sends by itself, for CSimulatedDevice::Push.
    static CDeviceFrame SerialData(uint8_t nPort, std::string strData);
    static CDeviceFrame TunnelData(uint8_t nTunnel, std::string strData);
    static CFrames F6Data(int nPort, const std::string& strData);
};
