// Analysis rules, video inputs, event groups, short messages and encoding, through the configuration commands.
#include "api/f6_test.h"

namespace {

class F6Settings : public F6DeviceTest {
  protected:
    // The size is taken from the argument itself, so passing an array offers room for all its
    // records. For analysis rules dwExtra is the rule type, which decides the table that is read.
    template <class T>
    int32_t Get(uint32_t dwCommand, int32_t lChannel, T& config, uint32_t dwExtra = 0) {
        return QVNET_GetDevConfigEx(m_lLoginID, dwCommand, dwExtra, lChannel, &config, sizeof(config), &m_nReturned,
                                    kWait);
    }
    template <class T>
    int32_t Set(uint32_t dwCommand, int32_t lChannel, T& config, uint32_t dwExtra = 0) {
        return QVNET_SetDevConfigEx(m_lLoginID, dwCommand, dwExtra, lChannel, &config, sizeof(config), kWait);
    }

    uint32_t m_nReturned = 0;
    // Kept on the heap because the structure takes hundreds of kilobytes. make_unique
    // value-initialises it, so a test that writes without reading first starts with no rules.
    const std::unique_ptr<ANALYSE_RULE_CFG> m_rules = std::make_unique<ANALYSE_RULE_CFG>();
};

// Two equal rules are read into the structure and written back, and the device's table must come
// out as it was. Before the write the table is emptied with null: Set merges into what the device
// holds, so a value lost in the structure would otherwise be filled in from there and stay
// unnoticed.
TEST_F(F6Settings, RulesOfEachLayoutKeepTheirValues) {
    const std::string strRegion = "'DetectRegion':[[1,2],[3,4],[5,6]],";
    const std::string strTriggers = "'TriggerPosition':['TopCenter','BottomCenter'],";
    const struct {
        uint32_t nType;
        std::string strName;
        std::string strConfig;
        // The parameters are looked at as raw 32-bit words, which pins down the binary layout and
        // not just the round trip. Word 51, for example, is read at byte 204, where 77 is found
        // because the lowest byte comes first on a little-endian machine.
        size_t nWord;  // of the parameters, where 77 is expected
    } cases[] = {
        {101, "CrossLineDetection", strTriggers + "'Direction':'LeftToRight','DetectLine':[[77,2],[3,4]]", 2},
        {102, "CrossFenceDetection",
         strTriggers + "'Direction':'Both','UpstairsLine':[[1,2]],'DownstairsLine':[[77,4]]", 51},
        {103, "CrossRegionDetection",
         strRegion +
             "'Direction':'Enter','Action':['Cross','Inside'],'MinTargets':1,'MaxTargets':2,'MinDuration':3,"
             "'AppearReportInterval':4,'DisappearReportInterval':5,'EnterReportInterval':6,'LeaveReportInterval':77",
         65},
        {106, "NumberStat", strRegion + "'Type':'Region','UpperLimit':77,'Direction':'Both','DetectLine':null", 1},
        {204, "SSBRemnants", strRegion + strTriggers + "'MinDuration':3,'MinSizeWidthHeight':77", 59},
        {201, "SSBPeopelHover",
         strRegion + strTriggers +
             "'MinDuration':3,'TriggerTargetsNumber':77,'TotalStayingInterval':5,'TotalLingeringDistance':6",
         59},
        {117, "RetrogradeDetection",
         strRegion + strTriggers + "'Direction':[[7,8],[9,9]],'Sensitivity':2,'RetrogradeRange':77", 108},
        {256, "AtmPeopleLongOperation", strRegion + "'Sensitivity':2,'MinDuration':77", 50},
        {100, "FaceDetection", strRegion + "'HumanFaceTypes':['M','Normal']", 50},
        {131, "PlateLicenseDetection", strRegion + strTriggers + "'MinDuration':3,'ParkingSpaceNumber':77", 59},
        {158, "VideoLossDetection", "'TimeInterval':4,'NoSignalThreshold':77", 1},
        {155, "JitterDetection", "'TimeInterval':77", 0},
        {203, "SSBPeopelsGather", strRegion + "'MinDetectRect':[[1,1],[8,8]],'TriggerTargetsNumber':5,'Sensitivity':77",
         100},
        {209, "SSBHijacking", strRegion + "'DetectMode':'ByAudio','MinDuration':3,'Sensitivity':77", 51},
        {207, "SSBSportsInvade", "'WarningInterval':3,'MinSizeArea':77", 1},
    };
    for (const auto& rule : cases) {
        SCOPED_TRACE(rule.strName);
        const std::string strName = "VideoAnalyseRuleV2.[2]." + rule.strName;
        // The fractions 1.5, 40.25 and 0.5 have exact binary forms, so they survive being stored
        // as floating-point numbers and compare equal afterwards.
        const std::string strRule =
            "{'Enable':true,'Name':'Gate','SceneType':'Yard','PtzPresetId':3,'ObjectTypes':['Human','Vehicle'],"
            "'EventHandler':{'RecordLatch':9},'Config':{'DetectID':4,'ReportInterval':5,'SizeFilter':{"
            "'MeasureMode':'Metric','Type':'ByArea','MinSize':[1.5,2],'MaxSize':[30,40.25],"
            "'CalibrateBoxs':[{'CenterPoint':[5,6],'Ratio':0.5}]}," +
            rule.strConfig + "}}";
        const std::string strTable = "[{'" + rule.strName + "':" + ListOf(2, strRule) + "}]";
        Holds(strName, strTable);
        ASSERT_EQ(Get(QVNET_CONFIG_ANALYSIS_RULES, 2, *m_rules, rule.nType), 1);
        EXPECT_EQ(m_nReturned, 486408U);
        EXPECT_EQ(m_rules->stRule[1].parameters.byReserved[4 * rule.nWord], 77);
        Holds(strName, "null");
        ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 2, *m_rules, rule.nType), 1);
        EXPECT_TRUE(HoldsJson(m_device.GetF6Config(strName).View(), strTable));
    }
}

