// Video analytics of bank halls and cash machines.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_scenes.h"

// On writing, the whole picture takes the place of the first region in the struct.
class CJosnBZSBasicSet : public CF5Setting<QVNET_IVA_BZS_BASIC_SET> {
  public:
    CJosnBZSBasicSet();
};

class CJosnAtmAlarmEnable : public CF5Setting<QVNET_IVA_ALARM_ENABLE> {
  public:
    CJosnAtmAlarmEnable();
};

// Each transform matrix travels as one number: reading fills all nine elements with it, writing
// sends the last.
class CJosnSSBHallFunc : public CF5Setting<QVNET_IVA_SSB_HALL_FUNC> {
  public:
    CJosnSSBHallFunc();
};

class CJosnSSBHallAbnormal : public CF5Setting<QVNET_IVA_SSB_HALL_ABNORMAL> {
  public:
    CJosnSSBHallAbnormal();
};

class CJosnSSBCameraAbnormal : public CF5Setting<QVNET_IVA_CAMERA_ABNORMAL> {
  public:
    CJosnSSBCameraAbnormal();
};

// Differs from CJosnSSBCameraAbnormal in the setting's name only.
class CJosnBZSCameraAbnormal : public CF5Setting<QVNET_IVA_CAMERA_ABNORMAL> {
  public:
    CJosnBZSCameraAbnormal();
};

class CJosnSSBRoomFunc : public CF5Setting<QVNET_IVA_SSB_ROOM_FUNC> {
  public:
    CJosnSSBRoomFunc();
};
