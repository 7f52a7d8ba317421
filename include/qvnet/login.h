/*
 * Logging in to devices and out again, and how their connections behave.
 */
#ifndef QVNET_LOGIN_H
#define QVNET_LOGIN_H

#include <stdint.h>

#include "qvnet/callbacks.h"
#include "qvnet/export.h"
#include "qvnet/f6_device.h"
#include "qvnet/network_access.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Logging in ------------------------------------------------------------------------------------------------- */

/*
 * How a device is reached. Logins by serial ignore the user name: they use the library's own, which the environment
 * variable QVNET_LOGIN_SERIAL_USER replaces.
 */
enum {
    QVNET_LOGIN_ADDRESS = 0,         /* by its address or host name */
    QVNET_LOGIN_MULTICAST = 1,       /* the same; live video comes by multicast */
    QVNET_LOGIN_UDP = 2,             /* the same; live video comes by UDP */
    QVNET_LOGIN_ADDRESS_OLD = 3,     /* by its address, for devices with an older protocol */
    QVNET_LOGIN_REGISTERED = 10,     /* by the serial with which it has registered, see QVNET_ListenServer */
    QVNET_LOGIN_REGISTERED_OLD = 11, /* the same for devices with an older protocol */
    QVNET_LOGIN_SERIAL = 12,         /* by its serial, through the service of QVNET_InitEx */
    QVNET_LOGIN_SERIAL_OLD = 13,     /* the same for devices with an older protocol */
    QVNET_LOGIN_P2P = 14             /* by its P2P id; always fails, for the library makes no P2P sessions */
};

typedef struct LoginRequestV30 {
    int32_t nLoginType; /* QVNET_LOGIN_... */
    uint8_t byReserved1[12];
    char szAddress[256]; /* address, host name, serial or id */
    uint32_t nPort;
    uint8_t byReserved2[4];
    char szUserName[64];
    char szPassword[64];
    uint32_t dwOption; /* the lowest byte is sent with the login; 0 for the one of QVNET_SDKSwitch */
    uint8_t byReserved3[256];
} LoginRequestV30;

/* Why a login has failed. */
enum {
    QVNET_LOGIN_SUCCESS = 0,
    QVNET_LOGIN_PASSWORD_WRONG = 1,    /* last error QVNET_ERROR_LOGIN_PASSWORD */
    QVNET_LOGIN_NO_SUCH_USER = 2,      /* QVNET_ERROR_LOGIN_USER */
    QVNET_LOGIN_TIMEOUT = 3,           /* QVNET_ERROR_LOGIN_TIMEOUT; the device hasn't answered */
    QVNET_LOGIN_ALREADY_LOGGED_IN = 4, /* QVNET_ERROR_LOGIN_AGAIN; the user, or a registered device has another login */
    QVNET_LOGIN_ACCOUNT_LOCKED = 5,    /* QVNET_ERROR_LOGIN_LOCKED */
    QVNET_LOGIN_BLACKLISTED = 6,       /* QVNET_ERROR_LOGIN_BLACKLISTED */
    QVNET_LOGIN_DEVICE_BUSY = 7,       /* QVNET_ERROR_DEVICE_BUSY */
    QVNET_LOGIN_SUBCONNECT_FAILED = 8, /* QVNET_ERROR_LOGIN_SUBCONNECT; a further connection to the device has failed */
    QVNET_LOGIN_CONNECT_FAILED = 9,    /* QVNET_ERROR_LOGIN_CONNECT; nobody there, or no such device has registered */
    QVNET_LOGIN_PARAMETER_ERROR = 10,  /* QVNET_ERROR_PARAMETER; no address or user name, or an unknown login type */
    QVNET_LOGIN_ADDRESS_WRONG = 11,    /* QVNET_ERROR_PARAMETER; no such host */
    QVNET_LOGIN_SERIAL_WRONG = 12,     /* QVNET_ERROR_PARAMETER; that is no serial */
    QVNET_LOGIN_UNKNOWN_ERROR = 13     /* QVNET_ERROR_FAILED; any other reason */
};

typedef struct LoginErrorInfo {
    uint32_t nCode;             /* one of the above */
    char szText[32];            /* the same in words */
    int32_t nRemainingAttempts; /* until the device locks the account; -1 when it doesn't tell */
    int32_t nLockTime;          /* how long the account is locked, as the device counts; -1 when it doesn't tell */
    uint8_t byReserved[128];
} LoginErrorInfo;

