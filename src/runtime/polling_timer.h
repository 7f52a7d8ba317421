// Calls a function again and again on a thread of its own, an interval after the end of the previous call.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

#include "runtime/worker.h"

class CSDKTimer {
  public:
    // The first call comes after one interval (10 ms at least). False for an empty callback, for a timer that runs
    // already, and when no thread can be made.
    bool Start(const char* szName, uint32_t nIntervalMs, std::function<void()> callback);
    void Stop();  // returns when the call in progress has ended; not to be called from inside one
    bool IsRunning() const { return m_bRunning; }

  private:
    std::atomic<bool> m_bRunning{false};
    CWorker m_worker;
};
