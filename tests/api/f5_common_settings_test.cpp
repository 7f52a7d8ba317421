// The F5 settings that devices of all kinds have, and those of particular families.
#include <future>

#include "api/f5_exports_test.h"

namespace {

using testing::ElementsAre;

class F5CommonSettingsTest : public F5ExportsTest {};

TEST_F(F5CommonSettingsTest, Network) {
    Both({.szName = "REGSERVER_CFG",
          .strMembers =
              R"("dwEnable":1,"nValidNum":1,"ServerInfo":[{"ServerIp":"10.0.0.1","ServerPort":9500,"enable":2}])",
          .strLimited = "nValidNum=5 "},
         QVNET_GetRvLinkConfig, QVNET_SetRvLinkConfig);
    Both({"NETIPFILTER", R"("dwEnable":1,"dwType":3,"TrustIP":{"dwIPNum":2,"SZIP":["10.0.0.1","10.0.0.2"]})"},
         QVNET_GetIPFilterCfg, QVNET_SetIPFilterCfg);
    Both({"SECURITY_CENTER", R"("bWebEnable":255,"bRTSPEnable":1)"}, QVNET_GetSecurityCfg, QVNET_SetSecurityCfg);
    EXPECT_THAT(Words(Get({"UPNP_STATE", R"("nSize":24,"nState":2)"}, QVNET_GetUpnpState), 3), ElementsAre(24, 2, 0));
    EXPECT_STREQ(Get({"RTSP_CONFIG", R"("nValidNum":2,"chRstpUrl":["a","b"])"}, QVNET_GetRtspCfg).chRstpUrl[1], "b");

    const NET_CARD_IP_LIST cards = Get(
        {"NET_CARD_IP_INFO", R"("nSize":200,"nCardNum":3,"ipInfo":)" +
                                 ListOf(3, R"({"sUseIPAddr":"a","sUseIPMask":"b","sUseGatewayIP":"c","sCfgIPAddr":"d",)"
                                           R"("sCfgIPMask":"e","sCfgGatewayIP":"f"})")},
        QVNET_GetNetCardIPInfo);
    EXPECT_THAT(Words(cards, 2), ElementsAre(200, 3));
    for (size_t i = 0; i < 6; ++i)
        EXPECT_THAT(Words(cards, 1, 8 + 96 + 16 * i), ElementsAre('a' + i));
}

TEST_F(F5CommonSettingsTest, Wifi) {
    Both({"WIFI_ENABLE", Numbers("nSize nCmd")}, QVNET_GetWifiEnable, QVNET_SetWifiEnable);
    Both({"WIFI_AUTO", Numbers("nSize nCmd")}, QVNET_GetWifiConnType, QVNET_SetWifiConnType);
    Both({"WIFI_CONFIG", Numbers("nSize nJfs nKeyType nWepTxKeyidx") +
                             R"(,"ifname":"wlan0","ssid":"Hall","psk":"word","protocol":"WPA","encryption":"CCMP",)"
                             R"("wepKey":"key")"},
         QVNET_GetWifiCfg, QVNET_SetWifiCfg);
    Both({"NET_CARD_MODE", Numbers("nSize nMode")}, QVNET_GetNetCardMode, QVNET_SetNetCardMode);
    EXPECT_STREQ(Get({"WIFI_NETWORK", R"("nValidNum":1,"info":[{"ssid":"Hall"}])"}, QVNET_ScanWifiNetwork).info[0].ssid,
                 "Hall");
}

TEST_F(F5CommonSettingsTest, Ddns) {
    DDNS_REGISTER_CFG account{};
    account.dwId = 5;
    EXPECT_EQ(QVNET_DdnsRegister(m_lLoginID, &account), 1);
    EXPECT_EQ(m_device.GetF5("DDNS_REGISTER").View()["struDdnsServer"]["dwId"].Or(0), 5);
    EXPECT_EQ(Get({"DDNS_STATE", R"("nState":[4])"}, QVNET_GetDdnsState).nState[0], 4);
}

TEST_F(F5CommonSettingsTest, Pictures) {
    Both({"HDIPC_VIDEO_PARAM",
          Numbers("nSize nCmd nLens nShutter nAgc nSenseup nBrightness nAcce nDefog nBackLight nWhiteBal nDayNight "
                  "nTwoDNR nThreeDNR nTdLevel nMirror nSharpness nSharpnessLevel nLlsc nNorP nLensMode nDayNightDelay "
                  "nDeflicker nContrast nColorMode nDayToNight nNightToDay nRgain nBgain nRGgain nBGgain nGamma "
                  "nExpEnable nAnalogEnable nAnalogValue nDigitalEnable nDigitalValue nExposureControl")},
         QVNET_HDIPC_GetVideoParam, QVNET_HDIPC_SetVideoParam);
    Both({"DOME_CAMERA_VIDEO_PARAM",
          Numbers(
              "nWhiteBalance nWideDynamic nDayNight nBacklight nSharp nBrightness n3Dreduction nShutter nLens nFocus "
              "nAutoGain nSaturation nHue nAutoFlip nMirror nFPS nFlicker nSlowShutter nAutoExposureMode nDigitalZoom "
              "nZoom nFrameNoise nGainCtrl nGainAdjust nMenuFreeze nImageStabilizer nThroughFog nSmartIR")},
         QVNET_GetDomeCameraVideoParam, QVNET_SetDomeCameraVideoParam);
    const DEFAULT_COLOR_INFO color = Get(
        {"DEFAULT_COLOR", R"("byBrightness":300,"byContrast":2,"bySaturation":3,"byHue":4,"byGainEn":5,"byGain":6)"},
        QVNET_GetDefaultColor);
    EXPECT_THAT(Words(color, 3, 24), ElementsAre(0, 0x0403022C, 0x0605));
}

TEST_F(F5CommonSettingsTest, OutsidePlatforms) {
    Both(
        KeepsAll(
            {"OXA_GB_CONFIG",
             Numbers("nSize nSipPort nExpire nKeepLive nServerPort") +
                 R"(,"deviceID":"a","deviceDomain":"b","password":"c","serverIp":"d","serverID":"e","serverDomain":"f",)"
                 R"("nAlarmNum":1,"nChannelNum":2,"channelInfo":["g","h"],"alarmInfo":["i"])"}),
        QVNET_GetOxaGbCfg, QVNET_SetOxaGbCfg);
    Both(KeepsAll({"MORVIT_CONFIG", Numbers("nPort devicePort curDefenseArea snapnum") +
                                        R"(,"serverIP":"a","id":"b","dwDefenseArea":)" + ListOf(32, "4294967295")}),
         QVNET_GetMorvitNetCfg, QVNET_SetMorvitNetCfg);
    Both(KeepsAll({"BREL_CONFIG", R"("nSize":-1,"info":{"DeviceID":"a","CenterServerIP":"b","nServerport":900},)" +
                                      Each("triggerSnap", "dwSnapChannel nFrequency nDelay") + "," +
                                      Each("alarmSnap", "dwSnapChannel nInterval nPreSnap nDelay") +
                                      R"(,"timeSnap":{)" + Numbers("dwSnapChannel nInterval nSnaptimes") +
                                      R"(,"tTime":)" + Objects(2, "year month day hour minute second") + "}"}),
         QVNET_GetBrelCfg, QVNET_SetBrelCfg);
    Both(KeepsAll({"LUMAVEL_CONFIG", R"("UserName":"a","PassWord":"b")"}), QVNET_GetLumaVelCfg, QVNET_SetLumaVelCfg);
    Both(KeepsAll(
             {"QUOR_CONFIG", Numbers("bEnable nQuorPort") + R"(,"chQuorIP":"a","chQuorDevID":"b","chQuorPsw":"c")"}),
         QVNET_GetQuorCfg, QVNET_SetQuorCfg);
}

TEST_F(F5CommonSettingsTest, AnUploadHasATextOfAnyLengthAndLeavesTheSetting) {
    m_device.SetF5("BREL_CONFIG", R"({"info":{"nServerport":900}})");
    for (const std::string& strText : {std::string(), std::string(5000, 'u')}) {
        const auto pBytes = std::make_unique<char[]>(4 + strText.size() + 1);
        pBytes[0] = 7;
        strText.copy(pBytes.get() + 4, strText.size());
        ExpectSent(QVNET_BrelUpload(m_lLoginID, reinterpret_cast<const BREL_UPLOAD_CMD*>(pBytes.get())),
                   {"BREL_CONFIG", R"("nCmd":7,"info":")" + strText + "\""});
    }
    BREL_SNAP_CFG config;
    EXPECT_EQ(QVNET_GetBrelCfg(m_lLoginID, &config), 1);
    EXPECT_EQ(config.info.nServerport, 900);
}

