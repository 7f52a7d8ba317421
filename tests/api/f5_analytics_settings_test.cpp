// The F5 settings of devices that analyse what they see.
#include "api/f5_exports_test.h"

namespace {

using testing::ElementsAre;

class F5AnalyticsSettingsTest : public F5ExportsTest {
  protected:
    // A setting with a pair of functions without a channel, and a pair with one.
    template <class Get, class Set, class GetV2, class SetV2>
    void BothForms(const char* szName, const std::string& strMembers, Get get, Set set, GetV2 getV2, SetV2 setV2) {
        Both({szName, strMembers}, get, set);
        Both({szName, strMembers, kChannel2}, getV2, setV2, 2);
    }

    // A setting of one type of alarm.
    template <class T>
    void BothOfAlarm(const CF5Case& test, int32_t (*get)(int32_t, int32_t, T*, int32_t),
                     int32_t (*set)(int32_t, int32_t, const T*, int32_t), int32_t nAlarmType, int32_t nChannel) {
        T config;
        Both(
            test, &config, sizeof(config), [&] { return get(m_lLoginID, nAlarmType, &config, nChannel); },
            [&] { return set(m_lLoginID, nAlarmType, &config, nChannel); });
    }

    // An area of which all 20 points travel; 15 of them are in use.
    static constexpr char kWholeArea[] =
        R"({"point":[4294967295,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,0,0,0,20],"pointNum":15,"regionType":3})";
    static constexpr char kRect[] = "left top right bottom";
    const CSimulatedDevice::F5Parameters kChannel2{{"Channel", 2}};
};

TEST_F(F5AnalyticsSettingsTest, Modes) {
    ExpectSent(QVNET_IVA_SetAtmSsbMode(m_lLoginID, 3), {"DEVICE_IVA_TYPE", R"("AtmSsbMode":3)"});
    EXPECT_EQ(Get({"DEVICE_IVA_TYPE", R"("AtmSsbMode":4)"}, QVNET_IVA_GetAtmSsbMode), 4);
    ExpectSent(QVNET_IVA_SetLogMode(m_lLoginID, -2), {"LOGMODE", R"("logMode":-2)"});
    EXPECT_EQ(Get({"LOGMODE", R"("logMode":5)"}, QVNET_IVA_GetLogMode), 5);
    const PRERECORD_CFG times = Get({"PRERECORD", R"("pretime":-5,"aftertime":70000)"}, QVNET_IVA_GetAlarmRecord);
    ExpectSent(QVNET_IVA_SetAlarmRecord(m_lLoginID, times), {"PRERECORD", R"("pretime":-5,"aftertime":4464)"});

    Both({.szName = "VIDEOBLENDMODE",
          .strMembers = R"("ChannelsNum":2,"ChannelMode":)" + Objects(2, "Channel IVSSwitchMode ChannelType"),
          .bKeepsAll = true},
         QVNET_IVA_GetDevChannelMode, QVNET_IVA_SetDevChannelMode);
    const std::string strVideo = R"("size":56,"blendMode":[1,2,3,4],"videoMode":[5,6,7,8],"asscEnabel":[9,10],)"
                                 R"("faceCompare":[11,12],"videoPinMode":13)";
    VIDEOMODE_CFG video = Get({"VIDEOMODE", strVideo}, QVNET_IVA_GetVideoMode);
    EXPECT_THAT(Words(video, 14), ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13));
    video.size = 56;
    ExpectSent(QVNET_IVA_SetVideoMode(m_lLoginID, &video), {"VIDEOMODE", strVideo});

    Both({"ARITHMETIC_DEBUG", R"("arithDebug":)" + Objects(2, "size bDebugInfo bTargetFrame bRuleFrame")},
         QVNET_IVA_GetArithmeticDebug, QVNET_IVA_SetArithmeticDebug);
    EXPECT_THAT(Words(Get({"ARITHMETIC_DEBUG", R"("arithDebug":{"bDebugInfo":1})"}, QVNET_IVA_GetArithmeticDebug), 8),
                ElementsAre(0, 1, 0, 0, 0, 0, 0, 0));
    Both({"485_OVERLAY_PARAM", Numbers("nSize nChannel nOverlayChannel nOverlayMode") + "," + Each("position", kRect),
          kChannel2},
         QVNET_IVA_Get485Overlay, QVNET_IVA_Set485Overlay, 2);
    ExpectSent(QVNET_IVA_SimulateAlarm(m_lLoginID, 71, 2),
               {"SIMULATEALARM", R"("alarmType":71,"channel":2)", kChannel2});
}

