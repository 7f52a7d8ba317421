// The records that a playback or download goes through, and the arithmetic of its positions.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "qvnet/record_file.h"

// Where a seek leads. Devices without F6 are told one of the two offsets, the others the time.
struct CSeekTarget {
    size_t nRecord = 0;
    int32_t nSeconds = -1;  // into the record
    int32_t nKiB = -1;
    int64_t nTime = 0;       // as ToDeviceSeconds counts
    uint64_t nPosition = 0;  // in KiB, of the whole list
};

class CRecordList {
  public:
    CRecordList() = default;
    // One record from an offset in bytes, which lies within it. An F6 device is asked for the time that this comes to.
    static CRecordList OfFile(RecordFileInfo record, uint32_t nOffset, bool bF6);
    // Whole records, which may reach beyond the range.
    static CRecordList OfRange(std::vector<RecordFileInfo> records, const DateTime& start, const DateTime& end);

    void SetSlot(uint8_t nSlot);

    size_t GetCount() const { return m_records.size(); }
    const RecordFileInfo& operator[](size_t nRecord) const { return m_records[nRecord]; }
    bool IsByTime() const { return m_bByTime; }
    const DateTime& GetStart() const { return m_start; }
    const DateTime& GetEnd() const { return m_end; }
    uint32_t GetTotalKiB() const { return m_nTotalKiB; }

    // What the position callbacks are told: seconds of a list by time, else KiB. A position stays below the total.
    uint32_t GetTotal() const { return m_bByTime ? m_nTotalSeconds : m_nTotalKiB; }
    uint32_t ToPosition(uint64_t nKiB) const;

    // By the seconds since the start, or by the KiB before it. Return 0 or why there is no such place.
    uint32_t FindTime(uint32_t nSeconds, CSeekTarget& target) const;
    uint32_t FindSize(uint32_t nKiB, CSeekTarget& target) const;

  private:
    std::vector<RecordFileInfo> m_records;
    bool m_bByTime = false;
    DateTime m_start{};
    DateTime m_end{};
    uint32_t m_nTotalKiB = 0;
    uint32_t m_nTotalSeconds = 0;
};
