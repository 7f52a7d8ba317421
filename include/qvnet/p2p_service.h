/*
 * Devices outside the local network: whether the NAT-traversal service of QVNET_InitEx knows them, and their own
 * setting for being reached from outside.
 */
#ifndef QVNET_P2P_SERVICE_H
#define QVNET_P2P_SERVICE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Which devices are there -------------------------------------------------------------------------------------- */

/*
 * Asks the service for a device; this may take two seconds.
 *
 * szState  gets where the service sees it, as "address:port"; may be null
 * nSize    the size of that buffer
 *
 * Returns 1 when it is there, else 0: QVNET_ERROR_NAT_NO_DEVICE when the service doesn't know it.
 */
QVNET_API int32_t QVNET_GetP2PDevState(const char* szSerial, char* szState, int32_t nSize);

/* nState is 1 when the device can be reached, else 0. It runs on a thread of the library and may call any function. */
typedef void (*P2PStateCallBack)(const char* szSerial, int32_t nState, void* pUser);

/*
 * Starts the watch: after each pause of nPeriod milliseconds, which must not be 0, the service is asked for all watched
 * devices. The callback is told of each device once, and then of each change. A null callback ends the watch and
 * forgets the devices.
 */
QVNET_API void QVNET_P2PSetStateCallBack(P2PStateCallBack pCallBack, void* pUser, uint32_t nPeriod);

/* Watches one more device. Returns 1, or 0; one that is watched already leaves the last error as it is. */
QVNET_API int32_t QVNET_P2PListen(const char* szSerial);

/*
 * Forgets a device, or with bStopAll all of them and the callback; szSerial may then be null. A running callback is
 * waited for, up to three seconds, unless this is called from inside one. Returns 1.
 */
QVNET_API int32_t QVNET_P2PStopListen(const char* szSerial, int32_t bStopAll);

/* --- P2P sessions, which this library doesn't make ---------------------------------------------------------------- */

/* Names their server. Returns 1. */
QVNET_API int32_t QVNET_SetYRServer(const char* szServer, uint16_t nPort, int32_t nValue, int32_t nReserved);

/*
 * How a live view or playback travels: both results are 0 for every one that exists. With a play handle of 0 and a
 * login they are 1 and 0. Returns 1 or 0.
 */
QVNET_API int32_t QVNET_GetP2PNetState(int32_t lLoginID, int32_t lPlayHandle, int32_t* pnState, int32_t* pnSecondState);

/* --- The device's setting ----------------------------------------------------------------------------------------- */

typedef struct QVNET_P2P_SERVICE_CFG {
    int32_t Enable;
    char DeviceID[32]; /* empty when the device's doesn't fit */
    char Password[7];  /* the same; six characters at most */
    uint8_t byReserved[1];
    int32_t LocalPort;
    int32_t ConnectState; /* of the connection to the service */
    int32_t TransferPlan;
    int32_t AccountShare;
} QVNET_P2P_SERVICE_CFG;

/* Both return 1 or 0. The structure that is read is cleared first. */
QVNET_API int32_t QVNET_GetP2PSeviceCfg(int32_t lLoginID, QVNET_P2P_SERVICE_CFG* pConfig);
QVNET_API int32_t QVNET_SetP2PSeviceCfg(int32_t lLoginID, const QVNET_P2P_SERVICE_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
