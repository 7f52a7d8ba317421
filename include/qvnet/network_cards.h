/* The network cards of a recorder. */
#ifndef QVNET_NETWORK_CARDS_H
#define QVNET_NETWORK_CARDS_H

#include <stdint.h>

typedef struct NET_CARD_MODE_CFG {
    int32_t nSize;
    int32_t nMode; /* how the cards work together */
    uint8_t byReserved[16];
} NET_CARD_MODE_CFG;

#endif
