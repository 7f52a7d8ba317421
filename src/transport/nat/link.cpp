#include "transport/nat/link.h"

#include <algorithm>
#include <system_error>

#include "platform/host_address.h"
#include "runtime/address.h"
#include "runtime/text.h"
#include "runtime/threads.h"
#include "transport/socket_calls.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t kAddressField = 16;
constexpr uint32_t kPortRange = 300;
constexpr int32_t kMaxRounds = 5;
constexpr uint32_t kMaxProbes = 20;
constexpr uint32_t kRelayedProbesFrom = 3;
constexpr int32_t kMaxUnansweredKeepalives = 3;
constexpr uint32_t kStreamVersion = 36;   // the first that has streams
constexpr uint32_t kRefusalVersion = 50;  // the first whose refusal code means something
constexpr int32_t kTimedOut = -3;

bool IsLoopback(const CNetAddress& address) {
    return Ipv4ToText(address.nAddress) == "127.0.0.1";
}

std::vector<uint32_t> ParseAddresses(std::string_view strList) {
    constexpr size_t kShortest = 7;
    std::vector<uint32_t> addresses;
    std::string_view strItem;
    while (SplitAtSeparator(strList, ",", strItem, strList)) {
        if (strItem.size() >= kShortest) addresses.push_back(TextToIpv4(std::string(strItem).c_str()));
    }
    return addresses;
}

std::string GetHostAddressList() {
    std::string strList;
    for (const uint32_t nAddress : GetHostAddresses()) {
        const std::string strAddress = Ipv4ToText(nAddress);
        if (strList.size() + strAddress.size() + 1 >= kWQTextField) break;
        if (!strList.empty()) strList += ',';
        strList += strAddress;
    }
    return strList;
}

}  // namespace

CWQLink::CWQLink(const CWQLinkContext& context, Party party)
    : m_context(context), m_party(std::move(party)), m_bInitiator(m_party.nPeerSessionId == 0) {
    m_peer.nSessionId = m_party.nPeerSessionId;
}

bool CWQLink::Bind(uint16_t nLocalPort) {
    for (auto& socket : m_sockets) {
        socket = BindRandomUdpPort(nLocalPort + 1U, nLocalPort + kPortRange);
        if (!socket) socket = BindUdpPort(0);
    }
    return m_sockets[kDirect] && m_sockets[kRelayed];
}

bool CWQLink::Start() {
    std::lock_guard lock(m_mutex);
    try {
        if (!m_bClosing) {
            m_thread = AX_OS::StartThread("qvnet_wqlink", [this] {
                const std::unique_ptr<CWQLink, void (*)(CWQLink*)> end(
                    this, [](CWQLink* pLink) { pLink->SetState(EState::kEnded); });
                Run();
            });
            return true;
        }
    } catch (const std::system_error&) {
        // Ends before it has begun.
    }
    m_eState = EState::kEnded;
    return false;
}

void CWQLink::Close() {
    std::shared_ptr<CWQRecords> records;
    {
        std::lock_guard lock(m_mutex);
        m_bClosing = true;
        records = m_records;
    }
    if (records) records->Close();
    m_wake.Set();
}

void CWQLink::Join() {
    std::thread thread;
    {
        std::lock_guard lock(m_mutex);
        thread.swap(m_thread);
    }
    if (thread.joinable()) thread.join();
}

void CWQLink::Peer::AddKnown(uint32_t nAddress) {
    constexpr size_t kMaxKnown = 64;
    const bool bNew = std::find(known.begin(), known.end(), nAddress) == known.end();
    if (bNew && known.size() < kMaxKnown) known.push_back(nAddress);
}

// --- What others ask and tell

bool CWQLink::HasEnded() const {
    std::lock_guard lock(m_mutex);
    return m_eState == EState::kEnded;
}

void CWQLink::SetState(EState eState) {
    std::lock_guard lock(m_mutex);
    m_eState = eState;
    m_changed.notify_all();
}

