/*
 * Video analytics of bank halls and cash machines: what is looked at, and what counts as abnormal.
 *
 * Values, thresholds and times mean what the device makes of them. The first field of each structure is the device's.
 */
#ifndef QVNET_ANALYTICS_SCENES_H
#define QVNET_ANALYTICS_SCENES_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A region of the picture. */
typedef struct QVNET_IVA_DETECT_AREA {
    uint32_t point[20]; /* x in the high 16 bits, y in the low ones */
    int16_t pointNum;   /* points in use */
    uint8_t byReserved[2];
    int32_t regionType;
} QVNET_IVA_DETECT_AREA;

/* Regions that are left out. */
typedef struct QVNET_IVA_BZS_AREAS {
    int32_t size;
    int32_t areaNum;
    QVNET_IVA_DETECT_AREA detectArea[10];
} QVNET_IVA_BZS_AREAS;

typedef struct QVNET_IVA_SSB_AREAS {
    int32_t size;
    int32_t areaNum; /* regions in use */
    QVNET_IVA_DETECT_AREA detectArea[20];
} QVNET_IVA_SSB_AREAS;

/* --- The perimeter of a bank (BZS) ------------------------------------------------------------------------------ */

typedef struct QVNET_IVA_BZS_BASIC_SET {
    int32_t nSize;
    int32_t nWidth;
    int32_t nHeight;
    int32_t nForegroundTh;
    QVNET_IVA_BZS_AREAS pPolygonNoProc; /* all ten travel; the first one is always set to the whole picture */
    int32_t nObjHeight;
    int32_t bImgTransform;
    float fTransformParam[9];    /* one value: the last one is set, and all are read from it */
    float fTransformParamInv[9]; /* the same */
} QVNET_IVA_BZS_BASIC_SET;

/* --- Bank halls and rooms (SSB) --------------------------------------------------------------------------------- */

typedef struct QVNET_IVA_SSB_HALL_FUNC {
    int32_t nSize;
    int32_t nWidth;
    int32_t nHeight;
    int32_t nForegroundTh;
    QVNET_IVA_SSB_AREAS PolygonNoProc;
    int32_t nObjHeight;
    int32_t bImgTransform;
    float fTransformParam[9];    /* one value: the last one is set, and all are read from it */
    float fTransformParamInv[9]; /* the same */
} QVNET_IVA_SSB_HALL_FUNC;

typedef struct QVNET_IVA_SSB_HALL_ABNORMAL {
    int32_t nSize;
    int32_t nCmd;
    int32_t nMinSizeWidthHeight;
    int32_t nMaxRectArea;
    int32_t nMinForegroundArea;
    int32_t nThresholdTime;
    int32_t nTotaolDisLingering;
    int32_t nTotalStayingTime;
    int32_t nTotalStayInterval;
    int32_t nGatherNum;
    int32_t nWarningInterval;
    int32_t nTotalMultiPeoTime;
    int32_t nTotalFellTime;
    int32_t nStatAtmSideTime;
    int32_t nIntervalAlarm;
    int32_t nInForbiddenAreaTime;
    int32_t nTotalFightingTime;
    int32_t nIntervalFighting;
    int32_t nFightThInFrame;
    int32_t nFightThInFramePixel;
    int32_t bBottomRule;
    int32_t bHeightChangeRule;
    int32_t nFrameGrayChangeTh;
    int32_t bUnused;
    uint8_t byReserved[28];
} QVNET_IVA_SSB_HALL_ABNORMAL;

typedef struct QVNET_IVA_SSB_ROOM_FUNC {
    int32_t nSize;
    QVNET_IVA_SSB_AREAS PolygonNoProc;
    int32_t nThFg;
    int32_t nThArea;
    int32_t nWarningInterval;
    int32_t nNoProcess;
} QVNET_IVA_SSB_ROOM_FUNC;

/* --- All scenes ------------------------------------------------------------------------------------------------- */

/* Whether an alarm type is on. */
typedef struct QVNET_IVA_ALARM_ENABLE {
    int32_t size;
    int32_t nType;
    int32_t nSubType;
    int32_t atmAlarmEnable;
} QVNET_IVA_ALARM_ENABLE;

/* When the camera itself is in trouble: what is noticed, and how easily. */
typedef struct QVNET_IVA_CAMERA_ABNORMAL {
    int32_t nSize;
    int32_t bDetectBright;
    int32_t bDetectNoSignal;
    int32_t bDetectBlock;
    int32_t bDetectColor;
    int32_t bDetectBlur;
    int32_t bDetectNoise;
    int32_t nBrightSensitivity;
    int32_t nNoSignalSensitivity;
    int32_t nBlockSensitivity;
    int32_t nColorSensitivity;
    int32_t nBlurSensitivity;
    int32_t nNoiseSensitivity;
    int32_t nAlarmDurationTh;
    int32_t nBrightTh;
} QVNET_IVA_CAMERA_ABNORMAL;

/*
 * The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none, which is what the
 * functions without that argument use.
 */

/* Whether an alarm type is on. */
QVNET_API int32_t QVNET_IVA_GetAlarmEnable(int32_t lLoginID, QVNET_IVA_ALARM_ENABLE* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetAlarmEnable(int32_t lLoginID, const QVNET_IVA_ALARM_ENABLE* pConfig, int32_t nChannel);

/* --- The perimeter of a bank (BZS) ------------------------------------------------------------------------------ */

/* The size of the picture, the regions that are left out, and how objects are told from the background. */
QVNET_API int32_t QVNET_IVA_GetBZSBasicSet(int32_t lLoginID, QVNET_IVA_BZS_BASIC_SET* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSBasicSet(int32_t lLoginID, const QVNET_IVA_BZS_BASIC_SET* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSBasicSetV2(int32_t lLoginID, QVNET_IVA_BZS_BASIC_SET* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSBasicSetV2(int32_t lLoginID, const QVNET_IVA_BZS_BASIC_SET* pConfig,
                                             int32_t nChannel);

/* Which troubles of the camera are noticed. */
QVNET_API int32_t QVNET_IVA_GetBZSCameraAbnormal(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSCameraAbnormal(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSCameraAbnormalV2(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                   int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSCameraAbnormalV2(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                   int32_t nChannel);

/* --- Bank halls and rooms (SSB) --------------------------------------------------------------------------------- */

/* A hall: the size of the picture, the regions that are left out, and how objects are told from the background. */
QVNET_API int32_t QVNET_IVA_GetSSBHallFunc(int32_t lLoginID, QVNET_IVA_SSB_HALL_FUNC* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBHallFunc(int32_t lLoginID, const QVNET_IVA_SSB_HALL_FUNC* pConfig, int32_t nChannel);

/* What counts as abnormal in a hall: lingering, gathering, falling, fighting. */
QVNET_API int32_t QVNET_IVA_GetSSBHallAbnormal(int32_t lLoginID, QVNET_IVA_SSB_HALL_ABNORMAL* pConfig,
                                               int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBHallAbnormal(int32_t lLoginID, const QVNET_IVA_SSB_HALL_ABNORMAL* pConfig,
                                               int32_t nChannel);

/* A room: the regions that are left out, and its thresholds. */
QVNET_API int32_t QVNET_IVA_GetSSBRoomFunc(int32_t lLoginID, QVNET_IVA_SSB_ROOM_FUNC* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBRoomFunc(int32_t lLoginID, const QVNET_IVA_SSB_ROOM_FUNC* pConfig, int32_t nChannel);

/* Which troubles of the camera are noticed. */
QVNET_API int32_t QVNET_IVA_GetSSBCameraAbnormal(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                 int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBCameraAbnormal(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                 int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
