#include "transport/nat/stream.h"

#include <algorithm>
#include <cstring>
#include <system_error>

#include "runtime/byte_reader.h"
#include "runtime/threads.h"
#include "transport/socket_calls.h"

using namespace std::chrono_literals;

namespace {

constexpr uint16_t kMagic = 0x1201;
enum EPacket : uint16_t {
    kHandshake = 0x1000,
    kHandshakeAnswer = 0x1001,
    kData = 0x1002,
    kAcknowledgement = 0x1003,
    kStallProbe = 0x1004,
    kSizeProbe = 0x1005,
    kSizeAnswer = 0x1006,
    kClose = 0x1007,
};

constexpr uint16_t kMaxWindow = 20;
constexpr uint16_t kCleanToGrow = 20;
constexpr uint16_t kLossyToShrink = 3;
constexpr uint16_t kMaxStallProbes = 1000;
constexpr uint32_t kMaxOpenHandshakes = 15;
constexpr size_t kLargestPacket = 1400;
constexpr size_t kSmallestSizeProbe = 512;
constexpr size_t kSizeStep = 64;
constexpr int kPacketsInTurn = 64;  // read from one stream before the others get theirs

void Put16(uint8_t* p, size_t nValue) {
    const uint16_t nBigEndian = __builtin_bswap16(static_cast<uint16_t>(nValue));
    std::memcpy(p, &nBigEndian, sizeof(nBigEndian));
}

void Put32(uint8_t* p, uint32_t nValue) {
    const uint32_t nBigEndian = __builtin_bswap32(nValue);
    std::memcpy(p, &nBigEndian, sizeof(nBigEndian));
}

// 0 beyond the end of the packet.
uint16_t Get16(std::span<const uint8_t> packet, size_t nOffset) {
    return __builtin_bswap16(CByteReader(packet).U16At(nOffset));
}

uint32_t Get32(std::span<const uint8_t> packet, size_t nOffset) {
    return __builtin_bswap32(CByteReader(packet).U32At(nOffset));
}

// How far a sequence number lies after another one; below 0 when before it.
int32_t Distance(uint32_t nFrom, uint32_t nTo) {
    return static_cast<int32_t>(nTo - nFrom);
}

void PutStart(uint8_t* p, EPacket ePacket) {
    Put16(p, kMagic);
    Put16(p + 2, ePacket);
}

void PutTime(uint8_t* p) {
    const CWQTime now = CWQTime::Now();
    Put32(p, now.nSeconds);
    Put32(p + 4, now.nMicroseconds);
}

}  // namespace

CWQStream::CWQStream(CFileDescriptor socket, const CNetAddress& peer, std::vector<uint32_t> peerAddresses,
                     std::vector<uint8_t> call)
    : m_socket(std::move(socket)),
      m_peerAddresses(std::move(peerAddresses)),
      m_call(std::move(call)),
      m_peer(peer),
      m_lastSend(CWQClock::now()) {}

// --- For those who write and read

int32_t CWQStream::Write(std::span<const uint8_t> data) {
    Lock lock(m_mutex);
    if (!m_bOpen) return -1;
    size_t nQueued = 0;
    while (m_nPayload > 0 && nQueued < data.size() && GetFreeBlocks() > 0) {
        const auto part = data.subspan(nQueued, std::min<size_t>(m_nPayload, data.size() - nQueued));
        nQueued += part.size();
        SendBlock& block = m_outgoing[m_nNext - m_nFirst];
        block.bArrived = block.bMissing = false;
        block.nSize = kHeader + part.size();
        std::memset(block.packet, 0, kHeader);
        PutStart(block.packet, kData);
        Put32(block.packet + 4, m_nNext++);
        Put16(block.packet + 8, part.size());
        block.packet[10] = nQueued == data.size() || GetFreeBlocks() == 0;
        std::memcpy(block.packet + kHeader, part.data(), part.size());
    }
    const bool bWake = nQueued > 0 && !m_bServed;
    lock.unlock();
    if (bWake) {
        m_bWaiting = true;
        m_pEngine->Wake();
    }
    return static_cast<int32_t>(nQueued);
}

int32_t CWQStream::GetFreeSpace(uint16_t& nPayload) const {
    std::lock_guard lock(m_mutex);
    nPayload = m_nPayload;
    return m_bOpen ? static_cast<int32_t>(GetFreeBlocks() * m_nPayload) : -1;
}

