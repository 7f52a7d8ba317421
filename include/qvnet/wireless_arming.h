/* The wireless remote controls and sensors of an alarm system that is attached to a device. */
#ifndef QVNET_WIRELESS_ARMING_H
#define QVNET_WIRELESS_ARMING_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A remote control or a sensor, in the device's own codes. */
typedef struct MV_WIRELESS_ENTRY {
    int32_t nNameType;
    int32_t nState;
    int32_t nArmingType;
    int32_t nAddr;
    int32_t nVoice;
    uint8_t byReserved[16];
} MV_WIRELESS_ENTRY;

typedef struct MV_WIRELESS_ARMING_INFO {
    int32_t nSize;
    int32_t nOperateType; /* these three say what is asked for, and aren't part of the setting */
    int32_t nMVType;
    int32_t nChannel;
    int32_t nResult; /* the device's */
    MV_WIRELESS_ENTRY remote[5];
    int32_t nDelayOnset; /* before the sensors are armed */
    int32_t nDelayAlarm;
    int32_t nSnapEnable; /* snapshots of an alarm */
    int32_t nSnapShots;
    int32_t nSnapInterval;
    int32_t nRecordTime;
    int32_t nRecordEnable;
    MV_WIRELESS_ENTRY sensor[16];
} MV_WIRELESS_ARMING_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/*
 * Carries an operation out and reads the settings; the structure is question and answer, and a failed call leaves it
 * zeroed. Operation 1 may take 30 seconds, during which other F5 calls of this login wait and may time out.
 */
QVNET_API int32_t QVNET_GetMVWirelessArming(int32_t lLoginID, MV_WIRELESS_ARMING_INFO* pInfo);

/* Writes the settings of all remote controls and sensors. */
QVNET_API int32_t QVNET_SetMVWirelessArming(int32_t lLoginID, const MV_WIRELESS_ARMING_INFO* pInfo);

#ifdef __cplusplus
}
#endif

#endif
