// Devices that record for each card that is inserted: cards, recording times, and their upgrade.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/card_recording.h"

class CJsonCardOverlay : public CF5Setting<QVNET_CARD_OVERLAY> {
  public:
    CJsonCardOverlay();
};
