/* What an F6 device can do, and what it is. */
#ifndef QVNET_F6_DEVICE_H
#define QVNET_F6_DEVICE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    QVNET_F6_GROUP_LIVE_VIDEO = 0,
    QVNET_F6_GROUP_FILE_STREAMS = 1,
    QVNET_F6_GROUP_VIDEO_ANALYSIS = 2,
    QVNET_F6_GROUP_EVENTS = 3,
    QVNET_F6_GROUP_SERIAL_PORTS = 4,
    QVNET_F6_GROUP_NETWORK_APPLICATIONS = 5,
    QVNET_F6_GROUP_FACE_LIBRARY = 6,
};

typedef struct F6_GLOBAL_CAPS {
    int32_t nSupport;     /* 1: the device speaks F6 */
    uint8_t byGroup[256]; /* 1 for each group of methods that the device has: QVNET_F6_GROUP_... */
    uint8_t byReserved[4096];
} F6_GLOBAL_CAPS;

/* A value of the device's system, to be compared with what it has. */
typedef struct SYS_OPTION_CMP_INFO {
    int32_t nType;    /* 0: the id of its parts list, 1: its hardware id */
    char szData[256]; /* the text ends with a zero byte */
} SYS_OPTION_CMP_INFO;

/*
 * Asks what the device can do. Works for every device: nSupport is 1 when it speaks F6, else everything is 0.
 *
 * nWait  for the groups; whether the device speaks F6 is asked before, for up to 3 seconds
 *
 * Returns 1, or 0 without a record or when the device doesn't answer.
 */
QVNET_API int32_t QVNET_F6_GetGlobalCaps(int32_t lLoginID, F6_GLOBAL_CAPS* pCaps, uint32_t nWait);

/* Compares a value of the device's system. Returns 1 when it is the same, else 0. */
QVNET_API int32_t QVNET_F6_QueryOptionCmp(int32_t lLoginID, const SYS_OPTION_CMP_INFO* pInfo);

#ifdef __cplusplus
}
#endif

#endif