TEST_F(F6Settings, RulesAtTheirEdges) {
    // Cuts the rule list out of the last request. It is returned as a CJson of its own, because a
    // view into the temporary from Sent couldn't outlive this function.
    const auto sentRules = [&](const char* szType) {
        CJson rules;
        rules.Root() = Sent("configManager.setConfig").View()["params"]["table"][0][szType];
        return rules;
    };
    // Nothing has been read or filled in, so there are no rules, and null takes the place of the
    // object in the table.
    ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 101), 1);
    EXPECT_TRUE(WasSent("configManager.setConfig",
                        "{'params':{'name':'VideoAnalyseRuleV2.[0].CrossLineDetection','table':[null]}}"));
    EXPECT_EQ(FailureOf(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 7)), QVNET_ERROR_PARAMETER);

    // Only a line has a size filter without asking for one.
    m_rules->nRuleNum = 1000;
    m_rules->stRule[0].parameters.stCrossLine.stTrigger = {3, {0, 7, 4}};
    ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 101), 1);
    // Without the limit of 32 the count of 1000 would run past the end of the rule array.
    EXPECT_EQ(sentRules("CrossLineDetection").View().GetSize(), 32U);
    EXPECT_TRUE(HoldsJson(sentRules("CrossLineDetection").View()[0]["Config"],
                          "{'SizeFilter':{'Type':'ByLength'},'TriggerPosition':['Center',null,'BottomCenter']}"));
    // The trigger set for the line is still in the structure and must not leak into the 'Config'
    // of type 107. The texts are compared whole, so a surplus member would fail the test.
    ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 107), 1);
    EXPECT_EQ(sentRules("PasteDetection").View()[0]["Config"].ToText(), Canonical("{'DetectID':0,'ReportInterval':0}"));

    // The device sends more than the structure holds: 40 rules become 32 and 9 actions become 8.
    // The checks look at the last rule that fits. A 'SizeFilter' that is a number counts as
    // absent.
    Holds("VideoAnalyseRuleV2.[0].CrossRegionDetection",
          "{'CrossRegionDetection':" +
              ListOf(40, "{'Config':{'Direction':'Leave','SizeFilter':7,'Action':" + ListOf(9, "'Cross'") + "}}") +
              "}");
    ASSERT_EQ(Get(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 103), 1);
    EXPECT_EQ(m_rules->nRuleNum, 32);
    EXPECT_EQ(m_rules->stRule[31].stSizeFilter.nPresent, 0);
    EXPECT_EQ(m_rules->stRule[31].parameters.stCrossRegion.nBothWays, 1);
    EXPECT_EQ(m_rules->stRule[31].parameters.stCrossRegion.nActionNum, 8);
}

