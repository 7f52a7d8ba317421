/*
 * Live view: what a device's cameras see now.
 *
 *     int32_t lPlayHandle = QVNET_RealPlayEx(lLoginID, 0, NULL, QVNET_PLAY_MAIN);
 *     QVNET_SetRealDataCallBackEx(lPlayHandle, OnData, NULL, QVNET_WANT_VIDEO_FRAMES);
 *     QVNET_MakeKeyFrame(lLoginID, 0, 0);
 *     ...
 *     QVNET_StopRealPlay(lPlayHandle);
 *
 * A callback gets what comes after it is set, often without the first key picture. Nothing can be decoded before the
 * next one, which may be seconds away: so ask for it.
 *
 * Views of the same stream share it. After a reconnection a view goes on under its handle, with its callbacks, its
 * window and its files. Controls of picture and sound are in render.h.
 *
 * The data callbacks of a login run one at a time, on threads of the library. While they take their time the data
 * waits, 256 MiB at most (the environment variable QVNET_STREAM_LIMIT, in bytes); then the newest is lost. Buffers and
 * records are valid during the call.
 */
#ifndef QVNET_LIVE_VIEW_H
#define QVNET_LIVE_VIEW_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/media_data.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What to view. A combined view shows several channels in one picture: the group in which the given channel lies. */
typedef enum PlayType {
    QVNET_PLAY_REAL = 0,  /* the channel's main stream */
    QVNET_PLAY_MULTI = 1, /* all channels combined */
    QVNET_PLAY_MAIN = 2,  /* as QVNET_PLAY_REAL */
    QVNET_PLAY_SUB_1 = 3, /* the channel's further streams */
    QVNET_PLAY_SUB_2 = 4,
    QVNET_PLAY_SUB_3 = 5,
    QVNET_PLAY_MULTI_1 = 6, /* combined views of so many pictures */
    QVNET_PLAY_MULTI_4 = 7,
    QVNET_PLAY_MULTI_8 = 8,
    QVNET_PLAY_MULTI_9 = 9,
    QVNET_PLAY_MULTI_16 = 10,
    QVNET_PLAY_MULTI_6 = 11,
    QVNET_PLAY_MULTI_12 = 12,
    QVNET_PLAY_COMBINED = 13, /* the combined view as the device has it */
    QVNET_PLAY_MULTI_32 = 14,
    QVNET_PLAY_SCREEN = 10000 /* plus the number of a screen: four pictures of that screen */
} PlayType;

/* Gets each piece of the stream; nDataType is QVNET_DATA_RAW. */
typedef void (*RealDataCallBack)(int32_t lPlayHandle, uint32_t nDataType, const uint8_t* pBuffer, uint32_t nLength,
                                 void* pUser);

/*
 * Gets what has been asked for. pInfo is, by nDataType:
 *
 * QVNET_DATA_RAW            null
 * QVNET_DATA_VIDEO_FRAME    a VideoFrameInfo
 * QVNET_DATA_AUDIO_FRAME    an AudioFrameInfo
 * QVNET_DATA_DECODED_VIDEO  no pointer, but the number width * 65536 + height
 * QVNET_DATA_DECODED_AUDIO  a DecodedSoundInfo
 *
 * Decoded data comes on a thread of the player, beside the other kinds. A callback that is slower than the camera can
 * fall behind by 750 decoded pictures: rather keep the newest one for a thread of your own.
 */
typedef void (*RealDataCallBackEx)(int32_t lPlayHandle, uint32_t nDataType, const uint8_t* pBuffer, uint32_t nLength,
                                   void* pInfo, void* pUser);

/*
 * Starts a view and returns its play handle, or 0. That doesn't mean that pictures come: the first data tells. When
 * none come, stop all views of that stream before you start another, which would only share it. Channels count from 0.
 *
 * hWindow is the id of an X11 window, which needs the player, or null. One that can't be reached is no failure, and
 * shows nothing; screens of 16, 24 and 32 bits are drawn. A toolkit that makes its window anew gives it another id:
 * start a new view with that. The last picture stays in the window after the stop: paint over it then.
 *
 * When the device doesn't start the view the last error is QVNET_ERROR_VIEW_REFUSED or QVNET_ERROR_VIEW_NO_RESOURCES.
 */
