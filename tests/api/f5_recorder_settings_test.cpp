// What a recorder knows of its cameras, and its search for more.
#include "api/f5_exports_test.h"
#include "simulator/recorder_search.h"

namespace {

using testing::ElementsAre;

class F5RecorderSettingsTest : public F5ExportsTest {};

constexpr char kCamera[] = R"({"protocol":3,"ip":"camera-with-a-long-name.example","Port":80,"UserName":"user",)"
                           R"("Password":"word","channel":1,"bEnable":1,"nNvrResolution":2,"bTimeEnable":3})";

TEST_F(F5RecorderSettingsTest, Cameras) {
    const auto pConfig = std::make_unique<QVNET_NVR_NET_CONFIG>();
    Both(
        KeepsAll(
            {"NVR_CONFIG_NET", R"("nSize":14092,"nValidNum":32,"nMaxEncode":5,"NetConfig":)" + ListOf(32, kCamera)}),
        pConfig.get(), sizeof(*pConfig), [&] { return QVNET_NVR_GetNetConfig(m_lLoginID, pConfig.get()); },
        [&] { return QVNET_NVR_SetNetConfig(m_lLoginID, *pConfig); });
    // A full list is longer than most settings may be.
    Both(KeepsAll({"NVR_CONFIG_NET", R"("nValidNum":1024,"NetConfig":)" + ListOf(1024, kCamera)}),
         QVNET_NVR_GetNetConfigEx, QVNET_NVR_SetNetConfigEx);
}

TEST_F(F5RecorderSettingsTest, ACameraThatTheSearchHasFound) {
    const CF5Case found{"NVR_MODIFY_SEARCHINFO",
                        R"("basicParam":{"protocol":3,"ip":"10.0.0.9","Port":80,"UserName":"user","Password":"word"},)"
                        R"("netParam":{"ip":"10.0.0.9","subnetMask":"255.0.0.0","gateway":"10.0.0.1",)"
                        R"("primaryDNS":"10.0.0.2","secondaryDNS":"10.0.0.3"})"};
    m_device.SetF5(found.szName, "{" + found.strMembers + "}");
    QVNET_NVR_SEARCHED_DEV_IP info{};
    SafeStrCopy(info.basicParam.ip, std::string("10.0.0.9"));
    EXPECT_EQ(QVNET_GetSearchedOutDevIP(m_lLoginID, &info, 0), 1);
    EXPECT_EQ(GetLastRequest().GetJson()["ip"].Or(""), "10.0.0.9");
    ExpectSent(QVNET_SetSearchedOutDevIP(m_lLoginID, &info, 0), found);
}

TEST_F(F5RecorderSettingsTest, ChannelMode) {
    const char* const szMode =
        "nLocalD1Channel nLocalCIFChannel nLocal_960H_channels nLocal720PChannels nLocal1080PChannels nLocal3MChannels "
        "nLocal5MChannels nPlayBackNum nNetChannel";
    Both({.szName = "NVR_CHANNEL_MODE",
          .strMembers = R"("nSize":1292,"nMode":1,"nModeNum":2,"channelMode":)" +
                        ListOf(2, "{" + Numbers(szMode) + R"(,"nAbility":4294967295})"),
          .strLimited = "nModeNum=32 "},
         QVNET_Nvr_GetChannelMode, QVNET_Nvr_SetChannelMode);
}

TEST_F(F5RecorderSettingsTest, Lists) {
    Both(KeepsAll({"NVR_NET_CH_NAME", R"("nSize":-1,"nValidNum":2,"bSyncFront":[0,1],"chName":["Gate","Küche"])"}),
         QVNET_GetNetChName, QVNET_SetNetChName);
    Both(KeepsAll({"NVR_NET_CH_EXTERNAL_ALARM",
                   R"("nSize":1288,"nValidNum":3,"alarmCfg":)" + Objects(3, "nMixedChannel nRemoteAlarmInChannel")}),
         QVNET_GetNetChExternalAlarm, QVNET_SetNetChExternalAlarm);
    Both(KeepsAll(
             {"NVR_NET_CH_SNAP", R"("nSize":1032,"nValidNum":2,"snap":)" +
                                     ListOf(2, R"({"format":)" + Objects(2, "nWidth nHeight nQuality nFps") + "}")}),
         QVNET_GetNetChSnap, QVNET_SetNetChSnap);
    const auto ranges = Get({"NVR_NET_PTZ_PARAM",
                             Numbers("nSize nChannel minPreset maxPreset minTour maxTour minPattern maxPattern"),
                             {{"nChannel", 3}}},
                            QVNET_NVR_GetNetPtzParam, 3);
    const int32_t n = ranges.nSize;
    EXPECT_THAT(Words(ranges, 8), ElementsAre(n, n + 1, n + 2, n + 3, n + 4, n + 5, n + 6, n + 7));
}

TEST_F(F5RecorderSettingsTest, AFailedCameraKeepsItsPlace) {
    const auto format = [&] {
        return R"({"nGop":25,)" + Numbers("nCompress nFps nQuality nRateCtrl nRate") + "," +
               Each("resolution", "nWidth nHeight") + "}";
    };
    const std::string strHead = R"("nSize":9,"nValidNum":4,"nError":[0,5,0,-1],)";
    Both(KeepsAll({"NVR_NET_CH_CAPTURE_FORMAT",
                   strHead + R"("nStreamType":1,"capture":[)" + format() + ",null," + format() + "]",
                   {{"StreamType", 1}}}),
         QVNET_GetNetChCaptureFormat, QVNET_SetNetChCaptureFormat, 1);
    const char* const szPicture =
        "nCmd nBrightness nContrast nSaturation nHue nLens nShutter nAgc nSenseup nAcce nDefog nBackLight nWhiteBal "
        "nDayNight nTwoDNR nThreeDNR nTdLevel nMirror nSharpness nSharpnessLevel nLlsc nNorP";
    Both(KeepsAll({"NVR_VIDEO_PARAM",
                   strHead + R"("videoParam":[)" + Object(szPicture) + ",null," + Object(szPicture) + "]"}),
         QVNET_GetVideoParam, QVNET_SetVideoParam);

    // What stands in its place isn't read. The others have an interval of key frames even when none is named.
    const auto formats = Get(
        {"NVR_NET_CH_CAPTURE_FORMAT", strHead + R"("capture":[{"nGop":0},{"nFps":7},{"nFps":8}])", {{"StreamType", 0}}},
        QVNET_GetNetChCaptureFormat, 0);
    EXPECT_EQ(formats.capture[0].nGop, 0U);
    EXPECT_THAT(Words(formats.capture[1], 8), testing::Each(0));
    EXPECT_THAT(Words(formats.capture[2], 8), ElementsAre(0, 0, 0, 8, 50, 0, 0, 0));
    EXPECT_EQ(formats.capture[4].nGop, 0U);
}

TEST_F(F5RecorderSettingsTest, Information) {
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

TEST_F(F5RecorderSettingsTest, StatesOfNetworkChannels) {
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

// --- A recorder with more cameras than the structure

class F5ManyCamerasTest : public F5RecorderSettingsTest {
  protected:
    F5ManyCamerasTest() {
        m_cameras["nValidNum"] = 64;
        m_cameras["nMaxEncode"] = 4;
        m_cameras["further"]["member"] = 7;
        for (size_t i = 0; i < 64; ++i) {
            const CJsonRef camera = m_cameras["NetConfig"].At(i);
            camera["ip"] = "192.0.2." + std::to_string(i);
            camera["UserName"] = std::string(100, 'u');  // longer than its field
            camera["Port"] = 80;
            camera["further"] = i;
        }
        m_device.SetF5("NVR_CONFIG_NET", m_cameras.ToText());
    }
    CJson GetHeld() const { return m_device.GetF5("NVR_CONFIG_NET"); }
    static CAsked Reading() {
        return [](const CDeviceRequest& request) {
            return request.m_strName == "NVR_CONFIG_NET" &&
                   request.GetJson()["Request"]["OperateType"].Or("") == "GetConfig";
        };
    }

    CJson m_cameras;
    const std::unique_ptr<QVNET_NVR_NET_CONFIG> m_pConfig = std::make_unique<QVNET_NVR_NET_CONFIG>();
};

TEST_F(F5ManyCamerasTest, ASetKeepsTheOthers) {
    ASSERT_EQ(QVNET_NVR_GetNetConfig(m_lLoginID, m_pConfig.get()), 1);
    EXPECT_EQ(m_pConfig->nValidNum, 32);
    ASSERT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 1);
    EXPECT_EQ(GetHeld().ToText(), m_cameras.ToText());

    m_pConfig->NetConfig[31].Port = 81;
    m_cameras["NetConfig"].At(31)["Port"] = 81;
    ASSERT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 1);
    EXPECT_EQ(GetHeld().ToText(), m_cameras.ToText());

    // Whose the rest is can't be told once one has been taken out.
    m_pConfig->nValidNum = 31;
    ASSERT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 1);
    EXPECT_EQ(GetHeld().View()["NetConfig"].GetSize(), 31U);
}

