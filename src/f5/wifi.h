// The Wi-Fi of a device.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/wifi.h"

class CJosnWifiEnable : public CF5Setting<WIFI_ENABLE_CFG> {
  public:
    CJosnWifiEnable();
};

// Whether the device connects by itself.
class CJosnWifiConnectionType : public CF5Setting<WIFI_ENABLE_CFG> {
  public:
    CJosnWifiConnectionType();
};

class CJosnWifiCfg : public CF5Setting<WIFI_CONFIG_INFO> {
  public:
    CJosnWifiCfg();
};

// The networks that the device sees.
class CJosnWifiNetWork : public CF5Setting<WIFI_NETWORK_LIST> {
  public:
    CJosnWifiNetWork();
};
