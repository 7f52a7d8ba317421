#include "qvnet/vehicle_lists.h"

#include "api/f6/f6_exports.h"
#include "api/pager.h"
#include "f6/vehicle_lists.h"

namespace {

// Empty for an operation that doesn't exist.
std::string_view GetMethod(int32_t nOperation, bool bRecord) {
    switch (nOperation) {
        case QVNET_VEHICLE_INSERT:
            return "RecordUpdater.insert";
        case QVNET_VEHICLE_UPDATE:
            return "RecordUpdater.update";
        case QVNET_VEHICLE_REMOVE:
            return bRecord ? "RecordUpdater.remove" : "RecordUpdater.clear";
        default:
            return {};
    }
}

uint32_t Search(int32_t lLoginID, CF6JsonDatabaseQuery& message, std::span<TRAFFIC_LIST_RECORD> records, size_t& nCount,
                uint32_t nWaitMs) {
    // Devices may send more than they are asked for.
    constexpr CPageRules kRules = {.nPageSize = 2 * CF6JsonDatabaseQuery::kPageSize,
                                   .bAskForRoomOnly = false,
                                   .nFullPage = CF6JsonDatabaseQuery::kPageSize};
    CPager<TRAFFIC_LIST_RECORD> pager(kRules, [&](CPage<TRAFFIC_LIST_RECORD>& page) {
        return FetchF6Page(lLoginID, message, "RecordFinder.doFind", page, nWaitMs);
    });
    // A full array doesn't end the search: the first record that finds no room does.
    const auto take = [&](const TRAFFIC_LIST_RECORD& record) {
        if (nCount < records.size()) records[nCount++] = record;
    };
    return PagedSearch([&] { return CallF6(lLoginID, message, "RecordFinder.startFind", -1, nWaitMs); },
                       [&] { return pager.ForEach(records.size() + 1, take); },
                       [&] { CallF6(lLoginID, message, "RecordFinder.stopFind", -1, nWaitMs); });
}

}  // namespace

int32_t QVNET_F6_OperateGatewayList(int32_t lLoginID, int32_t nList, int32_t nOperation,
                                    const TRAFFIC_LIST_RECORD* pRecord, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        CF6JsonDatabaseOperate message(nList);
        message.m_pInput = pRecord;
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, GetMethod(nOperation, pRecord != nullptr), -1,
                                                nWait);
    });
}

int32_t QVNET_F6_QueryGatewayList(int32_t lLoginID, int32_t nList, const TRAFFIC_LIST_CONDITION* pCondition,
                                  TRAFFIC_LIST_RECORD* pRecords, int32_t nCapacity, int32_t* pnCount, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!pCondition || !pRecords || nCapacity <= 0 || !pnCount) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonDatabaseQuery message(nList, *pCondition);
        if (pCondition->nKind == QVNET_VEHICLE_FIND_BY_NUMBER) {
            return ReadF6Records(lLoginID, message, "RecordUpdater.get", pRecords, nCapacity, pnCount, nWait);
        }
        size_t nCount = 0;
        const uint32_t nError = Search(lLoginID, message, {pRecords, static_cast<size_t>(nCapacity)}, nCount, nWait);
        *pnCount = static_cast<int32_t>(nCount);
        return ToResult(nError, kClearLastError);
    });
}
