/*
 * The callbacks that tell of connections: lost, restored, and made by the devices themselves.
 *
 * They run on threads of the library, where an application may call any function of it and take its time; only
 * QVNET_Cleanup is refused there. Texts and records belong to the library and are valid during the call.
 *
 * Callbacks for a device's events, such as alarms, have threads of their own, and get more while they block: up to
 * 1,000 logins can be held up without holding up another.
 */
#ifndef QVNET_CALLBACKS_H
#define QVNET_CALLBACKS_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/*
 * For QVNET_Init: the connection of a login is lost. Without a ReconnectCallBack the login has ended, too: behind the
 * events that had come, unless telling those took more than ten seconds. One that comes back and is lost again at once
 * can be told as lost twice, without a return between.
 */
typedef void (*DisConnectCallBack)(int32_t lLoginID, const char* szDevIP, int32_t nDevPort, void* pUser);

/*
 * For QVNET_SetAutoReconnect: the connection is back, and the login's live views and alarms with it. While an
 * application has set this callback, the library restores lost connections.
 */
typedef void (*ReconnectCallBack)(int32_t lLoginID, const char* szDevIP, int32_t nDevPort, void* pUser);

/* For QVNET_SetHeartBeatCallBack: a logged-in device has given a sign of life. szDevInfo is its serial number. */
typedef void (*HeartBeatCallBack)(int32_t lLoginID, const char* szDevIP, const char* szDevInfo, void* pUser);

/* For QVNET_SetSubconnCallBack, which keeps it; nothing calls it. */
typedef void (*SubConnCallBack)(void);

/* What a device has told of itself when it registered. */
typedef struct ServiceInfo {
    uint32_t nChannelNum;
    const char* szSerial;
    const char* szReserved1; /* empty */
    const char* szReserved2; /* empty */
} ServiceInfo;

#define QVNET_SERVICE_CONNECT 1       /* a device has connected; a login by its serial takes it */
#define QVNET_SERVICE_DISCONNECT (-1) /* a device that no login has taken is gone */

/* For QVNET_ListenServer. nInfoSize is the size of the record. */
typedef void (*ServiceCallBack)(int32_t lServerID, const char* szDevIP, uint16_t nDevPort, int32_t nEvent,
                                const ServiceInfo* pInfo, uint32_t nInfoSize, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
