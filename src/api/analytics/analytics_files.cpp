#include "qvnet/analytics_files.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

#include "api/api_server.h"
#include "api/file_transfer.h"
#include "device/endpoint/api_comm_mdl.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_requests.h"
#include "media/jobs/alarm_download_job.h"
#include "runtime/byte_reader.h"
#include "runtime/log_writer.h"
#include "runtime/public_time.h"

static_assert(sizeof(IVA_PLATE_RECORD) == 392 && sizeof(IVA_STAFF_RECORD) == 840);
static_assert(sizeof(IVA_SCENE_RECORD) == 300 && sizeof(IVA_DVR_RECORD) == 652);
static_assert(sizeof(AlarmDownloadOptions) == 8);

// --- Records

namespace {

constexpr int32_t kFirstKind = 141;
constexpr int32_t kDvrKind = 149;
constexpr int32_t kLastKind = 153;

// 0 for a kind that has no records.
size_t GetRecordSize(int32_t nKind) {
    if (nKind == 141) return sizeof(IVA_PLATE_RECORD);
    if (nKind == 142) return sizeof(IVA_STAFF_RECORD);
    if (nKind == kDvrKind) return sizeof(IVA_DVR_RECORD);
    return nKind == 143 || (nKind > kDvrKind && nKind <= kLastKind) ? sizeof(IVA_SCENE_RECORD) : 0;
}

// Makes the query go on from a record. False when it stays the same, and would only bring the same page again.
bool ContinueFrom(std::span<const uint8_t> record, RecordQueryParam& query) {
    const RecordQueryParam before = query;
    CByteReader head(record);
    if (query.nMode != 0) {
        query.nRecordId[0] = head.U32At(offsetof(IVA_RECORD_HEAD, dwAlarmID));
    } else {
        query.stStartTime = ToPublicTime(UnpackDateTime(head.U32At(offsetof(IVA_RECORD_HEAD, dwTime))));
    }
    return std::memcmp(&query, &before, sizeof(query)) != 0;
}

// Some devices begin a page with the records from which the query goes on: the last ones of the page before.
size_t GetRepeatedSize(std::span<const uint8_t> page, std::span<const uint8_t> before, size_t nRecordSize) {
    size_t nSize = std::min(page.size(), before.size());
    while (nSize > 0 && !std::ranges::equal(page.first(nSize), before.last(nSize)))
        nSize -= nRecordSize;
    return nSize;
}

// Gives the reason why there are no more records than these, kSuccess when the device has none.
uint32_t FetchRecords(int32_t lLoginID, RecordQueryParam query, size_t nRecordSize, std::span<uint8_t> buffer,
                      int32_t& nCount, uint32_t nWaitMs, bool& bAnswered) {
    constexpr size_t kFullPage = 32;
    constexpr size_t kMaxPage = 1 << 20;
    for (std::vector<uint8_t> page, before;; before.swap(page)) {
        if (const uint32_t nError = QueryDevRecord(lLoginID, query, {page, kMaxPage}, nWaitMs)) return nError;
        bAnswered = true;
        const size_t nRecords = page.size() / nRecordSize;
        page.resize(nRecords * nRecordSize);
        const auto fresh = std::span(page).subspan(GetRepeatedSize(page, before, nRecordSize));
        const size_t nFitting = std::min(fresh.size(), buffer.size() / nRecordSize * nRecordSize);
        std::ranges::copy(fresh.first(nFitting), buffer.begin());
        buffer = buffer.subspan(nFitting);
        nCount += static_cast<int32_t>(nFitting / nRecordSize);
        if (nFitting < fresh.size()) return QVNET_ERROR_BUFFER_TOO_SMALL;
        if (nRecords < kFullPage) return kSuccess;
        if (!ContinueFrom(std::span(page).subspan((nRecords - 1) * nRecordSize), query)) return kSuccess;
    }
}

// What the two exported queries differ in.
struct CRecordSearch {
    int32_t nKind;
    int64_t nBufferSize;
    uint32_t nWaitMs;
    uint32_t nStartId = 0;
    int32_t nById = 0;
    const char* pText = nullptr;
};

RecordQueryParam MakeQuery(int32_t nChannel, const DateTime& start, const DateTime& end, const CRecordSearch& search) {
    RecordQueryParam query{};
    query.nChannel = static_cast<uint32_t>(nChannel);
    query.nRecordType = 7;
    query.stStartTime = start;
    query.stEndTime = end;
    query.nMode = static_cast<uint32_t>(search.nById);
    query.nRecordId[0] = search.nStartId;
    query.nTextFlag = search.nKind == kDvrKind;
    if (search.pText) std::memcpy(query.byText, search.pText, sizeof(query.byText));
    return query;
}

int32_t QueryRecordFile(int32_t lLoginID, int32_t nChannel, const DateTime* pStartTime, const DateTime* pEndTime,
                        void* pRecords, int32_t* pnCount, CRecordSearch search) {
    if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    if (!pStartTime || !pEndTime || !pRecords || !pnCount) return ToResult(QVNET_ERROR_PARAMETER);
    if (search.nKind < kFirstKind || search.nKind > kLastKind) {
        const auto device = CSDKDeviceInfo::Find(lLoginID);
        if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        search.nKind = static_cast<int32_t>(device->GetInfo(kInfoDeviceType));
    }
    *pnCount = 0;
    const size_t nRecordSize = GetRecordSize(search.nKind);
    if (nRecordSize == 0) return ToResult(QVNET_ERROR_PARAMETER);

    const std::span buffer(static_cast<uint8_t*>(pRecords),
                           static_cast<size_t>(std::max<int64_t>(search.nBufferSize, 0)));
    bool bAnswered = false;
    const uint32_t nError = FetchRecords(lLoginID, MakeQuery(nChannel, *pStartTime, *pEndTime, search), nRecordSize,
                                         buffer, *pnCount, search.nWaitMs, bAnswered);
    CSDKDataCenterEx::SetLastError(nError);
    return bAnswered ? 1 : 0;
}

}  // namespace

