#include "framework/stream_threads.h"

CMultiThreadMessage& CMultiThreadMessage::GetInstance() {
    static auto* const pInstance = new CMultiThreadMessage;
    return *pInstance;
}

bool CMultiThreadMessage::Start(int32_t nThreads) {
    {
        std::lock_guard lock(m_mutex);
        m_bRunning = true;
    }
    return m_threads.Start("qvnet-stream", nThreads, [this] { DrainNext(); });
}

void CMultiThreadMessage::Stop() {
    decltype(m_queue) dropped;
    {
        std::lock_guard lock(m_mutex);
        m_bRunning = false;
        dropped.swap(m_queue);
    }
    m_threads.Stop();
}

void CMultiThreadMessage::Post(CoreFrame::CCommMdlRef module, int32_t nKey) {
    {
        std::lock_guard lock(m_mutex);
        if (!m_bRunning) return;
        m_queue.emplace_back(std::move(module), nKey);
    }
    m_threads.Post();
}

// One thread runs this for each post.
void CMultiThreadMessage::DrainNext() {
    std::unique_lock lock(m_mutex);
    if (m_queue.empty()) return;
    const auto [module, nKey] = std::move(m_queue.front());
    m_queue.pop_front();
    lock.unlock();
    // A queue that is never empty takes turns with the others.
    if (module->DrainStream(nKey)) Post(module, nKey);
}
