#include "qvnet/f6_events.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "api/f6/f6_exports.h"
#include "api/pager.h"
#include "device/endpoint/login_callbacks.h"
#include "device/endpoint/sdk_device_info.h"
#include "f6/event_messages.h"
#include "runtime/public_time.h"

namespace {

constexpr uint32_t kSubscriptionWaitMs = 3000;

uint32_t Attach(int32_t lLoginID, const F6_ALARM_SUBSCRIBE* pSubscribe) {
    if (const uint32_t nError = CCommonF6ApiServer::CheckF6(lLoginID, kF6EventManager, QVNET_ERROR_NOT_SUPPORTED)) {
        return nError;
    }
    if (!pSubscribe) return QVNET_ERROR_PARAMETER;
    const auto endpoint = CApiCommMdl::Find(lLoginID);
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!endpoint || !device) return QVNET_ERROR_INVALID_HANDLE;
    CF6EventAttach message(CCommonF6ApiServer::IsSupportF6(lLoginID, kF6VideoAnalyse));
    message.m_pInput = pSubscribe;
    int32_t nId = 0;
    const uint32_t nError = TryWithParam(*endpoint, &LoginParam::bF6EventsStopped, false, [&] {
        return CallF6(lLoginID, message, "eventManager.attach", nId, -1, kSubscriptionWaitMs);
    });
    if (nError == kSuccess) device->SetF6Subscription(static_cast<uint32_t>(nId));
    return nError;
}

uint32_t Detach(int32_t lLoginID) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    const auto nId = static_cast<int32_t>(device ? device->GetF6Subscription() : 0);
    CF6EventDetach message;
    message.m_pInput = &nId;
    const uint32_t nError = CallF6(lLoginID, message, "eventManager.detach", -1, kSubscriptionWaitMs);
    if (const auto endpoint = CApiCommMdl::FindToStop(lLoginID)) {
        if (nError == kSuccess) endpoint->ChangeLoginParam([](LoginParam& param) { param.bF6EventsStopped = true; });
        endpoint->AwaitEvent();
    }
    return nError;
}

uint32_t QueryAlarms(int32_t lLoginID, const F6_ALARM_CONDITION& condition, std::span<F6_ALARM_INFO> alarms,
                     size_t& nCount, uint32_t nWaitMs) {
    constexpr size_t kMaxPage = 32;
    const size_t nPage = std::min(alarms.size(), kMaxPage);
    CF6AlarmQuery query{condition.nChannel, condition.nAlarmType, static_cast<int32_t>(nPage),
                        MakeTime64(condition.stStartTime, kLocalZone), MakeTime64(condition.stEndTime, kLocalZone)};
    CF6QueryAlarm message;
    message.m_pInput = &query;
    std::memset(alarms.data(), 0, alarms.size_bytes());

    CPager<F6_ALARM_INFO> pager({.nPageSize = nPage, .nFullPage = 1}, [&](CPage<F6_ALARM_INFO>& page) {
        const uint32_t nError = FetchF6Page(lLoginID, message, "eventManager.queryEventList", page, nWaitMs);
        // The next page begins a second after the last event, if that lies within what is left of the period.
        page.bLast = message.m_nLastTime < query.nBeginTime || message.m_nLastTime >= query.nEndTime - 1;
        if (!page.bLast) query.nBeginTime = message.m_nLastTime + 1;
        return nError;
    });
    return pager.Fill(alarms, nCount);
}

template <class Message, class Function>
int32_t Download(int32_t lLoginID, const ALARM_FILE_DOWNLOAD* pFile, CCallbackSlot<Function> slot, Function cbData,
                 void* pUser) {
    constexpr uint32_t kWaitMs = 6000;
    return WithF6(lLoginID, [&] {
        if (!pFile) return ToResult(QVNET_ERROR_PARAMETER);
        if (const uint32_t nError = SetLoginOrSharedCallback(lLoginID, slot, cbData, pUser)) return ToResult(nError);
        Message message;
        message.m_pInput = pFile;
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, Message::kMethod, -1, kWaitMs);
    });
}

}  // namespace

int32_t QVNET_F6_SetAlarmUpCallback(int32_t lLoginID, F6AlarmCallBack cbAlarm, void* pUser) {
    return Report([=] { return SetLoginOrSharedCallback(lLoginID, kF6AlarmCallback, cbAlarm, pUser); });
}
int32_t QVNET_F6_SetAlarmVideoCallback(int32_t lLoginID, F6AlarmVideoCallBack cbVideo, void* pUser) {
    return Report([=] { return SetLoginOrSharedCallback(lLoginID, kF6VideoCallback, cbVideo, pUser); });
}
int32_t QVNET_F6_SetAlarmPictureCallback(int32_t lLoginID, F6AlarmPictureCallBack cbPicture, void* pUser) {
    return Report([=] { return SetLoginOrSharedCallback(lLoginID, kF6PictureCallback, cbPicture, pUser); });
}

int32_t QVNET_F6_ListenAlarm(int32_t lLoginID, const F6_ALARM_SUBSCRIBE* pSubscribe) {
    return Report([=] { return Attach(lLoginID, pSubscribe); }, kClearLastError);
}
int32_t QVNET_F6_StopListenAlarm(int32_t lLoginID) {
    return ApiCall([=] {
        if (!CApiCommMdl::FindToStop(lLoginID)) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        return WithF6(lLoginID, [=] { return ToResult(Detach(lLoginID), kClearLastError); });
    });
}

int32_t QVNET_F6_QueryAlarm(int32_t lLoginID, const F6_ALARM_CONDITION* pCondition, F6_ALARM_INFO* pAlarms,
                            int32_t nMaxCount, int32_t* pnCount, uint32_t nWait) {
    size_t nCount = 0;
    const int32_t nResult = WithF6(lLoginID, [&] {
        if (!pCondition || !pAlarms || nMaxCount < 0) return ToResult(QVNET_ERROR_PARAMETER);
        const std::span alarms(pAlarms, static_cast<size_t>(nMaxCount));
        return ToResult(QueryAlarms(lLoginID, *pCondition, alarms, nCount, nWait), kClearLastError);
    });
    if (pnCount) *pnCount = static_cast<int32_t>(nCount);
    return nResult;
}

int32_t QVNET_F6_DownloadAlarmVideo(int32_t lLoginID, const ALARM_FILE_DOWNLOAD* pFile,
                                    F6AlarmVideoDownloadCallBack cbVideo, void* pUser) {
    return Download<CF6DownAlarmVideo>(lLoginID, pFile, kF6VideoDownloadCallback, cbVideo, pUser);
}
int32_t QVNET_F6_DownloadAlarmPicture(int32_t lLoginID, const ALARM_FILE_DOWNLOAD* pFile,
                                      F6AlarmPictureCallBack cbPicture, void* pUser) {
    return Download<CF6DownAlarmPic>(lLoginID, pFile, kF6PictureDownloadCallback, cbPicture, pUser);
}

int32_t QVNET_F6_GetAlarmCaps(int32_t lLoginID, int32_t nChannel, ALARM_TYPE_CAPS* pCaps, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        CF6GetAlarmCaps message;
        message.m_pInput = &nChannel;
        return ReadF6(lLoginID, message, "eventManager.getEventTypes", pCaps, nWait);
    });
}
