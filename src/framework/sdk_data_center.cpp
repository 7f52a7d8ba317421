#include "framework/sdk_data_center.h"

#include <utility>

#include "framework/callback_gate.h"
#include "framework/service_event.h"
#include "runtime/callback_slots.h"
#include "runtime/callback_threads.h"
#include "runtime/callback_wait.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"
#include "runtime/threads.h"

using AX_OS::CRefPtr;
using CoreFrame::CCommMdlRef;

namespace {

constexpr int32_t kHighestId = 0x7FFFFFFE;
constexpr int32_t kHandlesOfCategory = 100000000;
constexpr int64_t kMaxReverseDevices = 10000;
constexpr char kNoAddress[] = "0.0.0.0";

CRefPtr<ILoginRecord> GetRecord(int32_t nLoginID) {
    return CSDKDataCenterEx::GetInstance().GetDeviceInfo<ILoginRecord>(nLoginID);
}

// All are shut before any is waited for: a callback that blocks must not take the time of the others.
void ShutGates(const CCallbackGate::List& gates) {
    for (const auto& pGate : gates)
        pGate->Shut();
}

void AwaitGates(const CCallbackGate::List& gates) {
    for (const auto& pGate : gates)
        pGate->AwaitEmpty();
}

void CancelCallbacks(int32_t nLoginID) {
    CCallbackThreads::Connections().Cancel(nLoginID);
    CCallbackThreads::Events().Cancel(nLoginID);
    AwaitGates(CCallbackGate::OfLogin(nLoginID));
}

// Runs an event in its place among the others and waits until it is over. Returns whether the caller should wait for
// further ones, too: not when this one has taken longer than a stop may last.
bool RunEvent(CCallbackThreads& threads, int64_t nKey, bool bWait, std::function<void()> event) {
    if (!event) return bWait;
    // The application calls from inside a callback: waiting for the same thread would never end.
    if (AX_OS::IsLibraryThread()) {
        event();
        return bWait;
    }
    const auto pDone = std::make_shared<AX_OS::CSynchronize>();
    const bool bPosted = threads.Post(nKey, [event = std::move(event), pDone] {
        event();
        pDone->Signal();
    });
    return bWait && bPosted && pDone->Wait(Intervals().nCallbackEndWaitMs) == 0;
}

}  // namespace

CSDKDataCenter::CSDKDataCenter() : m_loginIDs(kHighestId, 1), m_pnpIDs(kHighestId, 1), m_serverIDs(1, kHighestId + 1) {
    for (int32_t i = 0; i < kCategories; ++i) {
        const int32_t nFirst = i * kHandlesOfCategory + 2;
        m_handleIDs.push_back(std::make_unique<CIdPool>(nFirst, nFirst + kHandlesOfCategory - 2));
    }
    CSDKDataCenterEx::GetInstance().SetFreeHandle([this](int32_t nHandle) { ReleaseHandle(nHandle); });
}

CSDKDataCenter& CSDKDataCenter::GetInstance() {
    static auto* const pInstance = new CSDKDataCenter;
    return *pInstance;
}

bool CSDKDataCenter::Init(int32_t nCmdDealMdls, std::shared_ptr<const CommandRouteTable> pRoutes) {
    if (!CDataCenter::Init(nCmdDealMdls, std::move(pRoutes))) return false;
    SetProtocolParser(kDvripParser, &m_dvripParser);
    SetProtocolParser(kSearchParser, &m_searchParser);
    std::lock_guard lock(m_mutex);
    m_bRunning = true;
    return true;
}

void CSDKDataCenter::ClearAll() {
    CloseRegistry();
    std::unique_lock lock(m_mutex);
    m_bRunning = false;
    std::vector<int32_t> logins;
    for (const auto& [nLoginID, login] : m_logins)
        logins.push_back(nLoginID);
    const auto servers = std::exchange(m_listenServers, {});
    const auto searchMdl = m_searchMdl;
    const auto pnpMdls = m_pnpMdls;
    lock.unlock();
    if (searchMdl) searchMdl->Stop();
    for (const auto& [nId, module] : pnpMdls) {
        if (module) module->Stop();
    }
    for (const int32_t nLoginID : logins)
        DelLogin(nLoginID);
    for (const auto& [nId, server] : servers)
        server->StopServer();
}

