/* The network settings of a device. */
#ifndef QVNET_NETWORK_CONFIG_H
#define QVNET_NETWORK_CONFIG_H

#include <stdint.h>

/* Speed and duplex of an interface. */
enum {
    QVNET_NET_10_FULL = 1,
    QVNET_NET_10_AUTO = 2,
    QVNET_NET_10_HALF = 3,
    QVNET_NET_100_FULL = 4,
    QVNET_NET_100_AUTO = 5,
    QVNET_NET_100_HALF = 6,
    QVNET_NET_AUTO = 7 /* also read for what isn't in this list, which then stays as long as this isn't changed */
};

enum {
    QVNET_NET_DHCP = 2,        /* the address comes from a DHCP server */
    QVNET_NET_DHCP_PRESENT = 4 /* the device has that setting for the interface; read only */
};

typedef struct QVNET_NET_IF {
    char szIP[16];
    char szMask[16];
    char szGateway[16];
    uint8_t byMode;    /* QVNET_NET_10_FULL ... */
    uint8_t byValue;   /* 0 for the main interface */
    uint8_t byFlags;   /* QVNET_NET_DHCP ...; bit 0 is a value of the device */
    uint8_t byDefault; /* 1 for the default interface */
    char szMAC[40];
} QVNET_NET_IF;

/* Another host that the device works with. */
typedef struct QVNET_REMOTE_HOST {
    uint8_t byEnable;
    uint8_t byIfIndex; /* the interface that leads there, 0 or 1 */
    uint16_t wPort;
    char szAddress[16];
    char szName[64];
    char szExtra[32];
} QVNET_REMOTE_HOST;

/* The device's account at a service. Read only. */
typedef struct QVNET_NET_SERVICE {
    char szHost[16];
    uint16_t wPort;
    uint8_t byReserved[2];
    char szText20[128];
    char szText148[16];
    char szText164[16];
    char szText180[128];
    char szText308[128];
    char szText436[128];
    char szText564[64];
} QVNET_NET_SERVICE;

/*
 * Applications may use its first 1852 or 1860 bytes alone. Addresses are dotted texts; an empty one is 0.0.0.0, or
 * leaves the device's address where a field says so.
 */
typedef struct QVNET_NET_CFG {
    uint32_t dwSize; /* of what the application uses */
    char szName[16]; /* may fill its field, without a zero byte */
    uint16_t wValue68;
    uint16_t wValue66;
    uint16_t wValue72;
    uint16_t wValue62;
    uint16_t wValue64;
    uint16_t wValue70;
    QVNET_NET_IF stInterface[2]; /* the first two of the device; without szIP the main one keeps its addresses */
    QVNET_REMOTE_HOST stHostA;   /* byEnable, wPort and szAddress; without the address nothing of it is set */
    QVNET_REMOTE_HOST stHostB;   /* wPort and szAddress, as above */
    QVNET_REMOTE_HOST stHostC;   /* the same */
    QVNET_REMOTE_HOST stHostD;   /* byEnable, wPort and szAddress */
    QVNET_REMOTE_HOST stHostE;   /* not used */
    QVNET_REMOTE_HOST stHostF;   /* byEnable, byIfIndex, szName and szExtra */
    char szHostFValue[16];       /* read only */
    QVNET_REMOTE_HOST stHostG;   /* byEnable, wPort, szAddress and szName; szExtra shows the start of the name */
    char szHostGText[64];
    uint8_t byReserved1[4];
    char szAddress36[16]; /* an empty one leaves the device's address */
    uint8_t byReserved2[96];
    QVNET_NET_SERVICE stService;
    uint32_t dwValue88; /* from here on only in structures of 1860 bytes and more */
    uint32_t dwValue92;
    uint32_t dwValue96; /* from here on only in structures of 1928 bytes */
    uint32_t dwValue100;
    uint8_t byReserved3[60];
} QVNET_NET_CFG;

#endif
