#include "device/connection/video_channel.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "device/connection/device_comm_mdl.h"
#include "message/inner_messages.h"
#include "protocol/login_messages.h"
#include "runtime/diagnostics.h"
#include "runtime/log_writer.h"
#include "transport/nat/nat_connection.h"

using AX_OS::CRefPtr;

CVideoChannel::Link CVideoChannel::GetLink() const {
    std::lock_guard lock(m_mutex);
    return m_link;
}

CVideoChannel::Link CVideoChannel::ExchangeLink(Link link) {
    std::lock_guard lock(m_mutex);
    return m_bClosed ? link : std::exchange(m_link, std::move(link));
}

CVideoChannel::EState CVideoChannel::GetState() const {
    const Link link = GetLink();
    return link ? static_cast<EState>(link->GetConState()) : kNoLink;
}

int32_t CVideoChannel::Connect(const Target& target, bool bWaitClaim, uint32_t nTimeoutMs) {
    if (GetState() == kNoLink && Open(target, nTimeoutMs) < 0) return -1;
    if (GetState() == kClaimed) return 0;
    return Claim(target, bWaitClaim);
}

int32_t CVideoChannel::PollConnect(uint32_t nStream, const Target& target, bool bWaitClaim, Clock::time_point end) {
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now());
    int32_t nResult = GetState() == kNoLink ? PollOpen(target) : 1;
    if (nResult == 0 && left.count() <= 0) nResult = -1;
    const bool bWasOpening = std::exchange(m_bOpening, nResult == 0);
    if (nResult == 0) return 0;
    if (!target.bNat && (bWasOpening || nResult < 0)) {
        WriteLog("CVideoChannel::Connect %s:%u, nType = %d, channel = %u, time = %d, ret = %d",
                 target.strAddress.c_str(), target.nPort, 0, m_nChannel, static_cast<int32_t>(left.count()),
                 nResult < 0 ? nResult : 0);
    }
    if (nResult < 0) {
        DropLink();
        return -1;
    }
    if (GetState() != kClaimed && Claim(target, bWaitClaim) < 0) return -1;
    UseConnection(nStream);
    return GetState() == kClaimed ? 1 : -1;  // it may have been closed just before
}

void CVideoChannel::StopOpening() {
    if (std::exchange(m_bOpening, false)) DropLink();
}

int32_t CVideoChannel::PollOpen(const Target& target) {
    if (m_bOpening) {
        const auto natLink = GetLink().Cast<CSDKWQClient>();
        return natLink ? natLink->PollConnect() : m_bOpenFailed ? -1 : 0;
    }
    m_openingTime = Clock::now();
    const Link link = PlaceNewLink(target);
    const char* const szAddress = target.strAddress.c_str();
    if (const auto natLink = link.Cast<CSDKWQClient>()) return natLink->BeginConnect(szAddress) ? 0 : -1;
    const auto tcpLink = link.Cast<CSDKTcpClient>();
    return tcpLink && tcpLink->Open(szAddress, static_cast<uint16_t>(target.nPort)) >= 0 ? 0 : -1;
}

// Null when the channel is closed.
CVideoChannel::Link CVideoChannel::PlaceNewLink(const Target& target) {
    Link link;
    if (target.bNat) {
        link = AX_OS::MakeRef<CSDKWQClient>(this, m_nChannel, kDvripParser);
    } else {
        const auto tcpLink = AX_OS::MakeRef<CSDKTcpClient>(this, m_nChannel, kDvripParser);
        tcpLink->EnableHeartbeat(false);
        link = tcpLink;
    }
    if (const Link old = ExchangeLink(link)) {
        WriteLog("CVideoChannel::Connect NOT EMPTY");
        old->Close();
        if (old == link) return nullptr;
    }
    m_bHeartbeatArmed = m_bOpenFailed = false;  // the old one says nothing any more
    m_nUsers = 0;
    return link;
}