void CSDKDataCenter::Reset() {
    SetProtocolParser(kDvripParser, nullptr);
    SetProtocolParser(kSearchParser, nullptr);
    std::unique_lock lock(m_mutex);
    const auto searchMdl = std::exchange(m_searchMdl, {});
    const auto pnpMdls = std::exchange(m_pnpMdls, {});
    m_untoldLosses.clear();
    m_handles.clear();
    m_reverseDevices.clear();
    m_toldDevices.clear();
    m_loginIDs.Reset();
    m_pnpIDs.Reset();
    m_serverIDs.Reset();
    for (const auto& pIDs : m_handleIDs)
        pIDs->Reset();
    lock.unlock();
}

// --- Logins

int32_t CSDKDataCenter::NewLoginID() {
    std::lock_guard lock(m_mutex);
    const int32_t nLoginID = m_bRunning ? m_loginIDs.Alloc() : 0;
    if (nLoginID > 0) m_logins[nLoginID];
    return nLoginID;
}

bool CSDKDataCenter::DelLogin(int32_t nLoginID) {
    if (nLoginID <= 0) return false;
    ShutGates(CCallbackGate::OfLogin(nLoginID));  // before an operation can miss its device, and report that
    if (EndLogin(nLoginID, false)) return true;
    TakeUntoldLoss(nLoginID);
    AwaitLoginEnd(nLoginID);
    CancelCallbacks(nLoginID);
    return false;
}

bool CSDKDataCenter::DelLostLogin(int32_t nLoginID) {
    return EndLogin(nLoginID, true);
}

bool CSDKDataCenter::TakeUntoldLoss(int32_t nLoginID) {
    std::lock_guard lock(m_mutex);
    return m_untoldLosses.erase(nLoginID) > 0;
}

void CSDKDataCenter::AwaitLoginEnd(int32_t nLoginID) {
    std::unique_lock lock(m_mutex);
    CCallbackWait::Until(m_loginEnded, lock, [&] { return !m_endingLogins.contains(nLoginID); });
}

bool CSDKDataCenter::EndLogin(int32_t nLoginID, bool bLost) {
    const auto record = GetRecord(nLoginID);
    std::unique_lock lock(m_mutex);
    const auto node = m_logins.extract(nLoginID);
    if (node.empty()) return false;
    m_loginIDs.Free(nLoginID);
    m_endingLogins.insert(nLoginID);
    if (bLost) m_untoldLosses.insert(nLoginID);
    lock.unlock();

    // From here on the login gets no further module.
    ShutGates(CCallbackGate::OfLogin(nLoginID));
    UnregisterCommMdl(node.mapped().strApiTag);
    // The application, which has never had the login, only knows the device.
    const bool bUnknown = record && !record->IsLoginFinished();
    if (record) DelReverseDevice(record->GetReverseSerial(), node.mapped().strDeviceTag, bUnknown);
    UnregisterCommMdl(node.mapped().strDeviceTag);
    CSDKDataCenterEx::GetInstance().ReleaseDeviceModules(nLoginID);
    CancelCallbacks(nLoginID);
    CSDKDataCenterEx::GetInstance().SetSnapCallback<SnapRevCallBack>(nLoginID, nullptr, nullptr);
    lock.lock();
    m_endingLogins.erase(nLoginID);
    m_loginEnded.notify_all();
    lock.unlock();
    if (!bLost) AdmitWaitingDevices();
    return true;
}

bool CSDKDataCenter::SetApiCommTag(int32_t nLoginID, const std::string& strName) {
    if (strName.empty()) WriteLog("CSDKDataCenter::SetApiCommTag, loginID = %d, tag = EMPTY!", nLoginID);
    return SetTag(&Login::strApiTag, nLoginID, strName);
}

bool CSDKDataCenter::SetDeviceCommTag(int32_t nLoginID, const std::string& strName) {
    if (strName.empty()) {
        DebugLine("[qvnetsdk]error, CSDKDataCenter::SetDeviceCommTag, loginID = %d, tag = %s. EMPTY!\n", nLoginID, "");
    }
    return SetTag(&Login::strDeviceTag, nLoginID, strName);
}

bool CSDKDataCenter::SetTag(std::string Login::*pTag, int32_t nLoginID, const std::string& strName) {
    if (strName.empty()) return false;
    std::lock_guard lock(m_mutex);
    const auto it = m_logins.find(nLoginID);
    if (it == m_logins.end()) return false;
    std::string& strTag = it->second.*pTag;
    if (strTag.empty()) strTag = strName;
    return strTag == strName;
}

