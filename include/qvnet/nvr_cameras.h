/*
 * What a recorder knows of the cameras on its network channels: formats, rights, PTZ ranges, alarms and pictures.
 *
 * Entry i of a list belongs to channel i. Where its nError isn't 0 the entry is zeroed by reading and left out by
 * writing.
 */
#ifndef QVNET_NVR_CAMERAS_H
#define QVNET_NVR_CAMERAS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_NVR_CAPTURE_ITEM {
    int32_t nCompress;
    uint32_t nWidth;
    uint32_t nHeight;
    uint32_t nMaxFps;
    uint32_t nMaxRate;
} QVNET_NVR_CAPTURE_ITEM;

typedef struct QVNET_NVR_CAPTURE_CAPS {
    uint32_t nItemCount; /* as the recorder says, also above 32 */
    QVNET_NVR_CAPTURE_ITEM item[32];
} QVNET_NVR_CAPTURE_CAPS;

typedef struct QVNET_NVR_CAPTURE_OPTION {
    uint32_t nSize;
    uint32_t nValidNum; /* channels; as the recorder says, also above 32 */
    uint8_t byReserved[4];
    int32_t nError[32];
    QVNET_NVR_CAPTURE_CAPS capture[32];
} QVNET_NVR_CAPTURE_OPTION;

typedef struct QVNET_NVR_CAPTURE_FORMAT_ITEM {
    uint32_t nCompress;
    uint32_t nWidth;
    uint32_t nHeight;
    uint32_t nFps;
    uint32_t nGop; /* the interval of key frames; 50 when the recorder doesn't say */
    uint32_t nQuality;
    uint32_t nRateCtrl;
    uint32_t nRate;
} QVNET_NVR_CAPTURE_FORMAT_ITEM;

typedef struct QVNET_NVR_CAPTURE_FORMAT {
    uint32_t nSize;
    uint32_t nValidNum; /* channels; as the recorder says, also above 32 */
    uint32_t nStreamType;
    int32_t nError[32];
    QVNET_NVR_CAPTURE_FORMAT_ITEM capture[32];
} QVNET_NVR_CAPTURE_FORMAT;

typedef struct QVNET_NVR_CHANNEL_PRIVILEGES {
    uint32_t nSize;
    uint32_t nMode;
    uint32_t nModeNum;
    uint8_t byReserved1[4];
    uint64_t nPrivileges; /* a bit for each right */
    uint8_t byReserved2[8];
} QVNET_NVR_CHANNEL_PRIVILEGES;

typedef struct QVNET_NVR_PTZ_PARAM {
    int32_t nSize;
    int32_t nChannel;
    int32_t minPreset;
    int32_t maxPreset;
    int32_t minTour;
    int32_t maxTour;
    int32_t minPattern;
    int32_t maxPattern;
} QVNET_NVR_PTZ_PARAM;

typedef struct QVNET_NVR_EXTERNAL_ALARM_ITEM {
    uint32_t nMixedChannel;         /* of the recorder */
    uint32_t nRemoteAlarmInChannel; /* the camera's alarm input */
    uint8_t byReserved[32];
} QVNET_NVR_EXTERNAL_ALARM_ITEM;

typedef struct QVNET_NVR_EXTERNAL_ALARM {
    uint32_t nSize;
    uint32_t nValidNum; /* entries in use; as the recorder says, also above 32 */
    QVNET_NVR_EXTERNAL_ALARM_ITEM alarmCfg[32];
} QVNET_NVR_EXTERNAL_ALARM;

typedef struct QVNET_NVR_SNAP_FORMAT {
    uint32_t nWidth;
    uint32_t nHeight;
    uint32_t nQuality;
    uint32_t nFps;
} QVNET_NVR_SNAP_FORMAT;

typedef struct QVNET_NVR_CHANNEL_SNAP_ITEM {
    QVNET_NVR_SNAP_FORMAT format[2];
} QVNET_NVR_CHANNEL_SNAP_ITEM;

