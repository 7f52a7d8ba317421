#include "device/connection/pending_requests.h"

#include <algorithm>
#include <vector>

#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/login_messages.h"
#include "protocol/query_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/intervals.h"
#include "transport/socket_engine.h"

using CoreFrame::CPduRef;
using std::chrono::milliseconds;

namespace {

constexpr CPendingRequests::Key kFenceKey{CDevSystemInfo::kCommand, CDevSystemInfo::kSerialNumber};

// Whether an answer with the key serves whoever waits: all its requests ask the same, or there is only one.
bool IsAnyAnswerRight(const CPendingRequests::Key& key) {
    switch (static_cast<uint8_t>(key.nCommand)) {  // without the number of a tunnel
        case CDevStatus::kCommand:
        case CDevSystemInfo::kCommand:
        case CDevChannelName::kCommand:
        case CTunnelProto::kCommand:
        case CF6Protocol::kCommand:
            return true;
        default:
            return false;
    }
}

}  // namespace

CPendingRequests::CPendingRequests(Sender sender)
    : m_sender(std::move(sender)), m_fence([this] { return AskSerialNumber(); }) {}

void CPendingRequests::Add(const Key& key, CPduRef request, Frame frame) {
    // A request that nobody waits for may have no time of its own.
    const int32_t nTimeoutMs = request->GetTimeout();
    const milliseconds wait(nTimeoutMs > 0 ? static_cast<uint32_t>(nTimeoutMs)
                                           : CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime);
    const auto end = Clock::now() + wait;
    const bool bAwaited = request->HasSynchronize();
    CSubject subject(dynamic_cast<const CDvripPDU*>(request.Get()));
    {
        std::lock_guard lock(m_mutex);
        m_lines[key].waiting.push_back({std::move(request), std::move(frame), std::move(subject), end, bAwaited});
    }
    SendNext(key);
}

bool CPendingRequests::Entry::IsGivenUp(Clock::time_point now) const {
    return end <= now || (bAwaited && !request->HasSynchronize());
}

// A thread may be held up so long that its request is given up before it goes out.
void CPendingRequests::Entry::SetOut(Clock::time_point now) {
    bOut = true;
    end = std::max(end, now);
}

// The next request of a line, if its turn has come.
std::optional<CPendingRequests::Entry> CPendingRequests::TakeNext(const Key& key) {
    std::unique_lock lock(m_mutex);
    const auto it = m_lines.find(key);
    if (it == m_lines.end()) return {};
    Line& line = it->second;
    const auto now = Clock::now();
    while (!line.waiting.empty() && line.waiting.front().IsGivenUp(now))
        line.waiting.pop_front();
    if (line.sent.request) {
        if (!line.sent.bOut || !line.sent.IsGivenUp(now)) return {};
        line.sent.end = std::min(line.sent.end, now);
        // Whether nothing can come any more, or it wouldn't matter.
        const bool bDone = IsAnyAnswerRight(key) || m_fence.HasPassed(line.sent.end);
        const bool bInOrder = IsAnyAnswerRight(key) || m_fence.IsInOrder();
        if (!IsOpen(line, bDone, bInOrder)) {
            if (bDone || std::exchange(line.sent.bFenced, true)) return {};
            lock.unlock();
            AwaitFence(key);
            return {};
        }
        line.former.OnGivenUp(line.sent.subject, bDone && bInOrder);
        line.sent = {};
    }
    if (line.waiting.empty()) {
        if (line.former.IsEmpty()) m_lines.erase(it);
        return {};
    }
    line.sent = std::move(line.waiting.front());
    line.waiting.pop_front();
    line.sent.begin = now;
    line.sent.bShowsProgress = !IsAnyAnswerRight(key) && !line.former.IsAnswerInDoubt();
    return line.sent;
}

void CPendingRequests::SendNext(const Key& key) {
    while (const auto next = TakeNext(key)) {
        if (key == kFenceKey) m_fence.OnAsked();
        next->request->SetSent(true);  // before its sender may ask
        const bool bSent = m_sender(next->request, next->frame);
        if (!bSent) next->request->SetSent(false);
        if (!bSent && key == kFenceKey) m_fence.OnUnsent();
        std::lock_guard lock(m_mutex);
        const auto it = m_lines.find(key);
        const bool bWaits = it != m_lines.end() && it->second.sent.request == next->request;
        if (bWaits && !bSent) it->second.sent = {};
        if (bWaits && bSent) it->second.sent.SetOut(Clock::now());
        if (bSent) return;
    }
}

