#include "qvnet/f6_log.h"

#include "api/f6/f6_exports.h"
#include "api/f6/log_searches.h"
#include "f6/log_search.h"

namespace {

constexpr uint32_t kWaitMs = 3000;
constexpr uint32_t kFetchWaitMs = 10000;

// A token that isn't known belongs to no login, and so to none that speaks F6.
template <class Work>
int32_t WithSearch(int32_t lToken, Work work) noexcept {
    return ApiCall([&] {
        const CLogSearches::CSearch search = CLogSearches::GetInstance().Find(lToken);
        if (search.lLoginID == 0) return ToResult(QVNET_ERROR_NO_F6);
        return WithF6(search.lLoginID, [&] { return work(search); });
    });
}

}  // namespace

int32_t QVNET_F6_QueryLogStart(int32_t lLoginID, const LOG_FIND_CONDITION* pCondition) {
    return WithF6(lLoginID, [&] {
        CF6GetLogStart message;
        message.m_pInput = pCondition;
        int64_t nDeviceToken = 0;
        if (!ReadF6(lLoginID, message, "log.startFind", &nDeviceToken, kWaitMs)) return 0;
        const int32_t lToken = CLogSearches::GetInstance().Add({lLoginID, nDeviceToken});
        if (CCommonF6ApiServer::IsSupportF6(lLoginID, kF6Any)) return lToken;
        // A logout has come between, and couldn't know of this search.
        CLogSearches::GetInstance().ForgetLogin(lLoginID);
        return ToResult(QVNET_ERROR_INVALID_HANDLE);
    });
}

int32_t QVNET_F6_QueryLogNext(int32_t lToken, int32_t nCount, LOG_FIND_RESULT* pResult) {
    return WithSearch(lToken, [&](const CLogSearches::CSearch& search) {
        if (nCount < 0) return ToResult(QVNET_ERROR_PARAMETER);
        return ReadF6(search.lLoginID, CF6GetLogNext(search.nDeviceToken, nCount), "log.doFind", pResult, kFetchWaitMs);
    });
}

int32_t QVNET_F6_QueryLogStop(int32_t lToken) {
    return WithSearch(lToken, [&](const CLogSearches::CSearch& search) {
        CF6GetLogStop message(search.nDeviceToken);
        if (!CCommonF6ApiServer::ExecF6Method(search.lLoginID, message, "log.stopFind", -1, kWaitMs)) return 0;
        CLogSearches::GetInstance().Remove(lToken);
        return 1;
    });
}
