/*
 * What the video analytics have seen in a snapshot. Devices put it into the JPEG picture, for applications to draw.
 */
#ifndef QVNET_OVERLAY_OBJECTS_H
#define QVNET_OVERLAY_OBJECTS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct OverlayObjectPoint {
    int32_t nX;
    int32_t nY;
} OverlayObjectPoint;

/* A box, a region, a wire or a line. */
typedef struct OverlayObjectInfo {
    int32_t nEventCode; /* 100 for a wire, 200 for a region or a plain box, else the code of the alarm; 0 for none */
    uint8_t byColor[3];
    uint8_t byBox;      /* 255 for a box, else 0 */
    int32_t nDirection; /* of a wire or a line */
    int32_t nObjectID;  /* of a box or a line */
    uint8_t byReserved[1024];
    int32_t nPointCount;
    OverlayObjectPoint stPoints[127];
    uint8_t byReserved2[4];
} OverlayObjectInfo;

/*
 * Reads the objects of a snapshot, as many as the array has room for. Needs no device.
 *
 * With an nLength of 260 or more pPicture is the picture. With a smaller one it is the path of a file, and is read to
 * its terminator, 259 characters at most. So refuse a picture from outside that has fewer than 260 bytes: it is no
 * picture, and could name any file.
 *
 * Returns 1, or 0: QVNET_ERROR_FILE when the path leads to no regular file, QVNET_ERROR_BAD_DATA for a picture without
 * such data.
 */
QVNET_API int32_t QVNET_GetOverlayObject(const void* pPicture, int32_t nLength, OverlayObjectInfo* pObjects,
                                         int32_t nMaxCount, int32_t* pnCount);

#ifdef __cplusplus
}
#endif

#endif
