// The state of a device's network applications.
#pragma once

#include "f6/f6_json_parser.h"
#include "qvnet/nvr_channels.h"

// "netApp.getRemoteDeviceStatus": the cameras that a recorder records over the network.
class CF6JsonChannelState : public CF6Message<CF6None, REMOTE_DEVICE_STATUS_LIST> {
  public:
    CF6JsonChannelState();
};
