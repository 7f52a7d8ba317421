/*
 * Playing what a device has recorded: one recording that a search has found, or all of a range of time.
 *
 * Each function returns a play handle, or 0. The controls of playback.h take it, and QVNET_StopPlayBack frees it, also
 * after the end. After a lost connection stop it, too: its callbacks may go on for a while, or end without a last call.
 * Callbacks may come before the handle has been returned.
 *
 * A device plays one recording of a channel at a time, downloads included, or 16 where it says so; one more fails with
 * QVNET_ERROR_NO_PLAYBACK_SLOT. The device is paused while the application is behind. Where it sends on all the same,
 * or refuses the next recording of a range, the playback ends early.
 *
 * Positions tell what has come, which runs ahead of what is shown: a slider goes by QVNET_GetPlayBackOsdTime. They are
 * KiB of a recording, and seconds of a range without its gaps, and stay below the total; the last call has
 * QVNET_POSITION_END. A window, and decoded data, need the player.
 *
 * Only a window keeps the pace of the recording. Without one data comes as fast as the device sends it and the
 * application takes it.
 */
#ifndef QVNET_REMOTE_PLAYBACK_H
#define QVNET_REMOTE_PLAYBACK_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/media_data.h"
#include "qvnet/playback.h"
#include "qvnet/record_file.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- What the buffer of the data callback holds, unless it is raw data. Pointers are valid during the call. ------- */

/* QVNET_DATA_VIDEO_FRAME */
typedef struct PlaybackVideoFrame {
    VideoFrameInfo info;
    const uint8_t* pData;
    uint32_t nLength;
    uint8_t byReserved[16];
} PlaybackVideoFrame;

/* QVNET_DATA_AUDIO_FRAME */
typedef struct PlaybackAudioFrame {
    AudioFrameInfo info;
    const uint8_t* pData;
    uint32_t nLength;
    uint8_t byReserved[16];
} PlaybackAudioFrame;

/* QVNET_DATA_DECODED_VIDEO */
typedef struct PlaybackPicture {
    int32_t nWidth;
    int32_t nHeight;
    const uint8_t* pData;
    uint32_t nLength;
    int32_t nTimeMs; /* since the first picture, without gaps; a seek doesn't set it back */
    uint8_t byReserved[12];
} PlaybackPicture;

/* QVNET_DATA_DECODED_AUDIO */
typedef struct PlaybackSound {
    DecodedSoundInfo info;
    const uint8_t* pData;
    uint32_t nLength;
    uint8_t byReserved[16];
} PlaybackSound;

/*
 * Gets the kinds of data that the flags ask for (media_data.h); at the end raw data without a buffer, once.
 *
 * Returns 1 or more when it has taken a piece of raw data. Else it gets the piece again after 200 ms, 20 times in all,
 * and then loses it. Other results aren't read. Decoded data comes on a thread of the player, beside the other calls.
 */
typedef int32_t (*PlayBackDataCallBack)(int32_t lPlayHandle, uint32_t nDataType, const uint8_t* pBuffer,
                                        uint32_t nLength, void* pUser);

/* --- One recording ------------------------------------------------------------------------------------------------ */

/*
 * The window, the callbacks and the options may be null. An offset fails with QVNET_ERROR_NOT_SUPPORTED when it lies
 * beyond the recording, or the device takes none; the total then is what is left behind it.
 */
QVNET_API int32_t QVNET_PlayBackByRecordFileV3(int32_t lLoginID, const RecordFileInfo* pRecord, void* hWindow,
                                               PlayBackPosCallBack pPosCallBack, void* pPosUser,
                                               PlayBackDataCallBack pDataCallBack, const PlaybackOptions* pOptions,
                                               void* pDataUser);
/* The main stream from its start, as raw data. */
QVNET_API int32_t QVNET_PlayBackByRecordFileEx(int32_t lLoginID, const RecordFileInfo* pRecord, void* hWindow,
                                               PlayBackPosCallBack pPosCallBack, void* pPosUser,
                                               PlayBackDataCallBack pDataCallBack, void* pDataUser);
/* The same without a data callback. */
QVNET_API int32_t QVNET_PlayBackByRecordFile(int32_t lLoginID, const RecordFileInfo* pRecord, void* hWindow,
                                             PlayBackPosCallBack pPosCallBack, void* pPosUser);

/* --- A range of time ---------------------------------------------------------------------------------------------- */

typedef struct PlaybackTimeParam {
    int32_t nChannel;    /* from 0 */
    int32_t nStreamType; /* 0 the main stream, 1 the sub stream */
    DateTime stStartTime;
    DateTime stEndTime;
    void* hWindow;       /* or null */
    uint32_t nDataFlags; /* QVNET_WANT_RAW and the others; 0 is QVNET_WANT_RAW */
    uint8_t byReserved[508];
} PlaybackTimeParam;

/*
 * Plays the first 500 recordings of the range, each of them whole: the first may begin before the range, and the last
 * end after it. QVNET_SeekPlayBack by 0 seconds goes to the range's start, and fails when that lies in a gap. Without
 * any recording this fails with QVNET_ERROR_NO_RECORDING.
 */
QVNET_API int32_t QVNET_PlayBackByTimeV3(int32_t lLoginID, const PlaybackTimeParam* pParam,
                                         PlayBackPosCallBack pPosCallBack, void* pPosUser,
                                         PlayBackDataCallBack pDataCallBack, void* pDataUser);
/* The main stream, as raw data. */
QVNET_API int32_t QVNET_PlayBackByTimeEx(int32_t lLoginID, int32_t nChannel, const DateTime* pStart,
                                         const DateTime* pEnd, void* hWindow, PlayBackPosCallBack pPosCallBack,
                                         void* pPosUser, PlayBackDataCallBack pDataCallBack, void* pDataUser);
/* The same without a data callback. */
QVNET_API int32_t QVNET_PlayBackByTime(int32_t lLoginID, int32_t nChannel, const DateTime* pStart, const DateTime* pEnd,
                                       void* hWindow, PlayBackPosCallBack pPosCallBack, void* pPosUser);

#ifdef __cplusplus
}
#endif

#endif
