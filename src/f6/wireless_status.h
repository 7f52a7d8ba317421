// The wireless networks around a device, its mobile link and its P2P service.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_network.h"

struct WIRELESS_3G_STATE {
    int32_t bActivate;
    int32_t bEnable;
};

// "netApp.scanWLanDevices"
class CF6ScanWifiNetwork : public CF6Message<CF6None, WLAN_DEVICE_LIST> {
  public:
    CF6ScanWifiNetwork();
};

// "netApp.getDialInfo"
class CF6NetDailInfo : public CF6Message<CF6None, DIAL_INFO> {
  public:
    explicit CF6NetDailInfo(const char* szInterface);
};

// "netApp.getMobileRSSI". The device tells the signal of all its networks, of which one is read.
class CF6MobileRSSI : public CF6Message<CF6None, MOBILE_RSSI_INFO> {
  public:
    CF6MobileRSSI(const char* szInterface, const char* szNetwork);
    using CF6Message::ParseJson;
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

  private:
    const char* m_szKey;
};

// "configManager.getConfig" of the table "Wireless"
class CF6GetWireless : public CF6Setting<WIRELESS_3G_STATE> {
  public:
    CF6GetWireless();
};

// "P2PCon.getState"
class CF6DevP2PState : public CF6Message<CF6None, P2P_STATE_INFO> {
  public:
    CF6DevP2PState();
};
