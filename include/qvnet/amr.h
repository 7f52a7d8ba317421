/*
 * AMR-NB speech encoder: 8 kHz, 16-bit, mono speech in frames of 160 samples (20 ms).
 *
 *     void *pEncoder = NULL;
 *     if (AMR_Encode_Init(&pEncoder, 0) == 0) {
 *         int32_t nLength = AMR_Encode_Frame(pEncoder, samples, frame, 6, 0);
 *         ...
 *         AMR_Encode_Exit(&pEncoder);
 *     }
 *
 * One encoder serves one stream and one thread at a time; encoders are independent of each other.
 */
#ifndef QVNET_AMR_H
#define QVNET_AMR_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Makes an encoder. With nDtx other than 0 it sends only short descriptions of the noise, or nothing, while nobody
 * speaks. Returns 0, or (int32_t)0xB1222101 on failure, with *ppEncoder null.
 */
QVNET_API int32_t AMR_Encode_Init(void** ppEncoder, int16_t nDtx);

/*
 * Encodes 160 samples, whose three lowest bits are cleared in the caller's buffer. pOut must hold 34 bytes.
 *
 * nMode     0 to 7 for 4.75, 5.15, 5.90, 6.70, 7.40, 7.95, 10.2 and 12.2 kbit/s; 8 for a description of the noise
 * nPacking  0 the storage format of RFC 4867, 1 interface format 1 and 2 interface format 2 of 3GPP TS 26.101
 *
 * Returns the length of the frame, 1 for a frame without data, or one of these codes, all below 0 as an int32_t:
 *
 * 0xB1222011  no encoder          0xB1222001  no such mode
 * 0xB1222012  no samples          0xB1222002  no such packing
 * 0xB1222013  no output buffer    0xB1222102  the encoder failed
 */
QVNET_API int32_t AMR_Encode_Frame(void* pEncoder, int16_t* pSamples, uint8_t* pOut, int32_t nMode, int32_t nPacking);

/* Frees the encoder, if there is one, and sets *ppEncoder to null. */
QVNET_API void AMR_Encode_Exit(void** ppEncoder);

#ifdef __cplusplus
}
#endif

#endif