TEST_F(F6Settings, ARuleKeepsWhatWasNotChanged) {
    // The change runs between the read and the write, like a caller's edit. What the structure
    // can't show has to survive this cycle, because Set starts from the table that the device
    // holds at that moment.
    const auto getAndSet = [&](
                               uint32_t nType, const std::function<void()>& change = [] {}) {
        EXPECT_EQ(Get(QVNET_CONFIG_ANALYSIS_RULES, 1, *m_rules, nType), 1);
        change();
        EXPECT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 1, *m_rules, nType), 1);
    };
    // A type without a layout.
    const std::string strStay = "VideoAnalyseRuleV2.[1].StayDetection";
    // The region and the duration have no place in the structure for this type, so they can only
    // survive by being kept from the device's table.
    const auto stay = [](int nInterval) {
        return Canonical(
            "[{'StayDetection':[{'Name':'Gate','Enable':1,'Config':{'DetectRegion':[[1,2],[3,4]],"
            "'MinDuration':30,'ReportInterval':" +
            std::to_string(nInterval) + "},'EventHandler':{'TimeSection':[['1 00:00:00-24:00:00']]}}]}]");
    };
    Holds(strStay, stay(5));
    getAndSet(111);
    EXPECT_EQ(m_device.GetF6Config(strStay).ToText(), stay(5));
    getAndSet(111, [&] { m_rules->stRule[0].nReportInterval = 6; });
    EXPECT_EQ(m_device.GetF6Config(strStay).ToText(), stay(6));
    // The refusal is set after Get, so it meets the read that Set makes for itself. It must not
    // lead to a write from the structure alone, which would drop the region and the duration.
    getAndSet(111, [&] { m_device.Disturb("configManager.getConfig", {.refusal = -1}, 1); });
    EXPECT_EQ(m_device.GetF6Config(strStay).ToText(), stay(6));

    // What the structure holds in part only, and a filter that isn't there.
    const std::string strLine = "VideoAnalyseRuleV2.[1].CrossLineDetection";
    // ListOf gives '[[7,8],[7,8],...]', and replace(1, 5, ...) exchanges the five characters of
    // its first point. With '[7,9]' the list has one changed point and 29 old ones.
    const auto line = [](const std::string& strPoint, const std::string& strFilter = "") {
        return Canonical(
            "[{'CrossLineDetection':[{'Name':'A name that is longer than its field','Config':{"
            "'Direction':'RightToLeft','DetectLine':" +
            ListOf(30, "[7,8]").replace(1, 5, strPoint) + strFilter + "}}]}]");
    };
    Holds(strLine, line("[7,8]"));
    // The name is longer than its field, so the structure has a cut copy. Writing that copy back
    // would shorten the device's name; an unchanged field must leave the original alone.
    getAndSet(101);
    EXPECT_EQ(m_device.GetF6Config(strLine).ToText(), line("[7,8]"));
    getAndSet(101, [&] { m_rules->stRule[0].parameters.stCrossLine.stLine.point[0].y = 9; });
    EXPECT_EQ(m_device.GetF6Config(strLine).ToText(), line("[7,9]"));
    // Setting nPresent on a rule without a filter adds one from the structure's zeros, which go
    // out as 'Pixel', 'ByLength' and sizes of 0.0.
    getAndSet(101, [&] { m_rules->stRule[0].stSizeFilter.nPresent = 1; });
    const std::string strFilter =
        ",'SizeFilter':{'MeasureMode':'Pixel','Type':'ByLength','MinSize':[0.0,0.0],'MaxSize':[0.0,0.0]}";
    EXPECT_EQ(m_device.GetF6Config(strLine).ToText(), line("[7,9]", strFilter));
    getAndSet(101, [&] { m_rules->stRule[0].stSizeFilter.nPresent = 0; });  // a line keeps it
    EXPECT_EQ(m_device.GetF6Config(strLine).ToText(), line("[7,9]", strFilter));
}

