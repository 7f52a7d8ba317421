// Why a request to a device has failed. What the exported functions leave as the last error is one of these or a number
// that belongs to a single feature.
#pragma once

#include <cstdint>

inline constexpr uint32_t kSuccess = 0;
inline constexpr uint32_t kErrorNoAnswer = 0x80000002;  // in time
inline constexpr uint32_t kErrorNoLogin = 0x80000004;
inline constexpr uint32_t kErrorParameter = 0x80000007;
inline constexpr uint32_t kErrorWrongAnswer = 0x80000015;  // not what was asked for, or a refusal without a reason
inline constexpr uint32_t kErrorTooLong = 0x80000016;      // the answer doesn't fit into the buffer
inline constexpr uint32_t kErrorNoRight = 0x80000019;
inline constexpr uint32_t kErrorNotSupported = 0x8000004F;
inline constexpr uint32_t kErrorNoF6 = 0x8000019C;  // the device doesn't speak F6
inline constexpr uint32_t kErrorRefused = 0xFFFFFFFF;
