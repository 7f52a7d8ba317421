// Finding a device's recordings, for the searches and for playbacks and downloads by time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "qvnet/record_file.h"
#include "qvnet/record_query.h"

class CSDKDeviceInfo;

inline constexpr uint32_t kRecordsByTime = 6;    // the record type of what is played by time
inline constexpr uint32_t kRecordPictures = 20;  // the one that is always asked for in F6
inline constexpr size_t kMaxFoundRecords = 500;  // where the application gives no array

// Whether the device's recordings are found, and played one by one, in F6.
bool HasF6Recordings(const CSDKDeviceInfo& device);

// Gives the records in the device's order, those of channel 255 (all) in that of their starts, nMax at most. Returns 0
// or the reason of the failure.
uint32_t QueryRecordList(int32_t lLoginID, const RecordQueryParam& query, std::vector<RecordFileInfo>& records,
                         uint32_t nWaitMs, size_t nMax);

// At clean-up.
void CloseFindHandles();