TEST_F(F6Settings, ARuleKeepsTheEntriesThatItsStructureDoesNotShow) {
    const std::string strName = "VideoAnalyseRuleV2.[0].AtmPeopleLongOperation";
    const auto changed = [&](const std::string& strHandler, const std::function<void(EVENT_HANDLER_CFG&)>& change) {
        Holds(strName, "[{'AtmPeopleLongOperation':[{'Name':'Gate','EventHandler':{" + strHandler + "}}]}]");
        EXPECT_EQ(Get(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 256), 1);
        change(m_rules->stRule[0].stHandler);
        EXPECT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 256), 1);
        const CJson table = m_device.GetF6Config(strName);
        return table.View()[0]["AtmPeopleLongOperation"][0]["EventHandler"].ToText();
    };
    // Of 20 channels the structure has room for 16.
    const auto channels = [](int nFirst) {
        std::string strChannels;
        for (int i = nFirst; i < 20; ++i)
            strChannels += (i == nFirst ? "" : ",") + std::to_string(i);
        return "'RecordChannels':[" + strChannels + "]";
    };
    const auto removeFirst = [](int nCount) {
        return [=](EVENT_HANDLER_CFG& handler) {
            std::rotate(handler.nRecordChannels, handler.nRecordChannels + nCount, handler.nRecordChannels + 16);
            handler.nRecordChannelNum -= nCount;
        };
    };
    // The hidden channels 16 to 19 stay in both cases: without channel 0 the device keeps 1 to 19,
    // and with the visible part emptied it keeps 16 to 19. An empty list in the structure
    // therefore doesn't mean an empty list on the device.
    for (const int nCount : {1, 16})
        EXPECT_EQ(changed(channels(0), removeFirst(nCount)), Canonical("{" + channels(nCount) + "}"));

    // The structure shows one of these.
    const struct {
        // Preset numbers to be put into the structure, where 'None' and 'Tour' don't appear.
        // Changing 3 to 4 keeps the place and the trailing 7, a second preset is added at the end
        // with zeros, and an empty list removes the preset alone.
        std::vector<int32_t> numbers;
        const char* szLinks;
    } cases[] = {
        {{3}, "['None',0],['Preset',3,0,0,7],['Tour',1]"},
        {{4}, "['None',0],['Preset',4,0,0,7],['Tour',1]"},
        {{3, 5}, "['None',0],['Preset',3,0,0,7],['Tour',1],['Preset',5,0,0,0]"},
        {{}, "['None',0],['Tour',1]"},
    };
    for (const auto& [numbers, szLinks] : cases) {
        const auto setNumbers = [&](EVENT_HANDLER_CFG& handler) {
            handler.nPtzLinkNum = 0;
            for (const int32_t nNumber : numbers) {
                EVENT_HANDLER_PTZ_LINK& link = handler.stPtzLink[handler.nPtzLinkNum++];
                link.nAction = QVNET_PTZ_LINK_PRESET;
                link.nNumber = nNumber;
            }
        };
        EXPECT_EQ(changed("'PtzLink':[['None',0],['Preset',3,0,0,7],['Tour',1]]", setNumbers),
                  Canonical("{'PtzLink':[" + std::string(szLinks) + "]}"));
    }

    // An empty title has its place.
    EXPECT_EQ(changed("'VideoTitle':[null,{'Text':'a'}]",
                      [](EVENT_HANDLER_CFG& handler) { SafeStrCopy(handler.stVideoTitle[1].szText, "b"); }),
              Canonical("{'VideoTitle':[null,{'Text':'b'}]}"));
}

