#include "framework/message_pipe.h"

#include <exception>
#include <system_error>
#include <utility>

#include "runtime/diagnostics.h"
#include "runtime/threads.h"

namespace CoreFrame {

int32_t CMessagePipe::Push(const CPduRef& pdu) {
    const bool bSenderWaits = pdu->HasSynchronize();
    std::unique_lock lock(m_mutex);
    if (m_bStopping) return kNotRunning;

    // A sender inside a delivery of this very pipe must not wait for its turn: it would wait for itself.
    const auto self = std::this_thread::get_id();
    const bool bIdle = m_deliverer == std::thread::id();
    if (bSenderWaits && ((bIdle && m_queue.empty()) || m_deliverer == self)) {
        const auto outer = std::exchange(m_deliverer, self);
        lock.unlock();
        DeliverGuarded(pdu);
        lock.lock();
        m_deliverer = outer;
        if (m_bStopping || !m_queue.empty()) m_changed.notify_all();
        return kPosted;
    }

    if (m_queue.size() >= kMaxMessages) return kPipeFull;
    if (!EnsureThread()) return kPipeFull;
    m_queue.push_back(pdu);
    if (bIdle) m_changed.notify_all();  // a busy deliverer looks again when it is done
    return kPosted;
}

bool CMessagePipe::Start() {
    std::lock_guard lock(m_mutex);
    return EnsureThread();
}

bool CMessagePipe::EnsureThread() {
    if (m_thread.joinable()) return true;
    try {
        m_thread = AX_OS::StartThread(m_szThreadName, [this] { Run(); });
    } catch (const std::system_error&) {
        return false;
    }
    return true;
}

size_t CMessagePipe::GetSize() const {
    std::lock_guard lock(m_mutex);
    return m_queue.size();
}

void CMessagePipe::StopThread() {
    std::lock_guard lock(m_mutex);
    m_bStopping = true;
    m_changed.notify_all();
}

void CMessagePipe::Join() {
    StopThread();
    if (m_thread.joinable()) m_thread.join();  // nobody starts one any more
    std::deque<CPduRef> dropped;               // let go after the lock
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_deliverer == std::thread::id(); });
    dropped.swap(m_queue);
}

void CMessagePipe::Run() {
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_changed.wait(lock, [this] { return m_bStopping || (m_deliverer == std::thread::id() && !m_queue.empty()); });
        if (m_bStopping) return;
        m_deliverer = std::this_thread::get_id();
        while (!m_queue.empty() && !m_bStopping) {
            CPduRef pdu = std::move(m_queue.front());
            m_queue.pop_front();
            lock.unlock();
            DeliverGuarded(pdu);
            pdu.Reset();
            lock.lock();
        }
        m_deliverer = {};
    }
}

// An exception ends the handling of one message, not of all that follow.
void CMessagePipe::DeliverGuarded(const CPduRef& pdu) noexcept {
    try {
        m_deliver(pdu);
    } catch (const std::exception& error) {
        DebugLine("[qvnetsdk] %s: a message was dropped: %s\n", m_szThreadName, error.what());
    } catch (...) {  // an application's callback may throw anything
        DebugLine("[qvnetsdk] %s: a message was dropped\n", m_szThreadName);
    }
}

}  // namespace CoreFrame
