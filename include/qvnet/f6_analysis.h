/*
 * For those who set up or develop the video analysis of an F6 device. The functions return 1 or 0, and fail with
 * QVNET_ERROR_NO_F6 when the device doesn't speak F6.
 */
#ifndef QVNET_F6_ANALYSIS_H
#define QVNET_F6_ANALYSIS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct ALGO_VERSION_INFO {
    int32_t nMajor;
    int32_t nMinor;
    int32_t nRevision;
    int32_t nSvn;
    char szName[32];
    char szDate[128];
    uint8_t byReserved[1024];
} ALGO_VERSION_INFO;

typedef struct ALARM_SIMULATE_INFO {
    int32_t nChannel;
    int32_t nAlarmType; /* see qvnet/f6_event_types.h */
    int32_t nRuleIndex;
} ALARM_SIMULATE_INFO;

/* A value outside its range isn't sent: the device keeps what it has. */
typedef struct IVA_DEBUG_OPTION {
    int32_t nPrintDebugFlag;       /* 0 to 5 */
    int32_t nImageDebugType;       /* 0 to 2 */
    int32_t nImageIntervalTime;    /* 0 to 200 */
    int32_t nImageDebugBufferNums; /* 1 to 10 */
    int32_t nAlgModeType;          /* 0 or 1 */
    uint8_t byReserved[252];
} IVA_DEBUG_OPTION;

/* The versions of up to nMaxCount algorithms; pnCount may be null. */
QVNET_API int32_t QVNET_F6_GetAlgoVersion(int32_t lLoginID, ALGO_VERSION_INFO* pVersions, int32_t nMaxCount,
                                          int32_t* pnCount, uint32_t nWait);

/* Has the device report an event as if it had happened. */
QVNET_API int32_t QVNET_F6_SimulateAlarm(int32_t lLoginID, const ALARM_SIMULATE_INFO* pAlarm, uint32_t nWait);

/* Both need a device with video analysis. Setting takes -1 for all channels, and null to restore the defaults. */
QVNET_API int32_t QVNET_F6_GetAlgoDebugOption(int32_t lLoginID, int32_t nChannel, IVA_DEBUG_OPTION* pOption,
                                              uint32_t nWait);
QVNET_API int32_t QVNET_F6_SetAlgoDebugOption(int32_t lLoginID, int32_t nChannel, const IVA_DEBUG_OPTION* pOption,
                                              uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