CRefPtr<IApiCommMdl> CSDKDataCenter::GetApiCommMdl(int32_t nLoginID) const {
    std::unique_lock lock(m_mutex);
    const auto it = m_logins.find(nLoginID);
    if (it == m_logins.end()) return nullptr;
    const std::string strName = it->second.strApiTag;
    lock.unlock();
    return FindCommMdl(strName).Cast<IApiCommMdl>();
}

std::string CSDKDataCenter::GetDeviceCommTag(int32_t nLoginID) const {
    std::unique_lock lock(m_mutex);
    const auto it = m_logins.find(nLoginID);
    std::string strTag = it == m_logins.end() ? std::string() : it->second.strDeviceTag;
    lock.unlock();
    if (strTag.empty()) {
        DebugLine("[qvnetsdk]error, CSDKDataCenter::GetDeviceCommTag, loginID = %d, tag = EMPTY!\n", nLoginID);
    }
    return strTag;
}

int32_t CSDKDataCenter::GetLoginIDByDeviceCommTag(const std::string& strName) const {
    if (strName.empty()) return -1;  // as the tags of logins that have no device yet
    std::lock_guard lock(m_mutex);
    for (const auto& [nLoginID, login] : m_logins) {
        if (login.strDeviceTag == strName) return nLoginID;
    }
    return -1;
}

// --- Operation handles

int32_t CSDKDataCenter::AllocHandle(int32_t nCategory) {
    if (nCategory < 0 || nCategory >= kCategories) return 0;
    std::lock_guard lock(m_mutex);
    const int32_t nHandle = m_handleIDs[static_cast<size_t>(nCategory)]->Alloc();
    if (nHandle > 0) m_handles[nHandle];
    return nHandle;
}

int32_t CSDKDataCenter::AllocDataHandle(int32_t nLoginID, std::any search) {
    std::lock_guard lock(m_mutex);
    if (m_logins.count(nLoginID) == 0) return 0;
    const int32_t nHandle = m_handleIDs[kQuerySession]->Alloc();
    if (nHandle <= 0) return 0;
    m_handles[nHandle] = {{}, nLoginID, std::move(search)};
    if (const auto record = GetRecord(nLoginID)) record->AddCommModule(kQuerySession, nHandle);
    return nHandle;
}

std::any CSDKDataCenter::GetDataHandle(int32_t nHandle) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_handles.find(nHandle);
    return it == m_handles.end() ? std::any() : it->second.search;
}

CCommMdlRef CSDKDataCenter::GetHandleCommMdl(int32_t nCategory, int32_t nHandle, int32_t nLoginID) {
    if (GetHandleType(nHandle) != nCategory) return nullptr;
    std::unique_lock lock(m_mutex);
    const auto it = m_handles.find(nHandle);
    if (it == m_handles.end()) return nullptr;
    const std::string strModule = it->second.strModule;
    lock.unlock();
    if (!strModule.empty() || nLoginID <= 0) return FindCommMdl(strModule);

    const auto module = MakeModule(static_cast<EModuleKind>(nCategory), nHandle, nLoginID);
    if (!module) return nullptr;
    if (!BindHandle(nHandle, nLoginID, module)) {
        module->Stop();
        return GetHandleCommMdl(nCategory, nHandle);  // what another thread has made meanwhile, if anything
    }
    if (module->Start()) return module;
    FreeHandle(nCategory, nHandle);
    return nullptr;
}

// All in one step: of two modules that are made for one handle the second one is refused, and so is one whose handle
// or login has ended.
bool CSDKDataCenter::BindHandle(int32_t nHandle, int32_t nLoginID, const CCommMdlRef& module) {
    std::lock_guard lock(m_mutex);
    const auto it = m_handles.find(nHandle);
    if (it == m_handles.end() || !it->second.strModule.empty()) return false;
    const auto login = m_logins.find(nLoginID);
    if (login == m_logins.end() && nLoginID != nHandle) return false;
    const std::string strAffinity = login == m_logins.end() ? std::string() : login->second.strDeviceTag;
    if (!RegisterCommMdl(module, strAffinity)) return false;
    it->second.strModule = module->GetName();
    it->second.nLoginID = nLoginID;
    if (const auto record = GetRecord(nLoginID)) record->AddCommModule(GetHandleType(nHandle), nHandle);
    return true;
}

