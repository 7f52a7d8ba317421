// The states of a device's alarm inputs and outputs. All functions return 0 or the reason of their failure.
#pragma once

#include <array>
#include <cstdint>

#include "qvnet/alarm_io.h"

// One byte for each input or output: 0 or 1; 2 where there is none, and where a state is to stay as it is.
using CIoStates = std::array<uint8_t, 20>;

// Operations 0, 1 and 5 read the states; 2, 3 and 6 write them.
uint32_t AlarmDeployRequest(int32_t nLoginID, uint8_t nOperation, CIoStates& states, uint32_t nWaitMs = 0);
uint32_t AlarmOutOnOffRequest(int32_t nLoginID, uint8_t nOperation, const CIoStates& states, uint32_t nWaitMs = 0);

// See QVNET_QueryIOControlState and QVNET_IOControl.
uint32_t QueryIOControlState(int32_t nLoginID, int32_t nType, void* pRecords, uint32_t nSize, uint32_t* pnCount,
                             uint32_t nWaitMs);
uint32_t IOControl(int32_t nLoginID, int32_t nType, const void* pRecords, uint32_t nSize);
