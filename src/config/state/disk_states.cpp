#include "config/state/disk_states.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <vector>

#include "config/state/f6_disks.h"
#include "config/state/system_info.h"
#include "config/tables/block_table.h"
#include "runtime/byte_reader.h"
#include "runtime/date_time.h"

static_assert(sizeof(QVNET_DISK_STATE) == 3076);
static_assert(sizeof(QVNET_RECORD_TIME_RANGE) == 176);

namespace {

constexpr uint32_t kMostDisks = std::size(QVNET_DISK_STATE().stDisk);

// A disk as the device describes it. Its recordings lie in one range of time, or in two.
struct CDisk {
    uint8_t byState;
    uint32_t dwBegin;
    uint32_t dwEnd;
    uint32_t dwHasSecond;
    uint32_t dwSecondBegin;
    uint32_t dwSecondEnd;
    uint32_t dwVolume;
    uint32_t dwFreeSpace;
    uint32_t dwInState2;
    uint8_t byAttributes;
    uint8_t byPart;    // from 1; 0 when the attributes tell it
    uint16_t wIdRest;  // with those two bytes, the identifier of the partition
};
BLOCK_TABLE(Disk, CDisk, 48) = {
    AT(4, byState),        AT(12, dwBegin),      AT(16, dwEnd),    AT(20, dwHasSecond),
    AT(24, dwSecondBegin), AT(28, dwSecondEnd),  AT(32, dwVolume), AT(36, dwFreeSpace),
    AT(40, dwInState2),    AT(44, byAttributes), AT(45, byPart),   AT(46, wIdRest),
};

BLOCK_TABLE(ListedDisk, QVNET_DISK_ENTRY, 80) = {
    AT(8, dwVolume),
    AT(12, dwFreeSpace),
};

// The head of the answer has one of two lengths: the one with which it holds as many disks as it says. No disks and
// false when neither does.
bool ReadDisks(std::span<const uint8_t> answer, uint32_t nCount, std::vector<CDisk>& disks) {
    constexpr size_t kRecord = kBlock<Disk>.nSize;
    for (const size_t nHead : {144, 288}) {
        if (answer.size() < nHead || (answer.size() - nHead) / kRecord != nCount) continue;
        disks.resize(nCount);
        for (size_t i = 0; i < nCount; ++i)
            ReadBlock(answer.subspan(nHead), disks[i], kBlock<Disk>, i);
        return true;
    }
    return false;
}

// Returns why there is no answer to read. What the answer is worth stands in nRead: 0 or QVNET_ERROR_WRONG_ANSWER.
uint32_t AskDisks(const CDeviceQuery& query, std::vector<CDisk>& disks, uint32_t& nRead) {
    constexpr size_t kMostBytes = 288 + size_t{kMostDisks} * kBlock<Disk>.nSize;
    std::vector<uint8_t> answer;
    const uint32_t nResult = QueryDevSystemInfo(query.nLoginID, 2, {answer, kMostBytes}, query.nWaitMs);
    if (nResult != kSuccess) return nResult;
    const uint32_t nCount = CByteReader(answer).U32At(0);
    if (nCount > kMostDisks) return QVNET_ERROR_WRONG_ANSWER;
    nRead = ReadDisks(answer, nCount, disks) ? kSuccess : QVNET_ERROR_WRONG_ANSWER;
    return kSuccess;
}

bool HasPartitions(const CDeviceQuery& query) {
    QVNET_PARTITION_ABILITY ability{};
    return QueryPartitions(query, ability) == kSuccess && ability.dwSupportPart != 0;
}

QVNET_DISK_ENTRY MakeEntry(const CDisk& disk, bool bPartitions) {
    QVNET_DISK_ENTRY entry{disk.dwVolume, disk.dwFreeSpace, disk.byState, disk.byAttributes, 0, 0};
    if (disk.dwInState2 != 0) entry.byStatus = 2;
    if (!bPartitions) return entry;
    entry.byAttr1 = disk.byAttributes & 0x0F;
    entry.byAttr2 = disk.byPart != 0 ? static_cast<uint8_t>(disk.byPart - 1) : disk.byAttributes >> 4 & 7;
    entry.byAttr3 = disk.byAttributes >> 7;
    return entry;
}

// An F6 device has shown the application partitions, and has them here, too, or its disks. One that has no such list,
// or refuses it, has shown these. A place that may mean another disk is refused, never translated: the list may be
// older than the disks, and the one that is being formatted has no partition for the moment.
bool ShowsOtherDisks(const CDeviceQuery& query, size_t nDisks) {
    if (!query.device || query.device->GetInfo(kInfoSpeaksF6) != 1) return false;
    std::vector<int32_t> partitions;  // of each disk
    const uint32_t nError = QueryF6Partitions(query, partitions);
    const auto nShown = static_cast<size_t>(std::accumulate(partitions.begin(), partitions.end(), 0));
    const uint32_t nListed = query.device->GetInfo(kInfoListedDisks);
    if (nShown == 0 && nListed <= 1) return nError == QVNET_ERROR_NO_ANSWER;  // the only one may have broken
    if (nError != kSuccess || (nListed > 0 && nListed != nShown)) return true;
    if (nShown == nDisks) query.device->SetInfo(kInfoListedDisks, nShown);  // the next format means the same ones
    if (partitions.size() != nDisks) return nShown != nDisks;
    // New disks have no partition yet, and change no place behind the others.
    return partitions.front() != 1 || !std::ranges::is_sorted(partitions, std::greater());
}

// The long form or the short one, whichever the application holds.
void PutDisks(const CDeviceQuery& query, QVNET_DISK_STATE& state) {
    constexpr uint32_t kShort = 32;
    if (query.buffer.size() >= sizeof(state)) return query.Put(state);
    state.dwDiskNum = std::min(state.dwDiskNum, kShort);
    query.Put(&state, offsetof(QVNET_DISK_STATE, stDisk) + kShort * sizeof(QVNET_DISK_ENTRY));
}

// --- The time of what is recorded, packed

struct CTimeRange {
    uint32_t nBegin = 0;
    uint32_t nEnd = 0;

