// The accounts of a device (0xA6), which it lists and changes.
#pragma once

#include <string>
#include <vector>

#include "simulator/simulated_device.h"

// Each record is its text: "id:name:memo", "id:name:rights:memo", "id:name:password:group:rights:memo[:flag]".
struct CDeviceAccounts {
    std::vector<std::string> rights;
    std::vector<std::string> groups;
    std::vector<std::string> users;
    bool bFlag = false;       // users have the seventh field; a change with the wrong number of fields is refused
    bool bLongNames = false;  // it tells that names may have 16 bytes

    // The device keeps a copy, and changes that.
    void Teach(CSimulatedDevice& device) const;
};
