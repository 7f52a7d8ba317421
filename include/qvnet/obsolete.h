/*
 * Functions without an effect, for applications that still call them. Whatever their arguments, they return 0 and leave
 * the last error as it is.
 */
#ifndef QVNET_OBSOLETE_H
#define QVNET_OBSOLETE_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

QVNET_API int32_t QVNET_ResponseDevReg(const char* szReserved, void*, void*, void*);
QVNET_API int32_t QVNET_QueryConfig(int32_t lLoginID, void*, void*, void*, void*, void*);
QVNET_API int32_t QVNET_SetupConfig(int32_t lLoginID, void*, void*, void*, void*);
QVNET_API int32_t QVNET_Reset(int32_t lLoginID, void*);
QVNET_API int32_t QVNET_QueryComProtocol(int32_t lLoginID, void*, void*, void*, void*, void*);
QVNET_API int32_t QVNET_StartTalk(int32_t lLoginID, void*);
QVNET_API int32_t QVNET_StopTalk(int32_t lTalkHandle);
QVNET_API int32_t QVNET_SendTalkData_Custom(int32_t lTalkHandle, void*, void*);
QVNET_API int32_t QVNET_SetPlayerBufNumber(int32_t lPlayHandle, void*);
QVNET_API int32_t QVNET_GetFileByTime(int32_t lLoginID, void*, void*, void*, void*);
QVNET_API int32_t QVNET_PlayBackControl(int32_t lPlayHandle, void*, void*, void*);
QVNET_API int32_t QVNET_GetDEVWorkState(int32_t lLoginID, void*, void*);
QVNET_API int32_t QVNET_QueryLogCallback(int32_t lLoginID, void*, void*);
QVNET_API int32_t QVNET_FileTransmit(int32_t lLoginID, void*, void*, void*, void*, void*, void*);
QVNET_API int32_t QVNET_GetPlatFormInfo(int32_t lLoginID, void*, void*, void*, void*, void*, void*, void*);
QVNET_API int32_t QVNET_SetPlatFormInfo(int32_t lLoginID, void*, void*, void*, void*, void*, void*);

#ifdef __cplusplus
}
#endif

#endif
