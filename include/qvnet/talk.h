/*
 * Talk: sound to and from a device.
 *
 *     static void OnSound(int32_t lTalkHandle, uint8_t* pData, uint32_t nLength, uint8_t nSource, void* pUser) {
 *         if (nSource == QVNET_TALK_FROM_DEVICE) QVNET_AudioDec(pData, nLength);
 *         else QVNET_TalkSendData(lTalkHandle, pData, nLength);
 *     }
 *
 *     int32_t lTalkHandle = QVNET_StartTalkEx(lLoginID, OnSound, NULL);
 *     QVNET_RecordStart();
 *
 * A login talks in the format that QVNET_SetDeviceMode has given it, else in the first one that its device lists:
 * QVNET_DEVSTATE_TALK_FORMATS of device_state.h. A talk ends with its login's connection.
 */
#ifndef QVNET_TALK_H
#define QVNET_TALK_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/talk_formats.h"

#ifdef __cplusplus
extern "C" {
#endif

#define QVNET_TALK_FROM_MICROPHONE 0 /* a whole frame, ready to be sent */
/*
 * As it came: plain samples in the format QVNET_TALK_PCM8, else the device's frames, which only QVNET_AudioDec plays.
 * For samples start a live view of the channel, with QVNET_WANT_DECODED_AUDIO.
 */
#define QVNET_TALK_FROM_DEVICE 1

/* The two sources come on different threads of the library. The data is valid during the call. */
typedef void (*TalkDataCallBack)(int32_t lTalkHandle, uint8_t* pData, uint32_t nLength, uint8_t nSource, void* pUser);

/*
 * Starts a talk with a channel (0 to 254; -1 counts as 0) and returns its handle, or 0. An unknown login leaves the
 * last error as it is.
 *
 * In talk mode 0, which a login has at first, the talk gets the loudspeaker, and the one that had it is stopped. For
 * several talks at a time set QVNET_MODE_TALK_RELAY (device_mode.h). To send the microphone to all of them give their
 * logins the same QVNET_MODE_TALK_FORMAT first: it is encoded once for all.
 */
QVNET_API int32_t QVNET_StartTalkV3(int32_t lLoginID, int32_t nChannel, TalkDataCallBack pCallBack, void* pUser);
/* The same with channel 0. */
QVNET_API int32_t QVNET_StartTalkEx(int32_t lLoginID, TalkDataCallBack pCallBack, void* pUser);
/* Returns 1, or 0 for an unknown handle, leaving the last error as it is. */
QVNET_API int32_t QVNET_StopTalkEx(int32_t lTalkHandle);

/*
 * Sends 1 to 8192 bytes of sound without waiting. They go out as they are and at once: the application keeps the
 * pace, and gives whole frames in the format of the talk, such as those of the microphone and of QVNET_AudioFormatQV.
 * Returns the number of bytes, or 0.
 */
QVNET_API int32_t QVNET_TalkSendData(int32_t lTalkHandle, const uint8_t* pData, int32_t nLength);

/* The formats in which a channel can be talked to. */
QVNET_API int32_t QVNET_ChannelTalkInfo(int32_t lLoginID, int32_t nChannel, QVNET_CHANNEL_TALK_LIST* pList);

/* --- Microphone and loudspeaker; they need the player ------------------------------------------------------------- */

/*
 * Captures the microphone. Every 40 ms are encoded in the format of the talk that was started last, and go to the
 * callbacks of all talks and to the talks of the logins on the broadcast list. Without a microphone it fails with
 * QVNET_ERROR_NOT_SUPPORTED.
 */
QVNET_API int32_t QVNET_RecordStart(void);
QVNET_API int32_t QVNET_RecordStop(void);

/* Puts a login on the broadcast list, or takes it off. They return 1, or 0 for a number below 1. */
QVNET_API int32_t QVNET_AudioBroadcastAddDev(int32_t lLoginID);
QVNET_API int32_t QVNET_AudioBroadcastDelDev(int32_t lLoginID);

/*
 * Plays what the device of the talk that has the loudspeaker has sent. Samples of the encode type QVNET_TALK_PCM8 are
 * made signed in the caller's buffer. Returns 1 when the sound was taken.
 */
QVNET_API int32_t QVNET_AudioDec(uint8_t* pData, uint32_t nLength);
/* In percent; more than 100 counts as 100. */
QVNET_API int32_t QVNET_SetAudioClientVolume(int32_t lTalkHandle, uint16_t nVolume);

/* --- Encoders for sound of the application's own: 16-bit samples of one channel at 8000 Hz ------------------------ */

/*
 * Writes a header of 8 bytes and the upper byte of each sample. Lengths are bytes. Returns 0, with *pnInLength 0 and
 * *pnOutLength what was written; or an error code, which is the last error too:
 *
 * QVNET_ERROR_SOUND_TOO_LONG    *pnInLength is set to 131054, and has to stay below that
 * QVNET_ERROR_BUFFER_TOO_SMALL  *pnOutLength is set to what is needed
 */
QVNET_API int32_t QVNET_AudioEncode(int32_t nUnused, const uint8_t* pInput, uint32_t* pnInLength, uint8_t* pOutput,
                                    uint32_t* pnOutLength);

typedef struct QVNET_AUDIO_FORMAT {
    uint8_t byFormat; /* 0 */
    uint8_t byReserved[3];
    uint16_t nChannels;      /* 1 */
    uint16_t nBitsPerSample; /* 16 */
    uint32_t nSampleRate;    /* 8000 */
} QVNET_AUDIO_FORMAT;

/*
 * Makes one frame of sound for a talk in the format QVNET_TALK_A_LAW. Returns 1, with its length in *pnOutLength; 0
 * when there is no sample; or an error code, which does not become the last error. With QVNET_ERROR_BUFFER_TOO_SMALL
 * *pnOutLength is set to what is needed, unless it wasn't even above the number of samples.
 */
QVNET_API int32_t QVNET_AudioFormatQV(const uint8_t* pInput, const uint32_t* pnInLength, uint8_t* pOutput,
                                      uint32_t* pnOutLength, QVNET_AUDIO_FORMAT format);

/* The encoders keep nothing. Returns 0. */
QVNET_API int32_t QVNET_ReleaseAudioEncode(void);

#ifdef __cplusplus
}
#endif

#endif
