/*
 * What a device can do.
 */
#ifndef QVNET_SYSTEM_INFO_H
#define QVNET_SYSTEM_INFO_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What the library puts together. Any other number is the device's own, whose answer is handed on as it comes. */
enum {
    QVNET_INFO_ABILITIES = 26,      /* uint32_t[512]: a word for each ability, with a bit for each of its functions */
    QVNET_INFO_LOGIN_FLAG = 256,    /* uint32_t; like the next two from the answer to the login */
    QVNET_INFO_LOGIN_VALUE = 257,   /* uint32_t[3], of which the first is used */
    QVNET_INFO_LOGIN_LINKS = 258,   /* uint32_t */
    QVNET_INFO_SDK_289 = 289,       /* QVNET_SDK_INFO_289 */
    QVNET_INFO_ALARM_OUTPUTS = 305, /* uint32_t: how many there are */
    QVNET_INFO_PARTITIONS = 321,    /* QVNET_PARTITION_ABILITY */
    QVNET_INFO_RESOLUTIONS = 337    /* QVNET_RESOLUTION_ABILITY */
};

typedef struct QVNET_SDK_INFO_289 {
    uint32_t bEnable; /* 0 or 1 */
    uint32_t dwValue1;
    uint32_t dwValue2;
    uint32_t dwValue3;
    uint8_t byReserved[32];
} QVNET_SDK_INFO_289;

/* Whether the disks of a device are divided. */
typedef struct QVNET_PARTITION_ABILITY {
    uint32_t dwSupportPart; /* 0: they aren't */
    uint32_t dwMaxPartNum;
    uint8_t byReserved[32];
} QVNET_PARTITION_ABILITY;

/* What a channel can do in each resolution: its main stream from byte 0, the extra one from byte 32. The later stands
 * where both have something to say. */
typedef struct QVNET_CHANNEL_RESOLUTIONS {
    uint8_t byAbility[192];
} QVNET_CHANNEL_RESOLUTIONS;

typedef struct QVNET_RESOLUTION_ABILITY {
    uint32_t dwChannelNum; /* channels in use */
    QVNET_CHANNEL_RESOLUTIONS stChannel[32];
    uint8_t byReserved[128];
} QVNET_RESOLUTION_ABILITY;

/*
 * Asks a device about itself.
 *
 * nType        QVNET_INFO_..., or a number from 0 to 255 that the device knows
 * pBuffer      gets the answer
 * dwSize       the size of that buffer; it may be larger than needed
 * pdwReturned  gets the number of bytes that were filled; 0 when the device has nothing to say
 *
 * Returns 1 or 0. The last error is set in both cases, to 0 for a success.
 */
QVNET_API int32_t QVNET_QuerySystemInfo(int32_t lLoginID, int32_t nType, void* pBuffer, uint32_t dwSize,
                                        uint32_t* pdwReturned, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
