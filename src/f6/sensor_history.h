// The search of the values and alarms that a gateway has stored.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/sensor_history.h"

enum class ESensorData : int32_t { kValues = 1, kAlarms = 2 };

// "SensorData.findData", whose result is the transaction of the search.
class CF6JsonSensorDataFind : public CF6Message<SENSOR_DATA_CONDITION, int32_t> {
  public:
    explicit CF6JsonSensorDataFind(ESensorData eKind);
};

// "SensorData.findNextData", into an array of SENSOR_POINT_VALUE or of F6_ALARM_INFO.
template <class Record>
class CF6JsonSensorDataFindNext : public CF6Message<CF6None, Record> {
  public:
    CF6JsonSensorDataFindNext(int32_t nTransaction, size_t nCount) : CF6JsonSensorDataFindNext() {
        this->Member("params.transaction") = nTransaction;
        this->Member("params.count") = nCount;
    }

  private:
    CF6JsonSensorDataFindNext();
};
template <>
CF6JsonSensorDataFindNext<SENSOR_POINT_VALUE>::CF6JsonSensorDataFindNext();
template <>
CF6JsonSensorDataFindNext<F6_ALARM_INFO>::CF6JsonSensorDataFindNext();

// "SensorData.close"
class CF6JsonSensorDataFindClose : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonSensorDataFindClose(int32_t nTransaction);
};
