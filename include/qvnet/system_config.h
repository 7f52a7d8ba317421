/* What a device is, its clock, and how it sends its pictures. */
#ifndef QVNET_SYSTEM_CONFIG_H
#define QVNET_SYSTEM_CONFIG_H

#include <stdint.h>

#include "qvnet/date_time.h"

/* Only the fields named "Setting" can be changed. The numbers in the names are places in the device's blocks. */
typedef struct QVNET_GENERAL_CFG {
    uint16_t wSize;             /* of this structure */
    uint16_t wSetting19;        /* 0 to 255 */
    uint32_t dwSoftwareVersion; /* major << 16 | minor */
    uint32_t dwBuildDate;       /* year << 16 | month << 8 | day */
    uint8_t byReserved1[24];
    uint32_t dwAttr18;
    uint32_t dwFlags; /* bits 0 and 1 are set */
    uint32_t dwDspCapB;
    uint32_t dwDspCapA;
    uint32_t dwDspCap1; /* 1 when the device doesn't tell */
    uint8_t byDspCap1Data[32];
    uint8_t byConfig16[388]; /* zeros when the device doesn't tell */
    char szIdentText[48];    /* the serial number */
    uint8_t byDeviceType;
    char szModel[32];
    uint8_t byAttr2;
    uint8_t byAttr3;
    uint8_t byFixed559; /* 1 */
    uint8_t byFixed560; /* 1 */
    uint8_t byFixed561; /* 1 */
    uint8_t byAlarmInCount;
    uint8_t byAlarmOutCount;
    uint8_t byAttr7;
    uint8_t byAttr8;
    uint8_t byAttr6;
    uint8_t byAttr9;
    uint8_t byAttr10;
    uint8_t byFixed569; /* 1 */
    uint8_t byFixed570; /* 0 */
    uint8_t byFixed571; /* 0 */
    uint8_t byReserved2;
    uint8_t byAttr11;
    uint8_t byReserved3[2];
    uint32_t dwAttr22;
    uint8_t bySetting12;
    uint8_t bySetting13;
    uint8_t bySetting18;
    uint8_t byReserved4;
    uint16_t wSetting8;
    uint8_t bySetting10;
    uint8_t bySetting15;
    uint8_t bySetting16;
    uint8_t bySetting17;
    uint8_t bySetting11;
    uint8_t byReserved5;
} QVNET_GENERAL_CFG;

typedef DateTime QVNET_TIME;

enum { QVNET_POLICY_QUALITY = 0, QVNET_POLICY_FLUENCY = 1, QVNET_POLICY_AUTO = 2 };

/* What the device puts first when the network is slow. */
typedef struct QVNET_TRANSFER_POLICY {
    uint32_t dwSize; /* of this structure */
    uint32_t dwEnable;
    uint32_t dwPolicy; /* QVNET_POLICY_...; any other is written as the first */
} QVNET_TRANSFER_POLICY;

#endif
