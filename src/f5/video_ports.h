// Devices that play files on their HDMI output and take video from SDI inputs.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/video_ports.h"

class CJsonHdmiPlayTime : public CF5Setting<QVNET_HDMI_PLAY_TIME> {
  public:
    CJsonHdmiPlayTime();
};

class CJsonHdmiPlay : public CF5Setting<QVNET_HDMI_FORCE_PLAY> {
  public:
    CJsonHdmiPlay();
};

class CJsonHdmiProgress : public CF5Setting<QVNET_HDMI_PLAY_PROGRESS> {
  public:
    CJsonHdmiProgress();
};

class CJsonSdiInfo : public CF5Setting<QVNET_SDI_STATE> {
  public:
    CJsonSdiInfo();
};
