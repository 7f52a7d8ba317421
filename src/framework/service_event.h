// Events of a listening server for the application.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "framework/session_interfaces.h"
#include "message/inner_messages.h"

// The call of the server's callback, ready to run later. Empty when the application has set none.
std::function<void()> MakeServiceEvent(const IListenServer& server, int32_t nServerId, int32_t nEvent,
                                       const CDeviceEvent& device);

// Has it called in its turn, unless the server is removed before. A device is told as connected only while the module
// of its connection is there.
void PostServiceEvent(const IListenServer& server, int32_t nServerId, int32_t nEvent, const CDeviceEvent& device,
                      const std::string& strModule = {});

// Those that are posted from now on wait until the result is gone, 30 seconds at most: its holder may wait for one.
std::shared_ptr<void> HoldServiceEvents(int32_t nServerId);

// The events of a server run in order. Logins have the positive keys.
constexpr int64_t GetServiceKey(int32_t nServerId) {
    return -int64_t{nServerId};
}
