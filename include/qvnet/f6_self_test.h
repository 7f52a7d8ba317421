/*
 * An F6 device tests its own hardware.
 *
 * The functions return 1 or 0; a device that doesn't speak F6 gives QVNET_ERROR_NO_F6.
 */
#ifndef QVNET_F6_SELF_TEST_H
#define QVNET_F6_SELF_TEST_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The places of the items in the arrays below. */
enum {
    QVNET_TEST_ALARM_OUT,
    QVNET_TEST_4G,
    QVNET_TEST_COMM,
    QVNET_TEST_PTZ,
    QVNET_TEST_FOCUS,
    QVNET_TEST_SD,
    QVNET_TEST_P2P,
    QVNET_TEST_MAC,
    QVNET_TEST_AUDIO,
    QVNET_TEST_BATTERY,
    QVNET_TEST_ITEM_COUNT
};

enum { QVNET_TEST_NOT_STARTED = 0, QVNET_TEST_IN_PROGRESS = 1, QVNET_TEST_FINISHED = 2 };

/* A selection, or an answer with 1 or 0 for each item. */
typedef struct DEVICE_TEST_ITEMS {
    int32_t nItem[QVNET_TEST_ITEM_COUNT]; /* not 0: selected */
    int32_t nAll;                         /* not 0: all are selected */
    int32_t nReserved[85];
} DEVICE_TEST_ITEMS;

typedef struct DEVICE_TEST_MODEM {
    int32_t nRSSI;
    char szIMEI[128];
    char szICCID[128];
    int32_t nCalibrated; /* 1 or 0 */
    char szIPAddress[16];
    char szSubnetMask[16];
    char szDefaultGateway[16];
    uint8_t byReserved[512];
} DEVICE_TEST_MODEM;

/* The values of an item are there when it has finished. Modem, P2P, MAC and battery are never in progress. */
typedef struct DEVICE_TEST_RESULT {
    int32_t nState[QVNET_TEST_ITEM_COUNT]; /* QVNET_TEST_NOT_STARTED, ..._IN_PROGRESS or ..._FINISHED */
    uint8_t byReserved1[88];
    DEVICE_TEST_MODEM stModem;
    int32_t nSDCount;
    uint8_t byReserved2[256];
    int32_t nP2POnline; /* 1 or 0 */
    char szP2PUuid[304];
    char szMAC[40];
    int32_t nBatteryPercent;
    int32_t nBatteryCharging; /* 1 or 0 */
    uint8_t byReserved3[1016];
} DEVICE_TEST_RESULT;

/* What the device can test. */
QVNET_API int32_t QVNET_F6_GetTestCaps(int32_t lLoginID, DEVICE_TEST_ITEMS* pTestable, uint32_t nWait);

/*
 * Starts tests. The answer has 1 for every item that the device hasn't refused, whether it was selected or not. Both
 * pointers may be the same.
 */
QVNET_API int32_t QVNET_F6_TestStart(int32_t lLoginID, const DEVICE_TEST_ITEMS* pSelection, DEVICE_TEST_ITEMS* pStarted,
                                     uint32_t nWait);

/* How far the selected tests are, and what they have found. */
QVNET_API int32_t QVNET_F6_GetTestResult(int32_t lLoginID, const DEVICE_TEST_ITEMS* pSelection,
                                         DEVICE_TEST_RESULT* pResult, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
