// Settings that are a structure and a JSON text, from the exported functions to the device and back.
#include <cstring>
#include <functional>
#include <memory>

#include "api/api_test.h"
#include "simulator/test_texts.h"

namespace {

class F5SettingsTest : public ApiTest {
  protected:
    using Parameters = CSimulatedDevice::F5Parameters;

    // The device has the text. What is read from it and written back is the same text; when a field is changed it comes
    // back changed, and nothing else with it.
    template <class T>
    void RoundTrip(const char* szName, const Parameters& parameters, const std::string& strBody,
                   const std::function<int32_t(int32_t, T*)>& get, const std::function<int32_t(int32_t, const T*)>& set,
                   const std::function<int32_t&(T&)>& field) {
        SCOPED_TRACE(szName);
        CJson body;
        ASSERT_TRUE(body.Parse(strBody));
        m_device.SetF5(szName, strBody, parameters);
        const auto structures = std::make_unique<T[]>(2);
        T& config = structures[0];
        std::memset(&config, 0x55, sizeof(T));
        EXPECT_EQ(get(m_lLoginID, &config), 1);
        EXPECT_EQ(set(m_lLoginID, &config), 1);
        EXPECT_EQ(m_device.GetF5(szName, parameters).ToText(), body.ToText());

        field(config) += 1;
        EXPECT_EQ(set(m_lLoginID, &config), 1);
        EXPECT_EQ(get(m_lLoginID, &structures[1]), 1);
        EXPECT_EQ(std::memcmp(&config, &structures[1], sizeof(T)), 0);
    }
    // Of an analytics setting on channel 2.
    template <class T, class Get, class Set>
    void RoundTripOnChannel(const char* szName, const std::string& strBody, Get get, Set set, int32_t T::*pField) {
        RoundTrip<T>(
            szName, {{"Channel", 2}}, strBody, [get](int32_t lID, T* p) { return get(lID, p, 2); },
            [set](int32_t lID, const T* p) { return set(lID, p, 2); }, pField);
    }

    std::string GetLastRequest() const { return m_device.GetRequests(0xF5).back().GetJson()["Request"].ToText(); }

    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);
};

// 0 for a success.
uint32_t ErrorOf(int32_t nResult) {
    return nResult != 0 ? 0 : QVNET_GetLastError();
}

// --- Network

TEST_F(F5SettingsTest, Network) {
    RoundTrip<WIFI_ENABLE_CFG>("WIFI_ENABLE", {}, R"({"nSize":24,"nCmd":1})", QVNET_GetWifiEnable, QVNET_SetWifiEnable,
                               &WIFI_ENABLE_CFG::nCmd);
    RoundTrip<WIFI_ENABLE_CFG>("WIFI_AUTO", {}, R"({"nSize":24,"nCmd":2})", QVNET_GetWifiConnType,
                               QVNET_SetWifiConnType, &WIFI_ENABLE_CFG::nCmd);
    RoundTrip<WIFI_CONFIG_INFO>(
        "WIFI_CONFIG", {},
        R"({"nSize":272,"ifname":"wlan0","ssid":"Hall","nJfs":1,"nKeyType":2,"psk":"word","protocol":"WPA",)"
        R"("encryption":"CCMP","nWepTxKeyidx":3,"wepKey":"key"})",
        QVNET_GetWifiCfg, QVNET_SetWifiCfg, &WIFI_CONFIG_INFO::nKeyType);
    RoundTrip<NET_CARD_MODE_CFG>("NET_CARD_MODE", {}, R"({"nSize":24,"nMode":3})", QVNET_GetNetCardMode,
                                 QVNET_SetNetCardMode, &NET_CARD_MODE_CFG::nMode);

    m_device.SetF5("WIFI_NETWORK", R"({"nValidNum":1,"info":[{"ssid":"Hall"}]})");
    WIFI_NETWORK_LIST networks;
    EXPECT_EQ(QVNET_ScanWifiNetwork(m_lLoginID, &networks), 1);
    EXPECT_STREQ(networks.info[0].ssid, "Hall");

    DDNS_REGISTER_CFG account{};
    account.dwId = 5;
    EXPECT_EQ(QVNET_DdnsRegister(m_lLoginID, &account), 1);
    EXPECT_EQ(m_device.GetF5("DDNS_REGISTER").View()["struDdnsServer"]["dwId"].Or(0), 5);
    m_device.SetF5("DDNS_STATE", R"({"nState":[4]})");
    DDNS_STATE_INFO state;
    EXPECT_EQ(QVNET_GetDdnsState(m_lLoginID, &state), 1);
    EXPECT_EQ(state.nState[0], 4);
}

