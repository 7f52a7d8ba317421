// Asks for the address of a host name without making anybody wait: name servers may be silent for a long time.
//
//     CHostLookup lookup("camera.example.org");
//     std::string strAddress;
//     if (!lookup.Poll(strAddress)) ... it may still come
#pragma once

#include <memory>
#include <string>

#include "runtime/callback_threads.h"

class CHostLookup {
  public:
    // They carry the questions, and become more while these take long. For the core manager.
    static CCallbackThreads& Threads();

    explicit CHostLookup(const std::string& strHost);

    // True when the question is over. The address is empty for a name that has none, or that nobody could tell.
    bool Poll(std::string& strAddress) const;

  private:
    struct Answer;
    const std::shared_ptr<Answer> m_pAnswer;  // outlives this object while the question is on its way
};
