/* Copying recordings to a disk or stick that is attached to the recorder. */
#ifndef QVNET_BACKUP_H
#define QVNET_BACKUP_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct BACKUP_DEVICE_ENTRY {
    char szDevame[32]; /* its name */
    int32_t nType;
    int32_t nBus;
    uint32_t nCapability; /* its capacity */
    int32_t nRemain;      /* and how much of it is free */
    char szDirectory[128];
    int32_t nFlag;
} BACKUP_DEVICE_ENTRY;

typedef struct BACKUP_DEVICE_LIST {
    int32_t nSize;
    int32_t nDeviceNum; /* as the recorder says, also above 2 */
    BACKUP_DEVICE_ENTRY backup[2];
} BACKUP_DEVICE_LIST;

typedef struct RECORD_BACKUP_TIME {
    int32_t dwYear;
    int32_t dwMonth;
    int32_t dwDay;
    int32_t dwHour;
    int32_t dwMinute;
    int32_t dwSecond;
} RECORD_BACKUP_TIME;

typedef struct RECORD_BACKUP_FILE {
    int32_t nChannel;
    int32_t nAlarmType;
    int32_t nImage;
    RECORD_BACKUP_TIME startTime;
    RECORD_BACKUP_TIME endTime;
    int32_t nFileLength;
    int32_t nDiskNo;
    int32_t nDiskPart;
    int32_t nFirstClusNo; /* the first cluster on that disk */
    char szBaseName[24];
    char szExtName[4];
    int32_t nChecked;
} RECORD_BACKUP_FILE;

typedef struct RECORD_BACKUP_CFG {
    int32_t nSize;
    int32_t nBackupNum; /* recordings in use; sent as it is, also above 100 */
    int32_t nConvertToAVI;
    int32_t nBackMask;
    int32_t bBackupEncrypt;
    char szKey[256]; /* to encrypt with */
    RECORD_BACKUP_FILE backupInfo[100];
} RECORD_BACKUP_CFG;

typedef struct BACKUP_OPERATE_INFO {
    int32_t nSize;
    int32_t nOperateType; /* this and the mask are the question */
    int32_t nMask;
    int32_t nResult; /* the recorder's */
} BACKUP_OPERATE_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Reads what is attached. */
QVNET_API int32_t QVNET_GetBackupDevInfo(int32_t lLoginID, BACKUP_DEVICE_LIST* pInfo);

/* Tells the recorder which recordings to copy. */
QVNET_API int32_t QVNET_BackupRecords(int32_t lLoginID, const RECORD_BACKUP_CFG* pRecords);

/*
 * Starts, stops or asks about a backup; the structure is question and answer, and a failed call leaves it zeroed.
 * The operations 1 and 2 may take 30 seconds, during which other F5 calls of this login wait and may time out.
 */
QVNET_API int32_t QVNET_BackupOperate(int32_t lLoginID, BACKUP_OPERATE_INFO* pOperation);

#ifdef __cplusplus
}
#endif

#endif
