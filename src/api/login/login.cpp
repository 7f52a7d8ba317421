#include "qvnet/login.h"

#include "api/login/reg_api_server.h"

int32_t QVNET_Login(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                    DeviceInfo* pInfo, int32_t* pnError) {
    return Forward<&CRegApiServer::Login>(szDevIP, nDevPort, szUserName, szPassword, pInfo, pnError);
}

int32_t QVNET_LoginEx(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                      int32_t nLoginKind, const char* szExtra, DeviceInfo* pInfo, int32_t* pnError) {
    return Forward<&CRegApiServer::LoginEx>(szDevIP, nDevPort, szUserName, szPassword, nLoginKind, szExtra, pInfo,
                                            pnError);
}

int32_t QVNET_Login_V30(const LoginRequestV30* pRequest, LoginErrorInfo* pError, DeviceInfoV30* pInfo, uint32_t nWait) {
    return Forward<&CRegApiServer::Login_V30>(pRequest, pError, pInfo, nWait);
}

int32_t QVNET_Logout(int32_t lLoginID) {
    return Forward<&CRegApiServer::Logout>(lLoginID);
}

void QVNET_SetAutoReconnect(ReconnectCallBack pCallBack, void* pUser) {
    Forward<&CRegApiServer::SetAutoReconnect>(pCallBack, pUser);
}

void QVNET_SetHeartBeatCallBack(HeartBeatCallBack pCallBack, void* pUser) {
    Forward<&CRegApiServer::SetHeartBeatCallBack>(pCallBack, pUser);
}

void QVNET_SetSubconnCallBack(SubConnCallBack pCallBack, void* pUser) {
    Forward<&CRegApiServer::SetSubconnCallBack>(pCallBack, pUser);
}

void QVNET_SetConnectTime(uint32_t nWaitTime, uint32_t nTryTimes) {
    Forward<&CRegApiServer::SetConnectTime>(nWaitTime, nTryTimes);
}

void QVNET_SetNetworkParam(const NetworkParam* pParam) {
    Forward<&CRegApiServer::SetNetworkParam>(pParam);
}

int32_t QVNET_ListenServer(const char* szLocalIP, uint16_t nPort, int32_t, ServiceCallBack pCallBack, void* pUser) {
    return Forward<&CRegApiServer::ListenServer>(szLocalIP, nPort, pCallBack, pUser);
}

int32_t QVNET_StopListenServer(int32_t lServerID) {
    return Forward<&CRegApiServer::StopListenServer>(lServerID);
}

int32_t QVNET_GetDVRIPByResolveSvr(const char* szServerIP, uint16_t nServerPort, const char* szDevName,
                                   uint16_t nNameLength, const char*, uint16_t, char* szDevIP) {
    return Forward<&CRegApiServer::GetDVRIPByResolveSvr>(szServerIP, nServerPort, szDevName, nNameLength, szDevIP);
}

int32_t QVNET_GetIPByDDNSID(const char*, void*, void*, void*, void*, void*, void*) {
    return 0;
}
