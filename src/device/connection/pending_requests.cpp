#include "device/connection/pending_requests.h"

#include <algorithm>
#include <array>
#include <vector>

#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/login_messages.h"
#include "protocol/query_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/intervals.h"
#include "runtime/json/json.h"
#include "runtime/text_bytes.h"

using CoreFrame::CPduRef;
using std::chrono::milliseconds;

namespace {

// Not for long: a device that repeats nothing may seem to answer the one before.
constexpr milliseconds kRememberFormer(5000);
constexpr uint8_t kSerialNumber = 7;  // among the system's information
constexpr CPendingRequests::Key kFenceKey{CDevSystemInfo::kCommand, kSerialNumber};

// Whether all requests of the key ask the same, or it is one request's own.
bool TellsAll(const CPendingRequests::Key& key) {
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

struct CF5Head {
    std::string strName;
    std::string strOperation;  // without "Ack"
    int32_t nChannel = -1;

    std::string GetEcho() const { return strName.empty() ? strName : strName + '\n' + std::to_string(nChannel); }
    // Empty unless it says what is asked for.
    std::string GetTitle() const {
        return strName.empty() || strOperation.empty() ? std::string() : strName + '\n' + strOperation;
    }
};

CF5Head GetF5Head(const CDvripPDU& message) {
    CF5Head head{message.GetJsonName(), message.GetOperateType(), message.GetJsonChannel()};
    if (!head.strName.empty()) return head;
    const auto body = message.GetExtBuffer();  // of a request to send, which hasn't been parsed
    CJson json;
    json.Parse(BytesAsText(body));
    const CJsonView request = json.View()["Request"];
    return {request["Name"].Or(""), request["OperateType"].Or(""), request["Channel"].Or(-1)};
}

// What a request and its answer have in common, beside the key. Empty when the message doesn't say.
std::string GetEcho(const CDvripPDU& message) {
    if (message.GetCommand() == CJsonF5Config::kCommand) return GetF5Head(message).GetEcho();
    switch (message.GetCommand()) {
        case CDevConfigInfo::kCommand:
        case CDevConfigInfoAck::kCommand:
        case CDevConfigSet::kCommand: {
            // The type, and the places where a channel or an index stands.
            std::array<uint8_t, 9> bytes{};
            message.ReadBytes(16, bytes, kFrameHeader);
            return {static_cast<char>(bytes[0]), static_cast<char>(bytes[1]), static_cast<char>(bytes[2]),
                    static_cast<char>(bytes[8])};
        }
        default:
            return {};
    }
}

std::string GetEcho(const CPduRef& request) {
    const auto* const pFrame = dynamic_cast<const CDvripPDU*>(request.Get());
    return pFrame ? GetEcho(*pFrame) : std::string();
}

std::string GetTitle(const CPduRef& request) {
    const auto f5 = request.Cast<CJsonF5Config>();
    return f5 ? GetF5Head(*f5).GetTitle() : std::string();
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
    {
        std::lock_guard lock(m_mutex);
        m_lines[key].waiting.push_back({std::move(request), std::move(frame), end, bAwaited});
    }
    SendNext(key);
}

bool CPendingRequests::Entry::IsGivenUp(Clock::time_point now) const {
    return end <= now || (bAwaited && !request->HasSynchronize());
}

// Sends the next request of a line, if its turn has come.
void CPendingRequests::SendNext(const Key& key) {
    for (;;) {
        Entry next;
        {
            std::unique_lock lock(m_mutex);
            const auto it = m_lines.find(key);
            if (it == m_lines.end()) return;
            Line& line = it->second;
            const auto now = Clock::now();
            while (!line.waiting.empty() && line.waiting.front().IsGivenUp(now))
                line.waiting.pop_front();
            if (line.sent.request) {
                if (!line.sent.IsGivenUp(now)) return;
                if (!IsOpen(key, line)) {
                    if (line.eFence != kNoFence || TellsAll(key) || !m_fence.IsOfUse()) return;
                    line.eFence = kFenceSet;
                    line.sent.end = std::min(line.sent.end, now);
                    const CPduRef request = line.sent.request;
                    lock.unlock();
                    return SetFence(key, request);
                }
                GiveUpSent(key, line);
            }
            if (line.waiting.empty()) {
                if (line.strFormer.empty() && line.givenUp.empty() && line.doubtEnd < now) m_lines.erase(it);
                return;
            }
            if (std::max(line.formerEnd + kRememberFormer, line.doubtEnd) < now) line.strFormer.clear();
            next = line.sent = std::move(line.waiting.front());
            line.waiting.pop_front();
        }
        if (key == kFenceKey) m_fence.OnAsked();
        next.request->SetSent(true);  // before its sender may ask
        if (m_sender(next.request, next.frame)) return;
        next.request->SetSent(false);
        if (key == kFenceKey) m_fence.OnUnsent();
        std::lock_guard lock(m_mutex);
        const auto it = m_lines.find(key);
        if (it != m_lines.end() && it->second.sent.request == next.request) it->second.sent = {};
    }
}

// Whether a line whose last request has been given up lets the next one out.
bool CPendingRequests::IsOpen(const Key& key, const Line& line) const {
    const milliseconds hold(Intervals().nLateAnswerMs);
    const auto end = line.sent.end + hold;
    const bool bHarmless = line.eFence == kFencePassed || TellsAll(key);
    if (Clock::now() > end) return bHarmless || !m_fence.IsOfUse();
    // Behind the hold the device needs some time to answer, too.
    return bHarmless && !line.waiting.empty() && line.waiting.front().end < end + hold;
}

void CPendingRequests::SetFence(const Key& key, const CPduRef& request) {
    const auto mark = [this, key, request](EFence eFence) {
        std::lock_guard lock(m_mutex);
        const auto it = m_lines.find(key);
        if (it != m_lines.end() && it->second.sent.request == request) it->second.eFence = eFence;
    };
    const bool bSet = m_fence.Await([this, key, mark] {
        mark(kFencePassed);
        SendNext(key);
    });
    if (!bSet) mark(kNoFence);
}

bool CPendingRequests::AskSerialNumber() {
    const auto question = CDevSystemInfo::Create();
    question->m_nType = kSerialNumber;
    return m_sender(question, question->Encode());
}

void CPendingRequests::GiveUpSent(const Key& key, Line& line) {
    constexpr size_t kMostGivenUp = 16;
    if (line.eFence != kFencePassed && !TellsAll(key)) {
        line.doubtEnd = Clock::now() + milliseconds(Intervals().nSilenceMs);
    }
    if (std::string strTitle = GetTitle(line.sent.request); !strTitle.empty()) {
        line.givenUp.push_back(std::move(strTitle));
        if (line.givenUp.size() > kMostGivenUp) line.givenUp.pop_front();
    }
    EndSent(line, nullptr);
}

// Nobody says that a device repeats the header of a configuration request, so after an answered one that would prove
// nothing. Nor does an F5 answer that didn't repeat its request: the next one may look the same.
void CPendingRequests::EndSent(Line& line, const CDvripPDU* pAnswer) {
    const bool bMayComeStill = !pAnswer || pAnswer->GetCommand() == CJsonF5Config::kCommand;
    line.strFormer = bMayComeStill ? GetEcho(line.sent.request) : std::string();
    if (pAnswer && bMayComeStill && GetEcho(*pAnswer) != line.strFormer) line.strFormer.clear();
    line.bFormerAnswered = pAnswer != nullptr;
    line.formerEnd = Clock::now();
    line.sent = {};
    line.eFence = kNoFence;
}

CPduRef CPendingRequests::Take(const Key& key, const CDvripPDU* pAnswer) {
    if (key == kFenceKey) m_fence.OnAnswer();
    CPduRef request;
    {
        std::lock_guard lock(m_mutex);
        const auto it = m_lines.find(key);
        if (it == m_lines.end() || !it->second.sent.request) return nullptr;
        Line& line = it->second;
        if (pAnswer && TakeForGivenUp(line, *pAnswer)) return nullptr;
        if (pAnswer && IsForFormer(line, *pAnswer)) {
            line.strFormer.clear();
            return nullptr;
        }
        request = line.sent.request;
        if (Clock::now() < line.doubtEnd) request->SetInDoubt();
        EndSent(line, pAnswer);
    }
    SendNext(key);
    return request;
}

bool CPendingRequests::IsForFormer(const Line& line, const CDvripPDU& answer) {
    if (line.strFormer.empty() || GetEcho(answer) != line.strFormer) return false;
    const std::string strSent = GetEcho(line.sent.request);
    // A device that names no channels is likelier than one that answers twice.
    if (line.bFormerAnswered && answer.GetJsonChannel() == -1 && strSent.starts_with(answer.GetJsonName() + '\n')) {
        return false;
    }
    return strSent != line.strFormer;
}

// True for what tells that it answers an earlier request than the one that waits, and what has been given up.
bool CPendingRequests::TakeForGivenUp(Line& line, const CDvripPDU& answer) {
    if (line.givenUp.empty()) return false;
    const std::string strTitle = GetF5Head(answer).GetTitle();
    const auto givenUp = std::ranges::find(line.givenUp, strTitle);
    if (givenUp == line.givenUp.end() || GetTitle(line.sent.request) == strTitle) return false;
    line.givenUp.erase(givenUp);
    return true;
}

CPduRef CPendingRequests::Peek(const Key& key) {
    std::lock_guard lock(m_mutex);
    const auto it = m_lines.find(key);
    if (it == m_lines.end() || !it->second.sent.request) return nullptr;
    Entry& sent = it->second.sent;
    sent.end = std::max(sent.end, Clock::now());
    return sent.request;
}

void CPendingRequests::Sweep() {
    m_fence.Sweep();
    std::vector<Key> givenUp;
    {
        const auto now = Clock::now();
        const milliseconds remembered(Intervals().nSilenceMs);  // a device isn't silent for longer
        std::lock_guard lock(m_mutex);
        for (const auto& [key, line] : m_lines) {
            if (line.sent.request && line.sent.IsGivenUp(now)) givenUp.push_back(key);
        }
        // A request that has just been added is left to its own thread, or that thread's next one could overtake it.
        std::erase_if(m_lines, [=](const auto& entry) {
            const Line& line = entry.second;
            return !line.sent.request && line.waiting.empty() && now > line.formerEnd + remembered;
        });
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
