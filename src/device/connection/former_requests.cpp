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

// The channel that an F5 answer names, -1 for none. What a refusal says there tells nothing.
int32_t GetNamedChannel(const CDvripPDU& answer) {
    const auto* const pF5 = dynamic_cast<const CJsonF5ConfigAck*>(&answer);
    return pF5 && pF5->m_nResult != 0 ? -1 : answer.GetJsonChannel();
}

}  // namespace

// Nobody says that a device repeats the header of a configuration request, so after an answered one that would prove
// nothing. Nor does an F5 answer that repeated something else: the next one may look the same.
void CFormerRequests::OnAnswered(const CPduRef& request, const CDvripPDU* pAnswer) {
    const bool bMayComeAgain = pAnswer && pAnswer->GetCommand() == CJsonF5Config::kCommand;
    const std::string strEcho = GetEcho(request);
    const bool bAskedAgain = !bMayComeAgain && !m_bLastAnswered && !strEcho.empty() && strEcho == m_strLast;
    const std::string strMark = pAnswer ? GetMark(*pAnswer) : std::string();
    if (bMayComeAgain) LearnNames(*pAnswer, request);
    // An answer that names nothing, such as a refusal, may be a late one of another. Then this one's own comes next.
    const bool bDoubtful = pAnswer && !m_givenUp.empty() &&
                           (strMark != GetMark(request) || (NamesChannels(strMark) && GetEcho(*pAnswer) != strEcho));
    if (bDoubtful) Remember(request, true);
    if (!bMayComeAgain && !strMark.empty()) {
        const bool bRepeats = strMark == strEcho;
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

// An answer proves nothing while it may be a late one, nor does a 0: some devices always say that.
void CFormerRequests::LearnNames(const CDvripPDU& answer, const CPduRef& request) {
    const int32_t nChannel = GetNamedChannel(answer);
    if (nChannel == -1) return;
    const std::string strMark = GetMark(request);
    const bool bRight = GetEcho(answer) == GetEcho(request);
    if (IsGivenUp(strMark) || (bRight && nChannel == 0)) return;
    m_namesChannels.try_emplace(strMark, true).first->second &= bRight;
}

bool CFormerRequests::IsGivenUp(const std::string& strMark) const {
    return std::ranges::find(m_givenUp, strMark, &CGivenUp::strMark) != m_givenUp.end();
}

// Whether answers to the same question about another channel can be told apart.
bool CFormerRequests::NamesChannels(const std::string& strMark) const {
    const auto names = m_namesChannels.find(strMark);
    return names != m_namesChannels.end() && names->second;
}

// What the device always refuses must not push out what is really late. A late answer without a mark is taken for that
// to the next request, whose own then comes late: so it counts, too, but once is enough.
void CFormerRequests::Remember(const CPduRef& request, bool bGuess) {
    constexpr ptrdiff_t kMostOfAKind = 64;
    const std::string strMark = GetMark(request);
    const std::string strEcho = GetEcho(request);
    if (strEcho.empty() || m_bOwnNames || (strMark.empty() && IsGivenUp(strMark))) return;
    if (std::ranges::count(m_givenUp, bGuess, &CGivenUp::bGuess) == kMostOfAKind) {
        m_givenUp.erase(std::ranges::find(m_givenUp, bGuess, &CGivenUp::bGuess));
    }
    m_givenUp.push_back({strMark, strEcho, bGuess});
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
    const std::string strEcho = GetEcho(answer);
    const bool bSame = GetMark(waits) == strMark;  // then only the channel can tell them apart
    if (bSame && (!NamesChannels(strMark) || GetNamedChannel(answer) == -1 || GetEcho(waits) == strEcho)) return false;
    const auto givenUp = std::ranges::find_if(m_givenUp, [&](const CGivenUp& former) {
        return former.strMark == strMark && (!bSame || former.strEcho == strEcho);
    });
    if (strMark.empty() || givenUp == m_givenUp.end()) return false;
    m_givenUp.erase(givenUp);
    if (bSame && strEcho == m_strLast) m_strLast.clear();  // which had one answer to come
    return true;
}

// By its channel an F5 answer isn't always known: not every device names it. Nor does every device name a block of its
// configuration: this one must have done so.
bool CFormerRequests::IsToldApart(const CPduRef& request, const CPduRef& next, bool bSame) const {
    if (bSame) return !GetEcho(request).empty();
    const bool bNamesBlocks = m_bRepeats && !m_bOwnNames && request.Cast<CDevConfigInfo>();
    if (!request.Cast<CJsonF5Config>() && !bNamesBlocks) return false;
    const std::string strMark = GetMark(request);
    const std::string strNext = GetMark(next);
    return !strMark.empty() && strMark != strNext && (strNext.empty() || !IsGivenUp(strNext));
}

// A device isn't silent for longer.
bool CFormerRequests::IsLongAgo() const {
    return Clock::now() > m_lastEnd + milliseconds(Intervals().nSilenceMs);
}
