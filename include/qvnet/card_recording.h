/* Devices that record for each card that is inserted: cards, recording times, and their upgrade. */
#ifndef QVNET_CARD_RECORDING_H
#define QVNET_CARD_RECORDING_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_CARD_OVERLAY {
    int32_t card_overlay[4]; /* the device's own codes */
} QVNET_CARD_OVERLAY;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* How the picture shows a card. */
QVNET_API int32_t QVNET_GetCardOverlay(int32_t lLoginID, QVNET_CARD_OVERLAY* pConfig);
QVNET_API int32_t QVNET_SetCardOverlay(int32_t lLoginID, const QVNET_CARD_OVERLAY* pConfig);

/* Tells the device of a card. The status is a code of the device. */
QVNET_API int32_t QVNET_Insert_Card(int32_t lLoginID, const char* szCardNo, int32_t nStatus);

/* Of the numbers below, one that the device doesn't name reads as 0, and a failed call leaves all as they are. */

/* The times before a card is pushed in and after it has come out. */
QVNET_API int32_t QVNET_GetCardOperatorTime(int32_t lLoginID, int32_t* pnBeforePush, int32_t* pnAfterPop);
QVNET_API int32_t QVNET_SetCardOperatorTime(int32_t lLoginID, int32_t nBeforePush, int32_t nAfterPop);

/* For how many days recordings are kept, and of how many channels. */
QVNET_API int32_t QVNET_GetRecordingTime(int32_t lLoginID, int32_t* pnDaysLimit, int32_t* pnChannelCount);
QVNET_API int32_t QVNET_SetRecordingTime(int32_t lLoginID, int32_t nDaysLimit, int32_t nChannelCount);

/* Reads for how many more days the device can record. */
QVNET_API int32_t QVNET_CalculateLeftRecordingTime(int32_t lLoginID, int32_t* pnDays);

/* Has the device upgrade its firmware from a file of this name. Only the name is sent. */
QVNET_API int32_t QVNET_Firmware_Upgrade(int32_t lLoginID, const char* szFileName);

#ifdef __cplusplus
}
#endif

#endif
