/*
 * The NQ module by which some devices send their video over the air.
 *
 * Its numbers mean what the device makes of them.
 */
#ifndef QVNET_WIRELESS_MODULE_H
#define QVNET_WIRELESS_MODULE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_NQ_WIRELESS_CFG {
    int32_t nSize;
    int32_t nPid;
    int32_t nCid;
    int32_t nChannel;
    int32_t nEncryption;
    int32_t nBand;
    uint8_t byReserved[12];
} QVNET_NQ_WIRELESS_CFG;

typedef struct QVNET_NQ_WIRELESS_STATE_ITEM {
    char szBcdmaId[32]; /* empty when the device's doesn't fit */
    char szVersion[32]; /* the same */
    int32_t nPid;
    int32_t nCid;
    int32_t nStn;
    int32_t nState;
} QVNET_NQ_WIRELESS_STATE_ITEM;

typedef struct QVNET_NQ_WIRELESS_STATE {
    int32_t nSize;
    int32_t nValid; /* entries; as the device says, also above 32 */
    QVNET_NQ_WIRELESS_STATE_ITEM state[32];
    uint8_t byReserved[16];
} QVNET_NQ_WIRELESS_STATE;

typedef struct QVNET_NQ_WIRELESS_CHANNEL {
    int32_t nSize;
    int32_t nValid;         /* entries in use; sent as it is, also above 32 */
    int32_t bCfgSelect[32]; /* this channel is chosen */
} QVNET_NQ_WIRELESS_CHANNEL;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* The module's settings. */
QVNET_API int32_t QVNET_GetNQWireless(int32_t lLoginID, QVNET_NQ_WIRELESS_CFG* pConfig);
QVNET_API int32_t QVNET_SetNQWireless(int32_t lLoginID, const QVNET_NQ_WIRELESS_CFG* pConfig);

/* Reads the state of its links. */
QVNET_API int32_t QVNET_GetNQWirelessState(int32_t lLoginID, QVNET_NQ_WIRELESS_STATE* pInfo);

/* Chooses among its channels. */
QVNET_API int32_t QVNET_SetNQWirelessChannel(int32_t lLoginID, const QVNET_NQ_WIRELESS_CHANNEL* pConfig);

#ifdef __cplusplus
}
#endif

#endif
