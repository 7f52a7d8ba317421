/* Any setting of a device as it travels in an F5 message: a JSON text that names the setting. */
#ifndef QVNET_F5_TEXT_H
#define QVNET_F5_TEXT_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Sends a request such as {"Request":{"OperateType":"GetConfig","Name":"UPNP_STATE"}} and gets the device's answer.
 *
 * szRequest  the text, with a zero byte at its end
 * szReply    gets the answer, with a zero byte at its end; the rest of the buffer is filled with zeros
 * nSize      the size of that buffer
 * pnResult   gets the device's result code; 0 when the device hasn't given one
 *
 * Returns 1 or 0. An answer that doesn't fit fails with QVNET_ERROR_BUFFER_TOO_SMALL.
 */
QVNET_API int32_t QVNET_GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize,
                                        int32_t* pnResult, uint32_t nWait);

/*
 * Sends a request whose answer is only a result, such as one with "SetConfig".
 *
 * szRequest      the text, of nLength bytes
 * pnResult       gets the device's result code
 * pnSecondResult gets its second one; both are 0 when the device hasn't given any
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_SetNewDevConfig(int32_t lLoginID, const char* szRequest, uint32_t nLength, int32_t* pnResult,
                                        int32_t* pnSecondResult, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
