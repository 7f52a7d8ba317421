// What the application gets for the alarm states and events of a device: the messages of qvnet/alarm_messages.h.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "qvnet/alarm_messages.h"

class CDevAlarmEventAck;
class CDevStatusAck;
class CSDKDeviceInfo;

struct CAlarmMessage {
    int32_t nCode = 0;
    std::vector<uint8_t> payload;
};

// Nothing for a type without a message, and for an extension that doesn't suit it.
std::optional<CAlarmMessage> MakeStateMessage(const CDevStatusAck& state, const CSDKDeviceInfo& device);
std::optional<CAlarmMessage> MakeEventMessage(const CDevAlarmEventAck& event, const CSDKDeviceInfo& device);

// The line of a GPS report. Nothing when it has too few fields.
std::optional<QVNET_GPS_INFO> ParseCommaList(std::span<const uint8_t> extension);
