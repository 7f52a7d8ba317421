// Tells when a device is done with all that it has been sent so far.
//
// For that it is asked its serial number, which does no harm, and whose answer comes behind those of everything before.
// The answers to that question are all alike, so they are counted: the n-th belongs to the n-th question, whoever has
// asked it. Where a device has dropped one, the count runs behind, and a fence takes a question more.
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <utility>

class CAnswerFence {
  public:
    // Asks the question. False when it can't be sent.
    using Question = std::function<bool()>;
    using Passed = std::function<void()>;

    explicit CAnswerFence(Question ask) : m_ask(std::move(ask)) {}

    // Asks, and calls back once the device has answered: without a lock, on the thread that has received the answer.
    // False, and nothing asked, with a device that has never answered this question. No call comes either when the
    // session ends before.
    bool Await(Passed passed);
    bool IsOfUse() const;  // whether the device has ever answered

    // The question goes out now, also when the application asks it. And it could not be sent after all.
    void OnAsked();
    void OnUnsent();
    void OnAnswer();

    void Sweep();  // to be called often
    void Clear();  // with the end of the session

  private:
    using Clock = std::chrono::steady_clock;
    struct Waiting {
        uint32_t nQuestion = 0;  // that has to be answered
        Clock::time_point since;
        Passed passed;
    };

    void Ask();

    const Question m_ask;
    mutable std::mutex m_mutex;  // guards all that follows
    bool m_bOfUse = false;
    uint32_t m_nAsked = 0;
    uint32_t m_nAnswered = 0;
    uint32_t m_nInVain = 0;  // asked since the last answer
    Clock::time_point m_lastAsked;
    std::deque<Waiting> m_waiting;
};
