/* Where a device stores its recordings: on which servers and when, and for each channel. */
#ifndef QVNET_STORAGE_CONFIG_H
#define QVNET_STORAGE_CONFIG_H

#include <stdint.h>

typedef struct QVNET_STORE_TIME {
    uint32_t dwBytes[6]; /* each 0 to 255 */
    uint32_t dwWord1;
    uint32_t dwWord2;
    uint32_t dwWord3;
    uint8_t byReserved1[16];
    /* These two count in stTime[31][6][1] only, and belong to the whole server. The second is read only. */
    uint8_t byValue4;
    uint8_t byValue5;
    uint8_t byReserved2[2];
} QVNET_STORE_TIME;

#define QVNET_STORE_ABSENT 0xFFFFFFFFU

/* A server. */
typedef struct QVNET_STORE_POSITION {
    uint32_t dwSize; /* of this structure, or QVNET_STORE_ABSENT for a secondary server that the device hasn't */
    uint32_t dwValue1;
    char szServerIP[16]; /* dotted */
    uint16_t wPort;
    char szText1[240];
    char szText2[64];
    uint8_t byText3[64]; /* 63 bytes travel */
    uint8_t byReserved1[2];
    uint32_t dwValue2;
    uint32_t dwValue3;
    uint8_t byReserved2[4];
    QVNET_STORE_TIME stTime[32][7][2]; /* of main servers: by channel (16 or 32 of them) and day */
    uint32_t dwAbility;                /* read only, in the first entry: a bit for each kind of storage */
    uint32_t dwTailValue;
    uint8_t byTailText[64]; /* 63 bytes travel */
    int32_t nTailValue;     /* -128 to 127 */
    uint8_t byReserved3[52];
} QVNET_STORE_POSITION;

/* Pass all of it, or only the first one or two entries: the other servers then stay as they are. */
typedef struct QVNET_STORE_POSITION_CFG {
    QVNET_STORE_POSITION stEntry[4]; /* a main server, its secondary one, and the same again */
    uint32_t dwDualServer;           /* read only: 1 when the device has the second pair */
} QVNET_STORE_POSITION_CFG;

/* Of devices with more than 16 channels only single ones can be read. */
typedef struct QVNET_CHANNEL_STORE_POSITION {
    uint32_t dwSize; /* of this structure */
    uint32_t dwParam1;
    uint32_t dwParam2;
    uint32_t dwParam3;
    uint32_t dwParam4;
    uint32_t dwParam5;
    uint32_t dwParam6;
    uint8_t byData[240];
    uint32_t dwParam7; /* read only */
    uint8_t byReserved[124];
} QVNET_CHANNEL_STORE_POSITION;

#endif
