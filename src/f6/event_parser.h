// The events of F6 devices and what comes with them, read into the application's records. All records have to be
// cleared before.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "qvnet/f6_events.h"
#include "runtime/json/json.h"

// The "params" of "eventManager.notify", or an event that a search has found. False for null and without a "code".
bool ParseF6Alarm(CJsonView event, F6_ALARM_INFO& alarm);

// The kinds of snapshots. A word may begin with "link."; an unknown word is 0, an unknown code null.
int32_t SnapKindNameToCode(std::string_view strName);
const char* SnapKindCodeToName(int32_t nCode);

// --- Notifications, from the root of their texts. Their data is the tail.

// "eventManager.videoData"
struct CF6VideoPiece {
    F6_ALARM_VIDEO video;
    uint32_t nSize;
    uint32_t nOffset;
};
void ParseF6AlarmVideo(CJsonView root, CF6VideoPiece& piece);

// "eventManager.pictureData"
void ParseF6AlarmPicture(CJsonView root, F6_ALARM_PICTURE& picture);

// "sensor.notify"
struct CSensorReport {
    SENSOR_DATA_SOURCE source;
    std::vector<SENSOR_POINT_VALUE> values;
};
void ParseSensorReport(CJsonView root, CSensorReport& report);
