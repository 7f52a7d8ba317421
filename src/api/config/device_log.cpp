#include "qvnet/device_log.h"

#include "api/api_server.h"
#include "config/state/device_log.h"

int32_t QVNET_QueryLog(int32_t lLoginID, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait) {
    return QVNET_QueryLogEx(lLoginID, 0, pBuffer, dwSize, pdwReturned, nullptr, nWait);
}

int32_t QVNET_QueryLogEx(int32_t lLoginID, uint32_t nLogType, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                         const uint32_t* pdwOptions, uint32_t nWait) {
    return Report([&] { return QueryLogEx(lLoginID, nLogType, pBuffer, dwSize, pdwReturned, pdwOptions, nWait); });
}

int32_t QVNET_QueryDeviceLog(int32_t lLoginID, const DeviceLogCondition* pCondition, DeviceLogRecord* pRecords,
                             uint32_t dwSize, uint32_t* pnCount, uint32_t nWait) {
    return Report([&] { return QueryDeviceLog(lLoginID, pCondition, pRecords, dwSize, pnCount, nWait); });
}