TEST_F(F5CommonSettingsTest, OptionsAndStates) {
    Both({"COM_TYPE", Numbers("nSize nCommType")}, QVNET_GetComType, QVNET_SetComType);
    Both({"ALGORITHM_CONFIG",
          Numbers(
              "nVoteRadius nWidth nObjHeight nPix nForegroundTh nVoteThrd nLearningRate nAreaThrd nWaitThrd nDistThrd"),
          {{"Channel", 0}}},
         QVNET_GetAlgorithmConfig, QVNET_SetAlgorithmConfig, 0);
    Both(KeepsAll({"CHANNEL_STREAM_STATE",
                   R"("nChannelNum":3,"stream":)" + Objects(3, "nStreamState bModify"),
                   {},
                   R"("nSize":9)"}),
         QVNET_GetChannelStreamState, QVNET_SetChannelStreamState);
    EXPECT_THAT(Words(Get({"CHANNEL_RECORD_STATE", R"("nSize":28,"nChannelNum":32,"dwRecordStateMask":4294967295)"},
                          QVNET_GetChannelRecordState),
                      4),
                ElementsAre(28, 32, -1, 0));
}

TEST_F(F5CommonSettingsTest, Ptz) {
    Both({"PTZ_CONTROL", R"("nSize":-1,"nControlWay":2)"}, QVNET_GetPtzControl, QVNET_SetPtzControl);
    Both(KeepsAll({"PTZ_SIMULATION",
                   R"("nSize":776,"nValidNum":2,"simulationCtrl":)" + Objects(2, "bSimulationCtrl nSimulationSpeed")}),
         QVNET_GetPtzSimulationCtrlCfg, QVNET_SetPtzSimulationCtrlCfg);
    const std::string strTours[] = {R"("nCurTourPresetNum":[3,1],"nTourPreset":[[7,8,9],[6]])",
                                    R"("nCurTourPresetNum":[0,2],"nTourPreset":[null,[5,6]])",
                                    R"("nCurTourPresetNum":[1,-1],"nTourPreset":[[5]])", R"("nCurTourPresetNum":[0,0])",
                                    R"("nCurTourPresetNum":[33,40],"nTourPreset":)" + ListOf(2, ListOf(32, "4"))};
    for (const std::string& strTour : strTours) {
        Both({"PTZ_CONFIG", Numbers("nSize nGuardIndex nGuardType nGuardTypeIndex nGuardTime nInfraredMode "
                                    "nInfraredSensitivit nInfraredFunc nLinescan nInfraredEnable") +
                                "," + Each("beginTime endTime", "dwHour dwMinute dwSecond") +
                                R"(,"nCurPresetNum":300,"nTourTime":[15,16],"nPreset":)" + ListOf(256, "3") + "," +
                                strTour},
             QVNET_GetPtzConfig, QVNET_SetPtzConfig);
    }
}

