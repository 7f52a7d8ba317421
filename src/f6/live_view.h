// Live views of an F6 device: the "devVideoInput" methods. A view is set up, played, stopped and torn down.
#pragma once

#include "f6/f6_message.h"

struct DEV_VIDEO_INPUT_SETUP {
    int32_t nChannel;  // of a combined view its group
    int32_t nStreamType;
    int32_t nTransport;  // 0 TCP, 1 UDP, 2 multicast
    int32_t nSceneMode;  // the pictures of a combined view, else 0
    int32_t nScreen;     // -1 for none
};

struct CF6VideoSession {
    int32_t nSessionId;
};

// "devVideoInput.setup"
class CF6JsonSetup : public CF6Message<DEV_VIDEO_INPUT_SETUP, CF6VideoSession> {
  public:
    CF6JsonSetup();
};

// The three other methods differ by their names only.
class CF6JsonVideoSession : public CF6Message<CF6VideoSession, CF6None> {
  public:
    CF6JsonVideoSession();
};
using CF6JsonPlay = CF6JsonVideoSession;      // "devVideoInput.play"
using CF6JsonStop = CF6JsonVideoSession;      // "devVideoInput.stop"
using CF6JsonTeardown = CF6JsonVideoSession;  // "devVideoInput.teardown"
