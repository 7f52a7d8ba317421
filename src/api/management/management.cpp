#include "qvnet/management.h"

#include "api/management/man_api_server.h"

int32_t QVNET_Init(DisConnectCallBack pCallBack, void* pUser) {
    return Forward<&CManApiServer::Init>(pCallBack, pUser);
}

int32_t QVNET_InitEx(DisConnectCallBack pCallBack, void* pUser, const char* szServer, uint32_t nPort) {
    return Forward<&CManApiServer::InitEx>(pCallBack, pUser, szServer, nPort);
}

void QVNET_Cleanup(void) {
    Forward<&CManApiServer::Cleanup>();
}

uint32_t QVNET_GetLastError(void) {
    return Forward<&CManApiServer::GetLastError>();
}

uint32_t QVNET_GetSDKVersion(void) {
    return Forward<&CManApiServer::GetSDKVersion>();
}

int32_t QVNET_SDKSwitch(const SDKSwitchInfo* pSwitches) {
    return Forward<&CManApiServer::SDKSwitch>(pSwitches);
}
