// AMR-NB speech encoder behind the exported AMR_Encode functions; qvnet/amr.h describes modes, packings and codes.
#pragma once

#include <cstdint>

constexpr int32_t kAmrFrameSamples = 160;
constexpr int32_t kAmrMaxFrameSize = 34;

int32_t AmrEncoderInit(void** ppEncoder, int16_t nDtx) noexcept;
int32_t AmrEncoderFrame(void* pEncoder, int16_t* pSamples, uint8_t* pOut, int32_t nMode, int32_t nPacking) noexcept;
void AmrEncoderExit(void** ppEncoder) noexcept;
