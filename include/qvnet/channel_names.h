/*
 * The names of a device's channels.
 *
 * Devices don't acknowledge new names: a set that succeeds has sent them. Most keep them as one text with "&&" between
 * them; there a new name that contains "&&" or ends in "&" fails with QVNET_ERROR_PARAMETER.
 */
#ifndef QVNET_CHANNEL_NAMES_H
#define QVNET_CHANNEL_NAMES_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/nvr_channel_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Reads the names into fields of 32 bytes, one for each channel; longer ones are cut.
 *
 * nSize    the size of the buffer
 * pnCount  gets the number of names in it; older devices may give more or fewer than they have channels
 * nWait    older devices don't answer the first question, and are asked in their own way after this time
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_QueryChannelName(int32_t lLoginID, char* pNames, int32_t nSize, int32_t* pnCount,
                                         uint32_t nWait);

/*
 * Sets the names from fields of 32 bytes, of which there must be at least 16. Channels behind the last field keep their
 * names, and so do those whose field holds what QVNET_QueryChannelName gives. That takes reading them: when the device
 * doesn't tell them, only a set of all its names can succeed. Returns 1 or 0.
 */
QVNET_API int32_t QVNET_SetupChannelName(int32_t lLoginID, const char* pNames, int32_t nSize);

/*
 * The same for longer names and for any number of channels. They fail for older devices, which keep 32 bytes for each
 * name. Both return 1 or 0. bSyncFront travels only to and from devices with more than 32 channels. The wait must be
 * above 0; nReserved isn't used.
 */
QVNET_API int32_t QVNET_QueryChannelNameEx(int32_t lLoginID, NVR_NET_CH_NAME_EX_CFG* pNames, int32_t nWait);
QVNET_API int32_t QVNET_SetupChannelNameEx(int32_t lLoginID, const NVR_NET_CH_NAME_EX_CFG* pNames, int32_t nReserved);

#ifdef __cplusplus
}
#endif

#endif
