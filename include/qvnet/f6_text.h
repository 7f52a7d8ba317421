/*
 * The configuration tables of a device that speaks F6, the newer of the two JSON protocols, as they travel.
 *
 * Other devices fail with QVNET_ERROR_NO_F6.
 */
#ifndef QVNET_F6_TEXT_H
#define QVNET_F6_TEXT_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    QVNET_F6_ANALYSE_GLOBAL = 0, /* "VideoAnalyseGlobal" */
    QVNET_F6_ANALYSE_MODULE = 1, /* "VideoAnalyseModule" */
    QVNET_F6_ANALYSE_RULE = 2,   /* "VideoAnalyseRuleV2": one kind of rule of a channel */
    QVNET_F6_ALARM = 3,          /* "Alarm" */
    QVNET_F6_ENCODE = 4          /* "Encode" */
};

/*
 * Reads a table.
 *
 * nType      QVNET_F6_...
 * nRule      for QVNET_F6_ANALYSE_RULE the kind of rule, 0 to 63 in the device's order; with any other number all
 *            kinds. Not read for other types.
 * nChannel   0 to 31, or a higher one that the device has; with any other number the table of all channels
 * szReply    gets the whole answer, with the table in params.table, and a zero byte at its end. Stays as it is when the
 *            answer and the zero byte don't fit; empty when the device gives none.
 * nSize      the size of that buffer
 * pnLength   gets the length of the answer without the zero byte; 0 when it hasn't been copied
 *
 * Returns 1 or 0; 1 also when the answer doesn't fit.
 */
QVNET_API int32_t QVNET_GetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel, char* szReply,
                                       uint32_t nSize, uint32_t* pnLength, uint32_t nWait);

/*
 * Writes a table.
 *
 * szRequest  a JSON object with the table in params.table, of nLength bytes. The library adds what names the table.
 *
 * Returns 1 or 0. What is no JSON object fails with QVNET_ERROR_NO_JSON.
 */
QVNET_API int32_t QVNET_SetF6DevConfig(int32_t lLoginID, int32_t nType, int32_t nRule, int32_t nChannel,
                                       const char* szRequest, uint32_t nLength, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
