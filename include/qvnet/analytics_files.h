/*
 * What a device keeps of its analytics alarms: their records, and the recordings and pictures of each.
 */
#ifndef QVNET_ANALYTICS_FILES_H
#define QVNET_ANALYTICS_FILES_H

#include <stdint.h>

#include "qvnet/analytics_records.h"
#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Records --- */

/*
 * Fills a buffer with the records of a time.
 *
 * nChannel     from 0; 255 for all
 * dwStartID    with bByID: the alarm to begin with
 * nBufferSize  in bytes
 * bByID        a device gives 32 records at a time; 0 goes on from the time of the last one, 1 from its id
 * nRecordKind  141                   IVA_PLATE_RECORD
 *              142                   IVA_STAFF_RECORD
 *              143, and 150 to 153   IVA_SCENE_RECORD
 *              149                   IVA_DVR_RECORD
 *              Outside 141 to 153 the type of the device is taken. Other kinds fail with QVNET_ERROR_PARAMETER.
 *
 * Returns 0 when the device can't be asked. Else 1, and the last error tells whether these are all records: 0,
 * QVNET_ERROR_BUFFER_TOO_SMALL, or why the device couldn't be asked for more.
 */
QVNET_API int32_t QVNET_IVA_QueryRecordFile(int32_t lLoginID, int32_t nChannel, const DateTime* pStartTime,
                                            const DateTime* pEndTime, uint32_t dwStartID, uint32_t dwReserved,
                                            void* pRecords, int32_t nBufferSize, int32_t* pnCount, uint32_t dwWaitMs,
                                            int32_t bByID, int32_t nRecordKind);

/* The same for kind 149, by time, with a wait of 5 seconds. pText is null or a condition of all of 64 bytes. */
QVNET_API int32_t QVNET_IVA_DVR_QueryRecordFile(int32_t lLoginID, int32_t nChannel, const DateTime* pStartTime,
                                                const DateTime* pEndTime, IVA_DVR_RECORD* pRecords, int32_t nMaxCount,
                                                int32_t* pnCount, const char* pText);

/* --- The files of an alarm --- */

/*
 * Kinds of files, and their names in the folder for the first channel. Of several recordings the last one has this
 * name; those before it are renamed to 1_1.dav, 1_2.dav and so on, pictures to 1_1.jpg and 1_1_p.jpg.
 */
#define QVNET_ALARM_FILE_SECOND_PICTURE 0 /* 1_p.jpg */
#define QVNET_ALARM_FILE_PICTURE 1        /* 1.jpg */
#define QVNET_ALARM_FILE_RECORDING 2      /* 1.dav */

/* States of a piece. */
#define QVNET_ALARM_FILE_DATA 0
#define QVNET_ALARM_FILE_END 1     /* the last piece of its file; may be empty */
#define QVNET_ALARM_DOWNLOAD_END 2 /* no data; the last call of a download */

/* Filters. */
#define QVNET_ALARM_FILES_ALL 0
#define QVNET_ALARM_FILES_PICTURES 1
#define QVNET_ALARM_FILES_RECORDINGS 2

/* Modes. They matter only to devices that play their files back, which are those without "NewFs". */
#define QVNET_ALARM_DOWNLOAD_PLAIN 0
#define QVNET_ALARM_DOWNLOAD_AND_TELL 1  /* at the end the device is told that the files have been fetched */
#define QVNET_ALARM_DOWNLOAD_TELL_ONLY 2 /* it is only told so; nothing is downloaded or reported */

typedef struct AlarmDownloadOptions {
    int32_t nMode;
    int32_t nFilter;
} AlarmDownloadOptions;

/* A piece of a file. The channel counts from 0. */
typedef void (*AlarmFileDataCallBack)(int32_t lLoginID, uint32_t dwAlarmID, int32_t nChannel, int32_t nFileKind,
                                      int32_t nState, const uint8_t* pData, uint32_t dwLength, void* pUser);

/*
 * In bytes of all files. At the end, when these are closed, the position is the total, or -2 when something couldn't be
 * fetched or saved. Devices that play their files back know no total: there only the end is reported, with the total 0.
 */
typedef void (*AlarmDownloadCallBack)(int32_t lLoginID, int32_t nTotal, int32_t nPosition, void* pUser);

/*
 * Fetches the files of an alarm into a folder, for the data callback, or both. A login has one such download at a time.
 *
 * szFolder  is made when it isn't there; 259 characters at most. May be null when there is a data callback.
 * pAlarm    no record of analytics_records.h, but seven 32-bit words: word 0 is the dwAlarmID of the alarm's record,
 *           and words 5 and 6 name it to devices with "NewFs"
 * pOptions  may be null
 *
 * Returns a handle that all downloads of the login share, or 0: QVNET_ERROR_BUSY while the last one runs. A device that
 * plays its files back counts that among its playbacks, which may give QVNET_ERROR_NO_PLAYBACK_SLOT; when it has no
 * file that is wanted, the call succeeds and nothing is reported.
 */
QVNET_API int32_t QVNET_IVA_DownloadFileEx(int32_t lLoginID, const char* szFolder, const void* pAlarm,
                                           AlarmFileDataCallBack cbData, AlarmDownloadCallBack cbProgress, void* pUser,
                                           const AlarmDownloadOptions* pOptions);
/* The same without data callback and options. */
QVNET_API int32_t QVNET_IVA_DownloadFile(int32_t lLoginID, const char* szFolder, const void* pAlarm,
                                         AlarmDownloadCallBack cbProgress, void* pUser);
/* The same by the alarm's id alone, and with a mode. */
QVNET_API int32_t QVNET_IVA_DownloadFileIDVR(int32_t lLoginID, uint32_t dwAlarmID, const char* szFolder, int32_t nMode,
                                             AlarmDownloadCallBack cbProgress, void* pUser, uint32_t dwReserved);

/* Ends the login's download, if there is one, also from inside its callbacks. What has been saved stays. */
QVNET_API int32_t QVNET_IVA_StopDownload(int32_t lLoginID);

#ifdef __cplusplus
}
#endif

#endif
