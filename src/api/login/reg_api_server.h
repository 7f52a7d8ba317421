// Logins, and how connections to devices behave.
#pragma once

#include <cstdint>

#include "api/api_server.h"
#include "qvnet/login.h"

class CRegApiServer : public CApiServer<CRegApiServer> {
  public:
    int32_t Login(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                  DeviceInfo* pInfo, int32_t* pnError);
    int32_t LoginEx(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                    int32_t nLoginKind, const char* szExtra, DeviceInfo* pInfo, int32_t* pnError);
    int32_t Login_V30(const LoginRequestV30* pRequest, LoginErrorInfo* pError, DeviceInfoV30* pInfo, uint32_t nWaitMs);
    int32_t Logout(int32_t lLoginID);

    void SetAutoReconnect(ReconnectCallBack pCallBack, void* pUser);
    void SetHeartBeatCallBack(HeartBeatCallBack pCallBack, void* pUser);
    void SetSubconnCallBack(SubConnCallBack pCallBack, void* pUser);
    void SetConnectTime(uint32_t nWaitTime, uint32_t nTryTimes);
    void SetNetworkParam(const NetworkParam* pParam);

    int32_t ListenServer(const char* szLocalIP, uint16_t nPort, ServiceCallBack pCallBack, void* pUser);
    int32_t StopListenServer(int32_t lServerID);

    int32_t GetDVRIPByResolveSvr(const char* szServerIP, uint16_t nServerPort, const char* szDevName,
                                 uint16_t nNameLength, char* szDevIP);
};
