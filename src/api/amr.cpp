#include "qvnet/amr.h"

#include "media/codecs/amr_encoder.h"

int32_t AMR_Encode_Init(void** ppEncoder, int16_t nDtx) {
    return AmrEncoderInit(ppEncoder, nDtx);
}

int32_t AMR_Encode_Frame(void* pEncoder, int16_t* pSamples, uint8_t* pOut, int32_t nMode, int32_t nPacking) {
    return AmrEncoderFrame(pEncoder, pSamples, pOut, nMode, nPacking);
}

void AMR_Encode_Exit(void** ppEncoder) {
    AmrEncoderExit(ppEncoder);
}
