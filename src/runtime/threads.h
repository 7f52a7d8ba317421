// Threads, events and waits.
//
// Every thread of the library is started here: it has a name and an owner that joins it, and an exception that
// reaches its top is reported and ends the thread, not the application.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <thread>

namespace AX_OS {

// Starts a thread. The name is cut to 15 characters. Throws std::system_error when no thread can be made.
std::thread StartThread(const char* szName, std::function<void()> body);

// True on a thread that the library started, callback threads included.
bool IsLibraryThread();

uint32_t GetCurrentThreadNo();  // the system's number of the calling thread
uint32_t GetTickCountMs();      // steady milliseconds, wrapping
int32_t SleepMs(uint32_t nMilliseconds);

// The longest wait: for ever.
inline constexpr uint32_t kWaitForEver = 0xFFFFFFFF;

class CEventObject {
  public:
    explicit CEventObject(bool bManualReset = true, bool bInitialState = false)
        : m_bManualReset(bManualReset), m_bSignalled(bInitialState) {}

    void Set();
    void Reset();
    // 0 when the event was signalled in time, -1 when not. A wait of 0 only tests.
    int32_t Wait(uint32_t nMilliseconds = kWaitForEver);

  private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    const bool m_bManualReset;
    bool m_bSignalled;
};

// What a synchronous sender waits on. Once signalled it stays so. Whoever signals it shares it with the sender.
class CSynchronize {
  public:
    virtual ~CSynchronize() = default;
    virtual int32_t Wait(uint32_t nMilliseconds);  // 0, or -1 after the time-out
    virtual int32_t Signal();

  private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_bSignalled = false;
};

// A waiter that needs n signals, for a request that expects n replies.
class CMultiSynchronize : public CSynchronize {
  public:
    explicit CMultiSynchronize(int32_t n) : m_nLeft(n) {}
    int32_t Wait(uint32_t nMilliseconds) override;  // 0 when all have come, 258 after the time-out
    int32_t Signal() override;                      // signals still missing; below 0 for those beyond n

  private:
    std::mutex m_mutex;
    std::condition_variable m_complete;
    int32_t m_nLeft;
};

}  // namespace AX_OS
