// A device and mobile phones: push notifications and the 3G link.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/mobile.h"

class CJsonPhonePushCofig : public CF5Setting<PHONE_PUSH_CFG> {
  public:
    CJsonPhonePushCofig();
};

class CJsonPushConfig : public CF5Setting<PUSH_CONFIG_CFG> {
  public:
    CJsonPushConfig();
};

class CJson3GCofig : public CF5Setting<MOBILE_3G_CFG> {
  public:
    CJson3GCofig();
};
