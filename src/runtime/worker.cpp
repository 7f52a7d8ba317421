#include "runtime/worker.h"

#include <system_error>

#include "runtime/threads.h"

bool CWorker::Start(const char* szName, Step step) {
    std::lock_guard lock(m_mutex);
    if (m_thread.joinable()) return false;
    m_bStopping = false;
    m_bWoken = false;
    try {
        m_thread = AX_OS::StartThread(szName, [this, run = std::move(step)] { Run(run); });
    } catch (const std::system_error&) {
        return false;
    }
    return true;
}

void CWorker::Wake() {
    std::lock_guard lock(m_mutex);
    m_bWoken = true;
    m_changed.notify_one();
}

void CWorker::Stop() {
    std::thread thread;
    {
        std::lock_guard lock(m_mutex);
        m_bStopping = true;
        m_changed.notify_one();
        if (m_thread.get_id() == std::this_thread::get_id()) return;
        thread.swap(m_thread);
    }
    if (thread.joinable()) thread.join();
}

void CWorker::Run(const Step& step) {
    std::unique_lock lock(m_mutex);
    while (!m_bStopping) {
        m_bWoken = false;
        lock.unlock();
        const auto pause = step();
        lock.lock();
        const auto isDue = [this] { return m_bWoken || m_bStopping; };
        if (pause == kUntilWoken) {
            m_changed.wait(lock, isDue);
        } else {
            m_changed.wait_for(lock, pause, isDue);
        }
    }
}
