/*
 * Orders a device to open connections to listening applications (see QVNET_ListenServer), and hears what has become of
 * them.
 */
#ifndef QVNET_REVERSE_LINK_H
#define QVNET_REVERSE_LINK_H

#include <stdint.h>

#include "qvnet/device_reports.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The caller makes it as long as its entries need. */
typedef struct QVNET_REV_LINK_CFG {
    int32_t validcount;
    QVNET_REV_LINK_INFO info[1]; /* validcount of them */
} QVNET_REV_LINK_CFG;

/* Sends the order, and waits eight seconds at most. Returns 1 or 0; an order of more than 64 KiB isn't sent. */
QVNET_API int32_t QVNET_SetRevLink(int32_t lLoginID, const QVNET_REV_LINK_CFG* pConfig);

/*
 * Sets and removes the login's callback for the device's reports. Both return 1, or 0 without a last error for an
 * unknown login; so does a null callback, which leaves the former one.
 */
QVNET_API int32_t QVNET_ListenRevLink(int32_t lLoginID, fRevLinkCallBack pCallBack, void* pUser);
QVNET_API int32_t QVNET_StopRevLink(int32_t lLoginID);

#ifdef __cplusplus
}
#endif

#endif
