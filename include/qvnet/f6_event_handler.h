/* What an F6 device does when an event happens. */
#ifndef QVNET_F6_EVENT_HANDLER_H
#define QVNET_F6_EVENT_HANDLER_H

#include <stdint.h>

#include "qvnet/schedule.h"

/* A text that the device lays over a picture. */
typedef struct EVENT_HANDLER_TITLE {
    char szText[32];
    uint8_t byReserved[88];
} EVENT_HANDLER_TITLE;

enum { QVNET_PTZ_LINK_NONE = 0, QVNET_PTZ_LINK_PRESET = 1, QVNET_PTZ_LINK_TOUR = 2, QVNET_PTZ_LINK_PATTERN = 3 };

/* What a camera does. */
typedef struct EVENT_HANDLER_PTZ_LINK {
    int32_t nTarget;
    int32_t nAction; /* QVNET_PTZ_LINK_... */
    int32_t nNumber; /* of the preset, tour or pattern */
    uint8_t byReserved[32];
} EVENT_HANDLER_PTZ_LINK;

/* Every ...Enable is 1 or 0. Of a list as many entries count as the number before it says. */
typedef struct EVENT_HANDLER_CFG {
    int32_t nDejitter;
    int32_t nAlarmHoldTime;
    QVNET_SCHEDULE stSchedule; /* when it acts; the flags of a period are 1 or 0 */
    uint8_t byReserved1[4];
    int32_t nTipEnable;
    int32_t nMessageEnable;
    uint8_t byReserved2[4];
    int32_t nBeepEnable;
    int32_t nLogEnable;
    int32_t nMMSEnable;
    uint8_t byReserved3[128];

    int32_t nRecordEnable;
    int32_t nRecordChannelNum;
    int32_t nRecordChannels[16];
    int32_t nRecordLatch;

    int32_t nVideoTitleEnable;
    int32_t nVideoTitleNum;
    EVENT_HANDLER_TITLE stVideoTitle[16];

    int32_t nAlarmOutEnable;
    int32_t nAlarmOutChannelNum;
    int32_t nAlarmOutChannels[16];
    int32_t nAlarmOutLatch;

    int32_t nExAlarmOutEnable;
    int32_t nExAlarmOutChannelNum;
    int32_t nExAlarmOutChannels[16];

    int32_t nPtzLinkEnable;
    int32_t nPtzLinkDelay;
    int32_t nPtzLinkNum;
    EVENT_HANDLER_PTZ_LINK stPtzLink[16];

    int32_t nSnapshotEnable;
    int32_t nSnapshotChannelNum;
    int32_t nSnapshotChannels[16];
    int32_t nSnapshotPeriod;
    int32_t nSnapshotTimes;
    int32_t nSnapshotTitleEnable;
    int32_t nSnapshotTitleNum;
    EVENT_HANDLER_TITLE stSnapshotTitle[16];

    int32_t nMatrixEnable;
    int32_t nMatrixChannelNum;
    int32_t nMatrixChannels[16];

    int32_t nMailEnable;
    int32_t nMailAttachment; /* 0 video, 1 picture */
    int32_t nMailMaxSize;
    int32_t nMailMaxTimeLength;

    int32_t nVoiceEnable;
    int32_t nVoiceChannelNum;
    int32_t nVoiceChannels[16];
    char szAudioFileName[256];
} EVENT_HANDLER_CFG;

#endif