// --- Analytics

const std::string kSections = R"("sec":)" + ListOf(7, ListOf(6, R"({"star":30615,"end":86399,"en":2147483648})"));

TEST_F(F5SettingsTest, AnalyticsLinkage) {
    const std::string strLinkage =
        R"("size":36,"bVoice":1,"bAlarmOutEn":2,"dwAlarmOut":3,"iAOLatch":4,"iRecLatch":5,"asschn":[6,7,8,255])";
    RoundTrip<ALARMASSC_CFG>(
        "SSB1_ALARMASSC", {{"Channel", 2}, {"alarmType", 72}}, "{" + strLinkage + R"(,"bFtp":9,"bMail":10})",
        [](int32_t lID, auto* p) { return QVNET_IVA_GetAlarmAssc(lID, 72, p, 2); },
        [](int32_t lID, auto* p) { return QVNET_IVA_SetAlarmAssc(lID, 72, p, 2); }, &ALARMASSC_CFG::bMail);
    RoundTrip<ALARMWORKSHEET_CFG>(
        "FACE_ALARMWORKSHEET", {{"alarmType", 131}}, "{" + kSections + "}",
        [](int32_t lID, auto* p) { return QVNET_IVA_GetWorkSheet(lID, 131, p, -1); },
        [](int32_t lID, auto* p) { return QVNET_IVA_SetWorkSheet(lID, 131, p, -1); },
        [](auto& config) -> int32_t& { return config.sec[6][5].startHour; });
    RoundTrip<ATM_AUDIOWORKSHEET_CFG>(
        "ATM_AUDIOWORKSHEET", {{"Channel", 0}, {"alarmType", 1}}, R"({"iInterval":7,)" + kSections + "}",
        [](int32_t lID, auto* p) { return QVNET_IVA_GetAudioWorkSheet(lID, 1, p, 0); },
        [](int32_t lID, auto* p) { return QVNET_IVA_SetAudioWorkSheet(lID, 1, p, 0); },
        &ATM_AUDIOWORKSHEET_CFG::iInterval);
    RoundTripOnChannel("ATM_GPI_ALARMASSC", R"({"enable":1,"polarity":2,"assc":{)" + strLinkage + "}}",
                       QVNET_IVA_GetGpiAssc, QVNET_IVA_SetGpiAssc, &ATM_GPI_ALARMASSC_CFG::polarity);
    RoundTrip<ALARMWORKSHEET_CFG>(
        "ATM_GPI_ALARMWORKSHEET", {{"Channel", 2}}, "{" + kSections + "}",
        [](int32_t lID, auto* p) { return QVNET_IVA_GetGpiWorkSheet(lID, p, 2); },
        [](int32_t lID, auto* p) { return QVNET_IVA_SetGpiWorkSheet(lID, p, 2); },
        [](auto& config) -> int32_t& { return config.sec[0][0].startSecond; });
}

TEST_F(F5SettingsTest, EachAlarmTypeBelongsToAScene) {
    const std::pair<int32_t, const char*> cases[] = {
        {0, "ATM1"},   {51, "PLATEID"}, {52, "ATM1"},  {60, "ATM1"},  {61, "HDCT"},  {63, "HDCT"}, {64, "ATM1"},
        {70, "ATM1"},  {71, "SSB1"},    {83, "SSB1"},  {84, "ATM1"},  {100, "ATM1"}, {101, "BZS"}, {114, "BZS"},
        {115, "ATM1"}, {130, "ATM1"},   {131, "FACE"}, {133, "FACE"}, {134, "ATM1"}};
    const ALARMASSC_CFG config{};
    for (const auto& [nType, szScene] : cases) {
        EXPECT_EQ(QVNET_IVA_SetAlarmAssc(m_lLoginID, nType, &config, 0), 1);
        EXPECT_EQ(GetLastRequest(), R"({"Channel":0,"Name":")" + std::string(szScene) +
                                        R"(_ALARMASSC","OperateType":"SetConfig","alarmType":)" +
                                        std::to_string(nType) + "}\n");
    }
}

