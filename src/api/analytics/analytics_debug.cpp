#include "qvnet/analytics_debug.h"

#include "api/api_server.h"
#include "device/requests/alarm_subscriptions.h"
#include "runtime/callback_slots.h"

namespace {

int32_t Subscribe(int32_t lLoginID, int32_t nSubType, int32_t bOn, EDebugKind eKind) {
    return Report(
        [=] { return SendIvaSubscribe(lLoginID, static_cast<uint8_t>(nSubType), bOn != 0 ? eKind : kNoDebug); });
}

template <class Function>
void SetCallback(CCallbackSlot<Function> slot, Function cbDebug, void* pUser) {
    ApiCall([=] { CSDKDataCenterEx::GetInstance().SetCallback(slot, cbDebug, pUser); });
}

}  // namespace

int32_t QVNET_IVA_SubcribeAlarmDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn) {
    return Subscribe(lLoginID, nSubType, bOn, kAlarmDebug);
}
int32_t QVNET_IVA_SubcribeAlarmSSBDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn) {
    return Subscribe(lLoginID, nSubType, bOn, kSsbDebug);
}
int32_t QVNET_IVA_SubcribeAlarmBZSDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn) {
    return Subscribe(lLoginID, nSubType, bOn, kBzsDebug);
}
int32_t QVNET_IVA_SubcribeAlarmFaceDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn) {
    return Subscribe(lLoginID, nSubType, bOn, kFaceDebug);
}
int32_t QVNET_IVA_SubcribeAlarmStaffDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn) {
    return Subscribe(lLoginID, nSubType, bOn, kStaffDebug);
}
int32_t QVNET_IVA_SubcribeDebugInfo(int32_t lLoginID, int32_t nSubType, int32_t bOn) {
    return Subscribe(lLoginID, nSubType, bOn, kDebugInfo);
}

void QVNET_IVA_SetSubcribeAlarmDebugCallBack(IvaAlarmDebugCallBack cbDebug, void* pUser) {
    SetCallback(kAlarmDebugCallback, cbDebug, pUser);
}
void QVNET_IVA_SetSubcribeAlarmSSBDebugCallBack(IvaSceneDebugCallBack cbDebug, void* pUser) {
    SetCallback(kSsbDebugCallback, cbDebug, pUser);
}
void QVNET_IVA_SetSubcribeAlarmBZSDebugCallBack(IvaSceneDebugCallBack cbDebug, void* pUser) {
    SetCallback(kBzsDebugCallback, cbDebug, pUser);
}
void QVNET_IVA_SetSubcribeAlarmBZSDebugCallBackEx(IvaSceneDebugCallBackEx cbDebug, void* pUser) {
    SetCallback(kBzsDebugExCallback, cbDebug, pUser);
}
void QVNET_IVA_SetSubcribeAlarmFaceDebugCallBack(IvaSceneDebugCallBack cbDebug, void* pUser) {
    SetCallback(kFaceDebugCallback, cbDebug, pUser);
}
void QVNET_IVA_SetSubcribeAlarmStaffDebugCallBack(IvaStaffDebugCallBack cbDebug, void* pUser) {
    SetCallback(kStaffDebugCallback, cbDebug, pUser);
}
void QVNET_IVA_SetDebugInfoCallBack(IvaDebugInfoCallBack cbDebug, void* pUser) {
    SetCallback(kDebugInfoCallback, cbDebug, pUser);
}

int32_t QVNET_IVA_SetBZSTrackInfoCallBack(int32_t, void*, void*) {
    return 1;
}
