// An operation that a recorder passes on to a camera.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/front_end_operate.h"

class CJsonFrontEndOperate : public CF5Setting<QVNET_FRONT_END_OPERATE> {
  public:
    CJsonFrontEndOperate();
};
