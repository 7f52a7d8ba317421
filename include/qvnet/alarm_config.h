/*
 * The alarms of a device: which are on, when they count, and what the device does then. They go by the numbers under
 * which devices keep them:
 *
 *     243, 244              one for each alarm input
 *     246, 247, 248         one for each channel; 246 watches the cells of a grid over the picture
 *     249, 250, 251, 252    of the whole device, without a schedule
 *
 * QVNET_ALARM_CFG holds all of these. The smaller structures hold one kind each and reach further: all inputs and
 * channels, and 32 alarm outputs. They need a device that keeps its handlers in the wide form, and carry as many
 * channels and outputs as it has, and 16 links.
 *
 * dwSupportActions is read only everywhere: the bits that dwActionMask may have.
 */
#ifndef QVNET_ALARM_CONFIG_H
#define QVNET_ALARM_CONFIG_H

#include <stdint.h>

#include "qvnet/event_handler.h"
#include "qvnet/schedule.h"

/* --- All alarms at once ----------------------------------------------------------------------------------------- */

/* The switch is byValue1 for the alarms of inputs and byValue0 for all others; 248 and 249 have no second value. */
typedef struct QVNET_ALARM_ENTRY {
    uint8_t byValue0;
    uint8_t byValue1;
    uint8_t byReserved[2];
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER stuHandler;
} QVNET_ALARM_ENTRY;

typedef struct QVNET_REGION_ALARM_ENTRY {
    uint8_t byEnable;
    uint8_t byReserved;
    uint16_t wLevel;
    uint16_t wRows; /* of the device's grid, at most 32 each; a set changes no cell outside them */
    uint16_t wCols;
    uint8_t abyRegion[32][32]; /* by row and column; other than 0 for a cell that is watched */
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER stuHandler;
} QVNET_REGION_ALARM_ENTRY;

typedef struct QVNET_ALARM_SECTION_252 {
    uint8_t byEnable;
    uint8_t byReserved[3];
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER stuHandler;
} QVNET_ALARM_SECTION_252;

/*
 * The alarms of inputs travel only when the device has inputs and the user the right "AlarmConfig", those of channels
 * only with the right "VideoConfig". A set that fails leaves written what it has written so far.
 *
 * Sections of inputs that a get couldn't read are all zeros but for a mark in byReserved, and a set leaves these inputs
 * as they are. To clear them, set the mark to 0, too.
 *
 * No count says how many entries are in use, and a set changes as many as the device has. A structure that comes from a
 * device with fewer inputs or channels switches off the others' alarms and empties their schedules: get first, and
 * change what you got.
 */
typedef struct QVNET_ALARM_CFG {
    uint32_t dwSize; /* of this structure */
    QVNET_ALARM_ENTRY stAlarm243[32];
    QVNET_ALARM_ENTRY stAlarm244[32]; /* without dwParamH */
    QVNET_REGION_ALARM_ENTRY stAlarm246[32];
    QVNET_ALARM_ENTRY stAlarm248[32];
    QVNET_ALARM_ENTRY stAlarm247[32];
    QVNET_ALARM_ENTRY stAlarm251[3]; /* 249, 251 and 250. In the first, byAlarmOutEx follows byAlarmOut */
    QVNET_ALARM_SECTION_252 stAlarm252;
} QVNET_ALARM_CFG;

/* --- One kind at a time ----------------------------------------------------------------------------------------- */

/*
 * Of an input or a channel; needs the right "AlarmConfig". Those from number 32 on can be set only together with all
 * others. Devices with a QVNET_DEVSTATE_PROTOCOL_VERSION of 2 or less have no alarm 244, no schedules, and
 * few of a handler's fields.
 */
typedef struct QVNET_ALARM_CHANNEL_CFG {
    uint8_t byValue0; /* as in QVNET_ALARM_ENTRY */
    uint8_t byValue1;
    uint8_t byReserved[2];
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER_WIDE stuHandler;
} QVNET_ALARM_CHANNEL_CFG;

/* The same for alarm 246; see QVNET_REGION_ALARM_ENTRY. */
typedef struct QVNET_REGION_CHANNEL_CFG {
    uint8_t byEnable;
    uint8_t byReserved;
    uint16_t wLevel;
    uint16_t wRows;
    uint16_t wCols;
    uint8_t abyRegion[32][32];
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER_WIDE stuHandler;
} QVNET_REGION_CHANNEL_CFG;

typedef struct QVNET_ALARM_CFG_249_251 {
    QVNET_ALARM_CHANNEL_CFG stEntry[3]; /* as stAlarm251 of QVNET_ALARM_CFG */
} QVNET_ALARM_CFG_249_251;

typedef struct QVNET_ALARM_CFG_252 {
    uint8_t byEnable;
    uint8_t byReserved[3];
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER_WIDE stuHandler;
} QVNET_ALARM_CFG_252;

/* --- Alarms that QVNET_ALARM_CFG doesn't hold ------------------------------------------------------------------- */

typedef struct QVNET_ALARM_CFG_257_ENTRY {
    uint32_t dwEnable;
    uint8_t byReserved[20];
    QVNET_SCHEDULE stuSchedule;
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER stuHandler; /* without dwParamH */
} QVNET_ALARM_CFG_257_ENTRY;

/* Alarm 257 or 258 of the first 16 channels. */
typedef struct QVNET_ALARM_CFG_257 {
    uint32_t dwCount; /* the entries that were read, or that are to be changed: then at least 1 */
    QVNET_ALARM_CFG_257_ENTRY stEntry[32];
} QVNET_ALARM_CFG_257;

typedef struct QVNET_ALARM_ACTIONS {
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER stuHandler;
} QVNET_ALARM_ACTIONS;

/* One of the eight entries of alarm 245. */
typedef struct QVNET_ALARM_CFG_245 {
    uint32_t dwValue1;
    uint32_t dwValue2;
    uint8_t byValues[64];   /* the first 32 travel; the others are read as 0xFF */
    uint32_t dwValuesCount; /* read only: 8 */
    QVNET_SCHEDULE stuSchedule;
    QVNET_ALARM_ACTIONS stHandler[16]; /* the first 8 travel, without byParamC to dwParamH */
    uint32_t dwHandlerCount;           /* read only: 8 */
    uint8_t byReserved[120];
} QVNET_ALARM_CFG_245;

typedef struct QVNET_ALARM_CFG_259 {
    uint32_t dwEnable;
    uint32_t dwSupportActions;
    QVNET_EVENT_HANDLER stuHandler;
    uint8_t byReserved[1200];
} QVNET_ALARM_CFG_259;

/* As many entries travel as the device has sources of this alarm; dwSupportActions is 0 in the others. */
typedef struct QVNET_ALARM_CFG_260 {
    uint32_t dwEnable[32];
    QVNET_ALARM_ACTIONS stEntry[32];
    uint8_t byReserved[300];
} QVNET_ALARM_CFG_260;

/* A channel's block of type 45, byte for byte as the device keeps it. */
typedef struct QVNET_CFG_45 {
    uint32_t dwSize; /* whatever the device has there; after a get that has failed, the size of this structure */
    uint8_t byData1[36];
    uint32_t dwChannel; /* where a set goes, whatever its channel argument */
    uint8_t byData2[2728];
} QVNET_CFG_45;

#endif
