// The tables "EventHandlerGroup" and "ShortMessage".
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_event_groups.h"

class CF6JsonEventGroupCfg : public CF6Setting<EVENT_GROUP_CFG> {
  public:
    CF6JsonEventGroupCfg();
};

class CF6JsonShortMsgCfg : public CF6Setting<SHORT_MSG_CFG> {
  public:
    CF6JsonShortMsgCfg();
};