TEST_F(F6Settings, RulesAreKnownAgainByTheirNames) {
    const std::string strName = "VideoAnalyseRuleV2.[0].SSBSportsInvade";
    // 'Own' is a member that the structure lacks, so it tells which of the device's rules a
    // written one was merged with. A 0 means none: the rule is new.
    const auto getRules = [&] {
        const CJson table = m_device.GetF6Config(strName);
        std::string strRules;
        for (size_t i = 0; i < table.View()[0]["SSBSportsInvade"].GetSize(); ++i) {
            const CJsonView rule = table.View()[0]["SSBSportsInvade"][i];
            strRules += rule["Name"].Or("") + std::to_string(rule["Own"].Or(0)) + " ";
        }
        return strRules;
    };
    // substr(1) drops the bracket that ListOf opens with, so its 30 rules continue the list begun
    // here. That makes 33, one more than the structure's 32 places.
    Holds(strName, "{'SSBSportsInvade':[{'Name':'a','Own':1},{'Name':'b','Own':2},{'Name':'a','Own':3}," +
                       ListOf(30, "{'Name':'c','Own':4}").substr(1) + "}");
    ASSERT_EQ(Get(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 207), 1);
    // The second of three goes, the fourth is renamed, and one comes in front. The last had no place in the structure.
    m_rules->nRuleNum = 4;
    // The names a, b, a, c become a, a, b, d and, after the rotation, d, a, a, b. Equal names are
    // matched in order, so the two rules 'a' get back 1 and 3; 'b' gets 2 although it moved; 'd'
    // matches nothing and gets 0. The 'c4' at the end is the 33rd rule, kept because the structure
    // couldn't show it, while the other rules 'c' are gone.
    std::swap(m_rules->stRule[1], m_rules->stRule[2]);
    SafeStrCopy(m_rules->stRule[3].szName, "d");
    std::rotate(m_rules->stRule, m_rules->stRule + 3, m_rules->stRule + 4);
    ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 207), 1);
    EXPECT_EQ(getRules(), "d0 a1 a3 b2 c4 ");

    m_rules->nRuleNum = 0;
    // With no rules left, the rule list goes but its neighbour 'Own' stays. Where the list was the
    // sole member, null takes the place of the object.
    Holds(strName, "[{'SSBSportsInvade':[{'Name':'a'}],'Own':{'Scene':5}}]");
    ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 207), 1);
    EXPECT_EQ(m_device.GetF6Config(strName).ToText(), Canonical("[{'Own':{'Scene':5}}]"));
    Holds(strName, "[{'SSBSportsInvade':[{'Name':'a'}]}]");
    ASSERT_EQ(Set(QVNET_CONFIG_ANALYSIS_RULES, 0, *m_rules, 207), 1);
    EXPECT_EQ(m_device.GetF6Config(strName).ToText(), "[null]\n");

    // The read isn't answered, so Set must fail without writing: a write that doesn't know the
    // device's table would lose what the structure lacks. The count of 3 is that of the three
    // successful calls above.
    m_device.Disturb("configManager.getConfig", {.nCopies = 0});
    EXPECT_EQ(
        QVNET_SetDevConfigEx(m_lLoginID, QVNET_CONFIG_ANALYSIS_RULES, 207, 0, m_rules.get(), sizeof(*m_rules), 200), 0);
    EXPECT_EQ(m_device.CountRequests("configManager.setConfig"), 3U);
}

