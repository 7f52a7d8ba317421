// The texts of WS-Discovery (April 2005), by which ONVIF devices are found.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "qvnet/device_search.h"

// One for devices and one for video transmitters, each with a new message id.
std::array<std::string, 2> MakeOnvifProbes();

// Nothing when the text names no address.
std::optional<OnvifSearchRecord> ReadProbeMatch(std::string_view strText);
