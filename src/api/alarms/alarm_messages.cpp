#include "qvnet/alarm_messages.h"

#include "api/alarms/message_api_server.h"

void QVNET_SetDVRMessCallBack(MessageCallBack cbMessage, void* pUser) {
    Forward<&CMessageApiServer::SetDVRMessCallBack>(cbMessage, pUser);
}
void QVNET_SetDVRMessCallBackEx(int32_t lLoginID, MessageCallBack cbMessage, void* pUser, int32_t bEnable) {
    Forward<&CMessageApiServer::SetDVRMessCallBackEx>(lLoginID, cbMessage, pUser, bEnable);
}

int32_t QVNET_StartListen(int32_t lLoginID) {
    return Forward<&CMessageApiServer::StartListen>(lLoginID);
}
int32_t QVNET_StartListenEx(int32_t lLoginID) {
    return Forward<&CMessageApiServer::StartListenEx>(lLoginID);
}
int32_t QVNET_StopListen(int32_t lLoginID) {
    return Forward<&CMessageApiServer::StopListen>(lLoginID);
}

void QVNET_SetSubcribeGPSCallBack(GpsCallBack cbGps, void* pUser) {
    Forward<&CMessageApiServer::SetSubcribeGPSCallBack>(cbGps, pUser);
}
int32_t QVNET_SubcribeGPS(int32_t lLoginID, int32_t bSubscribe, uint32_t dwValueA, uint32_t dwValueB) {
    return Forward<&CMessageApiServer::SubcribeGPS>(lLoginID, bSubscribe, dwValueA, dwValueB);
}

int32_t QVNET_StartService(uint16_t, const char*, void*, uint32_t, void*) {
    return 0;
}
int32_t QVNET_StopService(int32_t) {
    return 0;
}
