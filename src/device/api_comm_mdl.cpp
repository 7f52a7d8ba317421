#include "device/api_comm_mdl.h"

#include "device/control_requests.h"
#include "device/sdk_device_info.h"
#include "framework/sdk_data_center.h"
#include "protocol/control_messages.h"
#include "runtime/callback_slots.h"
#include "runtime/callback_threads.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

CRefPtr<CApiCommMdl> CApiCommMdl::Find(int32_t nLoginID) {
    return CSDKDataCenter::GetInstance().GetApiCommMdl(nLoginID).Cast<CApiCommMdl>();
}

CPduRef CApiCommMdl::Request(const CPduRef& request) {
    if (!Address(*request)) return nullptr;
    if (request->GetTimeout() == 0) {
        request->SetTimeout(static_cast<int32_t>(CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime));
    }
    return SendPduSync(request);
}

void CApiCommMdl::Post(const CPduRef& request) {
    if (Address(*request)) PostPdu(request);
}

// Names the device's connection as the destination. False when nothing can be sent.
bool CApiCommMdl::Address(CoreFrame::CInnerProtocolStack& request) const {
    if (request.GetPduKind() != 1) return false;
    // These open the connection.
    if (dynamic_cast<CDvripLogin*>(&request) || dynamic_cast<CDDNSRequest*>(&request)) return true;
    std::string strDevice = CSDKDataCenter::GetInstance().GetDeviceCommTag(m_nLoginID);
    if (strDevice.empty()) return false;
    request.AddDstCommMdl(std::move(strDevice));
    return true;
}

LoginParam CApiCommMdl::GetLoginParam() const {
    std::lock_guard lock(m_paramMutex);
    return m_param;
}

std::optional<uint32_t> CApiCommMdl::GetAlarmSubscription() const {
    std::lock_guard lock(m_paramMutex);
    return m_param.bAlarmSubscribed ? std::optional(m_param.nAnalyticsAlarms) : std::nullopt;
}

uint32_t CApiCommMdl::AlarmEventRequest(std::span<const uint8_t, 16> request) {
    return ::AlarmEventRequest(m_nLoginID, request);
}

// --- What the device says unasked. Each message has a row here.

struct CApiCommMdl::Row {
    const char* szProtocol;
    int32_t nKind;
    int32_t nCommand;
    void (CApiCommMdl::*pHandler)(const CPduRef& pdu);
};

void CApiCommMdl::DealPdu(const CPduRef& pdu) {
    static constexpr Row kRows[] = {
        {"kodvrip", 0, CDevStatusAck::kCommand, &CApiCommMdl::OnAlarmState},
    };
    const std::string strProtocol = pdu->GetProtocolType();
    const std::string strCommand = pdu->GetCmdId();
    for (const Row& row : kRows) {
        if (row.szProtocol != strProtocol || row.nKind != pdu->GetPduKind()) continue;
        if (std::to_string(row.nCommand) == strCommand) return (this->*row.pHandler)(pdu);
    }
}

void CApiCommMdl::Tell(std::function<void()> event) {
    CCallbackThreads::Events().Post(m_nLoginID, [self = CRefPtr(this), event = std::move(event)] {
        if (!self->m_bStopped) event();
    });
}

void CApiCommMdl::OnAlarmState(const CPduRef& pdu) {
    constexpr uint8_t kHeartbeat = 0;
    const auto answer = pdu.Cast<CDevStatusAck>();
    const auto record = CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(m_nLoginID);
    const auto callback = CSDKDataCenterEx::GetInstance().GetCallback(kHeartbeatCallback);
    if (!answer || !record || answer->m_nType != kHeartbeat || !callback) return;
    Tell([nLoginID = m_nLoginID, record, callback] {
        callback(nLoginID, record->GetTarget().strAddress.c_str(), record->GetInfo(kInfoSerialNumber).c_str());
    });
}
