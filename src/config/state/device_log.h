// The log of a device. See qvnet/device_log.h; both functions return 0 or the reason of their failure.
#pragma once

#include <cstdint>

#include "qvnet/device_log.h"

uint32_t QueryLogEx(int32_t nLoginID, uint32_t nLogType, void* pBuffer, uint32_t nSize, uint32_t* pnReturned,
                    const uint32_t* pnOptions, uint32_t nWaitMs);
uint32_t QueryDeviceLog(int32_t nLoginID, const DeviceLogCondition* pCondition, DeviceLogRecord* pRecords,
                        uint32_t nSize, uint32_t* pnCount, uint32_t nWaitMs);