int32_t QVNET_IVA_QueryRecordFile(int32_t lLoginID, int32_t nChannel, const DateTime* pStartTime,
                                  const DateTime* pEndTime, uint32_t dwStartID, uint32_t, void* pRecords,
                                  int32_t nBufferSize, int32_t* pnCount, uint32_t dwWaitMs, int32_t bByID,
                                  int32_t nRecordKind) {
    const CRecordSearch search{nRecordKind, nBufferSize, dwWaitMs, dwStartID, bByID};
    return ApiCall(
        [&] { return QueryRecordFile(lLoginID, nChannel, pStartTime, pEndTime, pRecords, pnCount, search); });
}

int32_t QVNET_IVA_DVR_QueryRecordFile(int32_t lLoginID, int32_t nChannel, const DateTime* pStartTime,
                                      const DateTime* pEndTime, IVA_DVR_RECORD* pRecords, int32_t nMaxCount,
                                      int32_t* pnCount, const char* pText) {
    const CRecordSearch search{
        .nKind = kDvrKind, .nBufferSize = nMaxCount * int64_t{sizeof(IVA_DVR_RECORD)}, .nWaitMs = 5000, .pText = pText};
    return ApiCall(
        [&] { return QueryRecordFile(lLoginID, nChannel, pStartTime, pEndTime, pRecords, pnCount, search); });
}

// --- The files of an alarm

namespace {

using AlarmWords = std::array<uint32_t, 7>;

}  // namespace

int32_t QVNET_IVA_DownloadFileEx(int32_t lLoginID, const char* szFolder, const void* pAlarm,
                                 AlarmFileDataCallBack cbData, AlarmDownloadCallBack cbProgress, void* pUser,
                                 const AlarmDownloadOptions* pOptions) {
    return ApiCall([&] {
        const auto device = CSDKDeviceInfo::Find(lLoginID);
        if (!device || !CApiCommMdl::Find(lLoginID)) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        if ((!szFolder && !cbData) || !pAlarm) return ToResult(QVNET_ERROR_PARAMETER);

        AlarmWords alarm;
        std::memcpy(alarm.data(), pAlarm, sizeof(alarm));
        const CAlarmDownloadParam download{.nAlarmId = alarm[0],
                                           .keys = {alarm[5], alarm[6]},
                                           .options = pOptions ? *pOptions : AlarmDownloadOptions{},
                                           .cbAlarmFileData = {cbData, pUser}};
        const auto report = [=](int32_t, int32_t nTotal, int32_t nPosition) {
            if (cbProgress) cbProgress(lLoginID, nTotal, nPosition, pUser);
        };
        const auto hasEnded = [&](const CFileJob& earlier) {
            if (!earlier.IsRunning()) return true;
            WriteLog("IVA_DownloadFileEx FAIL, Old download not finished, dev = %d, ip = %s, alarmid = %d.", lLoginID,
                     device->GetTarget().strAddress.c_str(), static_cast<int32_t>(download.nAlarmId));
            CSDKDataCenterEx::SetLastError(QVNET_ERROR_BUSY);
            return false;
        };
        return StartSoleTransfer<CAlarmDownloadJob>(lLoginID, hasEnded, {szFolder ? szFolder : "", report}, download);
    });
}

int32_t QVNET_IVA_DownloadFile(int32_t lLoginID, const char* szFolder, const void* pAlarm,
                               AlarmDownloadCallBack cbProgress, void* pUser) {
    return QVNET_IVA_DownloadFileEx(lLoginID, szFolder, pAlarm, nullptr, cbProgress, pUser, nullptr);
}

int32_t QVNET_IVA_DownloadFileIDVR(int32_t lLoginID, uint32_t dwAlarmID, const char* szFolder, int32_t nMode,
                                   AlarmDownloadCallBack cbProgress, void* pUser, uint32_t) {
    const AlarmWords alarm{dwAlarmID};
    const AlarmDownloadOptions options{nMode, QVNET_ALARM_FILES_ALL};
    return QVNET_IVA_DownloadFileEx(lLoginID, szFolder, alarm.data(), nullptr, cbProgress, pUser, &options);
}

int32_t QVNET_IVA_StopDownload(int32_t lLoginID) {
    return Report([=] {
        StopSoleTransfer(lLoginID, IsJobOfKind<CAlarmDownloadJob>);
        return CApiCommMdl::Find(lLoginID) ? kSuccess : QVNET_ERROR_INVALID_HANDLE;
    });
}
