#include "api/alarms/message_api_server.h"

#include "device/endpoint/login_callbacks.h"
#include "device/requests/alarm_subscriptions.h"
#include "device/requests/device_status.h"

void CMessageApiServer::SetDVRMessCallBack(MessageCallBack cbMessage, void* pUser) {
    CSDKDataCenterEx::GetInstance().SetCallback(kMessageCallback, cbMessage, pUser);
}

void CMessageApiServer::SetDVRMessCallBackEx(int32_t lLoginID, MessageCallBack cbMessage, void* pUser,
                                             int32_t bEnable) {
    if (lLoginID > 0) SetLoginOrSharedCallback(lLoginID, kMessageCallback, bEnable != 0 ? cbMessage : nullptr, pUser);
}

int32_t CMessageApiServer::StartListen(int32_t lLoginID) {
    constexpr int32_t kAllStates = 0;
    if (lLoginID <= 0) return 0;
    const auto endpoint = CApiCommMdl::Find(lLoginID);
    if (!endpoint) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    endpoint->ChangeLoginParam([](LoginParam& param) { param.bAlarmListen = true; });
    return ToResult(QueryDevStatus(lLoginID, kAllStates));
}

int32_t CMessageApiServer::StartListenEx(int32_t lLoginID) {
    return lLoginID > 0 ? ToResult(SubscribeToAlarms(lLoginID)) : 0;
}

int32_t CMessageApiServer::StopListen(int32_t lLoginID) {
    const auto endpoint = CApiCommMdl::FindToStop(lLoginID);
    if (!endpoint) return 0;
    endpoint->ChangeLoginParam(
        [](LoginParam& param) { param.bAlarmListen = param.bAlarmSubscribed = param.bAnalyticsListen = false; });
    endpoint->AwaitEvent();
    return 1;
}

void CMessageApiServer::SetSubcribeGPSCallBack(GpsCallBack cbGps, void* pUser) {
    CSDKDataCenterEx::GetInstance().SetCallback(kGpsCallback, cbGps, pUser);
}

int32_t CMessageApiServer::SubcribeGPS(int32_t lLoginID, int32_t bSubscribe, uint32_t dwValueA, uint32_t dwValueB) {
    if (lLoginID <= 0) return 0;
    if (!CApiCommMdl::Find(lLoginID)) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    return SubscribeToGps(lLoginID, bSubscribe != 0, dwValueA, dwValueB) == kSuccess ? 1 : ToResult(QVNET_ERROR_FAILED);
}