TEST_F(F5SettingsTest, AnalyticsScenes) {
    const std::string strAreas = R"([{"point":[0,23003136,23003423,287],"pointNum":4,"regionType":30})" + [] {
        std::string strMore;
        for (int i = 1; i < 10; ++i)
            strMore += R"(,{"point":[4294967295,)" + std::to_string(i) + R"(],"pointNum":2,"regionType":5})";
        return strMore + "]";
    }();
    const std::string strPicture = R"("nSize":1,"nWidth":2,"nHeight":3,"nForegroundTh":4,"nObjHeight":5,)"
                                   R"("bImgTransform":6,"fTransformParam":0.5,"fTransformParamInv":-2.0,)";
    const std::string strBasicSet =
        "{" + strPicture + R"("pPolygonNoProc":{"size":7,"areaNum":3,"detectArea":)" + strAreas + "}}";
    RoundTrip<QVNET_IVA_BZS_BASIC_SET>("BZS_INITPARAM", {}, strBasicSet, QVNET_IVA_GetBZSBasicSet,
                                       QVNET_IVA_SetBZSBasicSet, &QVNET_IVA_BZS_BASIC_SET::nWidth);
    RoundTripOnChannel("BZS_INITPARAM", strBasicSet, QVNET_IVA_GetBZSBasicSetV2, QVNET_IVA_SetBZSBasicSetV2,
                       &QVNET_IVA_BZS_BASIC_SET::nHeight);

    const std::string strPolygons = R"("PolygonNoProc":{"size":7,"areaNum":10,"detectArea":)" + strAreas + "}";
    RoundTripOnChannel("SSB1_HALLFUNC", "{" + strPicture + strPolygons + "}", QVNET_IVA_GetSSBHallFunc,
                       QVNET_IVA_SetSSBHallFunc, &QVNET_IVA_SSB_HALL_FUNC::bImgTransform);
    RoundTripOnChannel("SSB1_ROOMPARAM",
                       R"({"nSize":1,"nThFg":2,"nThArea":3,"nWarningInterval":4,"nNoProcess":5,)" + strPolygons + "}",
                       QVNET_IVA_GetSSBRoomFunc, QVNET_IVA_SetSSBRoomFunc, &QVNET_IVA_SSB_ROOM_FUNC::nNoProcess);
    RoundTripOnChannel(
        "SBB1_ABNORMALPARAM",
        R"({"nSize":1,"nCmd":2,"nMinSizeWidthHeight":3,"nMaxRectArea":4,"nMinForegroundArea":5,"nThresholdTime":6,)"
        R"("nTotaolDisLingering":7,"nTotalStayingTime":8,"nTotalStayInterval":9,"nGatherNum":10,)"
        R"("nWarningInterval":11,"nTotalMultiPeoTime":12,"nTotalFellTime":13,"nStatAtmSideTime":14,)"
        R"("nIntervalAlarm":15,"nInForbiddenAreaTime":16,"nTotalFightingTime":17,"nIntervalFighting":18,)"
        R"("nFightThInFrame":19,"nFightThInFramePixel":20,"bBottomRule":21,"bHeightChangeRule":22,)"
        R"("nFrameGrayChangeTh":23,"bUnused":-24})",
        QVNET_IVA_GetSSBHallAbnormal, QVNET_IVA_SetSSBHallAbnormal, &QVNET_IVA_SSB_HALL_ABNORMAL::bUnused);
    RoundTripOnChannel("ALARM_ENABLE", R"({"size":16,"nType":2,"nSubType":3,"atmAlarmEnable":1})",
                       QVNET_IVA_GetAlarmEnable, QVNET_IVA_SetAlarmEnable, &QVNET_IVA_ALARM_ENABLE::nType);

    // The size comes back by another name.
    const char* const szCamera =
        R"({"size":0,"bDetectBright":2,"bDetectNoSignal":3,"bDetectBlock":4,"bDetectColor":5,"bDetectBlur":6,)"
        R"("bDetectNoise":7,"nBrightSensitivity":8,"nNoSignalSensitivity":9,"nBlockSensitivity":10,)"
        R"("nColorSensitivity":11,"nBlurSensitivity":12,"nNoiseSensitivity":13,"nAlarmDurationTh":14,"nBrightTh":15})";
    RoundTripOnChannel("SSB1_CAMEREABNORMAL", szCamera, QVNET_IVA_GetSSBCameraAbnormal, QVNET_IVA_SetSSBCameraAbnormal,
                       &QVNET_IVA_CAMERA_ABNORMAL::bDetectBlur);
    RoundTripOnChannel("BZS_CAMERAABNORMAL", szCamera, QVNET_IVA_GetBZSCameraAbnormalV2,
                       QVNET_IVA_SetBZSCameraAbnormalV2, &QVNET_IVA_CAMERA_ABNORMAL::bDetectBlur);
    RoundTrip<QVNET_IVA_CAMERA_ABNORMAL>("BZS_CAMERAABNORMAL", {}, szCamera, QVNET_IVA_GetBZSCameraAbnormal,
                                         QVNET_IVA_SetBZSCameraAbnormal, &QVNET_IVA_CAMERA_ABNORMAL::bDetectBlur);
}

