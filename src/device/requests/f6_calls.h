// F6: calls of a device's methods, as JSON texts that may carry binary data.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "device/requests/answer_buffer.h"

// Calls a method and waits for the answer. The result is the device's own, which is negative when it refuses the call;
// then the function returns QVNET_ERROR_FAILED, and the answer stays as it is. It stays 0 when no answer comes.
//
// The tail is what follows the answer's text, unless it isn't wanted. When it doesn't fit, text and result are there.
uint32_t F6MethodCall(int32_t nLoginID, const std::string& strRequest, std::string& strAnswer, int32_t& nResult,
                      uint32_t nWaitMs, CAnswerBuffer tail = nullptr);

// The same with data behind the request. Sets the last error, also after a success.
uint32_t F6MethodCallWithData(int32_t nLoginID, const std::string& strRequest, std::span<const uint8_t> tail,
                              std::string& strAnswer, uint32_t nWaitMs);