int32_t CWQLink::AwaitConnected(std::chrono::microseconds limit) {
    std::unique_lock lock(m_mutex);
    const auto isDecided = [this] { return m_eState != EState::kSettingUp; };
    if (limit.count() == 0) {
        m_changed.wait(lock, isDecided);
    } else if (!m_changed.wait_for(lock, limit, isDecided)) {
        lock.unlock();
        Close();
        return kTimedOut;
    }
    return m_eState == EState::kConnected ? m_party.nLinkId : 0;
}

int32_t CWQLink::Send(const CWQBlockType& type, std::span<const uint8_t> data, bool bWait) {
    std::unique_lock lock(m_mutex);
    if (!IsConnected() || !m_outbox || data.empty()) return 0;
    const auto outbox = m_outbox;
    const auto records = m_records;
    lock.unlock();

    const auto block = outbox->Add(type, data);
    if (!block) return outbox->IsClosed() ? 0 : CWQOutbox::kFull;
    if (records) {
        records->Flush();
    } else {
        NoteChange();
    }
    const bool bMayWait = m_nThread != AX_OS::GetCurrentThreadNo();
    return bWait && bMayWait ? outbox->Await(block) : static_cast<int32_t>(data.size());
}

bool CWQLink::SendPortData(uint16_t nPort, std::span<const uint8_t> data) {
    CWQMessage message(kWQPortData, 12 + data.size());
    message.U16At(4, nPort);
    message.U32At(6, static_cast<uint32_t>(data.size()));
    message.BytesAt(12, data);
    std::unique_lock lock(m_mutex);
    if (!IsConnected()) return false;
    if (const auto records = m_records) {
        lock.unlock();
        return records->SendDatagramToPeer(message.GetBytes());
    }
    return SendDatagramAndUnlock(lock, m_sockets[m_ePath].Get(), message.GetBytes(), m_endpoint);
}

// A block leaves the outbox when the stream has it, so the outbox comes first.
bool CWQLink::HasPeerTakenAll() const {
    std::lock_guard lock(m_mutex);
    return (!m_outbox || m_outbox->HasSentAll()) && (!m_records || m_records->HasPeerTakenAll());
}

bool CWQLink::IsAnsweredBy(const CWQIntroduction& introduction) const {
    return introduction.nPeerSessionId == m_party.nSessionId && introduction.strId == m_party.strPeerId;
}

bool CWQLink::IsRequestedBy(const CWQIntroduction& introduction) const {
    return !m_bInitiator && introduction.nSessionId == m_party.nPeerSessionId &&
           introduction.strId == m_party.strPeerId;
}

void CWQLink::Introduce(const CWQIntroduction& introduction) {
    Peer peer;
    peer.nSessionId = introduction.nSessionId;
    peer.address = introduction.address;
    peer.localAddresses = ParseAddresses(introduction.strLocalAddresses);
    peer.nLocalPort = introduction.nLocalPort;
    peer.nVersion = introduction.nVersion;
    peer.relay = introduction.relay;
    peer.nRefusal = introduction.nRefusal;
    peer.known = ParseAddresses(introduction.strPublicAddresses);
    for (const uint32_t nAddress : peer.localAddresses)
        peer.AddKnown(nAddress);
    peer.AddKnown(peer.address.nAddress);
    peer.AddKnown(peer.relay.nAddress);
    {
        std::lock_guard lock(m_mutex);
        peer.nServiceState = m_peer.nServiceState;
        for (const uint32_t nAddress : m_peer.known)
            peer.AddKnown(nAddress);
        m_peer = std::move(peer);
    }
    NoteChange();
}

void CWQLink::SetServiceState(int32_t nState) {
    {
        std::lock_guard lock(m_mutex);
        m_peer.nServiceState = nState;
    }
    NoteChange();
}

void CWQLink::NoteChange() {
    ++m_nChanges;
    m_wake.Set();
}

CWQLink::Peer CWQLink::GetPeer() const {
    std::lock_guard lock(m_mutex);
    return m_peer;
}

bool CWQLink::IsPeer(uint32_t nAddress) const {
    std::lock_guard lock(m_mutex);
    return std::find(m_peer.known.begin(), m_peer.known.end(), nAddress) != m_peer.known.end();
}

// --- The thread

