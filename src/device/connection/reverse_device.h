// Devices that open their connections themselves: what a listening server gives to the module of such a device.
#pragma once

#include <cstdint>
#include <string>

#include "transport/sdk_clients.h"

// What a device tells of itself with each connection. Its texts are the device's own words.
struct CRegistration {
    std::string strAddress;
    uint32_t nPort = 0;
    uint32_t nValue = 0;    // mostly the number of its channels; the application gets it as it is
    std::string strSerial;  // at most 31 characters
};

class IReverseDevice {
  public:
    static constexpr uint8_t kMainType = 1;

    virtual ~IReverseDevice() = default;
    virtual bool IsThere() const { return true; }  // false once its main link, or any other, is lost
    // Takes a connection over, and becomes its listener. The first one is the main link. The channel of a further one
    // counts from 1; 0 is any.
    virtual void SetReverseClient(int32_t nServerId, const CRegistration& registration,
                                  const AX_OS::CRefPtr<CSDKTcpClient>& link, uint8_t nLinkType, uint16_t nChannel) = 0;
};
