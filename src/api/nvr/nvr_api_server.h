// Network video recorders.
#pragma once

#include <cstdint>

#include "api/api_server.h"
#include "qvnet/device_reports.h"
#include "qvnet/nvr_channels.h"

class CNvrApiServer : public CApiServer<CNvrApiServer> {
  public:
    int32_t GetNvrChnState(int32_t lLoginID, QVNET_NVR_CHANNEL_STATE* pState);
    int32_t GetNetChnState(int32_t lLoginID, QVNET_NVR_NET_CHANNEL_STATE* pState);

    void SetSearchCallBack(NvrSearchCallBack pCallBack, void* pUser);
    int32_t Search(int32_t lLoginID, int32_t bStart, int32_t nSearchType);
};
