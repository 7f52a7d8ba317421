/*
 * The alarms of a device's video analytics, each with its pictures.
 *
 *     static void OnAlarm(int32_t lLoginID, const IVA_SCENE_ALARM* pAlarm, void* pUser) { ... }
 *     QVNET_IVA_ListenAlarmBZSIDVR(lLoginID, OnAlarm, NULL);
 *
 * An alarm is told as soon as the pictures that it announces are there, and after 8 seconds with those that are. So it
 * may pass an earlier one that still waits. QVNET_StopListen ends them; a reconnection subscribes again.
 *
 * Callbacks run on threads of the library, one at a time for each login, and may call any function of it. What they are
 * given is valid during the call. What waits for a slow callback is limited: see qvnet/alarm_messages.h.
 */
#ifndef QVNET_ANALYTICS_ALARMS_H
#define QVNET_ANALYTICS_ALARMS_H

#include <stdint.h>

#include "qvnet/analytics_records.h"
#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Entries without a picture are all 0. Go by them: the record's byPicNum also counts pictures that never came. */
typedef struct IVA_ALARM_PICTURE {
    uint32_t dwValue1; /* two numbers that the device sends with it */
    uint32_t dwValue2;
    uint32_t dwLength;
    const uint8_t* pData;
} IVA_ALARM_PICTURE;

#define QVNET_IVA_MAX_PICTURES 8

typedef struct IVA_SCENE_ALARM {
    IVA_SCENE_RECORD record;
    IVA_ALARM_PICTURE pictures[QVNET_IVA_MAX_PICTURES];
} IVA_SCENE_ALARM;

typedef struct IVA_PLATE_ALARM {
    IVA_PLATE_RECORD record;
    IVA_ALARM_PICTURE pictures[QVNET_IVA_MAX_PICTURES];
} IVA_PLATE_ALARM;

typedef struct IVA_PARKING_ALARM {
    IVA_PARKING_RECORD record;
    IVA_ALARM_PICTURE pictures[QVNET_IVA_MAX_PICTURES];
} IVA_PARKING_ALARM;

typedef struct IVA_STAFF_ALARM {
    IVA_STAFF_RECORD record;
    IVA_ALARM_PICTURE pictures[QVNET_IVA_MAX_PICTURES];
} IVA_STAFF_ALARM;

typedef struct IVA_DVR_ALARM {
    IVA_DVR_RECORD record;
    IVA_ALARM_PICTURE pictures[QVNET_IVA_MAX_PICTURES];
    uint8_t byReserved[896];
} IVA_DVR_ALARM;

typedef void (*IvaSceneAlarmCallBack)(int32_t lLoginID, const IVA_SCENE_ALARM* pAlarm, void* pUser);
typedef void (*IvaPlateAlarmCallBack)(int32_t lLoginID, const IVA_PLATE_ALARM* pAlarm, void* pUser);
typedef void (*IvaParkingAlarmCallBack)(int32_t lLoginID, const IVA_PARKING_ALARM* pAlarm, void* pUser);
typedef void (*IvaStaffAlarmCallBack)(int32_t lLoginID, const IVA_STAFF_ALARM* pAlarm, void* pUser);
typedef void (*IvaDvrAlarmCallBack)(int32_t lLoginID, const IVA_DVR_ALARM* pAlarm, void* pUser);

/* Subscribes to analytics alarms; the device isn't waited for. Returns 1 or 0; a login below 1 sets no last error. */
QVNET_API int32_t QVNET_IVA_StartListen(int32_t lLoginID);

/*
 * Says which analytics alarms are wanted; bits 0 to 7 and 16 to 23 reach the device, which gives them their meaning.
 * The mask, 0 at first, is sent at once when the login listens, else with the next QVNET_IVA_StartListen.
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_IVA_SubcribleAlarmInfo(int32_t lLoginID, uint32_t dwMask);

/*
 * Set a login's callback for one kind of alarms and call QVNET_IVA_StartListen. They return 1 also while the device is
 * offline, as its reconnection subscribes, and 0 only for a login that doesn't exist. With a login of 0 they set the
 * callback for all logins that have none of their own, and subscribe to nothing.
 *
 *     ATM         cash machines, types 26 to 50      Face        faces, 131 to 150
 *     SSB         bank halls, 71 to 100              PlateId     number plates, 51 to 54
 *     AtmSsb      both, where theirs isn't set       Parking     55
 *     BZS         perimeters, 101 to 130             StaffCount  counts of people, 61 to 70
 *     IvaDVR      recorders, 151
 */
QVNET_API int32_t QVNET_IVA_ListenAlarmATMIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmSSBIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmAtmSsbIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmBZSIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmFaceIDVR(int32_t lLoginID, IvaSceneAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmPlateIdIDVR(int32_t lLoginID, IvaPlateAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmParkingIDVR(int32_t lLoginID, IvaParkingAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmStaffCountIDVR(int32_t lLoginID, IvaStaffAlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_IVA_ListenAlarmIvaDVR(int32_t lLoginID, IvaDvrAlarmCallBack cbAlarm, void* pUser);

#define QVNET_ALARM_VIDEO_FIRST 1
#define QVNET_ALARM_VIDEO_MORE 2
#define QVNET_ALARM_VIDEO_END 3 /* without data */

/* A block of the video that a device sends up with an alarm, for the channels 0 to 3. The time is always 0. */
typedef void (*IvaAlarmVideoCallBack)(int32_t lLoginID, uint32_t dwSerial, DateTime stTime, int32_t nState,
                                      int32_t nChannel, const uint8_t* pData, uint32_t dwLength, void* pUser);

/* Sets a login's callback for it; it is called while the login listens. Returns 1 or 0. */
QVNET_API int32_t QVNET_IVA_SetAlarmUpVideoIDVR(int32_t lLoginID, IvaAlarmVideoCallBack cbVideo, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