TEST_F(F5CommonSettingsTest, Mobile) {
    Both(KeepsAll({"PUSH_CFG",
                   Numbers("nSize nEnable nServerPort nPushPort") +
                       R"(,"szServerIP":"a","szUriLogin":"b","szUriGetToken":"c","szUriSend":"d","szDevName":"e")"}),
         QVNET_GetPhonePushCfg, QVNET_SetPhonePushCfg);
    Both({"PUSH_CONFIG",
          Numbers("nEnable nPicEnable interval") + R"(,"typeEnable":2147483648,"level":)" + ListOf(18, "-2")},
         QVNET_GetPushCfg, QVNET_SetPushCfg);
    Both(KeepsAll(
             {"3G_CONFIG", Numbers("nSize bEnable nType nSignalIntensity nOnlineState nSimCard") +
                               R"(,"szAccessPoint":"a","szDialNumbers":"b","szAccount":"c","szPsw":"d","szIP":"e")"}),
         QVNET_Get3GCfg, QVNET_Set3GCfg);
}

TEST_F(F5CommonSettingsTest, WhatTheDeviceHasNothingOfIsWrittenWhole) {
    m_device.SetF5("PUSH_CFG", "{}");
    const PHONE_PUSH_CFG config{};
    EXPECT_EQ(QVNET_SetPhonePushCfg(m_lLoginID, &config), 1);
    EXPECT_TRUE(m_device.GetF5("PUSH_CFG").View()["nEnable"].IsInteger());
}