TEST_F(F5ManyCamerasTest, ADeviceThatDoesNotTellThemTakesThemAsTheyAre) {
    m_pConfig->nValidNum = 32;
    m_device.Disturb(Reading(), {.refusal = 1});
    ASSERT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 1);
    EXPECT_EQ(GetHeld().View()["NetConfig"].GetSize(), 32U);

    // After its silence it isn't asked any more.
    m_device.StopDisturbing();
    m_device.Disturb(Reading(), {.nCopies = 0});
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 1);
    m_device.ForgetRequests();
    ASSERT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 1);
    EXPECT_EQ(m_device.CountRequests(0xF5), 1U);

    // Once it has told them, it can do so again.
    m_device.StopDisturbing();
    ASSERT_EQ(QVNET_NVR_GetNetConfig(m_lLoginID, m_pConfig.get()), 1);
    for (const CDisturbance& disturbance : {CDisturbance{.refusal = 1}, CDisturbance{.nCopies = 0}}) {
        m_device.Disturb(Reading(), disturbance);
        EXPECT_EQ(QVNET_NVR_SetNetConfig(m_lLoginID, *m_pConfig), 0);
    }
}

TEST_F(F5RecorderSettingsTest, CaptureOptionsOfAllCameras) {
    const std::string strItem =
        R"({"nCompress":-1,"resolution":{"nWidth":1920,"nHeight":1080},"nMaxFps":25,"nMaxRate":8192})";
    const std::string strOptions = R"("nSize":9,"nValidNum":40,"nError":[0,5],"capture":)" +
                                   ListOf(40, R"({"nItemCount":33,"item":)" + ListOf(33, strItem) + "}");
    ASSERT_GT(strOptions.size(), 65536U);
    const auto options =
        Get({"NVR_NET_CH_CAPTURE_OPTION", strOptions, {{"StreamType", 2}}}, QVNET_GetNetChCaptureOption, 2);
    EXPECT_THAT(Words(options, 6), ElementsAre(9, 40, 0, 0, 5, 0));
    EXPECT_EQ(options.capture[1].nItemCount, 0U);
    EXPECT_EQ(options.capture[2].nItemCount, 33U);
    EXPECT_THAT(Words(options.capture[31].item[31], 5), ElementsAre(-1, 1920, 1080, 25, 8192));
}

