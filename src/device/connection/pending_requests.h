// The requests of a login that wait for the device's answers.
//
// An answer says little of what it answers: its key, which is the command and sometimes a type. So of all requests with
// one key only one is on its way, and the others wait in line:
//
//   Add ──> in line ──> sent ──> Take, when the answer has come ──> the next one is sent
//                         │
//                         └─ its sender gives up ──> a late answer is taken all the same, and dropped by whoever
//                                                    posts it; without one the next request goes out when none can
//                                                    come any more
//
// That is known when the device has answered something that was sent after that (answer_fence.h), and needn't be where
// a late answer would do for the next request as well. For devices that don't answer in order the line stays closed for
// a second even so, unless the next sender couldn't wait that long and the device has always answered in order, its
// answers tell the two requests apart, or they ask the same. With a device that knows no fences that second is all.
//
// A request whose sender gives up while it is in line is never sent. Whether an answer belongs to a request before
// (former_requests.h) is another matter than whose turn it is.
#pragma once

#include <chrono>
#include <compare>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>

#include "device/connection/answer_fence.h"
#include "device/connection/former_requests.h"
#include "protocol/dvrip_pdu.h"

class CPendingRequests {
  public:
    struct Key {
        uint32_t nCommand = 0;
        uint32_t nDetail = 0;
        auto operator<=>(const Key&) const = default;
    };
    using Frame = AX_OS::CRefPtr<CAutoBuffer>;
    // Sends a request, as the frame that it was added with. False when it can't be sent: then no answer will come, and
    // the next one has its turn. Called without a lock, and by any thread.
    using Sender = std::function<bool(const CoreFrame::CPduRef& request, const Frame& frame)>;

    explicit CPendingRequests(Sender sender);

    void Add(const Key& key, CoreFrame::CPduRef request, Frame frame = nullptr);

    // The request that an answer belongs to, which then no longer waits. Empty when there is none.
    CoreFrame::CPduRef Take(const Key& key, const CDvripPDU* pAnswer = nullptr);
    // The same for an answer that comes in pieces, while more of them are missing: the request keeps waiting.
    CoreFrame::CPduRef Peek(const Key& key);

    CAnswerFence& GetFence() { return m_fence; }

    // To be called often: lets requests go whose answers are long overdue.
    void Sweep();
    // Forgets all requests. Their senders wait until their time is over.
    void Clear();

  private:
    using Clock = std::chrono::steady_clock;
    struct Entry {
        CoreFrame::CPduRef request;
        Frame frame;
        CSubject subject;
        Clock::time_point end;        // when its sender gives up
        bool bAwaited = false;        // by somebody who may stop waiting before
        Clock::time_point begin{};    // when it was sent
        bool bOut = false;            // on its way to the device
        bool bShowsProgress = false;  // its answer shows how far the device is
        bool bFenced = false;         // has been given up, and waits for the fence

        bool IsGivenUp(Clock::time_point now) const;
        void SetOut(Clock::time_point now);
    };
    struct Line {
        std::deque<Entry> waiting;
        Entry sent;  // none while it has no request
        CFormerRequests former;

        bool IsAnswerDue() const;
        bool IsLateAnswerKnown() const;
    };
    using Lines = std::map<Key, Line>;

    std::optional<Entry> TakeNext(const Key& key);
    void SendNext(const Key& key);
    bool IsOpen(const Line& line, bool bDone, bool bInOrder) const;
    void AwaitFence(const Key& key);
    bool AskSerialNumber();

    const Sender m_sender;
    CAnswerFence m_fence;  // never waits for the mutex
    std::mutex m_mutex;
    Lines m_lines;
};
