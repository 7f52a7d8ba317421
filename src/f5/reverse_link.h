// Links that a device opens by itself towards a listening application.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/reverse_link.h"

// The notification "REVERSE_INFO": what has become of one.
class CJsonRevLinkRet : public CF5Setting<QVNET_REV_LINK_INFO> {
  public:
    CJsonRevLinkRet();
};

// The order. Its sender names it.
class CJsonResLink : public CF5Setting<QVNET_REV_LINK_CFG> {
  public:
    // More can't fit into a request, even with empty addresses.
    static constexpr auto kMostLinks = static_cast<int32_t>(kMaxText / sizeof(R"({"ip":"","linkcount":0,"port":0})"));

    CJsonResLink();
};
