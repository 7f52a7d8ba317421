/*
 * The configuration of a device: its settings by number, its clock, and the texts on its pictures.
 */
#ifndef QVNET_DEVICE_CONFIG_H
#define QVNET_DEVICE_CONFIG_H

#include <stdint.h>

#include "qvnet/alarm_config.h"
#include "qvnet/channel_config.h"
#include "qvnet/date_time.h"
#include "qvnet/event_config.h"
#include "qvnet/export.h"
#include "qvnet/f6_encode.h"
#include "qvnet/f6_event_groups.h"
#include "qvnet/f6_rules.h"
#include "qvnet/f6_video_input.h"
#include "qvnet/gateway_config.h"
#include "qvnet/general_config.h"
#include "qvnet/network_config.h"
#include "qvnet/numbered_config.h"
#include "qvnet/port_config.h"
#include "qvnet/record_config.h"
#include "qvnet/sensor_config.h"
#include "qvnet/service_config.h"
#include "qvnet/storage_config.h"
#include "qvnet/system_config.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Settings --------------------------------------------------------------------------------------------------- */

enum {
    QVNET_CONFIG_DEVICE = 1,           /* QVNET_GENERAL_CFG */
    QVNET_CONFIG_NETWORK = 2,          /* QVNET_NET_CFG */
    QVNET_CONFIG_CHANNEL = 3,          /* QVNET_CHANNEL_CFG, for each channel */
    QVNET_CONFIG_04 = 4,               /* QVNET_CONFIG04 */
    QVNET_CONFIG_RECORD = 5,           /* QVNET_RECORD_CFG, for each channel */
    QVNET_CONFIG_PORTS = 6,            /* QVNET_COMM_CFG or COMM_ATTR_CFG, by the exact size */
    QVNET_CONFIG_ALARMS = 7,           /* QVNET_ALARM_CFG */
    QVNET_CONFIG_TIME = 8,             /* QVNET_TIME */
    QVNET_CONFIG_10 = 10,              /* QVNET_CONFIG10 */
    QVNET_CONFIG_11 = 11,              /* QVNET_CONFIG11 */
    QVNET_CONFIG_12 = 12,              /* QVNET_CONFIG12 */
    QVNET_CONFIG_13 = 13,              /* QVNET_CONFIG13, for all channels */
    QVNET_CONFIG_14 = 14,              /* QVNET_CONFIG14 */
    QVNET_CONFIG_STORE_POSITION = 15,  /* QVNET_STORE_POSITION_CFG */
    QVNET_CONFIG_16 = 16,              /* QVNET_CONFIG16_L4, _L10 or _L11 */
    QVNET_CONFIG_17 = 17,              /* QVNET_CONFIG17, for each channel */
    QVNET_CONFIG_TRANSFER_POLICY = 18, /* QVNET_TRANSFER_POLICY */
    QVNET_CONFIG_19 = 19,              /* QVNET_CONFIG19 */
    QVNET_CONFIG_20 = 20,              /* QVNET_CONFIG20, for each channel */
    QVNET_CONFIG_21 = 21,              /* QVNET_CONFIG21 */
    QVNET_CONFIG_22 = 22,              /* QVNET_CONFIG22 to get, QVNET_CONFIG22_ENTRY to set */
    QVNET_CONFIG_AUTO_REGISTER = 23,   /* QVNET_AUTO_REGISTER */
    QVNET_CONFIG_24 = 24,              /* QVNET_CONFIG24, for each channel */
    QVNET_CONFIG_EVENTS = 25,          /* QVNET_EVENT_CFG */
    QVNET_CONFIG_SNIFFER = 26,         /* QVNET_SNIFFER_CFG */
    QVNET_CONFIG_SERVER_ACCOUNT = 27,  /* QVNET_SERVER_ACCOUNT_CFG */
    QVNET_CONFIG_DNS = 28,             /* QVNET_DNS_CFG */
    QVNET_CONFIG_NTP = 29,             /* QVNET_NTP_CFG */
    QVNET_CONFIG_AUDIO_DETECT = 30,    /* QVNET_AUDIO_DETECT_CFG */
    QVNET_CONFIG_CHANNEL_STORE = 31,   /* QVNET_CHANNEL_STORE_POSITION, for each channel */
    QVNET_CONFIG_33 = 33,              /* QVNET_CFG_33 */
    QVNET_CONFIG_34 = 34,              /* QVNET_CFG_34 */
    QVNET_CONFIG_35 = 35,              /* QVNET_CFG_35, for each channel */
    QVNET_CONFIG_DIAL = 36,            /* QVNET_DIAL_CFG */
    QVNET_CONFIG_ALARM_257 = 50,       /* QVNET_ALARM_CFG_257 */
    QVNET_CONFIG_ALARM_258 = 51,       /* QVNET_ALARM_CFG_257 */
    QVNET_CONFIG_ALARM_245 = 52,       /* QVNET_ALARM_CFG_245; the channel is one of 8 entries, or -1 */
    QVNET_CONFIG_ALARM_259 = 55,       /* QVNET_ALARM_CFG_259 */
    QVNET_CONFIG_ALARM_243 = 57,       /* QVNET_ALARM_CHANNEL_CFG, for each alarm input */
    QVNET_CONFIG_ALARM_244 = 58,       /* QVNET_ALARM_CHANNEL_CFG, for each alarm input */
    QVNET_CONFIG_ALARM_246 = 59,       /* QVNET_REGION_CHANNEL_CFG, for each channel */
    QVNET_CONFIG_ALARM_248 = 60,       /* QVNET_ALARM_CHANNEL_CFG, for each channel */
    QVNET_CONFIG_ALARM_247 = 61,       /* QVNET_ALARM_CHANNEL_CFG, for each channel */
    QVNET_CONFIG_ALARM_249_251 = 62,   /* QVNET_ALARM_CFG_249_251 */
    QVNET_CONFIG_ALARM_252 = 63,       /* QVNET_ALARM_CFG_252 */
    QVNET_CONFIG_71 = 71,              /* QVNET_CONFIG71, to set */
    QVNET_CONFIG_ALARM_260 = 72,       /* QVNET_ALARM_CFG_260 */
    QVNET_CONFIG_73 = 73,              /* QVNET_CFG_45, of one channel; a set needs its exact size */

