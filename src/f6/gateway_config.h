// The tables of a gate for vehicles.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/gateway_config.h"

class CF6JsonGatewayWorkMode : public CF6Setting<GATEWAY_WORK_MODE_CFG> {
  public:
    CF6JsonGatewayWorkMode();
};

// "configManager.getConfig" of a table that is handed on as its text.
class CF6GetVerificationCap : public CF6Message<CF6None, VERIFICATION_ITEM_CFG> {
  public:
    CF6GetVerificationCap();
};