TEST_F(F6Settings, VideoInputKeepsItsThreeSetsAndFlashControls) {
    // Gives each key the next number, starting at 11, so that two fields mixed up can't go
    // unnoticed. The counter lives in the lambda, which is why options captures it by reference; a
    // copy would hand out the same numbers again.
    auto numbers = [nLast = 10](const std::string& strKeys) mutable {
        std::istringstream keys(strKeys);
        std::string strMembers;
        for (std::string strKey; keys >> strKey;)
            strMembers += (strMembers.empty() ? "'" : ",'") + strKey + "':" + std::to_string(++nLast);
        return strMembers;
    };
    const auto options = [&numbers](int nGain) {
        return "'AutoSyncPhase':true,'Mirror':true,'Flip':true,'IrisAuto':true,'GainAuto':true,'ImageMode':'Real',"
               "'ExternalSyncPhase':1.5,'BacklightRegion':[1,2,3,4],'WhiteBalance':'Auto',"
               "'WhiteBalanceDatumRect':[5,6,7,8]," +
               numbers(
                   "ExternalSync AntiFlicker Rotate90 Delog ColorMode Compansation WideDynamicRange "
                   "GlareInhibition WideDynamicRangeMode Backlight DayNightColor DayNightSwitchDelay "
                   "PhotoresistorNight2DayThreshold PhotoresistorDay2NightThreshold SenosorNight2DayThreshold "
                   "SensorDay2NightThreshold MixedDay2NightThreshold ApertureSensitivity ExposureSpeed "
                   "ExposureMode ExposureValue1 ExposureValue2 ColorTemperatureLevel ColorTemperatureLevel2 "
                   "GainRed GainGreen GainBlue GainMin GainMax DigitalGain SmartIrMode SmartIrLevel "
                   "DSmartIrNearLevel DSmartIrFarLevel") +
               ",'TemporaryConfigs':{" +
               numbers("AntiFlicker Delog ExposureMode ExposureValue1 ExposureValue2 GainMin GainMax") +
               "},'Gain':" + std::to_string(nGain);
    };
    const std::string strFlash = "Mode Value PreValue Pole DutyCycle FrequencyMultiple DelayTime";
    // C++ doesn't fix the order in which the operands of + are evaluated, so which number a key
    // gets may vary. That does no harm as long as this one text serves both as the device's table
    // and as the expectation.
    const std::string strTable =
        "{" + options(1) + ",'NormalOptions':{" + options(2) + "},'NightOptions':{" + options(3) + "," +
        numbers(
            "SwitchMode SunriseHour SunriseMinute SunriseSecond SunsetHour SunsetMinute SunsetSecond "
            "BrightnessThreshold") +
        "},'FlashControl':{" + numbers(strFlash) + ",'MoreFlashControl':[{" + numbers(strFlash) +
        "},{'DelayTime':3}]},'Snapshot':{'GainAuto':true,'WhiteBalance':'Sun'," +
        numbers("ExposureSpeed ExposureValue1 ExposureValue2 ColorTemperatureLevel GainRed GainGreen GainBlue Gain") +
        "},'FocusRect':[5,6,7,8],'SignalFormat':'PAL','InfraRed':true,'Ldc':{'Yoffset':0.5," +
        numbers("Mode Ratio Xoffset") + "}," + numbers("DoubleExposure FocusMode") + "}";
    // The device sends a list, of which the first entry is read: the 99 of the second must not
    // appear in nGain. nFlashNum becomes 3, the main control and two more.
    Holds("VideoInOptions.[3]", "[" + strTable + ",{'Gain':99}]");
    VIDEO_IN_OPTIONS_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_VIDEO_INPUT, 3, config), 1);
    EXPECT_TRUE(WasSent("configManager.getConfig", "{'channel':3,'params':{'name':'VideoInOptions.[3]'}}"));
    EXPECT_THAT((std::array{config.stCurrent.nGain, config.stNormal.nGain, config.stNight.nGain, config.nFlashNum}),
                testing::ElementsAre(1, 2, 3, 3));
    ASSERT_EQ(Set(QVNET_CONFIG_VIDEO_INPUT, 3, config), 1);
    const CJson written = m_device.GetF6Config("VideoInOptions.[3]");
    EXPECT_TRUE(HoldsJson(written.View(), strTable));
    EXPECT_TRUE(
        HoldsJson(written.View(), "{'ReferenceLevel':50,'NightOptions':{'Profile':3,'ReferenceLevelEnable':false}}"));

    Holds("VideoInOptions.[3]", "[]");  // nothing that could be changed
    ASSERT_EQ(Set(QVNET_CONFIG_VIDEO_INPUT, 3, config), 1);
    EXPECT_TRUE(HoldsJson(m_device.GetF6Config("VideoInOptions.[3]").View(), strTable));

    Holds("VideoInOptions.[3]", "{'ImageMode':7,'FlashControl':{'MoreFlashControl':" + ListOf(5, "{}") + "}}");
    ASSERT_EQ(Get(QVNET_CONFIG_VIDEO_INPUT, 3, config), 1);
    EXPECT_EQ(config.stCurrent.nImageMode, 7);
    EXPECT_EQ(config.nFlashNum, 4);
}

