#include "media/sessions/record_list.h"

#include <algorithm>
#include <utility>

#include "runtime/error_codes.h"
#include "runtime/public_time.h"

namespace {

uint32_t GetDuration(const RecordFileInfo& record) {
    return DiffDateTimeSeconds(FromPublicTime(record.stStartTime), FromPublicTime(record.stEndTime));
}

// The highest numbers tell the application of an end or a failure, so no position may reach them.
uint32_t AddToTotal(uint32_t nTotal, uint32_t nMore) {
    return static_cast<uint32_t>(std::min<uint64_t>(uint64_t{nTotal} + nMore, UINT32_MAX - 1));
}

// nPart / nWhole of an amount, rounded.
uint64_t GetShare(uint64_t nPart, uint64_t nWhole, uint32_t nAmount) {
    return nWhole == 0 ? 0 : (std::min({nPart, nWhole, uint64_t{UINT32_MAX}}) * nAmount + nWhole / 2) / nWhole;
}

int32_t ToOffset(uint64_t nOffset) {
    return static_cast<int32_t>(std::min<uint64_t>(nOffset, INT32_MAX));
}

}  // namespace

CRecordList CRecordList::OfFile(RecordFileInfo record, uint32_t nOffset, bool bF6) {
    const uint32_t nSkippedKiB = nOffset >> 10;
    const uint32_t nDuration = GetDuration(record);
    const auto nSkippedSeconds = static_cast<uint32_t>(static_cast<double>(nSkippedKiB) / record.nLength * nDuration);
    CRecordList list;
    list.m_start = record.stStartTime;
    if (nSkippedSeconds > 0) list.m_start = FromDeviceSeconds(ToDeviceSeconds(record.stStartTime) + nSkippedSeconds);
    list.m_end = record.stEndTime;
    if (bF6) record.stStartTime = list.m_start;
    record.nLength -= nSkippedKiB;
    list.m_nTotalKiB = AddToTotal(0, record.nLength);
    list.m_nTotalSeconds = nDuration - nSkippedSeconds;
    list.m_records.assign(1, record);
    return list;
}

CRecordList CRecordList::OfRange(std::vector<RecordFileInfo> records, const DateTime& start, const DateTime& end) {
    CRecordList list;
    list.m_records = std::move(records);
    list.m_bByTime = true;
    list.m_start = start;
    list.m_end = end;
    for (const RecordFileInfo& record : list.m_records) {
        list.m_nTotalKiB = AddToTotal(list.m_nTotalKiB, record.nLength);
        list.m_nTotalSeconds = AddToTotal(list.m_nTotalSeconds, GetDuration(record));
    }
    return list;
}

void CRecordList::SetSlot(uint8_t nSlot) {
    for (RecordFileInfo& record : m_records)
        record.bySlot = nSlot;
}

uint32_t CRecordList::ToPosition(uint64_t nKiB) const {
    if (GetTotal() == 0) return 0;
    const uint64_t nPosition = m_bByTime ? GetShare(nKiB, m_nTotalKiB, m_nTotalSeconds) : nKiB;
    return static_cast<uint32_t>(std::min<uint64_t>(nPosition, GetTotal() - 1));
}

uint32_t CRecordList::FindTime(uint32_t nSeconds, CSeekTarget& target) const {
    const int64_t nTime = ToDeviceSeconds(m_start) + nSeconds;
    if (nTime >= ToDeviceSeconds(m_end) || m_nTotalSeconds == 0) return QVNET_ERROR_PARAMETER;
    uint64_t nBefore = 0;
    for (size_t i = 0; i < m_records.size(); nBefore += m_records[i++].nLength) {
        const int64_t nStart = ToDeviceSeconds(m_records[i].stStartTime);
        const int64_t nEnd = ToDeviceSeconds(m_records[i].stEndTime);
        if (nTime < nStart || nTime >= nEnd) continue;
        const auto nInto = static_cast<uint64_t>(nTime - nStart);
        const uint64_t nShare = GetShare(nInto, static_cast<uint64_t>(nEnd - nStart), m_records[i].nLength);
        target = {.nRecord = i, .nSeconds = ToOffset(nInto), .nTime = nTime, .nPosition = nBefore + nShare};
        return kSuccess;
    }
    return QVNET_ERROR_NO_RECORDING;
}

uint32_t CRecordList::FindSize(uint32_t nKiB, CSeekTarget& target) const {
    if (nKiB >= m_nTotalKiB) return QVNET_ERROR_PARAMETER;
    uint64_t nBefore = 0;
    size_t i = 0;
    while (nBefore + m_records[i].nLength < nKiB)
        nBefore += m_records[i++].nLength;
    const auto nSeconds = static_cast<int64_t>(GetShare(nKiB, m_nTotalKiB, m_nTotalSeconds));
    target = {.nRecord = i,
              .nKiB = ToOffset(nKiB - nBefore),
              .nTime = ToDeviceSeconds(m_records.front().stStartTime) + nSeconds,
              .nPosition = nKiB};
    return kSuccess;
}
