#include "device/connection/live_queue.h"

#include <atomic>
#include <utility>

#include "framework/session_interfaces.h"
#include "runtime/callback_threads.h"
#include "runtime/diagnostics.h"
#include "transport/socket_engine.h"

namespace {

constexpr size_t kPieceCost = 1024;  // beside its bytes

// Beyond the keys of logins and listening servers.
int64_t NextKey() {
    static std::atomic<int64_t> s_nLast{int64_t{1} << 40};
    return ++s_nLast;
}

void Deliver(CoreFrame::CCommMdl& watcher, const CoreFrame::CPduRef& pdu) noexcept {
    try {
        watcher.DealPdu(pdu);
    } catch (...) {  // an application's callback may throw anything
        DebugLine("[qvnetsdk] %s: a piece of live data was dropped\n", watcher.GetName().c_str());
    }
}

void TellOfDrop(const std::vector<CoreFrame::CCommMdlRef>& watchers) {
    for (const CoreFrame::CCommMdlRef& watcher : watchers) {
        if (auto* const pView = dynamic_cast<ILiveView*>(watcher.Get())) pView->OnPieceDropped();
    }
}

}  // namespace

CLiveQueue::CLiveQueue() : m_nLimit(CoreFrame::GetStreamLimit()), m_nKey(NextKey()) {}

void CLiveQueue::Push(CoreFrame::CPduRef pdu, size_t nBytes, CWatchers watchers) {
    const size_t nCost = nBytes + kPieceCost;
    {
        std::unique_lock lock(m_mutex);
        if (m_bClosed) return;
        if (m_nCost + nCost > m_nLimit) {
            lock.unlock();
            return TellOfDrop(*watchers);
        }
        m_entries.push_back({std::move(pdu), nCost, std::move(watchers)});
        m_nCost += nCost;
        if (std::exchange(m_bDraining, true)) return;
    }
    StartDraining();
}

void CLiveQueue::StartDraining() {
    const auto drain = [self = shared_from_this()] { self->Drain(); };
    if (CSocketEngine::GetInstance().RunAfterDelivery(drain) || CCallbackThreads::Events().Post(m_nKey, drain)) return;
    std::lock_guard lock(m_mutex);
    m_bDraining = false;  // the next piece tries again
}

void CLiveQueue::Drain() {
    for (Entry entry; Pop(entry); entry = {}) {
        for (const CoreFrame::CCommMdlRef& watcher : *entry.watchers)
            Deliver(*watcher, entry.pdu);
    }
}

// False when there is nothing: the thread then leaves the queue alone.
bool CLiveQueue::Pop(Entry& entry) {
    std::lock_guard lock(m_mutex);
    m_bDraining = !m_entries.empty();
    if (!m_bDraining) return false;
    entry = std::move(m_entries.front());
    m_entries.pop_front();
    m_nCost -= entry.nCost;
    return true;
}

void CLiveQueue::Close() {
    std::deque<Entry> dropped;
    std::lock_guard lock(m_mutex);
    m_bClosed = true;
    m_nCost = 0;
    m_entries.swap(dropped);
}
