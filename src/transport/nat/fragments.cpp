#include "transport/nat/fragments.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

constexpr uint8_t kMaxResends = 100;
constexpr size_t kResendByte = 13;

size_t CountFragments(size_t nTotal) {
    return (nTotal + kWQFragmentData - 1) / kWQFragmentData;
}

size_t GetFragmentSize(size_t nTotal, size_t nIndex) {
    return std::min(kWQFragmentData, nTotal - nIndex * kWQFragmentData);
}

CWQKey GetFragmentKey(std::span<const uint8_t> fragment) {
    CWQKey key;
    std::copy_n(fragment.begin(), key.size(), key.begin());
    key[kResendByte] = 0;  // as it was before the fragment was sent for the first time
    return key;
}

}  // namespace

void CWQPacing::Update(int64_t nElapsedUs, uint32_t nFragments) {
    const uint64_t nElapsed = nElapsedUs > 0 ? static_cast<uint64_t>(nElapsedUs) : 1000;
    nTotalUs += nElapsed;
    const uint64_t nPerFragment = nElapsed / std::max(nFragments, 1U);
    const float fLoss = static_cast<float>(nPacketsSentAgain) / static_cast<float>(std::max(nPacketsSent, 1U));
    nAveragePacketUs = static_cast<uint32_t>(std::max<uint64_t>(nTotalUs / std::max(nPacketsSent, 1U), 1));
    const uint64_t nMean = (nAveragePacketUs + nPerFragment) / 2;
    nFragmentUs = static_cast<uint32_t>(static_cast<float>(nMean) * (1 + fLoss));
    nRate = static_cast<uint32_t>(static_cast<float>(1000000 / nAveragePacketUs) * 1300 / 1024 * (1 - fLoss));
    nMaxMessage = nRate > 1024 ? 7800 : nRate > 256 ? 6500 : 5200;
}

// --- Sending

CWQClock::time_point CWQFragmentSender::Step(CWQClock::time_point now) {
    while (const auto block = m_outbox->GetFront()) {
        if (m_eState == EState::kNone) StartMessage(*block, now);
        if (m_eState == EState::kSent && now >= m_start + NatTime(5000ms)) m_eState = EState::kFailed;
        if (m_eState == EState::kSent && now >= m_nextMarker) {
            SendEndMarker(0);
            m_nextMarker = now + GetMarkerInterval();
        }
        if (m_eState == EState::kSent) return std::min(m_nextMarker, m_start + NatTime(5000ms));

        const bool bArrived = std::exchange(m_eState, EState::kNone) == EState::kArrived;
        block->nSent += m_nTotal;
        if (!bArrived) {
            m_outbox->FinishFront(kFailed);
        } else if (block->GetLeft().empty()) {
            m_outbox->FinishFront(static_cast<int32_t>(block->data.size()));
        }
    }
    return CWQClock::time_point::max();
}

void CWQFragmentSender::StartMessage(const CWQOutbox::Block& block, CWQClock::time_point now) {
    const auto data = block.GetLeft().first(std::min(block.GetLeft().size(), m_pacing.nMaxMessage));
    ++m_nNumber;
    m_nTotal = data.size();
    m_nFragments = CountFragments(m_nTotal);
    m_start = m_nextMarker = now;
    m_eState = block.type.bAcknowledge ? EState::kSent : EState::kArrived;
    for (size_t i = 0; i < m_nFragments; ++i) {
        auto& fragment = m_fragments[i];
        CFieldWriter fields(fragment.data(), fragment.size());
        fields.U16At(0, kWQMagic);
        fields.U16At(2, kWQFragment);
        fields.U16At(4, m_nNumber);
        fields.U8At(6, static_cast<uint8_t>(m_nFragments));
        fields.U8At(7, static_cast<uint8_t>(i));
        fields.U16At(8, block.type.nType);
        fields.U16At(10, block.type.nSecondWord);
        fields.U8At(12, block.type.bAcknowledge);
        fields.U8At(kResendByte, 0);
        fields.U8At(14, block.type.bCipher);
        fields.U8At(15, 0);
        fields.U32At(16, static_cast<uint32_t>(m_nTotal));
        const auto part = data.subspan(i * kWQFragmentData, GetFragmentSize(m_nTotal, i));
        fields.BytesAt(kWQFragmentHeader, part);
        if (block.type.bCipher) {
            Encipher(std::span(fragment).subspan(kWQFragmentHeader, part.size()), GetFragmentKey(fragment));
        }
        SendFragment(i);
    }
}

void CWQFragmentSender::SendFragment(size_t nIndex) {
    SendCounted(std::span(m_fragments[nIndex]).first(kWQFragmentHeader + GetFragmentSize(m_nTotal, nIndex)));
}

