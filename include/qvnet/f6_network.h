/*
 * The wireless networks around an F6 device, its mobile link and its P2P service.
 *
 * The functions return 1 or 0; a device that doesn't speak F6 gives QVNET_ERROR_NO_F6.
 */
#ifndef QVNET_F6_NETWORK_H
#define QVNET_F6_NETWORK_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The modes and types are numbers of the device. */
typedef struct WLAN_DEVICE_INFO {
    char szSSID[36];
    char szBSSID[40];
    int32_t nApConnected; /* 1: the device is connected to this one */
    int32_t nApMaxBitRate;
    int32_t nAuthMode;
    int32_t nLinkMode;
    int32_t nEncrAlgr;
    int32_t nLinkQuality;
    int32_t nRSSIQuality;
    int32_t nApNetWorkType;
    uint8_t byReserved[256];
} WLAN_DEVICE_INFO;

typedef struct WLAN_DEVICE_LIST {
    int32_t nSize; /* not used */
    int32_t nCount;
    WLAN_DEVICE_INFO stNetwork[40];
} WLAN_DEVICE_LIST;

typedef struct DIAL_INFO {
    char szIPAddress[16]; /* empty without a link */
    char szSubnetMask[16];
    char szDefaultGateway[16];
    char szVendor[128];
    char szNetwork[128];
    char szICCID[128];
    char szIMEI[128];
    int32_t nServiceStatus; /* 0 unknown, 1 no service, 2 normal service */
    int32_t nCalibration;   /* 0 unknown, 1 calibrated, 2 not calibrated */
    uint8_t byReserved[1024];
} DIAL_INFO;

enum { QVNET_DIAL_INACTIVE = 1, QVNET_DIAL_CONNECTED = 2, QVNET_DIAL_ACTIVE = 3 /* but without an address */ };

typedef struct MOBILE_RSSI_INFO {
    int32_t nRSSI;
    uint8_t byReserved[256];
} MOBILE_RSSI_INFO;

typedef struct P2P_STATE_INFO {
    int32_t nState;      /* 0 unknown, 1 online, 2 offline */
    int32_t nIMEIUpload; /* of the modem's identity: 0 unknown, 1 done or not needed, 2 failed */
    uint8_t byReserved[256];
} P2P_STATE_INFO;

/* The Wi-Fi networks that the device sees. */
QVNET_API int32_t QVNET_F6_GetScanWifiNetwork(int32_t lLoginID, WLAN_DEVICE_LIST* pList);

/* The dial-up link of the network interface with this name, which must not be empty. */
QVNET_API int32_t QVNET_GetNetDailInfo(int32_t lLoginID, const char* szInterface, DIAL_INFO* pInfo, uint32_t nWait);

/* The state of that link: QVNET_DIAL_... It may take two questions, each with the whole wait. */
QVNET_API int32_t QVNET_GetDialStatus(int32_t lLoginID, const char* szInterface, int32_t* pnState, uint32_t nWait);

/* The strength of the signal in one network: "TD-SCDMA", "WCDMA", "CDMA1x", "EDGE" or "TD_LTE". Others have 0. */
QVNET_API int32_t QVNET_GetMobileRSSI(int32_t lLoginID, const char* szInterface, const char* szNetwork,
                                      MOBILE_RSSI_INFO* pInfo, uint32_t nWait);

/* Whether the device has reached its P2P service. */
QVNET_API int32_t QVNET_GetDevP2PState(int32_t lLoginID, P2P_STATE_INFO* pState, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
