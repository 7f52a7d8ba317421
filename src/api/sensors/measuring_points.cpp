#include "qvnet/measuring_points.h"

#include "api/f6/f6_exports.h"
#include "api/search_steps.h"
#include "api/sensors/iot_api_server.h"
#include "f6/measuring_points.h"

namespace {

struct CPointSearch {
    int32_t lLoginID;
    int32_t nSensorID;
    int32_t nKey = -1;
};

uint32_t Open(CPointSearch& search, const MEASURING_POINT_CONDITION& condition, uint32_t nWaitMs) {
    CF6JsonSensorFindPoint message;
    message.m_pInput = &condition;
    const uint32_t nError = CallF6(search.lLoginID, message, "sensor.findPointStruct", search.nKey, -1, nWaitMs);
    return nError == kSuccess && search.nKey < 0 ? QVNET_ERROR_WRONG_ANSWER : nError;
}

CPager<MEASURING_POINT_INFO> MakePager(const CPointSearch& search, const CPageRules& rules, uint32_t nWaitMs) {
    return {rules, [=](CPage<MEASURING_POINT_INFO>& page) {
                CF6JsonSensorFindPointNext message(search.nSensorID, search.nKey, page.nAsked);
                const uint32_t nError = FetchF6Page(search.lLoginID, message, "sensor.findNext", page, nWaitMs);
                for (MEASURING_POINT_INFO& point : page.records)
                    point.nSensorID = search.nSensorID;
                return nError;
            }};
}

uint32_t Close(const CPointSearch& search, uint32_t nWaitMs) {
    CF6JsonSensorFindPointClose message(search.nSensorID, search.nKey);
    return CallF6(search.lLoginID, message, "sensor.findClose", -1, nWaitMs);
}

}  // namespace

// --- Points

int32_t QVNET_QueryMeasuringPoint(int32_t lLoginID, const MEASURING_POINT_CONDITION* pCondition,
                                  MEASURING_POINT_INFO* pPoints, int32_t nCapacity, int32_t* pnCount, uint32_t nWait) {
    const CRecordCount count(pnCount);
    return WithF6(lLoginID, [&] {
        if (!pCondition || !pPoints || nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const std::span points = ClearedArrayOf(pPoints, nCapacity);
        CPointSearch search{lLoginID, pCondition->nSensorID};
        size_t nCount = 0;
        const uint32_t nError =
            PagedSearch([&] { return Open(search, *pCondition, nWait); },
                        [&] { return MakePager(search, {.bAskForRoomOnly = false}, nWait).Fill(points, nCount); },
                        [&] { Close(search, nWait); });
        count.Set(nCount);
        return ToResult(nError, kClearLastError);
    });
}

int32_t QVNET_QueryMeasuringPointBegin(int32_t lLoginID, const MEASURING_POINT_CONDITION* pCondition, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!pCondition) return ToResult(QVNET_ERROR_PARAMETER);
        CPointSearch search{lLoginID, pCondition->nSensorID};
        return KeepSearch(Open(search, *pCondition, nWait), search);
    });
}

int32_t QVNET_QueryMeasuringPointNext(int32_t lHandle, MEASURING_POINT_INFO* pPoints, int32_t nCapacity,
                                      int32_t* pnCount, uint32_t nWait) {
    return ApiCall([&] {
        const CRecordCount count(pnCount);
        if (!pPoints || nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        const auto search = FindSearch<CPointSearch>(lHandle);
        return search ? ReadOn(MakePager(*search, {}, nWait), ArrayOf(pPoints, nCapacity), count) : 0;
    });
}

int32_t QVNET_QueryMeasuringPointEnd(int32_t lHandle) {
    return ApiCall([&] {
        const auto search = TakeSearch<CPointSearch>(lHandle);
        return search ? ToResult(Close(*search, CIOTApiServer::kWaitMs), kClearLastError) : 0;
    });
}

// --- Values

int32_t QVNET_GetMeasuringValue(int32_t lLoginID, const MEASURING_VALUE_CONDITION* pCondition,
                                SENSOR_POINT_VALUE* pValues, int32_t nCapacity, int32_t* pnCount, uint32_t nWait) {
    const CRecordCount count(pnCount);
    return WithF6(lLoginID, [&] {
        if (!pCondition || pCondition->nPointCount < 1 || nCapacity < 1) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonSensorValueByID message;
        message.m_pInput = pCondition;
        return ReadF6Records(lLoginID, message, "sensor.getPointValueByID", pValues, nCapacity, count.GetPointer(),
                             nWait);
    });
}

int32_t QVNET_SetMeasuringValue(int32_t lLoginID, int32_t nSensorID, const SENSOR_POINT_VALUE* pValue, uint32_t nWait) {
    return ApiCall([&] {
        CF6JsonSensorSetValue message(nSensorID);
        message.m_pInput = pValue;
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, "sensor.setPointValue", -1, nWait);
    });
}
