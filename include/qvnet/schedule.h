/* A weekly schedule, as recordings, alarms and events have one. */
#ifndef QVNET_SCHEDULE_H
#define QVNET_SCHEDULE_H

#include <stdint.h>

/* A period of a day. */
typedef struct QVNET_TSECT {
    uint32_t dwFlags; /* what it is for, a bit for each kind; 0: the period is off */
    int32_t iBeginHour;
    int32_t iBeginMin;
    int32_t iBeginSec;
    int32_t iEndHour;
    int32_t iEndMin;
    int32_t iEndSec;
} QVNET_TSECT;

typedef struct QVNET_SCHEDULE {
    QVNET_TSECT stSect[7][6]; /* six periods for each day, the days in the device's order */
} QVNET_SCHEDULE;

#endif
