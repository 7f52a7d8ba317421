#include "f6/wireless_status.h"

#include "runtime/text.h"

static_assert(sizeof(WLAN_DEVICE_LIST) == 14568);
static_assert(sizeof(DIAL_INFO) == 1592);
static_assert(sizeof(MOBILE_RSSI_INFO) == 260);
static_assert(sizeof(P2P_STATE_INFO) == 264);

namespace {

// --- Wi-Fi

JSON_TABLE(Network, WLAN_DEVICE_INFO) = {
    FIELD_AS("SSID", szSSID),
    FIELD_AS("BSSID", szBSSID),
    FIELD_AS("ApConnected", nApConnected),
    FIELD_AS("ApMaxBitRate", nApMaxBitRate),
    FIELD_AS("AuthMode", nAuthMode),
    FIELD_AS("LinkMode", nLinkMode),
    FIELD_AS("EncrAlgr", nEncrAlgr),
    FIELD_AS("LinkQuality", nLinkQuality),
    FIELD_AS("RSSIQuality", nRSSIQuality),
    FIELD_AS("ApNetWorkType", nApNetWorkType),
};

JSON_TABLE(Networks, WLAN_DEVICE_LIST) = {
    NeedsArray("params.wlanDevice"),
    LIST_AS("params.wlanDevice", stNetwork, nCount).Of<Network>().KeepsPlaces(),
};

// --- The mobile link

constexpr size_t kLongestInterface = 63;
constexpr CJsonWord kServices[] = {{"NoService", 1}, {"NormalService", 2}};
constexpr CJsonWord kCalibrations[] = {{"Calibrated", 1}, {"Uncalibrated", 2}};

JSON_TABLE(Dial, DIAL_INFO) = {
    NeedsObject("params"),
    FIELD_AS("params.IPAddress", szIPAddress),
    FIELD_AS("params.SubnetMask", szSubnetMask),
    FIELD_AS("params.DefaultGateway", szDefaultGateway),
    FIELD_AS("params.Vendor", szVendor),
    FIELD_AS("params.Network", szNetwork),
    FIELD_AS("params.ICCID", szICCID),
    FIELD_AS("params.IMEI", szIMEI),
    FIELD_AS("params.NetServiceStatus", nServiceStatus).Words(kServices),
    FIELD_AS("params.Calebration", nCalibration).Words(kCalibrations),
};

JSON_TABLE(Wireless, WIRELESS_3G_STATE) = {
    FIELD_AS("table.3G.Activate", bActivate).Truth(),
    FIELD_AS("table.3G.Enable", bEnable).Truth(),
};

JSON_TABLE(Signal, MOBILE_RSSI_INFO) = {
    NeedsObject("params"),
};

// What the answer calls a network; null for one that isn't known.
const char* GetNetworkKey(std::string_view strNetwork) {
    for (const char* szKey : {"TD-SCDMA", "WCDMA", "CDMA1x", "EDGE"}) {
        if (strNetwork == szKey) return szKey;
    }
    return strNetwork == "TD_LTE" ? "TD-LTE" : nullptr;
}

// --- P2P

constexpr CJsonWord kP2PStates[] = {{"Online", 1}, {"Unline", 2}};

void ReadUpload(CJsonView value, int32_t& nUpload) {
    const std::string strWord = value.Or("");
    nUpload = strWord == "OK" ? 1 : strWord == "Fail" ? 2 : 0;
}

JSON_TABLE(P2PState, P2P_STATE_INFO) = {
    NeedsObject("params"),
    FIELD_AS("params.State", nState).Words(kP2PStates),
    PRESET(nIMEIUpload, 1),
    FIELD_AS("params.IMEIUpLoad", nIMEIUpload).By<ReadUpload, nullptr>(),
};

}  // namespace

CF6ScanWifiNetwork::CF6ScanWifiNetwork() : CF6Message({.reply = kTable<Networks>}) {}

CF6NetDailInfo::CF6NetDailInfo(const char* szInterface) : CF6Message({.reply = kTable<Dial>}) {
    Member("params.Name") = FieldText(szInterface, kLongestInterface);
}

CF6MobileRSSI::CF6MobileRSSI(const char* szInterface, const char* szNetwork)
    : CF6Message({.reply = kTable<Signal>}), m_szKey(GetNetworkKey(FieldText(szNetwork, 127))) {
    Member("params.Name") = FieldText(szInterface, kLongestInterface);
}

bool CF6MobileRSSI::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    if (!CF6Message::ParseJson(strReply, out, nOutLength)) return false;
    CJson reply;
    if (m_szKey && reply.Parse(strReply)) {
        reply.View()["params"][m_szKey].Get(reinterpret_cast<MOBILE_RSSI_INFO*>(out.data())->nRSSI);
    }
    return true;
}

CF6GetWireless::CF6GetWireless() : CF6Setting({"Wireless", kTable<Wireless>}) {}

CF6DevP2PState::CF6DevP2PState() : CF6Message({.reply = kTable<P2PState>}) {}
