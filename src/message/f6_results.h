// The results of F6 answers that refuse a call: a number for each error word that is known.
#pragma once

#include <cstdint>

enum EF6Result : int32_t {
    kF6Failed = -1,  // with another word, or none
    kF6NoResource = -9999,
    kF6InvalidData = -9998,
    kF6NotConnected = -9997,
    kF6WrongPassword = -9996,
    kF6NoDecoder = -9995,
    kF6AddressExists = -9994,
    kF6InOtherWall = -9993,
    kF6InUse = -9992,
    kF6TooManyPixels = -9991,
    kF6WrongScaling = -9990,
    kF6TooManyWindows = -9989,
};
