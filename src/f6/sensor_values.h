// What a sensor has measured, as JSON objects.
#pragma once

#include <cstdint>

#include "qvnet/sensor_values.h"
#include "runtime/json/json_table.h"

// What has happened at a point. Other words are 0.
inline constexpr CJsonWord kSensorEvents[] = {
    {"ThresholdHigh", 1}, {"ThresholdLow", 2}, {"ValueStrike", 3}, {"Disconnected", 4}};

// Reads the value of one point. The type is a QVNET_VALUE_...; with QVNET_VALUE_UNKNOWN the JSON value decides.
void ParseSensorPointValue(CJsonView point, SENSOR_POINT_VALUE& value, int32_t nType);

// The type that a device's word names; unknown for what is no text.
int32_t GetSensorValueType(CJsonView word);
