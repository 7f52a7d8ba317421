/*
 * The sensors of a gateway: which there are, their state, and their values as they come.
 *
 * A device that doesn't speak F6 fails with QVNET_ERROR_NO_F6, and one that refuses a call with QVNET_ERROR_FAILED.
 * Functions return 1 or 0 unless they say otherwise. A pointer for a number may be null.
 */
#ifndef QVNET_SENSORS_H
#define QVNET_SENSORS_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/sensor_values.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Kinds of sensors; 0 for one that the library doesn't know */
#define QVNET_SENSOR_CAMERA 1
#define QVNET_SENSOR_DIGITAL_OUTPUT 2
#define QVNET_SENSOR_DIGITAL_INPUT 3
#define QVNET_SENSOR_ANALOG_INPUT 4
#define QVNET_SENSOR_SMART 5
#define QVNET_SENSOR_TRANSPARENT 6

/* How they are connected */
#define QVNET_INTERFACE_VIDEO 0 /* also what the library doesn't know */
#define QVNET_INTERFACE_DI 2
#define QVNET_INTERFACE_DO 3
#define QVNET_INTERFACE_AI 8
#define QVNET_INTERFACE_RS485 9
#define QVNET_INTERFACE_RS232 10
#define QVNET_INTERFACE_RJ45 11

/* --- What a gateway supports ------------------------------------------------------------------------------------ */

typedef struct SENSOR_MODEL_INFO {
    char szProtocolType[32];
    char szFactory[32];
    char szModel[32];
    int32_t nKind; /* QVNET_SENSOR_... */
    char szSensorType[32];
    int32_t nInterfaces[16]; /* QVNET_INTERFACE_..., and -1 behind the last */
} SENSOR_MODEL_INFO;

typedef struct SENSOR_CAPS {
    int32_t nModelCount;
    SENSOR_MODEL_INFO models[64];
} SENSOR_CAPS;

/* Reads the models of sensors that can be connected. */
QVNET_API int32_t QVNET_GetSensorCaps(int32_t lLoginID, SENSOR_CAPS* pCaps, uint32_t nWait);

/* --- What it has ------------------------------------------------------------------------------------------------ */

typedef struct SENSOR_DEVICE_INFO {
    int32_t nSensorID;
    char szName[32];
    int32_t nPointCount;
    int32_t nSubDeviceCount;
    char szSubDevices[64][32];
    int32_t nInterface; /* QVNET_INTERFACE_... */
    int32_t nChannel;
    int32_t nKind; /* QVNET_SENSOR_... */
    char szSensorType[32];
    uint8_t byReserved[2048];
} SENSOR_DEVICE_INFO;

/* Reads as many sensors as the array holds, and tells their number. */
QVNET_API int32_t QVNET_QuerySensorDevice(int32_t lLoginID, SENSOR_DEVICE_INFO* pSensors, int32_t nCapacity,
                                          int32_t* pnCount, uint32_t nWait);

/*
 * Reads up to 200 sensors and keeps them under a handle, which it returns; or 0. The handle also ends with a logout and
 * with a reconnection.
 */
QVNET_API int32_t QVNET_QuerySensorDeviceBegin(int32_t lLoginID, uint32_t nWait);
/* Hands out the next of them, and tells their number: 0 at the end. The device isn't asked, so the wait isn't used. */
QVNET_API int32_t QVNET_QuerySensorDeviceNext(int32_t lHandle, SENSOR_DEVICE_INFO* pSensors, int32_t nCapacity,
                                              int32_t* pnCount, uint32_t nWait);
/* Frees the handle. */
QVNET_API int32_t QVNET_QuerySensorDeviceEnd(int32_t lHandle);

typedef struct SENSOR_POINT_STATE {
    int32_t nEvent; /* 0 none, 1 above the threshold, 2 below it, 3 a value was struck, 4 disconnected */
    SENSOR_POINT_VALUE value;
} SENSOR_POINT_STATE;

typedef struct SENSOR_STATE {
    int32_t nSensorID;
    int32_t nStatus; /* as the device counts */
    int32_t nPointCount;
    SENSOR_POINT_STATE points[128];
    uint8_t byReserved[1024];
} SENSOR_STATE;

/* Reads the state of a sensor, whose id is above 0. */
QVNET_API int32_t QVNET_QuerySensorState(int32_t lLoginID, int32_t nSensorID, SENSOR_STATE* pState, uint32_t nWait);

/* --- Values as they come ---------------------------------------------------------------------------------------- */

typedef struct SENSOR_SUBSCRIBE_ENTRY {
    int32_t nSensorID;
    int32_t nPointCount;
    char szPointIDs[32][32];
} SENSOR_SUBSCRIBE_ENTRY;

typedef struct SENSOR_SUBSCRIBE_CFG {
    int32_t nTimeInterval;               /* as the device counts */
    int32_t bListedOnly;                 /* 0: all sensors */
    SENSOR_SUBSCRIBE_ENTRY sensors[128]; /* the list ends before the first id that isn't above 0 */
    uint8_t byReserved[128];
} SENSOR_SUBSCRIBE_CFG;

/* Set the callback of a login, or for login 0 that of all logins without one of their own. Null removes it. */
QVNET_API int32_t QVNET_SetSensorDataCallback(int32_t lLoginID, SensorDataCallBack cbData, void* pUser);
QVNET_API int32_t QVNET_SetSensorDataCallbackEx(int32_t lLoginID, SensorDataCallBackEx cbData, void* pUser);

/*
 * Has the device send values to the callbacks. Returns the id of the subscription, or 0; a login may have several.
 * They end with the login, and are not renewed after a reconnection: subscribe again. Waits 3 seconds at most.
 */
QVNET_API int32_t QVNET_SubscribeSensorData(int32_t lLoginID, const SENSOR_SUBSCRIBE_CFG* pCondition);

/*
 * Ends a subscription, or with an id of 0 all of the login, whatever the device says; after the last one no callback
 * comes any more. Fails with QVNET_ERROR_PARAMETER when there is no such subscription.
 */
QVNET_API int32_t QVNET_StopSensorDataCallback(int32_t lLoginID, int32_t nSubscriptionID);

#ifdef __cplusplus
}
#endif

#endif
