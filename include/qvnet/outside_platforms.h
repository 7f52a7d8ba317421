/* The platforms that a device reports to: a GB/T 28181 video platform, an alarm centre, a centre for snapshots. */
#ifndef QVNET_OUTSIDE_PLATFORMS_H
#define QVNET_OUTSIDE_PLATFORMS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct OXA_GB_CFG {
    int32_t nSize;
    char deviceID[32]; /* the device's SIP id, port and domain */
    int32_t nSipPort;
    char deviceDomain[128];
    char password[32];
    int32_t nExpire;   /* how long a registration lasts */
    int32_t nKeepLive; /* the period of its signs of life */
    char serverIp[32]; /* the platform's address, SIP port, id and domain */
    int32_t nServerPort;
    char serverID[32];
    char serverDomain[128];
    int32_t nAlarmNum;        /* ids in use; as the device says, also above 32 */
    int32_t nChannelNum;      /* the same */
    char channelInfo[32][32]; /* the SIP id of each video channel */
    char alarmInfo[32][32];   /* and of each alarm input */
    uint8_t byReserved[256];
} OXA_GB_CFG;

typedef struct MORVIT_NET_CFG {
    char serverIP[32];
    int32_t nPort;
    char id[32]; /* the device's account at the centre */
    int32_t devicePort;
    int32_t curDefenseArea;
    uint32_t dwDefenseArea[32];
    int32_t snapnum; /* snapshots for each alarm */
    uint8_t byReserved[16];
} MORVIT_NET_CFG;

typedef struct BREL_TRIGGER_SNAP {
    uint32_t dwSnapChannel; /* a bit for each channel */
    int32_t nFrequency;
    int32_t nDelay;
} BREL_TRIGGER_SNAP;

typedef struct BREL_ALARM_SNAP {
    uint32_t dwSnapChannel;
    int32_t nInterval;
    int32_t nPreSnap; /* snapshots from before the alarm */
    int32_t nDelay;
} BREL_ALARM_SNAP;

typedef struct BREL_SNAP_TIME {
    int32_t year;
    int32_t month;
    int32_t day;
    int32_t hour;
    int32_t minute;
    int32_t second;
} BREL_SNAP_TIME;

typedef struct BREL_TIME_SNAP {
    uint32_t dwSnapChannel;
    BREL_SNAP_TIME tTime[2];
    int32_t nInterval;
    int32_t nSnaptimes; /* how many */
} BREL_TIME_SNAP;

typedef struct BREL_CENTER_INFO {
    char DeviceID[32];
    char CenterServerIP[32];
    int32_t nServerport;
} BREL_CENTER_INFO;

typedef struct BREL_SNAP_CFG {
    uint32_t nSize;
    BREL_TRIGGER_SNAP triggerSnap;
    BREL_ALARM_SNAP alarmSnap;
    BREL_TIME_SNAP timeSnap;
    BREL_CENTER_INFO info;
} BREL_SNAP_CFG;

typedef struct BREL_UPLOAD_CMD {
    int32_t nCmd;
    char info[1]; /* the beginning of a text of any length, with its zero byte: allocate as much more */
} BREL_UPLOAD_CMD;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* How the device registers with a GB/T 28181 platform. */
QVNET_API int32_t QVNET_GetOxaGbCfg(int32_t lLoginID, OXA_GB_CFG* pConfig);
QVNET_API int32_t QVNET_SetOxaGbCfg(int32_t lLoginID, const OXA_GB_CFG* pConfig);

/* The device's link to an alarm centre. */
QVNET_API int32_t QVNET_GetMorvitNetCfg(int32_t lLoginID, MORVIT_NET_CFG* pConfig);
QVNET_API int32_t QVNET_SetMorvitNetCfg(int32_t lLoginID, const MORVIT_NET_CFG* pConfig);

/* When the device takes snapshots for a centre, and where that is. */
QVNET_API int32_t QVNET_GetBrelCfg(int32_t lLoginID, BREL_SNAP_CFG* pConfig);
QVNET_API int32_t QVNET_SetBrelCfg(int32_t lLoginID, const BREL_SNAP_CFG* pConfig);

/* Has the device upload a text to that centre. */
QVNET_API int32_t QVNET_BrelUpload(int32_t lLoginID, const BREL_UPLOAD_CMD* pCommand);

#ifdef __cplusplus
}
#endif

#endif
