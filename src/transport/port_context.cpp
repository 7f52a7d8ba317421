#include "transport/port_context.h"

#include <linux/sockios.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <cerrno>

#include "runtime/address.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"
#include "runtime/threads.h"
#include "transport/socket_calls.h"
#include "transport/socket_engine.h"

using std::chrono::milliseconds;

TPPortContext::TPPortContext(ETransport eTransport, ITPListener* pOwner, uint32_t nEngineId)
    : ITPObject(nEngineId),
      m_eTransport(eTransport),
      m_bAccepted(false),
      m_pOwner(pOwner),
      m_timeout(Intervals().nSilenceMs) {}

TPPortContext::TPPortContext(ITPListener* pOwner, uint32_t nEngineId, int32_t nConnId, CFileDescriptor socket,
                             const CNetAddress& peer)
    : ITPObject(nEngineId),
      m_eTransport(ETransport::kTcp),
      m_bAccepted(true),
      m_nConnId(nConnId),
      m_pOwner(pOwner),
      m_socket(std::make_shared<const CFileDescriptor>(std::move(socket))),
      m_peer(peer),
      m_timeout(Intervals().nSilenceMs) {}

TPPortContext::~TPPortContext() {
    std::lock_guard lock(m_mutex);
    DropSocket();
}

// --- Opening and closing

int32_t TPPortContext::BindOpen(const char* szLocal, uint16_t nLocalPort, const char* szPeer, uint16_t nPeerPort) {
    SetBindAddress({TextToIpv4(szLocal), nLocalPort});
    return Open(szPeer, nPeerPort);
}

int32_t TPPortContext::CheckOpen() const {
    std::lock_guard lock(m_mutex);
    if (m_bAccepted) return kTransportAccepted;
    if (m_eState == EState::kClosed) return kTransportFailed;
    return m_socket ? kTransportWrongState : kTransportDone;
}

int32_t TPPortContext::StartConnecting(CFileDescriptor socket, const CNetAddress& peer) {
    std::lock_guard lock(m_mutex);
    const milliseconds deadline(Intervals().nConnectDeadlineMs);
    m_connectDeadline = Clock::now() + deadline;
    const int32_t nResult = TakeSocket(std::move(socket), peer, EState::kConnecting);
    if (nResult == kTransportDone) CSocketEngine::GetInstance().GetPort().Post(m_nConnId, deadline);
    return nResult;
}

int32_t TPPortContext::StartReceiving(CFileDescriptor socket, const CNetAddress& peer) {
    std::lock_guard lock(m_mutex);
    return TakeSocket(std::move(socket), peer, EState::kConnected);
}

int32_t TPPortContext::StartAccepted() {
    std::lock_guard lock(m_mutex);
    return m_socket ? Register(EState::kConnected) : kTransportFailed;
}

bool TPPortContext::IsOver() const {
    std::lock_guard lock(m_mutex);
    return m_eState == EState::kLost || m_eState == EState::kClosed;
}

int32_t TPPortContext::TakeSocket(CFileDescriptor socket, const CNetAddress& peer, EState eState) {
    if (m_eState == EState::kClosed) return kTransportFailed;  // closed while it was being opened
    if (m_socket) return kTransportWrongState;
    m_socket = std::make_shared<const CFileDescriptor>(std::move(socket));
    m_peer = peer;
    m_bPeerNamed = peer.nAddress != 0;
    m_nConnId = NextConnectionId();
    m_nLossReason = -1;
    m_bReceiving = true;
    m_bLostSends = false;
    m_bHeartbeatSent = m_bHeartbeatUntaken = m_bHeartbeatAnswered = m_bOutageLogged = false;
    return Register(eState);
}

int32_t TPPortContext::Register(EState eState) {
    m_eState = eState;
    m_lastActivity = Clock::now();
    int32_t nResult = kTransportFailed;
    if (CSocketEngine::GetInstance().Add(m_nConnId, this)) {
        if (Arm()) return kTransportDone;
        nResult = kTransportPostFailed;
    }
    DropSocket();
    m_eState = EState::kLost;
    return nResult;
}

void TPPortContext::DropSocket() {
    CSocketEngine::GetInstance().Remove(m_nConnId);
    m_socket.reset();
    m_queue.clear();
    m_nFrontSent = 0;
    m_bWriting = false;
    m_acks.clear();
    m_nEvents = 0;
}

int32_t TPPortContext::Close() {
    {
        std::lock_guard lock(m_mutex);
        m_pOwner = nullptr;
        m_eState = EState::kClosed;
        DropSocket();
    }
    m_gate.AwaitOthers();
    return kTransportDone;
}

void TPPortContext::Disconnect(EDisconnectReason eReason) {
    std::lock_guard lock(m_mutex);
    if (IsUsable()) GiveUp(eReason);
}