TEST_F(F5AnalyticsSettingsTest, AudioPrompts) {
    ExpectSent(QVNET_IVA_StartAudioPlay(m_lLoginID, 3, 10, 99),
               {"ATM_AUDIOMANUAL", R"("nOperate":1,"nAudioNO":3,"nInterval":10)"});
    ExpectSent(QVNET_IVA_StopAudioPlay(m_lLoginID, 3, 99),
               {"ATM_AUDIOMANUAL", R"("nOperate":0,"nAudioNO":3,"nInterval":-1)"});

    AUDIO_UPLOAD_INFO_CFG prompts;
    m_device.SetF6("FileManager.listSpecialFile", R"({"fileList":[{"fileInfo":{"channels":[2]}}]})");
    EXPECT_EQ(QVNET_IVA_GetAudioUploadInfo(m_lLoginID, &prompts), 1);
    EXPECT_EQ(prompts.nCount, 1);
    EXPECT_EQ(prompts.pAudioInfo[0].channel, 2);
    EXPECT_EQ(m_device.CountRequests("AUDIO_UPLOAD_INFO"), 0U);
    EXPECT_EQ(ErrorOf(QVNET_IVA_GetAudioUploadInfo(m_lLoginID, nullptr)), QVNET_ERROR_PARAMETER);

    CSimulatedDevice old({.features = {{"NewFs", 1}}});
    old.SetF5("AUDIO_UPLOAD_INFO",
              R"({"nCount":41,"pAudioInfo":)" + ListOf(41, R"({"atmAlarmType":5,"channel":6})") + "}");
    EXPECT_EQ(QVNET_IVA_GetAudioUploadInfo(LogIn(old), &prompts), 1);
    EXPECT_EQ(prompts.nCount, 40);
    EXPECT_THAT(Words(prompts.pAudioInfo[39], 2), ElementsAre(5, 6));
}

TEST_F(F5AnalyticsSettingsTest, HostsAndUsers) {
    const REGISTER_DEV_INFO host{"10.0.0.1", 9000, "host.example"};
    const std::string strHost = R"("ip":"10.0.0.1","port":9000,"domainName":"host.example")";
    ExpectSent(QVNET_IVA_RegistDev(m_lLoginID, &host), {"REGISTER_DEV", strHost});
    Both({"OPRATE_REGISTER_DEV_LIST", R"("validNum":2,"hostIP":)" + ListOf(2, "{" + strHost + "}")},
         QVNET_IVA_GetRegistDevList, QVNET_IVA_SetRegistDevList);
    Both({"OPRATE_USER_ONLINE", R"("validNum":1,"opt":2,"blockTime":3,"online":[{"id":4,"ip":"a","name":"b"}])"},
         QVNET_IVA_GetOnlineConfig, QVNET_IVA_SetOnlineConfig);
    Both({"COMMAND_MULTIUSERCFG", Numbers("nSize nNum"), kChannel2}, QVNET_IVA_GetMultiUserParam,
         QVNET_IVA_SetMultiUserParam, 2);
}

TEST_F(F5AnalyticsSettingsTest, CashMachines) {
    Both({"ATM1_ALARMAREA_FACE",
          R"("size":84,"logicChn":1,"faceAreaNum":2,"faceArea":)" + Objects(2, "maxsize minsize left top right bottom"),
          kChannel2},
         QVNET_IVA_GetATMAreaFaceParm, QVNET_IVA_SetATMAreaFaceParm, 2);
    Both({"ATM1_ALARMAREA",
          R"("size":1772,"logicChn":1,"alarmAreaNum":2,"detectArea":[{"pointNum":-1,"regionType":4},)"
          R"({"pointNum":3,"regionType":5,"point":[4294967295,0,4294967295]}])",
          kChannel2},
         QVNET_IVA_GetATMAlarmAreaParm, QVNET_IVA_SetATMAlarmAreaParm, 2);
    Both({"ATM1_PARAM",
          Numbers("size waittime updatebk camerablocked atmcamerathreold operatorlong gradientline monitorarea"),
          kChannel2},
         QVNET_IVA_GetATMParm, QVNET_IVA_SetATMParm, 2);
    const std::string strSection = R"({"iEnable":1,"TimeSection":{"enable":4294967295,)" +
                                   Numbers("startHour startMinute startSecond endHour endMinute endSecond") + "}," +
                                   Each("dstColor", "nBrightness nContrast nSaturation nHue mGain mWhitebalance") + "}";
    Both({"COMMAND_VIDEO_COLOR", R"("dstVideoColor":)" + ListOf(2, strSection), kChannel2},
         QVNET_IVA_GetATMFaceColorParm, QVNET_IVA_SetATMFaceColorParm, 2);
    Both(
        {"ATM1_ARNORMAL_FACE_PARAM",
         Numbers("size enable holdtime tracktime forebg tagminarea stillperfect stillness face facedetect alarm score"),
         kChannel2},
        QVNET_IVA_GetATMArnomalFaceParm, QVNET_IVA_SetATMArnomalFaceParm, 2);
}

