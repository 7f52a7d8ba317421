// How a device that analyses what it sees works as a whole: its type, modes and overlays.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_modes.h"

class CJosnAtmSsbMode : public CF5Setting<int32_t> {
  public:
    CJosnAtmSsbMode();
};

class CJosnLogMode : public CF5Setting<int32_t> {
  public:
    CJosnLogMode();
};

class CJosnPrerecord : public CF5Setting<PRERECORD_CFG> {
  public:
    CJosnPrerecord();
};

class CJsonChannelModeSet : public CF5Setting<QVNET_IVA_CHANNEL_MODE> {
  public:
    CJsonChannelModeSet();
};

class CJosnVideoMode : public CF5Setting<VIDEOMODE_CFG> {
  public:
    CJosnVideoMode();
};

class CJosnArithMeticDebug : public CF5Setting<ARITHMETIC_DEBUG_CFG> {
  public:
    CJosnArithMeticDebug();
};

class CJson485Overlay : public CF5Setting<QVNET_IVA_485_OVERLAY> {
  public:
    CJson485Overlay();
};

class CJosnSimulateAlarm : public CF5Setting<SIMULATEALARM_INFO> {
  public:
    CJosnSimulateAlarm();
};
