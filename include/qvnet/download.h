/*
 * Fetching what a device has recorded, as fast as it sends: into a file, to a callback, or both.
 *
 * Each start returns a download handle, or 0. QVNET_StopDownload frees it, also after the end; a lost connection frees
 * it too. Callbacks may come before the handle has been returned. Downloads share a channel's places with the playbacks
 * (remote_playback.h), and pause the device as these do. A path has 259 bytes at most, and a file that exists is
 * overwritten.
 *
 * When the connection is lost, or the device stops sending, the end may never be told. So don't wait for
 * QVNET_POSITION_END alone: after some time without a call, stop the download, and start it again when the device is
 * back.
 */
#ifndef QVNET_DOWNLOAD_H
#define QVNET_DOWNLOAD_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/record_file.h"
#include "qvnet/remote_playback.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * A position that tells of a failure. After a piece that the file couldn't take the download goes on. Right before
 * QVNET_POSITION_END it says that something is missing: the file isn't whole, or the download has ended early. What the
 * device itself has lost of a recording isn't told, but the last position before the end then lies far below the total.
 */
#define QVNET_DOWNLOAD_FAILED 0xFFFFFFFEU

/* After each piece, in KiB. The position stays below the total; the last call has QVNET_POSITION_END. */
typedef void (*DownloadPosCallBack)(int32_t lFileHandle, uint32_t nTotal, uint32_t nPosition, void* pUser);
/* The same in seconds, with the recording that is being fetched and its number, from 0. */
typedef void (*TimeDownloadPosCallBack)(int32_t lFileHandle, uint32_t nTotal, uint32_t nPosition, int32_t nIndex,
                                        RecordFileInfo record, void* pUser);
/* Gets raw data, or by the file mode the frames that a PlayBackDataCallBack gets; no end. The result isn't read. */
typedef int32_t (*DownloadDataCallBack)(int32_t lFileHandle, uint32_t nDataType, const uint8_t* pBuffer,
                                        uint32_t nLength, void* pUser);

#define QVNET_DOWNLOAD_RAW 0    /* as any other value: the file and the callback get the stream as it comes */
#define QVNET_DOWNLOAD_FRAMES 1 /* the callback gets pictures instead; that of QVNET_DownloadByTimeV3 sound too */
#define QVNET_DOWNLOAD_MP4 2    /* the file is MP4, whatever its name; the callback gets nothing beside a file */

/*
 * For the downloads that a login starts from now on.
 *
 * MP4 takes H.264 and H.265 only: a download of other pictures ends with QVNET_DOWNLOAD_FAILED. It may go on in
 * "name_1.mp4", a file is playable only once it is finished, and B pictures carry no times of their own: see
 * QVNET_SaveRealData in live_view.h.
 */
QVNET_API int32_t QVNET_SetDownloadFileMode(int32_t lLoginID, int32_t nMode);

/* --- One recording ------------------------------------------------------------------------------------------------ */

/*
 * Needs a path or a data callback. The options may be null; their data flags aren't read. An offset fails with
 * QVNET_ERROR_NOT_SUPPORTED when it lies beyond the recording, or the device takes none. With one the file begins
 * about there: the device may go back to the key picture before it. An F6 device is asked for the same share of the
 * recording's time, which can be minutes off: rather than go on with a file that has broken off, fetch it again.
 *
 * A picture (QVNET_RECORD_PICTURE) is fetched as a whole file: it needs a path, and has no options or data callback.
 * Its positions are bytes, and QVNET_POSITION_END comes only after a success. A failure has one call, with the position
 * QVNET_DOWNLOAD_FAILED when the file can't be written, and with 0 of 0 when the device refuses, the picture has more
 * than 4 MiB, or it hasn't come in four seconds.
 */
QVNET_API int32_t QVNET_DownloadByRecordFileV3(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath,
                                               DownloadPosCallBack pPosCallBack, void* pPosUser,
                                               DownloadDataCallBack pDataCallBack, const PlaybackOptions* pOptions,
                                               void* pDataUser);
/* The same into a file only. */
QVNET_API int32_t QVNET_DownloadByRecordFileEx(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath,
                                               DownloadPosCallBack pPosCallBack, const PlaybackOptions* pOptions,
                                               void* pPosUser);
/* The same without options. */
QVNET_API int32_t QVNET_DownloadByRecordFile(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath,
                                             DownloadPosCallBack pPosCallBack, void* pPosUser);

/* --- A range of time ---------------------------------------------------------------------------------------------- */

typedef struct DownloadTimeParam {
    int32_t nChannel;    /* from 0 */
    int32_t nStreamType; /* 0 the main stream, 1 the sub stream, which only an F6 device can be asked to send */
    int32_t nRecordType; /* isn't read: every recording of the range is fetched */
    DateTime stStartTime;
    DateTime stEndTime;
    char szPath[260]; /* with its terminator */
    uint8_t byReserved[256];
} DownloadTimeParam;

/*
 * Fetches the first 10000 recordings of the range, each of them whole, one behind the other; when there are more, it
 * ends with QVNET_DOWNLOAD_FAILED. It returns when it knows them all, which takes seconds for thousands, and minutes on
 * a slow line. Without any it fails with QVNET_ERROR_NO_RECORDING. The path may be empty when there is a data callback.
 */
QVNET_API int32_t QVNET_DownloadByTimeV3(int32_t lLoginID, const DownloadTimeParam* pParam,
                                         TimeDownloadPosCallBack pPosCallBack, void* pPosUser,
                                         DownloadDataCallBack pDataCallBack, void* pDataUser);
/* The same into a file only. */
QVNET_API int32_t QVNET_DownloadByTimeEx(int32_t lLoginID, const DownloadTimeParam* pParam,
                                         TimeDownloadPosCallBack pPosCallBack, void* pPosUser);
/* The same of the main stream. */
QVNET_API int32_t QVNET_DownloadByTime(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const DateTime* pStart,
                                       const DateTime* pEnd, const char* szPath, TimeDownloadPosCallBack pPosCallBack,
                                       void* pPosUser);

/* --- While it runs ------------------------------------------------------------------------------------------------ */

/* In KiB, also of a range; not of a picture. The position is the total when all that the device sends is saved, and
   below it before and after a failure. */
QVNET_API int32_t QVNET_GetDownloadPos(int32_t lFileHandle, uint32_t* pnTotal, uint32_t* pnPosition);
/* Ends a download and finishes its file, which keeps what has come. No end is reported. */
QVNET_API int32_t QVNET_StopDownload(int32_t lFileHandle);

#ifdef __cplusplus
}
#endif

#endif
