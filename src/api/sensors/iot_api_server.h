// The subscriptions to the values of sensors. They are kept with their login, as a search is with its handle, so the
// server itself has no state.
#pragma once

#include <cstdint>

#include "api/api_server.h"
#include "qvnet/sensors.h"

class CIOTApiServer : public CApiServer<CIOTApiServer> {
  public:
    static constexpr uint32_t kWaitMs = 3000;  // of the functions that are given none

    int32_t SubscribeSensorData(int32_t lLoginID, const SENSOR_SUBSCRIBE_CFG* pCondition);
    int32_t StopSensorDataCallback(int32_t lLoginID, int32_t nSubscriptionID);
};
