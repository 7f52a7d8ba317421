#include "qvnet/record_search.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <iterator>
#include <map>
#include <mutex>
#include <optional>

#include "api/api_server.h"
#include "api/f6/common_f6_api_server.h"
#include "api/media/record_finder.h"
#include "config/dev_config_converter.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_requests.h"
#include "f6/record_search.h"
#include "runtime/byte_reader.h"
#include "runtime/id_pool.h"
#include "runtime/public_time.h"
#include "runtime/text.h"

static_assert(sizeof(FurthestRecordTime) == 772);

namespace {

using Records = std::vector<RecordFileInfo>;

RecordQueryParam MakeQuery(uint32_t nChannel, uint32_t nRecordType, const DateTime& start, const DateTime& end,
                           const char* szCardNo) {
    RecordQueryParam query{};
    query.nChannel = nChannel;
    query.nRecordType = nRecordType;
    query.stStartTime = start;
    query.stEndTime = end;
    if (szCardNo) SafeStrCopy(query.szCardNo, FieldText(szCardNo, sizeof(query.szCardNo)));
    return query;
}

uint32_t QueryRecordFileEx(int32_t lLoginID, const RecordQueryParam* pQuery, RecordFileInfo* pRecords, uint32_t nSize,
                           int32_t* pnCount, uint32_t nWait) {
    constexpr uint32_t kPublicByHand = 6;
    constexpr uint32_t kDeviceByHand = 21;
    if (!pQuery || !pRecords || !pnCount || nSize == 0) return QVNET_ERROR_PARAMETER;
    *pnCount = 0;
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    if (pQuery->nChannel >= device->GetInfo(kInfoChannelCount)) return QVNET_ERROR_PARAMETER;

    RecordQueryParam query =
        MakeQuery(pQuery->nChannel, pQuery->nRecordType, pQuery->stStartTime, pQuery->stEndTime, pQuery->szCardNo);
    query.nStreamType = pQuery->nStreamType;
    if (query.nRecordType == QVNET_RECORD_PICTURE) query.nRecordType = kRecordPictures;
    if (query.nRecordType == kPublicByHand) query.nRecordType = kDeviceByHand;
    Records records;
    if (const uint32_t nError = QueryRecordList(lLoginID, query, records, nWait, nSize / sizeof(RecordFileInfo))) {
        return nError;
    }
    std::ranges::copy(records, pRecords);
    *pnCount = static_cast<int32_t>(records.size());
    return kSuccess;
}

uint32_t QueryRecordTime(int32_t lLoginID, uint32_t nChannel, uint32_t nRecordType, const DateTime* pStart,
                         const DateTime* pEnd, const char* szCardNo, int32_t* pbFound, uint32_t nWait) {
    constexpr size_t kLongestCardNo = 59;
    if (!pStart || !pEnd || !pbFound) return QVNET_ERROR_PARAMETER;
    const bool bByCard = nRecordType == QVNET_RECORD_CARD;
    if (bByCard && (!szCardNo || strnlen(szCardNo, kLongestCardNo + 1) > kLongestCardNo)) return QVNET_ERROR_PARAMETER;
    const RecordQueryParam query = MakeQuery(nChannel, nRecordType, *pStart, *pEnd, bByCard ? szCardNo : nullptr);
    std::vector<uint8_t> answer;
    if (const uint32_t nError = QueryDevRecord(lLoginID, query, answer, nWait)) return nError;
    // Devices also give what begins at the range's end, and behind it when they look for a text. The recordings of all
    // channels may come in any order.
    constexpr size_t kEntrySize = 24;
    const int64_t nEnd = std::max(ToDeviceSeconds(*pEnd), ToDeviceSeconds(*pStart) + 1);  // a moment has a second
    *pbFound = 0;
    for (size_t i = 0; i < answer.size() && *pbFound == 0; i += kEntrySize) {
        const DateTime start = ToPublicTime(UnpackDateTime(CByteReader(answer).U32At(i + 4)));
        *pbFound = ToDeviceSeconds(start) < nEnd ? 1 : 0;
    }
    return kSuccess;
}

uint32_t QueryFurthestRecordTime(int32_t lLoginID, uint32_t nRecordType, const char* szCardNo,
                                 FurthestRecordTime* pResult, uint32_t nWait) {
    constexpr uint32_t kRecordTimeRange = 22;
    if (lLoginID <= 0 || !pResult) return QVNET_ERROR_PARAMETER;
    *pResult = {};
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    pResult->nChannelCount = device->GetInfo(kInfoChannelCount);

    struct {
        DateTime earliest;
        DateTime latest;
        uint8_t byRest[128];
    } range{};
    uint32_t nLength = 0;
    const uint32_t nError =
        CDevConfigConverter::QueryDevState(lLoginID, kRecordTimeRange, &range, sizeof(range), &nLength, nWait);
    if (nError != kSuccess) return nError;
    if (nLength != sizeof(range)) return QVNET_ERROR_WRONG_ANSWER;

    for (uint32_t i = 0; i < pResult->nChannelCount && i < std::size(pResult->stTime); ++i) {
        const RecordQueryParam query = MakeQuery(i, nRecordType, range.earliest, range.latest, szCardNo);
        RecordFileInfo first{};
        int32_t nCount = 0;
        QueryRecordFileEx(lLoginID, &query, &first, sizeof(first), &nCount, nWait);
        pResult->stTime[i] = first.stStartTime;
    }
    return kSuccess;
}

// The records that find handles have yet to give out.
class CRecordFinders {
  public:
    static CRecordFinders& GetInstance() {
        static auto* const pInstance = new CRecordFinders;
        return *pInstance;
    }

