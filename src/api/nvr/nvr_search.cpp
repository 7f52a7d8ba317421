#include "qvnet/nvr_search.h"

#include "api/nvr/nvr_api_server.h"

void QVNET_NVR_SetSearchCallBack(NvrSearchCallBack pCallBack, void* pUser) {
    Forward<&CNvrApiServer::SetSearchCallBack>(pCallBack, pUser);
}

int32_t QVNET_NVR_Search(int32_t lLoginID, int32_t bStart, int32_t nSearchType) {
    return Forward<&CNvrApiServer::Search>(lLoginID, bStart, nSearchType);
}
