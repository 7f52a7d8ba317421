/*
 * The picture of a camera: exposure, colour, noise and the like.
 *
 * All values are the device's own codes.
 */
#ifndef QVNET_CAMERA_IMAGE_H
#define QVNET_CAMERA_IMAGE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct HDIPC_VIDEO_PARAM_CFG {
    int32_t nSize;
    int32_t nCmd;
    int32_t nLens;
    int32_t nShutter;
    int32_t nAgc;     /* automatic gain */
    int32_t nSenseup; /* slow shutter */
    int32_t nBrightness;
    int32_t nAcce;
    int32_t nDefog;
    int32_t nBackLight;
    int32_t nWhiteBal;
    int32_t nDayNight;
    int32_t nTwoDNR;   /* noise reduction in two dimensions */
    int32_t nThreeDNR; /* in three */
    int32_t nTdLevel;  /* and its level */
    int32_t nMirror;
    int32_t nSharpness;
    int32_t nSharpnessLevel;
    int32_t nLlsc;
    int32_t nNorP; /* the video standard */
    int32_t nLensMode;
    int32_t nDayNightDelay;
    int32_t nDeflicker;
    int32_t nContrast;
    int32_t nColorMode;
    int32_t nDayToNight; /* thresholds of the change */
    int32_t nNightToDay;
    uint8_t byReserved1[8];
    int32_t nRgain;
    int32_t nBgain;
    int32_t nRGgain;
    int32_t nBGgain;
    int32_t nGamma;
    int32_t nExpEnable;
    int32_t nAnalogEnable;
    int32_t nAnalogValue;
    int32_t nDigitalEnable;
    int32_t nDigitalValue;
    int32_t nExposureControl;
    uint8_t byReserved2[16];
} HDIPC_VIDEO_PARAM_CFG;

typedef struct DOME_CAMERA_VIDEO_PARAM_CFG {
    uint8_t byReserved1[4];
    int32_t nWhiteBalance;
    int32_t nWideDynamic;
    int32_t nDayNight;
    int32_t nBacklight;
    int32_t nSharp;
    int32_t nBrightness;
    int32_t n3Dreduction;
    int32_t nShutter;
    int32_t nLens;
    int32_t nFocus;
    int32_t nAutoGain;
    int32_t nSaturation;
    int32_t nHue;
    int32_t nAutoFlip;
    int32_t nMirror;
    int32_t nFPS;
    int32_t nFlicker;
    int32_t nSlowShutter;
    int32_t nAutoExposureMode;
    int32_t nDigitalZoom;
    int32_t nZoom;
    int32_t nFrameNoise;
    int32_t nGainCtrl;
    int32_t nGainAdjust;
    int32_t nMenuFreeze;
    int32_t nImageStabilizer;
    int32_t nThroughFog;
    int32_t nSmartIR;
    uint8_t byReserved2[16];
} DOME_CAMERA_VIDEO_PARAM_CFG;

typedef struct DEFAULT_COLOR_INFO {
    uint8_t byReserved1[28];
    uint8_t byBrightness;
    uint8_t byContrast;
    uint8_t bySaturation;
    uint8_t byHue;
    uint8_t byGainEn; /* the gain is on */
    uint8_t byGain;
    uint8_t byReserved2[2];
} DEFAULT_COLOR_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* The picture of a high-definition IP camera. */
QVNET_API int32_t QVNET_HDIPC_GetVideoParam(int32_t lLoginID, HDIPC_VIDEO_PARAM_CFG* pConfig);
QVNET_API int32_t QVNET_HDIPC_SetVideoParam(int32_t lLoginID, const HDIPC_VIDEO_PARAM_CFG* pConfig);

/* The picture of a dome camera. */
QVNET_API int32_t QVNET_GetDomeCameraVideoParam(int32_t lLoginID, DOME_CAMERA_VIDEO_PARAM_CFG* pConfig);
QVNET_API int32_t QVNET_SetDomeCameraVideoParam(int32_t lLoginID, const DOME_CAMERA_VIDEO_PARAM_CFG* pConfig);

/* Reads the colour that a channel has by default. */
QVNET_API int32_t QVNET_GetDefaultColor(int32_t lLoginID, DEFAULT_COLOR_INFO* pInfo);

#ifdef __cplusplus
}
#endif

#endif