TEST_F(F5CommonSettingsTest, Backup) {
    const BACKUP_DEVICE_LIST devices =
        Get({"BACKUP_DEVICE_INFO",
             R"("nSize":368,"nDeviceNum":3,"backup":)" +
                 ListOf(3, R"({"szDevame":"a","nType":1,"nBus":2,"nCapability":4294967295,"nRemain":4,)"
                           R"("szDirectory":"b","nFlag":5})")},
            QVNET_GetBackupDevInfo);
    EXPECT_THAT(Words(devices, 3), ElementsAre(368, 3, 'a'));
    EXPECT_THAT(Words(devices.backup[1], 5, 32), ElementsAre(1, 2, -1, 4, 'b'));
    EXPECT_EQ(devices.backup[1].nFlag, 5);

    RECORD_BACKUP_CFG records{1, 150, 2, 3, 4, "key", {}};
    std::ranges::fill(
        records.backupInfo,
        RECORD_BACKUP_FILE{
            1, 2, 3, {4, 5, 6, 7, 8, 9}, {10, 11, 12, 13, 14, 15}, 16, 17, 18, 19, "name", {'f', 'u', 'l', 'l'}, 20});
    const std::string strFile =
        R"({"nChannel":1,"nAlarmType":2,"nImage":3,)"
        R"("startTime":{"dwYear":4,"dwMonth":5,"dwDay":6,"dwHour":7,"dwMinute":8,"dwSecond":9},)"
        R"("endTime":{"dwYear":10,"dwMonth":11,"dwDay":12,"dwHour":13,"dwMinute":14,"dwSecond":15},)"
        R"("nFileLength":16,"nDiskNo":17,"nDiskPart":18,"nFirstClusNo":19,"szBaseName":"name","szExtName":"full",)"
        R"("nChecked":20})";
    ExpectSent(QVNET_BackupRecords(m_lLoginID, &records),
               {"RECORD_BACKUP", R"("nSize":1,"nBackupNum":150,"nConvertToAVI":2,"nBackMask":3,"bBackupEncrypt":4,)"
                                 R"("szKey":"key","backupInfo":)" +
                                     ListOf(100, strFile)});

    m_device.SetF5("BACKUP_OPERATE", R"({"nSize":16,"nOperateType":5,"nMask":6,"nResult":-7})");
    BACKUP_OPERATE_INFO operation{0, 2, 3, 9};
    ExpectSent(QVNET_BackupOperate(m_lLoginID, &operation), {"BACKUP_OPERATE", "", {{"nOperateType", 2}, {"nMask", 3}}},
               "GetConfig");
    EXPECT_THAT(Words(operation, 4), ElementsAre(16, 5, 6, -7));
    EXPECT_EQ(ErrorOf(QVNET_BackupOperate(m_lLoginID, nullptr)), QVNET_ERROR_PARAMETER);
}

