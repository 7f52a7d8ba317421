/* One recording of a device: what the searches give, and what playbacks and downloads take. */
#ifndef QVNET_RECORD_FILE_H
#define QVNET_RECORD_FILE_H

#include <stdint.h>

#include "qvnet/date_time.h"

/* Two of the values of byRecordType. The others are the device's own; an F6 device gives 1 for an event, else 0. */
#define QVNET_RECORD_CARD 4    /* has a card number */
#define QVNET_RECORD_PICTURE 5 /* is a picture */

/* Hand it back as it came: the device knows its recording by these values. */
typedef struct RecordFileInfo {
    uint32_t nChannel;    /* from 0 */
    char szFilePath[128]; /* on an F6 device; else empty */
    uint32_t nLength;     /* in KiB */
    DateTime stStartTime;
    DateTime stEndTime;
    uint32_t nDisk;
    uint32_t nCluster;
    uint8_t byRecordType;
    uint8_t byExtra1;
    uint8_t byExtra2;
    uint8_t bySlot; /* the library's own; the application's value isn't read */
} RecordFileInfo;

/* Where in a recording a playback or download begins, and what it brings. */
typedef struct PlaybackOptions {
    uint32_t nOffset;      /* in bytes; only some devices take one above 0 */
    uint32_t nDataFlags;   /* of a playback: QVNET_WANT_RAW and the others of media_data.h; 0 is QVNET_WANT_RAW */
    uint8_t byDevice[119]; /* with an offset above 0 the whole structure goes to the device as it is */
    uint8_t byStreamType;  /* 0 the main stream, 1 the sub stream */
} PlaybackOptions;

#endif
