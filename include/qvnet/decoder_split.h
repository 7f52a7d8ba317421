/*
 * A single decoder: each of its outputs is split into windows, and each window shows its sources in turn.
 *
 * Outputs and windows count from 0. The functions wait three seconds and return 1 or 0; a refusal of the device leaves
 * QVNET_ERROR_FAILED. A count that exceeds its array is taken as the size of the array.
 */
#ifndef QVNET_DECODER_SPLIT_H
#define QVNET_DECODER_SPLIT_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Split modes, by the number of their windows. */
enum {
    QVNET_SPLIT_1 = 1,
    QVNET_SPLIT_4,
    QVNET_SPLIT_6,
    QVNET_SPLIT_7,
    QVNET_SPLIT_8,
    QVNET_SPLIT_9,
    QVNET_SPLIT_10,
    QVNET_SPLIT_12,
    QVNET_SPLIT_13,
    QVNET_SPLIT_16,
    QVNET_SPLIT_20,
    QVNET_SPLIT_25,
    QVNET_SPLIT_36
};

typedef struct DEC_SPLIT_CAPS {
    int32_t nValid;    /* 1: the device has listed its modes */
    int32_t nCount;    /* of that list: it may be more than the array holds */
    int32_t nMode[64]; /* QVNET_SPLIT_..., 0 for others */
    uint8_t byReserved[1024];
} DEC_SPLIT_CAPS;

typedef struct DEC_SPLIT_RESOLUTION {
    int32_t nWidth;
    int32_t nHeight;
    uint8_t byReserved[16];
} DEC_SPLIT_RESOLUTION;

typedef struct DEC_SPLIT_MODE {
    int32_t nMode;  /* QVNET_SPLIT_... */
    int32_t nGroup; /* of the windows that are shown */
    uint8_t byReserved[124];
} DEC_SPLIT_MODE;

enum { QVNET_DEC_SOURCE_DIRECT = 0, QVNET_DEC_SOURCE_RTSP = 1, QVNET_DEC_SOURCE_LOCAL = 2 };

/* A device to which the decoder connects. */
typedef struct DEC_DIRECT_DEVICE {
    int32_t nProtocol; /* 0 qv, 1 rovud, 2 onvif */
    char szDeviceIP[128];
    int32_t nDevicePort;
    char szUserName[16];
    char szPassword[16];
} DEC_DIRECT_DEVICE;

typedef struct DEC_SOURCE_ENTRY {
    int32_t nMethod;   /* QVNET_DEC_SOURCE_... */
    int32_t nChannel;  /* of the device, or the decoder's own video input */
    int32_t nStream;   /* 0 main, 1 and 2 the extra streams */
    int32_t nInterval; /* until the next source */
    union {
        DEC_DIRECT_DEVICE stDevice; /* QVNET_DEC_SOURCE_DIRECT */
        char szUrl[128];            /* QVNET_DEC_SOURCE_RTSP */
    } from;
    uint8_t byReserved[2008];
} DEC_SOURCE_ENTRY;

typedef struct DEC_SPLIT_SOURCE {
    int32_t nWindow;
    int32_t nCount; /* 0: the window stops decoding */
    DEC_SOURCE_ENTRY stSource[16];
    int32_t nCause; /* of the change: 0 by hand, 1 an alarm */
    uint8_t byReserved[124];
} DEC_SPLIT_SOURCE;

/* More than a megabyte: not for the stack. */
typedef struct DEC_MULTI_SPLIT_SOURCE {
    int32_t nCount;
    DEC_SPLIT_SOURCE stWindow[36];
    uint8_t byReserved[128];
} DEC_MULTI_SPLIT_SOURCE;

/* The split modes that the decoder has. */
QVNET_API int32_t QVNET_DEC_GetCapbility(int32_t lLoginID, DEC_SPLIT_CAPS* pCaps);

/* The resolution of an output. */
QVNET_API int32_t QVNET_DEC_GetResolution(int32_t lLoginID, int32_t nOutput, DEC_SPLIT_RESOLUTION* pResolution);

/* How an output is split. */
QVNET_API int32_t QVNET_DEC_GetMode(int32_t lLoginID, int32_t nOutput, DEC_SPLIT_MODE* pMode);
QVNET_API int32_t QVNET_DEC_SetMode(int32_t lLoginID, int32_t nOutput, const DEC_SPLIT_MODE* pMode);

/* Sets the sources of one window of an output, or of several. */
QVNET_API int32_t QVNET_DEC_StartPlay(int32_t lLoginID, int32_t nOutput, const DEC_SPLIT_SOURCE* pSource);
QVNET_API int32_t QVNET_DEC_StartMultiPlay(int32_t lLoginID, int32_t nOutput, const DEC_MULTI_SPLIT_SOURCE* pSources);

/* Stops a window, or with window -1 the whole output. Output -1 stops the whole of output 0. */
QVNET_API int32_t QVNET_DEC_StopPlay(int32_t lLoginID, int32_t nOutput, int32_t nWindow);

/* The sources of a window. */
QVNET_API int32_t QVNET_DEC_GetPlayState(int32_t lLoginID, int32_t nOutput, int32_t nWindow, DEC_SPLIT_SOURCE* pSource);

#ifdef __cplusplus
}
#endif

#endif