TEST_F(F6Settings, RecordsTravelAsTheBufferHoldsThem) {
    const std::string strGroup = "{'GroupName':'Night','Enable':true,'EventHandler':{'BeepEnable':true}}";
    Holds("EventHandlerGroup", ListOf(3, strGroup));  // one more than is written, whose place nobody can tell
    EVENT_GROUP_CFG groups[2];
    ASSERT_EQ(Get(QVNET_CONFIG_EVENT_GROUPS, -1, groups), 1);
    EXPECT_EQ(m_nReturned, 2 * 7180U);
    // The channel number 1 picks no record here: the whole buffer is written, and the device's
    // list of three becomes the buffer's two.
    ASSERT_EQ(Set(QVNET_CONFIG_EVENT_GROUPS, 1, groups), 1);
    EXPECT_TRUE(HoldsJson(m_device.GetF6Config("EventHandlerGroup").View(), ListOf(2, strGroup)));
    EXPECT_EQ(m_device.GetF6Config("EventHandlerGroup").View().GetSize(), 2U);

    const auto messages = [](size_t nReceivers) {
        return "{'Enable':1,'SendInterv':5,'Receivers':" +
               ListOf(nReceivers, "{'Enable':1,'Mobile':'5550100','Name':'Desk'}") + "}";
    };
    Holds("ShortMessage", "[" + messages(70) + "]");
    SHORT_MSG_CFG configs[2];
    // The buffer has room for two records but the device has one table, so the size of one is
    // returned. The write sends that table as an object, not as a list.
    ASSERT_EQ(Get(QVNET_CONFIG_SHORT_MESSAGES, -1, configs), 1);
    EXPECT_EQ(m_nReturned, 4364U);
    ASSERT_EQ(Set(QVNET_CONFIG_SHORT_MESSAGES, -1, configs), 1);
    EXPECT_TRUE(WasSent("configManager.setConfig", "{'params':{'name':'ShortMessage','table':" + messages(70) + "}}"));
}

