/*
 * What a device can do.
 */
#ifndef QVNET_SYSTEM_INFO_H
#define QVNET_SYSTEM_INFO_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What the library puts together. Any other number is the device's own, whose answer is handed on as it comes. */
enum {
    QVNET_INFO_ABILITIES = 26,      /* uint32_t[512]: a word for each ability, see below */
    QVNET_INFO_LOGIN_FLAG = 256,    /* uint32_t; like the next two from the answer to the login */
    QVNET_INFO_LOGIN_VALUE = 257,   /* uint32_t[3], of which the first is used */
    QVNET_INFO_LOGIN_LINKS = 258,   /* uint32_t */
    QVNET_INFO_SDK_289 = 289,       /* QVNET_SDK_INFO_289 */
    QVNET_INFO_ALARM_OUTPUTS = 305, /* uint32_t: how many there are */
    QVNET_INFO_PARTITIONS = 321,    /* QVNET_PARTITION_ABILITY */
    QVNET_INFO_RESOLUTIONS = 337    /* QVNET_RESOLUTION_ABILITY */
};

/*
 * The words of QVNET_INFO_ABILITIES, by the devices' names for the abilities and for their functions, which are counted
 * from bit 0. The other words are 0.
 *
 *  0  FTP                          Record, Snap
 *  1  SMTP                         AlarmText, AlarmSnap
 *  2  NTP                          AdjustSysTime
 *  3  AutoMaintain                 Reboot, ShutDown, DeleteFiles
 *  4  VideoCover                   MutiCover
 *  5  AutoRegister                 Login
 *  6  DHCP                         RequestIP
 *  7  UPNP                         SearchDevice
 *  8  CommSniffer                  CommATM
 *  9  NetSniffer                   NetSniffer
 * 10  Burn                         QueryBurnState
 * 11  VideoMatrix                  HasMatrixBoard
 * 12  AudioDetect                  AudioDetect
 * 13  STORE POSITION               FTP, SBM, NFS; DISK is bit 16, U is bit 17
 * 14  IPS SEARCH                   IPS
 * 15  SNAP                         SIZE, FREQUENCE, MODE, FORMAT, QUALITY
 * 16  DEFAULTQUERY                 DQUERY
 * 17  SHOWQUALITY                  SHOW
 * 18  ConfigImportExport           SetConfig
 * 19  Log                          PageForPageLog
 * 20  SCHEDULE                     Redundancy, Prerecord, Periodinfo
 * 21  NWDevType                    NWDEV_ETH0, NWDEV_WLAN, NWDEV_3G
 * 22  ImportantRecID               RECID
 * 23  ACFControl                   ACF
 * 24  ENCODE OPTION                MultiAssiOption
 * 25  DavinciModule                WorkSheetCFGApart, StandardGOP
 * 26  Rovud.Gps                    Locate
 * 27  Qvnet.MultiNet               Config
 * 28  Rovud.a4.9                   Login
 * 29  Rovud.Device.Record.General  (none)
 * 30  JSON                         Json
 * 31  Email                        Sendinterval
 */

typedef struct QVNET_SDK_INFO_289 {
    uint32_t bEnable; /* 0 or 1 */
    uint32_t dwValue1;
    uint32_t dwValue2;
    uint32_t dwValue3;
    uint8_t byReserved[32];
} QVNET_SDK_INFO_289;

/* Whether the disks of a device are divided. */
typedef struct QVNET_PARTITION_ABILITY {
    uint32_t dwSupportPart; /* 0: they aren't */
    uint32_t dwMaxPartNum;
    uint8_t byReserved[32];
} QVNET_PARTITION_ABILITY;

/* What a channel can do in each resolution: its main stream from byte 0, the extra one from byte 32. The later stands
 * where both have something to say. */
typedef struct QVNET_CHANNEL_RESOLUTIONS {
    uint8_t byAbility[192];
} QVNET_CHANNEL_RESOLUTIONS;

typedef struct QVNET_RESOLUTION_ABILITY {
    uint32_t dwChannelNum; /* channels in use */
    QVNET_CHANNEL_RESOLUTIONS stChannel[32];
    uint8_t byReserved[128];
} QVNET_RESOLUTION_ABILITY;

/*
 * Asks a device about itself.
 *
 * nType        QVNET_INFO_..., or a number from 0 to 255 that the device knows
 * pBuffer      gets the answer
 * dwSize       the size of that buffer; it may be larger than needed
 * pdwReturned  gets the number of bytes that were filled; 0 when the device has nothing to say
 *
 * Returns 1 or 0. The last error is set in both cases, to 0 for a success.
 */
QVNET_API int32_t QVNET_QuerySystemInfo(int32_t lLoginID, int32_t nType, void* pBuffer, uint32_t dwSize,
                                        uint32_t* pdwReturned, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
