// The accounts of a device at the LumaVel camera cloud and at the Quor surveillance platform.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/platform_accounts.h"

class CJsonLumaVelCfg : public CF5Setting<QVNET_LUMAVEL_CFG> {
  public:
    CJsonLumaVelCfg();
};

class CJsonQuorCfg : public CF5Setting<QVNET_QUOR_CFG> {
  public:
    CJsonQuorCfg();
};
