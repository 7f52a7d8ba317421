// The requests that went out before the one that waits for its answer now.
//
// Some answers repeat more of their requests than the key: the name, the channel. By that an answer is known that
// belongs to one of these, because it comes late, or once more.
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <string>

#include "protocol/dvrip_pdu.h"

class CFormerRequests {
  public:
    void OnAnswered(const CoreFrame::CPduRef& request, const CDvripPDU* pAnswer);
    // Its answer may still come, unless it is known that the device is done with it.
    void OnGivenUp(const CoreFrame::CPduRef& request, bool bDone);
    // What is known of them goes on counting for a moment only once the next one is sent.
    void OnNextSent();

    // Whether an answer is theirs, and not that to the request that waits. Each is taken once.
    bool Take(const CDvripPDU& answer, const CoreFrame::CPduRef& waits);
    // Whether answers tell a request from the next one by what they repeat. The same question needn't be told apart.
    bool IsToldApart(const CoreFrame::CPduRef& request, const CoreFrame::CPduRef& next, bool bSame) const;
    // Whether an answer that looks right could still be theirs.
    bool IsAnswerInDoubt() const { return Clock::now() < m_doubtEnd; }
    bool IsEmpty() const {
        return m_strLast.empty() && m_givenUp.empty() && !m_bRepeats && !m_bOwnNames && m_namesChannels.empty() &&
               !IsAnswerInDoubt();
    }
    bool IsLongAgo() const;

  private:
    using Clock = std::chrono::steady_clock;

    struct CGivenUp {
        std::string strMark;  // what the answer is known by that may still come late, if by anything
        std::string strEcho;  // its type or name, and the channel
        bool bGuess;          // a refusal has come, which may have been another's
    };

    bool IsForLast(const CDvripPDU& answer, const CoreFrame::CPduRef& waits) const;
    bool IsGivenUp(const std::string& strMark) const;
    void LearnNames(const std::string& strMark, int32_t nChannel, bool bRight);
    bool NamesChannels(const std::string& strMark) const;
    void Remember(const CGivenUp& former);
    bool TakeGivenUp(const CDvripPDU& answer, const CoreFrame::CPduRef& waits);

    std::string m_strLast;  // what another answer to the last one would repeat
    bool m_bLastAnswered = false;
    bool m_bRepeats = false;   // the last answer to a configuration request said which block it was
    bool m_bOwnNames = false;  // they name blocks in a way of their own, say from 0: that tells nothing
    std::map<std::string, bool> m_namesChannels;  // by F5 mark: the answers have always named the right channel
    Clock::time_point m_lastEnd;
    std::deque<CGivenUp> m_givenUp;
    Clock::time_point m_doubtEnd;
};
