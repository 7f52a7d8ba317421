/*
 * Devices that analyse what they see: in bank halls, at cash machines, along a perimeter.
 *
 * Their settings travel as F5 messages. The functions return 1 or 0. A structure that is read is cleared first. A
 * channel of -1 is none, which is what the functions without that argument use.
 */
#ifndef QVNET_ANALYTICS_H
#define QVNET_ANALYTICS_H

#include <stdint.h>

#include "qvnet/analytics_linkage.h"
#include "qvnet/analytics_scenes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- What alarms set off, and when they are armed --------------------------------------------------------------- */

/*
 * Each alarm type has its own. Types belong to scenes: 51 number plates, 61 to 63 crowds, 71 to 83 bank halls, 101 to
 * 114 perimeters, 131 to 133 faces, all others cash machines.
 */
QVNET_API int32_t QVNET_IVA_GetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, ALARMASSC_CFG* pConfig,
                                         int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, const ALARMASSC_CFG* pConfig,
                                         int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetWorkSheet(int32_t lLoginID, int32_t nAlarmType, ALARMWORKSHEET_CFG* pConfig,
                                         int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ALARMWORKSHEET_CFG* pConfig,
                                         int32_t nChannel);

/* When the device speaks. */
QVNET_API int32_t QVNET_IVA_GetAudioWorkSheet(int32_t lLoginID, int32_t nAlarmType, ATM_AUDIOWORKSHEET_CFG* pConfig,
                                              int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetAudioWorkSheet(int32_t lLoginID, int32_t nAlarmType,
                                              const ATM_AUDIOWORKSHEET_CFG* pConfig, int32_t nChannel);

/* The general-purpose input of a cash machine's device. */
QVNET_API int32_t QVNET_IVA_GetGpiAssc(int32_t lLoginID, ATM_GPI_ALARMASSC_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetGpiAssc(int32_t lLoginID, const ATM_GPI_ALARMASSC_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetGpiWorkSheet(int32_t lLoginID, ALARMWORKSHEET_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetGpiWorkSheet(int32_t lLoginID, const ALARMWORKSHEET_CFG* pConfig, int32_t nChannel);

/* Whether an alarm type is on. */
QVNET_API int32_t QVNET_IVA_GetAlarmEnable(int32_t lLoginID, QVNET_IVA_ALARM_ENABLE* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetAlarmEnable(int32_t lLoginID, const QVNET_IVA_ALARM_ENABLE* pConfig, int32_t nChannel);

/* --- The perimeter of a bank (BZS) ------------------------------------------------------------------------------ */

QVNET_API int32_t QVNET_IVA_GetBZSBasicSet(int32_t lLoginID, QVNET_IVA_BZS_BASIC_SET* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSBasicSet(int32_t lLoginID, const QVNET_IVA_BZS_BASIC_SET* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSBasicSetV2(int32_t lLoginID, QVNET_IVA_BZS_BASIC_SET* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSBasicSetV2(int32_t lLoginID, const QVNET_IVA_BZS_BASIC_SET* pConfig,
                                             int32_t nChannel);

QVNET_API int32_t QVNET_IVA_GetBZSCameraAbnormal(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSCameraAbnormal(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSCameraAbnormalV2(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                   int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSCameraAbnormalV2(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                   int32_t nChannel);

/* --- Bank halls and rooms (SSB) --------------------------------------------------------------------------------- */

QVNET_API int32_t QVNET_IVA_GetSSBHallFunc(int32_t lLoginID, QVNET_IVA_SSB_HALL_FUNC* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBHallFunc(int32_t lLoginID, const QVNET_IVA_SSB_HALL_FUNC* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetSSBHallAbnormal(int32_t lLoginID, QVNET_IVA_SSB_HALL_ABNORMAL* pConfig,
                                               int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBHallAbnormal(int32_t lLoginID, const QVNET_IVA_SSB_HALL_ABNORMAL* pConfig,
                                               int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetSSBRoomFunc(int32_t lLoginID, QVNET_IVA_SSB_ROOM_FUNC* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBRoomFunc(int32_t lLoginID, const QVNET_IVA_SSB_ROOM_FUNC* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_GetSSBCameraAbnormal(int32_t lLoginID, QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                 int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetSSBCameraAbnormal(int32_t lLoginID, const QVNET_IVA_CAMERA_ABNORMAL* pConfig,
                                                 int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
