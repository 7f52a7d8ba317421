/*
 * What a device tells of itself: its states, what it is, and what it records.
 *
 * What single values and flags mean is between the device and the application; the library hands them on.
 */
#ifndef QVNET_DEVICE_STATE_H
#define QVNET_DEVICE_STATE_H

#include <stdint.h>

#include "qvnet/disk_state.h"
#include "qvnet/export.h"
#include "qvnet/storage.h"
#include "qvnet/talk_formats.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The states, with what the buffer gets. Those that are missing here aren't supported. */
enum {
    QVNET_DEVSTATE_FLAGS = 1,             /* QVNET_DEV_FLAGS */
    QVNET_DEVSTATE_ALARMS = 2,            /* QVNET_ALARM_STATES */
    QVNET_DEVSTATE_CHANNEL_FLAGS = 3,     /* 0 or 1 for each of up to 32 channels: at least 16 bytes */
    QVNET_DEVSTATE_DISKS = 4,             /* QVNET_DISK_STATE */
    QVNET_DEVSTATE_THREE_VALUES = 5,      /* three uint32_t */
    QVNET_DEVSTATE_CHANNEL_VALUES = 6,    /* a uint32_t for each channel */
    QVNET_DEVSTATE_ACCOUNT_ADDRESSES = 7, /* uint32_t: a count, then IPv4 addresses in network order */
    QVNET_DEVSTATE_PROTOCOL_VERSION = 8,  /* uint32_t */
    QVNET_DEVSTATE_TALK_FORMATS = 9,      /* QVNET_CHANNEL_TALK_LIST */
    QVNET_DEVSTATE_DISK_LIST = 10,        /* QVNET_DISK_STATE, with the sizes only */
    QVNET_DEVSTATE_ITEMS = 11,            /* QVNET_DEV_ITEM_LIST */
    QVNET_DEVSTATE_TIMED = 12,            /* QVNET_TIMED_STATE */
    QVNET_DEVSTATE_RAW_12 = 13,           /* what the device sends as its information 12 */
    QVNET_DEVSTATE_RAW_16 = 14,           /* the same for 16: at least 136 bytes */
    QVNET_DEVSTATE_ATTRIBUTES = 15,       /* QVNET_DEV_ATTRIBUTE */
    QVNET_DEVSTATE_LANGUAGES = 16,        /* QVNET_LANGUAGE_LIST */
    QVNET_DEVSTATE_DSP = 17,              /* QVNET_DSP_ABILITY */
    QVNET_DEVSTATE_TEXT_PAIR = 18,        /* QVNET_TEXT_PAIR */
    QVNET_DEVSTATE_LIST = 19,             /* QVNET_STATE_LIST */
    QVNET_DEVSTATE_TYPE_NAME = 20,        /* a text, as those below; its length is told without the zero byte */
    QVNET_DEVSTATE_SNAPSHOTS = 21,        /* QVNET_SNAP_ABILITY */
    QVNET_DEVSTATE_RECORD_TIMES = 22,     /* QVNET_RECORD_TIME_RANGE */
    QVNET_DEVSTATE_MOBILE_NETWORKS = 23,  /* QVNET_MOBILE_NETWORKS */
    QVNET_DEVSTATE_TEXT_34 = 30,          /* the device's information 34 */
    QVNET_DEVSTATE_MODEL = 31,
    QVNET_DEVSTATE_SERIAL = 32,
    QVNET_DEVSTATE_TEXT_37 = 33,       /* the device's information 37 */
    QVNET_DEVSTATE_CLOUD_ID = 34,      /* of an F6 device: at least 32 bytes; no length is told */
    QVNET_DEVSTATE_STORAGE_HEALTH = 35 /* QVNET_STORAGE_COLLECT, exactly; of an F6 device */
};

typedef struct QVNET_DEV_FLAGS {
    uint32_t dwChannelNum; /* both may be above 32: there are flags for the first 32 only */
    uint32_t dwAlarmInNum;
    uint8_t byFlags1[32]; /* 0 or 1; 127 for what the device doesn't tell */
    uint8_t byFlags3[32]; /* 0 or 1 */
    uint8_t byFlags2[32]; /* as the first */
} QVNET_DEV_FLAGS;

typedef struct QVNET_ALARM_STATES {
    uint8_t byState[16]; /* 0 or 1 */
} QVNET_ALARM_STATES;

typedef struct QVNET_DEV_ITEM {
    uint32_t dwValue1;
    uint32_t dwValue2;
    uint32_t dwValue3;
    uint32_t dwValue4;
    char szName[32];
} QVNET_DEV_ITEM;

typedef struct QVNET_DEV_ITEM_LIST {
    uint32_t dwCount; /* items in use */
    QVNET_DEV_ITEM stItem[32];
} QVNET_DEV_ITEM_LIST;

/* A state, and since when it lasts. */
typedef struct QVNET_TIMED_STATE {
    uint8_t byState;
    uint8_t byState1;
    uint8_t byState2;
    uint8_t byState3;
    uint32_t dwYear; /* since 2000 */
    uint32_t dwMonth;
    uint32_t dwDay;
    uint32_t dwHour;
    uint32_t dwMinute;
    uint32_t dwSecond;
    uint32_t dwValue[4];
    uint16_t wState;
    uint16_t wValue;
} QVNET_TIMED_STATE;

