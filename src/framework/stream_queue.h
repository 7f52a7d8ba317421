// One stream of a communication module: playback or download data that must arrive in order.
//
// At most one thread drains a queue at a time. Whether one does, whether the queue is held and what is in it stand
// under one lock, so no message is ever left behind between two of these questions.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <mutex>
#include <utility>

#include "message/protocol_message.h"

namespace CoreFrame {

// The setting "stream.limit": how many bytes of a stream may wait for the application.
size_t GetStreamLimit();

class CStreamQueue {
  public:
    explicit CStreamQueue(size_t nMaxBytes) : m_nMaxBytes(nMaxBytes) {}

    struct Pushed {
        int32_t nLevel = 0;      // the messages that wait now; 0 when this one was dropped
        bool bOverflow = false;  // it was dropped because the queue is full; told once until the queue is emptied
    };
    Pushed Push(const CoreFrame::CPduRef& pdu);

    // True when nobody drains the queue and somebody should: the caller must see to it. After a push there is always
    // one more Pop, even when the message has been taken already: it brings the level back to whoever has just been
    // told a high one.
    bool Claim(bool bPushed);
    // For the thread that drains. Gives the oldest message, none when the queue is empty, and how many there were.
    // False when the queue is held or closed: the thread then leaves it alone.
    bool Pop(CoreFrame::CPduRef& pdu, int32_t& nLevel);
    // For the thread that has found the queue empty. False when there is something again: then it goes on.
    bool Leave();

    void Hold(bool bHeld);     // stops the draining, not the filling
    void Pause(bool bPaused);  // drops new messages
    void Clear();
    void Close();  // for good
    bool IsHeld() const;

  private:
    using Entry = std::pair<CoreFrame::CPduRef, size_t>;  // a message and its size

    const size_t m_nMaxBytes;
    mutable std::mutex m_mutex;
    std::deque<Entry> m_queue;
    size_t m_nBytes = 0;
    bool m_bDraining = false;
    bool m_bPushed = false;  // and not looked at since
    bool m_bHeld = false;
    bool m_bPaused = false;
    bool m_bOverflow = false;
    bool m_bClosed = false;
};

}  // namespace CoreFrame
