// The alarms of a device as messages, and its GPS reports.
#pragma once

#include <cstdint>

#include "api/api_server.h"
#include "qvnet/alarm_messages.h"

class CMessageApiServer : public CApiServer<CMessageApiServer> {
  public:
    void SetDVRMessCallBack(MessageCallBack cbMessage, void* pUser);
    void SetDVRMessCallBackEx(int32_t lLoginID, MessageCallBack cbMessage, void* pUser, int32_t bEnable);
    int32_t StartListen(int32_t lLoginID);
    int32_t StartListenEx(int32_t lLoginID);
    int32_t StopListen(int32_t lLoginID);
    void SetSubcribeGPSCallBack(GpsCallBack cbGps, void* pUser);
    int32_t SubcribeGPS(int32_t lLoginID, int32_t bSubscribe, uint32_t dwValueA, uint32_t dwValueB);
};
