// Plug-and-play: tells a recorder, which is known by its MAC address, to add or delete a camera.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/discovery/discovery_mdl.h"

class CPnpCommMdl final : public CDiscoveryMdl {
  public:
    // True when that recorder has confirmed it within a second.
    bool PnpControl(uint32_t nOperation, std::string_view strSlaveIP, std::string_view strDestMac);

  private:
    static bool ParsePnpResponse(const CPNPBroadcast::Datagrams& replies, bool bAdd, std::string_view strDestMac);
};