void CWQLink::Run() {
    m_nThread = AX_OS::GetCurrentThreadNo();
    while (!IsOver()) {
        if (!m_records) {
            Turn();
        } else if (!m_records->Receive([this](const auto& type, auto data) { Deliver(type, data); })) {
            End(kWQLost);
        }
    }
    Finish();
}

void CWQLink::Turn() {
    m_nSeenChanges = m_nChanges;
    const Peer peer = GetPeer();
    if (m_bConnected) {
        KeepAlive();
    } else if (peer.nServiceState == 0) {
        RequestLink();
    } else if (peer.nServiceState < 0) {
        End(kWQPeerOffline);
    } else if (peer.nSessionId == 0) {
        ServeWhile([this] { return GetPeer().nSessionId == 0; }, CWQClock::now() + NatTime(1s));
        if (GetPeer().nSessionId == 0) End(kWQNotIntroduced);
    } else {
        Probe(peer);
    }
}

void CWQLink::RequestLink() {
    const auto isOpen = [this] { return !m_bConnected && GetPeer().nServiceState == 0; };
    SendLinkRequest();
    ServeWhile(isOpen, CWQClock::now() + NatTime(1s));
    if (++m_nRounds >= kMaxRounds && isOpen()) End(kWQNotAccepted);
}

void CWQLink::Probe(const Peer& peer) {
    if (peer.nVersion >= kRefusalVersion && peer.nRefusal < 0) return End(kWQRefused);
    if (m_nProbes > kMaxProbes) return End(kWQNoPath);
    const auto now = CWQClock::now();
    if (!m_bRelayReady && m_nProbes > 1 && now >= m_lastRelayRequest + NatTime(1s)) {
        SendToRelay(kWQRelayRequest, peer);
        m_lastRelayRequest = now;
    }
    if (m_nProbes == 0 || now >= m_lastProbe + NatTime(500ms)) {
        SendProbes(peer);
        m_lastProbe = now;
    }
    ServeUntil(std::min(now + NatTime(200ms), m_lastProbe + NatTime(500ms)));
}

void CWQLink::KeepAlive() {
    const auto now = CWQClock::now();
    if (now >= m_lastKeepalive + NatTime(5s)) {
        SendKeepalive();
    } else if (m_nUnansweredKeepalives > kMaxUnansweredKeepalives) {
        return End(kWQLost);
    }
    // The last chance for an answer is short.
    const bool bLast = m_nUnansweredKeepalives > kMaxUnansweredKeepalives;
    const Time due = bLast ? now + NatTime(200ms) : m_lastKeepalive + NatTime(5s);
    ServeUntil(m_sender ? std::min(due, m_sender->Step(now)) : due);
}

void CWQLink::Finish() {
    if (m_bConnected && m_party.nMode == 0 && !m_records) SendToPeer(CWQMessage(kWQClose, 24).GetBytes());
    if (m_records) m_records->Close();
    if (m_outbox) m_outbox->Close(m_records ? -1 : CWQFragmentSender::kFailed);
    {
        std::lock_guard lock(m_mutex);
        for (auto& socket : m_sockets)
            socket.Reset();
    }
    // Nobody here has heard of a link that a peer wanted and that never came up.
    const bool bReport = !m_bClosing && (m_bInitiator || m_bConnected);
    const auto& onDisconnected = m_context.callbacks.onDisconnected;
    if (bReport && onDisconnected) onDisconnected(m_party.nLinkId, m_nReason);
}

// --- Receiving

void CWQLink::ServeUntil(Time end) {
    while (!IsOver() && m_nChanges == m_nSeenChanges) {
        const auto now = CWQClock::now();
        pollfd items[] = {{.fd = m_sockets[kDirect].Get(), .events = POLLIN, .revents = 0},
                          {.fd = m_sockets[kRelayed].Get(), .events = POLLIN, .revents = 0},
                          m_wake.GetPollItem()};
        if (now >= end || !WaitReadable(items, end - now)) return;
        if (items[2].revents) m_wake.Clear();
        if (items[kDirect].revents) Receive(kDirect);
        if (items[kRelayed].revents) Receive(kRelayed);
    }
}