void TPPortContext::GiveUp(EDisconnectReason eReason) {
    m_nLossReason = eReason;
    m_nEvents |= CCompletionPort::kReadable;  // what has arrived comes first
    WakeWorker();
}

// --- Serving

bool TPPortContext::Arm() {
    if (!m_socket || m_gate.IsBusy()) return true;
    uint32_t nEvents = 0;
    if (m_eState == EState::kConnecting || (!m_queue.empty() && !m_bWriting)) nEvents |= CCompletionPort::kWritable;
    if (m_eState == EState::kConnected && m_bReceiving) nEvents |= CCompletionPort::kReadable;
    return nEvents == 0 || CSocketEngine::GetInstance().GetPort().Arm(m_socket->Get(), m_nConnId, nEvents);
}

void TPPortContext::WakeWorker() {
    if (!m_gate.IsBusy()) CSocketEngine::GetInstance().GetPort().Post(m_nConnId);
}

void TPPortContext::Serve(int32_t nConnId, uint32_t nEvents) {
    Lock lock(m_mutex);
    // Lost and opened again meanwhile: that the old socket was ready says nothing of the new one.
    if (nConnId != m_nConnId) return;
    m_nEvents |= nEvents;
    if (m_gate.IsBusy()) return;
    m_gate.Enter();
    for (bool bMore = true; bMore;) {
        try {
            bMore = ServeNext(lock);
        } catch (const std::exception& error) {
            // The owner has missed something, so it can't rely on the connection any more.
            DebugLine("[qvnetsdk] connection %d: %s\n", GetConnId(), error.what());
            if (!lock.owns_lock()) lock.lock();
            m_nEvents = 0;
            m_nLossReason = kPeerGone;
        }
    }
    m_gate.Leave();
    Arm();
}

bool TPPortContext::ServeNext(Lock& lock) {
    const bool bWritable = m_nEvents & CCompletionPort::kWritable;
    if (m_eState == EState::kConnecting) {
        m_nEvents = 0;
        if (!bWritable && Clock::now() < m_connectDeadline) return false;
        FinishConnect(lock, bWritable && GetSocketError(m_socket->Get()) == 0);
    } else if (m_eState != EState::kConnected) {
        return false;
    } else if (!m_acks.empty()) {
        DeliverAcks(lock);
    } else if (bWritable) {
        m_nEvents &= ~CCompletionPort::kWritable;
        WriteQueue(lock);
    } else if (m_nEvents & CCompletionPort::kReadable) {
        m_nEvents &= ~CCompletionPort::kReadable;
        Receive(lock);
    } else if (m_nLossReason >= 0) {
        DeliverLoss(lock);
    } else {
        return false;
    }
    return true;
}

void TPPortContext::FinishConnect(Lock& lock, bool bSuccess) {
    m_lastActivity = Clock::now();
    if (bSuccess) {
        m_eState = EState::kConnected;
    } else {
        DropSocket();
        m_eState = EState::kLost;
    }
    ITPListener* const pOwner = m_pOwner;
    const CNetAddress peer = m_peer;
    if (!pOwner) return;
    lock.unlock();
    pOwner->onConnect(GetEngineId(), GetConnId(), peer, bSuccess);
    lock.lock();
}

void TPPortContext::Receive(Lock& lock) {
    // Other connections want this thread too. What is left after so many pieces is reported again.
    constexpr int32_t kMaxPieces = 64;
    const std::span<uint8_t> buffer = CSocketEngine::GetReceiveBuffer();
    for (int32_t i = 0; i < kMaxPieces && m_eState == EState::kConnected && m_bReceiving; ++i) {
        CNetAddress source = m_peer;
        const ssize_t n = ReadPiece(lock, buffer, source);
        if (m_eState != EState::kConnected || n == -EAGAIN) return;
        if (n <= 0) {
            if (!IsStream()) continue;  // an empty datagram, or word of one that didn't arrive
            if (m_nLossReason < 0) m_nLossReason = kPeerGone;
            return;
        }
        NoteReceived(source);
        buffer.data()[n] = 0;
        DeliverData(lock, buffer.first(static_cast<size_t>(n)), source);
        // What the owner wants done afterwards doesn't wait for a read that will most likely bring nothing.
        const bool bDrained = IsStream() && static_cast<size_t>(n) < buffer.size() && m_nLossReason < 0;
        if (bDrained && CSocketEngine::HasTaskAfterDelivery()) return;
    }
}

// The number of bytes, or the negated error.
ssize_t TPPortContext::ReadPiece(Lock& lock, std::span<uint8_t> buffer, CNetAddress& source) {
    const auto socket = m_socket;
    lock.unlock();
    const ssize_t n = ReceiveFrom(socket->Get(), buffer, IsStream() ? nullptr : &source);
    const ssize_t nResult = n < 0 ? -errno : n;
    lock.lock();
    return nResult;
}

