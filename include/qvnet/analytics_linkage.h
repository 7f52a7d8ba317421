/* What an alarm of the video analytics sets off, and when it is armed. */
#ifndef QVNET_ANALYTICS_LINKAGE_H
#define QVNET_ANALYTICS_LINKAGE_H

#include <stdint.h>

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

#endif
