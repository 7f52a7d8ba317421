#include "device/requests/alarm_subscriptions.h"

#include <array>

#include "device/endpoint/login_callbacks.h"
#include "device/requests/control_requests.h"
#include "protocol/alarm_messages.h"
#include "runtime/byte_writer.h"
#include "runtime/error_codes.h"

namespace {

using Record = std::array<uint8_t, 16>;

Record MakeRecord(bool bOn, uint8_t nClass, uint32_t nMask = 0) {
    return {bOn ? kSubscribeAlarms : kUnsubscribeAlarms, nClass, 0, static_cast<uint8_t>(nMask >> 16),
            static_cast<uint8_t>(nMask)};
}

}  // namespace

uint32_t SubscribeToAlarms(int32_t nLoginID) {
    const auto endpoint = CApiCommMdl::Find(nLoginID);
    if (!endpoint) return QVNET_ERROR_INVALID_HANDLE;
    return TryWithParam(*endpoint, &LoginParam::bAlarmSubscribed, true,
                        [=] { return AlarmEventRequest(nLoginID, MakeRecord(true, kAllAlarmsClass)); });
}

uint32_t SubscribeToAnalytics(int32_t nLoginID) {
    const auto endpoint = CApiCommMdl::Find(nLoginID);
    if (!endpoint) return QVNET_ERROR_INVALID_HANDLE;
    const Record record = MakeRecord(true, kAnalyticsClass, endpoint->GetLoginParam(&LoginParam::nAnalyticsAlarms));
    return TryWithParam(*endpoint, &LoginParam::bAlarmSubscribed, true, [&] {
        return TryWithParam(*endpoint, &LoginParam::bAnalyticsListen, true,
                            [&] { return AlarmEventRequest(nLoginID, record); });
    });
}

void RenewAlarmSubscriptions(const CApiCommMdl& endpoint) {
    const LoginParam param = endpoint.GetLoginParam();
    if (!param.bAlarmSubscribed) return;
    AlarmEventRequest(endpoint.GetLoginID(), MakeRecord(true, kAllAlarmsClass, param.nAnalyticsAlarms));
    if (!endpoint.GetLoginParam(&LoginParam::bAnalyticsListen)) return;
    AlarmEventRequest(endpoint.GetLoginID(), MakeRecord(true, kAnalyticsClass, param.nAnalyticsAlarms));
}

uint32_t SetAnalyticsMask(int32_t nLoginID, uint32_t nMask) {
    const auto endpoint = CApiCommMdl::Find(nLoginID);
    if (!endpoint) return QVNET_ERROR_INVALID_HANDLE;
    const bool bSubscribed = endpoint->ChangeLoginParam([nMask](LoginParam& param) {
        param.nAnalyticsAlarms = nMask;
        return param.bAlarmSubscribed;
    });
    return bSubscribed ? AlarmEventRequest(nLoginID, MakeRecord(true, kAllAlarmsClass, nMask)) : kSuccess;
}

uint32_t SubscribeToGps(int32_t nLoginID, bool bOn, uint32_t nValueA, uint32_t nValueB) {
    Record record = MakeRecord(bOn, kGpsClass);
    CFieldWriter words(record.data(), record.size());
    words.U32At(8, nValueB);
    words.U32At(12, nValueA);
    return AlarmEventRequest(nLoginID, record);
}

uint32_t SendIvaSubscribe(int32_t nLoginID, uint8_t nSubType, EDebugKind eKind) {
    const auto endpoint = eKind == kNoDebug ? CApiCommMdl::FindToStop(nLoginID) : CApiCommMdl::Find(nLoginID);
    if (!endpoint) return QVNET_ERROR_INVALID_HANDLE;
    Record record = MakeRecord(eKind != kNoDebug, kAnalyticsDebugClass);
    record[2] = nSubType;
    const uint32_t nError = TryWithParam(*endpoint, &LoginParam::nDebugKind, uint32_t{eKind},
                                         [&] { return AlarmEventRequest(nLoginID, record); });
    if (nError == kSuccess && eKind == kNoDebug) endpoint->AwaitEvent();
    return nError;
}
