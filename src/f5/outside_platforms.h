// The platforms that a device reports to: a GB/T 28181 video platform, an alarm centre, a centre for snapshots.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/outside_platforms.h"

class CJosnOxaGbCfg : public CF5Setting<OXA_GB_CFG> {
  public:
    CJosnOxaGbCfg();
};

class CJosnMorvitCfg : public CF5Setting<MORVIT_NET_CFG> {
  public:
    CJosnMorvitCfg();
};

class CJosnBrelCfg : public CF5Setting<BREL_SNAP_CFG> {
  public:
    CJosnBrelCfg();
};

// A command by the name of the setting.
class CJosnBrelUpload : public CF5Setting<BREL_UPLOAD_CMD> {
  public:
    CJosnBrelUpload();
};
