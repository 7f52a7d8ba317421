#include "device/endpoint/api_comm_mdl.h"

#include <algorithm>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/alarm_subscriptions.h"
#include "device/requests/login_caps.h"
#include "framework/sdk_data_center.h"
#include "protocol/control_messages.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

CRefPtr<CApiCommMdl> CApiCommMdl::Find(int32_t nLoginID) {
    return CSDKDataCenter::GetInstance().GetApiCommMdl(nLoginID).Cast<CApiCommMdl>();
}

CRefPtr<CApiCommMdl> CApiCommMdl::FindToStop(int32_t nLoginID) {
    auto endpoint = Find(nLoginID);
    if (!endpoint && nLoginID > 0) {
        CSDKDataCenter::GetInstance().AwaitLoginEnd(nLoginID);
        CCallbackThreads::Events().AwaitRunning(nLoginID);
    }
    return endpoint;
}

CPduRef CApiCommMdl::Request(const CPduRef& request) {
    if (!Address(*request)) return nullptr;
    if (request->GetTimeout() == 0) {
        const uint32_t nWaitMs = CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime;
        request->SetTimeout(static_cast<int32_t>(std::min<uint32_t>(nWaitMs, INT32_MAX)));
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

void CApiCommMdl::RenewAlarms() {
    RenewAlarmSubscriptions(*this);
}

// The device counts anew. An id of another connection would keep the values coming after the last stop.
void CApiCommMdl::OnDeviceLost() {
    ChangeLoginParam([](LoginParam& param) { param.sensorSubscriptions.clear(); });
}

void CApiCommMdl::OnSessionOver() {
    for (const auto& pListener : m_listeners)
        pListener->OnSessionOver();
}

void CApiCommMdl::OnDeviceBack(const CDeviceEvent& device) {
    const auto record = CSDKDeviceInfo::Find(m_nLoginID);
    if (!record) return;
    // A host name may have another address than before.
    if (record->GetTarget().nLoginType <= QVNET_LOGIN_ADDRESS_OLD) {
        ChangeLoginParam([&](LoginParam& param) { param.strDeviceAddress = device.strAddress; });
    }
    QueryIdentity(m_nLoginID, device, *record);
}

// --- What the device says unasked

void CApiCommMdl::DealPdu(const CPduRef& pdu) {
    for (const auto& pListener : m_listeners) {
        if (pListener->OnMessage(pdu)) return;
    }
}

void CApiCommMdl::Stop() {
    m_bStopped = true;
    for (const auto& pListener : m_listeners)
        pListener->Stop();
}

void CApiCommMdl::AwaitEvent() const {
    CCallbackThreads::Events().AwaitRunning(m_nLoginID);
}

bool CApiCommMdl::Tell(std::function<void()> event, CCallbackThreads::ELimit eLimit) {
    std::function<void()> unlessStopped = [self = CRefPtr(this), event = std::move(event)] {
        if (!self->m_bStopped) event();
    };
    return CCallbackThreads::Events().Post(m_nLoginID, std::move(unlessStopped), eLimit);
}
