/*
 * What to look for among a device's recordings.
 */
#ifndef QVNET_RECORD_QUERY_H
#define QVNET_RECORD_QUERY_H

#include <stdint.h>

#include "qvnet/date_time.h"

/* Which recordings are meant; QVNET_RECORD_CARD and QVNET_RECORD_PICTURE of record_file.h are two more. */
#define QVNET_RECORD_ALL 0
#define QVNET_RECORD_ALARM_INPUT 1
#define QVNET_RECORD_MOTION 2
#define QVNET_RECORD_EVENT 3 /* of any kind */
#define QVNET_RECORD_BY_HAND 6

typedef struct RecordQueryParam {
    uint32_t nChannel;    /* from 0 */
    uint32_t nStreamType; /* 0 main stream, 1 or more a sub stream */
    uint32_t nRecordType; /* QVNET_RECORD_... */
    DateTime stStartTime;
    DateTime stEndTime;
    char szCardNo[20]; /* a text to look for, for the record types 4, 5, 8 and 10; at most 19 characters */

    /* The library's own: these aren't read. Records of the video analytics are found with analytics_files.h. */
    uint32_t nMode;
    uint32_t nSubKind;
    uint32_t nRecordId[2];
    uint32_t nTextFlag;
    uint8_t byText[64];
} RecordQueryParam;

#endif
