// The wireless remote controls and sensors of an alarm system that is attached to a device.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/wireless_arming.h"

class CJosnWirelessArming : public CF5Setting<MV_WIRELESS_ARMING_INFO> {
  public:
    CJosnWirelessArming();
};