TEST_F(F5AnalyticsSettingsTest, RepeatedCornersAreDropped) {
    const struct {
        ATM_DETECT_AREA area;
        int16_t nLeft;
        const char* szSent;
    } cases[] = {
        {{{1, 1, 2, 3, 3, 9}, 5, {}, 0}, 3, "[1,2,3]\n"},
        {{{0, 5, 5, 5, 0}, 5, {}, 0}, 3, "[0,5,0]\n"},
        {{{7, 7}, 1, {}, 0}, 1, "[7]\n"},
        {{{1, 2}, 30, {}, 0}, 3, "[1,2,0]\n"},
        {{{1, 2, 1, 2, 1, 2, 1, 2, 1, 2, 1, 2, 1, 2, 1, 2, 1, 2, 1, 2}, 30, {}, 0},
         30,
         "[1,2,1,2,1,2,1,2,1,2,1,2,1,2,1,2,1,2,1,2]\n"},
    };
    for (const auto& test : cases) {
        ATM_ALARMAREA_CFG config{0, 0, 1, {test.area, test.area}};
        EXPECT_EQ(QVNET_IVA_SetATMAlarmAreaParm(0, &config, 0), 0);
        EXPECT_EQ(config.detectArea[0].pointNum, test.area.pointNum);
        EXPECT_EQ(QVNET_IVA_SetATMAlarmAreaParm(m_lLoginID, &config, 0), 1);
        const CDeviceRequest request = GetLastRequest();
        EXPECT_EQ(request.GetJson()["detectArea"][0]["point"].ToText(), test.szSent);
        EXPECT_EQ(request.GetJson()["detectArea"][0]["pointNum"].Or(0), test.nLeft);
        EXPECT_EQ(config.detectArea[0].pointNum, test.nLeft);
        EXPECT_EQ(config.detectArea[1].pointNum, test.area.pointNum);  // not in use
    }
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetATMAlarmAreaParm(m_lLoginID, nullptr, 0)), QVNET_ERROR_PARAMETER);
}

TEST_F(F5AnalyticsSettingsTest, Faces) {
    Both({"FACE_AREA_PARAM",
          R"("nSize":196,"nValidNum":1,"nNoProcNum":2,"nNoProcArea":)" + Objects(2, kRect) + R"(,"faceArea":[{)" +
              Numbers("nMinFace nMaxFace") + "," + Each("area", kRect) + "}]",
          kChannel2, "", "nNoProcNum=10 nValidNum=1 "},
         QVNET_IVA_GetFaceArea, QVNET_IVA_SetFaceArea, 2);
    Both({"FACE_DETECT_PARAM", Numbers("nSize nChannel nIntervalTime nModeType nScore"), kChannel2},
         QVNET_IVA_GetFaceDetect, QVNET_IVA_SetFaceDetect, 2);
    const std::string strOverlay = Numbers("nSize nChannel nOverlayTime nOverlayMode") + ",";
    Both({"FACE_OVERLAY_PARAM", strOverlay + Each("position", kRect), kChannel2}, QVNET_IVA_GetFaceOverlay,
         QVNET_IVA_SetFaceOverlay, 2);
    Both({"FACE_OVERLAY_PARAM", strOverlay + R"("nAlarmRect":3,"position":)" + Objects(3, kRect), kChannel2, "",
          "nAlarmRect=10 "},
         QVNET_IVA_GetFaceOverlayEx, QVNET_IVA_SetFaceOverlayEx, 2);
    EXPECT_EQ(
        Get({"FACE_OVERLAY_PARAM", R"("position":[{"top":5},{"top":6}])"}, QVNET_IVA_GetFaceOverlay, -1).position.top,
        5);
}