// --- Recorders

constexpr char kCamera[] = R"({"protocol":3,"ip":"camera-with-a-long-name.example","Port":80,"UserName":"user",)"
                           R"("Password":"word","channel":1,"bEnable":1,"nNvrResolution":2,"bTimeEnable":3})";

TEST_F(F5SettingsTest, RecorderConfigurations) {
    RoundTrip<QVNET_NVR_NET_CONFIG>(
        "NVR_CONFIG_NET", {},
        R"({"nSize":14092,"nValidNum":32,"nMaxEncode":5,"NetConfig":)" + ListOf(32, kCamera) + "}",
        QVNET_NVR_GetNetConfig, [](int32_t lID, auto* p) { return QVNET_NVR_SetNetConfig(lID, *p); },
        [](auto& config) -> int32_t& { return config.NetConfig[31].Port; });
    // A full list is longer than most settings may be.
    RoundTrip<QVNET_NVR_NET_CONFIG_EX>("NVR_CONFIG_NET", {},
                                       R"({"nValidNum":1024,"NetConfig":)" + ListOf(1024, kCamera) + "}",
                                       QVNET_NVR_GetNetConfigEx, QVNET_NVR_SetNetConfigEx,
                                       [](auto& config) -> int32_t& { return config.NetConfig[1023].Port; });
    RoundTrip<QVNET_NVR_CHANNEL_MODE>(
        "NVR_CHANNEL_MODE", {},
        R"({"nSize":1292,"nMode":1,"nModeNum":2,"channelMode":)" +
            ListOf(2, R"({"nLocalD1Channel":1,"nLocalCIFChannel":2,"nLocal_960H_channels":3,"nLocal720PChannels":4,)"
                      R"("nLocal1080PChannels":5,"nLocal3MChannels":6,"nLocal5MChannels":7,"nPlayBackNum":8,)"
                      R"("nNetChannel":9,"nAbility":4294967295})") +
            "}",
        QVNET_Nvr_GetChannelMode, QVNET_Nvr_SetChannelMode, [](auto& config) -> int32_t& { return config.nModeNum; });
    RoundTrip<QVNET_NVR_SEARCHED_DEV_IP>(
        "NVR_MODIFY_SEARCHINFO", {},
        R"({"basicParam":{"protocol":3,"ip":"10.0.0.9","Port":80,"UserName":"user","Password":"word"},)"
        R"("netParam":{"ip":"10.0.0.9","subnetMask":"255.0.0.0","gateway":"10.0.0.1","primaryDNS":"10.0.0.2",)"
        R"("secondaryDNS":"10.0.0.3"}})",
        [](int32_t lID, auto* p) { return QVNET_GetSearchedOutDevIP(lID, p, 0); },
        [](int32_t lID, auto* p) { return QVNET_SetSearchedOutDevIP(lID, p, 0); },
        [](auto& config) -> int32_t& { return config.basicParam.Port; });
}

TEST_F(F5SettingsTest, RecorderInformation) {
    m_device.SetF5("NVR_GET_CHANN", R"({"nSize":16,"nLocalChn":4,"nMixChn":12,"nMixAlarmIn":8})");
    QVNET_NVR_CHANNEL_INFO channels;
    EXPECT_EQ(QVNET_NVR_GetChannelInfo(m_lLoginID, &channels), 1);
    EXPECT_EQ(channels.nMixAlarmIn, 8);
    m_device.SetF5("NVR_PROTOCOL_NAME", R"({"nSortCount":1,"nSortList":[3],"sortName":["Own"]})");
    QVNET_NVR_PROTOCOL_SORT protocols;
    EXPECT_EQ(QVNET_GetProtocolSort(m_lLoginID, &protocols), 1);
    EXPECT_STREQ(protocols.sortName[0], "Own");

    m_device.SetF5("NVR_CUR_CHANN_INFO",
                   R"({"nSize":460,"nChannelNum":7,"nError":-1,"configNetChN":)" + std::string(kCamera) + "}");
    QVNET_NVR_CUR_CHANNEL_INFO info{};
    SafeStrCopy(info.configNetChN.ip, std::string("10.0.0.9"));
    EXPECT_EQ(QVNET_NVR_GetCurNetChannelInfo(m_lLoginID, &info), 1);
    EXPECT_EQ(m_device.GetRequests("NVR_CUR_CHANN_INFO").back().GetJson()["configNetChN"]["ip"].Or(""), "10.0.0.9");
    EXPECT_EQ(info.nChannelNum, 7U);
    EXPECT_EQ(info.nError, -1);
    EXPECT_EQ(info.configNetChN.bTimeEnable, 3);
}

