// The name of a device, and the titles of its channels.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/general_config.h"

class CF6JsonGeneral : public CF6Setting<GENERAL_CFG> {
  public:
    CF6JsonGeneral();
};

// Without a channel the titles of all, each at its channel's place. With one they are written one after the other.
class CF6JsonChannelTitle : public CF6Setting<CHANNEL_TITLE_CFG> {
  public:
    CF6JsonChannelTitle();
};
