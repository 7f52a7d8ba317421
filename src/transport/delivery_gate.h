// Lets a close wait until nobody is being called any more.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>

// One connection's gate. The thread that calls the connection's listener is inside.
class CDeliveryGate {
  public:
    // One thread at a time; the connection sees to that.
    void Enter();
    void Leave();
    bool IsBusy() const { return m_nThread != 0; }

    // Returns when no other thread is inside. The caller has made sure that none enters any more.
    //
    // Two listeners that are being called may close each other's connection at the same moment, and would then wait for
    // each other for ever. Whoever would close such a circle doesn't wait: the other thread is inside, but does nothing
    // there except wait for this one.
    void AwaitOthers();

  private:
    bool WaitsFor(uint32_t nThread) const;

    std::atomic<uint32_t> m_nThread{0};
    std::mutex m_mutex;
    std::condition_variable m_left;
};
