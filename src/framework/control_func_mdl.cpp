#include "framework/control_func_mdl.h"

#include <algorithm>
#include <cinttypes>
#include <iterator>
#include <utility>

#include "framework/filter_func_mdls.h"
#include "framework/sdk_data_center.h"
#include "framework/service_event.h"
#include "protocol/control_messages.h"
#include "protocol/login_kinds.h"
#include "protocol/login_messages.h"
#include "runtime/callback_slots.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;
using std::chrono::milliseconds;

namespace {

using enum CFilterRow::EProtocol;
using enum CFilterRow::EKind;

constexpr CFilterRow kForwarded[] = {
    {kDvrip, kOnlyRequest, CDevPTZControl::kCommand},
    {kDvrip, kOnlyRequest, CInfoRefresh::kCommand},
    {kDvrip, kOnlyRequest, CDevControl::kCommand},
    {kDvrip, kOnlyRequest, CNetKeyControl::kCommand},
    {kDvrip, kOnlyRequest, CDevUpgrage::kCommand},
    {kDvrip, kAnyKind, CTunnelProto::kCommand},
    {kDvrip, kAnyKind, CNVRSearch::kCommand},
    {kDvrip, kAnyKind, CDevUpgrageAck::kCommand},
    {kDvrip, kAnyKind, CRecordControl::kCommand},
    {kInner, kAnyKind, kInterF6OpenComm},
    {kInner, kAnyKind, kInterF6CloseComm},
};

constexpr int32_t kNotConnected = -2;  // the sub id of a login's answer

CSDKDataCenter& DataCenter() {
    return CSDKDataCenter::GetInstance();
}

template <class Function>
CCallbackPair<Function> GetCallback(CCallbackSlot<Function> slot) {
    return CSDKDataCenterEx::GetInstance().GetCallback(slot);
}

CRefPtr<ILoginRecord> GetRecord(int32_t nLoginID) {
    return CSDKDataCenterEx::GetInstance().GetDeviceInfo<ILoginRecord>(nLoginID);
}

}  // namespace

bool CControlFuncMdl::Start() {
    return m_threads.Start() && m_worker.Start("qvnet-control", [this] {
        HandleRecon();
        return onDealBusiness();
    });
}

void CControlFuncMdl::Stop() {
    m_worker.Stop();
    m_threads.Stop();
}

void CControlFuncMdl::DealPdu(const CPduRef& pdu) {
    if (const auto login = pdu.Cast<CDvripLogin>()) {
        Login(login);
    } else if (const auto query = pdu.Cast<CDDNSRequest>()) {
        QueryDDNS(query);
    } else if (const auto offline = pdu.Cast<CInterDeviceDiscon>()) {
        DeviceOffline(offline);
    } else if (const auto connect = pdu.Cast<CInterDeviceConnect>()) {
        DeviceConnect(connect->m_event, connect->GetSrcCommMdl());
    } else if (CFilterRow::Passes(kForwarded, *pdu)) {
        PostPdu(pdu);
    }
}

// --- Opening sessions. The request comes from the login's API endpoint and goes on to the module that will answer it.

void CControlFuncMdl::Login(const CRefPtr<CDvripLogin>& request) {
    const auto apiMdl = FindApiMdl(*request);
    if (!apiMdl) {
        WriteLog("CControlFuncMdl::Login find no Apiunit, birth = %" PRIu64 ".",
                 static_cast<uint64_t>(request->GetBirthTime()));
        return;
    }
    if (!IsRegisteredLogin(request->m_nLoginKind)) {
        return PassOn(request, OpenModule(kDeviceModule, *apiMdl));
    }
    // The device has opened the connection itself, and the request names it by its serial.
    const auto device = DataCenter().GetReverseDevice(request->m_strAddress, false);
    const bool bFound = device && DataCenter().SetDeviceCommTag(apiMdl->GetLoginID(), device->strModule);
    PassOn(request, bFound ? device->strModule : std::string());
}

void CControlFuncMdl::QueryDDNS(const CRefPtr<IDvripRequst>& request) {
    if (const auto apiMdl = FindApiMdl(*request)) PassOn(request, OpenModule(kDDNSModule, *apiMdl));
}

CRefPtr<IApiCommMdl> CControlFuncMdl::FindApiMdl(const IDvripRequst& request) {
    return DataCenter().FindCommMdl(request.GetSrcCommMdl()).Cast<IApiCommMdl>();
}

// Makes the module that connects a login to the outside. Returns its name, empty when it can't be had or the login has
// ended meanwhile.
std::string CControlFuncMdl::OpenModule(EModuleKind eKind, const IApiCommMdl& apiMdl) {
    const auto module = MakeModule(eKind);
    if (!module) return {};
    if (!DataCenter().RegisterCommMdl(module, apiMdl.GetName())) {
        module->Stop();
        return {};
    }
    if (module->Start() && DataCenter().SetDeviceCommTag(apiMdl.GetLoginID(), module->GetName())) {
        return module->GetName();
    }
    DataCenter().UnregisterCommMdl(module->GetName());
    return {};
}

