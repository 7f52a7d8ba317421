#include "device/connection/former_requests.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "protocol/config_messages.h"
#include "runtime/intervals.h"
#include "runtime/json/json.h"
#include "runtime/text_bytes.h"

using std::chrono::milliseconds;

namespace {

constexpr std::string_view kBlock = "block ";

std::string_view GetName(const CSubject& subject) {
    return std::string_view(subject.strWhat).substr(0, subject.strWhat.find('\n'));  // without the operation
}

// Whether an answer says what was asked for. Not every device repeats the operation.
bool Names(const CSubject& told, const CSubject& asked) {
    return !told.strWhat.empty() && asked.strWhat.starts_with(told.strWhat);
}

}  // namespace

CSubject::CSubject(const CDvripPDU* pMessage) {
    const uint8_t nCommand = pMessage ? pMessage->GetCommand() : 0;
    bool bRefused = false;
    if (nCommand == CJsonF5Config::kCommand) {
        std::string strName = pMessage->GetJsonName();
        std::string strOperation = pMessage->GetOperateType();  // without "Ack"
        const auto* const pAnswer = dynamic_cast<const CJsonF5ConfigAck*>(pMessage);
        bRefused = pAnswer && pAnswer->m_nResult != 0;
        nPlace = pMessage->GetJsonChannel();
        if (strName.empty()) {  // of a request to send, which hasn't been parsed
            const auto body = pMessage->GetExtBuffer();
            CJson json;
            json.Parse(BytesAsText(body));
            const CJsonView request = json.View()["Request"];
            strName = request["Name"].Or("");
            strOperation = request["OperateType"].Or("");
            nPlace = request["Channel"].Or(-1);
        }
        if (!strName.empty()) strWhat = strName + '\n' + strOperation;
    } else if (nCommand == CDevConfigInfo::kCommand || nCommand == CDevConfigInfoAck::kCommand ||
               nCommand == CDevConfigSet::kCommand) {
        // The type, and the places where a channel or an index stands.
        std::array<uint8_t, 9> bytes{};
        pMessage->ReadBytes(16, bytes, kFrameHeader);
        nPlace = bytes[1] << 16 | bytes[2] << 8 | bytes[8];
        const auto* const pSet = dynamic_cast<const CDevConfigSetAck*>(pMessage);
        if (pSet && bytes[0] == 0 && nPlace == 0) return;  // not every device repeats what is set
        strWhat = std::string(kBlock) + static_cast<char>(bytes[0]);
        bRefused = (pSet ? pSet->m_nResult : bytes[3]) != 0;
    }
    if (bRefused && nPlace <= 0) nPlace = kUnknown;
}

int CFormerRequests::GetPlaces(const std::string& strWhat) const {
    const auto places = m_places.find(strWhat);
    return places == m_places.end() ? 0 : places->second;
}

void CFormerRequests::Remember(CSubject asked) {
    constexpr size_t kMost = 256;
    if (asked.strWhat.empty()) return;
    if (GetPlaces(asked.strWhat) < 0) asked.nPlace = CSubject::kUnknown;
    m_former.push_back(std::move(asked));
    if (m_former.size() > kMost) m_former.erase(m_former.begin());
    m_formerTime = Clock::now();
}

void CFormerRequests::OnGivenUp(const CSubject& asked, bool bDone) {
    if (!bDone) m_doubtEnd = Clock::now() + milliseconds(Intervals().nSilenceMs);
    m_answered = {};  // what was dropped as said once more may have been its own
    Remember(asked);
}

void CFormerRequests::OnAnswered(const CSubject& asked, const CSubject& told) {
    const int nPlaces = GetPlaces(asked.strWhat);
    m_answered = asked;
    // Not every device repeats the place, least of all that of a block: the next answer may say the same.
    if (nPlaces < 0 || asked.strWhat.starts_with(kBlock)) m_answered.nPlace = CSubject::kUnknown;
    m_answeredTime = Clock::now();
    const bool bNamed = Names(told, asked);
    // Without a place it may be that to a former one for the whole, or for channel 0, which some leave out.
    const bool bFormer = std::ranges::any_of(
        m_former, [&](const CSubject& subject) { return subject.nPlace <= 0 && Names(told, subject); });
    const bool bPlace = told.nPlace == std::max(asked.nPlace, 0) ||  // some say 0 for none
                        (told.nPlace == -1 && (asked.nPlace == -1 || (nPlaces <= 0 && !bFormer)));
    if (!m_former.empty() && !(bNamed && bPlace)) {
        // It may have been that to another one. Then this one's own comes next, with or without a place.
        CSubject own = asked;
        if (own.nPlace == -1) own.nPlace = CSubject::kUnknown;
        Remember(std::move(own));
    }
    // A right 0 proves nothing: some devices always say that. Nor does one wrong place behind a right one.
    if (!bNamed || told.nPlace == CSubject::kUnknown || (told.nPlace <= 0 && asked.nPlace <= 0)) return;
    // Nor does a place where none was asked for, or none where one was, once the device has named one, or while others
    // may come late.
    if ((nPlaces > 0 || !m_former.empty()) && std::min(told.nPlace, asked.nPlace) == -1) return;
    m_places[asked.strWhat] = told.nPlace == asked.nPlace ? 1 : std::max(nPlaces - 1, -1);
}

bool CFormerRequests::Take(const CSubject& told, const CSubject& waits) {
    // A device isn't silent for longer.
    if (Clock::now() > m_formerTime + milliseconds(Intervals().nSilenceMs)) m_former.clear();
    const bool bNamed = Names(told, waits);
    const bool bPlace = told.nPlace == waits.nPlace || told.nPlace == CSubject::kUnknown;
    if (told.strWhat.empty() || (bNamed && (bPlace || GetPlaces(waits.strWhat) < 0))) return false;
    auto former = std::ranges::find(m_former, told);
    if (former == m_former.end()) {
        former = std::ranges::find_if(m_former, [&](const CSubject& subject) {
            // Another name tells enough: some call the answer to a set like that to a get.
            if (GetName(told) != GetName(waits)) return GetName(told) == GetName(subject);
            return Names(told, subject) && (!bNamed || told.nPlace == subject.nPlace);
        });
    }
    if (former == m_former.end()) return TakeRepeated(told, waits);
    m_former.erase(former);
    m_answered = told;  // it may come once more
    m_answeredTime = Clock::now();
    return true;
}

// Not for long: a device that names things in a way of its own may seem to answer the one before. Nor by the operation
// alone: some call the answer to a set like that to a get.
bool CFormerRequests::TakeRepeated(const CSubject& told, const CSubject& waits) {
    constexpr milliseconds kRemembered(5000);
    const CSubject answered = std::exchange(m_answered, {});
    if (!Names(told, answered) || Clock::now() > m_answeredTime + kRemembered) return false;
    if (GetName(told) != GetName(waits)) return true;
    if (told.nPlace < 0 || told.nPlace != answered.nPlace || told.nPlace == std::max(waits.nPlace, 0)) return false;
    --m_places[waits.strWhat];  // it may always say this: a right one makes up for it
    return true;
}

bool CFormerRequests::IsToldApart(const CSubject& asked, const CSubject& next) const {
    if (asked.strWhat == next.strWhat) return asked.nPlace != next.nPlace && GetPlaces(asked.strWhat) > 0;
    const bool bLate = std::ranges::find(m_former, next.strWhat, &CSubject::strWhat) != m_former.end();
    return !asked.strWhat.empty() && !bLate;
}
