#include "runtime/threads.h"

#include <pthread.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <string>

#include "runtime/diagnostics.h"

namespace AX_OS {

namespace {

thread_local bool t_bLibraryThread = false;

template <class Predicate>
bool WaitOn(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, uint32_t nMilliseconds,
            Predicate done) {
    if (nMilliseconds == kWaitForEver) {
        changed.wait(lock, done);
        return true;
    }
    return changed.wait_for(lock, std::chrono::milliseconds(nMilliseconds), done);
}

}  // namespace

std::thread StartThread(const char* szName, std::function<void()> body) {
    return std::thread([strName = std::string(szName).substr(0, 15), run = std::move(body)] {
        t_bLibraryThread = true;
        pthread_setname_np(pthread_self(), strName.c_str());
        try {
            run();
        } catch (const std::exception& error) {
            DebugLine("[qvnetsdk] thread %s ended: %s\n", strName.c_str(), error.what());
        } catch (...) {  // an application's callback may throw anything
            DebugLine("[qvnetsdk] thread %s ended by an exception\n", strName.c_str());
        }
    });
}

bool IsLibraryThread() {
    return t_bLibraryThread;
}

uint32_t GetCurrentThreadNo() {
    thread_local const auto nThread = static_cast<uint32_t>(syscall(SYS_gettid));
    return nThread;
}

uint32_t GetTickCountMs() {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

int32_t SleepMs(uint32_t nMilliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(nMilliseconds));
    return 0;
}

void CEventObject::Set() {
    std::lock_guard lock(m_mutex);
    m_bSignalled = true;
    // Notified under the lock: the waiter may destroy the event as soon as it has seen the signal.
    m_changed.notify_all();
}

void CEventObject::Reset() {
    std::lock_guard lock(m_mutex);
    m_bSignalled = false;
}

int32_t CEventObject::Wait(uint32_t nMilliseconds) {
    std::unique_lock lock(m_mutex);
    if (!WaitOn(m_changed, lock, nMilliseconds, [this] { return m_bSignalled; })) return -1;
    if (!m_bManualReset) m_bSignalled = false;
    return 0;
}

int32_t CSynchronize::Wait(uint32_t nMilliseconds) {
    std::unique_lock lock(m_mutex);
    return WaitOn(m_changed, lock, nMilliseconds, [this] { return m_bSignalled; }) ? 0 : -1;
}

int32_t CSynchronize::Signal() {
    {
        std::lock_guard lock(m_mutex);
        m_bSignalled = true;
    }
    m_changed.notify_all();  // without the lock, which the woken thread would have to wait for
    return 0;
}

int32_t CMultiSynchronize::Wait(uint32_t nMilliseconds) {
    constexpr int32_t kTimedOut = 258;
    std::unique_lock lock(m_mutex);
    return WaitOn(m_complete, lock, nMilliseconds, [this] { return m_nLeft <= 0; }) ? 0 : kTimedOut;
}

int32_t CMultiSynchronize::Signal() {
    std::lock_guard lock(m_mutex);
    const int32_t nLeft = --m_nLeft;
    if (nLeft <= 0) m_complete.notify_all();
    return nLeft;
}

}  // namespace AX_OS
