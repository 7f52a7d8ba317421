/*
 * The video outputs of a wall, and the screens that are composed of them.
 *
 * The functions return 1 or 0; a refusal of the device leaves QVNET_ERROR_FAILED. A wait must be above 0, and holds for
 * each question to the device. A count that exceeds its array is taken as the size of the array.
 */
#ifndef QVNET_DECODER_OUTPUTS_H
#define QVNET_DECODER_OUTPUTS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct NVD_DISPLAY_MODE {
    int32_t nWidth;
    int32_t nHeight;
    int32_t nBPP; /* bits per pixel */
    int32_t nRefreshRate;
    int32_t nScan; /* 0 progressive, 1 interlaced */
    uint8_t byReserved[32];
} NVD_DISPLAY_MODE;

/* What is shown behind the windows. */
typedef struct NVD_BACKGROUND {
    char szBmpName[240];
    uint8_t byColor[4];
} NVD_BACKGROUND;

enum { QVNET_VIDEO_OUT_UNKNOWN = 0, QVNET_VIDEO_OUT_CONNECTED = 1, QVNET_VIDEO_OUT_NOT_CONNECTED = 2 };

typedef struct NVD_VIDEO_OUT_INFO {
    int32_t nStatus; /* QVNET_VIDEO_OUT_...; only read */
    char szVideoOutID[48];
    char szName[128];
    int32_t nMargin[4];
    int32_t nBrightness;
    int32_t nContrast;
    int32_t nSaturation;
    int32_t nHue;
    uint8_t byReserved1[76];
    NVD_BACKGROUND stBackground;
    uint8_t byReserved2[64];
    NVD_DISPLAY_MODE stMode;
    NVD_DISPLAY_MODE stSupportedMode[16]; /* only read; unused entries are all zeros */
    uint8_t byReserved3[128];
} NVD_VIDEO_OUT_INFO;

typedef struct NVD_VIDEO_OUT_LIST {
    int32_t nCount;
    NVD_VIDEO_OUT_INFO stOutput[128];
    uint8_t byReserved[128];
} NVD_VIDEO_OUT_LIST;

typedef struct NVD_SCREEN_OUTPUT {
    char szVideoOutID[48];
    int32_t nRect[4]; /* its place in the screen */
    uint8_t byReserved[64];
} NVD_SCREEN_OUTPUT;

/* Outputs that are shown as one screen. */
typedef struct NVD_COMPOSITE_SCREEN {
    char szCompositeID[48];
    char szName[128];
    int32_t nRect[4]; /* its place on the wall */
    NVD_BACKGROUND stBackground;
    int32_t nOutputNum;
    NVD_SCREEN_OUTPUT stOutput[128];
    uint8_t byReserved[192];
} NVD_COMPOSITE_SCREEN;

typedef struct NVD_MONITOR_WALL {
    char szName[128];
    uint8_t byReserved[128];
    int32_t nScreenNum;
    NVD_COMPOSITE_SCREEN stScreen[32];
} NVD_MONITOR_WALL;

/*
 * The outputs with their settings, states and modes. Only the settings must be had for a success: without the states
 * they are unknown, and an output whose modes can't be had counts as not connected.
 */
QVNET_API int32_t QVNET_NVD_GetVideoOutCfg(int32_t lLoginID, NVD_VIDEO_OUT_LIST* pList, int32_t nWait);

/*
 * Changes the outputs of the list that the device has, found by their ids, where they differ from what it has. All else
 * stays as it is, and several threads may change outputs at the same time, if they share the login.
 */
QVNET_API int32_t QVNET_NVD_SetVideoOutCfg(int32_t lLoginID, const NVD_VIDEO_OUT_LIST* pList, int32_t nWait);

/* Shows the name of an output on its monitor, or with 0 hides it. A null id names no single output. */
QVNET_API int32_t QVNET_NVD_VideoOutShowName(int32_t lLoginID, const char* szVideoOutID, int32_t bShow);

/* The screens of the wall. nIndex isn't used. */
QVNET_API int32_t QVNET_NVD_GetMatrixCfg(int32_t lLoginID, int32_t nIndex, NVD_MONITOR_WALL* pWall, int32_t nWait);
QVNET_API int32_t QVNET_NVD_SetMatrixCfg(int32_t lLoginID, int32_t nIndex, const NVD_MONITOR_WALL* pWall,
                                         int32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
