#include "qvnet/f5_text.h"

#include "api/settings/common_f5_api_server.h"

int32_t QVNET_GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize, int32_t* pnResult,
                              uint32_t nWait) {
    return Forward<&CCommonF5ApiServer::GetNewDevConfig>(lLoginID, szRequest, szReply, nSize, pnResult, nWait);
}

int32_t QVNET_SetNewDevConfig(int32_t lLoginID, const char* szRequest, uint32_t nLength, int32_t* pnResult,
                              int32_t* pnSecondResult, uint32_t nWait) {
    return Forward<&CCommonF5ApiServer::SetNewDevConfig>(lLoginID, szRequest, nLength, pnResult, pnSecondResult, nWait);
}
