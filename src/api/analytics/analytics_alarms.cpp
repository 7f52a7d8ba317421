#include "qvnet/analytics_alarms.h"

#include "api/api_server.h"
#include "device/endpoint/login_callbacks.h"
#include "device/requests/alarm_subscriptions.h"

namespace {

template <class Function>
int32_t Listen(int32_t lLoginID, CCallbackSlot<Function> slot, Function cbAlarm, void* pUser) {
    return Report([=] {
        const uint32_t nError = SetLoginOrSharedCallback(lLoginID, slot, cbAlarm, pUser);
        if (nError != kSuccess) return nError;
        // Where the device is offline, its reconnection subscribes. That may be right now, so this comes first.
        const auto endpoint = cbAlarm ? CApiCommMdl::Find(lLoginID) : nullptr;
        if (endpoint) {
            endpoint->ChangeLoginParam(
                [](LoginParam& param) { param.bAlarmSubscribed = param.bAnalyticsListen = true; });
        }
        QVNET_IVA_StartListen(lLoginID);
        return kSuccess;
    });
}

}  // namespace

int32_t QVNET_IVA_StartListen(int32_t lLoginID) {
    return lLoginID > 0 ? Report([=] { return SubscribeToAnalytics(lLoginID); }) : 0;
}

int32_t QVNET_IVA_SubcribleAlarmInfo(int32_t lLoginID, uint32_t dwMask) {
    return Report([=] { return SetAnalyticsMask(lLoginID, dwMask); });
}

int32_t QVNET_IVA_ListenAlarmATMIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kAtmAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmSSBIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kSsbAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmAtmSsbIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kAtmSsbAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmBZSIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kBzsAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmFaceIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kFaceAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmPlateIdIDVR(int32_t lLoginID, IvaPlateAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kPlateAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmParkingIDVR(int32_t lLoginID, IvaParkingAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kParkingAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmStaffCountIDVR(int32_t lLoginID, IvaStaffAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kStaffAlarmCallback, cbAlarm, pUser);
}
int32_t QVNET_IVA_ListenAlarmIvaDVR(int32_t lLoginID, IvaDvrAlarmCallBack cbAlarm, void* pUser) {
    return Listen(lLoginID, kDvrAlarmCallback, cbAlarm, pUser);
}

int32_t QVNET_IVA_SetAlarmUpVideoIDVR(int32_t lLoginID, IvaAlarmVideoCallBack cbVideo, void* pUser) {
    return Report([=] {
        return lLoginID > 0 ? SetLoginOrSharedCallback(lLoginID, kAlarmVideoCallback, cbVideo, pUser)
                            : QVNET_ERROR_INVALID_HANDLE;
    });
}
