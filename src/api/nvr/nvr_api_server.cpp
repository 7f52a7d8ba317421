#include "api/nvr/nvr_api_server.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "api/f6/common_f6_api_server.h"
#include "api/settings/common_f5_api_server.h"
#include "device/requests/control_requests.h"
#include "f5/nvr_channels.h"
#include "f6/network_status.h"
#include "runtime/callback_slots.h"

static_assert(sizeof(QVNET_NVR_CHANNEL_STATE) == 1288);

int32_t CNvrApiServer::GetNvrChnState(int32_t lLoginID, QVNET_NVR_CHANNEL_STATE* pState) {
    if (!pState) return ToResult(QVNET_ERROR_PARAMETER);
    const auto all = std::make_unique<QVNET_NVR_NET_CHANNEL_STATE>();
    if (!GetF5<CJosnNVRChannelState>(lLoginID, all.get())) return 0;
    pState->nNetChnNum = std::min<int32_t>(all->nNetChnNum, std::size(pState->NetChnState));
    std::copy_n(all->NetChnState, pState->nNetChnNum, pState->NetChnState);
    return 1;
}

int32_t CNvrApiServer::GetNetChnState(int32_t lLoginID, QVNET_NVR_NET_CHANNEL_STATE* pState) {
    constexpr uint32_t kWaitMs = 3000;
    if (!CCommonF6ApiServer::IsSupportF6(lLoginID, kF6NetApp)) return GetF5<CJosnNVRChannelState>(lLoginID, pState);
    if (!pState) return ToResult(QVNET_ERROR_PARAMETER);
    CF6JsonChannelState message;
    return CCommonF6ApiServer::CallF6Method(lLoginID, message, "netApp.getRemoteDeviceStatus", *pState, -1, kWaitMs);
}

void CNvrApiServer::SetSearchCallBack(NvrSearchCallBack pCallBack, void* pUser) {
    CSDKDataCenterEx::GetInstance().SetCallback(kNvrSearchCallback, pCallBack, pUser);
}

int32_t CNvrApiServer::Search(int32_t lLoginID, int32_t bStart, int32_t nSearchType) {
    return ToResult(NVRSearchRequest(lLoginID, bStart != 0, static_cast<uint8_t>(nSearchType)));
}
