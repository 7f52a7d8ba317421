// The dynamic DNS of a device.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/ddns.h"

// Registers with a service; only written.
class CJsonDdnsRegister : public CF5Setting<DDNS_REGISTER_CFG> {
  public:
    CJsonDdnsRegister();
};

class CJsonDdnsState : public CF5Setting<DDNS_STATE_INFO> {
  public:
    CJsonDdnsState();
};
