// What the channels of a device are doing: recording and streaming.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/channel_states.h"

class CJsonChannelRecordState : public CF5Setting<CHANNEL_RECORD_STATE_INFO> {
  public:
    CJsonChannelRecordState();
};

class JsonChannelStreamState : public CF5Setting<CHANNEL_STREAM_STATE_CFG> {
  public:
    JsonChannelStreamState();
};
