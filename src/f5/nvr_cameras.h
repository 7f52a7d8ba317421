// What a recorder knows of the cameras on its network channels: formats, rights, PTZ ranges, alarms and pictures.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/nvr_cameras.h"

class CJosnNetChCaptureOption : public CF5Setting<QVNET_NVR_CAPTURE_OPTION> {
  public:
    CJosnNetChCaptureOption();
};

class CJosnNetChCaptureFormat : public CF5Setting<QVNET_NVR_CAPTURE_FORMAT> {
  public:
    CJosnNetChCaptureFormat();
};

class CJosnNetChPrivileges : public CF5Setting<QVNET_NVR_CHANNEL_PRIVILEGES> {
  public:
    CJosnNetChPrivileges();
};

class CJosnNVRPtzParam : public CF5Setting<QVNET_NVR_PTZ_PARAM> {
  public:
    CJosnNVRPtzParam();
};

class CJosnNetChExternalAlarm : public CF5Setting<QVNET_NVR_EXTERNAL_ALARM> {
  public:
    CJosnNetChExternalAlarm();
};

class CJosnNetChSnap : public CF5Setting<QVNET_NVR_CHANNEL_SNAP> {
  public:
    CJosnNetChSnap();
};

class CJosnVideoParam : public CF5Setting<QVNET_NVR_VIDEO_PARAM> {
  public:
    CJosnVideoParam();
};
