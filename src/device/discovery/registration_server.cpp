#include "device/discovery/registration_server.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <ranges>
#include <string>

#include "framework/sdk_data_center.h"
#include "runtime/address.h"
#include "runtime/byte_reader.h"
#include "runtime/diagnostics.h"
#include "runtime/log_writer.h"
#include "transport/socket_engine.h"

using AX_OS::CRefPtr;

namespace {

// What a registration carries.
constexpr size_t kRecordSize = 192;
constexpr size_t kMacOffset = 56, kMacSize = 56;

std::string GetMac(const CDevSystemInfoAck& message) {
    return message.GetExtBuffer().size() == kRecordSize ? message.ReadExtText(kMacOffset, kMacSize) : std::string();
}

// False when it isn't one.
bool ReadRegistration(const CDevSystemInfoAck& message, CRegistration& registration) {
    constexpr size_t kSerialOffset = 112, kSerialSize = 80;
    constexpr size_t kShortestSerial = 2, kLongestSerial = 31;
    CByteReader record(message.GetExtBuffer());
    if (record.GetSize() != kRecordSize) return false;
    registration.strAddress = record.Text(16);
    registration.nPort = record.U32();
    registration.nValue = record.U32();
    // Cut here already: by this text the application, the logins and the data centre know the device.
    registration.strSerial = record.TextAt(kSerialOffset, kSerialSize).substr(0, kLongestSerial);
    return registration.strSerial.size() >= kShortestSerial;
}

CSDKDataCenter& DataCenter() {
    return CSDKDataCenter::GetInstance();
}

}  // namespace

CSDKTcpServer::CSDKTcpServer() : TPTCPServer(this, static_cast<uint32_t>(NextConnectionId())) {}

void CSDKTcpServer::SetServiceCallback(int32_t nServerId, ServiceCallBack callback, void* pUser) {
    m_nServerId = nServerId;
    m_callback = {callback, pUser};
}

int32_t CSDKTcpServer::StartListen(const char* szAddress, uint16_t nPort) {
    static constexpr std::chrono::milliseconds kCheckInterval(10000);
    m_nPort = nPort;
    const int32_t nResult = Listen(szAddress, nPort);
    WriteLog("CSDKTcpServer::StartListen %d, ret = %d", m_nPort, nResult);
    if (nResult <= 0) return nResult;
    m_bListening = true;
    const bool bWatched = m_housekeeper.Start("qvnet-server", [this] {
        CheckClients();
        AddWaitingDevices();
        return kCheckInterval;
    });
    if (bWatched) return nResult;
    StopServer();
    return kTransportThreadFailed;
}

void CSDKTcpServer::StopServer() {
    if (!m_bListening.exchange(false)) return;
    m_housekeeper.Stop();
    WriteLog("Server %d quit!", m_nPort);
    Stop();
}

CRefPtr<TPPortContext> CSDKTcpServer::CreateClient(int32_t nConnId, CFileDescriptor socket, const CNetAddress& peer) {
    return AX_OS::MakeRef<CSDKTcpClient>(this, GetEngineId(), nConnId, std::move(socket), peer, kDvripParser);
}

int32_t CSDKTcpServer::onClose(uint32_t nEngineId, int32_t nConnId) {
    DebugLine("[qvnetsdk] CSDKTcpServer::onClose, nEngineId = %u, conid = %d.\n", nEngineId, nConnId);
    return 0;
}

void CSDKTcpServer::OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t) {
    constexpr uint8_t kStatusAnswer = 0xB1;
    const auto message = pdu.Cast<CDvripPDU>();
    const CRefPtr<CSDKTcpClient> link(dynamic_cast<CSDKTcpClient*>(pConnection));
    if (!message || !link) return;
    if (const auto registration = message.Cast<CDevSystemInfoAck>()) return DealWithRegister(*registration, link);
    if (message->GetCommand() == kStatusAnswer) link->Close();
    DebugLine("[qvnetsdk] CSDKTcpServer::OnNetPacket == %x, conid = %d.\n", message->GetCommand(), link->GetConnId());
}

void CSDKTcpServer::DealWithRegister(const CDevSystemInfoAck& message, const CRefPtr<CSDKTcpClient>& link) {
    constexpr uint8_t kRegistrationType = 7;
    if (message.m_nType != kRegistrationType) {
        WriteLog("CSDKTcpServer::DealWithRegister ERROR.");
        return;
    }
    CRegistration registration;
    if (!ReadRegistration(message, registration)) {
        WriteLog("A reverse device serial == NULL, MAC = %s.", GetMac(message).c_str());
        return;
    }
    // A device may claim what it likes.
    WriteLog("CSDKTcpServer::DealWithRegister, serial = %s, address = %s, peer = %s.", registration.strSerial.c_str(),
             registration.strAddress.c_str(), Ipv4ToText(link->GetPeerAddress().nAddress).c_str());
    TakeWaiting([&](const Waiting& waiting) { return waiting.link == link; });  // it may be another device now
    if (message.m_nByte9 == IReverseDevice::kMainType) {
        AddDevice(registration, link);
    } else {
        AddSubLink({registration, link, message.m_nByte9, message.m_nWord10});
    }
}

