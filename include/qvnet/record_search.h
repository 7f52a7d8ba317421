/*
 * Finding the recordings that a device holds.
 *
 * The record type says which are meant: QVNET_RECORD_ALL and the others of record_query.h. Any other number goes to the
 * device as it is, unless a function says otherwise. The types 4, 5, 8 and 10 take a text, of which 19 characters
 * count; it may be null.
 *
 * A search finds the recordings that the device gives for a range, in its order, up to the first that begins at the
 * range's end or later. Finding none is a success.
 */
#ifndef QVNET_RECORD_SEARCH_H
#define QVNET_RECORD_SEARCH_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/record_file.h"
#include "qvnet/record_query.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Fills as many records as nSize bytes have room for, and tells their number. Only an F6 device can find pictures.
 * QVNET_RECORD_PICTURE and QVNET_RECORD_BY_HAND mean that in this function, the next one and
 * QVNET_QueryFurthestRecordTime only: for QVNET_FindFile pictures are 20, and what was recorded by hand is 21.
 */
QVNET_API int32_t QVNET_QueryRecordFileEx(int32_t lLoginID, const RecordQueryParam* pQuery, RecordFileInfo* pRecords,
                                          uint32_t nSize, int32_t* pnCount, uint32_t nWait);
/* The same for the main stream. nReserved isn't read. */
QVNET_API int32_t QVNET_QueryRecordFile(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const DateTime* pStart,
                                        const DateTime* pEnd, const char* szCardNo, RecordFileInfo* pRecords,
                                        uint32_t nSize, int32_t* pnCount, uint32_t nWait, int32_t nReserved);

/* Whether a range has any recording: 1 or 0 in *pbFound. The record type 4 needs a text, of 59 characters at most. */
QVNET_API int32_t QVNET_QueryRecordTime(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const DateTime* pStart,
                                        const DateTime* pEnd, const char* szCardNo, int32_t* pbFound, uint32_t nWait);

/* --- One at a time ------------------------------------------------------------------------------------------------ */

/*
 * Fetches up to 500 records and returns a find handle, or 0. After 500 there may be more: search again from the start
 * of the last one, and pass over those that come again. The channel 255 asks for all, in the order of their starts. A
 * device without F6 is then asked channel by channel when one answer can't hold them. Each answer may take nWait, so
 * this can last minutes; when one doesn't come, some of those that overlap may be missing. With bByTime they are those
 * that a playback by time would play, whatever the record type. The handle outlasts its login: it is valid until
 * QVNET_FindClose or QVNET_Cleanup.
 */
QVNET_API int32_t QVNET_FindFile(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const char* szCardNo,
                                 const DateTime* pStart, const DateTime* pEnd, int32_t bByTime, uint32_t nWait);
/* 1 with the next record, 0 when there is none left, -1 for a failure. Doesn't ask the device. */
QVNET_API int32_t QVNET_FindNextFile(int32_t lFindHandle, RecordFileInfo* pRecord);
/* 1, or -1 for an unknown handle. */
QVNET_API int32_t QVNET_FindClose(int32_t lFindHandle);

/* --- Overviews ---------------------------------------------------------------------------------------------------- */

typedef struct FurthestRecordTime {
    uint32_t nChannelCount; /* the device's, which may be more than there are entries */
    DateTime stTime[32];    /* by channel; zeros for one without a recording, or that couldn't be asked */
} FurthestRecordTime;

/* When the earliest recording of each channel begins. */
QVNET_API int32_t QVNET_QueryFurthestRecordTime(int32_t lLoginID, int32_t nRecordType, const char* szCardNo,
                                                FurthestRecordTime* pResult, uint32_t nWait);

typedef struct RECORD_MONTH_CONDITION {
    int32_t nYear;
    int32_t nMonth;
    int32_t nChannel;
    int32_t nFileKind; /* 1 recordings, 2 pictures, 3 MP4 files */
    uint8_t byReserved[512];
} RECORD_MONTH_CONDITION;

typedef struct RECORD_MONTH_DAYS {
    uint8_t byDay[31]; /* 1 for a day that has files; the first of the month is byDay[0] */
    uint8_t byReserved[257];
} RECORD_MONTH_DAYS;

/*
 * The days of a month that have files, of an F6 device. Returns 1, 0 for a wrong argument or login, and -1, not 0,
 * when the device couldn't be asked or has refused.
 */
QVNET_API int32_t QVNET_QueryRecodeExistByMonth(int32_t lLoginID, const RECORD_MONTH_CONDITION* pCondition,
                                                RECORD_MONTH_DAYS* pDays, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
