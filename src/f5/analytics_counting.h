// Video analytics that count the people who cross a line.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_counting.h"

class CJosnStaffCountConfig : public CF5Setting<QVNET_IVA_STAFF_COUNT> {
  public:
    CJosnStaffCountConfig();
};
