/* The Wi-Fi of a device. Texts may fill their fields, without a zero byte. */
#ifndef QVNET_WIFI_H
#define QVNET_WIFI_H

#include <stdint.h>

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

#endif
