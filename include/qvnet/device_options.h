/* Small settings of a device: its serial port, who may reach it, how it detects objects. */
#ifndef QVNET_DEVICE_OPTIONS_H
#define QVNET_DEVICE_OPTIONS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct COM_TYPE_CFG {
    int32_t nSize;
    int32_t nCommType;
    uint8_t byReserved[16];
} COM_TYPE_CFG;

typedef struct SECURITY_CENTER_CFG {
    uint8_t bWebEnable;
    uint8_t bRTSPEnable;
    uint8_t byReserved[8];
} SECURITY_CENTER_CFG;

/* Names that end in Th or Thrd are thresholds. */
typedef struct ALGORITHM_CFG {
    int32_t nVoteRadius;
    int32_t nWidth; /* of an object */
    int32_t nObjHeight;
    int32_t nPix;
    int32_t nForegroundTh;
    int32_t nVoteThrd;
    int32_t nLearningRate; /* of the background */
    int32_t nAreaThrd;
    int32_t nWaitThrd;
    int32_t nDistThrd;
    uint8_t byReserved[112];
} ALGORITHM_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* The type of the serial port. */
QVNET_API int32_t QVNET_GetComType(int32_t lLoginID, COM_TYPE_CFG* pConfig);
QVNET_API int32_t QVNET_SetComType(int32_t lLoginID, const COM_TYPE_CFG* pConfig);

/* Whether the device may be reached by web and by RTSP. */
QVNET_API int32_t QVNET_GetSecurityCfg(int32_t lLoginID, SECURITY_CENTER_CFG* pConfig);
QVNET_API int32_t QVNET_SetSecurityCfg(int32_t lLoginID, const SECURITY_CENTER_CFG* pConfig);

/* The thresholds by which objects are detected on a channel. */
QVNET_API int32_t QVNET_GetAlgorithmConfig(int32_t lLoginID, ALGORITHM_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_SetAlgorithmConfig(int32_t lLoginID, const ALGORITHM_CFG* pConfig, int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