typedef struct QVNET_NVR_CHANNEL_SNAP {
    uint32_t nSize;
    uint32_t nValidNum; /* channels; as the recorder says, also above 32 */
    QVNET_NVR_CHANNEL_SNAP_ITEM snap[32];
} QVNET_NVR_CHANNEL_SNAP;

/* The picture of a camera, in the recorder's codes. */
typedef struct QVNET_NVR_VIDEO_PARAM_ITEM {
    uint8_t byReserved1[4];
    int32_t nCmd;
    int32_t nLens;
    int32_t nShutter;
    int32_t nAgc;
    int32_t nSenseup;
    int32_t nBrightness;
    int32_t nAcce;
    int32_t nDefog;
    int32_t nBackLight;
    int32_t nWhiteBal;
    int32_t nDayNight;
    int32_t nTwoDNR;
    int32_t nThreeDNR;
    int32_t nTdLevel;
    int32_t nMirror;
    int32_t nSharpness;
    int32_t nSharpnessLevel;
    int32_t nLlsc;
    int32_t nNorP;
    uint8_t byReserved2[12];
    int32_t nContrast;
    uint8_t byReserved3[12];
    int32_t nSaturation;
    int32_t nHue;
    uint8_t byReserved4[60];
} QVNET_NVR_VIDEO_PARAM_ITEM;

typedef struct QVNET_NVR_VIDEO_PARAM {
    int32_t nSize;
    int32_t nValidNum; /* channels; as the recorder says, also above 32 */
    int32_t nError[32];
    QVNET_NVR_VIDEO_PARAM_ITEM videoParam[32];
} QVNET_NVR_VIDEO_PARAM;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Reads the formats that each camera offers for a stream. */
QVNET_API int32_t QVNET_GetNetChCaptureOption(int32_t lLoginID, QVNET_NVR_CAPTURE_OPTION* pInfo, int32_t nStreamType);

/* The format that each camera uses for a stream. Writing may take 8 seconds. */
QVNET_API int32_t QVNET_GetNetChCaptureFormat(int32_t lLoginID, QVNET_NVR_CAPTURE_FORMAT* pConfig, int32_t nStreamType);
QVNET_API int32_t QVNET_SetNetChCaptureFormat(int32_t lLoginID, const QVNET_NVR_CAPTURE_FORMAT* pConfig,
                                              int32_t nStreamType);

/* Reads the rights that the recorder has on a camera. */
QVNET_API int32_t QVNET_GetNetChPrivileges(int32_t lLoginID, QVNET_NVR_CHANNEL_PRIVILEGES* pInfo, int32_t nChannel,
                                           int32_t nType);

/* Reads which numbers a camera's presets, tours and patterns may have. */
QVNET_API int32_t QVNET_NVR_GetNetPtzParam(int32_t lLoginID, QVNET_NVR_PTZ_PARAM* pInfo, int32_t nChannel);

/* Which alarm inputs of cameras the recorder takes as its own. */
QVNET_API int32_t QVNET_GetNetChExternalAlarm(int32_t lLoginID, QVNET_NVR_EXTERNAL_ALARM* pConfig);
QVNET_API int32_t QVNET_SetNetChExternalAlarm(int32_t lLoginID, const QVNET_NVR_EXTERNAL_ALARM* pConfig);

/* The two formats of each camera's snapshots. */
QVNET_API int32_t QVNET_GetNetChSnap(int32_t lLoginID, QVNET_NVR_CHANNEL_SNAP* pConfig);
QVNET_API int32_t QVNET_SetNetChSnap(int32_t lLoginID, const QVNET_NVR_CHANNEL_SNAP* pConfig);

/* The picture of each camera. */
QVNET_API int32_t QVNET_GetVideoParam(int32_t lLoginID, QVNET_NVR_VIDEO_PARAM* pConfig);
QVNET_API int32_t QVNET_SetVideoParam(int32_t lLoginID, const QVNET_NVR_VIDEO_PARAM* pConfig);

#ifdef __cplusplus
}
#endif

#endif
