// Video analytics of a cash machine: where faces and activity are looked for, and how.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_atm.h"

class CJosnATMAlarmAreaFace : public CF5Setting<ATM_ALARMAREA_FACE_CFG> {
  public:
    CJosnATMAlarmAreaFace();
};

class CJosnATMAlarmArea : public CF5Setting<ATM_ALARMAREA_CFG> {
  public:
    CJosnATMAlarmArea();
};

// Leaves one of each run of equal corners in the areas that are in use. Devices get no others.
void DropRepeatedPoints(ATM_ALARMAREA_CFG& config);

class CJosnATMParm : public CF5Setting<ATM_PARAM_CFG> {
  public:
    CJosnATMParm();
};

class CJosnVideoColor : public CF5Setting<VIDEO_COLOR_CFG> {
  public:
    CJosnVideoColor();
};

class CJosnATMArnomalFace : public CF5Setting<ATM_ARNORMAL_FACE_CFG> {
  public:
    CJosnATMArnomalFace();
};
