/* When and how a channel records. */
#ifndef QVNET_RECORD_CONFIG_H
#define QVNET_RECORD_CONFIG_H

#include <stdint.h>

#include "qvnet/schedule.h"

/* Can't be read from devices with more than 32 channels. A channel behind the 17th is read only with all others. */
typedef struct QVNET_RECORD_CFG {
    uint32_t dwSize;           /* of this structure */
    QVNET_SCHEDULE stSchedule; /* bits 0, 1 and 2 of a period's flags: the kinds of recording */
    uint8_t byRecordA;
    uint8_t byRecordB;
    uint8_t byRecordC; /* not on devices with a QVNET_DEVSTATE_PROTOCOL_VERSION of 2 or less */
    uint8_t byReserved;
} QVNET_RECORD_CFG;

#endif
