// The network channels of a recorder.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/nvr_channels.h"

// How the recorder reaches its cameras. Both are one setting, for structures of different sizes.
class CJosnNVRConfigNet : public CF5Setting<QVNET_NVR_NET_CONFIG> {
  public:
    CJosnNVRConfigNet();
};
class CJosnNVRConfigNetEx : public CF5Setting<QVNET_NVR_NET_CONFIG_EX> {
  public:
    CJosnNVRConfigNetEx();
};

class CJosnNVRChn : public CF5Setting<QVNET_NVR_CHANNEL_INFO> {
  public:
    CJosnNVRChn();
};

// Asks about the camera that the structure names.
class CJosnNVRCurChnInfo : public CF5Setting<QVNET_NVR_CUR_CHANNEL_INFO> {
  public:
    CJosnNVRCurChnInfo();
};

// The same for one that the recorder has found.
class CJsonNvrMixedDevCfg : public CF5Setting<QVNET_NVR_SEARCHED_DEV_IP> {
  public:
    CJsonNvrMixedDevCfg();
};

class CJsonProtocolSort : public CF5Setting<QVNET_NVR_PROTOCOL_SORT> {
  public:
    CJsonProtocolSort();
};

class CJosnNVRChannelMode : public CF5Setting<QVNET_NVR_CHANNEL_MODE> {
  public:
    CJosnNVRChannelMode();
};

class CJosnNVRChannelState : public CF5Setting<QVNET_NVR_NET_CHANNEL_STATE> {
  public:
    CJosnNVRChannelState();
};
