#include "qvnet/p2p_service.h"

#include "api/p2p/p2p_api_server.h"
#include "api/settings/common_f5_api_server.h"
#include "f5/p2p_service.h"
#include "transport/p2p_connection.h"

int32_t QVNET_GetP2PDevState(const char* szSerial, char* szState, int32_t nSize) {
    return Forward<&CP2PApiServer::GetP2PDevState>(szSerial, szState, nSize);
}

void QVNET_P2PSetStateCallBack(P2PStateCallBack pCallBack, void* pUser, uint32_t nPeriod) {
    Forward<&CP2PApiServer::P2PSetStateCallBack>(pCallBack, pUser, nPeriod);
}

int32_t QVNET_P2PListen(const char* szSerial) {
    return Forward<&CP2PApiServer::P2PListen>(szSerial);
}

int32_t QVNET_P2PStopListen(const char* szSerial, int32_t bStopAll) {
    return Forward<&CP2PApiServer::P2PStopListen>(szSerial, bStopAll);
}

int32_t QVNET_SetYRServer(const char* szServer, uint16_t nPort, int32_t nValue, int32_t) {
    return Report([&] { return UdxEngineInit(szServer, nPort, nValue) == 0 ? kSuccess : QVNET_ERROR_NO_ANSWER; },
                  kClearLastError);
}

int32_t QVNET_GetP2PNetState(int32_t lLoginID, int32_t lPlayHandle, int32_t* pnState, int32_t* pnSecondState) {
    return Forward<&CP2PApiServer::GetP2PNetState>(lLoginID, lPlayHandle, pnState, pnSecondState);
}

int32_t QVNET_GetP2PSeviceCfg(int32_t lLoginID, QVNET_P2P_SERVICE_CFG* pConfig) {
    return GetF5<CJsonP2PService>(lLoginID, pConfig, {.nWaitMs = 5000});
}
int32_t QVNET_SetP2PSeviceCfg(int32_t lLoginID, const QVNET_P2P_SERVICE_CFG* pConfig) {
    return SetF5<CJsonP2PService>(lLoginID, pConfig, {.nWaitMs = 5000});
}
