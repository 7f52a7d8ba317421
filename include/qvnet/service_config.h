/* The servers that a device turns to, what it listens in on, and how it dials up. */
#ifndef QVNET_SERVICE_CONFIG_H
#define QVNET_SERVICE_CONFIG_H

#include <stdint.h>

/* --- The servers at which the device registers by itself -------------------------------------------------------- */

typedef struct QVNET_AUTO_REGISTER_ENTRY {
    char szText[32];
    uint32_t dwValue;
    uint8_t byReserved[64];
} QVNET_AUTO_REGISTER_ENTRY;

typedef struct QVNET_AUTO_REGISTER {
    uint32_t dwSize; /* of this structure */
    uint8_t byCount; /* read only: 1 to 10; as many entries are written as the device has */
    uint8_t byReserved[3];
    QVNET_AUTO_REGISTER_ENTRY stEntry[10];
    uint8_t byValue1008;
    char szText1009[127];
} QVNET_AUTO_REGISTER;

/* --- Sniffer ---------------------------------------------------------------------------------------------------- */

typedef struct QVNET_SNIFFER_ITEM {
    uint8_t byData[16];
    char szText[24];
} QVNET_SNIFFER_ITEM;

typedef struct QVNET_SNIFFER_GROUP {
    uint8_t byHead[24];
    QVNET_SNIFFER_ITEM stItem[4];
} QVNET_SNIFFER_GROUP;

typedef struct QVNET_SNIFFER_ENTRY {
    char szIP1[16]; /* dotted */
    uint32_t dwParam1;
    char szIP2[16]; /* dotted */
    uint32_t dwParam2;
    uint8_t byReserved[28];
    QVNET_SNIFFER_GROUP stGroup[6];
    uint32_t dwParam3;
    uint32_t dwParam4;
} QVNET_SNIFFER_ENTRY;

typedef struct QVNET_SNIFFER_CFG {
    uint32_t dwSize; /* of this structure */
    QVNET_SNIFFER_ENTRY stEntry[4];
    uint8_t byReserved[256];
} QVNET_SNIFFER_CFG;

/* --- Servers ---------------------------------------------------------------------------------------------------- */

/* The backup server, the flags and the number are written only to devices that have them. */
typedef struct QVNET_SERVER_ACCOUNT_CFG {
    char szMainHost[256];
    char szBackupHost[256];
    uint16_t wMainPort;
    uint16_t wBackupPort;
    uint8_t byReserved1[2];
    char szToken4[128];
    char szToken5[64];
    char szToken6[64];
    char szToken1[128];
    char szToken2[128];
    char szToken3[128];
    char szToken7[64];
    uint8_t byFlagA;
    uint8_t byFlagB; /* 255: the device has neither this nor what follows */
    uint16_t wNumber;
    uint8_t byFlagC;
    uint8_t byFlagD;
    uint8_t byReserved2[154];
} QVNET_SERVER_ACCOUNT_CFG;

typedef struct QVNET_DNS_CFG {
    char szPrimaryIp[16];
    char szSecondaryIp[16];
    uint8_t byReserved[256];
} QVNET_DNS_CFG;

/* Can't be read or set on a device without NTP: QVNET_ERROR_FAILED. */
typedef struct QVNET_NTP_CFG {
    uint32_t dwEnable;
    uint32_t dwPort;
    char szServerIP[32];       /* dotted; of format 0 */
    char szHost[128];          /* of format 1 */
    uint32_t dwFormat;         /* read only: the device decides */
    uint32_t dwUpdateInterval; /* as the device counts, and so the next */
    int32_t nTimeZone;
    uint8_t byReserved[128];
} QVNET_NTP_CFG;

/* The first three values are those of stHostA in QVNET_NET_CFG. */
typedef struct QVNET_CFG_34 {
    uint8_t byValue;
    uint8_t byReserved1;
    uint16_t wValue;
    char szIP[16];       /* dotted */
    uint32_t dwHasExtra; /* 1 when the device has told the next two; at 0, a set leaves out those that are 0 */
    uint32_t dwExtra1;
    uint32_t dwExtra2;
    uint8_t byReserved2[1200];
} QVNET_CFG_34;

/* --- Dialling up to a mobile network ---------------------------------------------------------------------------- */

typedef struct QVNET_DIAL_TSECT {
    uint8_t byEnable;
    uint8_t byBeginHour;
    uint8_t byBeginMin;
    uint8_t byBeginSec;
    uint8_t byEndHour;
    uint8_t byEndMin;
    uint8_t byEndSec;
    uint8_t byReserved;
} QVNET_DIAL_TSECT;

typedef struct QVNET_DIAL_CFG {
    uint32_t dwSize; /* of this structure */
    int32_t iEnable;
    uint32_t TypeMask; /* read only */
    int32_t iNetType;
    char szAPN[128];
    char szDialNum[128];
    char szUserName[128];
    char szPWD[128];
    int32_t iAccessStat; /* this and the three addresses are read only */
    char szDevIP[16];
    char szSubNetMask[16];
    char szGateWay[16];
    int32_t iKeepLive;
    QVNET_DIAL_TSECT TimeSection[7][6]; /* six periods for each day */
    uint8_t Activate;                   /* 1, or any other for off */
    uint8_t byReserved[171];
} QVNET_DIAL_CFG;

#endif
