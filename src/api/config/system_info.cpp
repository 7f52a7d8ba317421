#include "qvnet/system_info.h"

#include "api/api_server.h"
#include "config/dev_config_converter.h"

int32_t QVNET_QuerySystemInfo(int32_t lLoginID, int32_t nType, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                              uint32_t nWait) {
    return Report(
        [&] { return CDevConfigConverter::QuerySystemInfo(lLoginID, nType, pBuffer, dwSize, pdwReturned, nWait); },
        kClearLastError);
}
