/*
 * Picture and sound of a play handle: a live view, a playback or a local file.
 *
 * All of these need the player, and fail with QVNET_ERROR_NOT_SUPPORTED without it. They return 1 or 0. A stream is
 * only decoded while it has a window or decoded data is asked for; otherwise there is neither picture nor sound.
 */
#ifndef QVNET_RENDER_H
#define QVNET_RENDER_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/media_data.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Saves the current picture: as JPEG when the path ends in ".jpg" or ".jpeg", else as BMP. Fails with QVNET_ERROR_FILE
 * when it can't be written. Before the first picture has been decoded this and the next function return 0 and leave the
 * last error as it is.
 */
QVNET_API int32_t QVNET_CapturePicture(int32_t lPlayHandle, const char* szPath);
QVNET_API int32_t QVNET_GetPictureSize(int32_t lPlayHandle, int32_t* pnWidth, int32_t* pnHeight);
/* The part of the picture that fills the window, in pixels of the picture; all 0 is the whole. */
QVNET_API int32_t QVNET_SetDisplayRegion(int32_t lPlayHandle, int32_t nLeft, int32_t nTop, int32_t nRight,
                                         int32_t nBottom);
/* How many B pictures in a row are skipped. */
QVNET_API int32_t QVNET_ThrowBFrameNum(int32_t lPlayHandle, int32_t nCount);

/* Sets the callback that may draw on the pictures of all live views and playbacks; null removes it. */
QVNET_API int32_t QVNET_RigisterDrawFun(DrawCallBack pCallBack, void* pUser);

/* --- For live views only. Another handle above 0 leaves the last error as it is. */

/* How many pictures are kept in reserve, 0 to 6 and 400 ms at most: more are smoother, fewer are sooner. */
QVNET_API int32_t QVNET_AdjustFluency(int32_t lPlayHandle, int32_t nLevel);
/* 127 and 128 change nothing. An even value reads back as the odd one below it. */
QVNET_API int32_t QVNET_QVSetVideoEffect(int32_t lPlayHandle, uint8_t nBrightness, uint8_t nContrast, uint8_t nHue,
                                         uint8_t nSaturation);
QVNET_API int32_t QVNET_QVGetVideoEffect(int32_t lPlayHandle, uint8_t* pnBrightness, uint8_t* pnContrast,
                                         uint8_t* pnHue, uint8_t* pnSaturation);

/* --- Sound */

/* Fails too when it is on already. */
QVNET_API int32_t QVNET_OpenSound(int32_t lPlayHandle);
/* Switches off the sound of all handles. Returns 1, also without the player. */
QVNET_API int32_t QVNET_CloseSound(void);
/* In percent. */
QVNET_API int32_t QVNET_SetVolume(int32_t lPlayHandle, int32_t nVolume);
QVNET_API int32_t QVNET_GetVolume(int32_t lPlayHandle, int32_t* pnVolume);

#ifdef __cplusplus
}
#endif

#endif
