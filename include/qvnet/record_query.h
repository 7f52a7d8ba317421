/*
 * What to look for among a device's recordings.
 */
#ifndef QVNET_RECORD_QUERY_H
#define QVNET_RECORD_QUERY_H

#include <stdint.h>

#include "qvnet/date_time.h"

typedef struct RecordQueryParam {
    uint32_t nChannel;    /* from 0; 255 for all */
    uint32_t nStreamType; /* 0 main stream, 1 or more a sub stream */
    uint32_t nRecordType;
    DateTime stStartTime;
    DateTime stEndTime;
    char szCardNo[20]; /* a text to look for, for the record types 4, 5, 8 and 10; at most 19 characters */

    /* For the record type 7 only: records of the video analytics. */
    uint32_t nMode;        /* 0: those of the time above; else those that the following values name */
    uint32_t nSubKind;     /* 0 but for files of one kind */
    uint32_t nRecordId[2]; /* first and last */
    uint32_t nTextFlag;    /* 1: the text counts */
    uint8_t byText[64];
} RecordQueryParam;

#endif
