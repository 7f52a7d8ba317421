/* The name of a device, and the titles of its channels. */
#ifndef QVNET_GENERAL_CONFIG_H
#define QVNET_GENERAL_CONFIG_H

#include <stdint.h>

typedef struct GENERAL_CFG {
    int32_t nLocalNo;
    char szMachineName[32];
    uint8_t byReserved[4096];
} GENERAL_CFG;

typedef struct CHANNEL_TITLE {
    int32_t nSynToFront; /* 1: the camera shows the title, too */
    char szName[80];
    uint8_t byReserved[256];
} CHANNEL_TITLE;

/*
 * The titles of the first 32 channels, or that of any single one in the first entry. Empty titles are left out when it
 * is set.
 */
typedef struct CHANNEL_TITLE_CFG {
    CHANNEL_TITLE stTitle[32];
    uint8_t byReserved[256];
} CHANNEL_TITLE_CFG;

#endif
