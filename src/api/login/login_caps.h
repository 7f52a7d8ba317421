// What the library asks a device right after it has accepted a login.
#pragma once

#include <cstdint>

#include "device/endpoint/sdk_device_info.h"
#include "protocol/login_messages.h"
#include "qvnet/login.h"

// Fills the login's record, and the information for the application unless it is null. What the device doesn't tell
// stays as it is: it may be an old one. The last error stays, too.
void QueryLoginCaps(int32_t nLoginID, const CDvripLoginAck& answer, CSDKDeviceInfo& device, DeviceInfoV30* pInfo);
