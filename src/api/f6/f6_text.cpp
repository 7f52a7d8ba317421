#include "qvnet/f6_text.h"

#include "api/f6/common_f6_api_server.h"

int32_t QVNET_GetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel, char* szReply,
                             uint32_t nSize, uint32_t* pnLength, uint32_t nWait) {
    return Forward<&CCommonF6ApiServer::GetF6DevConfig>(lLoginID, nType, nRule, nChannel, szReply, nSize, pnLength,
                                                        nWait);
}

int32_t QVNET_SetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel, const char* szRequest,
                             uint32_t nLength, uint32_t nWait) {
    return Forward<&CCommonF6ApiServer::SetF6DevConfig>(lLoginID, nType, nRule, nChannel, szRequest, nLength, nWait);
}
