#include "api/media/record_finder.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "api/pager.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_requests.h"
#include "f6/capabilities.h"
#include "f6/record_search.h"
#include "media/sessions/record_list.h"
#include "runtime/byte_reader.h"
#include "runtime/public_time.h"

namespace {

using Records = std::vector<RecordFileInfo>;

constexpr size_t kPageSize = 16;
constexpr uint32_t kAllChannels = 255;

// A device that ignores where it is asked to go on gives its page again.
class CRepeatedPages {
  public:
    bool IsRepeated(std::span<const RecordFileInfo> page) {
        const auto bytes = std::as_bytes(page);
        if (std::ranges::equal(bytes, std::as_bytes(std::span(m_before)))) return true;
        m_before.assign(page.begin(), page.end());
        return false;
    }

  private:
    Records m_before;
};

// --- Without F6

RecordFileInfo ConvertRecordEntry(std::span<const uint8_t> bytes, bool bNewForm, uint32_t nAskedType) {
    constexpr uint8_t kNewCardMark = 2;
    constexpr uint8_t kOldCardMark = 0;
    CByteReader entry(bytes);
    RecordFileInfo record{};
    record.stStartTime = ToPublicTime(UnpackDateTime(entry.U32At(4)));
    record.stEndTime = ToPublicTime(UnpackDateTime(entry.U32At(8)));
    record.nLength = entry.U32At(12);
    record.nCluster = entry.U32At(16);
    record.nDisk = entry.U8At(20);
    if (bNewForm) {
        record.byRecordType = entry.U8At(1) == kNewCardMark ? QVNET_RECORD_CARD : entry.U8At(2);
        record.byExtra2 = entry.U8At(21);
        return record;
    }
    const uint8_t nBits = entry.U8At(0);
    record.byRecordType = (nBits >> 4 & 3) == kOldCardMark ? QVNET_RECORD_CARD : nBits >> 6;
    if (nAskedType != kRecordsByTime) {
        record.byExtra1 = entry.U8At(22);
        record.byExtra2 = entry.U8At(21);
    }
    return record;
}

bool IsNewForm(std::span<const uint8_t> answer) {
    return CByteReader(answer).U8At(3) == 1;
}

// The entries get the channel that was asked for: their own has four bits in the old form, and may be a sub stream's.
// It counts only among those of all channels.
Records ConvertPage(std::span<const uint8_t> answer, const RecordQueryParam& query) {
    constexpr size_t kEntrySize = 24;
    const bool bNewForm = IsNewForm(answer);
    Records page;
    for (; answer.size() >= kEntrySize; answer = answer.subspan(kEntrySize)) {
        page.push_back(ConvertRecordEntry(answer.first(kEntrySize), bNewForm, query.nRecordType));
        const uint8_t nOwnChannel = bNewForm ? answer[0] : answer[0] & 15;
        page.back().nChannel = query.nChannel == kAllChannels ? nOwnChannel : query.nChannel;
    }
    return page;
}

struct CSearchLimits {
    size_t nMax;       // records
    uint32_t nWaitMs;  // for a page
};

// What the answers leave open when they are for all channels.
struct CDoubts {
    bool bFullPage = false;       // recordings that overlap may have found no room in it
    bool bShortChannels = false;  // four bits can't name more than 16
};

// The device keeps no search open: each page is asked for from the second after the one before.
uint32_t FindRecordDvrip(int32_t lLoginID, const RecordQueryParam& query, bool bSubStreamChannels, Records& records,
                         const CSearchLimits& limits, CDoubts& doubts) {
    constexpr uint32_t kFirstSubStreamChannel = 16;
    RecordQueryParam asked = query;
    if (query.nStreamType != 0 && bSubStreamChannels) asked.nChannel += kFirstSubStreamChannel;
    const int64_t nEnd = ToDeviceSeconds(query.stEndTime);
    CRepeatedPages pages;
    for (;;) {
        std::vector<uint8_t> answer;
        if (const uint32_t nError = QueryDevRecord(lLoginID, asked, answer, limits.nWaitMs)) return nError;
        const Records page = ConvertPage(answer, query);
        if (pages.IsRepeated(page)) return kSuccess;
        doubts.bFullPage |= page.size() >= kPageSize;
        doubts.bShortChannels |= !page.empty() && !IsNewForm(answer);
        for (const RecordFileInfo& record : page) {
            if (records.size() >= limits.nMax || ToDeviceSeconds(record.stStartTime) >= nEnd) return kSuccess;
            records.push_back(record);
        }
        if (page.size() < kPageSize || records.size() >= limits.nMax) return kSuccess;
        const RecordFileInfo& last = page.back();
        const int64_t nAsked = ToDeviceSeconds(asked.stStartTime);
        int64_t nNext = ToDeviceSeconds(last.stEndTime) + 1;
        // One during which the clock was set back ends before it begins. One that still runs may have no end.
        if (nNext <= nAsked && last.stEndTime.dwMonth != 0) nNext = ToDeviceSeconds(last.stStartTime) + 1;
        if (nNext > nEnd || nNext <= nAsked) return kSuccess;
        asked.stStartTime = FromDeviceSeconds(nNext);
    }
}

void SortByStart(Records& records) {
    std::ranges::stable_sort(records, {}, [](const auto& record) { return ToDeviceSeconds(record.stStartTime); });
}

// The recordings of several channels overlap: those that a full page has no room for may begin before its last one
// ends. So each channel is asked. When one isn't answered, what the device has given for all stays.
void FindInEachChannel(int32_t lLoginID, RecordQueryParam query, uint32_t nChannels, Records& records,
                       const CSearchLimits& limits) {
    Records merged;
    for (query.nChannel = 0; query.nChannel < nChannels; ++query.nChannel) {
        Records found;
        CDoubts none;
        if (FindRecordDvrip(lLoginID, query, false, found, limits, none) != kSuccess) return;
        merged.insert(merged.end(), found.begin(), found.end());
        SortByStart(merged);
        if (merged.size() < limits.nMax) continue;
        merged.resize(limits.nMax);
        query.stEndTime = merged.back().stStartTime;  // there is no room for what begins later
    }
    if (!merged.empty()) records = std::move(merged);
}

// --- With F6

// A device that has no more records may refuse the call, or answer it without any.
uint32_t FetchRecords(int32_t lLoginID, int32_t nFinderId, CPage<RecordFileInfo>& page, uint32_t nWaitMs) {
    const RECORD_FIND_NEXT next{nFinderId, static_cast<int32_t>(page.nAsked)};
    CF6JsonFindNext message;
    message.m_pInput = &next;
    const uint32_t nError = FetchF6Page(lLoginID, message, "mediaFileFind.findNextFile", page, nWaitMs);
    page.nSent = message.m_nReceived;
    const bool bAnswered = nError == kSuccess || nError == QVNET_ERROR_WRONG_ANSWER || message.m_nResult < 0;
    return bAnswered ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t FindRecordF6(int32_t lLoginID, const RecordQueryParam& query, Records& records, uint32_t nWaitMs,
                      size_t nMax) {
    constexpr uint32_t kCloseWaitMs = 3000;
    const int64_t nEnd = ToDeviceSeconds(query.stEndTime);
    int32_t nFinderId = 0;
    CRepeatedPages pages;
    CPager<RecordFileInfo> pager(
        {.nPageSize = kPageSize, .bAskForRoomOnly = false, .nMaxUselessPages = 1},
        [&](CPage<RecordFileInfo>& page) {
            const uint32_t nError = FetchRecords(lLoginID, nFinderId, page, nWaitMs);
            if (pages.IsRepeated(page.records.first(page.nRead))) page.nRead = 0;
            return nError;
        },
        [&](const RecordFileInfo& record) {
            return ToDeviceSeconds(record.stStartTime) < nEnd ? kTakeRecord : kEndBeforeRecord;
        });
    return PagedSearch(
        [&] {
            CF6JsonFindFile find;
            find.m_pInput = &query;
            const uint32_t nError = CallF6(lLoginID, find, "mediaFileFind.findFile", nFinderId, -1, nWaitMs);
            return nError == kSuccess ? kSuccess : QVNET_ERROR_FAILED;
        },
        [&] { return pager.ForEach(nMax, [&](const RecordFileInfo& record) { records.push_back(record); }); },
        [&] {
            CF6JsonFindClose close;
            close.m_pInput = &nFinderId;
            CallF6(lLoginID, close, "mediaFileFind.close", -1, kCloseWaitMs);
        });
}

}  // namespace

bool HasF6Recordings(const CSDKDeviceInfo& device) {
    return device.GetF6Caps()[kF6FileStream] == 1;
}

uint32_t QueryRecordList(int32_t lLoginID, const RecordQueryParam& query, Records& records, uint32_t nWaitMs,
                         size_t nMax) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    if (HasF6Recordings(*device) || query.nRecordType == kRecordPictures) {
        return FindRecordF6(lLoginID, query, records, nWaitMs, nMax);
    }
    const CSearchLimits limits{nMax, nWaitMs};
    CDoubts doubts;
    const uint32_t nError =
        FindRecordDvrip(lLoginID, query, device->GetInfo(kInfoChannelFeature) == 1, records, limits, doubts);
    if (nError != kSuccess || query.nChannel != kAllChannels) return nError;
    SortByStart(records);
    const uint32_t nChannels = device->GetInfo(kInfoChannelCount);
    constexpr uint32_t kShortChannels = 16;
    const bool bInDoubt = (doubts.bFullPage && nChannels > 1) || (doubts.bShortChannels && nChannels > kShortChannels);
    if (bInDoubt) FindInEachChannel(lLoginID, query, nChannels, records, limits);
    return kSuccess;
}