TEST_F(F5AnalyticsSettingsTest, PlatesAndCounting) {
    const std::string strRegion = R"("size":448,"alarmAreaNum":1,"detectArea":)" + ListOf(5, kWholeArea);
    QVNET_IVA_PLATE_REGION region = Get({"LICENSE_PLATE_REGION", strRegion}, QVNET_IVA_GetLicensePlateRegion);
    m_device.SetF5("LICENSE_PLATE_REGION", "{}");
    ExpectSent(QVNET_IVA_SetLicensePlateRegion(m_lLoginID, &region),
               {"LICENSE_PLATE_REGION", strRegion, {{"RegionType", -1}}});
    EXPECT_EQ(QVNET_IVA_GetLicensePlateRegion(m_lLoginID, &region), 1);
    EXPECT_EQ(region.detectArea[4].point[19], 20U);

    Both({"LICENSE_PLATE_OSDPARAM",
          Numbers("size superimposedType superimposedX superimposedY superimposedSize superimposedTime")},
         QVNET_IVA_GetOsdLicensePlateConfig, QVNET_IVA_SetOsdLicensePlateConfig);
    Both({"LICENSE_PLATE_PARAM", Numbers("size IVSPlateIDSpringType nMinPlateWidth nMaxPlateWidth nConfigFlag") +
                                     R"(,"nLocalProvince":[7,8,9],"fSlantAngle":1.5)"},
         QVNET_IVA_GetLicensePlateConfig, QVNET_IVA_SetLicensePlateConfig);
    Both({"LICENSE_PLATE_ALARM", Numbers("size nEnable nDirection nScore")}, QVNET_IVA_GetLicensePlateAlarm,
         QVNET_IVA_SetLicensePlateAlarm);
    BothForms("STAFF_COUNT_CONFIG",
              Numbers("size nWidth nHeight nObjWidth nPassFrames nMutiObjWidth nMutiObjWidthEdge nThreshBackDiff "
                      "nThreshFrameDiff bStartPtLabel bEndPtLabel nHalfObjW") +
                  "," + Each("ptStart ptEnd ptDirection", "x y"),
              QVNET_IVA_GetStaffCountConfig, QVNET_IVA_SetStaffCountConfig, QVNET_IVA_GetStaffCountConfigEx,
              QVNET_IVA_SetStaffCountConfigEx);
}

TEST_F(F5AnalyticsSettingsTest, PerimeterRules) {
    BothForms(
        "BZS_ABNORMALPARAM",
        Numbers(
            "nSize nCmd nMinSizeWidthHeight nMaxRectArea nMinForegroundArea nThresholdTime nThresholdBlockCntLingering "
            "nStayingFrameTh nThresholdMultiPeoPersonCnt nThresholdMultiPeoFGPercent nWarningIntervalFrmsMultiPeo "
            "nThresholdMultiPeoFrmCnt nTHresholdFastMove nWarningIntervalFrmsFastMove"),
        QVNET_IVA_GetBZSAlgorithm, QVNET_IVA_SetBZSAlgorithm, QVNET_IVA_GetBZSAlgorithmV2, QVNET_IVA_SetBZSAlgorithmV2);

    const auto rules = [&](const std::string& strKey, const std::string& strRule) {
        return R"("nSize":9,"nValidNum":25,")" + strKey +
               "\":" + ListOf(18, R"({"chMemo":"gate",)" + Numbers("nSize bEnable nSerial") + "," + strRule + "}");
    };
    BothForms("BZS_RULECFGLINE",
              rules("oneLine", Each("ptStart ptEnd ptDriection", "x y") + "," +
                                   Numbers("nLineMask nFramesConfirmCrossOneWay nFramesConfirmCrossTwoWay "
                                           "nFramesConfirmTouchOneWay nFramesConfirmTouchTwoWay")),
              QVNET_IVA_GetBZSOneLineAlarmRule, QVNET_IVA_SetBZSOneLineAlarmRule, QVNET_IVA_GetBZSOneLineAlarmRuleV2,
              QVNET_IVA_SetBZSOneLineAlarmRuleV2);
    BothForms(
        "BZS_RULECFGCLIMBWALL",
        rules("twoLine",
              Numbers("nFramesConfirmClimb") + "," +
                  Each("ptPredictStart ptPredictEnd ptPredictDirection ptDecideStart ptDecideEnd ptDecideDirection",
                       "x y")),
        QVNET_IVA_GetBZSTwoLineAlarmRule, QVNET_IVA_SetBZSTwoLineAlarmRule, QVNET_IVA_GetBZSTwoLineAlarmRuleV2,
        QVNET_IVA_SetBZSTwoLineAlarmRuleV2);
    BothForms("BZS_RULECFGREGION",
              rules("areaDetect",
                    Numbers("nRegionMask nFramesConfirmEnter nFramesConfirmLeave nFramesConfirmTouch "
                            "nFramesConfirmObjMove nFramesConfirmLinger nFramesConfirmAppear nFramesConfirmDisappear") +
                        R"(,"pynPos":)" + kWholeArea),
              QVNET_IVA_GetBZSAreaAlarmRule, QVNET_IVA_SetBZSAreaAlarmRule, QVNET_IVA_GetBZSAreaAlarmRuleV2,
              QVNET_IVA_SetBZSAreaAlarmRuleV2);

    const QVNET_IVA_BACKGROUND_UPDATE update{8, 1};
    const char* const szUpdate = R"("nSize":8,"nBackgroundUpdate":1)";
    ExpectSent(QVNET_IVA_SetBackgroundUpdate(m_lLoginID, &update), {"BACKGROUND_UPDATE", szUpdate});
    ExpectSent(QVNET_IVA_SetBackgroundUpdateV2(m_lLoginID, &update, 2), {"BACKGROUND_UPDATE", szUpdate, kChannel2});
}

