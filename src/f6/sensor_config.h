// The tables of a sensor gateway's inputs and outputs. All are settings of records.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/sensor_config.h"

class CF6JsonSmartSensorCfg : public CF6Setting<SMART_SENSOR_CFG> {
  public:
    CF6JsonSmartSensorCfg();
};

class CF6JsonSensorAlarmCfg : public CF6Setting<SENSOR_ALARM_CFG> {
  public:
    CF6JsonSensorAlarmCfg();
};

class CF6JsonAISensorCfg : public CF6Setting<ANALOG_ALARM_CFG> {
  public:
    CF6JsonAISensorCfg();
};

class CF6JsonAlarmInCfg : public CF6Setting<ALARM_IN_CFG> {
  public:
    CF6JsonAlarmInCfg();
};

// The table doesn't name the channels of its records: reading leaves them to the caller.
class CF6JsonAlarmOutCfg : public CF6Setting<ALARM_OUT_CFG> {
  public:
    CF6JsonAlarmOutCfg();
};
