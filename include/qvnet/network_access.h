/* What a device has switched on, and how it is reached: features, registration servers, trusted addresses, port mapping
 * and stream addresses.
 *
 * Texts end with a zero byte unless a field says otherwise. Reserved bytes are neither read nor sent. */
#ifndef QVNET_NETWORK_ACCESS_H
#define QVNET_NETWORK_ACCESS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct DEVICE_ENABLE_INFO {
    int32_t nSize;
    char szDevType[32];
    char szEn[64][8];      /* names of features; the list ends at the first empty one */
    uint32_t dwEnMask[64]; /* bit 0 of a feature's mask: it is on */
    uint8_t byReserved[28];
} DEVICE_ENABLE_INFO;

typedef struct REGSERVER_INFO {
    char ServerIp[16]; /* empty: no server */
    uint32_t ServerPort;
    uint32_t enable;
} REGSERVER_INFO;

/* The servers with which a device registers by itself. */
typedef struct REGSERVER_CONFIG {
    uint32_t dwEnable;
    uint8_t byReserved[32];
    REGSERVER_INFO ServerInfo[5];
} REGSERVER_CONFIG;

typedef struct NET_IP_FILTER_CFG {
    uint8_t byReserved1[4];
    uint32_t dwEnable;
    uint32_t dwType;
    uint8_t byReserved2[3236];
    uint32_t dwIPNum; /* trusted addresses in use */
    char SZIP[200][16];
    uint8_t byReserved3[288];
} NET_IP_FILTER_CFG;

typedef struct UPNP_STATE_INFO {
    int32_t nSize;
    int32_t nState;
    uint8_t byReserved[16];
} UPNP_STATE_INFO;

typedef struct RTSP_URL_INFO {
    int32_t nSize;
    int32_t nValidNum;       /* as the device says, also above 10 */
    char chRstpUrl[10][128]; /* an address may fill its field, without a zero byte */
    uint8_t byReserved[64];
} RTSP_URL_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Reads the features that the device has switched on. */
QVNET_API int32_t QVNET_Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo);

/* The servers with which the device registers by itself. Entries without an address aren't written. */
QVNET_API int32_t QVNET_GetRvLinkConfig(int32_t lLoginID, REGSERVER_CONFIG* pConfig);
QVNET_API int32_t QVNET_SetRvLinkConfig(int32_t lLoginID, const REGSERVER_CONFIG* pConfig);

/* The addresses that the device trusts. */
QVNET_API int32_t QVNET_GetIPFilterCfg(int32_t lLoginID, NET_IP_FILTER_CFG* pConfig);
QVNET_API int32_t QVNET_SetIPFilterCfg(int32_t lLoginID, const NET_IP_FILTER_CFG* pConfig);

/* Reads the state of its port mapping by UPnP. */
QVNET_API int32_t QVNET_GetUpnpState(int32_t lLoginID, UPNP_STATE_INFO* pInfo);

/* Reads the RTSP addresses of its streams. */
QVNET_API int32_t QVNET_GetRtspCfg(int32_t lLoginID, RTSP_URL_INFO* pInfo);

#ifdef __cplusplus
}
#endif

#endif