    int32_t Add(const Records& records) {
        std::lock_guard lock(m_findLock);
        const int32_t lHandle = m_handles.Alloc();
        if (lHandle > 0) m_findList[lHandle].assign(records.begin(), records.end());
        return lHandle;
    }

    // How many records were taken, 1 or 0; nothing for an unknown handle.
    std::optional<int32_t> TakeNext(int32_t lHandle, RecordFileInfo& record) {
        std::lock_guard lock(m_findLock);
        const auto it = m_findList.find(lHandle);
        if (it == m_findList.end()) return {};
        if (it->second.empty()) return 0;
        record = it->second.front();
        it->second.pop_front();
        return 1;
    }

    bool Close(int32_t lHandle) {
        std::lock_guard lock(m_findLock);
        m_handles.Free(lHandle);
        return m_findList.erase(lHandle) > 0;
    }

    void CloseAll() {
        std::lock_guard lock(m_findLock);
        for (const auto& [lHandle, records] : m_findList)
            m_handles.Free(lHandle);
        m_findList.clear();
    }

  private:
    std::mutex m_findLock;
    CIdPool m_handles{800000002, 899999999};  // no operation handle is one of these
    std::map<int32_t, std::deque<RecordFileInfo>> m_findList;
};

// For the functions that return -1 for a failure.
int32_t FailWith(uint32_t nError) {
    CSDKDataCenterEx::SetLastError(nError);
    return -1;
}

}  // namespace

void CloseFindHandles() {
    CRecordFinders::GetInstance().CloseAll();
}

int32_t QVNET_QueryRecordFileEx(int32_t lLoginID, const RecordQueryParam* pQuery, RecordFileInfo* pRecords,
                                uint32_t nSize, int32_t* pnCount, uint32_t nWait) {
    return Report([&] { return QueryRecordFileEx(lLoginID, pQuery, pRecords, nSize, pnCount, nWait); });
}

int32_t QVNET_QueryRecordFile(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const DateTime* pStart,
                              const DateTime* pEnd, const char* szCardNo, RecordFileInfo* pRecords, uint32_t nSize,
                              int32_t* pnCount, uint32_t nWait, int32_t) {
    return Report([&] {
        if (!pStart || !pEnd) return QVNET_ERROR_PARAMETER;
        const RecordQueryParam query =
            MakeQuery(static_cast<uint32_t>(nChannel), static_cast<uint32_t>(nRecordType), *pStart, *pEnd, szCardNo);
        return QueryRecordFileEx(lLoginID, &query, pRecords, nSize, pnCount, nWait);
    });
}

int32_t QVNET_QueryRecordTime(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const DateTime* pStart,
                              const DateTime* pEnd, const char* szCardNo, int32_t* pbFound, uint32_t nWait) {
    return Report([&] {
        return QueryRecordTime(lLoginID, static_cast<uint32_t>(nChannel), static_cast<uint32_t>(nRecordType), pStart,
                               pEnd, szCardNo, pbFound, nWait);
    });
}

int32_t QVNET_FindFile(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const char* szCardNo,
                       const DateTime* pStart, const DateTime* pEnd, int32_t bByTime, uint32_t nWait) {
    return ApiCall([&] {
        if (lLoginID <= 0) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        if (!pStart || !pEnd) return ToResult(QVNET_ERROR_PARAMETER);
        const uint32_t nType = bByTime != 0 ? kRecordsByTime : static_cast<uint32_t>(nRecordType);
        const RecordQueryParam query = MakeQuery(static_cast<uint32_t>(nChannel), nType, *pStart, *pEnd, szCardNo);
        Records records;
        const uint32_t nError = QueryRecordList(lLoginID, query, records, nWait, kMaxFoundRecords);
        return nError == kSuccess ? CRecordFinders::GetInstance().Add(records) : ToResult(nError);
    });
}

int32_t QVNET_FindNextFile(int32_t lFindHandle, RecordFileInfo* pRecord) {
    return ApiCall([&] {
        if (!pRecord) return FailWith(QVNET_ERROR_PARAMETER);
        *pRecord = {};
        const auto nTaken = CRecordFinders::GetInstance().TakeNext(lFindHandle, *pRecord);
        return nTaken ? *nTaken : FailWith(QVNET_ERROR_INVALID_HANDLE);
    });
}

int32_t QVNET_FindClose(int32_t lFindHandle) {
    return ApiCall(
        [&] { return CRecordFinders::GetInstance().Close(lFindHandle) ? 1 : FailWith(QVNET_ERROR_INVALID_HANDLE); });
}

int32_t QVNET_QueryFurthestRecordTime(int32_t lLoginID, int32_t nRecordType, const char* szCardNo,
                                      FurthestRecordTime* pResult, uint32_t nWait) {
    return Report([&] {
        return QueryFurthestRecordTime(lLoginID, static_cast<uint32_t>(nRecordType), szCardNo, pResult, nWait);
    });
}

int32_t QVNET_QueryRecodeExistByMonth(int32_t lLoginID, const RECORD_MONTH_CONDITION* pCondition,
                                      RECORD_MONTH_DAYS* pDays, uint32_t nWait) {
    return ApiCall([&] {
        if (!pCondition || !pDays) return ToResult(QVNET_ERROR_PARAMETER);
        if (!CSDKDeviceInfo::Find(lLoginID)) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        CF6JsonFindRecodeExistByMonth message;
        message.m_pInput = pCondition;
        const char* const szMethod = "workDirectory.getBitmapEx";
        return CCommonF6ApiServer::CallF6Method(lLoginID, message, szMethod, *pDays, -1, nWait) != 0 ? 1 : -1;
    });
}
