/*
 * Playing local files, and the controls of every playback.
 *
 * The controls take the handle of a local file or of a device's recording. Unless they say otherwise they return 1, or
 * 0: with QVNET_ERROR_INVALID_HANDLE for another handle, with QVNET_ERROR_NOT_SUPPORTED where they need the player
 * (libqvplaysdk.so) and it is missing, and without a reason for what the playback can't do just now. Sound, snapshots
 * and the display region are controlled as for a live view.
 */
#ifndef QVNET_PLAYBACK_H
#define QVNET_PLAYBACK_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* For the offset of QVNET_SeekPlayBack that is not given. */
#define QVNET_SEEK_NONE 0xFFFFFFFFU
/* The position at the end of a device's recording. */
#define QVNET_POSITION_END 0xFFFFFFFFU

/*
 * How far a playback is.
 *
 * A local file tells seconds, once a second unless it is paused; at its end the position equals the total. A device's
 * recording tells KiB when it is played by file and seconds when by time, and QVNET_POSITION_END at its end.
 */
typedef void (*PlayBackPosCallBack)(int32_t lPlayHandle, uint32_t dwTotal, uint32_t dwPosition, void* pUser);

/*
 * Plays a stream that was saved or downloaded raw. At the end the last picture stays until QVNET_StopPlayBack. This
 * reads the whole file first: don't call it on the thread of the user interface.
 *
 * hWnd       the id of an X11 window on the display that DISPLAY names; never null. The picture fills it and follows
 *            its size. A window that can't be reached is not drawn, and all else goes on. One that has just been made
 *            may not have reached the X server yet: call XSync first when the film is to be paused at once.
 * pCallBack  may be null
 *
 * Returns the play handle, or 0: with QVNET_ERROR_FILE for a file that is missing, empty or of another kind, MP4 too.
 */
QVNET_API int32_t QVNET_PlayBackLocalFile(const char* szFileName, void* hWnd, PlayBackPosCallBack pCallBack,
                                          void* pUser);

/* Ends a playback and frees its handle. */
QVNET_API int32_t QVNET_StopPlayBack(int32_t lPlayHandle);

/* Pauses, or with 0 goes on. */
QVNET_API int32_t QVNET_PausePlayBack(int32_t lPlayHandle, int32_t bPause);

/*
 * Goes to another place, also after the end; QVNET_ERROR_PARAMETER for one at or behind the end. A device's recording
 * that is paused shows the new place only when it goes on. The data callback can still get some pictures of the old
 * place: VideoFrameInfo.time tells, and for decoded ones QVNET_GetPlayBackOsdTime.
 *
 * dwOffsetTime  seconds from the start, or QVNET_SEEK_NONE to go by dwOffsetByte. In a range of time
 *               they count by the clock, gaps included; a place in a gap fails with QVNET_ERROR_NO_RECORDING.
 * dwOffsetByte  bytes from the start of a local file, KiB from the start of a device's recording
 */
QVNET_API int32_t QVNET_SeekPlayBack(int32_t lPlayHandle, uint32_t dwOffsetTime, uint32_t dwOffsetByte);

/*
 * Double and halve the speed, between an eighth and 8 times the normal one. Sound is heard at normal speed only. A
 * device's recording without a window has no speed: see remote_playback.h.
 */
QVNET_API int32_t QVNET_FastPlayBack(int32_t lPlayHandle);
QVNET_API int32_t QVNET_SlowPlayBack(int32_t lPlayHandle);

/*
 * Plays at normal speed again, also after steps. A device's recording that was paused needs QVNET_PausePlayBack with 0
 * as well, or it soon stands still.
 */
QVNET_API int32_t QVNET_NormalPlayBack(int32_t lPlayHandle);

/*
 * Show the next picture, or the one before, and stay there. Only a local file can step back.
 *
 * bStop  other than 0 ends the stepping instead, and plays on as QVNET_NormalPlayBack does
 */
QVNET_API int32_t QVNET_StepPlayBack(int32_t lPlayHandle, int32_t bStop);
QVNET_API int32_t QVNET_StepBackwardPlayBack(int32_t lPlayHandle, int32_t bStop);

/* Goes to a picture of a local file. They count from 0. */
QVNET_API int32_t QVNET_SetFramePlayBack(int32_t lPlayHandle, int32_t nFrame);

/*
 * Writes the number of pictures in a local file to both destinations, 0 for a device's recording. Either may be null.
 *
 * Always returns 0. For a handle that is not valid nothing is written.
 */
QVNET_API int32_t QVNET_GetFramePlayBack(int32_t lPlayHandle, int32_t* pnFileFrames, int32_t* pnPlayFrames);

/*
 * When the picture that is shown was taken, and when the playback starts and ends, by the device's clock; of a range
 * the times that were asked for. What is not known yet, as before the first picture, is all zeros. The picture's time
 * needs a window or decoded data. No pointer may be null.
 */
QVNET_API int32_t QVNET_GetPlayBackOsdTime(int32_t lPlayHandle, DateTime* pOsdTime, DateTime* pStartTime,
                                           DateTime* pEndTime);

#ifdef __cplusplus
}
#endif

#endif