void TPPortContext::NoteReceived(const CNetAddress& source) {
    m_lastActivity = Clock::now();
    CSocketEngine::SetReadTime(m_lastActivity);
    m_bHeartbeatAnswered = m_bHeartbeatSent;
    // A named peer may answer from another port, but nobody else takes its place.
    if (m_eTransport == ETransport::kUdp && (!m_bPeerNamed || source.nAddress == m_peer.nAddress)) m_peer = source;
}

void TPPortContext::DeliverData(Lock& lock, std::span<const uint8_t> data, const CNetAddress& source) {
    constexpr int32_t kMaxOffers = 1000;
    for (int32_t i = 0; i < kMaxOffers; ++i) {
        ITPListener* const pOwner = m_pOwner;
        if (!pOwner) return;
        lock.unlock();
        const bool bTaken = pOwner->onData(GetEngineId(), GetConnId(), data, source) >= 0;
        if (!bTaken) AX_OS::SleepMs(1);
        lock.lock();
        if (bTaken) return;
    }
}

void TPPortContext::DeliverAcks(Lock& lock) {
    const std::vector<SendAck> acks = std::exchange(m_acks, {});
    for (const SendAck& ack : acks) {
        ITPListener* const pOwner = m_pOwner;
        if (!pOwner) return;
        lock.unlock();
        pOwner->onSendDataAck(GetEngineId(), GetConnId(), ack.nId, ack.bSuccess);
        lock.lock();
    }
}

void TPPortContext::DeliverLoss(Lock& lock) {
    m_bLostSends |= !IsAllTaken();
    DropSocket();
    m_eState = EState::kLost;
    m_lastActivity = Clock::now();
    ITPListener* const pOwner = m_pOwner;
    const int32_t nReason = m_nLossReason;
    if (!pOwner) return;
    lock.unlock();
    DebugLine("[[[[[[[[[[[[[onIODisconnect[3] connid : %d, passiv = %d, reason : %d >>>>>>>>>>>>>>>>\n", GetConnId(),
              m_bAccepted, nReason);
    pOwner->onDisconnect(GetEngineId(), GetConnId());
    lock.lock();
}

void TPPortContext::SetRecvPaused(bool bPaused) {
    std::lock_guard lock(m_mutex);
    m_bReceiving = !bPaused;
    if (m_bReceiving) Arm();
}

// --- Sending

int32_t TPPortContext::Send(int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) {
    Lock lock(m_mutex);
    return Queue(lock, nSendId, std::move(buffer));
}

int32_t TPPortContext::Queue(Lock& lock, int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) {
    if (!IsUsable()) return kTransportWrongState;
    if (!buffer) return kTransportNothingToSend;
    if (!m_queue.empty()) {
        const size_t nWaiting = m_queue.size() - 1;
        if (nSendId == kPrioritySend) {
            m_queue.insert(m_queue.begin() + 1, {nSendId, std::move(buffer)});
        } else if (nWaiting > static_cast<size_t>(GetSendQueueMax())) {
            return kTransportQueueFull;
        } else {
            m_queue.push_back({nSendId, std::move(buffer)});
        }
        return kTransportSent;
    }

    m_queue.push_back({nSendId, std::move(buffer)});
    const EWrite eWrite = WriteFront(lock);
    if (eWrite == EWrite::kDone) Acknowledge(nSendId, true);
    if (!m_queue.empty()) Arm();  // a worker goes on with what is left, or has come meanwhile
    return eWrite == EWrite::kFailed ? kTransportSendFailed : kTransportSent;
}

void TPPortContext::WriteQueue(Lock& lock) {
    while (!m_queue.empty() && !m_bWriting) {
        const int32_t nSendId = m_queue.front().nId;
        const EWrite eWrite = WriteFront(lock);
        if (eWrite == EWrite::kFull || eWrite == EWrite::kDropped) return;
        Acknowledge(nSendId, eWrite == EWrite::kDone);
    }
}

// Takes the front one out of the queue unless the socket is full.
TPPortContext::EWrite TPPortContext::WriteFront(Lock& lock) {
    const auto socket = m_socket;
    const auto buffer = m_queue.front().buffer;
    const CNetAddress peer = m_peer;
    m_bWriting = true;
    EWrite eWrite = EWrite::kDone;
    while (eWrite == EWrite::kDone && m_nFrontSent < buffer->GetBytes().size()) {
        const auto rest = buffer->GetBytes().subspan(m_nFrontSent);
        lock.unlock();
        const ssize_t n = SendTo(socket->Get(), rest, IsStream() ? nullptr : &peer);
        if (n < 0) eWrite = errno == EAGAIN ? EWrite::kFull : EWrite::kFailed;
        lock.lock();
        if (m_socket != socket) return EWrite::kDropped;
        if (n > 0) m_nFrontSent += static_cast<size_t>(n);
    }
    m_bWriting = false;
    if (eWrite == EWrite::kFull) return eWrite;
    m_queue.pop_front();
    m_nFrontSent = 0;
    if (eWrite == EWrite::kFailed && IsStream()) {
        m_queue.clear();
        m_bLostSends = true;
        GiveUp(kPeerGone);
    }
    return eWrite;
}