bool CWQStream::HasPeerTakenAll() const {
    std::lock_guard lock(m_mutex);
    return m_nFirst == m_nNext;
}

int32_t CWQStream::Read(std::span<uint8_t> buffer) {
    Lock lock(m_mutex);
    m_readable.wait(lock, [this] { return !m_bOpen || m_incoming[0].bHeld; });
    if (!m_incoming[0].bHeld) return -1;
    size_t nRead = 0;
    for (bool bLast = false; !bLast && m_incoming[0].bHeld;) {
        ReceiveBlock& block = m_incoming[0];
        const size_t n = std::min(block.nSize - m_nReadOffset, buffer.size() - nRead);
        std::memcpy(buffer.data() + nRead, block.data + m_nReadOffset, n);
        nRead += n;
        m_nReadOffset += n;
        if (m_nReadOffset < block.nSize) break;
        bLast = block.bLast;
        block.bHeld = false;
        m_incoming.DropFirst();
        m_nReadOffset = 0;
        ++m_nDelivered;
        --m_nHeld;
    }
    return static_cast<int32_t>(nRead);
}

void CWQStream::Close() {
    {
        std::lock_guard lock(m_mutex);
        if (!m_bOpen) return;
        uint8_t packet[12];
        PutStart(packet, kClose);
        PutTime(packet + 4);
        Send(packet, m_peer);
        End();
    }
    m_bWaiting = true;
    if (m_pEngine) m_pEngine->Wake();
}

bool CWQStream::SendDatagramToPeer(std::span<const uint8_t> data) {
    std::lock_guard lock(m_mutex);
    return m_bOpen && SendTo(m_socket.Get(), data, &m_peer) >= 0;
}

// --- The engine's turn

std::optional<CWQStream::Time> CWQStream::Serve(bool bReadable) {
    Lock lock(m_mutex);
    if (m_bOpen && bReadable) Receive();
    if (m_bOpen && std::exchange(m_bSpace, false)) {
        m_bServed = true;
        lock.unlock();
        OnSpace();
        lock.lock();
        m_bServed = false;
    }
    const Time now = CWQClock::now();
    const Time due = m_bOpen ? std::min(SendData(now), SendKeepalive(now)) : now;
    if (m_bOpen) return due;
    m_socket.Reset();
    return std::nullopt;
}

void CWQStream::End() {
    m_bOpen = false;
    m_readable.notify_all();
}

void CWQStream::Receive() {
    uint8_t buffer[kLargestPacket];
    const bool bReadable = m_incoming[0].bHeld;
    for (int i = 0; i < kPacketsInTurn && m_bOpen; ++i) {
        CNetAddress source;
        const ssize_t n = ReceiveFrom(m_socket.Get(), buffer, &source);
        if (n < 0) break;
        const std::span<const uint8_t> packet(buffer, static_cast<size_t>(n));
        const bool bKnown =
            std::find(m_peerAddresses.begin(), m_peerAddresses.end(), source.nAddress) != m_peerAddresses.end();
        if (bKnown && Get16(packet, 0) == kMagic) Dispatch(packet, source);
    }
    if (!bReadable && m_incoming[0].bHeld) m_readable.notify_all();
}

void CWQStream::Dispatch(std::span<const uint8_t> packet, const CNetAddress& source) {
    switch (Get16(packet, 2)) {
        case kHandshake:
            return OnHandshake(packet, source);
        case kHandshakeAnswer:
            return OnHandshakeAnswer(packet, source);
        case kData:
            return OnData(packet);
        case kAcknowledgement:
            return OnAcknowledgement(packet);
        case kStallProbe:
            m_nAnnounced = Get32(packet, 4);
            return SendAcknowledgement();
        case kSizeProbe: {
            uint8_t answer[16] = {};
            std::copy_n(packet.begin(), std::min(packet.size(), sizeof(answer)), answer);
            PutStart(answer, kSizeAnswer);
            return Send(answer, source);
        }
        case kSizeAnswer:
            return OnSizeAnswer(packet);
        case kClose:
            return End();
        default:
            return;
    }
}

// --- The path

