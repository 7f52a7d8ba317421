/* The network cards of a recorder. */
#ifndef QVNET_NETWORK_CARDS_H
#define QVNET_NETWORK_CARDS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct NET_CARD_MODE_CFG {
    int32_t nSize;
    int32_t nMode; /* how the cards work together */
    uint8_t byReserved[16];
} NET_CARD_MODE_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* How the network cards of a recorder work together. */
QVNET_API int32_t QVNET_GetNetCardMode(int32_t lLoginID, NET_CARD_MODE_CFG* pConfig);
QVNET_API int32_t QVNET_SetNetCardMode(int32_t lLoginID, const NET_CARD_MODE_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
