/* The sound files that a device plays when an alarm goes off. */
#ifndef QVNET_AUDIO_FILES_H
#define QVNET_AUDIO_FILES_H

#include <stdint.h>

typedef struct AUDIO_UPLOAD_INFO {
    int32_t atmAlarmType;
    int32_t channel;
} AUDIO_UPLOAD_INFO;

/* Which alarm type and channel each uploaded file belongs to. */
typedef struct AUDIO_UPLOAD_INFO_CFG {
    int32_t nCount; /* entries in use */
    AUDIO_UPLOAD_INFO pAudioInfo[40];
} AUDIO_UPLOAD_INFO_CFG;

#endif
