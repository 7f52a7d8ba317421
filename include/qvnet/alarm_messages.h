/*
 * Alarms as messages: a code and a buffer, for one callback.
 *
 *     QVNET_SetDVRMessCallBack(OnMessage, NULL);
 *     QVNET_StartListenEx(lLoginID);
 *
 * Callbacks run on threads of the library, in order for each login, and may call any function of it. What they are
 * given is valid during the call.
 *
 * A slow callback holds up only its own login. All alarms, events and pictures that wait for one login take at most
 * 64 MiB (QVNET_ALARMS_LIMIT in the environment, in bytes); beyond that the newest are lost, and the log says so.
 */
#ifndef QVNET_ALARM_MESSAGES_H
#define QVNET_ALARM_MESSAGES_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Alarm states, after QVNET_StartListen, when the device reports them. QVNET_MSG_STATES also comes with each of its
 * signs of life, every 20 seconds. What QVNET_QueryDevState reads doesn't come here.
 */
#define QVNET_MSG_STATES 0x1100   /* QVNET_DEV_FLAGS (qvnet/device_state.h) */
#define QVNET_MSG_STATE_6 0x1101  /* 16 bytes, as the device has sent them for its state of that number */
#define QVNET_MSG_STATE_8 0x1102  /* 4 bytes */
#define QVNET_MSG_STATE_9 0x1103  /* 4 bytes */
#define QVNET_MSG_STATE_10 0x1104 /* 16 flags */
#define QVNET_MSG_STATE_3 0x1105  /* 16 bytes */

/*
 * Alarm events, after QVNET_StartListenEx. A flag is a byte of 0 or 1. Numbers in names are the device's classes: which
 * of them is motion, only the device knows. The events of f6_events.h have names.
 */
#define QVNET_MSG_ANALYTICS 0x1106        /* an IVA_SCENE_RECORD (qvnet/analytics_records.h), and what followed it */
#define QVNET_MSG_ANALYTICS_STAFF 0x1107  /* the same with an IVA_STAFF_RECORD */
#define QVNET_MSG_ANALYTICS_PLATE 0x1108  /* the same with an IVA_PLATE_RECORD */
#define QVNET_MSG_ALARM_INPUTS 0x2101     /* a flag for each alarm input; 32 while their number isn't known */
#define QVNET_MSG_EVENT_2 0x2102          /* a flag for each channel */
#define QVNET_MSG_EVENT_3 0x2103          /* the same */
#define QVNET_MSG_EVENT_4 0x2104          /* the same */
#define QVNET_MSG_AUDIO 0x2105            /* 16 flags */
#define QVNET_MSG_EVENT_6 0x2106          /* one flag */
#define QVNET_MSG_EVENT_7 0x2107          /* 32 flags */
#define QVNET_MSG_EVENT_9 0x2109          /* a flag for each channel */
#define QVNET_MSG_EVENT_10 0x210A         /* 16 flags */
#define QVNET_MSG_EVENT_11 0x210B         /* the same */
#define QVNET_MSG_EVENT_12 0x210C         /* the same */
#define QVNET_MSG_AUDIO_LEVELS 0x210D     /* QVNET_AUDIO_LEVELS */
#define QVNET_MSG_ENTRY_LIST 0x210E       /* QVNET_ALARM_ENTRIES */
#define QVNET_MSG_DECODER_ABILITY 0x210F  /* one byte */
#define QVNET_MSG_FIBER_STATES 0x2110     /* QVNET_FIBER_STATES */
#define QVNET_MSG_EVENT_15 0x2111         /* 16 flags */
#define QVNET_MSG_EVENT_16 0x2112         /* the same */
#define QVNET_MSG_ANALYTICS_DEBUG 0x2113  /* one byte */
#define QVNET_MSG_DSP_STATE 0x2114        /* QVNET_DSP_STATE */
#define QVNET_MSG_DECODER_CHANNELS 0x2116 /* any number of QVNET_DECODER_CHANNEL_ALARM; null for none */
#define QVNET_MSG_EVENT_20 0x2117         /* null */
#define QVNET_MSG_EVENT_19 0x2118         /* null */

