// The measuring points of a sensor, and their values.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/measuring_points.h"

// "sensor.findPointStruct", which answers with the key of the search; -1 without one.
class CF6JsonSensorFindPoint : public CF6Message<MEASURING_POINT_CONDITION, int32_t> {
  public:
    CF6JsonSensorFindPoint();
};

// "sensor.findNext", into an array. The reply doesn't name the sensor: that is left to the caller.
class CF6JsonSensorFindPointNext : public CF6Message<CF6None, MEASURING_POINT_INFO> {
  public:
    CF6JsonSensorFindPointNext(int32_t nSensorID, int32_t nKey, size_t nCount);
};

// "sensor.findClose"
class CF6JsonSensorFindPointClose : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonSensorFindPointClose(int32_t nSensorID, int32_t nKey);
};

// "sensor.getPointValueByID", into an array. The list ends before its first null.
class CF6JsonSensorValueByID : public CF6Message<MEASURING_VALUE_CONDITION, SENSOR_POINT_VALUE> {
  public:
    CF6JsonSensorValueByID();
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};

// "sensor.setPointValue"
class CF6JsonSensorSetValue : public CF6Message<SENSOR_POINT_VALUE, CF6None> {
  public:
    explicit CF6JsonSensorSetValue(int32_t nSensorID);
};
