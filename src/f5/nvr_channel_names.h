// The names that a recorder gives to its channels.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/nvr_channel_names.h"

// Both are one setting, for structures of different sizes.
class CJosnNetChName : public CF5Setting<NVR_NET_CH_NAME_CFG> {
  public:
    CJosnNetChName();
};

class CJsonNetChName : public CF5Setting<NVR_NET_CH_NAME_EX_CFG> {
  public:
    CJsonNetChName();
};
