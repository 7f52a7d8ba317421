/* The events of a device and its audio detection: when they count, and what the device does then. */
#ifndef QVNET_EVENT_CONFIG_H
#define QVNET_EVENT_CONFIG_H

#include <stdint.h>

#include "qvnet/event_handler.h"
#include "qvnet/schedule.h"

typedef struct QVNET_EVENT_TEXT {
    char szText1[64];
    char szText2[96];
} QVNET_EVENT_TEXT;

typedef struct QVNET_EVENT_ENTRY {
    uint32_t dwValueA;
    char szTextA[64];
    uint32_t dwValueB;
    uint32_t dwValueC;
    char szTextB[64];
    uint32_t dwValueD;
    uint32_t dwValueE;
    uint32_t dwValueF;
    uint32_t dwValueG;
    uint8_t byReserved[128];
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;      /* read only: the bits that dwActionMask may have */
    QVNET_EVENT_HANDLER stuHandler; /* without dwParamH */
} QVNET_EVENT_ENTRY;

/* A set changes no more entries than its counts say, or all when a count is 0, and no more than the device has. */
typedef struct QVNET_EVENT_CFG {
    uint32_t dwSize; /* of this structure */
    uint8_t byEventCount;
    uint8_t byListACount;
    QVNET_EVENT_TEXT stListA[16];
    uint8_t byListBCount;
    QVNET_EVENT_TEXT stListB[16];
    uint8_t byReserved1;
    QVNET_EVENT_ENTRY stEvent[16];
    uint8_t byReserved2[256];
} QVNET_EVENT_CFG;

typedef struct QVNET_AUDIO_DETECT_ENTRY {
    uint32_t dwParam1;
    uint32_t dwParam2;
    uint32_t dwParam3;
    uint8_t byReserved[128];
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;      /* read only: the bits that dwActionMask may have */
    QVNET_EVENT_HANDLER stuHandler; /* without dwParamH */
} QVNET_AUDIO_DETECT_ENTRY;

/* The schedules are those of the channels' alarms of command 59: a change to one of the two shows in both. */
typedef struct QVNET_AUDIO_DETECT_CFG {
    uint32_t dwSize;  /* of this structure */
    uint32_t dwCount; /* the sources of sound, as in QVNET_EVENT_CFG */
    QVNET_AUDIO_DETECT_ENTRY stEntry[16];
    uint8_t byReserved[256];
} QVNET_AUDIO_DETECT_CFG;

#endif
