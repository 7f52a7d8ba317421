/* Whom a device that analyses what it sees works for: the hosts it registers with, the users who are logged in. */
#ifndef QVNET_ANALYTICS_HOSTS_H
#define QVNET_ANALYTICS_HOSTS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct REGISTER_DEV_INFO {
    char ip[16];
    int32_t port;
    char domainName[256];
} REGISTER_DEV_INFO;

typedef struct REGISTER_DEV_LIST_CFG {
    int32_t validNum; /* hosts in use; as the device says, also above 16 */
    REGISTER_DEV_INFO hostIP[16];
} REGISTER_DEV_LIST_CFG;

typedef struct USER_ONLINE_ENTRY {
    int32_t id;
    char ip[16];
    char name[16];
} USER_ONLINE_ENTRY;

typedef struct USER_ONLINE_CFG {
    int32_t validNum;  /* users in use; as the device says, also above 10 */
    int32_t opt;       /* what is to be done with them, a code of the device */
    int32_t blockTime; /* and for how long they are blocked */
    USER_ONLINE_ENTRY online[10];
} USER_ONLINE_CFG;

typedef struct QVNET_IVA_MULTI_USER {
    int32_t nSize;
    int32_t nNum;
    uint8_t byReserved[32];
} QVNET_IVA_MULTI_USER;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* Has the device register with a host. */
QVNET_API int32_t QVNET_IVA_RegistDev(int32_t lLoginID, const REGISTER_DEV_INFO* pHost);

/* All hosts that it registers with. */
QVNET_API int32_t QVNET_IVA_GetRegistDevList(int32_t lLoginID, REGISTER_DEV_LIST_CFG* pConfig);
QVNET_API int32_t QVNET_IVA_SetRegistDevList(int32_t lLoginID, const REGISTER_DEV_LIST_CFG* pConfig);

/* Reads who is logged in, and carries an operation out on the listed users. */
QVNET_API int32_t QVNET_IVA_GetOnlineConfig(int32_t lLoginID, USER_ONLINE_CFG* pConfig);
QVNET_API int32_t QVNET_IVA_SetOnlineConfig(int32_t lLoginID, const USER_ONLINE_CFG* pConfig);

/* The multi-user count of a channel. */
QVNET_API int32_t QVNET_IVA_GetMultiUserParam(int32_t lLoginID, QVNET_IVA_MULTI_USER* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetMultiUserParam(int32_t lLoginID, const QVNET_IVA_MULTI_USER* pConfig, int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