/* What a device tells of itself. What it doesn't tell is 0 or empty. */
typedef struct DeviceInfoV30 {
    uint32_t dwDevType;
    char szDevType[32];
    char szSerialNumber[48];
    char szSystemText37[48]; /* its system information of type 37 */
    uint32_t dwChanNum;
    uint8_t byReserved1[8];
    uint32_t dwDiskNum;
    uint32_t dwAlarmInNum;
    uint32_t dwAlarmOutNum;
    uint32_t dwAttr3; /* bytes of its attributes, numbered from 0 */
    uint32_t dwAttr7;
    uint32_t dwAttr8;
    uint32_t dwAttr9;
    uint32_t dwAttr10;
    uint32_t dwVideoStandard; /* 1 PAL, 2 NTSC */
    char szLanguage[32];
    char szModel[32];
    char szProcessInfo[48];
    uint8_t byReserved2[140];
    char szSoftwareVersion[48];
    char szBuildDate[48];
    char szWebVersion[48];
    char szWebBuildDate[48];
    char szHardwareVersion[48];
    uint8_t byReserved3[1808];
    DEVICE_ENABLE_INFO stEnable; /* the features that are switched on */
    F6_GLOBAL_CAPS stF6Caps;
    uint8_t byReserved4[256];
} DeviceInfoV30;

/*
 * Logs in to a device. The device is asked who it is and what it can do before the call returns.
 *
 * pRequest  which device, and who logs in; unused fields are 0
 * pError    gets the reason of a failure; may be null
 * pInfo     gets what the device tells of itself; may be null
 * nWait     for the device's answer to the login, in milliseconds; by serial at least 8000. A host name is looked up
 *           before, which can take longer while name servers are silent.
 *
 * Returns the login id, which is above 0, or 0.
 */
QVNET_API int32_t QVNET_Login_V30(const LoginRequestV30* pRequest, LoginErrorInfo* pError, DeviceInfoV30* pInfo,
                                  uint32_t nWait);

typedef struct DeviceInfo {
    char chSerialNumber[48];
    uint8_t byAlarmInNum;
    uint8_t byAlarmOutNum;
    uint8_t byDiskNum;
    uint8_t byDevType;
    uint8_t byChanNum;
} DeviceInfo;

/*
 * Logs in by address.
 *
 * szDevIP  address or host name
 * pInfo    filled when the login succeeds; may be null
 * pnError  gets QVNET_LOGIN_SUCCESS or the reason of a failure; may be null
 *
 * Returns the login id, or 0.
 */
QVNET_API int32_t QVNET_Login(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                              DeviceInfo* pInfo, int32_t* pnError);

/*
 * The ways of QVNET_Login_V30 have other numbers for QVNET_LoginEx. Those of QVNET_LOGIN_... mean something else there.
 */
enum {
    QVNET_LOGIN_EX_ADDRESS = 0, /* like any number that isn't in this list */
    QVNET_LOGIN_EX_REGISTERED_OLD = 2,
    QVNET_LOGIN_EX_MULTICAST = 3,
    QVNET_LOGIN_EX_UDP = 4,
    QVNET_LOGIN_EX_ADDRESS_OLD = 6,
    QVNET_LOGIN_EX_REGISTERED = 8,
    QVNET_LOGIN_EX_SERIAL = 9,
    QVNET_LOGIN_EX_SERIAL_OLD = 10,
    QVNET_LOGIN_EX_P2P = 11
};

/*
 * The same in all the ways of QVNET_Login_V30.
 *
 * nLoginKind  QVNET_LOGIN_EX_...
 * szExtra     the serial of a device that has registered, in place of szDevIP; the P2P id when szDevIP is empty. May be
 *             null.
 */
QVNET_API int32_t QVNET_LoginEx(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                                int32_t nLoginKind, const char* szExtra, DeviceInfo* pInfo, int32_t* pnError);

/*
 * Logs out: ends everything that runs on the login, and closes its connections. A running callback of the login is
 * waited for, up to three seconds, unless this is called from inside one. Returns 1, also for an unknown login.
 */
QVNET_API int32_t QVNET_Logout(int32_t lLoginID);

/* --- Connections ------------------------------------------------------------------------------------------------ */

