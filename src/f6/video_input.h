// The table "VideoInOptions" of one channel.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_video_input.h"

class CF6JsonVideoin : public CF6Setting<VIDEO_IN_OPTIONS_CFG> {
  public:
    CF6JsonVideoin();

    bool ChangeTable(CJsonRef params) const;
};
