/* The sound that a device understands when an application talks to it. */
#ifndef QVNET_TALK_FORMATS_H
#define QVNET_TALK_FORMATS_H

#include <stdint.h>

typedef struct QVNET_TALK_TYPE {
    int32_t encodeType;
    int32_t nAudioBit;     /* bits of a sample */
    uint32_t dwSampleRate; /* samples in a second */
    uint8_t bySubType;     /* of the encode types 5 and 10 */
    uint8_t byReserved[63];
} QVNET_TALK_TYPE;

typedef struct QVNET_CHANNEL_TALK_LIST {
    int32_t nSupportNum; /* formats in use; from QVNET_ChannelTalkInfo as the device says, also above 64 */
    QVNET_TALK_TYPE type[64];
    uint8_t byReserved[64];
} QVNET_CHANNEL_TALK_LIST;

#endif
