/*
 * How an F6 device encodes the streams of a channel, and how it could.
 *
 * Video codecs: 0 MPEG4, 2 MPEG2, 3 MPEG1, 4 H.263, 5 MJPG, 7 H.264 (and those without a number), 8 H.264M, 9 H.264E,
 *               10 H.264H, 11 H.265, 12 H.264+, 13 H.265+
 * Profiles:     0 baseline, 1 main, 2 extended, 3 high
 * Audio codecs: 0 G.711A (and those without a number), 1 PCM, 2 G.711Mu, 3 AMR, 4 AAC, 5 ADPCM, 6 G.726, 7 G.729,
 *               8 MPEG2, 9 G.726ASF
 * Packing:      0 QVAV, 1 PS, 2 RQAV
 * Resolutions:  0 D1 (and those without a number), 1 HD1, 2 BCIF, 3 CIF, 4 QCIF, 5 VGA, 6 QVGA, 7 SVCD, 8 QQVGA,
 *               9 SVGA, 10 XVGA, 11 WXGA, 12 SXGA, 13 WSXGA, 14 UXGA, 15 WUXGA, 16 ND1, 17 720, 18 1080, 19 1280x960,
 *               20 960H, 22 1872x1408, 23 3744x1408, 24 2048x1536, 25 2432x2048, 26 1216x1024, 27 1408x1024,
 *               28 3296x2472, 29 2560x1920, 30 DV720P, 31 2560x1600, 32 2336x1752, 33 2592x2048, 34 1920x1440,
 *               35 2560x1440, 36 2592x1520, 37 2304x1296, 38 2048x1520, 39 640x360, 42 SVGA1, 43 WVGA, 44 FWVGA,
 *               45 DVGA, 46 WXGA2, 47 WXGA3, 48 WXGA4, 49 4096x2160, 50 3840x2160, 51 2592x1944, 52 4000x3000,
 *               53 1792x980, 54 1792x1080, 55 2688x1520, 56 2880x1620, 57 3072x1728
 */
#ifndef QVNET_F6_ENCODE_H
#define QVNET_F6_ENCODE_H

#include <stdint.h>

typedef struct ENCODE_VIDEO_FORMAT {
    int32_t nCompression;
    uint8_t byReserved1[36];
    int32_t nBitRateControl; /* 0 constant, 1 variable */
    int32_t nBitRate;
    uint8_t byReserved2[4];
    float fFPS;
    int32_t nGOP;
    int32_t nQualityRange;
    int32_t nQuality;
    int32_t nPack;
    int32_t nProfile;
    uint8_t byReserved3[176];
    int32_t nWidth;
    int32_t nHeight;
    int32_t nSVCTLayer; /* scalable coding: 0 none, 1 in time, 2 in space */
} ENCODE_VIDEO_FORMAT;

typedef struct ENCODE_AUDIO_FORMAT {
    int32_t nCompression;
    int32_t nMode;
    int32_t nFrequency;
    int32_t nDepth;
    int32_t nPacketPeriod;
    int32_t nPack;
    int32_t nBitrate;
} ENCODE_AUDIO_FORMAT;

typedef struct ENCODE_FORMAT {
    int32_t nVideoEnable;
    ENCODE_VIDEO_FORMAT stVideo;
    int32_t nAudioEnable;
    ENCODE_AUDIO_FORMAT stAudio;
    int32_t nOverlayIdentifyBoxEnable; /* of main streams only */
} ENCODE_FORMAT;

/*
 * QVNET_CONFIG_F6_ENCODE: one for each channel is read, as far as the buffer holds them. A set changes a single channel
 * by the first of them: for all channels (-1) it fails, unless the device has only one.
 */
typedef struct ENCODE_CFG {
    ENCODE_FORMAT stMain[4];
    ENCODE_FORMAT stExtra[3];
    ENCODE_FORMAT stSnap[3];
} ENCODE_CFG;

typedef struct ENCODE_VIDEO_CAPS {
    int32_t nCompressionNum;
    int32_t nCompression[32];
    int32_t nResolutionNum;
    int32_t nResolution[128];
    int32_t nBitRateRange[2];
    int32_t nMaxFPS;
    int32_t nMaxGOP;
    uint8_t byReserved[4];
    int32_t nProfileNum;
    int32_t nProfile[16];
    int32_t nRefModeNum;
    int32_t nRefMode[16]; /* of reference frames: 1 1X, 2 2X, 3 4X, 4 HI */
} ENCODE_VIDEO_CAPS;

typedef struct ENCODE_AUDIO_CAPS {
    int32_t nCompression[33]; /* there is no count: unused entries are 0, which is also G.711A */
    int32_t nOutChannel;
} ENCODE_AUDIO_CAPS;

typedef struct ENCODE_FORMAT_CAPS {
    ENCODE_VIDEO_CAPS stVideo;
    ENCODE_AUDIO_CAPS stAudio;
} ENCODE_FORMAT_CAPS;

/* QVNET_CONFIG_F6_ENCODE_CAPS: what the channel can do, given how it encodes now. Can only be read. */
typedef struct ENCODE_CAPS {
    ENCODE_FORMAT_CAPS stMain[3];
    ENCODE_FORMAT_CAPS stExtra[3];
    ENCODE_FORMAT_CAPS stSnap[3];
} ENCODE_CAPS;

#endif
