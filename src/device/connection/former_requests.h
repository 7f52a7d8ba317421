// The requests of a line whose answers may still come, beside that to the one that waits now.
//
// Most answers repeat what was asked for. By that one is known that belongs to a former request, because it comes late,
// or once more. What says nothing, or something unknown, is taken for the answer to the request that waits.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "protocol/dvrip_pdu.h"

// What a request asks for, beside its key, and what an answer says of that.
struct CSubject {
    CSubject() = default;
    explicit CSubject(const CDvripPDU* pMessage);  // to read a long one takes time
    bool operator==(const CSubject&) const = default;

    static constexpr int32_t kUnknown = -2;  // what a refusal mostly says

    std::string strWhat;  // empty when it doesn't say
    int32_t nPlace = -1;  // the channel or index, -1 for none
};

class CFormerRequests {
  public:
    void OnAnswered(const CSubject& asked, const CSubject& told);
    // Its answer may still come, unless it is known that the device is done with it.
    void OnGivenUp(const CSubject& asked, bool bDone);

    // Whether an answer is theirs, and not that to the request that waits. Each is taken once.
    bool Take(const CSubject& told, const CSubject& waits);
    // Whether a late answer to a request would be told from that to the next one.
    bool IsToldApart(const CSubject& asked, const CSubject& next) const;
    // Whether an answer that looks right could still be theirs.
    bool IsAnswerInDoubt() const { return Clock::now() < m_doubtEnd; }
    bool IsEmpty() const {
        return m_former.empty() && m_answered.strWhat.empty() && m_places.empty() && !IsAnswerInDoubt();
    }

  private:
    using Clock = std::chrono::steady_clock;

    int GetPlaces(const std::string& strWhat) const;
    void Remember(CSubject asked);
    bool TakeRepeated(const CSubject& told, const CSubject& waits);

    std::vector<CSubject> m_former;
    Clock::time_point m_formerTime;  // of the last of them
    CSubject m_answered;             // the last one, if it was: some devices say everything twice
    Clock::time_point m_answeredTime;
    // How its answers name places: 1 like the request, -1 in a way of their own, say from 0, which tells nothing.
    std::map<std::string, int> m_places;
    Clock::time_point m_doubtEnd;
};
