#include "qvnet/network_access.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/network_access.h"

int32_t QVNET_Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo) {
    return GetF5<CJosnDevEnable>(lLoginID, pInfo);
}
