/*
 * The records in which a device describes an alarm of its video analytics, as it reports and stores them. All begin
 * alike; what follows is passed on as the device wrote it.
 */
#ifndef QVNET_ANALYTICS_RECORDS_H
#define QVNET_ANALYTICS_RECORDS_H

#include <stdint.h>

typedef struct IVA_RECORD_HEAD {
    uint32_t dwSize; /* for a listener: of the whole alarm, with its pictures */
    uint32_t dwAlarmID;
    uint32_t dwTime; /* year - 2000, month, day, hour, minute, second in 6, 4, 5, 5, 6 and 6 bits from the top */
    uint16_t wAlarmType;
    uint8_t byReserved;
    uint8_t byPicNum; /* pictures that belong to the alarm */
} IVA_RECORD_HEAD;

/* Cash machines (types 26 to 50), bank halls (71 to 100), perimeters (101 to 130) and faces (131 to 150). */
typedef struct IVA_SCENE_RECORD {
    IVA_RECORD_HEAD head;
    uint8_t byData[284];
} IVA_SCENE_RECORD;

/* Number plates: types 51 to 54. */
typedef struct IVA_PLATE_RECORD {
    IVA_RECORD_HEAD head;
    uint8_t byData[376];
} IVA_PLATE_RECORD;

/* Parking: type 55. */
typedef struct IVA_PARKING_RECORD {
    IVA_RECORD_HEAD head;
    uint8_t byData[316];
} IVA_PARKING_RECORD;

/* Counts of people: types 61 to 70. */
typedef struct IVA_STAFF_RECORD {
    IVA_RECORD_HEAD head;
    uint8_t byData[824];
} IVA_STAFF_RECORD;

/* Recorders with analytics of their own: type 151. */
typedef struct IVA_DVR_RECORD {
    IVA_RECORD_HEAD head;
    uint8_t byData[636];
} IVA_DVR_RECORD;

#endif
