// G.711: 16-bit samples (little-endian) to and from one byte each, in A-law and mu-law.
#pragma once

#include <cstddef>
#include <cstdint>

// Encode nInputLength bytes of samples; a last odd byte is ignored. The output takes half the length, which goes to
// pnOutLength. Return 1.
int32_t g711_pcm16_to_alaw(const void* pInput, uint8_t* pOutput, uint32_t nInputLength, uint32_t* pnOutLength);
int32_t g711_pcm16_to_ulaw(const void* pInput, uint8_t* pOutput, uint32_t nInputLength, uint32_t* pnOutLength);

uint8_t g711_sample_to_ulaw(int16_t nSample);

int16_t g711_alaw_to_pcm16(uint8_t nCode);
// By the table of the recommendation, which isn't quite the same as decoding and encoding again.
uint8_t g711_ulaw_to_alaw(uint8_t nCode);
