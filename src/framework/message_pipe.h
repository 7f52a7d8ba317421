// A queue that delivers its messages in order, one at a time.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "framework/module.h"

namespace CoreFrame {

// The pipe has a thread of its own, which starts with the first message that needs it.
//
// A request whose sender waits for the reply does without that thread when the pipe is idle: the sender, with nothing
// else to do, delivers it itself and saves two hand-overs between threads. The order is the same either way, because
// the pipe counts as busy until the sender is done.
class CMessagePipe {
  public:
    static constexpr size_t kMaxMessages = 10001;

    using Deliver = std::function<void(const CPduRef&)>;

    CMessagePipe(const char* szThreadName, Deliver deliver)
        : m_szThreadName(szThreadName), m_deliver(std::move(deliver)) {}
    ~CMessagePipe() { Join(); }

    // Makes the thread now, for a pipe that carries what mustn't be lost. False when there can be none.
    bool Start();
    int32_t Push(const CPduRef& pdu);  // an EPostResult
    size_t GetSize() const;            // messages that wait

    // Nothing is taken any more, and the thread ends after the message in hand.
    void StopThread();
    // Does the same, drops what waits, and returns when nobody is delivering any more.
    void Join();

  private:
    bool EnsureThread();
    void Run();
    void DeliverGuarded(const CPduRef& pdu) noexcept;

    const char* const m_szThreadName;
    const Deliver m_deliver;
    mutable std::mutex m_mutex;  // guards all that follows
    std::condition_variable m_changed;
    std::deque<CPduRef> m_queue;
    std::thread::id m_deliverer;  // the thread that is delivering; none while the pipe is idle
    std::thread m_thread;
    bool m_bStopping = false;
};

}  // namespace CoreFrame
