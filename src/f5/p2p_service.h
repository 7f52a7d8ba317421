// The service through which a device is reached from outside its network.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/p2p_service.h"

class CJsonP2PService : public CF5Setting<QVNET_P2P_SERVICE_CFG> {
  public:
    CJsonP2PService();
};
