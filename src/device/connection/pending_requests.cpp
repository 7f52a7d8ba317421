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

constexpr milliseconds kRememberFormer(5000);
constexpr uint8_t kSerialNumber = 7;  // among the system's information
constexpr CPendingRequests::Key kFenceKey{CDevSystemInfo::kCommand, kSerialNumber};

// Whether all requests of the key ask the same, or it is one request's own.
bool TellsAll(const CPendingRequests::Key& key) {
    switch (key.nCommand) {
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

std::string GetF5Echo(const std::string& strName, int32_t nChannel) {
    return strName.empty() ? strName : strName + '\n' + std::to_string(nChannel);
}

// What a request and its answer have in common, beside the key. Empty when the message doesn't say.
std::string GetEcho(const CDvripPDU& message) {
    if (message.GetCommand() == CJsonF5Config::kCommand) {
        const std::string strEcho = GetF5Echo(message.GetJsonName(), message.GetJsonChannel());
        if (!strEcho.empty()) return strEcho;
        const auto body = message.GetExtBuffer();  // of a request to send, which hasn't been parsed
        CJson json;
        json.Parse(BytesAsText(body));
        const CJsonView request = json.View()["Request"];
        return GetF5Echo(request["Name"].Or(""), request["Channel"].Or(-1));
    }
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
                EndSent(line, nullptr);
            }
            if (line.waiting.empty()) {
                if (line.strFormer.empty()) m_lines.erase(it);
                return;
            }
            next = line.sent = std::move(line.waiting.front());
            line.waiting.pop_front();
        }
        if (key == kFenceKey) m_fence.OnAsked();
        if (m_sender(next.request, next.frame)) return;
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
    if (Clock::now() > end) return line.eFence == kFencePassed || TellsAll(key) || !m_fence.IsOfUse();
    // Behind the hold the device needs some time to answer, too.
    return line.eFence == kFencePassed && !line.waiting.empty() && line.waiting.front().end < end + hold;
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

// Without an answer the request has been given up. Nobody says that a device repeats the header of a configuration
// request, so after an answered one that would prove nothing. Nor does an F5 answer that didn't repeat its request:
// the next one may look the same.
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
        if (pAnswer && IsForFormer(line, *pAnswer)) {
            line.strFormer.clear();
            return nullptr;
        }
        request = line.sent.request;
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
        std::lock_guard lock(m_mutex);
        for (const auto& [key, line] : m_lines) {
            if (line.sent.request && line.sent.IsGivenUp(now)) givenUp.push_back(key);
        }
        // A request that has just been added is left to its own thread, or that thread's next one could overtake it.
        std::erase_if(m_lines, [now](const auto& entry) {
            const Line& line = entry.second;
            return !line.sent.request && line.waiting.empty() && now > line.formerEnd + kRememberFormer;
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