CWQStream::Time CWQStream::SendKeepalive(Time now) {
    Time due = m_nHandshakeAnswers > 0 ? m_lastAnswer + NatTime(5s) : now;
    if (m_lastHandshake) due = std::max(due, *m_lastHandshake + NatTime(200ms));
    if (now >= due) {
        if (m_nOpenHandshakes >= kMaxOpenHandshakes) {
            End();
            return now;
        }
        if (m_nHandshakeAnswers == 0 && m_nOpenHandshakes > 0 && !m_call.empty()) Send(m_call, m_peer);
        SendHandshake(m_peer);
        ++m_nOpenHandshakes;
        m_lastHandshake = now;
        due = now + NatTime(200ms);
    }
    if (m_nHandshakeAnswers == 0 || m_nPayload > 0) return due;
    if (!m_lastSizeProbe || now >= *m_lastSizeProbe + NatTime(200ms)) {
        SendSizeProbe();
        m_lastSizeProbe = now;
    }
    return std::min(due, *m_lastSizeProbe + NatTime(200ms));
}

void CWQStream::SendHandshake(const CNetAddress& target) {
    uint8_t packet[20];
    PutStart(packet, kHandshake);
    PutTime(packet + 4);
    Put32(packet + 12, m_nHandshakeAnswers);
    Put16(packet + 16, kBlocks);
    Put16(packet + 18, kBlocks - m_nHeld);
    Send(packet, target);
}

void CWQStream::OnHandshake(std::span<const uint8_t> packet, const CNetAddress& source) {
    m_nMaxWindow = std::min(Get16(packet, 16), kMaxWindow);
    m_nCredit = Get16(packet, 18);
    uint8_t answer[20] = {};
    std::copy_n(packet.begin(), std::min(packet.size(), sizeof(answer)), answer);
    PutStart(answer, kHandshakeAnswer);
    Send(answer, source);
    if (source != m_peer) SendHandshake(source);
}

void CWQStream::OnHandshakeAnswer(std::span<const uint8_t> packet, const CNetAddress& source) {
    constexpr int64_t kUnmeasurable = 1000;
    constexpr int64_t kLongest = 10000000;
    int64_t nElapsed = CWQTime{Get32(packet, 4), Get32(packet, 8)}.GetElapsedUs();
    if (nElapsed <= 0) nElapsed = kUnmeasurable;
    const auto nRoundTrip = static_cast<uint32_t>(std::min(nElapsed, kLongest));
    // The answer from the nearest address decides where the peer is.
    if (m_nHandshakeAnswers == 0 || nRoundTrip < m_nRoundTripUs) m_peer = source;
    m_nRoundTripUs = nRoundTrip;
    ++m_nHandshakeAnswers;
    m_nOpenHandshakes = 0;
    m_lastAnswer = CWQClock::now();
    m_lastHandshake = m_lastAnswer;
}

void CWQStream::SendSizeProbe() {
    uint8_t packet[kLargestPacket] = {};
    const size_t nTaken = std::min(m_nSizeProbes * kSizeStep, kLargestPacket - kSmallestSizeProbe);
    const size_t nSize = kLargestPacket - nTaken;
    PutStart(packet, kSizeProbe);
    PutTime(packet + 4);
    Put16(packet + 12, nSize);
    Send({packet, nSize}, m_peer);
    ++m_nSizeProbes;
}

void CWQStream::OnSizeAnswer(std::span<const uint8_t> packet) {
    const size_t nSize = std::min<size_t>(Get16(packet, 12), kLargestPacket);
    if (nSize < kSmallestSizeProbe || nSize - kHeader <= m_nPayload) return;
    m_nPayload = static_cast<uint16_t>(nSize - kHeader);
    m_bSpace = true;
}

// --- Sending

// What is missing goes first, then what the window and the credit allow. When neither lets anything out, the peer is
// asked from time to time what it has.
CWQStream::Time CWQStream::SendData(Time now) {
    bool bSent = false;
    for (uint32_t i = 0; i < m_nNextToSend - m_nFirst; ++i) {
        SendBlock& block = m_outgoing[i];
        if (!block.bMissing) continue;
        block.bMissing = false;
        ++block.packet[11];
        SendPacket(block);
        bSent = true;
    }
    while (m_nCredit > 0 && m_nNextToSend != m_nNext && m_nUnanswered < m_nWindow) {
        SendPacket(m_outgoing[m_nNextToSend++ - m_nFirst]);
        ++m_nUnanswered;
        --m_nCredit;
        bSent = true;
    }
    if (m_nUnanswered == 0 && m_nNextToSend == m_nNext) return Time::max();

    const auto getPause = [this] {
        return std::max<CWQClock::duration>(1000us, std::chrono::microseconds(m_nRoundTripUs) * (m_nStallProbes + 2));
    };
    if (!bSent && now >= m_lastSend + getPause()) {
        if (m_nStallProbes >= kMaxStallProbes) {
            End();
            return now;
        }
        SendStallProbe();
    }
    return m_lastSend + getPause();
}