void CWQFragmentSender::SendEndMarker(uint8_t nResends) {
    std::array<uint8_t, kWQFragmentHeader> marker;
    std::copy_n(m_fragments[0].begin(), marker.size(), marker.begin());
    marker[7] = marker[6];
    marker[kResendByte] = nResends;
    SendCounted(marker);
}

void CWQFragmentSender::SendCounted(std::span<uint8_t> datagram) {
    if (datagram[kResendByte] >= kMaxResends) {
        m_eState = EState::kFailed;
        return;
    }
    ++datagram[kResendByte];
    ++m_pacing.nPacketsSent;
    if (!m_send(datagram)) m_eState = EState::kFailed;
}

std::chrono::microseconds CWQFragmentSender::GetMarkerInterval() const {
    const auto nInterval = static_cast<int64_t>(m_nFragments) * m_pacing.nFragmentUs / 1000;
    return NatTime(std::chrono::milliseconds(std::clamp<int64_t>(nInterval, 50, 2000)));
}

void CWQFragmentSender::OnAcknowledgement(const CWQPacket& packet) {
    if (m_eState != EState::kSent || packet.U16At(4) != m_nNumber) return;
    size_t nMissing = 0;
    for (size_t i = 0; i < m_nFragments && packet.U8At(6) != 0; ++i) {
        if (packet.U8At(8 + i) != 0) continue;
        ++nMissing;
        ++m_pacing.nPacketsSentAgain;
        SendFragment(i);
    }
    if (nMissing > 0) return SendEndMarker(packet.U8At(7));
    const auto elapsed = std::chrono::duration_cast<std::chrono::microseconds>(CWQClock::now() - m_start);
    m_pacing.Update(elapsed.count(), static_cast<uint32_t>(m_nFragments));
    m_eState = EState::kArrived;
}

// --- Receiving

void CWQFragmentReceiver::OnFragment(const CWQPacket& packet, const CWQDeliver& deliver,
                                     const std::function<void(const CWQMessage&)>& answer) {
    if (!TakeHeader(packet)) return;
    const size_t nIndex = packet.U8At(7);
    if (nIndex < m_nFragments) {
        StoreFragment(packet, nIndex);
        if (packet.U8At(12) == 0) DeliverOnce(deliver);
        return;
    }
    DeliverOnce(deliver);
    CWQMessage ack(kWQFragmentAck, 16);
    ack.U16At(4, m_nNumber);
    ack.U8At(6, static_cast<uint8_t>(m_nFragments));
    ack.U8At(7, packet.U8At(kResendByte));
    ack.BytesAt(8, m_held);
    answer(ack);
}

// Starts a new message when the packet belongs to one. False when it belongs to none that makes sense now.
bool CWQFragmentReceiver::TakeHeader(const CWQPacket& packet) {
    const uint16_t nNumber = packet.U16At(4);
    const size_t nFragments = packet.U8At(6);
    const size_t nTotal = packet.U32At(16);
    if (nFragments == 0 || nFragments > kWQMaxFragments || CountFragments(nTotal) != nFragments) return false;
    if (m_bStarted && nNumber == m_nNumber) return nFragments == m_nFragments && nTotal == m_nTotal;
    // A late copy of an earlier message must not bring it back.
    if (m_bStarted && static_cast<int16_t>(nNumber - m_nNumber) < 0) return false;
    m_bStarted = true;
    m_nNumber = nNumber;
    m_nFragments = nFragments;
    m_nTotal = nTotal;
    m_type = {.nType = packet.U16At(8), .nSecondWord = packet.U16At(10)};
    m_bDelivered = false;
    m_held = {};
    return true;
}

void CWQFragmentReceiver::StoreFragment(const CWQPacket& packet, size_t nIndex) {
    const size_t nSize = GetFragmentSize(m_nTotal, nIndex);
    const auto data = packet.BytesAt(kWQFragmentHeader, nSize);
    const bool bFits = data.size() == nSize && packet.GetSize() <= kWQFragmentHeader + kWQFragmentData;
    if (m_held[nIndex] || !bFits) return;
    const auto place = std::span(m_data).subspan(nIndex * kWQFragmentData, nSize);
    std::copy(data.begin(), data.end(), place.begin());
    if (packet.U8At(14) != 0) Decipher(place, GetFragmentKey(packet.GetBytes()));
    m_held[nIndex] = 1;
}

void CWQFragmentReceiver::DeliverOnce(const CWQDeliver& deliver) {
    const bool bComplete = std::count(m_held.begin(), m_held.end(), 1) == static_cast<ptrdiff_t>(m_nFragments);
    if (!bComplete || std::exchange(m_bDelivered, true)) return;
    deliver(m_type, std::span(m_data).first(m_nTotal));
}
