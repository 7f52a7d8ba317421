// What a device has switched on, and how it is reached.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/network_access.h"

// The features that the device has switched on.
class CJosnDevEnable : public CF5Setting<DEVICE_ENABLE_INFO> {
  public:
    CJosnDevEnable();
};

// The servers with which the device registers by itself.
class CJsonRevLinkConfig : public CF5Setting<REGSERVER_CONFIG> {
  public:
    CJsonRevLinkConfig();
};

class CJosnIPFilter : public CF5Setting<NET_IP_FILTER_CFG> {
  public:
    CJosnIPFilter();
};

class CJosnUpnpState : public CF5Setting<UPNP_STATE_INFO> {
  public:
    CJosnUpnpState();
};

class CJosnRtspCfg : public CF5Setting<RTSP_URL_INFO> {
  public:
    CJosnRtspCfg();
};
