/*
 * Video analytics of bank halls and cash machines: what is looked at, and what counts as abnormal.
 *
 * Values, thresholds and times mean what the device makes of them. The first field of each structure is the device's.
 */
#ifndef QVNET_ANALYTICS_SCENES_H
#define QVNET_ANALYTICS_SCENES_H

#include <stdint.h>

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

#endif