TEST_F(F5RecorderSettingsTest, RightsHave64Bits) {
    const std::pair<std::string, uint64_t> cases[] = {{"\"4294967296\"", 1ULL << 32},
                                                      {"\"18446744073709551614\"", ~1ULL},
                                                      {"\"-2\"", ~1ULL},
                                                      {"\"none\"", 0},
                                                      {"6", 6},
                                                      {"{}", 0}};
    for (const auto& [strValue, nRights] : cases) {
        const auto rights = Get({"NVR_NET_CH_PRIVILEGES",
                                 R"("nSize":32,"nMode":5,"nModeNum":6,"nPrivileges":)" + strValue,
                                 {{"nChannel", 3}, {"nType", 1}}},
                                QVNET_GetNetChPrivileges, 3, 1);
        EXPECT_THAT(Words(rights, 4), ElementsAre(32, 5, 6, 0));
        EXPECT_EQ(rights.nPrivileges, nRights) << strValue;
    }
}

TEST_F(F5RecorderSettingsTest, WhatTheSearchFindsReachesTheCallback) {
    QVNET_NVR_SetSearchCallBack(
        [](int32_t lLoginID, const QVNET_NVR_SEARCH_RESULT* pResult, void* pUser) {
            static_cast<CEvents*>(pUser)->Add(std::to_string(lLoginID) +
                                              std::string(pResult->byData, std::end(pResult->byData)));
        },
        &m_events);
    const std::string strFirst(168, 'a'), strLast(168, 'z');
    CRecorderSearch::Teach(m_device, {strFirst, std::string(169, 'b'), std::string(167, 'c'), strLast});
    EXPECT_EQ(QVNET_NVR_Search(m_lLoginID, 5, 3), 1);
    EXPECT_EQ(m_device.WaitFor(0x90).GetHeader(8, 2), "\x01\x03");
    const std::string strLogin = std::to_string(m_lLoginID);
    EXPECT_TRUE(m_events.AwaitEvent(strLogin + strLast));
    EXPECT_TRUE(m_events.Has(strLogin + strFirst));
    EXPECT_FALSE(m_events.Has(strLogin + std::string(168, 'b')));

    EXPECT_EQ(QVNET_NVR_Search(m_lLoginID, 0, 3), 1);
    EXPECT_EQ(m_device.WaitFor(0x90, 2).Get8(8), 2);
    EXPECT_EQ(ErrorOf(QVNET_NVR_Search(0, 1, 0)), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(F5RecorderSettingsTest, WrongArguments) {
    QVNET_NVR_CHANNEL_STATE state{};
    state.nSize = 77;
    EXPECT_EQ(ErrorOf(QVNET_Nvr_GetNvrChnState(m_lLoginID, nullptr)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(ErrorOf(QVNET_Nvr_GetNvrChnState(0, &state)), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(state.nSize, 77);
    EXPECT_EQ(ErrorOf(QVNET_GetNetChnState(m_lLoginID, nullptr)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(ErrorOf(QVNET_GetNetChnState(0, nullptr)), QVNET_ERROR_PARAMETER);
}

}  // namespace
