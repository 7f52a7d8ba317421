// A fixed camera that steers a moving one. Both methods take the fixed camera's channel.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/ptz.h"

// "ptz.linkGetBindInfo"
class CF6JsonPtzLinkBind : public CF6Message<CF6None, PTZ_LINK_BIND_INFO> {
  public:
    CF6JsonPtzLinkBind();
};

// "ptz.linkMove"
class CF6JsonPtzLinkMove : public CF6Message<PTZ_LINK_MOVE_INFO, CF6None> {
  public:
    CF6JsonPtzLinkMove();
};