TEST_F(F5CommonSettingsTest, WirelessArming) {
    const char* const szEntry = "nNameType nState nArmingType nAddr nVoice";
    const std::string strSetting =
        R"("nSize":804,"remote":{"remote":)" + Objects(5, szEntry) + R"(},"sensor":{"sensor":)" + Objects(16, szEntry) +
        "," + Numbers("nDelayOnset nDelayAlarm nSnapEnable nSnapShots nSnapInterval nRecordTime nRecordEnable") + "}";
    m_device.SetF5("MV_WIRELESS_ARMING",
                   R"({"nOperateType":5,"nMVType":6,"nChannel":7,"nResult":8,)" + strSetting + "}");
    MV_WIRELESS_ARMING_INFO info{};
    info.nOperateType = 2;
    info.nMVType = 3;
    info.nChannel = 4;
    ExpectSent(QVNET_GetMVWirelessArming(m_lLoginID, &info),
               {"MV_WIRELESS_ARMING", "", {{"nOperateType", 2}, {"nMVType", 3}, {"nChannel", 4}}}, "GetConfig");
    EXPECT_THAT(Words(info, 5), ElementsAre(804, 5, 6, 7, 8));
    ExpectSent(QVNET_SetMVWirelessArming(m_lLoginID, &info), {"MV_WIRELESS_ARMING", strSetting});
    EXPECT_EQ(ErrorOf(QVNET_GetMVWirelessArming(m_lLoginID, nullptr)), QVNET_ERROR_PARAMETER);
}

// Each call has a login of its own, since a login asks one F5 question at a time.
TEST_F(F5CommonSettingsTest, OnlySomeOperationsMayTakeLong) {
    const auto operate = [](int32_t lLoginID, int32_t nType) {
        BACKUP_OPERATE_INFO info{16, nType, 1, 1};
        const uint32_t nError = ErrorOf(QVNET_BackupOperate(lLoginID, &info));
        EXPECT_THAT(Words(info, 4), testing::Each(0));
        return nError;
    };
    const auto arm = [](int32_t lLoginID, int32_t nType) {
        MV_WIRELESS_ARMING_INFO info{};
        info.nOperateType = nType;
        return ErrorOf(QVNET_GetMVWirelessArming(lLoginID, &info));
    };
    int32_t logins[5];
    std::ranges::generate(logins, [&] { return LogIn(m_device); });
    for (const char* szName : {"BACKUP_OPERATE", "MV_WIRELESS_ARMING"}) {
        m_device.SetF5(szName, "{}");
        m_device.Disturb(szName, {.bHold = true});
    }
    m_device.ForgetRequests();
    std::future<uint32_t> patient[] = {std::async(operate, logins[0], 1), std::async(operate, logins[1], 2),
                                       std::async(arm, logins[2], 1)};
    m_device.WaitFor(0xF5, 3);
    std::future<uint32_t> hasty = std::async(arm, logins[3], 2);
    EXPECT_EQ(operate(logins[4], 3), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(hasty.get(), QVNET_ERROR_NO_ANSWER);
    m_device.ReleaseAnswers();
    for (std::future<uint32_t>& call : patient)
        EXPECT_EQ(call.get(), 0U);
}

TEST_F(F5CommonSettingsTest, Cloud) {
    // Bit 31 shows which masks are written with a sign.
    std::string strDetect = Numbers("bMDSnapshotTime nMDInterval") + R"(,"bMDRecordEn":-1)";
    for (const std::string strSource : {"MD", "VL", "VM", "LA"}) {
        const std::string b = "b" + strSource;
        strDetect += "," + Numbers(b + "Enble " + b + "Cloud " + b + "Snapshot") + ",\"" + b +
                     R"(iRecordLatch":-2,"n)" + strSource + R"(Select":2147483648,"n)" + strSource +
                     R"(dwRecord":2147483649)";
        if (strSource != "MD") strDetect += ",\"" + b + R"(RecordEn":2147483650)";
    }
    Both(KeepsAll({"CLOUD_STORAGE_ALARM",
                   R"("nSize":4004,"nChannel":32,"nAlarmChannel":2,"chPath":"a","bAlarmCloud":[0,1],"detect":)" +
                       ListOf(32, "{" + strDetect + "}")}),
         QVNET_GetCloudAlarm, QVNET_SetCloudAlarm);

    const std::string strBind = Numbers("nSize bindType nBind") + R"(,"chUrl":"a","chCode":"b","chDeviceCode":"c")";
    const CLOUD_STORAGE_BIND_CFG bind =
        Get({"CLOUD_STORAGE_BIND", strBind, {{"type", 2}}, R"("chCapacity":"d","chUser":"e")"}, QVNET_GetCloudBind, 2);
    EXPECT_STREQ(bind.chCapacity, "d");
    EXPECT_STREQ(bind.chUser, "e");
    ExpectSent(QVNET_UploadCloudBind(m_lLoginID, &bind), {"CLOUD_STORAGE_BIND", strBind});
}