typedef struct QVNET_AUDIO_LEVEL {
    int32_t nNumber;
    int32_t bHigh;
    uint8_t byReserved[260];
} QVNET_AUDIO_LEVEL;

typedef struct QVNET_AUDIO_LEVELS {
    uint32_t dwCount; /* levels in use */
    QVNET_AUDIO_LEVEL levels[32];
} QVNET_AUDIO_LEVELS;

typedef struct QVNET_ALARM_ENTRIES {
    uint32_t dwCount;         /* entries in use */
    uint8_t byEntries[20][8]; /* as the device has sent them */
} QVNET_ALARM_ENTRIES;

typedef struct QVNET_FIBER_STATES {
    uint32_t dwCount; /* states in use */
    uint8_t byStates[256];
} QVNET_FIBER_STATES;

typedef struct QVNET_DSP_STATE {
    int32_t nState;      /* above 0: the masks tell more */
    uint32_t dwErrors;   /* bit n for error n */
    uint32_t dwChannels; /* bit n - 1 for decoding channel n */
    uint8_t byReserved[28];
} QVNET_DSP_STATE;

typedef struct QVNET_DECODER_CHANNEL_ALARM {
    int32_t nChannel;
    uint8_t byReserved[12];
} QVNET_DECODER_CHANNEL_ALARM;

/* A device reports its position as a line of fields with commas between them, which are counted from 0 here. */
typedef struct QVNET_GPS_INFO {
    DateTime stTime;
    uint8_t byReserved1[56];
    double fValues[5]; /* the fields 1, 0, 3, 4 and 2 */
    uint16_t wCount;   /* field 8 */
    int32_t bFlags[2]; /* the fields 6 and 7 */
    uint8_t byReserved2[4];
} QVNET_GPS_INFO;

typedef void (*MessageCallBack)(int32_t nCode, int32_t lLoginID, const void* pBuffer, uint32_t dwLength,
                                const char* szDevIP, int32_t nDevPort, void* pUser);
typedef void (*GpsCallBack)(int32_t lLoginID, QVNET_GPS_INFO info, void* pUser);

/* Sets the callback for all logins that have none of their own. Null removes it. */
QVNET_API void QVNET_SetDVRMessCallBack(MessageCallBack cbMessage, void* pUser);
/* Sets the callback of one login, or removes it when bEnable is 0. Does nothing for a login that doesn't exist. */
QVNET_API void QVNET_SetDVRMessCallBackEx(int32_t lLoginID, MessageCallBack cbMessage, void* pUser, int32_t bEnable);

/* The functions below return 1 or 0. A login below 1 fails without a last error. */

/* Lets alarm states through and asks the device for them. They pass even when it fails for want of an answer. */
QVNET_API int32_t QVNET_StartListen(int32_t lLoginID);
/* Subscribes to all alarm events; the device isn't waited for. A reconnection subscribes again. */
QVNET_API int32_t QVNET_StartListenEx(int32_t lLoginID);
/*
 * Ends alarm states, alarm events, analytics alarms and GPS reports; the device isn't told. Waits up to 3 seconds for a
 * callback that runs, unless it is called from one. Sets no last error.
 */
QVNET_API int32_t QVNET_StopListen(int32_t lLoginID);

/* Sets the callback for the GPS reports of all logins. */
QVNET_API void QVNET_SetSubcribeGPSCallBack(GpsCallBack cbGps, void* pUser);
/*
 * Asks the device for GPS reports, or to stop them; both values are passed on to it. Reports are alarm events: they
 * come only after QVNET_StartListenEx. The subscription ends with the connection: renew it in the ReconnectCallBack.
 */
QVNET_API int32_t QVNET_SubcribeGPS(int32_t lLoginID, int32_t bSubscribe, uint32_t dwValueA, uint32_t dwValueB);

/* Kept for older applications: they do nothing and return 0. */
QVNET_API int32_t QVNET_StartService(uint16_t wPort, const char* szAddress, void* pCallback, uint32_t dwTimeout,
                                     void* pUser);
QVNET_API int32_t QVNET_StopService(int32_t lHandle);

#ifdef __cplusplus
}
#endif

#endif
