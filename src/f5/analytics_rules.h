// Video analytics of a perimeter (BZS): thresholds, and the lines and areas that raise alarms.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_rules.h"

class CJosnBZSAlgorithm : public CF5Setting<QVNET_IVA_BZS_ALGORITHM> {
  public:
    CJosnBZSAlgorithm();
};

class CJosnBZSOneLineRule : public CF5Setting<QVNET_IVA_BZS_ONE_LINE_ALARM_RULE> {
  public:
    CJosnBZSOneLineRule();
};

class CJosnBZSTwoLineRule : public CF5Setting<QVNET_IVA_BZS_TWO_LINE_ALARM_RULE> {
  public:
    CJosnBZSTwoLineRule();
};

class CJosnBZSAreaRule : public CF5Setting<QVNET_IVA_BZS_AREA_ALARM_RULE> {
  public:
    CJosnBZSAreaRule();
};

class CJosnBackgroundUpdate : public CF5Setting<QVNET_IVA_BACKGROUND_UPDATE> {
  public:
    CJosnBackgroundUpdate();
};
