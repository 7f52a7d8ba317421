#include "qvnet/sensor_history.h"

#include "api/f6/f6_exports.h"
#include "api/search_steps.h"
#include "api/sensors/iot_api_server.h"
#include "f6/sensor_history.h"

namespace {

struct CHistorySearch {
    int32_t lLoginID;
    ESensorData eKind;
    int32_t nTransaction = 0;
};

uint32_t Open(CHistorySearch& search, const SENSOR_DATA_CONDITION& condition, uint32_t nWaitMs) {
    CF6JsonSensorDataFind message(search.eKind);
    message.m_pInput = &condition;
    const uint32_t nError = CallF6(search.lLoginID, message, "SensorData.findData", search.nTransaction, -1, nWaitMs);
    return nError == kSuccess && search.nTransaction < 1 ? QVNET_ERROR_WRONG_ANSWER : nError;
}

template <class Record>
CPager<Record> MakePager(const CHistorySearch& search, uint32_t nWaitMs) {
    return {CPageRules(), [=](CPage<Record>& page) {
                CF6JsonSensorDataFindNext<Record> message(search.nTransaction, page.nAsked);
                return FetchF6Page(search.lLoginID, message, "SensorData.findNextData", page, nWaitMs);
            }};
}

uint32_t Close(const CHistorySearch& search, uint32_t nWaitMs) {
    CF6JsonSensorDataFindClose message(search.nTransaction);
    return CallF6(search.lLoginID, message, "SensorData.close", -1, nWaitMs);
}

template <class Record>
int32_t FindAll(CHistorySearch search, const SENSOR_DATA_CONDITION* pCondition, Record* pRecords, int32_t nCapacity,
                int32_t* pnCount, uint32_t nWaitMs) noexcept {
    const CRecordCount count(pnCount);
    return WithF6(search.lLoginID, [&] {
        if (!pCondition || !pRecords || nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const std::span records = ClearedArrayOf(pRecords, nCapacity);
        size_t nCount = 0;
        const uint32_t nError = PagedSearch([&] { return Open(search, *pCondition, nWaitMs); },
                                            [&] { return MakePager<Record>(search, nWaitMs).Fill(records, nCount); },
                                            [&] { Close(search, nWaitMs); });
        count.Set(nCount);
        return ToResult(nError, kClearLastError);
    });
}

template <class Record>
int32_t FindNext(const CHistorySearch& search, void* pRecords, int32_t nCapacity, const CRecordCount& count,
                 uint32_t nWaitMs) {
    return ReadOn(MakePager<Record>(search, nWaitMs), ClearedArrayOf(static_cast<Record*>(pRecords), nCapacity), count);
}

}  // namespace

int32_t QVNET_GetHistoryMeasuringValue(int32_t lLoginID, const SENSOR_DATA_CONDITION* pCondition,
                                       SENSOR_POINT_VALUE* pValues, int32_t nCapacity, int32_t* pnCount,
                                       uint32_t nWait) {
    return FindAll({lLoginID, ESensorData::kValues}, pCondition, pValues, nCapacity, pnCount, nWait);
}

int32_t QVNET_GetHistoryMeasuringAlarm(int32_t lLoginID, const SENSOR_DATA_CONDITION* pCondition,
                                       F6_ALARM_INFO* pAlarms, int32_t nCapacity, int32_t* pnCount, uint32_t nWait) {
    return FindAll({lLoginID, ESensorData::kAlarms}, pCondition, pAlarms, nCapacity, pnCount, nWait);
}

int32_t QVNET_GetHistoryMeasuringBegin(int32_t lLoginID, int32_t nKind, const SENSOR_DATA_CONDITION* pCondition,
                                       int32_t nWait) {
    return WithF6(lLoginID, [&] {
        const bool bAlarms = nKind == QVNET_HISTORY_ALARMS;
        if (!pCondition || nWait < 0 || (!bAlarms && nKind != QVNET_HISTORY_VALUES)) {
            return ToResult(QVNET_ERROR_PARAMETER);
        }
        CHistorySearch search{lLoginID, bAlarms ? ESensorData::kAlarms : ESensorData::kValues};
        return KeepSearch(Open(search, *pCondition, static_cast<uint32_t>(nWait)), search);
    });
}

int32_t QVNET_GetHistoryMeasuringNext(int32_t lHandle, void* pRecords, int32_t nCapacity, int32_t* pnCount,
                                      uint32_t nWait) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!pRecords || nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const auto search = FindSearch<CHistorySearch>(lHandle);
        if (!search) return 0;
        return search->eKind == ESensorData::kAlarms
                   ? FindNext<F6_ALARM_INFO>(*search, pRecords, nCapacity, count, nWait)
                   : FindNext<SENSOR_POINT_VALUE>(*search, pRecords, nCapacity, count, nWait);
    });
}

int32_t QVNET_GetHistoryMeasuringEnd(int32_t lHandle) {
    return ApiCall([&] {
        const auto search = TakeSearch<CHistorySearch>(lHandle);
        return search ? ToResult(Close(*search, CIOTApiServer::kWaitMs), kClearLastError) : 0;
    });
}
