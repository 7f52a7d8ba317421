#include "qvnet/device_state.h"

#include <span>

#include "api/api_server.h"
#include "config/dev_config_converter.h"
#include "device/requests/control_requests.h"
#include "device/requests/device_status.h"

int32_t QVNET_QueryDevState(int32_t lLoginID, uint32_t dwType, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                            uint32_t nWait) {
    return Report(
        [&] { return CDevConfigConverter::QueryDevState(lLoginID, dwType, pBuffer, dwSize, pdwReturned, nWait); },
        kClearLastError);
}

int32_t QVNET_QueryRecordState(int32_t lLoginID, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                               uint32_t nWait) {
    return Report([&] {
        constexpr int32_t kRecordStates = 99;
        if (pdwReturned) *pdwReturned = 0;
        if (!pBuffer || !pdwReturned) return QueryDevStatus(lLoginID, kRecordStates, nWait);
        return QueryDevStatus(lLoginID, kRecordStates, {static_cast<uint8_t*>(pBuffer), dwSize}, *pdwReturned, nWait);
    });
}

int32_t QVNET_SetupRecordState(int32_t lLoginID, const void* pStates, uint32_t dwLength) {
    return Report([&] {
        return RecordControlRequest(lLoginID, std::span(static_cast<const uint8_t*>(pStates), pStates ? dwLength : 0));
    });
}
