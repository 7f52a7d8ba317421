/*
 * Network video recorders: the cameras that they record over the network.
 *
 * The functions return 1 or 0. A structure that is read is cleared first.
 */
#ifndef QVNET_NVR_H
#define QVNET_NVR_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/nvr_channels.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Which cameras, and how they are reached -------------------------------------------------------------------- */

/* The first two are for recorders with up to 32 network channels; further ones are left out. */
QVNET_API int32_t QVNET_NVR_GetNetConfig(int32_t lLoginID, QVNET_NVR_NET_CONFIG* pConfig);
QVNET_API int32_t QVNET_NVR_SetNetConfig(int32_t lLoginID, QVNET_NVR_NET_CONFIG config);
QVNET_API int32_t QVNET_NVR_GetNetConfigEx(int32_t lLoginID, QVNET_NVR_NET_CONFIG_EX* pConfig);
QVNET_API int32_t QVNET_NVR_SetNetConfigEx(int32_t lLoginID, const QVNET_NVR_NET_CONFIG_EX* pConfig);

/* Looks a camera up. The structure says which one, in configNetChN, and gets the answer. */
QVNET_API int32_t QVNET_NVR_GetCurNetChannelInfo(int32_t lLoginID, QVNET_NVR_CUR_CHANNEL_INFO* pInfo);

/*
 * The network settings of a camera that the recorder's search has found. The structure says which one, in basicParam,
 * and gets the answer. The last argument isn't used.
 */
QVNET_API int32_t QVNET_GetSearchedOutDevIP(int32_t lLoginID, QVNET_NVR_SEARCHED_DEV_IP* pInfo, int32_t nReserved);
QVNET_API int32_t QVNET_SetSearchedOutDevIP(int32_t lLoginID, const QVNET_NVR_SEARCHED_DEV_IP* pInfo,
                                            int32_t nReserved);

/* The protocols by which the recorder can talk to cameras. */
QVNET_API int32_t QVNET_GetProtocolSort(int32_t lLoginID, QVNET_NVR_PROTOCOL_SORT* pInfo);

/* --- Numbers of channels, and how they are ---------------------------------------------------------------------- */

QVNET_API int32_t QVNET_NVR_GetChannelInfo(int32_t lLoginID, QVNET_NVR_CHANNEL_INFO* pInfo);

QVNET_API int32_t QVNET_Nvr_GetChannelMode(int32_t lLoginID, QVNET_NVR_CHANNEL_MODE* pConfig);
QVNET_API int32_t QVNET_Nvr_SetChannelMode(int32_t lLoginID, const QVNET_NVR_CHANNEL_MODE* pConfig);

/* The states of the first 32 network channels. Entries beyond nNetChnNum stay as they are. */
QVNET_API int32_t QVNET_Nvr_GetNvrChnState(int32_t lLoginID, QVNET_NVR_CHANNEL_STATE* pState);
/* The states of all. */
QVNET_API int32_t QVNET_GetNetChnState(int32_t lLoginID, QVNET_NVR_NET_CHANNEL_STATE* pState);

#ifdef __cplusplus
}
#endif

#endif
