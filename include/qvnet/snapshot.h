/* Single pictures that a device takes on request. */
#ifndef QVNET_SNAPSHOT_H
#define QVNET_SNAPSHOT_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

#define QVNET_SNAP_NO_MODE 0xFFFFFFFFU

/* For a plain picture of a channel all is 0 but nChannel and nSerial, and nMode is QVNET_SNAP_NO_MODE. */
typedef struct SnapParam {
    uint32_t nChannel; /* from 0 */
    uint32_t nReserved1;
    uint32_t nWord2; /* for the device, as the next two */
    uint32_t nMode;  /* or QVNET_SNAP_NO_MODE */
    uint32_t nWord4;
    uint32_t nSerial; /* comes back with the picture, modulo 65535 */
    uint32_t nReserved2[4];
} SnapParam;

/* A picture has arrived; it is valid during the call. nEncodeType is the device's number for its format. */
typedef void (*SnapRevCallBack)(int32_t lLoginID, const uint8_t* pPicture, uint32_t nLength, uint32_t nEncodeType,
                                uint32_t nSerial, void* pUser);

/* Asks for a picture, which reaches the callback some time later. Returns 1 once the request is written, else 0. */
QVNET_API int32_t QVNET_SnapPicture(int32_t lLoginID, SnapParam param);

/* Sets the callback of all logins that have none of their own; null removes it. Returns 1. */
QVNET_API int32_t QVNET_SetSnapRevCallBack(SnapRevCallBack pCallBack, void* pUser);

/* Gives a login a callback of its own, or with bSet 0 takes it away. Setting null changes nothing. */
QVNET_API void QVNET_IVA_SetSnapRevCallBack(SnapRevCallBack pCallBack, void* pUser, int32_t lLoginID, int32_t bSet);

#ifdef __cplusplus
}
#endif

#endif