void CWQStream::SendPacket(SendBlock& block) {
    // The peer acknowledges after so many packets. With more than may be under way now it would wait, and so would
    // this side.
    block.packet[12] = static_cast<uint8_t>(std::min<uint32_t>(m_nWindow, m_nUnanswered + m_nCredit));
    Send({block.packet, block.nSize}, m_peer);
    m_lastSend = CWQClock::now();
}

void CWQStream::SendStallProbe() {
    uint8_t packet[16];
    PutStart(packet, kStallProbe);
    Put32(packet + 4, m_nNextToSend - 1);
    PutTime(packet + 8);
    Send(packet, m_peer);
    ++m_nStallProbes;
    m_lastSend = CWQClock::now();
}

void CWQStream::OnAcknowledgement(std::span<const uint8_t> packet) {
    const uint16_t nFree = Get16(packet, 4);
    const uint16_t nMissing = Get16(packet, 6);
    uint32_t nHighest = Get32(packet, 8);
    const uint32_t nLastSent = m_nNextToSend - 1;
    // A list that is cut short would let packets pass for arrived that are not.
    if (packet.size() < kHeader + nMissing * size_t{4} || Distance(nHighest, nLastSent) < 0) return;
    m_nStallProbes = 0;

    const uint32_t nSent = m_nNextToSend - m_nFirst;
    for (uint32_t i = 0; i < nSent; ++i)
        m_outgoing[i].bListed = false;
    for (size_t i = 0; i < nMissing; ++i) {
        const uint32_t n = Get32(packet, kHeader + i * 4) - m_nFirst;
        if (n < nSent) m_outgoing[n].bListed = true;
    }
    for (uint32_t i = 0; i < nSent; ++i) {
        SendBlock& block = m_outgoing[i];
        if (block.bArrived) continue;
        if (block.bListed) {
            block.bMissing = true;
        } else if (Distance(m_nFirst + i, nHighest) >= 0) {
            block.bArrived = true;
            block.bMissing = false;
            --m_nUnanswered;
        }
    }
    while (m_nFirst != m_nNextToSend && m_outgoing[0].bArrived) {
        m_outgoing.DropFirst();
        ++m_nFirst;
        m_bSpace = true;
    }
    m_nCredit = static_cast<uint32_t>(std::max(nFree - Distance(nHighest, nLastSent), 0));
    AdjustWindow(nMissing > 0);
}

void CWQStream::AdjustWindow(bool bLoss) {
    if (bLoss) {
        m_nClean = 0;
        if (++m_nLossy < kLossyToShrink) return;
        m_nLossy = 0;
        if (m_nWindow >= 2) --m_nWindow;
    } else {
        m_nLossy = 0;
        if (++m_nClean < kCleanToGrow) return;
        m_nClean = 0;
        if (m_nWindow < m_nMaxWindow) ++m_nWindow;
    }
}

// --- Receiving

void CWQStream::OnData(std::span<const uint8_t> packet) {
    const uint32_t nNumber = Get32(packet, 4);
    const size_t nSize = Get16(packet, 8);
    const int32_t nThreshold = CByteReader(packet).U8At(12);
    if (packet.size() < kHeader || nSize > std::min(packet.size() - kHeader, kMaxPayload)) return;

    // Each of the next packets has its own block, so the one that is waited for always finds room.
    const int32_t nAhead = Distance(m_nDelivered, nNumber);
    if (nAhead > 0 && nAhead <= static_cast<int32_t>(kBlocks)) {
        ReceiveBlock& block = m_incoming[static_cast<size_t>(nAhead) - 1];
        if (!block.bHeld) {
            block.bHeld = true;
            block.bLast = packet[10] != 0;
            block.nSize = static_cast<uint16_t>(nSize);
            std::memcpy(block.data, packet.data() + kHeader, nSize);
            ++m_nHeld;
        }
        if (Distance(m_nHighest, nNumber) > 0) m_nHighest = nNumber;
    }
    ++m_nUnacknowledged;
    if (m_nUnacknowledged >= static_cast<uint32_t>(nThreshold) ||
        Distance(m_nHighestAcknowledged, nNumber) >= nThreshold) {
        SendAcknowledgement();
    }
}

