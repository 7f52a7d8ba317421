// What the connection to a device knows of it.
#pragma once

#include <cstdint>
#include <string>

#include "device/connection/reverse_device.h"
#include "protocol/login_kinds.h"

struct CDeviceCommInfo {
    // From the login. For the kinds from 10 on the address is the device's serial, unless the service has found its
    // address: then the kind is 0 from there on.
    std::string strAddress;
    uint32_t nPort = 0;
    uint32_t nLoginKind = QVNET_LOGIN_ADDRESS;
    int32_t nLoginId = 0;

    // From the device's answer.
    uint32_t nSessionId = 0;
    uint32_t nChannelCount = 0;
    uint32_t nVersion = 0;  // of its frames
    uint32_t nDeviceType = 0;
    std::string strSerial;
    bool bQuick = false;      // media connections come with the first live view; else with the login
    bool bClaimWait = false;  // they have to wait until the device has confirmed them

    // Of a device that has opened the connection itself.
    int32_t nListenServerId = 0;
    CRegistration registration;
};
