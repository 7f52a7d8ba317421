/* The sound that a device understands when an application talks to it. */
#ifndef QVNET_TALK_FORMATS_H
#define QVNET_TALK_FORMATS_H

#include <stdint.h>

/* How the sound is encoded. */
enum {
    QVNET_TALK_PCM8 = 0, /* of 8 bits from the device, and of 16 from the microphone */
    QVNET_TALK_PCM16 = 1,
    QVNET_TALK_A_LAW = 2,
    QVNET_TALK_AMR = 3,
    QVNET_TALK_MU_LAW = 4,
    QVNET_TALK_SPEECH = 5,
    QVNET_TALK_AAC = 8, /* the microphone isn't encoded in it */
    QVNET_TALK_SPEECH_B = 10,
};

typedef struct QVNET_TALK_TYPE {
    int32_t encodeType;    /* QVNET_TALK_... */
    int32_t nAudioBit;     /* bits of a sample */
    uint32_t dwSampleRate; /* samples in a second */
    uint8_t bySubType;     /* of the two kinds of speech */
    uint8_t byReserved[63];
} QVNET_TALK_TYPE;

typedef struct QVNET_CHANNEL_TALK_LIST {
    int32_t nSupportNum; /* formats in use; from QVNET_ChannelTalkInfo as the device says, also above 64 */
    QVNET_TALK_TYPE type[64];
    uint8_t byReserved[64];
} QVNET_CHANNEL_TALK_LIST;

#endif
