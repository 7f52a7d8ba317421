#include "qvnet/analytics_faces.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/analytics_faces.h"

int32_t QVNET_IVA_GetFaceArea(int32_t lLoginID, QVNET_IVA_FACE_AREA* pConfig, int32_t nChannel) {
    return GetF5<CJosnFaceArea>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetFaceArea(int32_t lLoginID, const QVNET_IVA_FACE_AREA* pConfig, int32_t nChannel) {
    return SetF5<CJosnFaceArea>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetFaceDetect(int32_t lLoginID, QVNET_IVA_FACE_DETECT* pConfig, int32_t nChannel) {
    return GetF5<CJosnFaceDetect>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetFaceDetect(int32_t lLoginID, const QVNET_IVA_FACE_DETECT* pConfig, int32_t nChannel) {
    return SetF5<CJosnFaceDetect>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetFaceOverlay(int32_t lLoginID, QVNET_IVA_FACE_OVERLAY* pConfig, int32_t nChannel) {
    return GetF5<CJosnFaceOverlay>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetFaceOverlay(int32_t lLoginID, const QVNET_IVA_FACE_OVERLAY* pConfig, int32_t nChannel) {
    return SetF5<CJosnFaceOverlay>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_GetFaceOverlayEx(int32_t lLoginID, QVNET_IVA_FACE_OVERLAY_EX* pConfig, int32_t nChannel) {
    return GetF5<CJosnFaceOverlayEx>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetFaceOverlayEx(int32_t lLoginID, const QVNET_IVA_FACE_OVERLAY_EX* pConfig, int32_t nChannel) {
    return SetF5<CJosnFaceOverlayEx>(lLoginID, pConfig, {.nChannel = nChannel});
}
