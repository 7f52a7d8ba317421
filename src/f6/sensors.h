// The sensors of a gateway, their state, and subscriptions to their values.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/sensors.h"

// Other words are 0, other codes the empty text.
inline constexpr CJsonWord kSensorInterfaces[] = {{"VIDEO", QVNET_INTERFACE_VIDEO}, {"DI", QVNET_INTERFACE_DI},
                                                  {"DO", QVNET_INTERFACE_DO},       {"AI", QVNET_INTERFACE_AI},
                                                  {"RS485", QVNET_INTERFACE_RS485}, {"RS232", QVNET_INTERFACE_RS232},
                                                  {"RJ45", QVNET_INTERFACE_RJ45}};

// "sensor.getCaps"
class CF6JsonSensorCaps : public CF6Message<CF6None, SENSOR_CAPS> {
  public:
    CF6JsonSensorCaps();
};

// "sensor.getList", into an array.
class CF6JsonSensorList : public CF6Message<CF6None, SENSOR_DEVICE_INFO> {
  public:
    CF6JsonSensorList();
};

// "sensor.getState". The reply doesn't name the sensor: that is left to the caller.
class CF6JsonSensorState : public CF6Message<CF6None, SENSOR_STATE> {
  public:
    explicit CF6JsonSensorState(int32_t nSensorID);
};

// "sensor.attach", which answers with the id of the subscription; 0 without one.
class CF6JsonSensorAttach : public CF6Message<SENSOR_SUBSCRIBE_CFG, int32_t> {
  public:
    CF6JsonSensorAttach();
};

// "sensor.detach"
class CF6JsonSensorDetach : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonSensorDetach(int32_t nSubscriptionID);
};
