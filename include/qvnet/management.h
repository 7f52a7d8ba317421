/*
 * The library itself: its beginning and end, why a call has failed, and its log.
 */
#ifndef QVNET_MANAGEMENT_H
#define QVNET_MANAGEMENT_H

#include <stdint.h>

#include "qvnet/callbacks.h"
#include "qvnet/errors.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Starts the library. Everything but the settings of QVNET_SDKSwitch, QVNET_SetNetworkParam and the callbacks needs it.
 *
 * The library's threads block the signals that are blocked here. A program that waits for SIGTERM to finish its
 * recordings therefore blocks it before this call, not after. A program that forks does so first, and uses the library
 * in one process only.
 *
 * pCallBack  told of each connection that is lost; may be null
 * pUser      handed to it
 *
 * Returns 1, or 0 when the library can't start; nothing is left behind then, and the next call tries again. Once it
 * runs, further calls only count, and keep the first callback: each needs its own QVNET_Cleanup.
 */
QVNET_API int32_t QVNET_Init(DisConnectCallBack pCallBack, void* pUser);

/*
 * The same. The call that starts the library also registers with a NAT-traversal service, through which devices behind
 * a router are found by their serials; further ones don't. This may take some seconds. The service's own access key is
 * the environment variable QVNET_NAT_KEY.
 *
 * szServer  the service's address or host name; null for none
 * nPort     its port; 0 for none
 *
 * Returns 0 also when only the service can't be reached. The last error is QVNET_ERROR_NAT_SERVICE then, the library
 * runs, and the call counts like a successful one.
 */
QVNET_API int32_t QVNET_InitEx(DisConnectCallBack pCallBack, void* pUser, const char* szServer, uint32_t nPort);

/*
 * Undoes one QVNET_Init. The last one logs out of all devices, ends all operations and waits for running callbacks;
 * settings, callbacks and last errors are forgotten. When it returns, no thread, connection or file of the library is
 * left, and QVNET_Init works again. New logins and handles then get the same numbers as the old ones: forget these, or
 * a late call reaches another device.
 *
 * From inside a callback it does nothing but set the last error to QVNET_ERROR_BUSY.
 *
 * It never returns while a callback waits for the thread that has called it. In a program with windows, a callback may
 * wait until the window's thread has shown a picture: call this on another thread then, and let the window's thread go
 * on with its messages until it has returned.
 */
QVNET_API void QVNET_Cleanup(void);

/* The calling thread's last error, as named in errors.h; 0 when it has had none. qvnet.h says which calls set it. */
QVNET_API uint32_t QVNET_GetLastError(void);

/* The version, 0x3000703. */
QVNET_API uint32_t QVNET_GetSDKVersion(void);

typedef struct SDKSwitchInfo {
    uint32_t dwLoginOption; /* the lowest byte is sent with each login that has no option of its own */
    uint32_t dwLogDebugger; /* other than 0: log lines go to the standard error */
    uint32_t dwLogFile;     /* other than 0: log lines go to "QVNETSDK_LOG.txt" in the current directory. It is emptied
                               every 20,000 lines; only dwLogDebugger shows them all. */
    uint32_t dwReserved[61];
} SDKSwitchInfo;

/* Sets all switches; they start as 0. Returns 1, or 0 without a record. */
QVNET_API int32_t QVNET_SDKSwitch(const SDKSwitchInfo* pSwitches);

#ifdef __cplusplus
}
#endif

#endif