TEST_F(F6Settings, EncodingAndItsCapabilities) {
    const std::string strVideo =
        "'Compression':'H.265','BitRate':4096,'FPS':12.5,'GOP':50,'QualityRange':6,'Quality':4,'Width':1920,'Height':"
        "1080";
    const std::string strAudio = "'Compression':'AAC','Frequency':8000,'Depth':16,'Mode':1,'PacketPeriod':40";
    const std::string strFormat = "{'VideoEnable':1,'AudioEnable':0,'Audio':{" + strAudio +
                                  ",'Pack':'RQAV','Bitrate':64},'Video':{" + strVideo +
                                  ",'BitRateControl':'VBR','Pack':'PS','Profile':'High','SVCTLayer':'SvcTime'}}";
    const std::string strTable = "{'MainFormat':[{'OverlayIdentifyBoxEnable':true,'Video':{}},{},{}," + strFormat +
                                 "],'ExtraFormat':" + ListOf(3, strFormat) + ",'SnapFormat':" + ListOf(3, strFormat) +
                                 "}";
    Holds("Encode.[1]", ListOf(3, strTable));
    // Get fills whole records: the 100 bytes behind the second can't hold a third and must come
    // back as zeros, though nothing initialises them here.
    struct {
        ENCODE_CFG records[2];
        char szRest[100];
    } buffer;
    ASSERT_EQ(Get(QVNET_CONFIG_F6_ENCODE, 1, buffer), 1);
    EXPECT_EQ(m_nReturned, 2 * 3040U);
    EXPECT_THAT(buffer.szRest, testing::Each(0));
    EXPECT_EQ(buffer.records[1].stMain[0].stVideo.nCompression, 7);  // a "Video" that names none
    EXPECT_EQ(buffer.records[1].stMain[1].stVideo.nCompression, 0);  // no "Video"
    ASSERT_EQ(Set(QVNET_CONFIG_F6_ENCODE, 1, buffer), 1);
    EXPECT_TRUE(HoldsJson(Sent("configManager.setConfig").View(), "{'channel':1,'params':{'table':" + strTable + "}}"));
    EXPECT_EQ(FailureOf(Set(QVNET_CONFIG_F6_ENCODE, -1, buffer)), QVNET_ERROR_PARAMETER);  // each has its own
    // On a device with a single channel, -1 is accepted and goes to channel 0.
    CSimulatedDevice camera({.nChannels = 1});
    ASSERT_EQ(QVNET_SetDevConfig(LogIn(camera), QVNET_CONFIG_F6_ENCODE, -1, buffer.records, 3040, kWait), 1);
    EXPECT_TRUE(HoldsJson(camera.GetF6Config("Encode.[0]").View(), strTable));

    const std::string strCaps =
        "{'Video':{'CompressionTypes':['MJPG','New'],'bitRateOptions':[64,8192],'FPSMax':25,'MAXGop':150,"
        "'H264Profile':['High'],'RefModes':['HI'],'ResolutionTypes':" +
        ListOf(200, "'1080'") + "},'Audio':{'outChannel':2,'CompressionTypes':" + ListOf(40, "'AAC'") + "}}";
    Answers("encode.getConfigCaps",
            "{'caps':[{'MainFormat':" + ListOf(4, strCaps) + ",'SnapFormat':[{'Video':{'bitRateOptions':[64]}}]}]}");
    ENCODE_CAPS caps[2];
    ASSERT_EQ(Get(QVNET_CONFIG_F6_ENCODE_CAPS, 1, caps), 1);
    EXPECT_EQ(m_nReturned, 8460U);
    const ENCODE_VIDEO_CAPS& video = caps[0].stMain[2].stVideo;
    // The 200 resolutions are cut to 128. 'New' is an unknown compression and gives 7, the same
    // value as a 'Video' that names none.
    EXPECT_THAT((std::array{video.nCompressionNum, video.nCompression[0], video.nCompression[1], video.nResolutionNum,
                            video.nResolution[127], video.nBitRateRange[1], video.nMaxGOP, video.nProfile[0],
                            video.nRefMode[0]}),
                testing::ElementsAre(2, 5, 7, 128, 18, 8192, 150, 3, 4));
    EXPECT_EQ(caps[0].stMain[2].stAudio.nCompression[32], 4);
    EXPECT_EQ(caps[0].stMain[2].stAudio.nOutChannel, 2);
    EXPECT_EQ(caps[0].stExtra[0].stVideo.nMaxFPS, 0);
    EXPECT_EQ(caps[0].stSnap[0].stVideo.nBitRateRange[0], 0);
    const CJson call = Sent("encode.getConfigCaps");
    // The channel travels inside 'params' for this call, whereas the configuration calls have it
    // beside them.
    EXPECT_TRUE(call.View()["channel"].IsAbsent());
    EXPECT_TRUE(HoldsJson(call.View(), "{'params':{'channel':1,'stream':'Main'}}"));
    // The request carries the channel's encoding as written above, both as the old and as the new
    // configuration. Whole texts are compared, so 'Pack', 'Profile' and the other members outside
    // strVideo and strAudio must be left out.
    for (const char* szConfig : {"oldConfig", "newConfig"}) {
        EXPECT_EQ(call.View()["params"]["config"][szConfig][0]["MainFormat"][3].ToText(),
                  Canonical("{'VideoEnable':true,'AudioEnable':false,'Video':{" + strVideo + "},'Audio':{" + strAudio +
                            "}}"));
    }
}

}  // namespace
