#include "device/endpoint/alarm_state.h"

#include "device/endpoint/api_comm_mdl.h"
#include "device/endpoint/sdk_device_info.h"
#include "runtime/callback_slots.h"

bool CAlarmStateListener::OnMessage(const CoreFrame::CPduRef& message) {
    const auto state = message.Cast<CDevStatusAck>();
    if (state) OnAlarmState(*state);
    return !state.IsNull();
}

void CAlarmStateListener::OnAlarmState(const CDevStatusAck& state) {
    constexpr uint8_t kHeartbeat = 0;
    const int32_t nLoginID = m_endpoint.GetLoginID();
    const auto record = CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(nLoginID);
    const auto callback = CSDKDataCenterEx::GetInstance().GetCallback(kHeartbeatCallback);
    if (!record || state.m_nType != kHeartbeat || !callback) return;
    m_endpoint.Tell([nLoginID, record, callback] {
        callback(nLoginID, record->GetTarget().strAddress.c_str(), record->GetInfo(kInfoSerialNumber).c_str());
    });
}
