// What each type of QVNET_ControlDevice does.
#pragma once

#include <cstdint>

// Returns 0 or the reason of the failure.
uint32_t ControlDevice(int32_t nLoginID, int32_t nType, void* pParam, uint32_t nWaitMs);