// --- Particular families of devices

TEST_F(F5CommonSettingsTest, VideoPorts) {
    const std::string strNames = R"(["","a.mp4",)" + ListOf(30, "\"\"").substr(1);
    Both({"HDMI_PLAY_TIME", R"("hdmi_table":)" + ListOf(12, "{" + Numbers("iStartHour iStartMin iStopHour iStopMin") +
                                                                R"(,"filename":)" + strNames + "}")},
         QVNET_GetHdmiPlayTime, QVNET_SetHdmiPlayTime);
    const QVNET_HDMI_FORCE_PLAY play{"a.mp4", 5};
    ExpectSent(QVNET_Hdmi_ForcePlay(m_lLoginID, &play), {"HDMI_FORCE_PLAY", R"("filename":"a.mp4","delay":5)"});
    const auto progress = Get({"HDMI_PLAY_PROGRESS", R"("filename":"a.mp4","progress":0.5)"}, QVNET_QueryPlayProgress);
    EXPECT_STREQ(progress.filename, "a.mp4");
    EXPECT_EQ(progress.progress, 0.5F);
    const auto inputs = Get({"SDI_INFO_STATE", R"("nSize":392,"nChannelNum":40,"sdiInfo":)" +
                                                   ListOf(40, R"({"nEnable":1,"nResolution":2,"nMaxRate":3})")},
                            QVNET_GetSdiState);
    EXPECT_THAT(Words(inputs, 2), ElementsAre(392, 40));
    EXPECT_THAT(Words(inputs.sdiInfo[31], 3), ElementsAre(1, 2, 3));
    Both({"CARD_OVERLAY", R"("card_overlay":[1,2,3,-4])"}, QVNET_GetCardOverlay, QVNET_SetCardOverlay);
}

TEST_F(F5CommonSettingsTest, WirelessModule) {
    Both({"NQ_WIRELESS_CFG", Numbers("nSize nPid nCid nChannel nEncryption nBand")}, QVNET_GetNQWireless,
         QVNET_SetNQWireless);
    const auto state =
        Get({"NQ_WIRELESS_STATE",
             R"("nSize":2584,"nValid":40,"state":)" +
                 ListOf(40, R"({"szBcdmaId":"a","szVersion":"b","nPid":1,"nCid":2,"nStn":3,"nState":4})")},
            QVNET_GetNQWirelessState);
    EXPECT_THAT(Words(state, 3), ElementsAre(2584, 40, 'a'));
    EXPECT_STREQ(state.state[31].szVersion, "b");
    EXPECT_THAT(Words(state, 5, 2552), ElementsAre(1, 2, 3, 4, 0));
    const QVNET_NQ_WIRELESS_CHANNEL channels{136, 3, {1, 0, 2, 9}};
    ExpectSent(QVNET_SetNQWirelessChannel(m_lLoginID, &channels),
               {"NQ_WIRELESS_CHANNEL", R"("nSize":136,"nValid":3,"bCfgSelect":[1,0,2])"});
}