    /* Of F6 devices only */
    QVNET_CONFIG_GATEWAY_MODE = 74,    /* GATEWAY_WORK_MODE_CFG */
    QVNET_CONFIG_VERIFICATION = 80,    /* VERIFICATION_ITEM_CFG, to get */
    QVNET_CONFIG_ANALYSIS_RULES = 256, /* ANALYSE_RULE_CFG, of one channel; the extra value is the type of rule */
    QVNET_CONFIG_VIDEO_INPUT = 257,    /* VIDEO_IN_OPTIONS_CFG, of one channel */
    QVNET_CONFIG_SMART_SENSORS = 258,  /* SMART_SENSOR_CFG, one or more */
    QVNET_CONFIG_EVENT_GROUPS = 259,   /* EVENT_GROUP_CFG, one or more */
    QVNET_CONFIG_SENSOR_ALARMS = 260,  /* SENSOR_ALARM_CFG, one or more */
    QVNET_CONFIG_SHORT_MESSAGES = 261, /* SHORT_MSG_CFG, one or more */
    QVNET_CONFIG_ANALOG_INPUTS = 262,  /* ANALOG_ALARM_CFG, one or more */
    QVNET_CONFIG_ALARM_INPUTS = 263,   /* ALARM_IN_CFG, one or more */
    QVNET_CONFIG_ALARM_OUTPUTS = 264,  /* ALARM_OUT_CFG, one or more */
    QVNET_CONFIG_SERIAL_PORTS = 265,   /* COMM_ATTR_CFG; the channel is a port, or -1 */
    QVNET_CONFIG_GENERAL = 266,        /* GENERAL_CFG */
    QVNET_CONFIG_CHANNEL_TITLES = 267, /* CHANNEL_TITLE_CFG, for all channels or a single one */
    QVNET_CONFIG_F6_ENCODE = 268,      /* ENCODE_CFG, one or more */
    QVNET_CONFIG_F6_ENCODE_CAPS = 269  /* ENCODE_CAPS; can only be read */
};

/*
 * Reads a setting.
 *
 * dwCommand    QVNET_CONFIG_...
 * lChannel     for settings of channels: from 0, or -1 for all, whose structures then follow each other; -1 for others
 * pBuffer      gets the structure or structures; when it fails, zeros or what could be read
 * dwSize       the size of that buffer
 * pdwReturned  gets the number of bytes that were filled; never null
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_GetDevConfig(int32_t lLoginID, uint32_t dwCommand, int32_t lChannel, void* pBuffer,
                                     uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait);

/*
 * The same with one more value, which only QVNET_CONFIG_ANALYSIS_RULES uses: the type of the rules, such as
 * QVNET_EVENT_CROSS_LINE_DETECTION.
 */
QVNET_API int32_t QVNET_GetDevConfigEx(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                       void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait);

/*
 * Changes a setting. Read it first: the structure is written whole. What the device keeps beside it stays, and several
 * threads may change settings of a device at the same time, if they share the login. What can't be written fails with
 * QVNET_ERROR_PARAMETER before anything is changed: a count beyond its array, a dotted address that is none, or a text
 * with one of the separators ("&&", "::", a line break and the like) by which the device keeps it apart from the
 * others. After any other failure some of it may have been written, or may still be: read it again.
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_SetDevConfig(int32_t lLoginID, uint32_t dwCommand, int32_t lChannel, const void* pBuffer,
                                     uint32_t dwSize, uint32_t nWait);
QVNET_API int32_t QVNET_SetDevConfigEx(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                       const void* pBuffer, uint32_t dwSize, uint32_t nWait);

/* --- Clock ------------------------------------------------------------------------------------------------------ */

/* Both return 1 or 0. */
QVNET_API int32_t QVNET_QueryDeviceTime(int32_t lLoginID, DateTime* pTime, uint32_t nWait);
QVNET_API int32_t QVNET_SetupDeviceTime(int32_t lLoginID, const DateTime* pTime);

/* --- Texts on the picture --------------------------------------------------------------------------------------- */

typedef struct ChannelOsdString {
    uint32_t dwEnable;       /* other than 0: the lines are shown */
    uint32_t dwAttribute[6]; /* of each line, 0 to 255 */
    char szLine[6][20];
} ChannelOsdString;

/* Sets the lines that a channel (0 to 31) shows. nSize is that of the structure. Returns 1 or 0. */
QVNET_API int32_t QVNET_SetupChannelOsdString(int32_t lLoginID, int32_t lChannel, const ChannelOsdString* pString,
                                              uint32_t nSize);

/* Does nothing and returns 0; the last error stays. */
QVNET_API int32_t QVNET_SetMaxFlux(int32_t lLoginID, uint32_t dwFlux);

#ifdef __cplusplus
}
#endif

#endif
