/*
 * What a device reports of work that it was ordered to do. The callbacks run on threads of the library, in order for
 * each login; what they are given is valid during the call.
 */
#ifndef QVNET_DEVICE_REPORTS_H
#define QVNET_DEVICE_REPORTS_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A link that a device opens by itself towards a listening application. */
typedef struct QVNET_REV_LINK_INFO {
    char ip[256];
    int32_t port;
    int32_t linkcount; /* in an order: how many links; in a report: the device's result code */
    uint8_t reserved[80];
} QVNET_REV_LINK_INFO;

/* For QVNET_ListenRevLink: what has become of such a link. */
typedef void (*fRevLinkCallBack)(int32_t lLoginID, const QVNET_REV_LINK_INFO* pInfo, void* pUser);

/* A camera that a recorder has found, as the recorder describes it. */
typedef struct QVNET_NVR_SEARCH_RESULT {
    uint8_t byData[168];
} QVNET_NVR_SEARCH_RESULT;

/* For QVNET_NVR_SetSearchCallBack. */
typedef void (*NvrSearchCallBack)(int32_t lLoginID, const QVNET_NVR_SEARCH_RESULT* pResult, void* pUser);

/* How an operation on a recorder's camera has ended, as the recorder describes it. */
typedef struct QVNET_FRONT_END_RESULT {
    uint8_t byData[16];
} QVNET_FRONT_END_RESULT;

/* For QVNET_SetFrontEndOperateCallback. */
typedef void (*FrontEndOperateCallBack)(int32_t lLoginID, const QVNET_FRONT_END_RESULT* pResult, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
