/*
 * The values and the alarms that a gateway has stored of its sensors.
 *
 * A device that doesn't speak F6 fails with QVNET_ERROR_NO_F6, one that refuses a call with QVNET_ERROR_FAILED, and one
 * that answers without opening a search with QVNET_ERROR_WRONG_ANSWER. Functions return 1 or 0 unless they say
 * otherwise. A pointer for a number may be null. Records come in pages of 32, and each page has the whole wait.
 */
#ifndef QVNET_SENSOR_HISTORY_H
#define QVNET_SENSOR_HISTORY_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/f6_event_record.h"
#include "qvnet/sensor_values.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct SENSOR_DATA_CONDITION {
    int32_t nSensorID;
    F6_DATE_TIME stStartTime; /* to the second */
    F6_DATE_TIME stEndTime;
    int32_t bByKeys;      /* not 0: the texts are words to look for; 0: they are ids of points */
    char szTexts[32][32]; /* empty ones don't count */
    int32_t nTextCount;
    uint8_t byReserved[128];
} SENSOR_DATA_CONDITION;

/*
 * Find as many records as the array holds, and tell their number. When a page fails the result is 0, and the records
 * before it are there and counted.
 */
QVNET_API int32_t QVNET_GetHistoryMeasuringValue(int32_t lLoginID, const SENSOR_DATA_CONDITION* pCondition,
                                                 SENSOR_POINT_VALUE* pValues, int32_t nCapacity, int32_t* pnCount,
                                                 uint32_t nWait);
QVNET_API int32_t QVNET_GetHistoryMeasuringAlarm(int32_t lLoginID, const SENSOR_DATA_CONDITION* pCondition,
                                                 F6_ALARM_INFO* pAlarms, int32_t nCapacity, int32_t* pnCount,
                                                 uint32_t nWait);

#define QVNET_HISTORY_VALUES 0 /* the records are SENSOR_POINT_VALUE */
#define QVNET_HISTORY_ALARMS 1 /* F6_ALARM_INFO */

/* The same in steps. Returns the handle of the search, or 0. It also ends with a logout and with a reconnection. */
QVNET_API int32_t QVNET_GetHistoryMeasuringBegin(int32_t lLoginID, int32_t nKind,
                                                 const SENSOR_DATA_CONDITION* pCondition, int32_t nWait);
/*
 * Reads the next records into an array of the search's kind, and tells their number: fewer than it holds at the end of
 * the search. When the device fails before there is any record, the result is 0. When it fails later the result is 1,
 * and the last error, which is 0 otherwise, tells that the search isn't at its end.
 */
QVNET_API int32_t QVNET_GetHistoryMeasuringNext(int32_t lHandle, void* pRecords, int32_t nCapacity, int32_t* pnCount,
                                                uint32_t nWait);
/* Frees the handle and tells the device. Returns whether that has answered within 3 seconds. */
QVNET_API int32_t QVNET_GetHistoryMeasuringEnd(int32_t lHandle);

#ifdef __cplusplus
}
#endif

#endif