int32_t CVideoChannel::Open(const Target& target, uint32_t nTimeoutMs) {
    const Link link = PlaceNewLink(target);
    if (!link) return -1;
    int32_t nResult = 0;
    if (const auto natLink = link.Cast<CSDKWQClient>()) {
        nResult = natLink->Connect(target.strAddress.c_str(), true);
    } else if (const auto tcpLink = link.Cast<CSDKTcpClient>()) {
        nResult = tcpLink->Connect(target.strAddress.c_str(), static_cast<uint16_t>(target.nPort),
                                   static_cast<int32_t>(nTimeoutMs));
        WriteLog("CVideoChannel::Connect %s:%u, nType = %d, channel = %u, time = %u, ret = %d",
                 target.strAddress.c_str(), target.nPort, 0, m_nChannel, nTimeoutMs, nResult);
    }
    return nResult;
}

int32_t CVideoChannel::Claim(const Target& target, bool bWait) {
    constexpr uint8_t kMediaLink = 1;
    constexpr uint32_t kConfirmationMs = 100;
    constexpr uint32_t kPauseMs = 20;  // so that the device can keep up with the claims of all its channels
    const auto claim = CRelateLogin::Create();
    claim->m_nSessionId = target.nSessionId;
    claim->m_nLinkType = kMediaLink;
    claim->m_nChannel = static_cast<uint8_t>(m_nChannel + 1);

    const Link link = GetLink();
    m_claimed.Reset();
    if (!link || CDeviceCommMdl::SendFrame(*link, *claim) < kTransportSent) {
        DropLink();
        return -1;
    }
    if (bWait) {
        m_claimed.Wait(kConfirmationMs);
    } else {
        AX_OS::SleepMs(kPauseMs);
    }
    // Without a confirmation, too. A refusal that comes later counts.
    link->SetConState(kClaimed);
    return GetState() == kClaimed ? 0 : -1;
}

void CVideoChannel::OnClaimed(uint8_t nResult) {
    const bool bAccepted = nResult == 0 || nResult == 2;
    if (const Link link = GetLink()) link->SetConState(bAccepted ? kClaimed : kRefused);
    if (bAccepted) m_claimed.Set();
}

void CVideoChannel::MarkWaitingReverse() {
    std::lock_guard lock(m_mutex);
    if (!m_link) m_bWaitingReverse = true;
}

bool CVideoChannel::SetReverseTcpClient(const CRefPtr<CSDKTcpClient>& link, bool bForce) {
    {
        std::lock_guard lock(m_mutex);
        if (!link || m_link || m_bClosed || !(bForce || m_bWaitingReverse)) return false;
        m_bWaitingReverse = false;
        m_nUsers = kDevice;
        m_link = link;
    }
    link->EnableHeartbeat(false);
    link->SetConState(kClaimed);
    link->SetListener(this, m_nChannel);
    DebugLine("[qvnetsdk]CVideoChannel::SetReverseTcpClient, channel = %u, sub conid = %d.\n", m_nChannel,
              link->GetConnId());
    return true;
}

void CVideoChannel::DropLink() {
    if (const Link link = ExchangeLink(nullptr)) link->Close();
    m_bHeartbeatArmed = false;
}

// --- Datagram links

CVideoChannel::DatagramLinks CVideoChannel::GetDatagramLinks() const {
    std::lock_guard lock(m_mutex);
    return m_datagramLinks;
}