QVNET_API int32_t QVNET_RealPlayEx(int32_t lLoginID, int32_t nChannel, void* hWindow, int32_t nPlayType);
/* The same with QVNET_PLAY_REAL, and with QVNET_PLAY_MULTI. */
QVNET_API int32_t QVNET_RealPlay(int32_t lLoginID, int32_t nChannel, void* hWindow);
QVNET_API int32_t QVNET_MultiPlay(int32_t lLoginID, void* hWindow);

/*
 * Each of these stops any view and finishes its files. None of its callbacks begins afterwards. Whether the files are
 * whole is told only by QVNET_StopSaveRealData, called before.
 */
QVNET_API int32_t QVNET_StopRealPlay(int32_t lPlayHandle);
QVNET_API int32_t QVNET_StopRealPlayEx(int32_t lPlayHandle);
QVNET_API int32_t QVNET_StopMultiPlay(int32_t lPlayHandle);

/*
 * A view has one callback of each kind; null removes it. nFlags is a combination of QVNET_WANT_..., 0 counting as
 * QVNET_WANT_RAW. A handle above 0 that is no view's leaves the last error as it is.
 */
QVNET_API int32_t QVNET_SetRealDataCallBack(int32_t lPlayHandle, RealDataCallBack pCallBack, void* pUser);
QVNET_API int32_t QVNET_SetRealDataCallBackEx(int32_t lPlayHandle, RealDataCallBackEx pCallBack, void* pUser,
                                              uint32_t nFlags);

/*
 * Saves a view or a playback from now on: as MP4 when the path ends in ".mp4" and has that nowhere else, otherwise as
 * the stream comes. One file of each kind can be written at a time: a second path for the stream as it comes ends the
 * first file, and a second MP4 path fails with QVNET_ERROR_FILE until QVNET_StopSaveRealData. A file that exists is
 * overwritten. A path has 259 bytes at most.
 *
 * To change files without losing a picture, open a second view, save that one, and only then set its callback. When
 * this gets the first key picture (QVNET_PICTURE_KEY), stop the first view.
 *
 * MP4 takes H.264 and H.265 only, and begins with a key picture; the stream as it comes begins anywhere. When the
 * device changes its sound, or the codec, size or frame rate of its pictures, and when a full disk has room again, the
 * recording goes on in a new file: after "name.mp4" comes "name_1.mp4", past files that exist already. B pictures carry
 * no times of their own, so players may show them out of order. Apple's players take H.265 only with another tag, which
 * FFmpeg can set: "ffmpeg -i name.mp4 -c copy -tag:v hvc1 new.mp4".
 *
 * An MP4 file is playable only once it is finished: an application whose recordings must survive a crash saves the
 * stream as it comes. Other programs don't know that format, but FFmpeg finds the pictures in it, though not the sound:
 * "ffmpeg -f h264 -framerate 25 -i name -c copy new.mp4", with the camera's frame rate, and "-f hevc" for H.265. It
 * takes sound of plain samples for pictures, too: then write the frames of QVNET_WANT_VIDEO_FRAMES to a file instead.
 */
QVNET_API int32_t QVNET_SaveRealData(int32_t lPlayHandle, const char* szPath);
/*
 * Finishes the files. Fails with QVNET_ERROR_FILE when they lack something that has come, or an MP4 file has none of
 * the pictures although a key picture has come; and after three seconds when a write hangs or the disk can't keep up.
 *
 * What then still waits behind a slow disk or a slow callback isn't in the files, and isn't told. When the next
 * recording of the view begins at once, it mostly goes on with that.
 */
QVNET_API int32_t QVNET_StopSaveRealData(int32_t lPlayHandle);

/* Asks for a key picture in a stream (0 the main one, to 3). Returns 1 once the request is written. */
QVNET_API int32_t QVNET_MakeKeyFrame(int32_t lLoginID, uint8_t nChannel, uint8_t nStream);

/*
 * The bytes received since the last call: by a view or a playback, or with lPlayHandle 0 by all of a login. Counting
 * begins with the first call. 0xFFFFFFFF for an unknown handle or login.
 */
QVNET_API uint32_t QVNET_GetStatiscFlux(int32_t lLoginID, int32_t lPlayHandle);

#ifdef __cplusplus
}
#endif

#endif
