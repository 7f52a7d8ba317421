#include "framework/service_event.h"

std::function<void()> MakeServiceEvent(const IListenServer& server, int32_t nServerId, int32_t nEvent,
                                       const CDeviceEvent& device) {
    const auto callback = server.GetServiceCallback();
    if (!callback) return nullptr;
    return [callback, nServerId, nEvent, device] {
        const ServiceInfo info{device.nRegistrationValue, device.strSerial.c_str(), "", ""};
        callback(nServerId, device.strAddress.c_str(), static_cast<uint16_t>(device.nPort), nEvent, &info,
                 uint32_t{sizeof(info)});
    };
}