void CSDKDataCenter::FreeHandle(int32_t nCategory, int32_t nHandle) {
    if (GetHandleType(nHandle) != nCategory) return;
    ReleaseHandle(nHandle);
    AwaitGates(CCallbackGate::OfHandle(nHandle));
}

void CSDKDataCenter::ReleaseHandle(int32_t nHandle) {
    const int32_t nCategory = GetHandleType(nHandle);
    ShutGates(CCallbackGate::OfHandle(nHandle));  // first: whoever misses the handle finds them shut
    std::unique_lock lock(m_mutex);
    const auto node = m_handles.extract(nHandle);
    if (node.empty()) return;
    m_handleIDs[static_cast<size_t>(nCategory)]->Free(nHandle);
    if (const auto record = GetRecord(node.mapped().nLoginID)) record->RemoveCommModule(nCategory, nHandle);
    lock.unlock();
    UnregisterCommMdl(node.mapped().strModule);
}

int32_t CSDKDataCenter::GetHandleType(int32_t nHandle) {
    if (nHandle < 1 || nHandle > kCategories * kHandlesOfCategory) return kCategories;
    return (nHandle - 1) / kHandlesOfCategory;
}

// --- Devices that have registered themselves

bool CSDKDataCenter::AddReverseDevice(const std::string& strSerial, const std::string& strModule, int32_t nServerId,
                                      const CDeviceEvent& event) {
    const auto nMax = static_cast<size_t>(GetSettingNumber("server.max_devices", kMaxReverseDevices));
    std::lock_guard lock(m_mutex);
    if (m_listenServers.count(nServerId) == 0) return false;
    if (m_reverseDevices.size() >= nMax && m_reverseDevices.count(strSerial) == 0) return false;
    const auto [it, bNew] = m_reverseDevices.try_emplace(strSerial, ReverseDevice{strModule, false, nServerId, event});
    if (bNew) return true;
    if (strModule.empty() || !it->second.strModule.empty() || it->second.nServerId != nServerId) return false;
    it->second.strModule = strModule;
    return true;
}

void CSDKDataCenter::DelReverseDevice(const std::string& strSerial, const std::string& strModule, bool bTell) {
    std::unique_lock lock(m_mutex);
    const auto it = m_reverseDevices.find(strSerial);
    if (it == m_reverseDevices.end() || (!strModule.empty() && it->second.strModule != strModule)) return;
    const auto node = m_reverseDevices.extract(it);
    const ReverseDevice& device = node.mapped();
    const auto server = m_listenServers.find(device.nServerId);
    if (device.bTaken && !bTell) {
        m_toldDevices[device.nServerId].erase(strSerial);  // with its login
    } else if (server != m_listenServers.end()) {
        PostServiceEvent(*server->second, device.nServerId, QVNET_SERVICE_DISCONNECT, device.event);
    }
    lock.unlock();
    WriteLog("CSDKDataCenter::DelReverseDevice, serial = %s.", strSerial.c_str());
    UnregisterCommMdl(node.mapped().strModule);
}

std::optional<CSDKDataCenter::ReverseDevice> CSDKDataCenter::GetReverseDevice(const std::string& strSerial,
                                                                              bool bMarkTaken) {
    std::lock_guard lock(m_mutex);
    const auto it = m_reverseDevices.find(strSerial);
    if (it == m_reverseDevices.end()) return std::nullopt;
    const ReverseDevice device = it->second;
    if (bMarkTaken && !device.strModule.empty()) it->second.bTaken = true;
    return device;
}

bool CSDKDataCenter::TakeDeviceEvent(int32_t nServerId, const std::string& strSerial, const std::string& strModule) {
    std::lock_guard lock(m_mutex);
    if (m_listenServers.count(nServerId) == 0) return false;
    const auto it = m_reverseDevices.find(strSerial);
    const bool bHere = it != m_reverseDevices.end() && it->second.nServerId == nServerId;
    std::set<std::string>& told = m_toldDevices[nServerId];
    if (!strModule.empty()) return bHere && it->second.strModule == strModule && told.insert(strSerial).second;
    // To an application that has logged in to it since, it has never been away.
    return !(bHere && it->second.bTaken) && told.erase(strSerial) > 0;
}

