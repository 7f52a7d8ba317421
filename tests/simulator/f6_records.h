// What an F6 device gives page by page: its log, by a token, and a list of vehicles, by a "transaction".
//
//     CF6Records log(device, CF6Records::kLog, {R"({"Even":"Started"})", ...});
//
// It must live as long as the device is asked.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "simulator/simulated_device.h"

class CF6Records {
  public:
    enum EKind { kLog, kVehicles };

    // The records are JSON texts. Every search finds all of them; the tokens of a log count up from the first.
    CF6Records(CSimulatedDevice& device, EKind eKind, std::vector<std::string> records, int64_t nFirstToken = 1);

    // The page of each search, counted from 1, that is refused.
    void RefusePage(size_t nPage);
    size_t CountOpenSearches() const;

  private:
    struct CSearch {
        size_t nNext = 0;
        size_t nPages = 0;
    };

    std::string Open(CJsonView call);
    std::string Fetch(CJsonView call);
    std::string Close(CJsonView call);
    int64_t GetKey(CJsonView call) const;

    const EKind m_eKind;
    const std::vector<std::string> m_records;
    mutable std::mutex m_mutex;
    std::map<int64_t, CSearch> m_searches;
    int64_t m_nNextToken;
    size_t m_nRefusedPage = 0;
};