bool CVideoChannel::OpenDatagramLink(uint32_t nStream, const DatagramTarget& target) {
    for (const DatagramLink& other : GetDatagramLinks()) {
        if (other.link && other.target == target && other.link->IsConnected()) return PlaceDatagramLink(nStream, other);
    }
    if (target.nPort > UINT16_MAX) return false;
    const auto nPort = static_cast<uint16_t>(target.nPort);
    CRefPtr<TPUDPClient> link;
    int32_t nResult = 0;
    if (target.bMulticast) {
        link = AX_OS::MakeRef<CSDKMulticast>(this, m_nChannel, kDvripParser, target.strSource);
        nResult = link->BindOpen(target.strLocal.c_str(), 0, target.strAddress.c_str(), nPort);
    } else {
        link = AX_OS::MakeRef<CSDKUdpClient>(this, m_nChannel, kDvripParser);
        nResult = link->BindOpen(target.strLocal.c_str(), 0, target.strAddress.c_str(), nPort);
    }
    return nResult >= 0 && PlaceDatagramLink(nStream, {target, link});
}

void CVideoChannel::CloseDatagramLink(uint32_t nStream) {
    PlaceDatagramLink(nStream, {});
}

// Closes the link that was there unless a stream still has it. False, and the new one closed, when the channel is.
bool CVideoChannel::PlaceDatagramLink(uint32_t nStream, DatagramLink datagrams) {
    std::unique_lock lock(m_mutex);
    const bool bPlaced = !m_bClosed;
    if (bPlaced) std::swap(m_datagramLinks.at(nStream), datagrams);
    const bool bShared =
        std::ranges::any_of(m_datagramLinks, [&](const DatagramLink& other) { return other.link == datagrams.link; });
    lock.unlock();
    if (datagrams.link && !bShared) datagrams.link->Close();
    return bPlaced;
}

CNetAddress CVideoChannel::GetLocalAddress(uint32_t nStream) const {
    CRefPtr<TPPortContext> link = GetDatagramLinks().at(nStream).link;
    if (!link) link = GetLink().Cast<TPPortContext>();
    return link ? link->GetLocalAddress() : CNetAddress();
}

// --- All links

void CVideoChannel::CloseConnections() {
    std::unique_lock lock(m_mutex);
    m_bClosed = true;
    const Link link = std::exchange(m_link, nullptr);
    const DatagramLinks datagramLinks = std::exchange(m_datagramLinks, {});
    lock.unlock();
    if (link) link->Close();
    for (const DatagramLink& datagrams : datagramLinks) {
        if (datagrams.link) datagrams.link->Close();
    }
}

// A datagram link has no heartbeat, so its silence only tells that the camera is: it stays for when that comes back.
void CVideoChannel::CheckConnections() {
    const Link link = GetLink();
    if (link && link->GetConState() > kNoLink) link->DoHeartbeat();
}

void CVideoChannel::OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection*, uint32_t) {
    const auto owner = CRefPtr<CDeviceCommMdl>::IfHeld(m_pOwner);
    if (!owner) return;
    if (const auto event = pdu.Cast<CInterOnDisconnect>()) {
        m_bOpenFailed = true;
        if (m_nUsers == 0) return;  // nothing is lost: the next view opens another one
        event->m_nClientId = kFirstSlot + m_nChannel;
        return owner->OnNetPacket(pdu, nullptr, event->m_nClientId);
    }
    if (const auto event = pdu.Cast<CInterOnConnect>()) {
        m_bOpenFailed = !event->m_bConnected;
        return;
    }
    const auto frame = pdu.Cast<CDvripPDU>();
    if (!frame) return;
    switch (frame->GetCommand()) {
        case 0xB1:
            if (!m_bHeartbeatArmed.exchange(true)) {
                if (const auto link = GetLink().Cast<CSDKTcpClient>()) link->EnableHeartbeat(true);
            }
            break;
        case 0xBC:
        case 0xEE:
        case 0xF6:
            owner->OnNetPacket(pdu, nullptr, kFirstSlot + m_nChannel);
            break;
        case 0xF1:
            if (const auto answer = frame.Cast<CRelateLoginAck>()) OnClaimed(answer->m_nResult);
            break;
        default:
            WriteLog("CVideoChannel Received unknown DvripPacket, id = %d", frame->GetCommand());
    }
}
