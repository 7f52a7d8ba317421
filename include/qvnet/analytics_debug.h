/*
 * What a device's video analytics tell those who tune them. The records are the device's own.
 *
 * A login has one kind at a time: the one it has subscribed to last. The subscription ends with the connection: renew
 * it in the ReconnectCallBack. Callbacks serve all logins and run like those of qvnet/alarm_messages.h.
 */
#ifndef QVNET_ANALYTICS_DEBUG_H
#define QVNET_ANALYTICS_DEBUG_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct IVA_ALARM_DEBUG {
    uint32_t dwData[5];
} IVA_ALARM_DEBUG;

typedef struct IVA_SCENE_DEBUG {
    uint32_t dwData[61];
} IVA_SCENE_DEBUG;

typedef struct IVA_SCENE_DEBUG_EX {
    uint32_t dwData[121];
} IVA_SCENE_DEBUG_EX;

typedef struct IVA_STAFF_DEBUG {
    uint32_t dwData[183];
} IVA_STAFF_DEBUG;

typedef struct IVA_DEBUG_INFO {
    uint32_t dwValue;
    uint8_t byReserved1[1024];
    uint32_t dwData[5];
    uint8_t byReserved2[2028];
} IVA_DEBUG_INFO;

/* nSubType is the one that the device names. A record that came with another length than its own is all 0. */
typedef void (*IvaAlarmDebugCallBack)(int32_t lLoginID, int32_t nSubType, IVA_ALARM_DEBUG record, void* pUser);
typedef void (*IvaSceneDebugCallBack)(int32_t lLoginID, int32_t nSubType, IVA_SCENE_DEBUG record, void* pUser);
typedef void (*IvaSceneDebugCallBackEx)(int32_t lLoginID, int32_t nSubType, IVA_SCENE_DEBUG_EX record, void* pUser);
typedef void (*IvaStaffDebugCallBack)(int32_t lLoginID, int32_t nSubType, IVA_STAFF_DEBUG record, void* pUser);
typedef void (*IvaDebugInfoCallBack)(int32_t lLoginID, int32_t nSubType, const IVA_DEBUG_INFO* pInfo, int32_t nReserved,
                                     void* pUser);

/* Subscribe to a kind, or end the subscription when bOn is 0. The device isn't waited for. They return 1 or 0. */
QVNET_API int32_t QVNET_IVA_SubcribeAlarmDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn);
QVNET_API int32_t QVNET_IVA_SubcribeAlarmSSBDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn);
QVNET_API int32_t QVNET_IVA_SubcribeAlarmBZSDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn);
QVNET_API int32_t QVNET_IVA_SubcribeAlarmFaceDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn);
QVNET_API int32_t QVNET_IVA_SubcribeAlarmStaffDebug(int32_t lLoginID, int32_t nSubType, int32_t bOn);
QVNET_API int32_t QVNET_IVA_SubcribeDebugInfo(int32_t lLoginID, int32_t nSubType, int32_t bOn);

/* Set the callback of each kind. Perimeters (BZS) have two, by the length of the record; other lengths call neither. */
QVNET_API void QVNET_IVA_SetSubcribeAlarmDebugCallBack(IvaAlarmDebugCallBack cbDebug, void* pUser);
QVNET_API void QVNET_IVA_SetSubcribeAlarmSSBDebugCallBack(IvaSceneDebugCallBack cbDebug, void* pUser);
QVNET_API void QVNET_IVA_SetSubcribeAlarmBZSDebugCallBack(IvaSceneDebugCallBack cbDebug, void* pUser);
QVNET_API void QVNET_IVA_SetSubcribeAlarmBZSDebugCallBackEx(IvaSceneDebugCallBackEx cbDebug, void* pUser);
QVNET_API void QVNET_IVA_SetSubcribeAlarmFaceDebugCallBack(IvaSceneDebugCallBack cbDebug, void* pUser);
QVNET_API void QVNET_IVA_SetSubcribeAlarmStaffDebugCallBack(IvaStaffDebugCallBack cbDebug, void* pUser);
QVNET_API void QVNET_IVA_SetDebugInfoCallBack(IvaDebugInfoCallBack cbDebug, void* pUser);

/* Kept for older applications: does nothing and returns 1. */
QVNET_API int32_t QVNET_IVA_SetBZSTrackInfoCallBack(int32_t lLoginID, void* pCallback, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
