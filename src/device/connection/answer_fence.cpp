#include "device/connection/answer_fence.h"

#include <algorithm>

#include "runtime/intervals.h"

using std::chrono::milliseconds;

namespace {

// The time of a frame is noted before it is sent, and others may slip in between.
constexpr milliseconds kSending(100);

}  // namespace

bool CAnswerFence::IsOfUse() const {
    std::lock_guard lock(m_mutex);
    return m_bOfUse;
}

bool CAnswerFence::HasPassed(Clock::time_point time) const {
    std::lock_guard lock(m_mutex);
    return m_bOfUse && time <= m_passed;
}

bool CAnswerFence::IsInOrder() const {
    std::lock_guard lock(m_mutex);
    return m_bInOrder;
}

bool CAnswerFence::Await(Passed passed) {
    Lock lock(m_mutex);
    if (!m_bOfUse) return false;
    m_waiting.push_back({Clock::now(), std::move(passed)});
    GoOn(std::move(lock), {});
    return true;
}

void CAnswerFence::OnAsked() {
    std::lock_guard lock(m_mutex);
    m_questions.push_back(Clock::now());
}

void CAnswerFence::OnUnsent() {
    std::lock_guard lock(m_mutex);
    if (!m_questions.empty()) m_questions.pop_back();
}

void CAnswerFence::OnAnswer(Clock::time_point received) {
    Lock lock(m_mutex);
    // Several come at once where a device says everything twice, or behind a stall, to several questions. So only one
    // of them lets a fence pass, but nobody goes on waiting for what the others may have answered. That pauses once
    // more have come than there were questions: then it seems to say things twice.
    const bool bAgain = std::exchange(m_received, received) == received && received != Clock::time_point::max();
    const auto next = std::ranges::upper_bound(m_questions, m_answered);
    const bool bAsked = next != m_questions.end() && *next <= received;
    if (bAsked) m_answered = *next;
    if (bAgain && !bAsked) m_repeated = received;
    if (bAgain || m_questions.empty() || m_questions.front() > received) return;  // or nobody had asked
    m_bOfUse = true;
    const auto asked = m_questions.front();
    m_questions.erase(m_questions.begin());
    const auto passed = TakePassed(asked);
    GoOn(std::move(lock), passed, passed.empty());
}

void CAnswerFence::OnOtherAnswer(Clock::time_point sent, Clock::time_point latest) {
    Lock lock(m_mutex);
    if (std::min(latest, sent + kSending) < m_passed) m_bInOrder = false;
    const auto passed = TakePassed(sent);
    GoOn(std::move(lock), passed);
}

// Those who have waited since before something was sent that has been answered.
std::deque<CAnswerFence::Waiting> CAnswerFence::TakePassed(Clock::time_point sent) {
    m_passed = std::max(m_passed, sent);
    ForgetQuestions(sent - kSending);  // they have been dropped
    std::deque<Waiting> passed;
    while (!m_waiting.empty() && m_waiting.front().since <= sent) {
        passed.push_back(std::move(m_waiting.front()));
        m_waiting.pop_front();
    }
    return passed;
}

void CAnswerFence::ForgetQuestions(Clock::time_point before) {
    std::erase_if(m_questions, [=](Clock::time_point asked) { return asked < before; });
}

// Asks for those who still wait, and calls those back who don't. A question that may have been dropped is asked again
// at growing intervals, for the device may just be slow.
void CAnswerFence::GoOn(Lock lock, const std::deque<Waiting>& passed, bool bAskAgain) {
    const auto now = Clock::now();
    const milliseconds patience(Intervals().nLateAnswerMs * m_questions.size());
    const bool bRepeats = now < m_repeated + milliseconds(Intervals().nSilenceMs);
    const bool bAllAnswered = m_questions.empty() || (!bRepeats && m_questions.back() <= m_answered);
    const bool bDue = bAskAgain || bAllAnswered || now > m_questions.back() + patience;
    const bool bAsk = bDue && !m_waiting.empty();
    if (bAsk) m_questions.push_back(now);
    lock.unlock();
    if (bAsk && !m_ask()) OnUnsent();
    for (const Waiting& waiting : passed)
        waiting.passed();
}

void CAnswerFence::Sweep() {
    const milliseconds silence(Intervals().nSilenceMs);
    const auto now = Clock::now();
    std::deque<Waiting> passed;
    Lock lock(m_mutex);
    if (!m_waiting.empty() && !m_questions.empty() && now > m_waiting.front().since + silence) {
        // It talks, or the connection would be lost by now, but doesn't answer this any more.
        m_bOfUse = false;
        passed.swap(m_waiting);
    }
    // What it hasn't answered for as long as a silent connection may last, it never will.
    ForgetQuestions(now - silence);
    GoOn(std::move(lock), passed);
}

void CAnswerFence::Clear() {
    std::deque<Waiting> dropped;
    std::lock_guard lock(m_mutex);
    m_waiting.swap(dropped);
    m_questions.clear();
}
