/* The dynamic DNS of a device: its accounts at services that know it by a name. */
#ifndef QVNET_DDNS_H
#define QVNET_DDNS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct DDNS_REGISTER_CFG {
    int32_t nSize;
    int32_t nCmd;
    uint32_t dwId; /* of the account */
    int32_t bEnable;
    char szServerType[32];
    char szServerIp[256];
    uint32_t dwServerPort;
    char szDomainName[256];
    char szUserName[64];
    char szUserPsw[32];
    char szAlias[32];
    uint32_t dwAlivePeriod;
} DDNS_REGISTER_CFG;

typedef struct DDNS_STATE_INFO {
    int32_t nSize;
    int32_t nValidNum;     /* as the device says, also above 20 */
    char ddnsType[20][32]; /* the service of each account */
    int32_t nState[20];    /* and its state */
    uint8_t byReserved[16];
} DDNS_STATE_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Registers the device with a service for dynamic DNS, and reads how its registrations are. */
QVNET_API int32_t QVNET_DdnsRegister(int32_t lLoginID, const DDNS_REGISTER_CFG* pConfig);
QVNET_API int32_t QVNET_GetDdnsState(int32_t lLoginID, DDNS_STATE_INFO* pInfo);

#ifdef __cplusplus
}
#endif

#endif
