#include "device/endpoint/alarm_state.h"

#include "device/endpoint/analytics_alarms.h"
#include "device/endpoint/analytics_debug.h"
#include "device/endpoint/login_callbacks.h"
#include "device/endpoint/sdk_device_info.h"
#include "protocol/alarm_messages.h"
#include "runtime/memory_pool.h"

bool CAlarmStateListener::OnMessage(const CoreFrame::CPduRef& message) {
    if (const auto event = message.Cast<CDevAlarmEventAck>()) {
        OnAlarmEvent(*event);
    } else if (const auto state = message.Cast<CDevStatusAck>()) {
        OnAlarmState(*state);
    } else {
        return false;
    }
    return true;
}

CAlarmStateListener::Device CAlarmStateListener::FindDevice() const {
    return CSDKDeviceInfo::Find(m_endpoint.GetLoginID());
}

void CAlarmStateListener::OnAlarmState(const CDevStatusAck& state) {
    constexpr uint8_t kHeartbeat = 0;
    const Device device = FindDevice();
    if (!device) return;
    if (state.m_nType == kHeartbeat && FindCallback(m_endpoint, kHeartbeatCallback)) {
        m_backlog.Tell(0, [this, device] {
            CallApplication(m_endpoint, kHeartbeatCallback,
                            m_endpoint.GetLoginParam(&LoginParam::strDeviceAddress).c_str(),
                            device->GetInfo(kInfoSerialNumber).c_str());
        });
    }
    if (!m_endpoint.GetLoginParam(&LoginParam::bAlarmListen)) return;
    TellMessage(MakeStateMessage(state, *device), device, &LoginParam::bAlarmListen);
}

void CAlarmStateListener::OnAlarmEvent(const CDevAlarmEventAck& event) {
    const Device device = FindDevice();
    const auto extension = event.GetExtBuffer();
    if (!device || extension.empty()) return;
    const uint8_t nClass = event.m_nClass;
    if (nClass == kAnalyticsDebugClass) CopyAlarmRecord(m_endpoint, m_backlog, event);  // has its own subscription
    if (!m_endpoint.GetLoginParam(&LoginParam::bAlarmSubscribed)) return;
    if (nClass == kGpsClass) return OnGpsReport(event);

    auto message = MakeEventMessage(event, *device);
    const auto record = message ? extension : extension.first(0);
    TellMessage(std::move(message), device, &LoginParam::bAlarmSubscribed);
    if (nClass == kAnalyticsClass || nClass == kAnalyticsStaffClass || nClass == kAnalyticsPlateClass) {
        m_endpoint.GetListener<CAnalyticsAlarmListener>().DealPic(record, 0, event.m_nByte13, true);
    }
}

void CAlarmStateListener::OnGpsReport(const CDevAlarmEventAck& event) {
    constexpr uint8_t kReport = 2;
    const auto info = event.m_nByte8 == kReport ? ParseCommaList(event.GetExtBuffer()) : std::nullopt;
    if (!info) return;
    m_backlog.Tell(sizeof(*info), [this, info] {
        if (m_endpoint.GetLoginParam(&LoginParam::bAlarmSubscribed)) CallApplication(m_endpoint, kGpsCallback, *info);
    });
}

void CAlarmStateListener::TellMessage(std::optional<CAlarmMessage> message, const Device& device,
                                      bool LoginParam::*pFlag) {
    if (!message) return;
    const CPooledBytes payload(message->payload);
    m_backlog.Tell(payload.size(), [this, nCode = message->nCode, payload, device, pFlag] {
        const auto callback = FindCallback(m_endpoint, kMessageCallback);
        if (!callback || !m_endpoint.GetLoginParam(pFlag)) return;
        callback(nCode, m_endpoint.GetLoginID(), payload.data(), static_cast<uint32_t>(payload.size()),
                 m_endpoint.GetLoginParam(&LoginParam::strDeviceAddress).c_str(),
                 static_cast<int32_t>(device->GetTarget().nPort));
    });
}
