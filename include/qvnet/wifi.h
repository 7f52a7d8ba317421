/* The Wi-Fi of a device. Texts may fill their fields, without a zero byte. */
#ifndef QVNET_WIFI_H
#define QVNET_WIFI_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct WIFI_ENABLE_CFG {
    int32_t nSize;
    int32_t nCmd; /* the switch */
    uint8_t byReserved[16];
} WIFI_ENABLE_CFG;

typedef struct WIFI_CONFIG_INFO {
    int32_t nSize;
    char ifname[12]; /* the device's network interface */
    char ssid[36];
    int32_t nJfs;
    int32_t nKeyType;
    char psk[64]; /* the key of the network */
    char protocol[8];
    char encryption[8];
    int32_t nWepTxKeyidx;
    char wepKey[64];
    uint8_t byReserved[64];
} WIFI_CONFIG_INFO;

/* A network that the device sees. */
typedef struct WIFI_NETWORK_INFO {
    char macAddr[40];
    int32_t nFreq;
    int32_t nChannel;
    int32_t nSignalLevel;
    int32_t nFlags;
    char ssid[36];
} WIFI_NETWORK_INFO;

typedef struct WIFI_NETWORK_LIST {
    int32_t nSize;
    int32_t nValidNum; /* as the device says, also above 20 */
    WIFI_NETWORK_INFO info[20];
} WIFI_NETWORK_LIST;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Whether Wi-Fi is on, and whether the device connects by itself. */
QVNET_API int32_t QVNET_GetWifiEnable(int32_t lLoginID, WIFI_ENABLE_CFG* pConfig);
QVNET_API int32_t QVNET_SetWifiEnable(int32_t lLoginID, const WIFI_ENABLE_CFG* pConfig);
QVNET_API int32_t QVNET_GetWifiConnType(int32_t lLoginID, WIFI_ENABLE_CFG* pConfig);
QVNET_API int32_t QVNET_SetWifiConnType(int32_t lLoginID, const WIFI_ENABLE_CFG* pConfig);

/* The network that the device is in, and those that it sees. */
QVNET_API int32_t QVNET_GetWifiCfg(int32_t lLoginID, WIFI_CONFIG_INFO* pConfig);
QVNET_API int32_t QVNET_SetWifiCfg(int32_t lLoginID, const WIFI_CONFIG_INFO* pConfig);
QVNET_API int32_t QVNET_ScanWifiNetwork(int32_t lLoginID, WIFI_NETWORK_LIST* pNetworks);

#ifdef __cplusplus
}
#endif

#endif
