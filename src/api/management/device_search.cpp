#include "qvnet/device_search.h"

#include <algorithm>
#include <span>

#include "api/api_server.h"
#include "device/discovery/pnp_comm_mdl.h"
#include "device/discovery/search_comm_mdl.h"
#include "framework/sdk_data_center.h"
#include "runtime/text.h"

namespace {

CSDKDataCenter& DataCenter() {
    return CSDKDataCenter::GetInstance();
}

// The search module, for one call. There is none while another call has it.
struct CSearchTurn {
    ~CSearchTurn() { DataCenter().ReleaseSearchCommMdl(module); }
    const AX_OS::CRefPtr<CSearchCommMdl> module = DataCenter().GetSearchCommMdl().Cast<CSearchCommMdl>();
};

struct CPnpTurn {
    ~CPnpTurn() { DataCenter().DelPnpCommMdl(nId); }
    const int32_t nId = DataCenter().NewPnpID();
    const AX_OS::CRefPtr<CPnpCommMdl> module = DataCenter().GetPnpCommMdl(nId).Cast<CPnpCommMdl>();
};

int32_t SearchDevicesEx(void* pBuffer, int32_t nSize, int32_t* pnLength, uint32_t nWaitMs, int32_t nMethod) {
    if (!pBuffer || !pnLength) return ToResult(QVNET_ERROR_PARAMETER);
    const std::span buffer(static_cast<uint8_t*>(pBuffer), static_cast<size_t>(std::max(nSize, 0)));
    std::ranges::fill(buffer, uint8_t{0});
    const CSearchTurn turn;
    if (!turn.module) return 0;
    size_t nLength = 0;
    if (!turn.module->SearchDevices(nMethod, nWaitMs, buffer, nLength)) return ToResult(QVNET_ERROR_NO_ANSWER);
    *pnLength = static_cast<int32_t>(nLength);
    return 1;
}

int32_t SetDvrConfigOverNet(int32_t nMethod, SearchNetConfigRecord* pRecord, uint32_t nRecordSize,
                            SearchNetBlock* pBlock, uint32_t nBlockSize, int32_t* pnRefusal) {
    if (!pRecord || !pnRefusal) return ToResult(QVNET_ERROR_PARAMETER);
    const CSearchTurn turn;
    if (!turn.module || nMethod < QVNET_OVER_NET_CHECK || nMethod > QVNET_OVER_NET_WRITE) return 0;
    const bool bBlockMissing = nMethod != QVNET_OVER_NET_CHECK && (!pBlock || nBlockSize < sizeof(*pBlock));
    if (nRecordSize < sizeof(*pRecord) || bBlockMissing) return ToResult(QVNET_ERROR_PARAMETER);
    // Every device would take settings that name none.
    if (nMethod == QVNET_OVER_NET_WRITE && pRecord->szMAC[0] == '\0') return ToResult(QVNET_ERROR_PARAMETER);

    bool bDone = false;
    if (nMethod == QVNET_OVER_NET_CHECK) {
        bDone = turn.module->SetDvrConfigOverNet(*pRecord) && pRecord->nResult >= 0;
    } else if (nMethod == QVNET_OVER_NET_READ) {
        *pBlock = {};
        bDone = turn.module->SetDvrConfigOverNetEx(*pRecord, *pBlock) && pRecord->nResult >= 0;
    } else {
        bDone = turn.module->SetDvrConfigOverNetV2(*pRecord, *pBlock);
    }
    *pnRefusal = pRecord->nRefusal;
    return bDone;
}

int32_t PnpConctrl(const PnpRequest* pRequest) {
    if (!pRequest) return ToResult(QVNET_ERROR_PARAMETER);
    const CPnpTurn turn;
    if (!turn.module) return 0;
    const bool bDone =
        turn.module->PnpControl(pRequest->dwOperation, FieldText(pRequest->szSlaveIP), FieldText(pRequest->szDestMAC));
    return ToResult(bDone ? kSuccess : QVNET_ERROR_NO_ANSWER);
}

}  // namespace

int32_t QVNET_SearchDevices(void* pBuffer, int32_t nSize, int32_t* pnLength, uint32_t nWait) {
    return QVNET_SearchDevicesEx(pBuffer, nSize, pnLength, nWait, QVNET_SEARCH_OWN);
}

int32_t QVNET_SearchDevicesEx(void* pBuffer, int32_t nSize, int32_t* pnLength, uint32_t nWait, int32_t nMethod) {
    return ApiCall([&] { return SearchDevicesEx(pBuffer, nSize, pnLength, nWait, nMethod); });
}

int32_t QVNET_SetDvrConfigOverNet(int32_t nMethod, SearchNetConfigRecord* pRecord, uint32_t nRecordSize,
                                  SearchNetBlock* pBlock, uint32_t nBlockSize, int32_t* pnRefusal) {
    return ApiCall([&] { return SetDvrConfigOverNet(nMethod, pRecord, nRecordSize, pBlock, nBlockSize, pnRefusal); });
}

int32_t QVNET_PnpConctrl(const PnpRequest* pRequest, uint32_t) {
    return ApiCall([&] { return PnpConctrl(pRequest); });
}
