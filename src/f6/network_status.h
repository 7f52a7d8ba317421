// The state of a device's network applications.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/nvr_channels.h"

// "netApp.getRemoteDeviceStatus": the cameras that a recorder records over the network.
class CF6JsonChannelState : public CF6Message<CF6None, REMOTE_DEVICE_STATUS_LIST> {
  public:
    CF6JsonChannelState();
};

// "P2PCon.getUuid": the name by which the device is known to its maker's service, as a text. The output has any size
// from 32 bytes on, and the length that is told is that of the text.
class CF6JsonCloudID : public CF6Message<CF6None, CF6None> {
  public:
    CF6JsonCloudID();
    using CF6Message::ParseJson;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
};
