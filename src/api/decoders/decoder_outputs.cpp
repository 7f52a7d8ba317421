#include "qvnet/decoder_outputs.h"

#include <mutex>

#include "api/decoders/decoder_api_server.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_message_calls.h"
#include "f6/decoder_outputs.h"

int32_t QVNET_NVD_GetVideoOutCfg(int32_t lLoginID, NVD_VIDEO_OUT_LIST* pList, int32_t nWait) {
    return Forward<&CDecoderApiServer::GetVideoOutCfg>(lLoginID, pList, nWait);
}

int32_t QVNET_NVD_SetVideoOutCfg(int32_t lLoginID, const NVD_VIDEO_OUT_LIST* pList, int32_t nWait) {
    return Forward<&CDecoderApiServer::SetVideoOutCfg>(lLoginID, pList, nWait);
}

int32_t QVNET_NVD_VideoOutShowName(int32_t lLoginID, const char* szVideoOutID, int32_t bShow) {
    return ApiCall([&] {
        return CDecoderApiServer::Exec(lLoginID, CF6JsonNVDOutShowName(szVideoOutID, bShow != 0),
                                       "decoderVideoOut.showName");
    });
}

int32_t QVNET_NVD_GetMatrixCfg(int32_t lLoginID, int32_t, NVD_MONITOR_WALL* pWall, int32_t nWait) {
    return ApiCall([&] {
        if (nWait <= 0) return ToResult(QVNET_ERROR_PARAMETER);
        return ReadF6(lLoginID, CF6JsonNVDMatrixCfg(), "configManager.getConfig", pWall, static_cast<uint32_t>(nWait));
    });
}

int32_t QVNET_NVD_SetMatrixCfg(int32_t lLoginID, int32_t, const NVD_MONITOR_WALL* pWall, int32_t nWait) {
    return ApiCall([&] {
        if (!pWall || nWait <= 0) return ToResult(QVNET_ERROR_PARAMETER);
        const auto device = CSDKDeviceInfo::Find(lLoginID);
        if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        std::lock_guard lock(device->GetConfigMutex());
        CF6JsonNVDMatrixCfg table;
        table.m_pInput = pWall;
        return ToResult(ChangeF6Config(lLoginID, table, -1, static_cast<uint32_t>(nWait)), kClearLastError);
    });
}
