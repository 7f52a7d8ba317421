/*
 * Devices that play files on their HDMI output and take video from SDI inputs.
 *
 * A file name of the device that doesn't fit its field reads as empty.
 */
#ifndef QVNET_VIDEO_PORTS_H
#define QVNET_VIDEO_PORTS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What is played during a part of each day. */
typedef struct QVNET_HDMI_PLAY_TABLE {
    char filename[32][128]; /* an empty name is a free place */
    int32_t iStartHour;
    int32_t iStartMin;
    int32_t iStopHour;
    int32_t iStopMin;
} QVNET_HDMI_PLAY_TABLE;

typedef struct QVNET_HDMI_PLAY_TIME {
    QVNET_HDMI_PLAY_TABLE hdmi_table[12];
} QVNET_HDMI_PLAY_TIME;

typedef struct QVNET_HDMI_FORCE_PLAY {
    char filename[128];
    int32_t delay;
} QVNET_HDMI_FORCE_PLAY;

typedef struct QVNET_HDMI_PLAY_PROGRESS {
    char filename[128];
    float progress;
} QVNET_HDMI_PLAY_PROGRESS;

typedef struct QVNET_SDI_INFO {
    int32_t nEnable;
    int32_t nResolution;
    int32_t nMaxRate;
} QVNET_SDI_INFO;

typedef struct QVNET_SDI_STATE {
    int32_t nSize;
    int32_t nChannelNum; /* as the device says, also above 32 */
    QVNET_SDI_INFO sdiInfo[32];
} QVNET_SDI_STATE;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* What is played when. All tables travel, with all their places. */
QVNET_API int32_t QVNET_GetHdmiPlayTime(int32_t lLoginID, QVNET_HDMI_PLAY_TIME* pConfig);
QVNET_API int32_t QVNET_SetHdmiPlayTime(int32_t lLoginID, const QVNET_HDMI_PLAY_TIME* pConfig);

/* Plays a file whatever the tables say. */
QVNET_API int32_t QVNET_Hdmi_ForcePlay(int32_t lLoginID, const QVNET_HDMI_FORCE_PLAY* pCommand);

/* Reads what is playing, and how far it has come. */
QVNET_API int32_t QVNET_QueryPlayProgress(int32_t lLoginID, QVNET_HDMI_PLAY_PROGRESS* pInfo);

/* Reads the state of the SDI inputs. */
QVNET_API int32_t QVNET_GetSdiState(int32_t lLoginID, QVNET_SDI_STATE* pInfo);

#ifdef __cplusplus
}
#endif

#endif
