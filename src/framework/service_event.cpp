#include "framework/service_event.h"

#include <utility>

#include "framework/sdk_data_center.h"
#include "runtime/callback_threads.h"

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

void PostServiceEvent(const IListenServer& server, int32_t nServerId, int32_t nEvent, const CDeviceEvent& device) {
    auto event = MakeServiceEvent(server, nServerId, nEvent, device);
    if (!event) return;
    CCallbackThreads::Events().Post(GetServiceKey(nServerId), [nServerId, event = std::move(event)] {
        if (CSDKDataCenter::GetInstance().GetListenServer(nServerId)) event();
    });
}
