/* What a device does when an alarm or an event happens. */
#ifndef QVNET_EVENT_HANDLER_H
#define QVNET_EVENT_HANDLER_H

#include <stdint.h>

typedef struct QVNET_EVENT_LINK {
    uint32_t dwType;
    uint32_t dwValue;
} QVNET_EVENT_LINK;

/*
 * Each entry of the lists stands for an alarm output or a channel: other than 0 when the device acts on it. The names
 * tell the lists and values apart; what they mean is between the device and whoever sets it up.
 */
typedef struct QVNET_EVENT_HANDLER {
    uint32_t dwActionMask; /* a bit for each further action, 0x0001 to 0x1000 */
    uint8_t byAlarmOut[16];
    uint32_t dwAlarmOutParam;
    uint8_t byChannelA[32];
    uint32_t dwChannelAParam;
    uint8_t byChannelB[32];
    uint8_t byChannelC[32];
    QVNET_EVENT_LINK stLink[32];
    uint32_t dwParamA;
    uint8_t byAlarmOutEx[16];
    uint8_t byParamB;
    uint8_t byParamC;
    uint8_t byParamD;
    uint8_t byParamE;
    uint32_t dwParamF;
    uint8_t byParamG;
    uint8_t byReserved1[3];
    uint32_t dwParamH;
    uint8_t byReserved2[96];
} QVNET_EVENT_HANDLER;

/* The same with room for more alarm outputs. */
typedef struct QVNET_EVENT_HANDLER_WIDE {
    uint32_t dwActionMask;
    uint8_t byAlarmOut[32];
    uint32_t dwAlarmOutParam;
    uint8_t byChannelA[32];
    uint32_t dwChannelAParam;
    uint8_t byChannelB[32];
    uint8_t byChannelC[32];
    QVNET_EVENT_LINK stLink[32];
    uint32_t dwParamA;
    uint8_t byAlarmOutEx[32];
    uint8_t byParamB;
    uint8_t byParamC;
    uint8_t byParamD;
    uint8_t byParamE;
    uint32_t dwParamF;
    uint8_t byParamG;
    uint8_t byReserved[511];
} QVNET_EVENT_HANDLER_WIDE;

#endif
