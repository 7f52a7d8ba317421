#include "qvnet/accounts.h"

#include "api/api_server.h"
#include "config/accounts/accounts.h"

int32_t QVNET_QueryUserInfo(int32_t lLoginID, QVNET_ACCOUNT_INFO* pInfo, uint32_t nWait) {
    return Report([&] { return QueryUserInfo(lLoginID, pInfo, nWait); }, kClearLastError);
}

int32_t QVNET_QueryUserInfoEx(int32_t lLoginID, QVNET_ACCOUNT_INFO_EX* pInfo, uint32_t nWait) {
    return Report([&] { return QueryUserInfoEx(lLoginID, pInfo, nWait); }, kClearLastError);
}

int32_t QVNET_OperateUserInfo(int32_t lLoginID, int32_t nOperation, const void* pRecord, const void* pOldRecord,
                              uint32_t nWait) {
    return Report([&] { return OperateUserInfo(lLoginID, {nOperation, pRecord, pOldRecord}, nWait); }, kClearLastError);
}

int32_t QVNET_OperateUserInfoEx(int32_t lLoginID, int32_t nOperation, const void* pRecord, const void* pOldRecord,
                                uint32_t nWait) {
    const CAccountChange change{nOperation, pRecord, pOldRecord};
    return Report([&] { return OperateUserInfoEx(lLoginID, change, nWait); }, kClearLastError);
}