    void Add(uint32_t nFrom, uint32_t nTo) {
        if (nFrom == 0 && nTo == 0) return;  // nothing is recorded there
        if ((nBegin == 0 && nEnd == 0) || IsPackedTimeRangeValid(nBegin, nFrom)) nBegin = nFrom;
        if (IsPackedTimeRangeValid(nTo, nEnd)) nEnd = nTo;
    }
};

}  // namespace

uint32_t QueryDiskState(const CDeviceQuery& query) {
    const auto state = std::make_unique<QVNET_DISK_STATE>();
    if (query.device->GetInfo(kInfoSpeaksF6) == 1) {
        const uint32_t nResult = QueryF6Disks(query, *state);
        if (nResult == kSuccess) query.device->SetInfo(kInfoListedDisks, state->dwDiskNum);
        PutDisks(query, *state);
        *query.pnReturned = 0;  // applications know it so
        return nResult;
    }
    const bool bPartitions = HasPartitions(query);
    std::vector<CDisk> disks;
    uint32_t nRead = kSuccess;
    const uint32_t nResult = AskDisks(query, disks, nRead);
    if (nResult != kSuccess) return nResult;
    for (const CDisk& disk : disks)
        state->stDisk[state->dwDiskNum++] = MakeEntry(disk, bPartitions);
    PutDisks(query, *state);
    return nRead;
}

uint32_t QueryDiskList(const CDeviceQuery& query, QVNET_DISK_STATE& state) {
    constexpr size_t kHead = 144, kMost = 32, kRecord = kBlock<ListedDisk>.nSize;
    std::vector<uint8_t> answer;
    const uint32_t nResult = QueryDevSystemInfo(query.nLoginID, 13, {answer, kHead + kMost * kRecord}, query.nWaitMs);
    if (nResult != kSuccess) return nResult;
    const uint32_t nCount = CByteReader(answer).U32At(4);
    if (answer.size() < kHead || nCount > kMost) return QVNET_ERROR_WRONG_ANSWER;
    query.device->SetInfo(kInfoListedDisks, 0);  // the application may go by this list
    const auto records = std::span<const uint8_t>(answer).subspan(kHead);
    while (state.dwDiskNum < nCount &&
           ReadBlock(records, state.stDisk[state.dwDiskNum], kBlock<ListedDisk>, state.dwDiskNum)) {
        state.stDisk[state.dwDiskNum++].byStatus = 1;
    }
    return kSuccess;
}

std::optional<uint32_t> FindPartition(int32_t nLoginID, int32_t nEntry) {
    constexpr uint32_t kWaitMs = 2000;
    const CDeviceQuery query{nLoginID, kWaitMs, CSDKDeviceInfo::Find(nLoginID), {}, nullptr};
    std::vector<CDisk> disks;  // stays empty after any failure
    uint32_t nRead = kSuccess;
    AskDisks(query, disks, nRead);
    if (static_cast<size_t>(nEntry) >= disks.size() || ShowsOtherDisks(query, disks.size())) return std::nullopt;
    const CDisk& disk = disks[static_cast<size_t>(nEntry)];
    const uint32_t nId = uint32_t{disk.wIdRest} << 16 | uint32_t{disk.byPart} << 8 | disk.byAttributes;
    return nId <= INT32_MAX ? std::optional(nId) : std::nullopt;
}

uint32_t QueryRecordTimes(const CDeviceQuery& query) {
    std::vector<CDisk> disks;
    uint32_t nRead = kSuccess;
    const uint32_t nResult = AskDisks(query, disks, nRead);
    if (nResult != kSuccess) return nResult;
    CTimeRange range;
    for (const CDisk& disk : disks) {
        range.Add(disk.dwBegin, disk.dwEnd);
        if (disk.dwHasSecond != 0) range.Add(disk.dwSecondBegin, disk.dwSecondEnd);
    }
    const CDateTime begin = UnpackDateTime(range.nBegin);
    const CDateTime end = UnpackDateTime(range.nEnd);
    query.Put(QVNET_RECORD_TIME_RANGE{begin.nYear,
                                      begin.nMonth,
                                      begin.nDay,
                                      begin.nHour,
                                      begin.nMinute,
                                      begin.nSecond,
                                      end.nYear,
                                      end.nMonth,
                                      end.nDay,
                                      end.nHour,
                                      end.nMinute,
                                      end.nSecond,
                                      {}});
    return nRead;
}
