/*
 * The alarm inputs and outputs of a device. There are at most 20 of each.
 */
#ifndef QVNET_ALARM_IO_H
#define QVNET_ALARM_IO_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    QVNET_IO_ALARM_INPUT = 1,    /* AlarmIoState */
    QVNET_IO_ALARM_OUTPUT = 2,   /* AlarmIoState */
    QVNET_IO_OUTPUT_ACTION = 3,  /* AlarmOutputAction; control only */
    QVNET_IO_OUTPUT_SWITCH = 5,  /* AlarmIoState; control only */
    QVNET_IO_OUTPUT_CONTROL = 7, /* AlarmOutputControl */
};

typedef struct AlarmIoState {
    uint16_t wIndex; /* from 0 */
    uint16_t wState; /* 1 on, 0 off */
} AlarmIoState;

typedef struct AlarmOutputAction {
    uint32_t dwOperation;
    uint16_t wIndex;
    uint8_t byState;
    uint8_t byReserved;
} AlarmOutputAction;

typedef struct AlarmOutputControl {
    uint16_t wIndex;
    uint16_t wState; /* 1, 2 and 0 are the device's 0, 1 and 2: on is 1 only in an AlarmIoState */
    uint8_t byReserved[28];
} AlarmOutputControl;

/*
 * Reads states.
 *
 * nType     QVNET_IO_...; an array of the structure named there
 * pRecords  gets as many as fit; may be null
 * nSize     the size of that array in bytes
 * pnCount   gets how many there are; 20 for QVNET_IO_OUTPUT_CONTROL while the device hasn't told it
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_QueryIOControlState(int32_t lLoginID, int32_t nType, void* pRecords, uint32_t nSize,
                                            uint32_t* pnCount, uint32_t nWait);

/*
 * Sets states; those that aren't named stay.
 *
 * With QVNET_IO_OUTPUT_ACTION and QVNET_IO_OUTPUT_SWITCH an index of 20 or more ends the list, without an error. With
 * the other types it fails, as does one above the device's number of inputs or outputs, if that is known; an index
 * equal to that number is sent. An unknown type does nothing, and succeeds.
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_IOControl(int32_t lLoginID, int32_t nType, const void* pRecords, uint32_t nSize);

#ifdef __cplusplus
}
#endif

#endif
