/* What sensors measure, and the callbacks that tell of it. */
#ifndef QVNET_SENSOR_VALUES_H
#define QVNET_SENSOR_VALUES_H

#include <stdint.h>

#include "qvnet/date_time.h"

#ifdef __cplusplus
extern "C" {
#endif

#define QVNET_VALUE_UNKNOWN (-1) /* the device has named no type and sent neither a number nor a text */
#define QVNET_VALUE_OTHER 0
#define QVNET_VALUE_NUMBER 1
#define QVNET_VALUE_TEXT 2
#define QVNET_VALUE_DATE_TIME 3
#define QVNET_VALUE_TIME 4

/* The value of one measuring point. */
typedef struct SENSOR_POINT_VALUE {
    char szPointID[32];
    char szName[32];
    int32_t nValueType; /* QVNET_VALUE_... */
    int32_t nValue;     /* of a whole number; one that doesn't fit is right in the next two alone */
    float fValue;       /* of any number */
    char szValue[128];  /* the value as a text */
    DateTime stValue;   /* of a date or a time; only alarms and the history fill it, other gets give a text */
    uint8_t byReserved1[4];
    DateTime stSampleTime;
    uint8_t byReserved2[4];
    char szUnit[32];
    char szPlatformID[32];
    uint8_t byReserved3[96];
} SENSOR_POINT_VALUE;

/* The sensor that values come from. */
typedef struct SENSOR_DATA_SOURCE {
    int32_t nSensorID;
    char szCustomKey[128];
    uint8_t byReserved[512];
} SENSOR_DATA_SOURCE;

/*
 * For QVNET_SetSensorDataCallback and QVNET_SetSensorDataCallbackEx; when both are set, both are called. They run on
 * threads of the library, in order for each login. The values are valid during the call, and null when there are none.
 */
typedef void (*SensorDataCallBack)(int32_t lLoginID, int32_t nSensorID, const SENSOR_POINT_VALUE* pValues,
                                   int32_t nCount, void* pUser);
typedef void (*SensorDataCallBackEx)(int32_t lLoginID, const SENSOR_DATA_SOURCE* pSource,
                                     const SENSOR_POINT_VALUE* pValues, int32_t nCount, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
