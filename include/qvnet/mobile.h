/* A device and mobile phones: push notifications and the 3G link. */
#ifndef QVNET_MOBILE_H
#define QVNET_MOBILE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct PHONE_PUSH_CFG {
    int32_t nSize;
    int32_t nEnable;
    char szServerIP[25];
    char szUriLogin[40]; /* the server's paths */
    char szUriGetToken[40];
    char szUriSend[40];
    int32_t nServerPort;
    int32_t nPushPort;
    char szDevName[20]; /* as notifications show it */
    uint8_t byReserved[32];
} PHONE_PUSH_CFG;

typedef struct PUSH_CONFIG_CFG {
    int32_t nEnable;
    int32_t nPicEnable; /* with pictures */
    int32_t interval;
    int32_t level[18];
    uint32_t typeEnable; /* a bit for each type that is pushed */
} PUSH_CONFIG_CFG;

typedef struct MOBILE_3G_CFG {
    int32_t nSize;
    int32_t bEnable;
    int32_t nType; /* of the network */
    char szAccessPoint[32];
    char szDialNumbers[32];
    char szAccount[32];
    char szPsw[32];
    char szIP[32]; /* the address that the device has got */
    int32_t nSignalIntensity;
    int32_t nOnlineState;
    int32_t nSimCard; /* the card's state */
    uint8_t byReserved[32];
} MOBILE_3G_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* The service through which the device notifies phones. */
QVNET_API int32_t QVNET_GetPhonePushCfg(int32_t lLoginID, PHONE_PUSH_CFG* pConfig);
QVNET_API int32_t QVNET_SetPhonePushCfg(int32_t lLoginID, const PHONE_PUSH_CFG* pConfig);

/* What is pushed, and how often. */
QVNET_API int32_t QVNET_GetPushCfg(int32_t lLoginID, PUSH_CONFIG_CFG* pConfig);
QVNET_API int32_t QVNET_SetPushCfg(int32_t lLoginID, const PUSH_CONFIG_CFG* pConfig);

/* The link to the mobile network, and its state. */
QVNET_API int32_t QVNET_Get3GCfg(int32_t lLoginID, MOBILE_3G_CFG* pConfig);
QVNET_API int32_t QVNET_Set3GCfg(int32_t lLoginID, const MOBILE_3G_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
