// The links of a device: how they are opened, placed, lost and closed.
#include <utility>

#include "device/connection/device_comm_mdl.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"
#include "transport/nat/nat_connection.h"
#include "transport/p2p_connection.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

namespace {

constexpr uint8_t kFirstSubType = 3;
constexpr uint8_t kSecondSubType = 5;

void EnableHeartbeats(CSDKTcpClient& link) {
    const auto status = CDevStatus::Create()->Encode();
    link.SetHeartbeat(status->GetData(), status->GetLength(), std::chrono::milliseconds(Intervals().nHeartbeatMs));
}

}  // namespace

// --- The places

CDeviceCommMdl::Link CDeviceCommMdl::GetLink(ESlot eSlot) const {
    std::lock_guard lock(m_linkMutex);
    return m_links[eSlot];
}

// Closes the link that was there. False, and the new one closed, when the connection has been stopped.
bool CDeviceCommMdl::PlaceLink(ESlot eSlot, Link link) {
    std::unique_lock lock(m_linkMutex);
    const bool bPlaced = !m_bStopped;
    if (bPlaced) std::swap(m_links[eSlot], link);
    lock.unlock();
    if (link) link->Close();
    return bPlaced;
}

void CDeviceCommMdl::DropLink(ESlot eSlot, const Link& link) {
    std::unique_lock lock(m_linkMutex);
    if (m_links[eSlot] == link) m_links[eSlot].Reset();
    lock.unlock();
    link->Close();
}

std::vector<CDeviceCommMdl::Channel> CDeviceCommMdl::GetChannels() const {
    std::vector<Channel> channels;
    std::lock_guard lock(m_linkMutex);
    for (const auto& [nChannel, channel] : m_channels)
        channels.push_back(channel);
    return channels;
}

CDeviceCommMdl::Channel CDeviceCommMdl::GetChannel(uint32_t nChannel) {
    std::lock_guard lock(m_linkMutex);
    if (m_bStopped) return nullptr;
    Channel& channel = m_channels[nChannel];
    if (!channel) channel = AX_OS::MakeRef<CVideoChannel>(this, nChannel);
    return channel;
}

void CDeviceCommMdl::CloseAllConnections(bool bForGood) {
    std::unique_lock lock(m_linkMutex);
    m_bStopped |= bForGood;
    const auto channels = std::exchange(m_channels, {});
    const auto links = std::exchange(m_links, {});
    const auto reverseLinks = std::exchange(m_reverseLinks, {});
    lock.unlock();
    for (const auto& [nChannel, channel] : channels)
        channel->CloseConnections();
    for (const Link& link : links) {
        if (link) link->Close();
    }
    for (const ReverseLink& reverse : reverseLinks)
        reverse.link->Close();
}

// The device gets what it hasn't taken yet, while the framework still holds this module. After a loss it doesn't: old
// orders would come behind newer ones.
void CDeviceCommMdl::SendLastOrders() {
    const auto mainLink = GetLink(kMainLink).Cast<CSDKTcpClient>();
    if (!mainLink || !mainLink->EndBehindSends()) return;
    mainLink->SetListener(nullptr, 0);
    std::lock_guard lock(m_linkMutex);
    m_lastLink = std::exchange(m_links[kMainLink], nullptr);
}

// --- Opening

// Returns 0 or more when the link is open, or being opened when nobody waits for it.
int32_t CDeviceCommMdl::ConnectNetConnection(EConnection eKind, ESlot eSlot, const std::string& strAddress,
                                             uint32_t nPort, bool bWait) {
    switch (eKind) {
        case kTcpConnection:
            return ConnectTcp(eSlot, strAddress, nPort, bWait);
        case kNatConnection:
            return ConnectNat(eSlot, strAddress);
        case kP2PConnection:
            return eSlot == kMainLink ? ConnectP2P(strAddress) : -1;
    }
    return -1;
}

