// Searches whose results a device gives page by page: it opens one, answers for the next records, and closes it.
//
//     CPager<POINT> pager({.nPageSize = 32}, [&](CPage<POINT>& page) {
//         ... ask the device for page.nAsked records ...
//         return FetchF6Page(lLoginID, message, "sensor.findNext", page, nWaitMs);
//     });
//     size_t nCount = 0;
//     return PagedSearch([&] { return ...open...; }, [&] { return pager.Fill(points, nCount); }, [&] { ...close...; });
//
// A search whose three steps are exported functions of their own only uses the pager, in the second. Nothing here sets
// the last error: results are kSuccess or the reason of a failure.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "device/requests/f6_message_calls.h"
#include "runtime/error_codes.h"

template <class Record>
struct CPage {
    size_t nAsked = 0;          // how many records to ask the device for
    std::span<Record> records;  // room for them, cleared

    // What the answer has brought.
    size_t nRead = 0;  // the records that have been filled, from the first on
    size_t nSent = 0;  // where the device has sent more than could be read: how many
    // The device has said that it has no more.
    bool bLast = false;
};

struct CPageRules {
    size_t nPageSize = 32;
    bool bAskForRoomOnly = true;  // else always for a whole page, of which the rest is dropped
    size_t nFullPage = 0;         // a page of fewer is the last one; 0: of fewer than were asked for
    // So many pages in a row without a record to take end the search: a device may give such pages for ever.
    size_t nMaxUselessPages = 8;
};

enum EPagedRecord { kTakeRecord, kSkipRecord, kEndBeforeRecord };

template <class Record>
class CPager {
  public:
    using Fetch = std::function<uint32_t(CPage<Record>&)>;
    using Judge = std::function<EPagedRecord(const Record&)>;

    // Without a judge every record is taken.
    CPager(const CPageRules& rules, Fetch fetch, Judge judge = nullptr)
        : m_rules(rules), m_fetch(std::move(fetch)), m_judge(std::move(judge)) {}

    // Asks for pages until the array is full or the search has no more. After a page that has failed the result is
    // that page's, and the records before it are there.
    uint32_t Fill(std::span<Record> records, size_t& nCount) {
        nCount = 0;
        return ForEach(records.size(), [&](const Record& record) { records[nCount++] = record; });
    }

    // The same for records that go elsewhere.
    uint32_t ForEach(size_t nRoom, const std::function<void(const Record&)>& take) {
        std::vector<Record> buffer;
        for (size_t nUseless = 0; nRoom > 0 && nUseless < m_rules.nMaxUselessPages;) {
            buffer.clear();
            buffer.resize(m_rules.nPageSize);
            CPage<Record> page{m_rules.bAskForRoomOnly ? std::min(buffer.size(), nRoom) : buffer.size(), buffer};
            if (const uint32_t nError = m_fetch(page)) return nError;

            const size_t nRoomBefore = nRoom;
            for (const Record& record : page.records.first(std::min(page.nRead, buffer.size()))) {
                const EPagedRecord eVerdict = m_judge ? m_judge(record) : kTakeRecord;
                if (nRoom == 0 || eVerdict == kEndBeforeRecord) return kSuccess;
                if (eVerdict == kSkipRecord) continue;
                take(record);
                --nRoom;
            }
            if (IsLast(page)) break;
            nUseless = nRoom == nRoomBefore ? nUseless + 1 : 0;
        }
        return kSuccess;
    }

  private:
    bool IsLast(const CPage<Record>& page) const {
        const size_t nFull = m_rules.nFullPage != 0 ? m_rules.nFullPage : page.nAsked;
        return page.bLast || std::max(page.nSent, page.nRead) < nFull;
    }

    const CPageRules m_rules;
    const Fetch m_fetch;
    const Judge m_judge;
};

// Calls a method whose message reads an array of records. Leaves nSent to the caller. Gives the text as CallF6 does.
template <class Record>
uint32_t FetchF6Page(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, CPage<Record>& page,
                     uint32_t nWaitMs, std::string* pstrReply = nullptr) {
    const std::span output(reinterpret_cast<uint8_t*>(page.records.data()), page.records.size_bytes());
    size_t nLength = 0;
    const uint32_t nError = CallF6(nLoginID, message, strMethod, output, nLength, -1, nWaitMs, pstrReply);
    page.nRead = nLength / sizeof(Record);
    return nError;
}

// A whole search in one call. One that could be opened is closed whatever becomes of its pages, and their result
// counts, never that of the close.
template <class Open, class Pages, class Close>
uint32_t PagedSearch(Open open, Pages pages, Close close) {
    if (const uint32_t nError = open()) return nError;
    const uint32_t nResult = pages();
    close();
    return nResult;
}
