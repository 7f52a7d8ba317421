// The NQ module by which some devices send their video over the air.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/wireless_module.h"

class CJsonNQWirelessCfg : public CF5Setting<QVNET_NQ_WIRELESS_CFG> {
  public:
    CJsonNQWirelessCfg();
};

class CJsonNQWirelessState : public CF5Setting<QVNET_NQ_WIRELESS_STATE> {
  public:
    CJsonNQWirelessState();
};

class CJsonNQWirelessChannel : public CF5Setting<QVNET_NQ_WIRELESS_CHANNEL> {
  public:
    CJsonNQWirelessChannel();
};