// Whether a line whose last request has been given up lets the next one out.
bool CPendingRequests::IsOpen(const Line& line, bool bDone, bool bInOrder) const {
    const milliseconds hold(Intervals().nLateAnswerMs);
    const auto end = line.sent.end + hold;
    if (Clock::now() > end) return bDone || !m_fence.IsOfUse();
    // Behind the hold the device needs some time to answer, too.
    if (!bDone || line.waiting.empty() || line.waiting.front().end >= end + hold) return false;
    return bInOrder || line.IsLateAnswerKnown();
}

void CPendingRequests::AwaitFence(const Key& key) {
    const auto goOn = [this, key] {
        std::unique_lock lock(m_mutex);
        const auto it = m_lines.find(key);
        if (it != m_lines.end()) it->second.sent.bFenced = false;
    };
    const bool bSet = m_fence.Await([this, key, goOn] {
        goOn();
        SendNext(key);
    });
    if (!bSet) goOn();
}

bool CPendingRequests::AskSerialNumber() {
    const auto question = CDevSystemInfo::Create();
    question->m_nType = CDevSystemInfo::kSerialNumber;
    return m_sender(question, question->Encode());
}

// Some devices say everything twice. What was here before a request went out doesn't answer it.
bool CPendingRequests::Line::IsAnswerDue() const {
    return sent.request && sent.begin <= CSocketEngine::GetReadTime();
}

// Whether a late answer would be told from the next one, or is as good.
bool CPendingRequests::Line::IsLateAnswerKnown() const {
    const Entry& next = waiting.front();
    const bool bSame = sent.frame && next.frame && std::ranges::equal(sent.frame->GetBytes(), next.frame->GetBytes());
    if (bSame) return !sent.subject.strWhat.empty();
    // Not every device repeats what is set.
    return !sent.request.Cast<CDevConfigSet>() && former.IsToldApart(sent.subject, next.subject);
}

CPduRef CPendingRequests::Take(const Key& key, const CDvripPDU* pAnswer) {
    if (key == kFenceKey) m_fence.OnAnswer(CSocketEngine::GetReadTime());
    const CSubject told(pAnswer);
    Entry sent;
    {
        std::lock_guard lock(m_mutex);
        const auto it = m_lines.find(key);
        if (it == m_lines.end() || !it->second.IsAnswerDue()) return nullptr;
        Line& line = it->second;
        if (line.former.Take(told, line.sent.subject)) return nullptr;
        sent = std::exchange(line.sent, {});
        if (line.former.IsAnswerInDoubt()) sent.request->SetInDoubt();
        line.former.OnAnswered(sent.subject, told);
    }
    if (sent.bShowsProgress) m_fence.OnOtherAnswer(sent.begin, sent.end);
    SendNext(key);
    return sent.request;
}

CPduRef CPendingRequests::Peek(const Key& key) {
    std::unique_lock lock(m_mutex);
    const auto it = m_lines.find(key);
    if (it == m_lines.end() || !it->second.IsAnswerDue()) return nullptr;
    const Entry sent = it->second.sent;
    it->second.sent.end = std::max(sent.end, Clock::now());
    it->second.sent.bShowsProgress = false;  // the device may answer others before the next piece
    lock.unlock();
    if (sent.bShowsProgress) m_fence.OnOtherAnswer(sent.begin, sent.end);
    return sent.request;
}

void CPendingRequests::Sweep() {
    m_fence.Sweep();
    std::vector<Key> givenUp;
    {
        const auto now = Clock::now();
        std::lock_guard lock(m_mutex);
        // A request that has just been added is left to its own thread, or that thread's next one could overtake it.
        for (const auto& [key, line] : m_lines) {
            if (line.sent.request && line.sent.IsGivenUp(now)) givenUp.push_back(key);
        }
    }
    for (const Key& key : givenUp)
        SendNext(key);
}

void CPendingRequests::Clear() {
    m_fence.Clear();
    Lines dropped;
    std::lock_guard lock(m_mutex);
    m_lines.swap(dropped);
}
