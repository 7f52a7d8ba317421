/* The cloud store to which a device uploads its alarms. */
#ifndef QVNET_CLOUD_STORAGE_H
#define QVNET_CLOUD_STORAGE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What a video channel does for each of four sources of alarms: MD, VL, VM and LA. */
typedef struct CLOUD_STORAGE_DETECT {
    int32_t bMDEnble; /* the source is on */
    int32_t bMDCloud; /* its alarms are uploaded */
    int32_t bMDSnapshot;
    int32_t bMDSnapshotTime;
    int32_t nMDInterval;
    uint32_t nMDSelect;
    uint32_t nMDdwRecord; /* a bit for each channel that records */
    uint32_t bMDRecordEn;
    uint32_t bMDiRecordLatch; /* how long the recording goes on */
    int32_t bVLEnble;
    int32_t bVLCloud;
    int32_t bVLSnapshot;
    uint32_t nVLSelect;
    uint32_t nVLdwRecord;
    uint32_t bVLRecordEn;
    uint32_t bVLiRecordLatch;
    int32_t bVMEnble;
    int32_t bVMCloud;
    int32_t bVMSnapshot;
    uint32_t nVMSelect;
    uint32_t nVMdwRecord;
    uint32_t bVMRecordEn;
    uint32_t bVMiRecordLatch;
    int32_t bLAEnble;
    int32_t bLACloud;
    int32_t bLASnapshot;
    uint32_t nLASelect;
    uint32_t nLAdwRecord;
    uint32_t bLARecordEn;
    uint32_t bLAiRecordLatch;
} CLOUD_STORAGE_DETECT;

typedef struct CLOUD_STORAGE_ALARM_CFG {
    int32_t nSize;
    int32_t nChannel;        /* entries of detect in use; as the device says, also above 32 */
    int32_t nAlarmChannel;   /* the same for bAlarmCloud */
    int32_t bAlarmCloud[32]; /* the alarms of this input are uploaded */
    CLOUD_STORAGE_DETECT detect[32];
    char chPath[24]; /* in the store */
} CLOUD_STORAGE_ALARM_CFG;

typedef struct CLOUD_STORAGE_BIND_CFG {
    int32_t nSize;
    int32_t bindType;
    char chUrl[300]; /* of the service */
    char chCode[300];
    char chDeviceCode[300];
    char chCapacity[300]; /* isn't sent */
    char chUser[300];     /* the same */
    int32_t nBind;        /* the state of the binding */
    uint8_t byReserved[16];
} CLOUD_STORAGE_BIND_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Which alarms are uploaded, and with what. */
QVNET_API int32_t QVNET_GetCloudAlarm(int32_t lLoginID, CLOUD_STORAGE_ALARM_CFG* pConfig);
QVNET_API int32_t QVNET_SetCloudAlarm(int32_t lLoginID, const CLOUD_STORAGE_ALARM_CFG* pConfig);

/* Reads the device's binding to an account of this type. */
QVNET_API int32_t QVNET_GetCloudBind(int32_t lLoginID, CLOUD_STORAGE_BIND_CFG* pConfig, int32_t nBindType);

/* Binds the device to an account. */
QVNET_API int32_t QVNET_UploadCloudBind(int32_t lLoginID, const CLOUD_STORAGE_BIND_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
