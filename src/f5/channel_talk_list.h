// The formats of sound in which one can talk to a channel.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/talk_formats.h"

class CJsonChannelTalkList : public CF5Setting<QVNET_CHANNEL_TALK_LIST> {
  public:
    CJsonChannelTalkList();
};
