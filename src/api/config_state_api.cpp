// The exported functions that ask a device about itself.
#include <span>

#include "api/config_api_server.h"
#include "config/dev_config_converter.h"
#include "config/device_log.h"
#include "device/control_requests.h"
#include "device/device_status.h"
#include "qvnet/device_state.h"
#include "qvnet/system_info.h"

int32_t QVNET_QueryDevState(int32_t lLoginID, uint32_t dwType, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                            uint32_t nWait) {
    return ReportAlways(
        [&] { return CDevConfigConverter::QueryDevState(lLoginID, dwType, pBuffer, dwSize, pdwReturned, nWait); });
}

int32_t QVNET_QuerySystemInfo(int32_t lLoginID, int32_t nType, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                              uint32_t nWait) {
    return ReportAlways(
        [&] { return CDevConfigConverter::QuerySystemInfo(lLoginID, nType, pBuffer, dwSize, pdwReturned, nWait); });
}

int32_t QVNET_QueryRecordState(int32_t lLoginID, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                               uint32_t nWait) {
    return Report([&] {
        constexpr int32_t kRecordStates = 99;
        if (!pBuffer || !pdwReturned) return QueryDevStatus(lLoginID, kRecordStates, nWait);
        return QueryDevStatus(lLoginID, kRecordStates, {static_cast<uint8_t*>(pBuffer), dwSize}, *pdwReturned, nWait);
    });
}

int32_t QVNET_SetupRecordState(int32_t lLoginID, const void* pStates, uint32_t dwLength) {
    return Report([&] {
        return RecordControlRequest(lLoginID, std::span(static_cast<const uint8_t*>(pStates), pStates ? dwLength : 0));
    });
}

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
