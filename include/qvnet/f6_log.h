/*
 * The log of an F6 device, page by page.
 *
 *     int32_t lToken = QVNET_F6_QueryLogStart(lLoginID, &condition);
 *     while (QVNET_F6_QueryLogNext(lToken, 100, pResult) && pResult->nFound > 0) ...
 *     QVNET_F6_QueryLogStop(lToken);
 *
 * A device that doesn't speak F6 and a token that isn't known give QVNET_ERROR_NO_F6.
 */
#ifndef QVNET_F6_LOG_H
#define QVNET_F6_LOG_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    QVNET_F6_LOG_INFORMATION = 1,
    QVNET_F6_LOG_EXCEPTION = 2,
    QVNET_F6_LOG_OPERATION = 3,
    QVNET_F6_LOG_CONFIGURATION = 4,
    QVNET_F6_LOG_ALARMS = 5
};

/* Empty texts are no condition. */
typedef struct LOG_FIND_CONDITION {
    DateTime stStartTime;
    DateTime stEndTime;
    int32_t nStartNo; /* of the first record, or 0 */
    char szUser[20][64];
    int32_t nType[10]; /* QVNET_F6_LOG_..., up to the first 0 */
    char szDetailKey[32];
    char szDetailValue[32];
    int32_t nTranslate;
    int32_t nOrder; /* 0 ascending, 1 descending, else as the device likes */
    int32_t nLocation;
    uint8_t byReserved[512];
} LOG_FIND_CONDITION;

/* An event, a login or a type that is too long for its field is left empty. */
typedef struct LOG_ITEM {
    DateTime stTime;
    char szEvent[512];
    char szLoginAs[64];
    char szUser[64];
    char szType[64];
    char szDetailType[512];
    char szDetailAddress[512];
    int32_t nDetailChannel;
    uint8_t byReserved[4080];
} LOG_ITEM;

/* Nearly 6 MB: not for the stack. */
typedef struct LOG_FIND_RESULT {
    LOG_ITEM stItem[1000];
    int32_t nFound; /* as the device reports it: it may be more than the array holds */
    uint8_t byReserved[1024];
} LOG_FIND_RESULT;

/* Opens a search. Returns its token, or 0. The search is forgotten at the logout. */
QVNET_API int32_t QVNET_F6_QueryLogStart(int32_t lLoginID, const LOG_FIND_CONDITION* pCondition);

/* Fetches the next nCount records, 1000 at most, and waits up to ten seconds for them. Returns 1 or 0. */
QVNET_API int32_t QVNET_F6_QueryLogNext(int32_t lToken, int32_t nCount, LOG_FIND_RESULT* pResult);

/* Ends a search. Returns 1, or 0 when the device hasn't agreed: then the token stays valid. */
QVNET_API int32_t QVNET_F6_QueryLogStop(int32_t lToken);

#ifdef __cplusplus
}
#endif

#endif
