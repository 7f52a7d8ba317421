// The callbacks that still run for sessions that have been closed.
//
// A thread of the library frees a handle without waiting for its callback: after a reconnection, with a lost login, or
// from inside a callback. The application's own stop or logout then finds no session, and waits here instead, so that
// it may free what the callback uses.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>

class CLateCallbacks {
  public:
    using Clock = std::chrono::steady_clock;

    static CLateCallbacks& GetInstance();

    // Nobody waits for the session beyond the end.
    void Add(int32_t nHandle, int32_t nLoginId, Clock::time_point end);
    void Remove(int32_t nHandle);

    // These return at once on a thread of the library.
    void AwaitHandle(int32_t nHandle);
    void AwaitLogin(int32_t nLoginId);

  private:
    struct CSession {
        int32_t nLoginId;
        Clock::time_point end;
    };
    void Await(const std::function<bool(int32_t nHandle, const CSession&)>& isMeant);

    std::mutex m_mutex;
    std::condition_variable m_removed;
    std::map<int32_t, CSession> m_sessions;  // by handle
};
