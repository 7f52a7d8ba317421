/* A picture of where there has been movement in the view of an F6 camera. */
#ifndef QVNET_HEAT_MAP_H
#define QVNET_HEAT_MAP_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct HEATMAP_PIC_INFO {
    int32_t nWidth;
    int32_t nHeight;
    DateTime stStartTime; /* of the data that the picture shows */
    DateTime stEndTime;
} HEATMAP_PIC_INFO;

/*
 * Fetches the heat map of a span of time.
 *
 * pPicture  gets the picture, which is left out when this or pnLength is null
 * nSize     the size of that buffer; a larger picture fails with QVNET_ERROR_BUFFER_TOO_SMALL
 * pnLength  gets the length of the picture
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_HeatMapGetPicByTime(int32_t lLoginID, const DateTime* pStartTime, const DateTime* pEndTime,
                                            HEATMAP_PIC_INFO* pInfo, void* pPicture, int32_t nSize, uint32_t* pnLength,
                                            uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
