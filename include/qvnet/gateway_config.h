/* The gate of a car park, which verifies plates and has a display; for QVNET_GetDevConfig and QVNET_SetDevConfig. */
#ifndef QVNET_GATEWAY_CONFIG_H
#define QVNET_GATEWAY_CONFIG_H

#include <stdint.h>

#define QVNET_LED_RED 0
#define QVNET_LED_GREEN 1
#define QVNET_LED_YELLOW 2

/* A text of the display that is empty isn't sent. */
typedef struct GATEWAY_WORK_MODE_CFG {
    int32_t nDirection;        /* 0 an entrance, 1 an exit */
    int32_t nPattern;          /* 0 master, 1 slave */
    int32_t bAudioBroadOn;     /* it makes announcements */
    int32_t bFuzzyPlateVerify; /* a plate that is nearly right will do */
    int32_t nVerifyMode;       /* as the device counts */
    char szIdleText[512];
    int32_t nIdleColor;   /* QVNET_LED_... */
    char szPassText[512]; /* when a vehicle is let through */
    int32_t nPassColor;
    char szBanText[512]; /* when it is refused */
    int32_t nBanColor;
    int32_t bTempVehicleAllow; /* temporary vehicles are let in */
    uint8_t byReserved[1020];
} GATEWAY_WORK_MODE_CFG;

/* What the gate is able to verify, in its own words. */
typedef struct VERIFICATION_ITEM_CFG {
    char szJson[4096]; /* empty when the text doesn't fit */
    int32_t nLength;   /* with the zero byte; also of a text that doesn't fit */
} VERIFICATION_ITEM_CFG;

#endif
