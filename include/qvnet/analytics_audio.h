/* The audio prompts of a device that analyses what it sees. */
#ifndef QVNET_ANALYTICS_AUDIO_H
#define QVNET_ANALYTICS_AUDIO_H

#include <stdint.h>

#include "qvnet/audio_files.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What the functions that play and stop a prompt send. */
typedef struct ATM_AUDIOMANUAL_INFO {
    int32_t nOperate; /* 1 starts, 0 stops */
    int32_t nAudioNO;
    int32_t nInterval;
} ATM_AUDIOMANUAL_INFO;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* Reads which prompts the device has. */
QVNET_API int32_t QVNET_IVA_GetAudioUploadInfo(int32_t lLoginID, AUDIO_UPLOAD_INFO_CFG* pInfo);

/* Plays a prompt again and again, at an interval, until it is stopped. nReserved isn't used. */
QVNET_API int32_t QVNET_IVA_StartAudioPlay(int32_t lLoginID, int32_t nAudioNO, int32_t nInterval, int32_t nReserved);
QVNET_API int32_t QVNET_IVA_StopAudioPlay(int32_t lLoginID, int32_t nAudioNO, int32_t nReserved);

#ifdef __cplusplus
}
#endif

#endif
