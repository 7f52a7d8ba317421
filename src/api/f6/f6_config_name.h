// What devices call the configuration tables that applications read and write as text.
#pragma once

#include <cstdint>
#include <string>

// Types, rules and channels as in qvnet/f6_text.h, for a device with so many channels. Empty for an unknown type.
std::string GetF6ConfigName(int32_t nType, int32_t nRule, int32_t nChannel, uint32_t nChannels = 0);