CSDKDataCenter::ReverseDevices CSDKDataCenter::TakeDevicesOf(int32_t nServerId) {
    std::lock_guard lock(m_mutex);
    ReverseDevices taken;
    std::erase_if(m_reverseDevices, [&](const auto& entry) {
        if (entry.second.nServerId != nServerId) return false;
        taken.insert(entry);
        return true;
    });
    return taken;
}

// --- Listening servers

int32_t CSDKDataCenter::AddListenServer(CRefPtr<IListenServer> server) {
    std::lock_guard lock(m_mutex);
    const int32_t nId = m_bRunning ? m_serverIDs.Alloc() : 0;
    if (nId > 0) m_listenServers[nId] = std::move(server);
    return nId;
}

bool CSDKDataCenter::DelListenServer(int32_t nId) {
    std::unique_lock lock(m_mutex);
    const auto node = m_listenServers.extract(nId);
    if (node.empty()) {
        lock.unlock();
        // Its callback may have stopped it, and still run.
        if (nId > 0) CCallbackThreads::Events().AwaitRunning(GetServiceKey(nId));
        return false;
    }
    m_serverIDs.Free(nId);
    std::set<std::string> told = std::exchange(m_toldDevices[nId], {});
    lock.unlock();
    node.mapped()->StopServer();

    bool bWait = true;  // a callback that blocks holds the caller up once, not once for each device
    for (const auto& [strSerial, device] : TakeDevicesOf(nId)) {
        if (device.strModule.empty()) continue;  // only reserved: the application hasn't heard of it
        const int32_t nLoginID = GetLoginIDByDeviceCommTag(device.strModule);
        if (nLoginID > 0) {
            told.erase(strSerial);
            const auto callback = CSDKDataCenterEx::GetInstance().GetCallback(kDisconnectCallback);
            if (!DelLostLogin(nLoginID)) continue;
            bWait = RunEvent(CCallbackThreads::Connections(), nLoginID, bWait, [this, nLoginID, callback] {
                if (TakeUntoldLoss(nLoginID) && callback) callback(nLoginID, kNoAddress, 0);
            });
        } else {
            UnregisterCommMdl(device.strModule);
        }
    }
    for (const std::string& strSerial : told) {
        CDeviceEvent event;
        event.strSerial = strSerial;
        event.strAddress = kNoAddress;
        bWait = RunEvent(CCallbackThreads::Events(), GetServiceKey(nId), bWait,
                         MakeServiceEvent(*node.mapped(), nId, QVNET_SERVICE_DISCONNECT, event));
    }
    CCallbackThreads::Events().Cancel(GetServiceKey(nId));  // the application may free what its callback uses
    return true;
}

CRefPtr<IListenServer> CSDKDataCenter::GetListenServer(int32_t nId) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_listenServers.find(nId);
    return it == m_listenServers.end() ? nullptr : it->second;
}

void CSDKDataCenter::AdmitWaitingDevices() const {
    std::unique_lock lock(m_mutex);
    const auto servers = m_listenServers;
    lock.unlock();
    for (const auto& [nId, server] : servers)
        server->OnSerialFree();
}

// --- Searches

CCommMdlRef CSDKDataCenter::GetSearchCommMdl() {
    const auto module = MakeModule(kSearchModule);
    std::lock_guard lock(m_mutex);
    if (m_searchMdl || !m_bRunning) return nullptr;
    m_searchMdl = module;
    return module;
}

void CSDKDataCenter::ReleaseSearchCommMdl(const CCommMdlRef& module) {
    std::lock_guard lock(m_mutex);
    if (m_searchMdl == module) m_searchMdl.Reset();
}

int32_t CSDKDataCenter::NewPnpID() {
    return m_pnpIDs.Alloc();
}

CCommMdlRef CSDKDataCenter::GetPnpCommMdl(int32_t nId) {
    const auto module = MakeModule(kPnpModule);
    std::lock_guard lock(m_mutex);
    if (!m_bRunning || !m_pnpIDs.IsUsed(nId)) return nullptr;
    return m_pnpMdls.try_emplace(nId, module).first->second;
}

void CSDKDataCenter::DelPnpCommMdl(int32_t nId) {
    std::unique_lock lock(m_mutex);
    const auto node = m_pnpMdls.extract(nId);
    m_pnpIDs.Free(nId);
    lock.unlock();
}
