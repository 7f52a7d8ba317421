/* What an alarm of the video analytics sets off, and when it is armed. */
#ifndef QVNET_ANALYTICS_LINKAGE_H
#define QVNET_ANALYTICS_LINKAGE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct ALARMASSC_CFG {
    int32_t size;
    int32_t bVoice;      /* a sound */
    int32_t bAlarmOutEn; /* alarm outputs */
    int32_t dwAlarmOut;  /* a bit for each of them */
    int32_t iAOLatch;    /* how long they stay on */
    int32_t iRecLatch;   /* how long the device goes on recording */
    uint8_t asschn[4];   /* further channels */
    int32_t bFtp;
    int32_t bMail;
} ALARMASSC_CFG;

/* The same for the device's general-purpose input, which knows neither FTP nor mail. */
typedef struct ATM_GPI_ALARMASSC_CFG {
    int32_t enable;
    int32_t polarity;
    ALARMASSC_CFG assc; /* without bFtp and bMail */
} ATM_GPI_ALARMASSC_CFG;

typedef struct WORKSHEET_SECTION {
    uint32_t en; /* 0: the section is off */
    int32_t startHour;
    int32_t startMinute;
    int32_t startSecond;
    int32_t endHour;
    int32_t endMinute;
    int32_t endSecond;
} WORKSHEET_SECTION;

typedef struct ALARMWORKSHEET_CFG {
    WORKSHEET_SECTION sec[7][6]; /* six sections for each day */
} ALARMWORKSHEET_CFG;

/* When the device speaks, and how often. */
typedef struct ATM_AUDIOWORKSHEET_CFG {
    int32_t iInterval;
    WORKSHEET_SECTION sec[7][6];
} ATM_AUDIOWORKSHEET_CFG;

/*
 * The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none, which is what the
 * functions without that argument use.
 */

/*
 * Each alarm type has its own. Types belong to scenes: 51 number plates, 61 to 63 crowds, 71 to 83 bank halls, 101 to
 * 114 perimeters, 131 to 133 faces, all others cash machines.
 */
QVNET_API int32_t QVNET_IVA_GetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, ALARMASSC_CFG* pConfig,
                                         int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, const ALARMASSC_CFG* pConfig,
                                         int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetWorkSheet(int32_t lLoginID, int32_t nAlarmType, ALARMWORKSHEET_CFG* pConfig,
                                         int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ALARMWORKSHEET_CFG* pConfig,
                                         int32_t nChannel);

/* When the device speaks. */
QVNET_API int32_t QVNET_IVA_GetAudioWorkSheet(int32_t lLoginID, int32_t nAlarmType, ATM_AUDIOWORKSHEET_CFG* pConfig,
                                              int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetAudioWorkSheet(int32_t lLoginID, int32_t nAlarmType,
                                              const ATM_AUDIOWORKSHEET_CFG* pConfig, int32_t nChannel);

/* The general-purpose input of a cash machine's device. */
QVNET_API int32_t QVNET_IVA_GetGpiAssc(int32_t lLoginID, ATM_GPI_ALARMASSC_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetGpiAssc(int32_t lLoginID, const ATM_GPI_ALARMASSC_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetGpiWorkSheet(int32_t lLoginID, ALARMWORKSHEET_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetGpiWorkSheet(int32_t lLoginID, const ALARMWORKSHEET_CFG* pConfig, int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
