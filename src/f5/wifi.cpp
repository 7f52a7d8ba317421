#include "f5/wifi.h"

static_assert(sizeof(WIFI_ENABLE_CFG) == 24);
static_assert(sizeof(WIFI_CONFIG_INFO) == 272);
static_assert(sizeof(WIFI_NETWORK_INFO) == 92);
static_assert(sizeof(WIFI_NETWORK_LIST) == 1848);

namespace {

JSON_TABLE(WifiEnable, WIFI_ENABLE_CFG) = {
    FIELD(nSize),
    FIELD(nCmd),
};

JSON_TABLE(WifiCfg, WIFI_CONFIG_INFO) = {
    FIELD(nSize),      FIELD(ifname).Full(),   FIELD(ssid).Full(),       FIELD(nJfs),         FIELD(nKeyType),
    FIELD(psk).Full(), FIELD(protocol).Full(), FIELD(encryption).Full(), FIELD(nWepTxKeyidx), FIELD(wepKey).Full(),
};

JSON_TABLE(WifiNetwork, WIFI_NETWORK_INFO) = {
    FIELD(macAddr).Full(), FIELD(nFreq), FIELD(nChannel), FIELD(nSignalLevel), FIELD(nFlags), FIELD(ssid).Full(),
};

JSON_TABLE(WifiNetworks, WIFI_NETWORK_LIST) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(info, nValidNum).Of<WifiNetwork>(),
};

}  // namespace

CJosnWifiEnable::CJosnWifiEnable() : CF5Setting("WIFI_ENABLE", kTable<WifiEnable>) {}
CJosnWifiConnectionType::CJosnWifiConnectionType() : CF5Setting("WIFI_AUTO", kTable<WifiEnable>) {}
CJosnWifiCfg::CJosnWifiCfg() : CF5Setting("WIFI_CONFIG", kTable<WifiCfg>) {}
CJosnWifiNetWork::CJosnWifiNetWork() : CF5Setting("WIFI_NETWORK", {.reply = kTable<WifiNetworks>}) {}
