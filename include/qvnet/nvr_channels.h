/*
 * The network channels of a recorder: the cameras that it records over the network.
 *
 * What protocols, resolutions, states, modes and errors mean is the recorder's.
 */
#ifndef QVNET_NVR_CHANNELS_H
#define QVNET_NVR_CHANNELS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- How the recorder reaches its cameras ----------------------------------------------------------------------- */

/* A text that doesn't fit its field, which needs room for a zero byte, is read as an empty one. */
typedef struct QVNET_NVR_NET_CHANNEL {
    uint32_t protocol; /* see QVNET_NVR_PROTOCOL_SORT */
    char ip[256];
    int32_t Port;
    char UserName[64];
    char Password[64];
    uint32_t channel; /* of the camera */
    int32_t bEnable;
    int32_t nNvrResolution;
    int32_t bTimeEnable;
    uint8_t byReserved[32];
} QVNET_NVR_NET_CHANNEL;

typedef struct QVNET_NVR_NET_CONFIG {
    int32_t nSize;     /* of this structure */
    int32_t nValidNum; /* entries in use */
    int32_t nMaxEncode;
    QVNET_NVR_NET_CHANNEL NetConfig[32];
} QVNET_NVR_NET_CONFIG;

/* The same for recorders with more channels. */
typedef struct QVNET_NVR_NET_CONFIG_EX {
    int32_t nValidNum;
    QVNET_NVR_NET_CHANNEL NetConfig[1024];
} QVNET_NVR_NET_CONFIG_EX;

/* A question about one camera, and the answer. */
typedef struct QVNET_NVR_CUR_CHANNEL_INFO {
    uint32_t nSize;
    uint32_t nChannelNum; /* the channel that the recorder reports */
    int32_t nError;
    uint8_t byReserved[8];
    QVNET_NVR_NET_CHANNEL configNetChN; /* asked with all but bTimeEnable */
} QVNET_NVR_CUR_CHANNEL_INFO;

typedef struct QVNET_NVR_DEV_NET_PARAM {
    char ip[16];
    char subnetMask[16];
    char gateway[16];
    char primaryDNS[16];
    char secondaryDNS[16];
} QVNET_NVR_DEV_NET_PARAM;

/* A camera that the recorder's own search has found, and its network settings. */
typedef struct QVNET_NVR_SEARCHED_DEV_IP {
    QVNET_NVR_NET_CHANNEL basicParam; /* protocol, ip, Port, UserName and Password; the rest isn't used */
    QVNET_NVR_DEV_NET_PARAM netParam;
} QVNET_NVR_SEARCHED_DEV_IP;

/* The protocols by which the recorder can talk to cameras. */
typedef struct QVNET_NVR_PROTOCOL_SORT {
    int32_t nSize;
    int32_t nSortCount; /* entries in use */
    int32_t nSortList[64];
    char sortName[64][64]; /* the name of each */
} QVNET_NVR_PROTOCOL_SORT;

/* --- Numbers of channels ---------------------------------------------------------------------------------------- */

typedef struct QVNET_NVR_CHANNEL_INFO {
    int32_t nSize;
    int32_t nLocalChn;
    int32_t nMixChn;     /* local and network channels together */
    int32_t nMixAlarmIn; /* alarm inputs, the same */
} QVNET_NVR_CHANNEL_INFO;

/* How many channels of each kind the recorder has in one of its modes. */
typedef struct QVNET_NVR_CHANNEL_MODE_ITEM {
    uint32_t nLocalD1Channel;
    uint32_t nLocalCIFChannel;
    uint32_t nLocal_960H_channels;
    uint32_t nLocal720PChannels;
    uint32_t nLocal1080PChannels;
    uint32_t nLocal3MChannels;
    uint32_t nLocal5MChannels;
    uint32_t nPlayBackNum;
    uint32_t nNetChannel;
    uint32_t nAbility;
} QVNET_NVR_CHANNEL_MODE_ITEM;

typedef struct QVNET_NVR_CHANNEL_MODE {
    uint32_t nSize;
    uint32_t nMode;   /* the one in force */
    int32_t nModeNum; /* entries in use */
    QVNET_NVR_CHANNEL_MODE_ITEM channelMode[32];
} QVNET_NVR_CHANNEL_MODE;

/* --- States ----------------------------------------------------------------------------------------------------- */

typedef struct QVNET_NVR_CHANNEL_STATE_ITEM {
    uint32_t nChn;
    /* From QVNET_GetNetChnState of F6 recorders: 0 connected, 2 not connected, 3 logging in, 7 wrong password, 9 user
     * locked; and all that follows is 0 there. */
    uint32_t nState;
    uint32_t nWith; /* of the picture */
    uint32_t nHeight;
    uint32_t nFps;
    uint32_t nBitRate;
    uint8_t byReserved[16];
} QVNET_NVR_CHANNEL_STATE_ITEM;

typedef struct QVNET_NVR_NET_CHANNEL_STATE {
    int32_t nNetChnNum; /* entries in use */
    QVNET_NVR_CHANNEL_STATE_ITEM NetChnState[1024];
} QVNET_NVR_NET_CHANNEL_STATE;

typedef struct QVNET_NVR_CHANNEL_STATE {
    int32_t nSize; /* not used */
    int32_t nNetChnNum;
    QVNET_NVR_CHANNEL_STATE_ITEM NetChnState[32];
} QVNET_NVR_CHANNEL_STATE;

typedef QVNET_NVR_CHANNEL_STATE_ITEM REMOTE_DEVICE_STATUS;
typedef QVNET_NVR_NET_CHANNEL_STATE REMOTE_DEVICE_STATUS_LIST;

/* The functions return 1 or 0. A structure that is read is cleared first, and stays so when the call fails. */

/* --- Which cameras, and how they are reached -------------------------------------------------------------------- */

/*
 * The first two are for recorders with up to 32 network channels; further ones are left out.
 *
 * A set keeps what the recorder has beside these fields, such as an RTSP address: for each place in the list, also when
 * another camera comes there, and only while nValidNum stays the same.
 */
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

/* How many channels and alarm inputs the recorder has. */
QVNET_API int32_t QVNET_NVR_GetChannelInfo(int32_t lLoginID, QVNET_NVR_CHANNEL_INFO* pInfo);

/* The ways in which the recorder can share out local and network channels, and the one in force. */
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
