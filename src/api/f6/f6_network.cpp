#include "qvnet/f6_network.h"

#include "api/f6/f6_exports.h"
#include "f6/wireless_status.h"

int32_t QVNET_F6_GetScanWifiNetwork(int32_t lLoginID, WLAN_DEVICE_LIST* pList) {
    constexpr uint32_t kWaitMs = 3000;
    if (lLoginID < 0 || !pList) return ToResult(QVNET_ERROR_PARAMETER);
    *pList = {};
    return WithF6(lLoginID,
                  [&] { return ReadF6(lLoginID, CF6ScanWifiNetwork(), "netApp.scanWLanDevices", pList, kWaitMs); });
}

int32_t QVNET_GetNetDailInfo(int32_t lLoginID, const char* szInterface, DIAL_INFO* pInfo, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!HasText(szInterface)) return ToResult(QVNET_ERROR_PARAMETER);
        return ReadF6(lLoginID, CF6NetDailInfo(szInterface), "netApp.getDialInfo", pInfo, nWait);
    });
}

int32_t QVNET_GetDialStatus(int32_t lLoginID, const char* szInterface, int32_t* pnState, uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!HasText(szInterface) || !pnState) return ToResult(QVNET_ERROR_PARAMETER);
        DIAL_INFO info;
        if (!ReadF6(lLoginID, CF6NetDailInfo(szInterface), "netApp.getDialInfo", &info, nWait)) return 0;
        if (HasText(info.szIPAddress)) {
            *pnState = QVNET_DIAL_CONNECTED;
            return 1;
        }
        WIRELESS_3G_STATE wireless;
        if (!ReadF6(lLoginID, CF6GetWireless(), "configManager.getConfig", &wireless, nWait)) return 0;
        *pnState = wireless.bActivate ? QVNET_DIAL_ACTIVE : QVNET_DIAL_INACTIVE;
        return 1;
    });
}

int32_t QVNET_GetMobileRSSI(int32_t lLoginID, const char* szInterface, const char* szNetwork, MOBILE_RSSI_INFO* pInfo,
                            uint32_t nWait) {
    return WithF6(lLoginID, [&] {
        if (!HasText(szInterface) || !HasText(szNetwork)) return ToResult(QVNET_ERROR_PARAMETER);
        return ReadF6(lLoginID, CF6MobileRSSI(szInterface, szNetwork), "netApp.getMobileRSSI", pInfo, nWait);
    });
}

int32_t QVNET_GetDevP2PState(int32_t lLoginID, P2P_STATE_INFO* pState, uint32_t nWait) {
    return WithF6(lLoginID, [&] { return ReadF6(lLoginID, CF6DevP2PState(), "P2PCon.getState", pState, nWait); });
}