void CControlFuncMdl::PassOn(const CRefPtr<IDvripRequst>& request, const std::string& strModule) {
    if (!strModule.empty()) {
        request->AddDstCommMdl(strModule);
        PostPdu(request);
    } else if (const auto answer = request->CreateAck(kNotConnected)) {
        PostPdu(answer, request);
    }
}

// --- Events of devices

void CControlFuncMdl::DeviceOffline(const Offline& message) {
    const CDeviceEvent& device = message->m_event;
    WriteLog("CControlFuncMdl::DeviceOffline, %s:%d, serial = %s. nId = %d.", device.strAddress.c_str(),
             static_cast<int32_t>(device.nPort), device.strSerial.c_str(), device.nLoginId);
    if (device.nLoginId <= 0) {
        DataCenter().DelReverseDevice(device.strSerial, message->GetSrcCommMdl(), true);
        return DataCenter().AdmitWaitingDevices();
    }
    if (const auto apiMdl = DataCenter().GetApiCommMdl(device.nLoginId)) apiMdl->OnDeviceLost();
    {
        std::lock_guard lock(m_mutex);
        m_lost[device.nLoginId] = {Clock::now() + milliseconds(Intervals().nOfflineHoldMs), message};
    }
    m_worker.Wake();
}

void CControlFuncMdl::DeviceConnect(const CDeviceEvent& device, const std::string& strModule) {
    if (device.nLoginId <= 0) {
        const int32_t nId = device.nListenServerId;
        if (const auto server = DataCenter().GetListenServer(nId)) {
            PostServiceEvent(*server, nId, QVNET_SERVICE_CONNECT, device, strModule);
        }
        return;
    }
    {
        std::lock_guard lock(m_mutex);
        const auto it = m_reconnecting.find(device.nLoginId);
        // Nobody waits for it, or it has been lost again since.
        if (it == m_reconnecting.end() || device.nLosses < it->second.nLosses) return;
        m_reconnecting.erase(it);
        m_refused.erase(device.nLoginId);
    }
    m_threads.Post(device.nLoginId, [this, device] { Restore(device); });
}

// --- Lost sessions

// Takes those whose time has come. Returns how long there is nothing to do.
milliseconds CControlFuncMdl::onDealBusiness() {
    const auto now = Clock::now();
    std::lock_guard lock(m_mutex);
    auto next = m_reconnecting.empty() ? Clock::time_point::max() : m_reconnectTime;
    for (auto it = m_lost.begin(); it != m_lost.end();) {
        auto& [nLoginID, lost] = *it;
        const auto record = GetRecord(nLoginID);
        if (lost.due <= now && record && !record->IsLoginFinished()) {
            lost.due = now + milliseconds(Intervals().nUnfinishedLoginMs);  // the application doesn't know it yet
        }
        if (lost.due > now) {
            next = std::min(next, lost.due);
            ++it;
            continue;
        }
        m_threads.Post(nLoginID, [this, lost = lost] { EndOrReconnect(lost.message, lost.bEventsTold); });
        it = m_lost.erase(it);
    }
    if (!m_refused.empty() && m_refusedTime <= now) {
        for (const auto& [nLoginID, views] : std::exchange(m_refused, {})) {
            if (m_reconnecting.contains(nLoginID)) continue;  // all are asked for when the device is back
            m_threads.Post(nLoginID, [this, nLoginID = nLoginID, views = views] { StartViews(nLoginID, views); });
        }
    }
    if (!m_refused.empty()) next = std::min(next, m_refusedTime);
    if (next == Clock::time_point::max()) return CWorker::kUntilWoken;
    return std::max(std::chrono::ceil<milliseconds>(next - now), milliseconds(0));
}

void CControlFuncMdl::EndOrReconnect(const Offline& message, bool bEventsTold) {
    const CDeviceEvent& device = message->m_event;
    const int32_t nLoginID = device.nLoginId;
    if (!GetRecord(nLoginID)) return;  // the application has logged out
    const auto callback = GetCallback(kDisconnectCallback);
    const bool bReconnect = device.bMayReconnect && GetCallback(kReconnectCallback);
    if (!bReconnect && !bEventsTold) return TellLastEvents(message);
    // A device that has dialled in may be back as soon as its login has ended. That is told behind the loss.
    auto pHold = device.nListenServerId > 0 ? HoldServiceEvents(device.nListenServerId) : nullptr;
    if (!bReconnect && !DataCenter().DelLostLogin(nLoginID)) return;

    CCallbackThreads::Connections().Post(nLoginID, [=, pHold = std::move(pHold)] {
        if (bReconnect ? !GetRecord(nLoginID) : !DataCenter().TakeUntoldLoss(nLoginID)) return;
        if (callback) callback(nLoginID, device.strAddress.c_str(), static_cast<int32_t>(device.nPort));
        WriteLog("CControlFuncMdl::onDealBusiness, After DISCON CALLBACK, %s:%d, serial = %s. nId = %d.",
                 device.strAddress.c_str(), static_cast<int32_t>(device.nPort), device.strSerial.c_str(), nLoginID);
        if (!bReconnect) DataCenter().AdmitWaitingDevices();
    });
    if (!bReconnect) return;
    {
        std::lock_guard lock(m_mutex);
        Reconnecting& entry = m_reconnecting[nLoginID];
        entry = {message->GetSrcCommMdl(), std::max(entry.nLosses, device.nLosses)};
    }
    m_worker.Wake();
}

