/*
 * What a device has written into its log.
 */
#ifndef QVNET_DEVICE_LOG_H
#define QVNET_DEVICE_LOG_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Times of log entries are packed: from the highest bit 6 bits for the year since 2000, 4 for the month, 5 for the day,
 * 5 for the hour, 6 for the minute, 6 for the second. */

/* --- Entries that the library reads ------------------------------------------------------------------------------ */

typedef struct DeviceLogCondition {
    uint32_t dwLogType;   /* as for QVNET_QueryLogEx */
    DateTime stStartTime; /* both times, to the minute: only on devices that look for entries themselves */
    DateTime stEndTime;
    uint32_t dwFirstRecord; /* the number of the first entry, from 0 */
    uint32_t dwEndRecord;   /* the number behind the last one */
} DeviceLogCondition;

typedef struct DeviceLogRecord {
    uint32_t dwLogType;
    uint32_t dwTime;
    char szUser[16]; /* empty for a name of more than 15 bytes */
    uint8_t byReserved[3];
    uint8_t byBinary;   /* 1: the entry is 16 bytes of the device; 0: it is a text */
    char szContent[80]; /* these bytes, or the text; empty for a text of more than 63 bytes */
} DeviceLogRecord;

/*
 * Reads entries.
 *
 * pRecords  gets as many as fit
 * dwSize    the size of that array in bytes. The whole answer of the device must fit into as much, too.
 * pnCount   gets how many there are in it
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_QueryDeviceLog(int32_t lLoginID, const DeviceLogCondition* pCondition,
                                       DeviceLogRecord* pRecords, uint32_t dwSize, uint32_t* pnCount, uint32_t nWait);

/* --- The log as it comes ----------------------------------------------------------------------------------------- */

/* An entry of a log that came as XML. */
typedef struct XmlLogRecord {
    uint32_t dwTime;
    uint16_t wType;
    uint16_t wData;
    char szUser[8];
    uint8_t byContext[16]; /* 8 are used */
} XmlLogRecord;

/*
 * Reads the log of a type.
 *
 * nLogType     as the device counts them; 0 for all
 * pBuffer      gets the log as the device sends it
 * pdwReturned  gets its length in bytes
 * pdwOptions   may be null. 1: the device sends XML, the buffer gets an array of XmlLogRecord, and pdwReturned their
 *              number. If they don't all fit, the function returns 1, and the last error is
 *              QVNET_ERROR_BUFFER_TOO_SMALL.
 *
 * Returns 1 or 0; a device that knows no XML fails with QVNET_ERROR_BAD_DATA.
 */
QVNET_API int32_t QVNET_QueryLogEx(int32_t lLoginID, uint32_t nLogType, void* pBuffer, uint32_t dwSize,
                                   uint32_t* pdwReturned, const uint32_t* pdwOptions, uint32_t nWait);

/* The same for all types, as the device sends it. */
QVNET_API int32_t QVNET_QueryLog(int32_t lLoginID, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                                 uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
