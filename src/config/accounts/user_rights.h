// The table of rights in a login's record, which some configuration commands check before they ask the device.
#pragma once

#include <cstdint>

#include "device/endpoint/sdk_device_info.h"

void AllowAllRights(CSDKDeviceInfo& device);
// Fills the table from the device's accounts: a right that the device lists and the login's user lacks is denied.
// Returns 0 or why they can't be read; then the table stays as it was.
uint32_t GetUserRights(int32_t nLoginID, CSDKDeviceInfo& device);
