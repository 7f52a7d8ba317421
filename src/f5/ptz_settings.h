// The settings of a pan-tilt-zoom camera: how it is controlled, its presets and tours.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/ptz_settings.h"

class CJosnPtzControl : public CF5Setting<PTZ_CONTROL_CFG> {
  public:
    CJosnPtzControl();
};

class CJsonPtzCofig : public CF5Setting<PTZ_CONFIG_INFO> {
  public:
    CJsonPtzCofig();
};

class CJsonPtzSimulationCtrl : public CF5Setting<PTZ_SIMULATION_CFG> {
  public:
    CJsonPtzSimulationCtrl();
};
