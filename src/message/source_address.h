// Where an event, a snapshot or a recording comes from, as devices write it: "2.0.5.V.1@host".
#pragma once

#include <cstdint>
#include <string_view>

// Reads the unit, the channel and the kind from the parts before the last '@', taken from the right. What a text
// doesn't have leaves its output as it is; false when a text breaks off before the unit.
bool ParseF6SourceAddress(std::string_view strSource, int32_t& nUnit, int32_t& nChannel, int32_t& nKind);