void CWQStream::SendAcknowledgement() {
    uint8_t packet[kHeader + kMaxMissing * 4];
    std::memset(packet, 0, kHeader);
    size_t nMissing = 0;
    // Up to the last one that has come or, when the peer has told of later ones, that has room.
    const int32_t nAnnounced = std::min<int32_t>(Distance(m_nDelivered, m_nAnnounced), kBlocks);
    const int32_t nLast = std::max(Distance(m_nDelivered, m_nHighest), nAnnounced);
    for (int32_t i = 0; i < nLast && nMissing < kMaxMissing; ++i) {
        if (m_incoming[static_cast<size_t>(i)].bHeld) continue;
        Put32(packet + kHeader + nMissing++ * 4, m_nDelivered + 1 + static_cast<uint32_t>(i));
    }
    PutStart(packet, kAcknowledgement);
    Put16(packet + 4, kBlocks - m_nHeld);
    Put16(packet + 6, nMissing);
    Put32(packet + 8, m_nHighest);
    Send({packet, kHeader + nMissing * 4}, m_peer);
    m_nUnacknowledged = 0;
    m_nHighestAcknowledged = m_nHighest;
}

void CWQStream::Send(std::span<const uint8_t> packet, const CNetAddress& target) {
    // What the system doesn't take is lost like any other packet, and missed in time.
    SendTo(m_socket.Get(), packet, &target);
}

// --- The engine

bool CWQStreamEngine::Add(std::shared_ptr<CWQStream> stream) {
    stream->m_pEngine = this;
    {
        std::lock_guard lock(m_mutex);
        if (m_bStopping) return false;
        try {
            if (!m_thread.joinable()) m_thread = AX_OS::StartThread("qvnet_wqstream", [this] { Run(); });
        } catch (const std::system_error&) {
            return false;
        }
        m_added.push_back(std::move(stream));
    }
    Wake();
    return true;
}

void CWQStreamEngine::Wake() {
    if (!m_bWoken.exchange(true)) m_wake.Set();
}

void CWQStreamEngine::Stop() {
    {
        std::lock_guard lock(m_mutex);
        m_bStopping = true;
    }
    Wake();
    if (m_thread.joinable()) m_thread.join();
}

void CWQStreamEngine::Run() {
    std::vector<Served> streams;
    std::vector<pollfd> items;
    while (TakeAdded(streams)) {
        auto due = CWQClock::time_point::max();
        items.assign(1, m_wake.GetPollItem());
        for (const Served& served : streams) {
            items.push_back(served.stream->GetPollItem());
            due = std::min(due, served.due);
        }
        const auto now = CWQClock::now();
        WaitReadable(items, due > now ? due - now : 0ns);
        if (items[0].revents) m_wake.Clear();
        m_bWoken = false;
        Serve(streams, items);
    }
    for (const Served& served : streams) {
        served.stream->Close();
        served.stream->Serve(false);
    }
}

bool CWQStreamEngine::TakeAdded(std::vector<Served>& streams) {
    std::lock_guard lock(m_mutex);
    for (auto& stream : m_added)
        streams.push_back({std::move(stream), CWQClock::now()});
    m_added.clear();
    return !m_bStopping;
}

void CWQStreamEngine::Serve(std::vector<Served>& streams, std::vector<pollfd>& items) {
    const auto now = CWQClock::now();
    for (size_t i = 0; i < streams.size(); ++i) {
        Served& served = streams[i];
        const bool bReadable = items[i + 1].revents != 0;
        if (!served.stream->m_bWaiting.exchange(false) && !bReadable && served.due > now) continue;
        const auto due = served.stream->Serve(bReadable);
        if (due) {
            served.due = *due;
        } else {
            served.stream.reset();
        }
    }
    std::erase_if(streams, [](const Served& served) { return !served.stream; });
}
