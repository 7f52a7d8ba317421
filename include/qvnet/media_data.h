/* What live views and playbacks hand to an application: the kinds of data, and the records that describe them. */
#ifndef QVNET_MEDIA_DATA_H
#define QVNET_MEDIA_DATA_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* What a data callback is to get; any combination. The two decoded kinds need the player. */
#define QVNET_WANT_RAW 1U
#define QVNET_WANT_VIDEO_FRAMES 2U
#define QVNET_WANT_DECODED_VIDEO 4U
#define QVNET_WANT_DECODED_AUDIO 8U
#define QVNET_WANT_AUDIO_FRAMES 16U

/* What one call of a data callback brings. */
#define QVNET_DATA_RAW 0U           /* a piece of the stream as it came, cut anywhere */
#define QVNET_DATA_VIDEO_FRAME 1U   /* one encoded picture */
#define QVNET_DATA_DECODED_VIDEO 2U /* one picture as planar YUV 4:2:0, without padding */
#define QVNET_DATA_DECODED_AUDIO 3U /* signed 16-bit samples of one channel */
#define QVNET_DATA_AUDIO_FRAME 4U   /* one block of encoded sound */

/* VideoFrameInfo.byEncode */
#define QVNET_VIDEO_MPEG4 0 /* or unknown */
#define QVNET_VIDEO_MOTION_JPEG 5
#define QVNET_VIDEO_H264 7
#define QVNET_VIDEO_H264_B 10 /* H.264, too: devices have two numbers for it */
#define QVNET_VIDEO_H265 11

/* VideoFrameInfo.byFrameType */
#define QVNET_PICTURE_KEY 0
#define QVNET_PICTURE_OTHER 1
#define QVNET_PICTURE_WITHOUT_RATE 2 /* tells its size but no frame rate; no MP4 file begins with it */

/* AudioFrameInfo.byEncode; 0 for anything else */
#define QVNET_SOUND_SAMPLES 1 /* of 8 bits */
#define QVNET_SOUND_A_LAW 2
#define QVNET_SOUND_MU_LAW 4
#define QVNET_SOUND_SPEECH 5
#define QVNET_SOUND_AAC 8
#define QVNET_SOUND_SPEECH_B 10

/* When a frame was made, by the device's clock. For finer times than seconds note when live frames arrive. */
typedef struct FrameTime {
    uint32_t nYear;
    uint32_t nMonth;
    uint32_t nDay;
    uint32_t nHour;
    uint32_t nMinute;
    uint32_t nSecond;
} FrameTime;

/* Of an encoded picture. What its frame doesn't tell is 0. */
typedef struct VideoFrameInfo {
    uint8_t byEncode;    /* QVNET_VIDEO_... */
    uint8_t byFrameType; /* QVNET_PICTURE_... */
    uint8_t byFrameRate;
    uint8_t byReserved1;
    uint32_t nWidth;
    uint32_t nHeight;
    FrameTime time;
    uint32_t nStamp; /* 16 bits of the device's own */
    uint32_t nSequence;
    uint8_t byReserved2[28];
} VideoFrameInfo;

/* Of a block of encoded sound. */
typedef struct AudioFrameInfo {
    uint8_t byEncode; /* QVNET_SOUND_... */
    uint8_t byChannels;
    uint8_t bySampleRate; /* 0 8000 Hz or unknown, 1 11025, 2 16000, 3 22050, 4 32000, 5 44100, 6 48000 */
    uint8_t byBits;       /* of a sample; of speech its kbit/s */
    uint32_t nVariant;    /* of speech: 0 to 3 */
    FrameTime time;
    uint32_t nStamp; /* 16 bits of the device's own */
    uint32_t nSequence;
    uint8_t byReserved[28];
} AudioFrameInfo;

/* Of decoded sound. */
typedef struct DecodedSoundInfo {
    uint8_t byChannels; /* 1 */
    uint8_t byReserved1;
    uint8_t byBits; /* 16 */
    uint8_t byReserved2;
    uint32_t nSampleRate;
} DecodedSoundInfo;

/*
 * For QVNET_RigisterDrawFun: a picture is about to be shown in its window. hContext is the id of an X11 pixmap of the
 * window's size that holds it. The application may draw on it over its own connection, and syncs before it returns.
 */
typedef void (*DrawCallBack)(int32_t lLoginID, int32_t lPlayHandle, void* hContext, void* pUser);

#ifdef __cplusplus
}
#endif

#endif
