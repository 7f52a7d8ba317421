/*
 * The events of F6 devices: as they happen, with their pictures and video, and from the device's store.
 *
 *     QVNET_F6_SetAlarmUpCallback(lLoginID, OnEvent, NULL);
 *     F6_ALARM_SUBSCRIBE all = {0};
 *     QVNET_F6_ListenAlarm(lLoginID, &all);
 *
 * Callbacks run on threads of the library, in order for each login, and may call any function of it. What they are
 * given is valid during the call. What waits for a slow callback is limited: see qvnet/alarm_messages.h.
 *
 * The functions return 1 or 0; those that ask the device fail with QVNET_ERROR_NO_F6 when it doesn't speak F6, and
 * QVNET_F6_ListenAlarm with QVNET_ERROR_NOT_SUPPORTED. Channels count from 0.
 */
#ifndef QVNET_F6_EVENTS_H
#define QVNET_F6_EVENTS_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"
#include "qvnet/f6_event_record.h"
#include "qvnet/f6_event_types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* All 0 asks for every event of every channel, without video and pictures. */
typedef struct F6_ALARM_SUBSCRIBE {
    int32_t bNeedVideo;
    int32_t nSnapKinds[16];     /* QVNET_SNAP_...; other values ask for nothing */
    int32_t nLinkSnapKinds[16]; /* the same, of linked channels */
    int32_t bByChannel;         /* not 0: only nChannel */
    int32_t nChannel;
    int32_t bByTypes;         /* not 0: only nAlarmTypes */
    int32_t nAlarmTypes[256]; /* up to the first that is no alarm type, such as 0 */
    int32_t nStreamType;      /* of the video, counted from 1; 0 leaves it to the device */
    uint8_t byReserved[124];
} F6_ALARM_SUBSCRIBE;

typedef struct F6_ALARM_VIDEO {
    const uint8_t* pData; /* one whole frame; of a download the piece as it came */
    uint32_t dwLength;    /* 0 when the device has sent none */
    int32_t bRealTime;
    int32_t nChannel;
    F6_DATE_TIME stTime; /* of the channel's latest video frame; 0 in a download */
    char szIndex[288];   /* of the event */
} F6_ALARM_VIDEO;

typedef struct F6_ALARM_PICTURE {
    const uint8_t* pData;
    uint32_t dwLength;
    int32_t bRealTime; /* 0 in a download, as for the video */
    int32_t nChannel;
    char szIndex[32]; /* of the event */
    int32_t nSnapTime;
    int32_t nKind; /* QVNET_SNAP_... */
    int32_t nSnapSno;
    int32_t bNoData; /* 1: the device has sent no picture */
    uint8_t byReserved[248];
} F6_ALARM_PICTURE;

typedef struct F6_ALARM_CONDITION {
    int32_t nChannel;
    int32_t nAlarmType;   /* 0: all */
    DateTime stStartTime; /* both in the local time of this computer */
    DateTime stEndTime;
} F6_ALARM_CONDITION;

/* A recording or a snapshot of an event. */
typedef struct ALARM_FILE_DOWNLOAD {
    char szMediaTag[128]; /* needed only for a path that doesn't begin with the tag and "--" */
    char szPath[128];     /* from ALARM_VIDEO_INFO or ALARM_SNAP_INFO */
    char szIndex[32];     /* for a snapshot: of its event */
    int32_t nSnapSno;     /* and its own number */
} ALARM_FILE_DOWNLOAD;

typedef struct ALARM_TYPE_CAPS {
    int32_t nAlarmTypes[1024][256]; /* for each channel; a list that isn't full ends with 0 */
    uint8_t byReserved[4096];
} ALARM_TYPE_CAPS;

typedef void (*F6AlarmCallBack)(int32_t lLoginID, const F6_ALARM_INFO* pAlarm, void* pUser);
typedef void (*F6AlarmVideoCallBack)(int32_t lLoginID, const F6_ALARM_VIDEO* pVideo, void* pUser);
typedef void (*F6AlarmPictureCallBack)(int32_t lLoginID, const F6_ALARM_PICTURE* pPicture, void* pUser);
/*
 * dwSize and dwOffset are the device's: of the whole recording, and of this piece in it. Behind a slow callback pieces
 * can be lost. The next dwOffset then isn't where the last piece has ended.
 */
typedef void (*F6AlarmVideoDownloadCallBack)(int32_t lLoginID, const F6_ALARM_VIDEO* pVideo, uint32_t dwSize,
                                             uint32_t dwOffset, void* pUser);

/*
 * Set the callback of a login, or with a login of 0 the one for all logins that have none of their own. Null removes
 * it. Pictures come after their event, a second later at the earliest, and not at all without it.
 */
QVNET_API int32_t QVNET_F6_SetAlarmUpCallback(int32_t lLoginID, F6AlarmCallBack cbAlarm, void* pUser);
QVNET_API int32_t QVNET_F6_SetAlarmVideoCallback(int32_t lLoginID, F6AlarmVideoCallBack cbVideo, void* pUser);
QVNET_API int32_t QVNET_F6_SetAlarmPictureCallback(int32_t lLoginID, F6AlarmPictureCallBack cbPicture, void* pUser);

/*
 * Subscribes to events; devices with video analysis send them over a further connection. Fails with
 * QVNET_ERROR_NOT_SUPPORTED for a device without events.
 *
 * The subscription ends with the connection. Renew it once the ReconnectCallBack has come, on a thread of your own:
 * while that callback waits for one device, no other login is told of anything.
 */
QVNET_API int32_t QVNET_F6_ListenAlarm(int32_t lLoginID, const F6_ALARM_SUBSCRIBE* pSubscribe);
/* Ends the latest subscription. When it has succeeded, no event, picture or video comes until the next one. */
QVNET_API int32_t QVNET_F6_StopListenAlarm(int32_t lLoginID);

/*
 * Reads up to nMaxCount stored events; pnCount may be null. After a failure it tells how many were read before.
 *
 * The device gives 32 at a time, and the next ones are asked for from the following second on: events that share their
 * second with the last one of a full page can be missed.
 */
QVNET_API int32_t QVNET_F6_QueryAlarm(int32_t lLoginID, const F6_ALARM_CONDITION* pCondition, F6_ALARM_INFO* pAlarms,
                                      int32_t nMaxCount, int32_t* pnCount, uint32_t nWait);

/* Ask the device to send a file, which then comes to the callback. A login has one of each: the latest. */
QVNET_API int32_t QVNET_F6_DownloadAlarmVideo(int32_t lLoginID, const ALARM_FILE_DOWNLOAD* pFile,
                                              F6AlarmVideoDownloadCallBack cbVideo, void* pUser);
QVNET_API int32_t QVNET_F6_DownloadAlarmPicture(int32_t lLoginID, const ALARM_FILE_DOWNLOAD* pFile,
                                                F6AlarmPictureCallBack cbPicture, void* pUser);

/* Which alarm types a channel has, or with -1 each of them. The structure is too large for most stacks. */
QVNET_API int32_t QVNET_F6_GetAlarmCaps(int32_t lLoginID, int32_t nChannel, ALARM_TYPE_CAPS* pCaps, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
