// The searches that are open in the logs of F6 devices, by the tokens that the application knows them by.
//
// Each device numbers its searches by itself, so two can say the same. The application gets the device's token when
// that is free, else another number.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>

#include "api/api_server.h"

class CLogSearches : public CApiServer<CLogSearches> {
  public:
    struct CSearch {
        int32_t lLoginID = 0;
        int64_t nDeviceToken = 0;
    };

    int32_t Add(const CSearch& search);  // never 0
    CSearch Find(int32_t lToken) const;  // of no login when the token isn't known
    void Remove(int32_t lToken);

    void ForgetLogin(int32_t lLoginID);
    void Reset();

  private:
    mutable std::mutex m_mutex;
    std::map<int32_t, CSearch> m_searches;
    int32_t m_lNextOwn = INT32_MAX;  // counts down, away from the numbers of devices
};