// --- Commands without a body

TEST_F(F5CommonSettingsTest, CommandsAreSent) {
    ExpectSent(QVNET_IVA_SetLicensePlateDetect(m_lLoginID, -1), {"PLATEID_DETECT", ""});
    ExpectSent(QVNET_IVA_SetLicensePlateDetect(m_lLoginID, 0), {"PLATEID_DETECT", "", {{"Channel", 0}}});
    ExpectSent(QVNET_IVA_ResetDev(m_lLoginID, 1, 2), {"COMMAND_COUNTRESET", R"("nResetCmd":2)", {{"Channel", 1}}});
    ExpectSent(QVNET_IVA_SetDevAnalysisMode(m_lLoginID, 3), {"COMMAND_ANALYSIS_MODE", R"("AnalysisMode":3)"});
    ExpectSent(QVNET_Insert_Card(m_lLoginID, "12\"ä", 4), {"HDMI_INSERT_CARD", R"("CardNo":"12\"ä","status":4)"});
    ExpectSent(QVNET_Firmware_Upgrade(m_lLoginID, "a.bin"), {"FIRMWARE_UPGRADE", R"("filename":"a.bin")"});
    ExpectSent(QVNET_SetCardOperatorTime(m_lLoginID, 5, 6),
               {"CARD_OPERATORTIME", R"("BeforPushCard":5,"AfterPopCard":6)"});
    EXPECT_EQ(QVNET_SetRecordingTime(m_lLoginID, 30, 4), 1);
    EXPECT_EQ(GetLastRequest().GetBody(),
              R"({"ChannelCount":4,"RecordDaysLimit":30,"Request":{"Name":"RECORDING_TIME","OperateType":"SetConfig"}})"
              "\n");

    int32_t a = 0, b = 0;
    ExpectSent(QVNET_GetRecordingTime(m_lLoginID, &a, &b), {"RECORDING_TIME", ""}, "GetConfig");
    EXPECT_EQ(std::pair(a, b), std::pair(30, 4));
    ExpectSent(QVNET_GetCardOperatorTime(m_lLoginID, &a, &b), {"CARD_OPERATORTIME", ""}, "GetConfig");
    EXPECT_EQ(std::pair(a, b), std::pair(5, 6));
    EXPECT_EQ(Get({"COMMAND_ANALYSIS_MODE", R"("AnalysisMode":3)"}, QVNET_IVA_GetDevAnalysisMode), 3);
    EXPECT_EQ(Get({"CALCULATE_LEFT_RECORDINGTIME", R"("RecordDaysLeft":-1)"}, QVNET_CalculateLeftRecordingTime), -1);
}

TEST_F(F5CommonSettingsTest, AnswersToCommands) {
    constexpr int32_t kBefore = 77;
    const struct {
        const char* szAnswer;  // its end
        std::tuple<uint32_t, int32_t, int32_t> recordingTime;
        std::tuple<uint32_t, int32_t> mode;
    } cases[] = {
        {R"("RecordDaysLimit":30})", {0, 30, 0}, {0, 0}},
        {R"("RecordDaysLimit":-1,"ChannelCount":-1,"AnalysisMode":-1})", {0, -1, -1}, {QVNET_ERROR_FAILED, kBefore}},
        {R"("RecordDaysLimit":30,"ChannelCount":"4","AnalysisMode":[]})",
         {QVNET_ERROR_FAILED, kBefore, kBefore},
         {QVNET_ERROR_FAILED, kBefore}},
        {R"("RecordDaysLimit":30,)", {QVNET_ERROR_FAILED, kBefore, kBefore}, {QVNET_ERROR_FAILED, kBefore}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.szAnswer);
        m_device.On(0xF5, F5Reply(R"({"Request":{"OperateType":"AckGetConfig"},)" + std::string(test.szAnswer)));
        int32_t nDays = kBefore, nChannels = kBefore, nMode = kBefore;
        uint32_t nError = ErrorOf(QVNET_GetRecordingTime(m_lLoginID, &nDays, &nChannels));
        EXPECT_EQ(std::tuple(nError, nDays, nChannels), test.recordingTime);
        nError = ErrorOf(QVNET_IVA_GetDevAnalysisMode(m_lLoginID, &nMode));
        EXPECT_EQ(std::tuple(nError, nMode), test.mode);
    }
}

TEST_F(F5CommonSettingsTest, EachCommandHasItsOwnErrors) {
    int32_t n = 77;
    const uint32_t invalidHandles[] = {
        ErrorOf(QVNET_IVA_SetLicensePlateDetect(0, 0)),   ErrorOf(QVNET_IVA_ResetDev(-1, 0, 0)),
        ErrorOf(QVNET_IVA_SetDevAnalysisMode(0, 0)),      ErrorOf(QVNET_IVA_GetDevAnalysisMode(0, nullptr)),
        ErrorOf(QVNET_GetCardOperatorTime(0, &n, &n)),    ErrorOf(QVNET_GetRecordingTime(0, &n, &n)),
        ErrorOf(QVNET_CalculateLeftRecordingTime(0, &n)), ErrorOf(QVNET_Insert_Card(12345, "", 0))};
    EXPECT_THAT(invalidHandles, testing::Each(QVNET_ERROR_INVALID_HANDLE));
    const uint32_t failures[] = {ErrorOf(QVNET_Insert_Card(0, nullptr, 0)), ErrorOf(QVNET_SetCardOperatorTime(0, 1, 1)),
                                 ErrorOf(QVNET_SetRecordingTime(0, 1, 1)),
                                 ErrorOf(QVNET_Firmware_Upgrade(m_lLoginID, std::string(70000, 'x').c_str()))};
    EXPECT_THAT(failures, testing::Each(QVNET_ERROR_FAILED));
    const uint32_t wrongArguments[] = {ErrorOf(QVNET_Firmware_Upgrade(0, "a.bin")),
                                       ErrorOf(QVNET_Firmware_Upgrade(m_lLoginID, nullptr)),
                                       ErrorOf(QVNET_Insert_Card(m_lLoginID, nullptr, 0)),
                                       ErrorOf(QVNET_IVA_GetDevAnalysisMode(m_lLoginID, nullptr)),
                                       ErrorOf(QVNET_GetCardOperatorTime(m_lLoginID, &n, nullptr)),
                                       ErrorOf(QVNET_GetRecordingTime(m_lLoginID, nullptr, &n)),
                                       ErrorOf(QVNET_CalculateLeftRecordingTime(m_lLoginID, nullptr))};
    EXPECT_THAT(wrongArguments, testing::Each(QVNET_ERROR_PARAMETER));
    EXPECT_EQ(ErrorOf(QVNET_CalculateLeftRecordingTime(m_lLoginID, &n)), QVNET_ERROR_NOT_SUPPORTED);
    EXPECT_EQ(n, 77);
}

TEST_F(F5CommonSettingsTest, Refusals) {
    m_device.Disturb("WIFI_ENABLE", {.refusal = 5});
    WIFI_ENABLE_CFG config{};
    config.nCmd = 1;
    EXPECT_EQ(ErrorOf(QVNET_SetWifiEnable(m_lLoginID, &config)), QVNET_ERROR_F5_RESULT_5);
    EXPECT_EQ(ErrorOf(QVNET_GetWifiEnable(m_lLoginID, &config)), QVNET_ERROR_F5_RESULT_5);
    EXPECT_EQ(config.nCmd, 0);
    // Only settings with long lists may be longer than 64 KiB.
    m_device.SetF5("NET_CARD_MODE", R"({"nMode":1,"more":")" + std::string(65536, 'x') + "\"}");
    NET_CARD_MODE_CFG mode;
    EXPECT_EQ(ErrorOf(QVNET_GetNetCardMode(m_lLoginID, &mode)), QVNET_ERROR_BUFFER_TOO_SMALL);
}

}  // namespace
