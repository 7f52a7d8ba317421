// Reads JSON text as forgivingly as devices need it. CJson::Parse is the way in for all others.
//
// JsonCpp's own parser won't do: it reads numbers by the application's global locale. Under one with a decimal comma it
// refuses 12.5 and takes 1.250 for 1250.
#pragma once

#include <string_view>

#include "runtime/json/json.h"

// Fills a place that is null. Takes comments wherever blanks may stand, leading zeros, raw control characters in
// strings, and anything after the first value. Of members with one name the last counts. False for other texts and for
// ones nested deeper than 128 levels or with more than a million values, which leave a part of the value behind.
bool ParseJson(std::string_view strText, CJsonRef place);
