/* The accounts of a device at the LumaVel camera cloud and at the Quor surveillance platform. */
#ifndef QVNET_PLATFORM_ACCOUNTS_H
#define QVNET_PLATFORM_ACCOUNTS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_LUMAVEL_CFG {
    char UserName[32];
    char PassWord[32];
} QVNET_LUMAVEL_CFG;

/* A text of the device that doesn't fit its field reads as empty. */
typedef struct QVNET_QUOR_CFG {
    int32_t bEnable;
    char chQuorIP[16];
    int32_t nQuorPort;
    char chQuorDevID[32];
    char chQuorPsw[32];
} QVNET_QUOR_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* The account at the camera cloud. */
QVNET_API int32_t QVNET_GetLumaVelCfg(int32_t lLoginID, QVNET_LUMAVEL_CFG* pConfig);
QVNET_API int32_t QVNET_SetLumaVelCfg(int32_t lLoginID, const QVNET_LUMAVEL_CFG* pConfig);

/* The registration with the platform. */
QVNET_API int32_t QVNET_GetQuorCfg(int32_t lLoginID, QVNET_QUOR_CFG* pConfig);
QVNET_API int32_t QVNET_SetQuorCfg(int32_t lLoginID, const QVNET_QUOR_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
