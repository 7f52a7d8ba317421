#include "qvnet/video_ports.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/video_ports.h"

int32_t QVNET_GetHdmiPlayTime(int32_t lLoginID, QVNET_HDMI_PLAY_TIME* pConfig) {
    return GetF5<CJsonHdmiPlayTime>(lLoginID, pConfig, {.nWaitMs = 5000});
}
int32_t QVNET_SetHdmiPlayTime(int32_t lLoginID, const QVNET_HDMI_PLAY_TIME* pConfig) {
    return SetF5<CJsonHdmiPlayTime>(lLoginID, pConfig);
}

int32_t QVNET_Hdmi_ForcePlay(int32_t lLoginID, const QVNET_HDMI_FORCE_PLAY* pCommand) {
    return SetF5<CJsonHdmiPlay>(lLoginID, pCommand);
}

int32_t QVNET_QueryPlayProgress(int32_t lLoginID, QVNET_HDMI_PLAY_PROGRESS* pInfo) {
    return GetF5<CJsonHdmiProgress>(lLoginID, pInfo);
}

int32_t QVNET_GetSdiState(int32_t lLoginID, QVNET_SDI_STATE* pInfo) {
    return GetF5<CJsonSdiInfo>(lLoginID, pInfo);
}