int32_t CDeviceCommMdl::ConnectTcp(ESlot eSlot, const std::string& strAddress, uint32_t nPort, bool bWait) {
    const auto link = AX_OS::MakeRef<CSDKTcpClient>(this, eSlot, kDvripParser);
    if (eSlot == kMainLink) {
        EnableHeartbeats(*link);
    } else {
        link->EnableHeartbeat(false);
    }
    if (!PlaceLink(eSlot, link)) return -1;
    const char* const szAddress = strAddress.c_str();
    const int32_t nResult =
        bWait ? link->Connect(szAddress, static_cast<uint16_t>(nPort), static_cast<int32_t>(Intervals().nSubConnectMs))
              : link->Open(szAddress, static_cast<uint16_t>(nPort));
    WriteLog("CDeviceCommMdl::ConnectNetConnection addr = %s:%u, nType = %u, nConnect = %d", szAddress, nPort, eSlot,
             nResult);
    if (nResult < 0) {
        DropLink(eSlot, link);
    } else if (eSlot != kMainLink) {
        AnnounceSubLink(*link, eSlot, GetDeviceInfo().nChannelCount + eSlot);
    }
    return nResult;
}

int32_t CDeviceCommMdl::ConnectNat(ESlot eSlot, const std::string& strSerial) {
    const auto link = AX_OS::MakeRef<CSDKWQClient>(this, eSlot, kDvripParser);
    if (!PlaceLink(eSlot, link)) return -1;
    const int32_t nResult = link->Connect(strSerial.c_str(), true);
    if (nResult <= 0) {
        DropLink(eSlot, link);
        return -1;
    }
    if (eSlot != kMainLink) AnnounceSubLink(*link, eSlot, GetDeviceInfo().nChannelCount + 1);
    return nResult;
}

int32_t CDeviceCommMdl::ConnectP2P(const std::string& strId) {
    constexpr uint32_t kWaitMs = 5000;
    const auto link = AX_OS::MakeRef<CSDKUdxClient>(this, kMainLink, kDvripParser);
    if (!PlaceLink(kMainLink, link)) return -1;
    const int32_t nResult = link->Connect(strId.c_str(), kWaitMs);
    if (nResult < 0) DropLink(kMainLink, link);
    return nResult;
}

// Tells the device which login a further link belongs to.
void CDeviceCommMdl::AnnounceSubLink(ISDKConnection& link, ESlot eSlot, uint32_t nChannel) {
    const auto claim = CRelateLogin::Create();
    claim->m_nSessionId = GetDeviceInfo().nSessionId;
    claim->m_nLinkType = eSlot == kFirstSubLink ? kFirstSubType : kSecondSubType;
    claim->m_nChannel = static_cast<uint8_t>(nChannel);
    SendFrame(link, *claim);
}

int32_t CDeviceCommMdl::StartSubConnections() {
    const auto info = GetDeviceInfo();
    const EConnection eKind = info.nLoginKind == QVNET_LOGIN_SERIAL ? kNatConnection : kTcpConnection;
    const int32_t nResult = ConnectNetConnection(eKind, kFirstSubLink, info.strAddress, info.nPort, true);
    if (nResult >= 0 && !info.bQuick) StartVideoChannels(info);
    return nResult;
}

bool CDeviceCommMdl::OpenSecondSubLink() {
    const auto info = GetDeviceInfo();
    const bool bBySerial = info.nLoginKind == QVNET_LOGIN_SERIAL;
    if (!bBySerial && info.nLoginKind >= QVNET_LOGIN_ADDRESS_OLD) return true;
    if (!IsLoggedIn()) return false;  // the link work is about to replace all links
    const EConnection eKind = bBySerial ? kNatConnection : kTcpConnection;
    return GetLink(kSecondSubLink) ||
           ConnectNetConnection(eKind, kSecondSubLink, info.strAddress, info.nPort, true) >= 0;
}

// The first channel that gets no link ends it, and so does half of the time that the login has: the others get theirs
// with their live views.
void CDeviceCommMdl::StartVideoChannels(const CDeviceCommInfo& info) {
    constexpr uint32_t kWaitMs = 1000;
    std::unique_lock lock(m_loginMutex);
    const auto end = m_login.begin + std::chrono::milliseconds(m_login.request->GetTimeout()) / 2;
    lock.unlock();
    const CVideoChannel::Target target{info.nLoginKind == QVNET_LOGIN_SERIAL, info.strAddress, info.nPort,
                                       info.nSessionId};
    for (uint32_t i = 0; i < info.nChannelCount && Clock::now() < end; ++i) {
        const Channel channel = GetChannel(i);
        if (!channel || channel->Connect(target, info.bClaimWait, kWaitMs) < 0) return;
    }
}