void CSDKTcpServer::AddDevice(const CRegistration& registration, const CRefPtr<CSDKTcpClient>& link) {
    const std::string& strSerial = registration.strSerial;
    CDeviceEvent event;
    event.strSerial = strSerial;
    event.strAddress = registration.strAddress;
    event.nPort = registration.nPort;
    event.nRegistrationValue = registration.nValue;
    // The serial is reserved first, so that of two connections at once only one gets a module.
    if (!DataCenter().AddReverseDevice(strSerial, {}, m_nServerId, event)) return RefuseDevice(registration, link);
    WriteLog("Create device serial = %s. conid = %d.", strSerial.c_str(), link->GetConnId());
    const auto module = MakeModule(kDeviceModule);
    auto* const pDevice = dynamic_cast<IReverseDevice*>(module.Get());
    if (!pDevice || !DataCenter().RegisterCommMdl(module)) {
        if (module) module->Stop();
        DataCenter().DelReverseDevice(strSerial);
        return;
    }
    if (!DataCenter().AddReverseDevice(strSerial, module->GetName(), m_nServerId)) {
        DataCenter().UnregisterCommMdl(module->GetName());  // the server has been stopped meanwhile
        return;
    }
    if (!module->Start()) {
        DataCenter().DelReverseDevice(strSerial);
        link->Close();
        return;
    }
    pDevice->SetReverseClient(m_nServerId, registration, link, IReverseDevice::kMainType, 0);
}

void CSDKTcpServer::AddSubLink(const Waiting& subLink) {
    const std::string& strSerial = subLink.registration.strSerial;
    const auto record = DataCenter().GetReverseDevice(strSerial, false);
    const auto module = DataCenter().FindCommMdl(record ? record->strModule : std::string());
    auto* const pDevice = dynamic_cast<IReverseDevice*>(module.Get());
    // It belongs to the main link that has come last.
    if ((!pDevice || !pDevice->IsThere()) && GetWaitingDevices().contains(strSerial)) {
        KeepWaiting(subLink);
        return;
    }
    if (!pDevice) {
        WriteLog("A reverse sub link can't find device, serial = %s.", strSerial.c_str());
        return;
    }
    WriteLog("Reverse sub link goto device, serial = %s, conid = %d, channel = %d.", strSerial.c_str(),
             subLink.link->GetConnId(), subLink.nChannel);
    pDevice->SetReverseClient(m_nServerId, subLink.registration, subLink.link, subLink.nLinkType, subLink.nChannel);
}

// --- Devices whose serial is taken

void CSDKTcpServer::RefuseDevice(const CRegistration& registration, const CRefPtr<CSDKTcpClient>& link) {
    const std::string& strSerial = registration.strSerial;
    if (DataCenter().GetReverseDevice(strSerial, false)) {
        WriteLog("REPEAT serial = %s. conid = %d. queue size = %zu.", strSerial.c_str(), link->GetConnId(),
                 KeepWaiting({registration, link, IReverseDevice::kMainType}));
        if (!DataCenter().GetReverseDevice(strSerial, false)) m_housekeeper.Wake();  // it has just become free
    } else {
        WriteLog("No room for serial = %s. conid = %d.", strSerial.c_str(), link->GetConnId());
        link->Close();
    }
}

size_t CSDKTcpServer::KeepWaiting(const Waiting& waiting) {
    TakeWaiting([](const Waiting& other) { return !other.link->IsConnected(); });
    std::lock_guard lock(m_mutex);
    m_waiting.push_back(waiting);
    return m_waiting.size();
}

template <class Condition>
std::vector<CSDKTcpServer::Waiting> CSDKTcpServer::TakeWaiting(Condition condition) {
    std::lock_guard lock(m_mutex);
    const auto found = std::ranges::stable_partition(m_waiting, std::not_fn(condition));
    std::vector<Waiting> taken(std::move_iterator(found.begin()), std::move_iterator(found.end()));
    m_waiting.erase(found.begin(), found.end());
    return taken;
}

std::set<std::string> CSDKTcpServer::GetWaitingDevices() {
    std::set<std::string> serials;
    std::lock_guard lock(m_mutex);
    for (const Waiting& waiting : m_waiting) {
        if (waiting.nLinkType == IReverseDevice::kMainType) serials.insert(waiting.registration.strSerial);
    }
    return serials;
}

void CSDKTcpServer::OnSerialFree() {
    if (!GetWaitingDevices().empty()) m_housekeeper.Wake();
}

void CSDKTcpServer::AddWaitingDevices() {
    TakeWaiting([](const Waiting& waiting) { return !waiting.link->IsConnected(); });
    for (const std::string& strSerial : GetWaitingDevices()) {
        if (DataCenter().GetReverseDevice(strSerial, false)) continue;
        const auto links =
            TakeWaiting([&](const Waiting& waiting) { return waiting.registration.strSerial == strSerial; });
        // The last main link has the best chance to live: the device has dialled again for want of the others.
        for (const Waiting& waiting : links | std::views::reverse)
            if (waiting.nLinkType == IReverseDevice::kMainType) AddDevice(waiting.registration, waiting.link);
        for (const Waiting& waiting : links)
            if (waiting.nLinkType != IReverseDevice::kMainType) AddSubLink(waiting);
    }
}