template <class Condition>
void CWQLink::ServeWhile(Condition condition, Time end) {
    for (;;) {
        m_nSeenChanges = m_nChanges;
        if (IsOver() || !condition() || CWQClock::now() >= end) return;
        ServeUntil(end);
    }
}

void CWQLink::Receive(ESocket eSocket) {
    uint8_t buffer[kWQMaxDatagram];
    CNetAddress source;
    const ssize_t n = ReceiveFrom(m_sockets[eSocket].Get(), buffer, &source);
    if (n < 0) return;
    const CWQPacket packet({buffer, static_cast<size_t>(n)}, source);
    if (packet.IsValid()) Dispatch(packet, eSocket);
}

void CWQLink::Dispatch(const CWQPacket& packet, ESocket eSocket) {
    const CNetAddress& source = packet.GetSource();
    switch (packet.GetType()) {
        case kWQPingAnswer:
            if (!m_context.service.IsServer(source)) return;
            m_mapped = {TextToIpv4(packet.TextAt(4, kAddressField).c_str()), packet.U16At(20)};
            return;
        case kWQIntroduction:
        case kWQLinkState:
            if (m_context.service.IsServer(source)) m_context.onServiceMessage(packet);
            return;
        case kWQProbe:
            return OnProbe(packet, eSocket);
        case kWQProbeAnswer:
            return OnProbeAnswer(packet, eSocket);
        case kWQRelayReady:
            if (source.nAddress == GetPeer().relay.nAddress) m_bRelayReady = true;
            return;
        default:
            if (!IsPeer(source.nAddress)) return;
            m_nUnansweredKeepalives = 0;
            return DispatchFromPeer(packet, eSocket);
    }
}

void CWQLink::DispatchFromPeer(const CWQPacket& packet, ESocket eSocket) {
    const auto type = packet.GetType();
    if (type == kWQKeepalive) return OnKeepalive(packet, eSocket);
    if (type == kWQClose) return End(kWQPeerClosed);
    if (!m_bConnected) return;
    const auto answer = [&](const CWQMessage& message) { SendFrom(eSocket, message.GetBytes(), packet.GetSource()); };
    if (type == kWQFragment && m_receiver) {
        m_receiver->OnFragment(
            packet, [this](const auto& t, auto data) { Deliver(t, data); }, answer);
    } else if (type == kWQFragmentAck && m_sender) {
        m_sender->OnAcknowledgement(packet);
        ++m_nChanges;
    } else if (type == kWQRequest) {
        OnRequest(packet, eSocket);
    } else if (type == kWQRequestAnswer && m_context.callbacks.onRequestResult) {
        m_context.callbacks.onRequestResult(m_party.nLinkId, packet.I32At(4));
    } else if (type == kWQPortData) {
        OnPortData(packet);
    }
}

void CWQLink::OnProbe(const CWQPacket& packet, ESocket eSocket) {
    const uint32_t nSessionId = packet.U32At(4);
    if (packet.TextAt(8, kWQTextField) != m_party.strPeerId) return;
    {
        std::lock_guard lock(m_mutex);
        if (m_peer.nSessionId != 0 && m_peer.nSessionId != nSessionId) return;
        if (m_peer.nSessionId == 0) {
            m_peer.nSessionId = nSessionId;
            m_peer.nServiceState = 1;
            ++m_nChanges;
        }
        m_peer.AddKnown(packet.GetSource().nAddress);
    }
    m_nUnansweredKeepalives = 0;
    // The peer gets its own probe back, signed by this side.
    std::vector<uint8_t> answer(packet.GetBytes().begin(), packet.GetBytes().end());
    CFieldWriter fields(answer.data(), answer.size());
    fields.U16At(2, kWQProbeAnswer);
    fields.U32At(4, m_party.nSessionId);
    fields.TextAt(8, kWQTextField, m_context.service.GetSelf().strLocalId);
    fields.U32At(116, 0);
    SendFrom(eSocket, answer, packet.GetSource());
}

