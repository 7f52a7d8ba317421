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

typedef struct NET_CARD_IP_ENTRY {
    char sUseIPAddr[16]; /* the addresses in use */
    char sUseIPMask[16];
    char sUseGatewayIP[16];
    char sCfgIPAddr[16]; /* the ones that are configured */
    char sCfgIPMask[16];
    char sCfgGatewayIP[16];
} NET_CARD_IP_ENTRY;

typedef struct NET_CARD_IP_LIST {
    int32_t nSize;
    int32_t nCardNum; /* as the device says, also above 2 */
    NET_CARD_IP_ENTRY ipInfo[2];
} NET_CARD_IP_LIST;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* How the network cards of a recorder work together. */
QVNET_API int32_t QVNET_GetNetCardMode(int32_t lLoginID, NET_CARD_MODE_CFG* pConfig);
QVNET_API int32_t QVNET_SetNetCardMode(int32_t lLoginID, const NET_CARD_MODE_CFG* pConfig);

/* Reads the addresses of each card. */
QVNET_API int32_t QVNET_GetNetCardIPInfo(int32_t lLoginID, NET_CARD_IP_LIST* pInfo);

#ifdef __cplusplus
}
#endif

#endif
