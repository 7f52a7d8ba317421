/*
 * Video analytics that count the people who cross a line.
 *
 * Values and thresholds mean what the device makes of them.
 */
#ifndef QVNET_ANALYTICS_COUNTING_H
#define QVNET_ANALYTICS_COUNTING_H

#include <stdint.h>

#include "qvnet/analytics_shapes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_IVA_STAFF_COUNT {
    int32_t size;
    int32_t nWidth;
    int32_t nHeight;
    int32_t nObjWidth;
    QVNET_IVA_POINT ptStart; /* of the line */
    QVNET_IVA_POINT ptEnd;
    QVNET_IVA_POINT ptDirection;
    int32_t nPassFrames;
    int32_t nMutiObjWidth;
    int32_t nMutiObjWidthEdge;
    int32_t nThreshBackDiff;
    int32_t nThreshFrameDiff;
    int32_t bStartPtLabel;
    int32_t bEndPtLabel;
    int32_t nHalfObjW;
} QVNET_IVA_STAFF_COUNT;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* The line, and how people are told apart. */
QVNET_API int32_t QVNET_IVA_GetStaffCountConfig(int32_t lLoginID, QVNET_IVA_STAFF_COUNT* pConfig);
QVNET_API int32_t QVNET_IVA_SetStaffCountConfig(int32_t lLoginID, const QVNET_IVA_STAFF_COUNT* pConfig);

/* The same for one channel. */
QVNET_API int32_t QVNET_IVA_GetStaffCountConfigEx(int32_t lLoginID, QVNET_IVA_STAFF_COUNT* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetStaffCountConfigEx(int32_t lLoginID, const QVNET_IVA_STAFF_COUNT* pConfig,
                                                  int32_t nChannel);

/* Resets the counter of a channel. The command is a code of the device. */
QVNET_API int32_t QVNET_IVA_ResetDev(int32_t lLoginID, int32_t nChannel, int32_t nResetCmd);

#ifdef __cplusplus
}
#endif

#endif
