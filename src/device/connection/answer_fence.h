// Tells when a device is done with all that it has been sent so far.
//
// That is when it has answered something that it was sent later. Lest that takes long, it is asked its serial number,
// which does no harm. One such question is on its way at a time, and all who begin to wait meanwhile share the next.
//
// The answers to it are all alike, whoever has asked, so each counts for the oldest question that is open. Where the
// device has dropped one, a fence takes a question more, until the answer to something else shows it.
#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <mutex>
#include <utility>
#include <vector>

class CAnswerFence {
  public:
    using Clock = std::chrono::steady_clock;
    // Asks the question. False when it can't be sent.
    using Question = std::function<bool()>;
    using Passed = std::function<void()>;

    explicit CAnswerFence(Question ask) : m_ask(std::move(ask)) {}

    // Calls back once the device is done with what it has been sent by now: without a lock, on the thread that has
    // received an answer. False, and nothing asked, with a device that has never answered the question. No call comes
    // either when the session ends before.
    bool Await(Passed passed);
    bool IsOfUse() const;                          // whether the device has ever answered the question
    bool HasPassed(Clock::time_point time) const;  // whether it is done with what it had been sent by then
    bool IsInOrder() const;                        // false once it has answered something behind what was sent later

    // The question goes out now, also when the application asks it. And it could not be sent after all.
    void OnAsked();
    void OnUnsent();
    void OnAnswer(Clock::time_point received = Clock::time_point::max());  // of several received at once one counts
    // To something else that was sent then, and by the second time for certain.
    void OnOtherAnswer(Clock::time_point sent, Clock::time_point latest);

    void Sweep();  // to be called often
    void Clear();  // with the end of the session

  private:
    struct Waiting {
        Clock::time_point since;
        Passed passed;
    };
    using Lock = std::unique_lock<std::mutex>;

    std::deque<Waiting> TakePassed(Clock::time_point sent);
    void ForgetQuestions(Clock::time_point before);
    void GoOn(Lock lock, const std::deque<Waiting>& passed, bool bAskAgain = false);

    const Question m_ask;
    mutable std::mutex m_mutex;  // guards all that follows
    bool m_bOfUse = false;
    bool m_bInOrder = true;
    Clock::time_point m_passed;                               // when the latest that it has answered was sent
    Clock::time_point m_answered;                             // it may have answered all questions up to this one
    Clock::time_point m_received;                             // the last answer to the question
    Clock::time_point m_repeated = Clock::time_point::min();  // when it last seemed to say something twice
    std::vector<Clock::time_point> m_questions;               // those that are open: when they were asked
    std::deque<Waiting> m_waiting;
};
