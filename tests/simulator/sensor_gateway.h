// The simulated device as a gateway: it keeps the values of points, tells subscribers of them, and has tables with one
// record for each channel.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "simulator/f6_methods.h"

class CSensorGateway {
  public:
    explicit CSensorGateway(CSimulatedDevice& device);

    // Sends all values of a sensor, once for each subscription.
    void Notify(int nSensorId);
    size_t CountSubscriptions() const;

    // A request with a "channel" gets or sets that record of the array alone.
    void SetChannelTable(const std::string& strName, const std::string& strArray);

  private:
    struct CState {
        std::map<int, std::map<std::string, CJson>> values;  // by sensor and point
        int nLastSubscription = 0;
        std::map<int, int> links;  // of the subscriptions
        std::map<std::string, CJson> tables;
    };

    static bool ServeTable(CJson& table, CServedCall& call);

    CSimulatedDevice& m_device;
    CServedState<CState> m_state;
};
