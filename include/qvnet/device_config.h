/*
 * The configuration of a device: its settings by number, its clock, and the texts on its pictures.
 */
#ifndef QVNET_DEVICE_CONFIG_H
#define QVNET_DEVICE_CONFIG_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"
#include "qvnet/general_config.h"
#include "qvnet/network_config.h"
#include "qvnet/record_config.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Settings --------------------------------------------------------------------------------------------------- */

enum {
    QVNET_CONFIG_NETWORK = 2, /* QVNET_NET_CFG */
    QVNET_CONFIG_RECORD = 5,  /* QVNET_RECORD_CFG, for each channel */

    /* Of F6 devices only */
    QVNET_CONFIG_GENERAL = 266,       /* GENERAL_CFG */
    QVNET_CONFIG_CHANNEL_TITLES = 267 /* CHANNEL_TITLE_CFG, for all channels or a single one */
};

/*
 * Reads a setting.
 *
 * dwCommand    QVNET_CONFIG_...
 * lChannel     for settings of channels: from 0, or -1 for all, whose structures then follow each other; -1 for others
 * pBuffer      gets the structure or structures; filled with zeros when it fails
 * dwSize       the size of that buffer
 * pdwReturned  gets the number of bytes that were filled
 *
 * Returns 1 or 0. What this version doesn't support fails with QVNET_ERROR_NOT_SUPPORTED.
 */
QVNET_API int32_t QVNET_GetDevConfig(int32_t lLoginID, uint32_t dwCommand, int32_t lChannel, void* pBuffer,
                                     uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait);

/* The same with one more value, which only settings of F6 devices use. */
QVNET_API int32_t QVNET_GetDevConfigEx(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                       void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait);

/*
 * Changes a setting. Read it first: the structure is written whole. What the device keeps beside it stays, and several
 * threads may change settings of a device at the same time.
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_SetDevConfig(int32_t lLoginID, uint32_t dwCommand, int32_t lChannel, const void* pBuffer,
                                     uint32_t dwSize, uint32_t nWait);
QVNET_API int32_t QVNET_SetDevConfigEx(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                       const void* pBuffer, uint32_t dwSize, uint32_t nWait);

/* --- Clock ------------------------------------------------------------------------------------------------------ */

/* Both return 1 or 0. */
QVNET_API int32_t QVNET_QueryDeviceTime(int32_t lLoginID, DateTime* pTime, uint32_t nWait);
QVNET_API int32_t QVNET_SetupDeviceTime(int32_t lLoginID, const DateTime* pTime);

/* --- Texts on the picture --------------------------------------------------------------------------------------- */

typedef struct ChannelOsdString {
    uint32_t dwEnable;       /* other than 0: the lines are shown */
    uint32_t dwAttribute[6]; /* of each line, 0 to 255 */
    char szLine[6][20];
} ChannelOsdString;

/* Sets the lines that a channel (0 to 31) shows. nSize is that of the structure. Returns 1 or 0. */
QVNET_API int32_t QVNET_SetupChannelOsdString(int32_t lLoginID, int32_t lChannel, const ChannelOsdString* pString,
                                              uint32_t nSize);

/* Does nothing and returns 0; the last error stays. */
QVNET_API int32_t QVNET_SetMaxFlux(int32_t lLoginID, uint32_t dwFlux);

#ifdef __cplusplus
}
#endif

#endif
