#include "device/connection/pending_requests.h"

#include <algorithm>
#include <array>
#include <vector>

#include "protocol/config_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/intervals.h"
#include "runtime/json/json.h"
#include "runtime/text_bytes.h"

using CoreFrame::CPduRef;
using std::chrono::milliseconds;

namespace {

constexpr milliseconds kRememberFormer(5000);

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

void CPendingRequests::Add(const Key& key, CPduRef request, Frame frame) {
    // A request that nobody waits for may have no time of its own.
    const int32_t nTimeoutMs = request->GetTimeout();
    const milliseconds wait(nTimeoutMs > 0 ? static_cast<uint32_t>(nTimeoutMs)
                                           : CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime);
    const auto end = Clock::now() + wait;
    {
        std::lock_guard lock(m_mutex);
        m_lines[key].waiting.push_back({std::move(request), std::move(frame), end});
    }
    SendNext(key);
}

// Sends the next request of a line, if its turn has come.
void CPendingRequests::SendNext(const Key& key) {
    for (;;) {
        Entry next;
        {
            std::lock_guard lock(m_mutex);
            const auto it = m_lines.find(key);
            if (it == m_lines.end() || it->second.sent.request) return;
            Line& line = it->second;
            while (!line.waiting.empty() && line.waiting.front().end <= Clock::now())
                line.waiting.pop_front();
            if (line.waiting.empty()) {
                if (line.strFormer.empty()) m_lines.erase(it);
                return;
            }
            next = line.sent = std::move(line.waiting.front());
            line.waiting.pop_front();
        }
        if (m_sender(next.request, next.frame)) return;
        std::lock_guard lock(m_mutex);
        const auto it = m_lines.find(key);
        if (it != m_lines.end() && it->second.sent.request == next.request) it->second.sent = {};
    }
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
}

CPduRef CPendingRequests::Take(const Key& key, const CDvripPDU* pAnswer) {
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
    std::vector<Key> free;
    {
        const auto now = Clock::now();
        const milliseconds late(Intervals().nLateAnswerMs);
        std::lock_guard lock(m_mutex);
        for (auto& [key, line] : m_lines) {
            if (!line.sent.request || now <= line.sent.end + late) continue;
            EndSent(line, nullptr);
            free.push_back(key);
        }
        // A request that has just been added is left to its own thread, or that thread's next one could overtake it.
        std::erase_if(m_lines, [now](const auto& entry) {
            const Line& line = entry.second;
            return !line.sent.request && line.waiting.empty() && now > line.formerEnd + kRememberFormer;
        });
    }
    for (const Key& key : free)
        SendNext(key);
}

void CPendingRequests::Clear() {
    Lines dropped;
    std::lock_guard lock(m_mutex);
    m_lines.swap(dropped);
}
