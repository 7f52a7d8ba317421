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

// What a message says of what is asked for, beside the key. To read a long request takes time: so both at once.
struct CNames {
    std::string strEcho;  // what a request and its answer have in common, empty when the message doesn't say
    std::string strMark;  // what a late answer is known by when others have been asked since
};

CNames GetNames(const CDvripPDU& message) {
    switch (message.GetCommand()) {
        case CJsonF5Config::kCommand: {
            const CF5Head head = GetF5Head(message);
            return {head.GetEcho(), head.GetTitle()};
        }
        case CDevConfigInfo::kCommand:
        case CDevConfigInfoAck::kCommand:
        case CDevConfigSet::kCommand: {
            // The type, and the places where a channel or an index stands.
            std::array<uint8_t, 9> bytes{};
            message.ReadBytes(16, bytes, kFrameHeader);
            const std::string strEcho{static_cast<char>(bytes[0]), static_cast<char>(bytes[1]),
                                      static_cast<char>(bytes[2]), static_cast<char>(bytes[8])};
            // Zeros are no mark: a device that repeats nothing sends them, too.
            return {strEcho, strEcho.find_first_not_of('\0', 1) == std::string::npos ? std::string() : strEcho};
        }
        default:
            return {};
    }
}

CNames GetNames(const CPduRef& request) {
    const auto* const pFrame = dynamic_cast<const CDvripPDU*>(request.Get());
    return pFrame ? GetNames(*pFrame) : CNames();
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
    const CNames asked = GetNames(request);
    const CNames told = pAnswer ? GetNames(*pAnswer) : CNames();
    const bool bAskedAgain = !bMayComeAgain && !m_bLastAnswered && !asked.strEcho.empty() && asked.strEcho == m_strLast;
    if (bMayComeAgain) LearnNames(asked.strMark, GetNamedChannel(*pAnswer), told.strEcho == asked.strEcho);
    // An answer that names nothing, such as a refusal, may be a late one of another. Then this one's own comes next.
    const bool bDoubtful =
        told.strMark != asked.strMark || (NamesChannels(told.strMark) && told.strEcho != asked.strEcho);
    if (pAnswer && !m_givenUp.empty() && bDoubtful) Remember({asked.strMark, asked.strEcho, true});
    if (!bMayComeAgain && !told.strMark.empty()) {
        const bool bRepeats = told.strMark == asked.strEcho;
        // One may have been another's answer. Two alike in a row show how the device does it.
        if (bRepeats == m_bRepeats) m_bOwnNames = !bRepeats;
        m_bRepeats = bRepeats;
    }
    // What was given up and asked again may still get its other answer.
    if (bAskedAgain) return;
    m_strLast = bMayComeAgain ? asked.strEcho : std::string();
    if (bMayComeAgain && !told.strEcho.empty() && told.strEcho != m_strLast) m_strLast.clear();
    m_bLastAnswered = true;
    m_lastEnd = Clock::now();
}

// An answer proves nothing while it may be a late one, nor does a 0: some devices always say that.
void CFormerRequests::LearnNames(const std::string& strMark, int32_t nChannel, bool bRight) {
    if (nChannel == -1 || (bRight && nChannel == 0) || IsGivenUp(strMark)) return;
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
void CFormerRequests::Remember(const CGivenUp& former) {
    constexpr ptrdiff_t kMostOfAKind = 64;
    if (former.strEcho.empty() || m_bOwnNames || (former.strMark.empty() && IsGivenUp(former.strMark))) return;
    if (std::ranges::count(m_givenUp, former.bGuess, &CGivenUp::bGuess) == kMostOfAKind) {
        m_givenUp.erase(std::ranges::find(m_givenUp, former.bGuess, &CGivenUp::bGuess));
    }
    m_givenUp.push_back(former);
}

void CFormerRequests::OnGivenUp(const CPduRef& request, bool bDone) {
    const auto now = Clock::now();
    if (!bDone) m_doubtEnd = now + milliseconds(Intervals().nSilenceMs);
    const CNames asked = GetNames(request);
    Remember({asked.strMark, asked.strEcho, false});
    m_strLast = asked.strEcho;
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
    if (m_strLast.empty() || GetNames(answer).strEcho != m_strLast) return false;
    const std::string strWaits = GetNames(waits).strEcho;
    // A device that names no channels is likelier than one that answers twice.
    if (m_bLastAnswered && answer.GetJsonChannel() == -1 && strWaits.starts_with(answer.GetJsonName() + '\n')) {
        return false;
    }
    return strWaits != m_strLast;
}

bool CFormerRequests::TakeGivenUp(const CDvripPDU& answer, const CPduRef& waits) {
    if (m_givenUp.empty()) return false;
    const CNames told = GetNames(answer);
    const CNames asked = GetNames(waits);
    const bool bSame = told.strMark == asked.strMark;  // then only the channel can tell them apart
    const bool bApart = NamesChannels(told.strMark) && GetNamedChannel(answer) != -1 && told.strEcho != asked.strEcho;
    if (told.strMark.empty() || (bSame && !bApart)) return false;
    const auto givenUp = std::ranges::find_if(m_givenUp, [&](const CGivenUp& former) {
        return former.strMark == told.strMark && (!bSame || former.strEcho == told.strEcho);
    });
    if (givenUp == m_givenUp.end()) return false;
    m_givenUp.erase(givenUp);
    if (bSame && told.strEcho == m_strLast) m_strLast.clear();  // which had one answer to come
    return true;
}

// By its channel an F5 answer isn't always known: not every device names it. Nor does every device name a block of its
// configuration: this one must have done so.
bool CFormerRequests::IsToldApart(const CPduRef& request, const CPduRef& next, bool bSame) const {
    if (bSame) return !GetNames(request).strEcho.empty();
    const bool bNamesBlocks = m_bRepeats && !m_bOwnNames && request.Cast<CDevConfigInfo>();
    if (!request.Cast<CJsonF5Config>() && !bNamesBlocks) return false;
    const std::string strMark = GetNames(request).strMark;
    const std::string strNext = GetNames(next).strMark;
    return !strMark.empty() && strMark != strNext && (strNext.empty() || !IsGivenUp(strNext));
}

// A device isn't silent for longer.
bool CFormerRequests::IsLongAgo() const {
    return Clock::now() > m_lastEnd + milliseconds(Intervals().nSilenceMs);
}