typedef struct QVNET_DEV_ATTRIBUTE {
    char szIdentText[48]; /* the serial */
    uint32_t dwDevType;
    char szModel[32]; /* the name of its type */
    uint32_t dwProtocolVersion;
    char szSoftwareVersion[48];
    uint8_t byReserved1[80];
    uint32_t dwVersion; /* the date of the software: year in the upper half, month and day in a byte each */
    uint8_t byReserved2[396];
    char szField7[48]; /* the version of the device's web pages */
    uint8_t byReserved3[80];
    uint8_t byAttr31;
    uint8_t byAttr29;
    uint8_t byReserved4[254];
} QVNET_DEV_ATTRIBUTE;

/*
 * Numbers from this list: 0 English, Chinese (1 simplified, 2 traditional), Italian, Spanish, 5 Japanese, Russian,
 * French, German, Portuguese, 10 Turkish, Polish, Romanian, Hungarian, Finnish, 15 Estonian, Korean, Farsi, Danish,
 * Czech, 20 Bulgarian, Slovakian, Slovenian, Croatian, Dutch, 25 Greek, Ukrainian, Swedish, Serbian, Vietnamese,
 * 30 Lithuanian, Filipino, Arabic, Catalan, Latvian, 35 Thai, Hebrew, Bosnian.
 */
typedef struct QVNET_LANGUAGE_LIST {
    uint32_t dwCount; /* languages in use */
    uint8_t byLanguage[252];
} QVNET_LANGUAGE_LIST;

/* What the device's signal processors can do. */
typedef struct QVNET_DSP_ABILITY {
    uint32_t dwKind; /* 3 */
    uint32_t dwDspValue1;
    uint32_t dwDspValue0;
    uint32_t dwEncodeCount;
    uint8_t byEncodeInfo[128];
    uint8_t byEncodeConfig[388];
    uint8_t byChannelAbility[32]; /* of each channel */
    uint8_t byAttr18;
    uint8_t byReserved[95];
} QVNET_DSP_ABILITY;

typedef struct QVNET_TEXT_PAIR {
    char szText1[128];
    char szText2[128];
    uint8_t byReserved[128];
} QVNET_TEXT_PAIR;

typedef struct QVNET_STATE_SUBITEM {
    uint32_t dwId;
    char szName[32];
    uint32_t dwValue;
    uint8_t byReserved[32];
} QVNET_STATE_SUBITEM;

typedef struct QVNET_STATE_ITEM {
    char szName[32];
    char szText[32];
    uint8_t byReserved1[4];
    uint32_t dwValue1;
    uint32_t dwValue2;
    uint32_t dwValue3;
    uint32_t dwValue4;
    uint32_t dwValue5;
    uint32_t dwSubCount; /* sub-items in use */
    QVNET_STATE_SUBITEM stSubItem[32];
    uint8_t byReserved2[64];
} QVNET_STATE_ITEM;

typedef struct QVNET_STATE_LIST {
    uint32_t dwCount; /* items in use */
    QVNET_STATE_ITEM stItem[32];
    uint8_t byReserved[256];
} QVNET_STATE_LIST;

/* What a channel can do with snapshots. The counts are those of the lists behind them. */
typedef struct QVNET_SNAP_ABILITY_ITEM {
    uint32_t dwValue;
    uint32_t dwSizeMask; /* a bit for each size */
    uint32_t dwFrequenceCount;
    uint8_t byFrequence[128];
    uint32_t dwModeCount;
    uint8_t byMode[16];
    uint32_t dwFormatCount;
    uint8_t byFormat[16];
    uint32_t dwQualityCount;
    uint8_t byQuality[160];
} QVNET_SNAP_ABILITY_ITEM;

typedef struct QVNET_SNAP_ABILITY {
    uint32_t dwCount; /* items in use */
    QVNET_SNAP_ABILITY_ITEM stItem[32];
} QVNET_SNAP_ABILITY;

typedef struct QVNET_MOBILE_NETWORKS {
    uint32_t dwSize;
    uint32_t dwTdScdma; /* how strong each is */
    uint32_t dwWcdma;
    uint32_t dwCdma1x;
    uint32_t dwEdge;
    uint32_t dwEvdo;
    uint32_t dwUsed; /* 1 to 5 in this order; 0 for none that is known */
    uint8_t byReserved[252];
} QVNET_MOBILE_NETWORKS;

/*
 * Reads a state.
 *
 * dwType       QVNET_DEVSTATE_...
 *              _PROTOCOL_VERSION, _TYPE_NAME, _MODEL, _SERIAL and _TEXT_37 are known already, and _TALK_FORMATS
 *              is QVNET_TALK_PCM8 without an answer: their success is no sign of life.
 * pBuffer      is filled with zeros first, then gets the state
 * dwSize       the size of that buffer; it may be larger than needed
 * pdwReturned  gets the number of bytes that were filled; 0 for QVNET_DEVSTATE_DISKS of an F6 device
 *
 * Returns 1 or 0. The last error is set in both cases, to 0 for a success.
 */
QVNET_API int32_t QVNET_QueryDevState(int32_t lLoginID, uint32_t dwType, void* pBuffer, uint32_t dwSize,
                                      uint32_t* pdwReturned, uint32_t nWait);

/* --- Recording -------------------------------------------------------------------------------------------------- */

/* How each channel records: a byte for each, as the device means it. Both return 1 or 0. */
QVNET_API int32_t QVNET_QueryRecordState(int32_t lLoginID, void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned,
                                         uint32_t nWait);
QVNET_API int32_t QVNET_SetupRecordState(int32_t lLoginID, const void* pStates, uint32_t dwLength);

#ifdef __cplusplus
}
#endif

#endif
