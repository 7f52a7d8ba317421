// What an alarm of the video analytics sets off, and when it is armed.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_linkage.h"

// Its name depends on the scene and comes from the caller.
class CJosnAlarmConfig : public CF5Setting<ALARMASSC_CFG> {
  public:
    CJosnAlarmConfig();
};

class CJosnGPIAssc : public CF5Setting<ATM_GPI_ALARMASSC_CFG> {
  public:
    CJosnGPIAssc();
};

// The name comes from the caller, too.
class CJsonAlarmWorkSheet : public CF5Setting<ALARMWORKSHEET_CFG> {
  public:
    CJsonAlarmWorkSheet();
};

class CJsonAudioWorkSheet : public CF5Setting<ATM_AUDIOWORKSHEET_CFG> {
  public:
    CJsonAudioWorkSheet();
};
