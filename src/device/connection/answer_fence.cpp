#include "device/connection/answer_fence.h"

#include "runtime/intervals.h"

using std::chrono::milliseconds;

bool CAnswerFence::IsOfUse() const {
    std::lock_guard lock(m_mutex);
    return m_bOfUse;
}

bool CAnswerFence::Await(Passed passed) {
    {
        std::lock_guard lock(m_mutex);
        if (!m_bOfUse) return false;
        m_waiting.push_back({m_nAsked + 1, Clock::now(), std::move(passed)});
    }
    Ask();
    return true;
}

void CAnswerFence::Ask() {
    OnAsked();
    if (!m_ask()) OnUnsent();
}

// What a device hasn't answered for as long as a silent connection may last, it never will.
void CAnswerFence::OnAsked() {
    const auto now = Clock::now();
    std::lock_guard lock(m_mutex);
    if (now > m_lastAsked + milliseconds(Intervals().nSilenceMs)) m_nAnswered = m_nAsked;
    ++m_nAsked;
    ++m_nInVain;
    m_lastAsked = now;
}

void CAnswerFence::OnUnsent() {
    std::lock_guard lock(m_mutex);
    if (m_nAsked > m_nAnswered) --m_nAsked;
    if (m_nInVain > 0) --m_nInVain;
}

void CAnswerFence::OnAnswer() {
    std::deque<Waiting> passed;
    std::unique_lock lock(m_mutex);
    if (m_nAnswered == m_nAsked) return;  // nobody has asked
    m_bOfUse = true;
    ++m_nAnswered;
    m_nInVain = 0;
    while (!m_waiting.empty() && m_waiting.front().nQuestion <= m_nAnswered) {
        passed.push_back(std::move(m_waiting.front()));
        m_waiting.pop_front();
    }
    const bool bAskAgain = !m_waiting.empty();  // the device may have dropped a question
    lock.unlock();
    if (bAskAgain) Ask();
    for (const Waiting& waiting : passed)
        waiting.passed();
}

// A question that was dropped is asked again, at growing intervals: the device may just be slow.
void CAnswerFence::Sweep() {
    const auto now = Clock::now();
    std::deque<Waiting> passed;
    std::unique_lock lock(m_mutex);
    if (m_waiting.empty()) return;
    const bool bAskAgain = now > m_lastAsked + milliseconds(Intervals().nLateAnswerMs) * m_nInVain;
    if (m_nAsked > m_nAnswered && now > m_waiting.front().since + milliseconds(Intervals().nSilenceMs)) {
        // It talks, or the connection would be lost by now, but doesn't answer this any more.
        m_bOfUse = false;
        passed.swap(m_waiting);
    }
    lock.unlock();
    if (passed.empty() && bAskAgain) Ask();
    for (const Waiting& waiting : passed)
        waiting.passed();
}

void CAnswerFence::Clear() {
    std::deque<Waiting> dropped;
    std::lock_guard lock(m_mutex);
    m_waiting.swap(dropped);
    m_nAsked = m_nAnswered = m_nInVain = 0;
}