TEST_F(F5AnalyticsSettingsTest, Linkage) {
    const std::string strLinkage =
        R"("size":36,"bVoice":1,"bAlarmOutEn":2,"dwAlarmOut":3,"iAOLatch":4,"iRecLatch":5,"asschn":[6,7,8,255])";
    const std::string strSections = R"("sec":)" + ListOf(7, ListOf(6, R"({"star":30615,"end":86399,"en":2147483648})"));
    BothOfAlarm({"SSB1_ALARMASSC", strLinkage + R"(,"bFtp":9,"bMail":10)", {{"Channel", 2}, {"alarmType", 72}}},
                QVNET_IVA_GetAlarmAssc, QVNET_IVA_SetAlarmAssc, 72, 2);
    BothOfAlarm({"FACE_ALARMWORKSHEET", strSections, {{"alarmType", 131}}}, QVNET_IVA_GetWorkSheet,
                QVNET_IVA_SetWorkSheet, 131, -1);
    BothOfAlarm({"ATM_AUDIOWORKSHEET", R"("iInterval":7,)" + strSections, {{"Channel", 0}, {"alarmType", 1}}},
                QVNET_IVA_GetAudioWorkSheet, QVNET_IVA_SetAudioWorkSheet, 1, 0);
    Both({"ATM_GPI_ALARMASSC", R"("enable":1,"polarity":2,"assc":{)" + strLinkage + "}", kChannel2},
         QVNET_IVA_GetGpiAssc, QVNET_IVA_SetGpiAssc, 2);
    Both({"ATM_GPI_ALARMWORKSHEET", strSections, kChannel2}, QVNET_IVA_GetGpiWorkSheet, QVNET_IVA_SetGpiWorkSheet, 2);
}

TEST_F(F5AnalyticsSettingsTest, LinkageHasItsOwnErrors) {
    ALARMASSC_CFG linkage{};
    ATM_GPI_ALARMASSC_CFG input{};
    EXPECT_EQ(ErrorOf(QVNET_IVA_GetAlarmAssc(0, 72, &linkage, 0)), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetAlarmAssc(0, 72, &linkage, 0)), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetAlarmAssc(m_lLoginID, 72, nullptr, 0)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(ErrorOf(QVNET_IVA_SetGpiAssc(0, &input, 0)), QVNET_ERROR_FAILED);
}

TEST_F(F5AnalyticsSettingsTest, EachAlarmTypeBelongsToAScene) {
    const std::pair<int32_t, const char*> cases[] = {
        {0, "ATM1"},   {51, "PLATEID"}, {52, "ATM1"},  {60, "ATM1"},  {61, "HDCT"},  {63, "HDCT"}, {64, "ATM1"},
        {70, "ATM1"},  {71, "SSB1"},    {83, "SSB1"},  {84, "ATM1"},  {100, "ATM1"}, {101, "BZS"}, {114, "BZS"},
        {115, "ATM1"}, {130, "ATM1"},   {131, "FACE"}, {133, "FACE"}, {134, "ATM1"}};
    const ALARMASSC_CFG config{};
    for (const auto& [nType, szScene] : cases) {
        EXPECT_EQ(QVNET_IVA_SetAlarmAssc(m_lLoginID, nType, &config, 0), 1);
        EXPECT_EQ(GetLastRequest().GetJson()["Request"].ToText(),
                  R"({"Channel":0,"Name":")" + std::string(szScene) +
                      R"(_ALARMASSC","OperateType":"SetConfig","alarmType":)" + std::to_string(nType) + "}\n");
    }
}

