/*
 * The inputs and outputs of a sensor gateway, for QVNET_GetDevConfig and QVNET_SetDevConfig.
 *
 * The buffer is an array: as many records are read as it holds, and all of it is written. A set of as many records as
 * the device has changes them; any other number replaces them all. So who reads one of several and sets it deletes the
 * others. But analog inputs, alarm inputs and alarm outputs are read for one channel or for all (-1), and a single one
 * is written to the channel that stands in it. One whose number no video channel has can be read only with all others.
 *
 * A flag is on when it is 1.
 */
#ifndef QVNET_SENSOR_CONFIG_H
#define QVNET_SENSOR_CONFIG_H

#include <stdint.h>

/* A sensor on a serial port or in the network. */
typedef struct SMART_SENSOR_CFG {
    int32_t bDeviceEnable;
    int32_t nRefreshTime;
    int32_t nInterface; /* QVNET_INTERFACE_... of qvnet/sensors.h */
    int32_t nChannel;
    char szName[32];
    char szSensorType[32];
    char szProtocolType[32];
    char szFactory[32];
    char szModel[32];
    char szIPAddress[256];
    int32_t nPort;
    int32_t nAddress; /* on its bus */
    int32_t nStorageInterval;
    uint8_t byReserved[2044];
} SMART_SENSOR_CFG;

#define QVNET_CONDITION_OF_POINT 0
#define QVNET_CONDITION_DISCONNECTED 1

typedef union SENSOR_ALARM_SUBJECT {
    char szPointID[32];  /* QVNET_CONDITION_OF_POINT */
    int32_t bDisconnect; /* QVNET_CONDITION_DISCONNECTED */
} SENSOR_ALARM_SUBJECT;

typedef struct SENSOR_ALARM_VALUE {
    char szValue[64]; /* a whole number in decimal digits */
    uint8_t byReserved[64];
} SENSOR_ALARM_VALUE;

/* When a sensor raises an alarm. */
typedef struct SENSOR_ALARM_CFG {
    int32_t nSensorID;
    int32_t bEnable;
    char szGroupName[32]; /* of the event group that says what happens then */
    int32_t nCondition;   /* QVNET_CONDITION_... */
    SENSOR_ALARM_SUBJECT subject;
    float fRange[2]; /* of a point: its lower and upper bound, */
    int32_t nDiscreteCount;
    SENSOR_ALARM_VALUE discrete[64]; /* and its single values */
} SENSOR_ALARM_CFG;

typedef struct ANALOG_ALARM_CFG {
    int32_t bDeviceEnable;
    int32_t nRefreshTime;
    int32_t nChannel;
    int32_t nSamplingPrecision;
    char szName[32];
    char szSensorMethod[32];
    char szType[32];
    char szUnit[32];
    int32_t nSignalType; /* 0 "AP", 1 "VT" */
    int32_t nSignalHigh;
    int32_t nSignalLow;
    int32_t nRangeHigh;
    int32_t nRangeLow;
    char szDefenceAreaType[32];
    int32_t bEnable;
    int32_t nDisableDelay;
    int32_t nEnableDelay;
    uint8_t byReserved[256];
} ANALOG_ALARM_CFG;

typedef struct ALARM_IN_CFG {
    int32_t bDeviceEnable;
    int32_t nChannel;
    int32_t nContact; /* normally 0 open, 1 closed */
    int32_t nPole;
    char szName[32];
    char szSensorMethod[32];
    char szType[32];
    char szDefenceAreaType[32];
    int32_t bEnable;
    int32_t nDisableDelay;
    int32_t nEnableDelay;
    uint8_t byReserved[256];
} ALARM_IN_CFG;

typedef struct ALARM_OUT_SWITCH {
    int32_t nHour;
    int32_t nMinute;
    int32_t nSecond;
    int32_t nDuration;
} ALARM_OUT_SWITCH;

typedef struct ALARM_OUT_CFG {
    int32_t bDeviceEnable;
    int32_t nChannel; /* the one that was asked for, or with -1 the record's position */
    int32_t nContact; /* normally 0 open, 1 closed */
    char szName[32];
    char szType[32];
    int32_t nMode;
    int32_t nManualDurationTime;
    int32_t bTimeSwitch; /* it switches at these times of day: */
    int32_t nSwitchCount;
    ALARM_OUT_SWITCH switches[16];
    uint8_t byReserved[128];
} ALARM_OUT_CFG;

#endif