// --- Links that the device opens

void CDeviceCommMdl::SetReverseClient(int32_t nServerId, const CRegistration& registration,
                                      const CRefPtr<CSDKTcpClient>& link, uint8_t nLinkType, uint16_t nChannel) {
    if (nLinkType == IReverseDevice::kMainType) return SetReverseMainLink(nServerId, registration, link);
    QueueReverseLink({link, nLinkType, nChannel});
    if (GetDeviceInfo().nSessionId > 0) HandleReverseClient();
}

// A link waits once, as what it has last claimed to be, and no more wait than a device can use. The others stay the
// listening server's.
void CDeviceCommMdl::QueueReverseLink(const ReverseLink& reverse) {
    constexpr uint32_t kMaxChannels = 1024;
    const size_t nMost = std::min(GetDeviceInfo().registration.nValue, kMaxChannels) + (kSlots - kFirstSubLink);
    std::deque<ReverseLink> ended;  // let go after the lock
    std::lock_guard lock(m_linkMutex);
    if (m_bStopped) return;
    const auto same = std::ranges::find(m_reverseLinks, reverse.link, &ReverseLink::link);
    if (same != m_reverseLinks.end()) {
        *same = reverse;
        return;
    }
    if (m_reverseLinks.size() >= nMost) {
        const auto gone =
            std::ranges::find_if(m_reverseLinks, [](const auto& old) { return !old.link->IsConnected(); });
        if (gone == m_reverseLinks.end()) return;
        ended.push_back(std::move(*gone));
        m_reverseLinks.erase(gone);
    }
    m_reverseLinks.push_back(reverse);
}

void CDeviceCommMdl::SetReverseMainLink(int32_t nServerId, const CRegistration& registration,
                                        const CRefPtr<CSDKTcpClient>& link) {
    {
        std::lock_guard lock(m_infoMutex);
        m_info.nListenServerId = nServerId;
        m_info.registration = registration;
    }
    if (!PlaceLink(kMainLink, link)) return;
    EnableHeartbeats(*link);
    link->SetListener(this, kMainLink);

    const auto message = AX_OS::MakeRef<CInterDeviceConnect>();
    message->m_event.strSerial = registration.strSerial;
    message->m_event.strAddress = registration.strAddress;
    message->m_event.nPort = registration.nPort;
    message->m_event.nListenServerId = nServerId;
    message->m_event.nRegistrationValue = registration.nValue;
    PostPdu(message);
    {
        std::lock_guard lock(m_loginMutex);
        m_login.bReported = true;
    }
    if (!link->IsConnected()) OnLinkLost(kMainLink);  // before there was anything to lose
}

void CDeviceCommMdl::HandleReverseClient() {
    for (;;) {
        std::unique_lock lock(m_linkMutex);
        if (m_reverseLinks.empty()) return;
        const ReverseLink reverse = std::move(m_reverseLinks.front());
        m_reverseLinks.pop_front();
        lock.unlock();
        if (reverse.link->IsConnected() && PlaceReverseLink(reverse)) continue;
        DebugLine("[qvnetsdk]CDeviceCommMdl::HandleReverseClient, Drop invalid, sub conid = %d.\n",
                  reverse.link->GetConnId());
    }
}

bool CDeviceCommMdl::PlaceReverseLink(const ReverseLink& reverse) {
    if (reverse.nType == kFirstSubType) return PlaceReverseSubLink(kSecondSubLink, reverse.link);
    return GiveToChannel(reverse) || PlaceReverseSubLink(kFirstSubLink, reverse.link);
}

bool CDeviceCommMdl::PlaceReverseSubLink(ESlot eSlot, const CRefPtr<CSDKTcpClient>& link) {
    {
        std::lock_guard lock(m_linkMutex);
        if (m_bStopped || m_links[eSlot]) return false;
        m_links[eSlot] = link;
    }
    link->EnableHeartbeat(false);
    link->SetListener(this, eSlot);
    return true;
}

