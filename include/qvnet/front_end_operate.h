/* Operations that a recorder passes on to its cameras. */
#ifndef QVNET_FRONT_END_OPERATE_H
#define QVNET_FRONT_END_OPERATE_H

#include <stdint.h>

#include "qvnet/device_reports.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The operations and their parameters are the device's. */
typedef struct QVNET_FRONT_END_OPERATE {
    int32_t nOperateType;
    int32_t nOperateParam1;
    int32_t nOperateParam2;
    int32_t nOperateParam3;
} QVNET_FRONT_END_OPERATE;

/* Sends an operation. Returns 1 when the recorder has taken it, else 0. */
QVNET_API int32_t QVNET_FrontEndOperate(int32_t lLoginID, const QVNET_FRONT_END_OPERATE* pOperation);

/*
 * Switches the recorder's work on its cameras on or off. What comes of it reaches the callback below.
 *
 * nValue  0 to 255; its meaning is the device's
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_SetFrontEndOperate(int32_t lLoginID, int32_t bOn, int32_t nValue, uint32_t dwReserved);

/* Sets the function that gets the results of all logins; null for none. */
QVNET_API void QVNET_SetFrontEndOperateCallback(FrontEndOperateCallBack pCallBack, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