void CWQLink::OnProbeAnswer(const CWQPacket& packet, ESocket eSocket) {
    const uint32_t nSessionId = packet.U32At(4);
    if (m_bConnected || nSessionId == 0 || packet.TextAt(8, kWQTextField) != m_party.strPeerId) return;
    {
        std::lock_guard lock(m_mutex);
        if (m_peer.nSessionId != nSessionId) return;
        if (packet.U32At(116) == 0) m_peer.nVersion = packet.U32At(112);
        m_peer.AddKnown(packet.GetSource().nAddress);
    }
    Establish(eSocket, packet.GetSource());
}

void CWQLink::OnKeepalive(const CWQPacket& packet, ESocket eSocket) {
    {
        std::lock_guard lock(m_mutex);
        if (packet.U32At(12) == 1) m_peer.nVersion = packet.U32At(8);
        m_ePath = eSocket;
        m_endpoint = packet.GetSource();
    }
    if (!m_bConnected) Establish(eSocket, packet.GetSource());
}

void CWQLink::OnRequest(const CWQPacket& packet, ESocket eSocket) {
    const auto& onRequest = m_context.callbacks.onRequest;
    const int32_t nResult = onRequest ? onRequest(m_party.nLinkId, packet.BytesAt(4, packet.GetSize()),
                                                  packet.BytesAt(36, packet.GetSize()))
                                      : 1;
    CWQMessage answer(kWQRequestAnswer, 24);
    answer.BytesAt(4, packet.BytesAt(4, 20));
    answer.U32At(4, static_cast<uint32_t>(nResult));
    SendFrom(eSocket, answer.GetBytes(), packet.GetSource());
}

void CWQLink::OnPortData(const CWQPacket& packet) {
    const uint16_t nPort = packet.U16At(4);
    const auto data = packet.BytesAt(12, packet.U16At(6));
    if (nPort == 0) {
        Deliver({}, data);
    } else if (m_context.callbacks.onPortData) {
        m_context.callbacks.onPortData(m_party.nLinkId, nPort, data);
    }
}

void CWQLink::Deliver(const CWQBlockType& type, std::span<const uint8_t> data) {
    const auto& callbacks = m_context.callbacks;
    if (m_bClosing) return;
    if (type.nType != 0) {
        if (callbacks.onRecord) callbacks.onRecord(m_party.nLinkId, type, data);
    } else if (callbacks.onData) {
        callbacks.onData(m_party.nLinkId, data);
    }
}

// --- Connected

void CWQLink::Establish(ESocket eSocket, const CNetAddress& source) {
    const Peer peer = GetPeer();
    {
        std::lock_guard lock(m_mutex);
        m_ePath = eSocket;
        m_endpoint = source;
    }
    m_bConnected = true;
    ++m_nChanges;
    if (eSocket == kDirect && m_bRelayReady) SendToRelay(kWQRelayRelease, peer);
    m_nUnansweredKeepalives = 0;
    SendKeepalive();
    if (m_party.nMode == 1 && !m_bInitiator) return HandOver();
    if (m_party.nMode == 0 && !MakeCarrier()) return End(kWQNoStream);
    SetState(EState::kConnected);
    if (m_party.nMode == 0 && m_context.callbacks.onConnected) m_context.callbacks.onConnected(m_party.nLinkId);
}

bool CWQLink::MakeCarrier() {
    std::lock_guard lock(m_mutex);
    m_outbox = std::make_shared<CWQOutbox>();
    if (m_peer.nVersion < kStreamVersion) {
        m_sender = std::make_unique<CWQFragmentSender>(m_outbox, [this](auto data) { return SendToPeer(data); });
        m_receiver = std::make_unique<CWQFragmentReceiver>();
        return true;
    }
    // The stream takes the socket over; the other one has served. From now on nobody answers the peer's probes, so the
    // stream repeats the keepalive in case the first one got lost.
    const CWQMessage keepalive = MakeKeepalive();
    const auto call = keepalive.GetBytes();
    m_records = std::make_shared<CWQRecords>(std::move(m_sockets[m_ePath]), m_endpoint, m_peer.known, m_outbox,
                                             std::vector(call.begin(), call.end()));
    for (auto& socket : m_sockets)
        socket.Reset();
    return m_context.streams.Add(m_records);
}

