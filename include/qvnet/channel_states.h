/* What the channels of a device are doing: recording and streaming. */
#ifndef QVNET_CHANNEL_STATES_H
#define QVNET_CHANNEL_STATES_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct CHANNEL_RECORD_STATE_INFO {
    int32_t nSize;
    int32_t nChannelNum;
    int32_t dwRecordStateMask; /* a bit for each channel that is recording */
    uint8_t byReserved[16];
} CHANNEL_RECORD_STATE_INFO;

typedef struct CHANNEL_STREAM_STATE_ENTRY {
    int32_t nStreamState;
    int32_t bModify; /* this entry is to be changed */
    uint8_t byReserved[512];
} CHANNEL_STREAM_STATE_ENTRY;

typedef struct CHANNEL_STREAM_STATE_CFG {
    int32_t nSize;       /* isn't sent */
    int32_t nChannelNum; /* entries in use; as the device says, also above 32 */
    CHANNEL_STREAM_STATE_ENTRY stream[32];
} CHANNEL_STREAM_STATE_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Reads which channels are recording. */
QVNET_API int32_t QVNET_GetChannelRecordState(int32_t lLoginID, CHANNEL_RECORD_STATE_INFO* pInfo);

/* The state of each channel's stream. */
QVNET_API int32_t QVNET_GetChannelStreamState(int32_t lLoginID, CHANNEL_STREAM_STATE_CFG* pConfig);
QVNET_API int32_t QVNET_SetChannelStreamState(int32_t lLoginID, const CHANNEL_STREAM_STATE_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
