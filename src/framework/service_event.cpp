#include "framework/service_event.h"

#include <chrono>
#include <utility>

#include "framework/sdk_data_center.h"
#include "runtime/callback_threads.h"
#include "runtime/threads.h"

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

void PostServiceEvent(const IListenServer& server, int32_t nServerId, int32_t nEvent, const CDeviceEvent& device,
                      const std::string& strModule) {
    const auto event = MakeServiceEvent(server, nServerId, nEvent, device);
    if (!event) return;
    CCallbackThreads::Events().Post(GetServiceKey(nServerId), [=, strSerial = device.strSerial] {
        // The device may have come back since. Told of its old connection, an application would log in twice, or take
        // the old one's end for that of its login.
        if (CSDKDataCenter::GetInstance().TakeDeviceEvent(nServerId, strSerial, strModule)) event();
    });
}

std::shared_ptr<void> HoldServiceEvents(int32_t nServerId) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::seconds(30);
    const auto pReleased = std::make_shared<AX_OS::CSynchronize>();
    const auto hold = [=] {
        const auto& center = CSDKDataCenter::GetInstance();
        while (center.GetListenServer(nServerId) && Clock::now() < end && pReleased->Wait(100) != 0) {
        }
    };
    CCallbackThreads::Events().Post(GetServiceKey(nServerId), hold, CCallbackThreads::kOwn);
    return {nullptr, [pReleased](void*) { pReleased->Signal(); }};
}
