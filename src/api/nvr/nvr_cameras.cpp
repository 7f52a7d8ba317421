#include "qvnet/nvr_cameras.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/nvr_cameras.h"

int32_t QVNET_GetNetChCaptureOption(int32_t lLoginID, QVNET_NVR_CAPTURE_OPTION* pInfo, int32_t nStreamType) {
    return GetF5<CJosnNetChCaptureOption>(lLoginID, pInfo, {.params = {{"StreamType", nStreamType}}});
}

int32_t QVNET_GetNetChCaptureFormat(int32_t lLoginID, QVNET_NVR_CAPTURE_FORMAT* pConfig, int32_t nStreamType) {
    return GetF5<CJosnNetChCaptureFormat>(lLoginID, pConfig, {.params = {{"StreamType", nStreamType}}});
}
int32_t QVNET_SetNetChCaptureFormat(int32_t lLoginID, const QVNET_NVR_CAPTURE_FORMAT* pConfig, int32_t nStreamType) {
    return SetF5<CJosnNetChCaptureFormat>(lLoginID, pConfig,
                                          {.nWaitMs = 8000, .params = {{"StreamType", nStreamType}}});
}

int32_t QVNET_GetNetChPrivileges(int32_t lLoginID, QVNET_NVR_CHANNEL_PRIVILEGES* pInfo, int32_t nChannel,
                                 int32_t nType) {
    return GetF5<CJosnNetChPrivileges>(lLoginID, pInfo, {.params = {{"nChannel", nChannel}, {"nType", nType}}});
}

int32_t QVNET_NVR_GetNetPtzParam(int32_t lLoginID, QVNET_NVR_PTZ_PARAM* pInfo, int32_t nChannel) {
    return GetF5<CJosnNVRPtzParam>(lLoginID, pInfo, {.params = {{"nChannel", nChannel}}});
}

int32_t QVNET_GetNetChExternalAlarm(int32_t lLoginID, QVNET_NVR_EXTERNAL_ALARM* pConfig) {
    return GetF5<CJosnNetChExternalAlarm>(lLoginID, pConfig);
}
int32_t QVNET_SetNetChExternalAlarm(int32_t lLoginID, const QVNET_NVR_EXTERNAL_ALARM* pConfig) {
    return SetF5<CJosnNetChExternalAlarm>(lLoginID, pConfig);
}

int32_t QVNET_GetNetChSnap(int32_t lLoginID, QVNET_NVR_CHANNEL_SNAP* pConfig) {
    return GetF5<CJosnNetChSnap>(lLoginID, pConfig);
}
int32_t QVNET_SetNetChSnap(int32_t lLoginID, const QVNET_NVR_CHANNEL_SNAP* pConfig) {
    return SetF5<CJosnNetChSnap>(lLoginID, pConfig);
}

int32_t QVNET_GetVideoParam(int32_t lLoginID, QVNET_NVR_VIDEO_PARAM* pConfig) {
    return GetF5<CJosnVideoParam>(lLoginID, pConfig);
}
int32_t QVNET_SetVideoParam(int32_t lLoginID, const QVNET_NVR_VIDEO_PARAM* pConfig) {
    return SetF5<CJosnVideoParam>(lLoginID, pConfig);
}
