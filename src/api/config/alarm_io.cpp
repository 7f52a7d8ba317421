#include "qvnet/alarm_io.h"

#include "api/api_server.h"
#include "config/state/alarm_io.h"

int32_t QVNET_QueryIOControlState(int32_t lLoginID, int32_t nType, void* pRecords, uint32_t nSize, uint32_t* pnCount,
                                  uint32_t nWait) {
    return Report([&] { return QueryIOControlState(lLoginID, nType, pRecords, nSize, pnCount, nWait); });
}

int32_t QVNET_IOControl(int32_t lLoginID, int32_t nType, const void* pRecords, uint32_t nSize) {
    return Report([&] { return IOControl(lLoginID, nType, pRecords, nSize); });
}
