// The methods of an F6 device's event manager.
#pragma once

#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/f6_events.h"

// "eventManager.attach". The output is the number of the subscription.
class CF6EventAttach : public CF6Message<F6_ALARM_SUBSCRIBE, int32_t> {
  public:
    // With a sub-connection the events come over a link of their own.
    explicit CF6EventAttach(bool bSubConnection = true);
};

// "eventManager.detach". The input is that number.
class CF6EventDetach : public CF6Message<int32_t, CF6None> {
  public:
    CF6EventDetach();
};

struct CF6AlarmQuery {
    int32_t nChannel = 0;
    int32_t nAlarmType = 0;
    int32_t nLimit = 0;      // of events in one reply
    int64_t nBeginTime = 0;  // in seconds since 1970
    int64_t nEndTime = 0;
};

// "eventManager.queryEventList". The output is an array.
class CF6QueryAlarm : public CF6Message<CF6AlarmQuery, F6_ALARM_INFO> {
  public:
    CF6QueryAlarm();
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

    // Of the last event that was read, in seconds since 1970: its record has lost the time zone. 0 without one.
    int64_t m_nLastTime = 0;
};

// "eventManager.downloadEventRecord"
class CF6DownAlarmVideo : public CF6Message<ALARM_FILE_DOWNLOAD, CF6None> {
  public:
    static constexpr std::string_view kMethod = "eventManager.downloadEventRecord";
    CF6DownAlarmVideo();
};

// "eventManager.downloadEventSnapshot"
class CF6DownAlarmPic : public CF6Message<ALARM_FILE_DOWNLOAD, CF6None> {
  public:
    static constexpr std::string_view kMethod = "eventManager.downloadEventSnapshot";
    CF6DownAlarmPic();
};

// "eventManager.getEventTypes". The input is the channel.
class CF6GetAlarmCaps : public CF6Message<int32_t, ALARM_TYPE_CAPS> {
  public:
    CF6GetAlarmCaps();
};
