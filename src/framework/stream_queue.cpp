#include "framework/stream_queue.h"

#include <algorithm>

#include "message/inner_messages.h"
#include "protocol/dvrip_pdu.h"
#include "runtime/settings.h"

namespace CoreFrame {

namespace {

// What a message keeps in memory, near enough.
size_t GetPduSize(const CInnerProtocolStack& pdu) {
    constexpr size_t kOverhead = 512;
    if (const auto* pFrame = dynamic_cast<const CDvripPDU*>(&pdu)) return kOverhead + pFrame->GetExtBuffer().size();
    if (const auto* pInner = dynamic_cast<const CInterPdu*>(&pdu)) return kOverhead + pInner->GetTailData().size();
    return kOverhead;
}

}  // namespace

size_t GetStreamLimit() {
    constexpr int64_t kStreamLimit = 256 << 20;
    return static_cast<size_t>(std::max<int64_t>(GetSettingNumber("stream.limit", kStreamLimit), 0));
}

CStreamQueue::Pushed CStreamQueue::Push(const CPduRef& pdu) {
    const size_t nSize = GetPduSize(*pdu);
    std::lock_guard lock(m_mutex);
    if (m_bPaused || m_bOverflow || m_bClosed) return {};
    if (m_nBytes + nSize > m_nMaxBytes) {
        m_bOverflow = true;
        return {0, true};
    }
    m_nBytes += nSize;
    m_queue.emplace_back(pdu, nSize);
    return {static_cast<int32_t>(m_queue.size()), false};
}

bool CStreamQueue::Claim(bool bPushed) {
    std::lock_guard lock(m_mutex);
    m_bPushed |= bPushed;  // also while it is held: that Pop then follows the release
    if (m_bHeld || m_bClosed) return false;
    if (m_bDraining || (m_queue.empty() && !m_bPushed)) return false;
    m_bDraining = true;
    return true;
}

bool CStreamQueue::Pop(CPduRef& pdu, int32_t& nLevel) {
    std::lock_guard lock(m_mutex);
    if (m_bHeld || m_bClosed) {
        m_bDraining = false;
        return false;
    }
    m_bPushed = false;
    nLevel = static_cast<int32_t>(m_queue.size());
    if (!m_queue.empty()) {
        pdu = std::move(m_queue.front().first);
        m_nBytes -= m_queue.front().second;
        m_queue.pop_front();
    }
    return true;
}

bool CStreamQueue::Leave() {
    std::lock_guard lock(m_mutex);
    if ((!m_queue.empty() || m_bPushed) && !m_bHeld && !m_bClosed) return false;
    m_bDraining = false;
    return true;
}

void CStreamQueue::Hold(bool bHeld) {
    std::lock_guard lock(m_mutex);
    m_bHeld = bHeld;
}

void CStreamQueue::Pause(bool bPaused) {
    std::lock_guard lock(m_mutex);
    m_bPaused = bPaused;
}

void CStreamQueue::Clear() {
    std::deque<Entry> dropped;  // let go after the lock
    std::lock_guard lock(m_mutex);
    dropped.swap(m_queue);
    m_nBytes = 0;
    m_bOverflow = false;
}

void CStreamQueue::Close() {
    {
        std::lock_guard lock(m_mutex);
        m_bClosed = true;
    }
    Clear();
}

bool CStreamQueue::IsHeld() const {
    std::lock_guard lock(m_mutex);
    return m_bHeld;
}

}  // namespace CoreFrame
