#include "runtime/callback_threads.h"

#include <chrono>
#include <system_error>

#include "runtime/callback_wait.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "runtime/threads.h"

namespace {

// Two that work and one that watches them.
constexpr size_t kLastingThreads = 3;

std::chrono::milliseconds Ms(const std::atomic<uint32_t>& nInterval) {
    return std::chrono::milliseconds(nInterval.load());
}

}  // namespace

CCallbackThreads& CCallbackThreads::Connections() {
    static auto* const pThreads = new CCallbackThreads("qvnet-connect", 1);
    return *pThreads;
}

CCallbackThreads& CCallbackThreads::Events() {
    static auto* const pThreads = new CCallbackThreads("qvnet-event");
    return *pThreads;
}

CCallbackThreads& CCallbackThreads::Streams() {
    static auto* const pThreads = new CCallbackThreads("qvnet-stream");
    return *pThreads;
}

bool CCallbackThreads::Start() {
    std::lock_guard lock(m_mutex);
    m_bStarted = true;
    while (m_threads.size() < kLastingThreads && static_cast<int32_t>(m_threads.size()) < m_nMaxThreads) {
        if (!AddThread()) break;
    }
    return !m_threads.empty();
}

void CCallbackThreads::Stop() {
    std::list<std::thread> threads;
    std::map<int64_t, Queue> dropped;
    {
        std::lock_guard lock(m_mutex);
        m_bStarted = false;
        m_ready.clear();
        for (auto& [nKey, queue] : m_queues)
            dropped[nKey].events.swap(queue.events);
        std::erase_if(m_queues, [](const auto& entry) { return !entry.second.bRunning; });
        m_work.notify_all();
    }
    for (;;) {
        {
            std::lock_guard lock(m_mutex);
            threads.splice(threads.end(), m_finished);
            if (threads.empty() && m_threads.empty()) break;
        }
        if (threads.empty()) {
            Lock lock(m_mutex);
            m_ended.wait(lock, [this] { return !m_finished.empty(); });
            continue;
        }
        threads.front().join();
        threads.pop_front();
    }
}

bool CCallbackThreads::Post(int64_t nKey, std::function<void()> event, ELimit eLimit) {
    std::lock_guard lock(m_mutex);
    if (!m_bStarted) return false;
    Queue& queue = m_queues[nKey];
    if (eLimit == kOfQueue && queue.nLimited >= Intervals().nCallbackQueueLimit) return false;
    queue.nLimited += eLimit == kOfQueue;
    queue.events.push_back({std::move(event), eLimit});
    if (!queue.bRunning && queue.events.size() == 1) {
        m_ready.push_back(nKey);
        m_work.notify_one();
    }
    return true;
}

void CCallbackThreads::Cancel(int64_t nKey) {
    std::deque<Event> dropped;
    Lock lock(m_mutex);
    const auto it = m_queues.find(nKey);
    if (it == m_queues.end()) return;
    dropped.swap(it->second.events);
    it->second.nLimited = 0;
    std::erase(m_ready, nKey);
    if (!it->second.bRunning) {
        m_queues.erase(it);
    } else {
        CCallbackWait::Until(m_ended, lock, [&] {
            const auto queue = m_queues.find(nKey);
            return queue == m_queues.end() || !queue->second.bRunning;
        });
    }
    lock.unlock();
}

void CCallbackThreads::AwaitRunning(int64_t nKey) {
    Lock lock(m_mutex);
    const uint64_t nLastRun = m_nRuns;
    CCallbackWait::Until(m_ended, lock, [&] {
        const auto it = m_queues.find(nKey);
        return it == m_queues.end() || !it->second.bRunning || it->second.nRun > nLastRun;
    });
}

bool CCallbackThreads::AddThread() {
    for (auto& thread : m_finished)
        thread.join();
    m_finished.clear();
    const auto self = m_threads.emplace(m_threads.end());
    try {
        *self = AX_OS::StartThread(m_szName, [this, self] { Run(self); });
    } catch (const std::system_error&) {
        m_threads.erase(self);
        return false;
    }
    return true;
}

void CCallbackThreads::Run(std::list<std::thread>::iterator self) {
    Lock lock(m_mutex);
    while (WaitForTurn(lock))
        RunNext(lock);
    m_finished.splice(m_finished.end(), m_threads, self);
    m_ended.notify_all();
}

// Waits until this thread is to run an event; false when it is to end. The last idle thread keeps watch: it lets the
// busy ones come back, and only when they block it makes another one to watch and takes the event itself.
bool CCallbackThreads::WaitForTurn(Lock& lock) {
    const auto isDue = [this] { return !m_bStarted || !m_ready.empty(); };
    ++m_nIdle;
    bool bRun = false;
    while (!bRun) {
        if (m_threads.size() <= kLastingThreads) {
            m_work.wait(lock, isDue);
        } else if (!m_work.wait_for(lock, Ms(Intervals().nCallbackIdleMs), isDue)) {
            // Others may have ended meanwhile, and those that are busy may never come back.
            if (m_threads.size() > kLastingThreads && m_nIdle > 1) break;
            continue;
        }
        if (!m_bStarted) break;
        bRun = true;
        if (m_nIdle > 1 || static_cast<int32_t>(m_threads.size()) >= m_nMaxThreads) break;
        const auto isRelieved = [this] { return !m_bStarted || m_ready.empty() || m_nIdle > 1; };
        if (m_work.wait_for(lock, Ms(Intervals().nCallbackBlockedMs), isRelieved)) {
            bRun = false;
        } else {
            AddThread();
        }
    }
    --m_nIdle;
    return bRun;
}

void CCallbackThreads::RunNext(Lock& lock) {
    const int64_t nKey = m_ready.front();
    m_ready.pop_front();
    Queue& queue = m_queues[nKey];  // stays in place while it runs
    std::function<void()> event = std::move(queue.events.front().run);
    queue.nLimited -= queue.events.front().eLimit == kOfQueue;
    queue.events.pop_front();
    queue.bRunning = true;
    queue.nRun = ++m_nRuns;

    lock.unlock();
    try {
        event();
    } catch (const std::exception& error) {
        DebugLine("[qvnetsdk] a callback threw: %s\n", error.what());
    } catch (...) {
        DebugLine("[qvnetsdk] a callback threw an exception\n");
    }
    event = nullptr;
    lock.lock();

    queue.bRunning = false;
    if (!queue.events.empty()) {
        m_ready.push_back(nKey);
        m_work.notify_one();
    } else {
        m_queues.erase(nKey);
    }
    m_ended.notify_all();
}
