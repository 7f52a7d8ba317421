// What the library asks a device right after it has accepted a login, and what of that it asks again.
#pragma once

#include <cstdint>

#include "device/endpoint/sdk_device_info.h"
#include "message/inner_messages.h"
#include "protocol/login_messages.h"
#include "qvnet/login.h"

// Fills the login's record, and the information for the application unless it is null. What the device doesn't tell
// stays as it is: it may be an old one.
void QueryLoginCaps(int32_t nLoginID, const CDvripLoginAck& answer, CSDKDeviceInfo& device, DeviceInfoV30* pInfo);

// Asks for the alarm inputs that a busy device hasn't told the login. True when it is still busy; a device that answers
// everything else counts as one that never tells them.
bool MayHaveUntoldInputs(int32_t nLoginID, CSDKDeviceInfo& device);

// For whoever can do nothing without F6. A device that was busy during the login is asked once more, and waited for.
// What it doesn't answer then counts as a no until the next reconnection, and a refusal for half a minute.
bool SpeaksF6(int32_t nLoginID, CSDKDeviceInfo& device);
bool HasF6Group(int32_t nLoginID, CSDKDeviceInfo& device, int32_t nGroup);

// After a reconnection: who is there now, and with which software? The device is only asked what it has answered
// before, and when it keeps silent, the application doesn't wait for long. One that was gone during the login is asked
// for its alarm inputs, too.
void QueryIdentity(int32_t nLoginID, const CDeviceEvent& event, CSDKDeviceInfo& device);