// With the login all channels get their links; later only those that somebody wants to see.
bool CDeviceCommMdl::GiveToChannel(const ReverseLink& reverse) {
    const auto info = GetDeviceInfo();
    const uint32_t nCount = info.registration.nValue;
    if (reverse.nChannel > nCount) return false;
    if (!info.bQuick) {
        const Channel channel = MakeReverseChannel(reverse.nChannel, nCount);
        if (channel) channel->SetReverseTcpClient(reverse.link, true);
        return !channel.IsNull();
    }
    const bool bAny = reverse.nChannel == 0;
    for (const Channel& channel : GetChannels()) {
        if (!bAny && channel->GetChannel() + 1 != reverse.nChannel) continue;
        if (channel->SetReverseTcpClient(reverse.link, !bAny)) return true;
    }
    return false;
}

// A channel without a link: one that is there already gives its link up. For any channel the first that there isn't
// yet.
CDeviceCommMdl::Channel CDeviceCommMdl::MakeReverseChannel(uint16_t nChannel, uint32_t nChannelCount) {
    std::unique_lock lock(m_linkMutex);
    uint32_t nIndex = nChannel;
    if (nChannel > 0) {
        --nIndex;
    } else {
        while (m_channels.count(nIndex) > 0)
            ++nIndex;
    }
    if (m_bStopped || nIndex >= nChannelCount) return nullptr;
    if (!m_channels.contains(nIndex)) m_channels[nIndex] = AX_OS::MakeRef<CVideoChannel>(this, nIndex);
    const Channel channel = m_channels[nIndex];
    lock.unlock();
    channel->DropLink();
    return channel;
}

// --- Events of the links

void CDeviceCommMdl::CInterOnDisconnect(const CPduRef& event) {
    if (const auto connect = event.Cast<CInterOnConnect>()) {
        if (connect->m_nClientId == kMainLink) OnMainLinkConnect(connect->m_bConnected);
    } else if (const auto loss = event.Cast<::CInterOnDisconnect>()) {
        OnLinkLost(loss->m_nClientId);
    }
}

// The device counts as gone with any of its links. They stay in their places until it is back: what it goes on sending
// over the others is not lost.
void CDeviceCommMdl::OnLinkLost(uint32_t nSlot) {
    const auto info = GetDeviceInfo();
    WriteLog("CDeviceCommMdl::CInterOnDisconnect %s:%u, nType = %u", info.strAddress.c_str(), info.nPort, nSlot);
    if (nSlot != kMainLink && Offer(&CDeviceFeature::ExpectsLinkLoss)) {
        if (nSlot != kFirstSubLink) m_nHeldLoss = nSlot;  // nothing comes over the first one
        return;
    }
    std::unique_lock lock(m_loginMutex);
    m_login.eState = kLoggedOut;
    const bool bReport = std::exchange(m_login.bReported, false);
    const uint32_t nLosses = m_login.nLosses += bReport;
    lock.unlock();
    if (nSlot == kMainLink) ForgetSession();
    if (!bReport) return;

    const bool bReverse = info.nListenServerId > 0;
    const auto message = AX_OS::MakeRef<CInterDeviceDiscon>();
    CDeviceEvent& device = message->m_event;
    device.strAddress = bReverse ? info.registration.strAddress : info.strAddress;
    device.nPort = bReverse ? info.registration.nPort : info.nPort;
    if (bReverse) device.strSerial = info.registration.strSerial;
    device.nListenServerId = info.nListenServerId;
    device.nRegistrationValue = info.registration.nValue;
    device.nLoginId = info.nLoginId;
    device.nLosses = nLosses;
    device.bMayReconnect = !IsRegisteredLogin(info.nLoginKind);
    PostPdu(message);
}

// The device may do without a link for a while, but it doesn't open it again by itself.
void CDeviceCommMdl::ReportHeldLoss() {
    const uint32_t nSlot = m_nHeldLoss.exchange(kMainLink);
    if (nSlot != kMainLink) OnLinkLost(nSlot);
}

// True when only another link was lost, and something has begun since that a reconnection would cut off.
bool CDeviceCommMdl::NeedsMainLink() {
    std::unique_lock lock(m_loginMutex);
    const bool bLost = m_login.eState == kLoggedOut && !m_login.bRefused;
    lock.unlock();
    const Link link = GetLink(kMainLink);
    return bLost && link && link->IsConnected() && Offer(&CDeviceFeature::ExpectsLinkLoss);
}
