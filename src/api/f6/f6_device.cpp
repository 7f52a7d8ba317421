#include "qvnet/f6_device.h"

#include "api/f6/common_f6_api_server.h"

int32_t QVNET_F6_GetGlobalCaps(int32_t lLoginID, F6_GLOBAL_CAPS* pCaps, uint32_t nWait) {
    return Forward<&CCommonF6ApiServer::GetGlobalCaps>(lLoginID, pCaps, nWait);
}

int32_t QVNET_F6_QueryOptionCmp(int32_t lLoginID, const SYS_OPTION_CMP_INFO* pInfo) {
    return Forward<&CCommonF6ApiServer::QueryOptionCmp>(lLoginID, pInfo);
}