// Then the login ends: behind the last event, or when the time for them is over.
void CControlFuncMdl::TellLastEvents(const Offline& message) {
    const int32_t nLoginID = message->m_event.nLoginId;
    if (const auto apiMdl = DataCenter().GetApiCommMdl(nLoginID)) apiMdl->OnSessionOver();
    {
        std::lock_guard lock(m_mutex);
        m_lost[nLoginID] = {Clock::now() + milliseconds(Intervals().nLastEventsMs), message, true};
    }
    const auto onLastEvent = [this, nLoginID] {
        {
            std::lock_guard lock(m_mutex);
            const auto it = m_lost.find(nLoginID);
            if (it != m_lost.end()) it->second.due = Clock::now();
        }
        m_worker.Wake();
    };
    if (!CCallbackThreads::Events().Post(nLoginID, onLastEvent, CCallbackThreads::kOwn)) onLastEvent();
    m_worker.Wake();
}

// Every ten seconds all device connections that are down are told to connect again.
void CControlFuncMdl::HandleRecon() {
    std::unique_lock lock(m_mutex);
    const auto now = Clock::now();
    if (m_reconnecting.empty() || now < m_reconnectTime) return;
    m_reconnectTime = now + milliseconds(Intervals().nReconnectMs);
    const auto reconnecting = m_reconnecting;
    lock.unlock();

    for (const auto& [nLoginID, entry] : reconnecting) {
        if (GetRecord(nLoginID)) {
            const CPduRef message(new CInterDeviceReConnect);
            message->AddDstCommMdl(entry.strModule);
            PostPdu(message);
        } else {
            WriteLog(" CControlFuncMdl::HandleRecon, SDKDevInfoRef NULL, drop = %d", nLoginID);
            lock.lock();
            m_reconnecting.erase(nLoginID);
            lock.unlock();
        }
    }
}

// The device is back: asks again for the alarms and live views that the login had from it. The application may already
// have begun something new, which goes on.
void CControlFuncMdl::Restore(const CDeviceEvent& device) {
    const int32_t nLoginID = device.nLoginId;
    for (const int32_t nHandle : device.operations)
        DataCenter().ReleaseHandle(nHandle);
    const auto record = GetRecord(nLoginID);
    if (!record) return;

    const auto apiMdl = DataCenter().GetApiCommMdl(nLoginID);
    if (apiMdl) apiMdl->RenewAlarms();
    StartViews(nLoginID, record->GetCommModules(kLiveViewModule));
    if (apiMdl) apiMdl->OnDeviceBack(device);

    const auto callback = GetCallback(kReconnectCallback);
    CCallbackThreads::Connections().Post(nLoginID, [=] {
        if (!callback || !GetRecord(nLoginID)) return;
        callback(nLoginID, device.strAddress.c_str(), static_cast<int32_t>(device.nPort));
    });
    WriteLog("Reconnect OK %s:%d, nId = %d", device.strAddress.c_str(), static_cast<int32_t>(device.nPort), nLoginID);
}

// One that the device refuses, since it is busy or hasn't noticed the end of the old session, is asked for again until
// it comes. One that it keeps silent about takes seconds: the others follow later, so that the application is told
// soon, and none is asked for again before they have had their turn.
void CControlFuncMdl::StartViews(int32_t nLoginID, const std::vector<int32_t>& views, std::vector<int32_t> refused) {
    for (auto it = views.begin(); it != views.end(); ++it) {
        const auto begin = Clock::now();
        const auto module = DataCenter().GetHandleCommMdl(kLiveViewModule, *it);
        auto* const pView = dynamic_cast<ILiveView*>(module.Get());
        if (pView && pView->StartRealStream() == 0 && !pView->IsStopped()) refused.push_back(*it);
        if (Clock::now() - begin < milliseconds(1000)) continue;
        const std::vector<int32_t> others(it + 1, views.end());
        m_threads.Post(nLoginID, [=, this] { StartViews(nLoginID, others, refused); });
        return;
    }
    if (refused.empty()) return;
    {
        std::lock_guard lock(m_mutex);
        if (m_refused.empty()) m_refusedTime = Clock::now() + milliseconds(Intervals().nReconnectMs);
        std::ranges::copy(refused, std::back_inserter(m_refused[nLoginID]));
    }
    m_worker.Wake();
}
