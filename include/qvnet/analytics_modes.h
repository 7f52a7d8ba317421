/*
 * How a device that analyses what it sees works as a whole: its type, modes and overlays.
 *
 * Modes and types are the device's own codes.
 */
#ifndef QVNET_ANALYTICS_MODES_H
#define QVNET_ANALYTICS_MODES_H

#include <stdint.h>

#include "qvnet/analytics_shapes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct PRERECORD_CFG {
    int16_t pretime; /* before an alarm */
    int16_t aftertime;
} PRERECORD_CFG;

typedef struct QVNET_IVA_CHANNEL_MODE_ITEM {
    int32_t Channel;
    int32_t IVSSwitchMode;
    int32_t ChannelType;
    uint8_t byReserved[128];
} QVNET_IVA_CHANNEL_MODE_ITEM;

typedef struct QVNET_IVA_CHANNEL_MODE {
    int32_t ChannelsNum; /* entries in use, 0 to 32 */
    QVNET_IVA_CHANNEL_MODE_ITEM ChannelMode[32];
} QVNET_IVA_CHANNEL_MODE;

typedef struct VIDEOMODE_CFG {
    int32_t size; /* is sent, but reads as 0 */
    int32_t blendMode[4];
    int32_t videoMode[4];
    int32_t asscEnabel[2];
    int32_t faceCompare[2];
    int32_t videoPinMode;
} VIDEOMODE_CFG;

typedef struct ARITHMETIC_DEBUG_ENTRY {
    int32_t size;
    int32_t bDebugInfo;
    int32_t bTargetFrame; /* boxes around targets */
    int32_t bRuleFrame;   /* the outlines of rules */
} ARITHMETIC_DEBUG_ENTRY;

typedef struct ARITHMETIC_DEBUG_CFG {
    ARITHMETIC_DEBUG_ENTRY arithDebug[2];
} ARITHMETIC_DEBUG_CFG;

typedef struct QVNET_IVA_485_OVERLAY {
    int32_t nSize;
    int32_t nChannel;
    int32_t nOverlayChannel;
    int32_t nOverlayMode;
    QVNET_IVA_RECT position;
} QVNET_IVA_485_OVERLAY;

/* What QVNET_IVA_SimulateAlarm sends. */
typedef struct SIMULATEALARM_INFO {
    int32_t alarmType;
    int32_t channel;
} SIMULATEALARM_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* The type of analytics that the device runs. */
QVNET_API int32_t QVNET_IVA_GetAtmSsbMode(int32_t lLoginID, int32_t* pnMode);
QVNET_API int32_t QVNET_IVA_SetAtmSsbMode(int32_t lLoginID, int32_t nMode);

/* How it keeps its log. */
QVNET_API int32_t QVNET_IVA_GetLogMode(int32_t lLoginID, int32_t* pnMode);
QVNET_API int32_t QVNET_IVA_SetLogMode(int32_t lLoginID, int32_t nMode);

/* The mode of the analysis. A failed call leaves *pnMode as it is; so does a device that answers -1, which fails. */
QVNET_API int32_t QVNET_IVA_GetDevAnalysisMode(int32_t lLoginID, int32_t* pnMode);
QVNET_API int32_t QVNET_IVA_SetDevAnalysisMode(int32_t lLoginID, int32_t nMode);

/* How long it records around an alarm. */
QVNET_API int32_t QVNET_IVA_GetAlarmRecord(int32_t lLoginID, PRERECORD_CFG* pConfig);
QVNET_API int32_t QVNET_IVA_SetAlarmRecord(int32_t lLoginID, PRERECORD_CFG config);

/* The mode of each channel. */
QVNET_API int32_t QVNET_IVA_GetDevChannelMode(int32_t lLoginID, QVNET_IVA_CHANNEL_MODE* pConfig);
QVNET_API int32_t QVNET_IVA_SetDevChannelMode(int32_t lLoginID, const QVNET_IVA_CHANNEL_MODE* pConfig);

/* How the pictures of the channels are put together. */
QVNET_API int32_t QVNET_IVA_GetVideoMode(int32_t lLoginID, VIDEOMODE_CFG* pConfig);
QVNET_API int32_t QVNET_IVA_SetVideoMode(int32_t lLoginID, const VIDEOMODE_CFG* pConfig);

/* What the analysis draws into the picture. */
QVNET_API int32_t QVNET_IVA_GetArithmeticDebug(int32_t lLoginID, ARITHMETIC_DEBUG_CFG* pConfig);
QVNET_API int32_t QVNET_IVA_SetArithmeticDebug(int32_t lLoginID, const ARITHMETIC_DEBUG_CFG* pConfig);

/* Where the picture shows what comes over the RS-485 port. */
QVNET_API int32_t QVNET_IVA_Get485Overlay(int32_t lLoginID, QVNET_IVA_485_OVERLAY* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_Set485Overlay(int32_t lLoginID, const QVNET_IVA_485_OVERLAY* pConfig, int32_t nChannel);

/* Has the device raise an alarm as if it had seen something. */
QVNET_API int32_t QVNET_IVA_SimulateAlarm(int32_t lLoginID, int32_t nAlarmType, int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