void TPPortContext::Acknowledge(int32_t nSendId, bool bSuccess) {
    if (nSendId == kPrioritySend || (bSuccess && !m_bReportSent)) return;
    m_acks.push_back({nSendId, bSuccess});
    if (m_acks.size() == 1) WakeWorker();
}

// --- Signs of life

int32_t TPPortContext::SetHeartbeat(const void* pPacket, int32_t nLength, milliseconds interval) {
    auto packet = pPacket ? CAutoBuffer::CreateCopy(nLength, pPacket) : nullptr;
    if (!packet || interval <= milliseconds::zero()) return kTransportFailed;
    EnableHeartbeat(true);
    std::lock_guard lock(m_mutex);
    m_heartbeat = std::move(packet);
    m_heartbeatInterval = interval;
    m_timeout = interval * (IsStream() ? 3 : 2);
    return kTransportDone;
}

int32_t TPPortContext::DoHeartbeat() {
    const auto now = Clock::now();
    Lock lock(m_mutex);
    if (IsUsable() && m_heartbeat && (!m_bHeartbeatSent || now - m_lastHeartbeat > m_heartbeatInterval)) {
        m_lastHeartbeat = now;
        m_bHeartbeatSent = m_bHeartbeatUntaken = true;
        Queue(lock, kPrioritySend, m_heartbeat);
    }
    if (!IsUsable()) {
        LogOutage(lock, now);
        return 0;
    }
    NoteHeartbeatTaken(now);
    // The connections of a listening socket are looked after by it.
    if (!m_bAccepted && IsHeartbeatEnabled() && IsSilent(now)) GiveUp(IsStream() ? kTcpTimeout : kUdpTimeout);
    return 0;
}

// Once for each outage.
void TPPortContext::LogOutage(Lock& lock, Clock::time_point now) {
    const bool bDown = m_eState == EState::kNew || m_eState == EState::kLost;
    if (!bDown || !IsStream() || m_bOutageLogged) return;
    if (now - m_lastActivity <= milliseconds(Intervals().nOutageLogMs)) return;
    m_bOutageLogged = true;
    const bool bOwnerKnows = m_eState == EState::kLost;
    lock.unlock();
    WriteLog("not online, but still do heartbeat! con = %d, m_bDisCallBack = %d", GetConnId(), !bOwnerKnows);
}

// Some devices say nothing before a login. Until a heartbeat has once been answered, it is a sign of life that the
// peer's system has taken it. That a heartbeat merely went out is none.
void TPPortContext::NoteHeartbeatTaken(Clock::time_point now) {
    if (!IsStream() || m_bHeartbeatAnswered || !m_bHeartbeatUntaken || !IsAllTaken()) return;
    m_bHeartbeatUntaken = false;
    m_lastActivity = now;
}

// Of an open socket.
bool TPPortContext::IsAllTaken() const {
    int nUntaken = 0;
    return m_queue.empty() && ioctl(m_socket->Get(), SIOCOUTQ, &nUntaken) == 0 && nUntaken == 0;
}

bool TPPortContext::HasPeerTakenAll() const {
    std::lock_guard lock(m_mutex);
    return !m_bLostSends && (!m_socket || IsAllTaken());
}

bool TPPortContext::EndBehindSends() {
    std::lock_guard lock(m_mutex);
    if (!IsStream() || !IsUsable() || IsAllTaken()) return false;
    if (m_queue.empty()) shutdown(m_socket->Get(), SHUT_WR);
    LeaveToSystem(m_socket->Get());
    return true;
}

bool TPPortContext::IsTimeout() const {
    std::lock_guard lock(m_mutex);
    return IsSilent(Clock::now());
}

bool TPPortContext::IsConnected() const {
    std::lock_guard lock(m_mutex);
    return IsUsable();
}

// --- Addresses

CNetAddress TPPortContext::GetPeerAddress() const {
    std::lock_guard lock(m_mutex);
    return m_peer;
}

CNetAddress TPPortContext::GetLocalAddress() const {
    std::lock_guard lock(m_mutex);
    return m_socket ? GetSocketAddress(m_socket->Get()) : m_local;
}

CNetAddress TPPortContext::GetBindAddress() const {
    std::lock_guard lock(m_mutex);
    return m_local;
}

void TPPortContext::SetBindAddress(const CNetAddress& address) {
    std::lock_guard lock(m_mutex);
    m_local = address;
}