void CWQLink::HandOver() {
    std::unique_lock lock(m_mutex);
    auto socket = std::move(m_sockets[m_ePath]);
    const CNetAddress peer = m_endpoint;
    m_bClosing = true;
    lock.unlock();
    const auto& onSocket = m_context.callbacks.onSocket;
    if (onSocket) onSocket(std::move(socket), Ipv4ToText(peer.nAddress), peer.nPort);
}

// --- Sending

void CWQLink::SendLinkRequest() {
    const CWQSelf self = m_context.service.GetSelf();
    const Peer peer = GetPeer();
    CWQIntroduction request;
    request.nSessionId = m_party.nSessionId;
    request.strId = self.strLocalId;
    request.strPeerId = m_party.strPeerId;
    request.address = m_mapped;
    request.nLocalPort = GetLocalPort(m_sockets[kDirect]);
    request.strLocalAddresses = GetHostAddressList();
    request.nPeerSessionId = peer.nSessionId;
    request.relay = peer.relay;
    request.nMode = m_party.nMode;
    request.nSeconds = CWQTime::Now().nSeconds;
    request.nNatType = self.nNatType;
    request.strPublicAddresses = self.strPublicAddresses;
    SendFrom(kDirect, request.Write().GetBytes(), self.service);
}

void CWQLink::SendProbes(const Peer& peer) {
    const CWQSelf self = m_context.service.GetSelf();
    CWQMessage probe(kWQProbe, 120);
    probe.U32At(4, m_party.nSessionId);
    probe.TextAt(8, kWQTextField, self.strLocalId);
    probe.U32At(108, m_nProbes);
    probe.U32At(112, kWQVersion);
    probe.U32At(116, 1);
    const bool bFirst = m_nProbes == 0;
    if (bFirst) {
        for (const uint32_t nAddress : peer.localAddresses)
            SendFrom(kDirect, probe.GetBytes(), {nAddress, peer.nLocalPort});
    }
    if (m_nProbes < kMaxProbes && peer.address.nPort != 0) {
        // Behind a strict NAT the first one only opens the way, and must not close the peer's.
        const bool bBeside = bFirst && self.nNatType >= 3;
        SendFrom(kDirect, probe.GetBytes(),
                 {peer.address.nAddress, static_cast<uint16_t>(peer.address.nPort + (bBeside ? 1 : 0))});
    }
    if (m_nProbes >= kRelayedProbesFrom && m_bRelayReady) SendFrom(kRelayed, probe.GetBytes(), peer.relay);
    ++m_nProbes;
}

void CWQLink::SendToRelay(EWQType eType, const Peer& peer) {
    if (peer.relay.nPort == 0 || IsLoopback(peer.relay)) return;
    CWQMessage message(eType, 212);
    message.TextAt(4, kWQTextField, m_context.service.GetSelf().strLocalId);
    message.U32At(104, m_party.nSessionId);
    message.TextAt(108, kWQTextField, m_party.strPeerId);
    message.U32At(208, peer.nSessionId);
    SendFrom(kRelayed, message.GetBytes(), peer.relay);
}

CWQMessage CWQLink::MakeKeepalive() {
    CWQMessage keepalive(kWQKeepalive, 24);
    keepalive.U32At(4, m_nProbes++);
    keepalive.U32At(8, kWQVersion);
    keepalive.U32At(12, 1);
    return keepalive;
}

void CWQLink::SendKeepalive() {
    SendToPeer(MakeKeepalive().GetBytes());
    m_lastKeepalive = CWQClock::now();
    ++m_nUnansweredKeepalives;
}

void CWQLink::SendFrom(ESocket eSocket, std::span<const uint8_t> data, const CNetAddress& target) {
    SendDatagram(m_sockets[eSocket].Get(), data, target);
}

// Only the link's thread changes where the peer is, so it may look without the lock.
bool CWQLink::SendToPeer(std::span<const uint8_t> data) {
    return SendDatagram(m_sockets[m_ePath].Get(), data, m_endpoint);
}
