/* The names that a recorder gives to its channels. */
#ifndef QVNET_NVR_CHANNEL_NAMES_H
#define QVNET_NVR_CHANNEL_NAMES_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Entry i of both arrays belongs to channel i. */
typedef struct NVR_NET_CH_NAME_CFG {
    uint32_t nSize;
    uint32_t nValidNum;     /* channels in use; as the device says, also above 32 */
    int32_t bSyncFront[32]; /* the camera takes the name, too */
    char chName[32][64];
    uint8_t byReserved[512];
} NVR_NET_CH_NAME_CFG;

/* The same for recorders with more channels. */
typedef struct NVR_NET_CH_NAME_EX_CFG {
    uint32_t nValidNum; /* channels in use, 1024 at most */
    int32_t bSyncFront[1024];
    char chName[1024][80];
    uint8_t byReserved[512];
} NVR_NET_CH_NAME_EX_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* The names of the first 32 channels. */
QVNET_API int32_t QVNET_GetNetChName(int32_t lLoginID, NVR_NET_CH_NAME_CFG* pConfig);
QVNET_API int32_t QVNET_SetNetChName(int32_t lLoginID, const NVR_NET_CH_NAME_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
