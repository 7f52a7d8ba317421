/*
 * Video analytics of faces: where and how they are detected, and how the picture shows them.
 *
 * Values and times mean what the device makes of them.
 */
#ifndef QVNET_ANALYTICS_FACES_H
#define QVNET_ANALYTICS_FACES_H

#include <stdint.h>

#include "qvnet/analytics_shapes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_IVA_FACE_AREA_ITEM {
    int32_t nMinFace; /* the sizes of faces */
    int32_t nMaxFace;
    QVNET_IVA_RECT area;
} QVNET_IVA_FACE_AREA_ITEM;

typedef struct QVNET_IVA_FACE_AREA {
    int32_t nSize;
    int32_t nValidNum; /* 0 or 1 */
    QVNET_IVA_FACE_AREA_ITEM faceArea[1];
    int32_t nNoProcNum; /* areas that are left out, 0 to 10 */
    QVNET_IVA_RECT nNoProcArea[10];
} QVNET_IVA_FACE_AREA;

typedef struct QVNET_IVA_FACE_DETECT {
    int32_t nSize;
    int32_t nChannel;
    int32_t nIntervalTime;
    int32_t nModeType;
    int32_t nScore;
} QVNET_IVA_FACE_DETECT;

typedef struct QVNET_IVA_FACE_OVERLAY {
    int32_t nSize;
    int32_t nChannel;
    int32_t nOverlayTime;
    int32_t nOverlayMode;
    QVNET_IVA_RECT position; /* the first, when the device has several */
} QVNET_IVA_FACE_OVERLAY;

typedef struct QVNET_IVA_FACE_OVERLAY_EX {
    int32_t nSize;
    int32_t nChannel;
    int32_t nOverlayTime;
    int32_t nAlarmRect; /* rectangles in use, 0 to 10 */
    int32_t nOverlayMode;
    QVNET_IVA_RECT position[10];
} QVNET_IVA_FACE_OVERLAY_EX;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* Where faces are looked for. */
QVNET_API int32_t QVNET_IVA_GetFaceArea(int32_t lLoginID, QVNET_IVA_FACE_AREA* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetFaceArea(int32_t lLoginID, const QVNET_IVA_FACE_AREA* pConfig, int32_t nChannel);

/* How they are detected. */
QVNET_API int32_t QVNET_IVA_GetFaceDetect(int32_t lLoginID, QVNET_IVA_FACE_DETECT* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetFaceDetect(int32_t lLoginID, const QVNET_IVA_FACE_DETECT* pConfig, int32_t nChannel);

/* Where the picture shows a face that was detected. */
QVNET_API int32_t QVNET_IVA_GetFaceOverlay(int32_t lLoginID, QVNET_IVA_FACE_OVERLAY* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetFaceOverlay(int32_t lLoginID, const QVNET_IVA_FACE_OVERLAY* pConfig, int32_t nChannel);

/* The same for devices that show several. Setting the form above leaves them a single one. */
QVNET_API int32_t QVNET_IVA_GetFaceOverlayEx(int32_t lLoginID, QVNET_IVA_FACE_OVERLAY_EX* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetFaceOverlayEx(int32_t lLoginID, const QVNET_IVA_FACE_OVERLAY_EX* pConfig,
                                             int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
