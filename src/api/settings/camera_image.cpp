#include "qvnet/camera_image.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/camera_image.h"

int32_t QVNET_HDIPC_GetVideoParam(int32_t lLoginID, HDIPC_VIDEO_PARAM_CFG* pConfig) {
    return GetF5<CJosnHDIPCVideoParam>(lLoginID, pConfig);
}
int32_t QVNET_HDIPC_SetVideoParam(int32_t lLoginID, const HDIPC_VIDEO_PARAM_CFG* pConfig) {
    return SetF5<CJosnHDIPCVideoParam>(lLoginID, pConfig);
}

int32_t QVNET_GetDomeCameraVideoParam(int32_t lLoginID, DOME_CAMERA_VIDEO_PARAM_CFG* pConfig) {
    return GetF5<CJsonDomeCameraVideoParam>(lLoginID, pConfig);
}
int32_t QVNET_SetDomeCameraVideoParam(int32_t lLoginID, const DOME_CAMERA_VIDEO_PARAM_CFG* pConfig) {
    return SetF5<CJsonDomeCameraVideoParam>(lLoginID, pConfig);
}

int32_t QVNET_GetDefaultColor(int32_t lLoginID, DEFAULT_COLOR_INFO* pInfo) {
    return GetF5<CJsonDefaultColor>(lLoginID, pInfo);
}
