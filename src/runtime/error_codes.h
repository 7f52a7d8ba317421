// Inside the library a result is kSuccess, or the code that the application gets as its last error.
#pragma once

#include <cstdint>

#include "qvnet/errors.h"

inline constexpr uint32_t kSuccess = 0;