TEST_F(F5AnalyticsSettingsTest, Scenes) {
    std::string strAreas = R"([{"point":[0,23003136,23003423,287],"pointNum":4,"regionType":30})";
    for (int i = 1; i < 10; ++i)
        strAreas += R"(,{"point":[4294967295,)" + std::to_string(i) + R"(],"pointNum":2,"regionType":5})";
    strAreas += "]";
    const std::string strPicture = R"("nSize":1,"nWidth":2,"nHeight":3,"nForegroundTh":4,"nObjHeight":5,)"
                                   R"("bImgTransform":6,"fTransformParam":0.5,"fTransformParamInv":-2.0,)";
    BothForms("BZS_INITPARAM", strPicture + R"("pPolygonNoProc":{"size":7,"areaNum":3,"detectArea":)" + strAreas + "}",
              QVNET_IVA_GetBZSBasicSet, QVNET_IVA_SetBZSBasicSet, QVNET_IVA_GetBZSBasicSetV2,
              QVNET_IVA_SetBZSBasicSetV2);

    const std::string strPolygons = R"("PolygonNoProc":{"size":7,"areaNum":10,"detectArea":)" + strAreas + "}";
    Both({"SSB1_HALLFUNC", strPicture + strPolygons, kChannel2}, QVNET_IVA_GetSSBHallFunc, QVNET_IVA_SetSSBHallFunc, 2);
    Both({"SSB1_ROOMPARAM", Numbers("nSize nThFg nThArea nWarningInterval nNoProcess") + "," + strPolygons, kChannel2},
         QVNET_IVA_GetSSBRoomFunc, QVNET_IVA_SetSSBRoomFunc, 2);
    Both({"SBB1_ABNORMALPARAM",
          Numbers("nSize nCmd nMinSizeWidthHeight nMaxRectArea nMinForegroundArea nThresholdTime nTotaolDisLingering "
                  "nTotalStayingTime nTotalStayInterval nGatherNum nWarningInterval nTotalMultiPeoTime nTotalFellTime "
                  "nStatAtmSideTime nIntervalAlarm nInForbiddenAreaTime nTotalFightingTime nIntervalFighting "
                  "nFightThInFrame nFightThInFramePixel bBottomRule bHeightChangeRule nFrameGrayChangeTh") +
              R"(,"bUnused":-24)",
          kChannel2},
         QVNET_IVA_GetSSBHallAbnormal, QVNET_IVA_SetSSBHallAbnormal, 2);
    Both({"ALARM_ENABLE", Numbers("size nType nSubType atmAlarmEnable"), kChannel2}, QVNET_IVA_GetAlarmEnable,
         QVNET_IVA_SetAlarmEnable, 2);

    // The size comes back by another name.
    const std::string strCamera =
        R"("size":0,)" +
        Numbers(
            "bDetectBright bDetectNoSignal bDetectBlock bDetectColor bDetectBlur bDetectNoise nBrightSensitivity "
            "nNoSignalSensitivity nBlockSensitivity nColorSensitivity nBlurSensitivity nNoiseSensitivity "
            "nAlarmDurationTh nBrightTh");
    CF5Case camera{
        .szName = "SSB1_CAMEREABNORMAL", .strMembers = strCamera, .parameters = kChannel2, .strLimited = "size=0 "};
    Both(camera, QVNET_IVA_GetSSBCameraAbnormal, QVNET_IVA_SetSSBCameraAbnormal, 2);
    camera.szName = "BZS_CAMERAABNORMAL";
    Both(camera, QVNET_IVA_GetBZSCameraAbnormalV2, QVNET_IVA_SetBZSCameraAbnormalV2, 2);
    camera.parameters.clear();
    Both(camera, QVNET_IVA_GetBZSCameraAbnormal, QVNET_IVA_SetBZSCameraAbnormal);
}

}  // namespace