TEST_F(F5SettingsTest, StatesOfNetworkChannels) {
    CSimulatedDevice old({.features = {{"NewFs", 1}}});
    old.SetF5("NVR_CHANNEL_STATE",
              R"({"NetChnState":)" +
                  ListOf(1500, R"({"nChn":9,"nState":2,"nWith":1920,"nHeight":1080,"nFps":25,"nBitRate":4096})") + "}");
    const int32_t lOldID = LogIn(old);
    const auto states = std::make_unique<QVNET_NVR_NET_CHANNEL_STATE>();
    EXPECT_EQ(QVNET_GetNetChnState(lOldID, states.get()), 1);
    EXPECT_EQ(states->nNetChnNum, 1024);
    EXPECT_EQ(states->NetChnState[1023].nBitRate, 4096U);
    QVNET_NVR_CHANNEL_STATE some{};
    some.nSize = 77;
    EXPECT_EQ(QVNET_Nvr_GetNvrChnState(lOldID, &some), 1);
    EXPECT_EQ(some.nSize, 77);
    EXPECT_EQ(some.nNetChnNum, 32);
    EXPECT_EQ(some.NetChnState[31].nWith, 1920U);
    old.SetF5("NVR_CHANNEL_STATE", R"({"NetChnState":[{"nWith":7}]})");
    EXPECT_EQ(QVNET_Nvr_GetNvrChnState(lOldID, &some), 1);
    EXPECT_EQ(some.nNetChnNum, 1);
    EXPECT_EQ(some.NetChnState[1].nWith, 1920U);

    m_device.SetF6("netApp.getRemoteDeviceStatus", R"({"status":[{"Online":true},{"Error":"PwdFailed"}]})");
    EXPECT_EQ(QVNET_GetNetChnState(m_lLoginID, states.get()), 1);
    EXPECT_EQ(states->nNetChnNum, 2);
    EXPECT_EQ(states->NetChnState[1].nState, 7U);
    EXPECT_EQ(m_device.CountRequests("NVR_CHANNEL_STATE"), 0U);
}

// --- What fails

TEST_F(F5SettingsTest, Refusals) {
    ALARMASSC_CFG linkage{};
    ATM_GPI_ALARMASSC_CFG input{};
    QVNET_NVR_CHANNEL_STATE state{};
    state.nSize = 77;
    EXPECT_EQ(ErrorOf(QVNET_IVA_GetAlarmAssc(0, 72, &linkage, 0)), 0x80000004U);
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetAlarmAssc(0, 72, &linkage, 0)), 0x80000004U);
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetAlarmAssc(m_lLoginID, 72, nullptr, 0)), 0x80000007U);
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetGpiAssc(0, &input, 0)), 0xFFFFFFFFU);
    EXPECT_EQ(ErrorOf(QVNET_Nvr_GetNvrChnState(m_lLoginID, nullptr)), 0x80000007U);
    EXPECT_EQ(ErrorOf(QVNET_Nvr_GetNvrChnState(0, &state)), 0x80000004U);
    EXPECT_EQ(state.nSize, 77);
    EXPECT_EQ(ErrorOf(QVNET_GetNetChnState(m_lLoginID, nullptr)), 0x80000007U);
    EXPECT_EQ(ErrorOf(QVNET_GetNetChnState(0, nullptr)), 0x80000007U);

    m_device.Disturb("WIFI_ENABLE", {.refusal = 5});
    WIFI_ENABLE_CFG config{};
    config.nCmd = 1;
    EXPECT_EQ(ErrorOf(QVNET_SetWifiEnable(m_lLoginID, &config)), 0x80000193U);
    EXPECT_EQ(ErrorOf(QVNET_GetWifiEnable(m_lLoginID, &config)), 0x80000193U);
    EXPECT_EQ(config.nCmd, 0);
    // Only settings with long lists may be longer than 64 KiB.
    m_device.SetF5("NET_CARD_MODE", R"({"nMode":1,"more":")" + std::string(65536, 'x') + "\"}");
    NET_CARD_MODE_CFG mode;
    EXPECT_EQ(ErrorOf(QVNET_GetNetCardMode(m_lLoginID, &mode)), 0x80000016U);
}

}  // namespace
