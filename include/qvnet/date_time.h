/* A date and a time of day, in the local time of the device. */
#ifndef QVNET_DATE_TIME_H
#define QVNET_DATE_TIME_H

#include <stdint.h>

typedef struct DateTime {
    uint32_t dwYear;  /* in full, such as 2024 */
    uint32_t dwMonth; /* 1 to 12 */
    uint32_t dwDay;
    uint32_t dwHour;
    uint32_t dwMinute;
    uint32_t dwSecond;
} DateTime;

#endif
