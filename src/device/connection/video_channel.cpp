#include "device/connection/video_channel.h"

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

int32_t CVideoChannel::Open(const Target& target, uint32_t nTimeoutMs) {
    CRefPtr<CSDKTcpClient> tcpLink;
    CRefPtr<CSDKWQClient> natLink;
    if (target.bNat) {
        natLink = AX_OS::MakeRef<CSDKWQClient>(this, m_nChannel, kDvripParser);
    } else {
        tcpLink = AX_OS::MakeRef<CSDKTcpClient>(this, m_nChannel, kDvripParser);
        tcpLink->EnableHeartbeat(false);
    }
    const Link link = target.bNat ? Link(natLink) : Link(tcpLink);
    m_bHeartbeatArmed = false;
    if (const Link old = ExchangeLink(link)) {
        WriteLog("CVideoChannel::Connect NOT EMPTY");
        old->Close();
        if (old == link) return -1;  // the channel is closed
    }

    int32_t nResult = 0;
    if (target.bNat) {
        nResult = natLink->Connect(target.strAddress.c_str(), true);
    } else {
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
        if (const Link failed = ExchangeLink(nullptr)) failed->Close();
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
        m_link = link;
    }
    link->EnableHeartbeat(false);
    link->SetConState(kClaimed);
    link->SetListener(this, m_nChannel);
    DebugLine("[qvnetsdk]CVideoChannel::SetReverseTcpClient, channel = %u, sub conid = %d.\n", m_nChannel,
              link->GetConnId());
    return true;
}

void CVideoChannel::CloseConnections() {
    std::unique_lock lock(m_mutex);
    m_bClosed = true;
    const Link link = std::exchange(m_link, nullptr);
    lock.unlock();
    if (link) link->Close();
}

void CVideoChannel::CheckConnections() {
    const Link link = GetLink();
    if (link && link->GetConState() > kNoLink) link->DoHeartbeat();
}

void CVideoChannel::OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection*, uint32_t) {
    constexpr uint32_t kNoSlot = 100;  // tells the owner that this is no connection of its own
    const auto owner = CRefPtr<CDeviceCommMdl>::IfHeld(m_pOwner);
    if (!owner) return;
    if (const auto event = pdu.Cast<CInterOnDisconnect>()) {
        event->m_nClientId = m_nChannel + kNoSlot;
        return owner->OnNetPacket(pdu, nullptr, event->m_nClientId);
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
            owner->OnNetPacket(pdu, nullptr, m_nChannel + kNoSlot);
            break;
        case 0xF1:
            if (const auto answer = frame.Cast<CRelateLoginAck>()) OnClaimed(answer->m_nResult);
            break;
        default:
            WriteLog("CVideoChannel Received unknown DvripPacket, id = %d", frame->GetCommand());
    }
}
