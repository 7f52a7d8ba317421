#include "device/connection/former_requests.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "protocol/config_messages.h"
#include "runtime/intervals.h"
#include "runtime/json/json.h"
#include "runtime/text_bytes.h"

using CoreFrame::CPduRef;
using std::chrono::milliseconds;

namespace {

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

// What a late answer is known by when others have been asked since. Zeros are none: a device that repeats nothing sends
// them, too.
std::string GetMark(const CDvripPDU& message) {
    if (message.GetCommand() == CJsonF5Config::kCommand) return GetF5Head(message).GetTitle();
    const std::string strEcho = GetEcho(message);
    return strEcho.find_first_not_of('\0', 1) == std::string::npos ? std::string() : strEcho;
}

std::string GetMark(const CPduRef& request) {
    const auto* const pFrame = dynamic_cast<const CDvripPDU*>(request.Get());
    return pFrame ? GetMark(*pFrame) : std::string();
}

}  // namespace

// Nobody says that a device repeats the header of a configuration request, so after an answered one that would prove
// nothing. Nor does an F5 answer that repeated something else: the next one may look the same.
void CFormerRequests::OnAnswered(const CPduRef& request, const CDvripPDU* pAnswer) {
    const bool bMayComeAgain = pAnswer && pAnswer->GetCommand() == CJsonF5Config::kCommand;
    const std::string strEcho = GetEcho(request);
    const bool bAskedAgain = !bMayComeAgain && !m_bLastAnswered && !strEcho.empty() && strEcho == m_strLast;
    // An answer that names nothing, such as a refusal, may be a late one of another. Then this one's own comes next.
    const bool bDoubtful = pAnswer && !m_givenUp.empty() && GetMark(*pAnswer) != GetMark(request);
    if (bDoubtful && !bAskedAgain) Remember(request, true);
    if (pAnswer && !bMayComeAgain && !GetMark(*pAnswer).empty()) {
        const bool bRepeats = GetMark(*pAnswer) == strEcho;
        // One may have been another's answer. Two alike in a row show how the device does it.
        if (bRepeats == m_bRepeats) m_bOwnNames = !bRepeats;
        m_bRepeats = bRepeats;
    }
    // What was given up and asked again may still get its other answer.
    if (bAskedAgain) return;
    m_strLast = bMayComeAgain ? strEcho : std::string();
    if (bMayComeAgain && !GetEcho(*pAnswer).empty() && GetEcho(*pAnswer) != m_strLast) m_strLast.clear();
    m_bLastAnswered = true;
    m_lastEnd = Clock::now();
}

// What the device always refuses must not push out what is really late.
void CFormerRequests::Remember(const CPduRef& request, bool bGuess) {
    constexpr size_t kMostGivenUp = 64;
    const std::string strMark = GetMark(request);
    if (strMark.empty() || m_bOwnNames) return;
    m_givenUp.push_back({strMark, bGuess});
    if (m_givenUp.size() <= kMostGivenUp) return;
    const auto guess = std::ranges::find(m_givenUp, true, &CGivenUp::bGuess);
    m_givenUp.erase(guess == m_givenUp.end() ? m_givenUp.begin() : guess);
}

void CFormerRequests::OnGivenUp(const CPduRef& request, bool bDone) {
    const auto now = Clock::now();
    if (!bDone) m_doubtEnd = now + milliseconds(Intervals().nSilenceMs);
    Remember(request, false);
    m_strLast = GetEcho(request);
    m_bLastAnswered = false;
    m_lastEnd = now;
}

// Not for long: a device that repeats nothing may seem to answer the one before.
void CFormerRequests::OnNextSent() {
    constexpr milliseconds kRemembered(5000);
    if (std::max(m_lastEnd + kRemembered, m_doubtEnd) < Clock::now()) m_strLast.clear();
}

bool CFormerRequests::Take(const CDvripPDU& answer, const CPduRef& waits) {
    if (m_bOwnNames) return false;
    if (TakeGivenUp(answer, waits)) return true;
    if (!IsForLast(answer, waits)) return false;
    m_strLast.clear();
    return true;
}

bool CFormerRequests::IsForLast(const CDvripPDU& answer, const CPduRef& waits) const {
    if (m_strLast.empty() || GetEcho(answer) != m_strLast) return false;
    const std::string strWaits = GetEcho(waits);
    // A device that names no channels is likelier than one that answers twice.
    if (m_bLastAnswered && answer.GetJsonChannel() == -1 && strWaits.starts_with(answer.GetJsonName() + '\n')) {
        return false;
    }
    return strWaits != m_strLast;
}

bool CFormerRequests::TakeGivenUp(const CDvripPDU& answer, const CPduRef& waits) {
    if (m_givenUp.empty()) return false;
    const std::string strMark = GetMark(answer);
    const auto givenUp = std::ranges::find(m_givenUp, strMark, &CGivenUp::strMark);
    if (givenUp == m_givenUp.end() || GetMark(waits) == strMark) return false;
    m_givenUp.erase(givenUp);
    return true;
}

// Only marks are remembered of all that were given up. By the channel an answer is known for the last one at most, and
// not every device names it. Nor does every device name a block of its configuration: this one must have done so.
bool CFormerRequests::IsToldApart(const CPduRef& request, const CPduRef& next, bool bSame) const {
    if (bSame) return !GetEcho(request).empty();
    const bool bNamesBlocks = m_bRepeats && !m_bOwnNames && request.Cast<CDevConfigInfo>();
    if (!request.Cast<CJsonF5Config>() && !bNamesBlocks) return false;
    const std::string strMark = GetMark(request);
    const std::string strNext = GetMark(next);
    return !strMark.empty() && strMark != strNext &&
           std::ranges::find(m_givenUp, strNext, &CGivenUp::strMark) == m_givenUp.end();
}

// A device isn't silent for longer.
bool CFormerRequests::IsLongAgo() const {
    return Clock::now() > m_lastEnd + milliseconds(Intervals().nSilenceMs);
}
