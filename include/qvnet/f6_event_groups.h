/* Named groups of actions, and the short messages that an F6 device sends about its alarms. */
#ifndef QVNET_F6_EVENT_GROUPS_H
#define QVNET_F6_EVENT_GROUPS_H

#include <stdint.h>

#include "qvnet/f6_event_handler.h"

/*
 * QVNET_CONFIG_EVENT_GROUPS: as many are read and written as the buffer holds. A set of as many groups as the device
 * has changes them; any other number replaces them all. So who reads one of several and sets it deletes the others.
 */
typedef struct EVENT_GROUP_CFG {
    char szGroupName[32];
    int32_t nEnable; /* 1 or 0 */
    EVENT_HANDLER_CFG stHandler;
    uint8_t byReserved[512];
} EVENT_GROUP_CFG;

typedef struct SHORT_MSG_RECEIVER {
    int32_t nEnable;
    char szMobile[32];
    char szName[32];
} SHORT_MSG_RECEIVER;

/* QVNET_CONFIG_SHORT_MESSAGES: as many are read as the buffer holds, but only the first is changed. */
typedef struct SHORT_MSG_CFG {
    int32_t nEnable;
    int32_t nSendInterval;
    int32_t nReceiverNum;
    SHORT_MSG_RECEIVER stReceiver[64];
} SHORT_MSG_CFG;

#endif
