// The network cards of a recorder.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/network_cards.h"

class CJosnNetCardMode : public CF5Setting<NET_CARD_MODE_CFG> {
  public:
    CJosnNetCardMode();
};

class CJsonNetCardIPInfo : public CF5Setting<NET_CARD_IP_LIST> {
  public:
    CJsonNetCardIPInfo();
};
