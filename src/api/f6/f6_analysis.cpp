#include "qvnet/f6_analysis.h"

#include "api/f6/f6_exports.h"
#include "f6/analysis_messages.h"

namespace {

template <class Work>
int32_t WithAnalysis(int32_t lLoginID, Work work) {
    return WithF6(lLoginID, [&] {
        return CCommonF6ApiServer::IsSupportF6(lLoginID, kF6VideoAnalyse) ? work() : ToResult(QVNET_ERROR_NO_F6);
    });
}

}  // namespace

int32_t QVNET_F6_GetAlgoVersion(int32_t lLoginID, ALGO_VERSION_INFO* pVersions, int32_t nMaxCount, int32_t* pnCount,
                                uint32_t nWait) {
    int32_t nCount = 0;
    const int32_t nResult = WithF6(lLoginID, [&] {
        CF6GetAlgoVer message;
        return ReadF6Records(lLoginID, message, "devVideoAnalyse.getAlgorithmVersion", pVersions, nMaxCount, &nCount,
                             nWait);
    });
    if (pnCount) *pnCount = nCount;
    return nResult;
}

int32_t QVNET_F6_SimulateAlarm(int32_t lLoginID, const ALARM_SIMULATE_INFO* pAlarm, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        CF6SimulateAlarm message;
        message.m_pInput = pAlarm;
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, "devVideoAnalyse.forceEvent", -1, nWait);
    });
}

int32_t QVNET_F6_GetAlgoDebugOption(int32_t lLoginID, int32_t nChannel, IVA_DEBUG_OPTION* pOption, uint32_t nWait) {
    return WithAnalysis(
        lLoginID, [&] { return ReadF6(lLoginID, CF6JsonIvaOpt(), CF6JsonIvaOpt::kGet, pOption, nWait, nChannel); });
}

int32_t QVNET_F6_SetAlgoDebugOption(int32_t lLoginID, int32_t nChannel, const IVA_DEBUG_OPTION* pOption,
                                    uint32_t nWait) {
    return WithAnalysis(lLoginID, [&] {
        CF6JsonIvaOpt message;
        message.m_pInput = pOption;
        return CCommonF6ApiServer::ExecF6Method(lLoginID, message, pOption ? message.kTune : message.kReset, nChannel,
                                                nWait);
    });
}
