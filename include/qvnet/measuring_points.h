/*
 * The measuring points of a sensor, such as a temperature or a switch, and their present values.
 *
 * A device that doesn't speak F6 fails with QVNET_ERROR_NO_F6, and one that refuses a call with QVNET_ERROR_FAILED.
 * Functions return 1 or 0 unless they say otherwise. A pointer for a number may be null. Points come in pages of 32,
 * and each page has the whole wait.
 */
#ifndef QVNET_MEASURING_POINTS_H
#define QVNET_MEASURING_POINTS_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/sensor_values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Points ----------------------------------------------------------------------------------------------------- */

/* Each flag that isn't 0 narrows the search by what follows it. Empty texts don't count. */
typedef struct MEASURING_POINT_CONDITION {
    int32_t nSensorID;
    int32_t bByNameKeys;
    char szNameKeys[16][32];
    int32_t bByIndexRange;
    int32_t nIndexRange[2]; /* the first and the last */
    int32_t bBySubDevices;
    char szSubDevices[16][32];
    uint8_t byReserved[512];
} MEASURING_POINT_CONDITION;

#define QVNET_POINT_READ 1
#define QVNET_POINT_WRITE 2

#define QVNET_RANGE_BIT 1
#define QVNET_RANGE_CONTINUOUS 2
#define QVNET_RANGE_DISCRETE 3

typedef struct MEASURING_DISCRETE_VALUE {
    char szKey[64];
    char szText[64]; /* what it means */
} MEASURING_DISCRETE_VALUE;

typedef struct MEASURING_POINT_INFO {
    int32_t nSensorID;
    char szPointID[32];
    char szPlatformID[32];
    char szName[32];
    char szUnit[32];
    char szDescription[128];
    int32_t nAccess;    /* the sum of QVNET_POINT_... */
    int32_t nValueType; /* QVNET_VALUE_... */
    int32_t nRangeType; /* QVNET_RANGE_..., or 0 */
    float fLower;       /* of a continuous range */
    float fUpper;
    int32_t nDiscreteCount;
    MEASURING_DISCRETE_VALUE discrete[65]; /* sorted by the bytes of their keys */
} MEASURING_POINT_INFO;

/*
 * Finds as many points as the array holds, and tells their number. When a page fails the result is 0, and the points
 * before it are there and counted. QVNET_ERROR_WRONG_ANSWER when the device answers without opening a search.
 */
QVNET_API int32_t QVNET_QueryMeasuringPoint(int32_t lLoginID, const MEASURING_POINT_CONDITION* pCondition,
                                            MEASURING_POINT_INFO* pPoints, int32_t nCapacity, int32_t* pnCount,
                                            uint32_t nWait);

/* The same in steps. Returns the handle of the search, or 0. It also ends with a logout and with a reconnection. */
QVNET_API int32_t QVNET_QueryMeasuringPointBegin(int32_t lLoginID, const MEASURING_POINT_CONDITION* pCondition,
                                                 uint32_t nWait);
/*
 * Reads the next points, and tells their number: fewer than the array holds at the end of the search. When the device
 * fails before there is any point, the result is 0. When it fails later the result is 1, and the last error, which is 0
 * otherwise, tells that the search isn't at its end.
 */
QVNET_API int32_t QVNET_QueryMeasuringPointNext(int32_t lHandle, MEASURING_POINT_INFO* pPoints, int32_t nCapacity,
                                                int32_t* pnCount, uint32_t nWait);
/* Frees the handle and tells the device. Returns whether that has answered within 3 seconds. */
QVNET_API int32_t QVNET_QueryMeasuringPointEnd(int32_t lHandle);

/* --- Values ----------------------------------------------------------------------------------------------------- */

typedef struct MEASURING_VALUE_CONDITION {
    int32_t nSensorID;
    uint8_t byReserved1[4];
    char szPointIDs[32][32];
    int32_t nPointCount; /* 1 to 32 */
    uint8_t byReserved2[128];
} MEASURING_VALUE_CONDITION;

/* Reads the values of some points, as many as the array holds, and tells their number. */
QVNET_API int32_t QVNET_GetMeasuringValue(int32_t lLoginID, const MEASURING_VALUE_CONDITION* pCondition,
                                          SENSOR_POINT_VALUE* pValues, int32_t nCapacity, int32_t* pnCount,
                                          uint32_t nWait);

/*
 * Sets the point that the structure names. Its type says which field holds the value: nValue for QVNET_VALUE_OTHER,
 * fValue for a number, szValue for a text, stValue for a date or a time.
 */
QVNET_API int32_t QVNET_SetMeasuringValue(int32_t lLoginID, int32_t nSensorID, const SENSOR_POINT_VALUE* pValue,
                                          uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