/*
 * Sets who is told of restored connections. While there is such a callback, the library restores the lost ones. Without
 * one (null), and for a device that has dialled in, a lost connection ends its login. A login that fails at
 * first isn't repeated.
 *
 * The loss is told after 5 seconds when the link was closed, and after about a minute when it has just gone silent.
 * After the return
 *
 * go on            the login and its callbacks; live views under their handles, with callbacks, windows and files;
 *                  alarm states, alarm events and analytics alarms; local playbacks; the find handles of recordings
 * have ended       playbacks, downloads, talks, transfers, serial channels, tunnels, searches of faces and sensors
 * must be renewed  subscriptions to F6 events, GPS reports, debug records and sensor values; searches in an F6 log
 *
 * A device is tried every ten seconds. One that has refused the user, the password or a locked account twice in a row
 * is tried every ten minutes: it would lock the account for everybody. After a change of the password log in anew, and
 * when the device has got other channels, alarm inputs or abilities, or another one has taken its place: a login keeps
 * what it has learnt at first. But in the callback QVNET_DEVSTATE_SERIAL mostly tells which device it is now.
 */
QVNET_API void QVNET_SetAutoReconnect(ReconnectCallBack pCallBack, void* pUser);

/* Sets who is told of each sign of life of a logged-in device; null for nobody. */
QVNET_API void QVNET_SetHeartBeatCallBack(HeartBeatCallBack pCallBack, void* pUser);

typedef struct NetworkParam {
    uint32_t nWaitTime;    /* for a device's answer, in milliseconds; 5000 unless set */
    uint32_t nConnectTime; /* kept, but without effect, as all that follow */
    uint32_t nConnectTryNum;
    uint32_t nSubConnectSpaceTime;
    uint32_t nKeyFrameWaitTime;
    uint32_t nParam6;
    uint32_t nParam7;
} NetworkParam;

/* Sets the values that aren't 0. A null record changes nothing. */
QVNET_API void QVNET_SetNetworkParam(const NetworkParam* pParam);

/* Sets nConnectTime and nConnectTryNum of the above, also to 0. */
QVNET_API void QVNET_SetConnectTime(uint32_t nWaitTime, uint32_t nTryTimes);

/* The callback is kept, but never called. */
QVNET_API void QVNET_SetSubconnCallBack(SubConnCallBack pCallBack, void* pUser);

/* --- Devices that connect by themselves ------------------------------------------------------------------------- */

/*
 * Waits for devices that open their connections to the application. Each is reported to the callback, and can then be
 * logged in to by its serial: QVNET_LOGIN_REGISTERED.
 *
 * szLocalIP  the local address to listen at, or a name of it; null, "" or "0.0.0.0" for all
 * nReserved  not read
 * pCallBack  may be null
 *
 * Returns the server's id, which is above 0, or 0 when it can't listen there; this leaves the last error as it is.
 */
QVNET_API int32_t QVNET_ListenServer(const char* szLocalIP, uint16_t nPort, int32_t nReserved,
                                     ServiceCallBack pCallBack, void* pUser);

/*
 * Ends a server and the sessions of its devices. The application is told of each that it knows: of logins as lost
 * connections, of other devices through the server's callback, both with the address "0.0.0.0". Returns 1, or 0 for an
 * unknown id.
 *
 * Called from inside a callback, it runs the callbacks of these reports on the same thread, before it returns. Hold no
 * lock then that they need.
 */
QVNET_API int32_t QVNET_StopListenServer(int32_t lServerID);

/* --- Finding devices -------------------------------------------------------------------------------------------- */

/*
 * Asks a resolve server for the address of a device.
 *
 * szServerIP   the server's address
 * szDevName    the device's name, of nNameLength bytes
 * szReserved, nReserved  not read
 * szDevIP      gets the address as text: up to 36 bytes with the zero byte at its end
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_GetDVRIPByResolveSvr(const char* szServerIP, uint16_t nServerPort, const char* szDevName,
                                             uint16_t nNameLength, const char* szReserved, uint16_t nReserved,
                                             char* szDevIP);

/* Does nothing and returns 0, whatever its seven arguments; the last error stays. */
QVNET_API int32_t QVNET_GetIPByDDNSID(const char* szReserved, void*, void*, void*, void*, void*, void*);

#ifdef __cplusplus
}
#endif

#endif
