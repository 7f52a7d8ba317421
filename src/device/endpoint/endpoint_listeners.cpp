#include "device/endpoint/alarm_state.h"
#include "device/endpoint/endpoint_listener.h"

std::vector<std::unique_ptr<CEndpointListener>> MakeEndpointListeners(CApiCommMdl& endpoint) {
    std::vector<std::unique_ptr<CEndpointListener>> listeners;
    listeners.push_back(std::make_unique<CAlarmStateListener>(endpoint));
    return listeners;
}
