/* The search for cameras that a recorder runs in its own network. */
#ifndef QVNET_NVR_SEARCH_H
#define QVNET_NVR_SEARCH_H

#include <stdint.h>

#include "qvnet/device_reports.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Sets the callback that gets each camera which a recorder finds, for all logins. NULL removes it. */
QVNET_API void QVNET_NVR_SetSearchCallBack(NvrSearchCallBack pCallBack, void* pUser);

/* Starts the search, or with a bStart of 0 ends it. The type is a code of the recorder, 0 to 255. Returns 1 or 0. */
QVNET_API int32_t QVNET_NVR_Search(int32_t lLoginID, int32_t bStart, int32_t nSearchType);

#ifdef __cplusplus
}
#endif

#endif
