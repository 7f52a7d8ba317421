#include "media/sessions/trans_comm_mdl.h"

#include <atomic>
#include <bitset>
#include <utility>

#include "device/endpoint/api_comm_mdl.h"
#include "device/endpoint/sdk_device_info.h"
#include "framework/sdk_data_center.h"
#include "message/inner_messages.h"
#include "protocol/control_messages.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

namespace {

bool IsChannelRequest(const CPduRef& request) {
    return request.Cast<CTunnelProto>() || request.Cast<CDevSerial>() || request.Cast<CInterF6CommData>() ||
           request.Cast<CInterF6OpenComm>() || request.Cast<CInterF6CloseComm>();
}

}  // namespace

CTransCommMdl::CTransCommMdl(int32_t nHandle, int32_t nLoginID) : CSDKMediaMdl(nHandle, nLoginID) {
    static std::atomic<uint8_t> nNextNumber{0};
    m_param.tunnel.nNumber = nNextNumber++;
}

std::vector<CRefPtr<CTransCommMdl>> CTransCommMdl::FindTunnels(int32_t nLoginID) {
    std::vector<CRefPtr<CTransCommMdl>> tunnels;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return tunnels;
    for (const int32_t nHandle : device->GetCommModules(kSerialModule)) {
        auto channel = CSDKDataCenter::GetInstance().GetHandleCommMdl(kSerialModule, nHandle).Cast<CTransCommMdl>();
        if (channel && channel->GetTransParam().eKind == TransParam::kTunnel) tunnels.push_back(std::move(channel));
    }
    return tunnels;
}

TransParam CTransCommMdl::GetTransParam() const {
    std::lock_guard lock(m_paramMutex);
    return m_param;
}

bool CTransCommMdl::BecomeTunnel() {
    static std::mutex choosing;  // or two new tunnels could find the same number free
    std::lock_guard lock(choosing);
    std::bitset<256> taken;
    for (const auto& other : FindTunnels(GetLoginId()))
        taken.set(other->GetTransParam().tunnel.nNumber);
    if (taken.all()) return false;
    ChangeTransParam([&](TransParam& param) {
        while (taken[param.tunnel.nNumber])
            ++param.tunnel.nNumber;
        param.eKind = TransParam::kTunnel;
    });
    return true;
}

CPduRef CTransCommMdl::DealApiRequest(const CPduRef& request, bool) {
    return IsChannelRequest(request) ? SendToDevice(request, true) : nullptr;
}

RequestGateway CTransCommMdl::GetGateway() {
    return [this](const CPduRef& request) { return DealApiRequest(request, true); };
}

void CTransCommMdl::DealPdu(const CPduRef& pdu) {
    if (const auto tunnel = pdu.Cast<CTunnelProtoAck>()) {
        Tell(&TransParam::pTunnelCallback, pdu, tunnel->GetExtBuffer());
    } else if (const auto serial = pdu.Cast<CDevSerialAck>()) {
        Tell(&TransParam::pSerialCallback, pdu, serial->GetExtBuffer());
    } else if (const auto message = pdu.Cast<CInterF6CommData>()) {
        Tell(&TransParam::pSerialCallback, pdu, message->GetTailData());
    }
}

void CTransCommMdl::Tell(TransDataCallBack TransParam::*pCallback, const CPduRef& pdu, std::span<const uint8_t> data) {
    // The queue counts only its events, and ten thousand of the largest frames would be gigabytes.
    constexpr size_t kMostWaitingBytes = 32 << 20;
    const TransParam param = GetTransParam();
    const auto apiMdl = CApiCommMdl::Find(GetLoginId());
    if (data.empty() || !(param.*pCallback) || !apiMdl) return;
    const auto event = [this, self = CRefPtr(this), pdu, data, pFunction = param.*pCallback, pUser = param.pUser] {
        m_nWaitingBytes -= data.size();
        if (const CCallbackGate::CPass pass{GetGate()}) {
            pFunction(GetLoginId(), GetModuleId(), data.data(), static_cast<uint32_t>(data.size()), pUser);
        }
    };
    if ((m_nWaitingBytes += data.size()) > kMostWaitingBytes || !apiMdl->Tell(event)) m_nWaitingBytes -= data.size();
}
