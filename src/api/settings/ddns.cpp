#include "qvnet/ddns.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/ddns.h"

int32_t QVNET_DdnsRegister(int32_t lLoginID, const DDNS_REGISTER_CFG* pConfig) {
    return SetF5<CJsonDdnsRegister>(lLoginID, pConfig);
}
int32_t QVNET_GetDdnsState(int32_t lLoginID, DDNS_STATE_INFO* pInfo) {
    return GetF5<CJsonDdnsState>(lLoginID, pInfo);
}
