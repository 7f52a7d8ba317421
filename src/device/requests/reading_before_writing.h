// The question before a change of a setting, whose answer tells what has to stay.
//
// A device that doesn't answer it may never do so, and yet take the change. Or it has only paused, and would lose all
// that the change doesn't know. What tells the two apart is asked once for each setting of a login:
//
//     the question ──> its serial number ──> the question again, shortly ──> it never answers that
//                              │
//                              └─ silence: it has paused, and nothing may be written
//
// A device that has never told its serial number is only asked again.
// One that has told the setting before, in this login, can do so again: without its answer nothing may be written.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "device/endpoint/sdk_device_info.h"

// The function asks and waits so many milliseconds at most, and returns 0 or its failure. So does this one. The name is
// that of the setting, in any form.
uint32_t ReadBeforeWriting(int32_t nLoginID, CSDKDeviceInfo& device, const std::string& strSetting, uint32_t nWaitMs,
                           const std::function<uint32_t(uint32_t nWaitMs)>& ask, bool& bPaused);
