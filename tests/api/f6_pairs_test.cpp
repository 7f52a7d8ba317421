// Every pair of get and set of F6 devices, with a device that has more than the structures hold: longer lists, longer
// texts, and members that the library doesn't know. Setting what was got leaves all of it as it was, and changing one
// field changes only that.
#include "api/f6_test.h"

namespace {

// What differs between two values, as in "[1].Name=\"Gate\" [1].Old=none ".
std::string Differences(CJsonView before, CJsonView after, const std::string& strPath = "") {
    if (before == after) return "";
    std::string strAll;
    if (before.IsObject() && after.IsObject()) {
        std::set<std::string> names;
        for (const CJsonView value : {before, after})
            for (const std::string& strName : value.GetNames())
                names.insert(strName);
        for (const std::string& strName : names)
            strAll += Differences(before[strName], after[strName], strPath + "." + strName);
    } else if (before.IsArray() && after.IsArray()) {
        for (size_t i = 0; i < std::max(before.GetSize(), after.GetSize()); ++i)
            strAll += Differences(before[i], after[i], strPath + "[" + std::to_string(i) + "]");
    } else {
        std::string strValue = after.IsAbsent() ? "none\n" : after.ToText();
        strValue.back() = ' ';
        strAll = strPath + "=" + strValue;
    }
    return strAll;
}

struct CPair {
    std::string strName;  // the device's, of the table
    std::string strTable;
    std::function<int32_t()> get;
    std::function<int32_t()> set;
    std::function<void()> change;
    std::string strChange;  // what it changes on the device
    // What any set changes there, for the reason that stands beside it.
    std::string strAlways = "";
};

const std::string kLong(600, 'x');  // no text field holds it
const std::string kOwn = "'Own':{'a':[1,[2.5]]}";

std::string Numbers(int nCount) {
    std::string strNumbers;
    for (int i = 0; i < nCount; ++i)
        strNumbers += (i == 0 ? "" : ",") + std::to_string(i);
    return "[" + strNumbers + "]";
}

const std::string kHandler =
    "'EventHandler':{'Dejitter':2,'RecordChannels':" + Numbers(32) +
    ",'VideoTitle':" + ListOf(20, "{'Text':'" + kLong + "'," + kOwn + "}") +
    ",'PtzLink':[['None',0],['Preset',3,7,8,9,10]],'TimeSection':[['1 00:00:00-24:00:00'],['1 8:00:00-9:00:00']],"
    "'MailDetail':{'AttachmentType':'sound'}," +
    kOwn + "}";

class F6Pairs : public F6DeviceTest {
  protected:
    F6Pairs() {
        Answers("commPort.getProtocolList", "{'list':['Console']}");
        // The face library has its persons and groups as tables, too.
        for (const auto& [szGet, szSet, szList, szObject] :
             {std::array{"FaceAlignment.getPersons", "FaceAlignment.modifyPerson", "persons", "person"},
              {"FaceAlignment.getGroup", "FaceAlignment.modifyGroup", "group", "group"}}) {
            const std::string strName = szObject;
            m_device.On(szGet, [this, strName, szList = std::string(szList)](const CDeviceRequest& call) {
                CJson reply;
                reply["result"] = true;
                const CJsonRef place = reply["params"][szList];
                (strName == szList ? place : place.At(0)) = m_device.GetF6Config(strName).View();
                return F6Reply(reply.ToText())(call);
            });
            m_device.On(szSet, [this, strName](const CDeviceRequest& call) {
                m_device.SetF6Config(strName, call.GetJson()["params"][strName].ToText());
                return F6Reply(R"({"result":true})")(call);
            });
        }
    }

    // A setting of QVNET_GetDevConfig, of so many records.
    template <class T>
    CPair Config(uint32_t nCommand, int32_t nChannel, const std::string& strName, const std::string& strTable,
                 size_t nRecords, std::function<void(T*)> change, const std::string& strChange,
                 const std::string& strAlways = "", uint32_t nExtra = 0) const {
        const auto config = std::make_shared<std::vector<T>>(nRecords);
        const auto nSize = static_cast<uint32_t>(nRecords * sizeof(T));
        const auto get = [=, this] {
            uint32_t nReturned = 0;
            return QVNET_GetDevConfigEx(m_lLoginID, nCommand, nExtra, nChannel, config->data(), nSize, &nReturned,
                                        kWait);
        };
        const auto set = [=, this] {
            return QVNET_SetDevConfigEx(m_lLoginID, nCommand, nExtra, nChannel, config->data(), nSize, kWait);
        };
        return {strName, strTable, get, set, [=] { change(config->data()); }, strChange, strAlways};
    }

    template <class T, class Get, class Set>
    CPair Call(const std::string& strName, const std::string& strTable, Get get, Set set,
               std::function<void(T&)> change, const std::string& strChange) const {
        const auto config = std::make_shared<T>();
        return {strName,
                strTable,
                [=] { return get(config.get()); },
                [=] { return set(config.get()); },
                [=] { change(*config); },
                strChange};
    }

    std::vector<CPair> GetPairs() const;
};

std::vector<CPair> F6Pairs::GetPairs() const {
    const std::string strTexts = "'Name':'" + kLong + "','Type':'" + kLong + "'," + kOwn;
    const std::string strScreens =
        "{'Name':'Hall','CompositeScreens':" +
        ListOf(40,
               "{" + strTexts + ",'VideoOutput':" + ListOf(130, "{'VideoOutID':'1','Rect':[0,0,4,4],'Own':1}") + "}") +
        "}";
    const std::string strTitles =
        "[{'Name':'','Own':1}," + ListOf(39, "{'IsSynToFront':true," + strTexts + "}").substr(1);
    std::string strOutputs;
    for (int i = 0; i < 130; ++i)
        strOutputs += ",{'VideoOutID':'" + std::to_string(i) + "','Color':{'Hue':1.5},'Margin':[1,2]," + strTexts + "}";

    return {
        Config<GATEWAY_WORK_MODE_CFG>(
            QVNET_CONFIG_GATEWAY_MODE, -1, "GatewayWorkMode",
            "{'Direction':'Both','Pattern':'SlavePattern','VerifyMode':2.5,'BanLedDispClr':'Blue','BanLedDisp':'" +
                kLong + "'," + kOwn + "}",
            1, [](auto* p) { p->nPattern = 0; }, ".Pattern=\"MasterPattern\" "),
        Config<ANALYSE_RULE_CFG>(
            QVNET_CONFIG_ANALYSIS_RULES, 1, "VideoAnalyseRuleV2.[1].CrossLineDetection",
            "[{'CrossLineDetection':" +
                ListOf(40, "{" + strTexts + "," + kHandler + ",'Config':{'DetectLine':" + ListOf(30, "[7,8]") +
                               ",'ReportInterval':5," + kOwn + "}}") +
                "," + kOwn + "}]",
            1, [](auto* p) { p->stRule[31].nReportInterval = 6; },
            "[0].CrossLineDetection[31].Config.ReportInterval=6 ", "", 101),
        // The device is always told these five.
        Config<VIDEO_IN_OPTIONS_CFG>(
            QVNET_CONFIG_VIDEO_INPUT, 1, "VideoInOptions.[1]",
            "{'Sharpness':70,'Mirror':false,'Gain':5.5,'ImageMode':'Soft','FlashControl':{'MoreFlashControl':" +
                ListOf(5, "{'Mode':1," + kOwn + "}") + "},'NormalOptions':{'Noise':3,'WhiteBalance':'" + kLong +
                "'},'NightOptions':{'ReferenceLevel':50,'ReferenceLevelEnable':false,'Profile':1}}",
            1, [](auto* p) { p->stCurrent.bMirror = 1; }, ".Mirror=true ",
            ".NightOptions.Profile=3 .NormalOptions.ReferenceLevel=50 .NormalOptions.ReferenceLevelEnable=false "
            ".ReferenceLevel=50 .ReferenceLevelEnable=false "),
        Config<SMART_SENSOR_CFG>(
            QVNET_CONFIG_SMART_SENSORS, -1, "SmartSensor", ListOf(3, "{'ChannelType':'Radio'," + strTexts + "}"), 3,
            [](auto* p) { p[1].nPort = 7; }, "[1].Port=7 "),
        Config<EVENT_GROUP_CFG>(
            QVNET_CONFIG_EVENT_GROUPS, -1, "EventHandlerGroup",
            ListOf(2, "{'GroupName':'Night','Enable':1," + kHandler + "," + kOwn + "}"), 2,
            [](auto* p) { SafeStrCopy(p[1].szGroupName, "Day"); }, "[1].GroupName=\"Day\" "),
        Config<EVENT_GROUP_CFG>(
            QVNET_CONFIG_EVENT_GROUPS, -1, "EventHandlerGroup", ListOf(2, "{" + kHandler + "}"), 2,
            [](auto* p) { p[0].stHandler.stPtzLink[0].nNumber = 4; }, "[0].EventHandler.PtzLink[1][1]=4 "),
        Config<EVENT_GROUP_CFG>(
            QVNET_CONFIG_EVENT_GROUPS, -1, "EventHandlerGroup", ListOf(2, "{" + kHandler + "}"), 2,
            [](auto* p) { p[0].stHandler.stSchedule.stSect[1][0].iEndHour = 10; },
            "[0].EventHandler.TimeSection[1][0]=\"1 08:00:00-10:00:00\" "),
        Config<SENSOR_ALARM_CFG>(
            QVNET_CONFIG_SENSOR_ALARMS, -1, "SensorAlarm",
            "[{'Conditions':[{'SensorID':1,'disconnect':1},{'pointId':'" + kLong + "','discrete':" + Numbers(70) +
                ",'continuous':[1,2,3]," + kOwn + "}]," + kOwn + "},5]",
            2, [](auto* p) { SafeStrCopy(p[1].discrete[2].szValue, "9"); }, "[0].Conditions[1].discrete[2]=9 "),
        Config<SHORT_MSG_CFG>(
            QVNET_CONFIG_SHORT_MESSAGES, -1, "ShortMessage",
            "{'Enable':true,'Receivers':" + ListOf(70, "{'Mobile':'" + kLong + "'," + strTexts + "}") + "}", 1,
            [](auto* p) { SafeStrCopy(p->stReceiver[63].szName, "Desk"); }, ".Receivers[63].Name=\"Desk\" "),
        Config<ANALOG_ALARM_CFG>(
            QVNET_CONFIG_ANALOG_INPUTS, -1, "AnalogAlarm", ListOf(3, "{'ChannelType':'mA'," + strTexts + "}"), 3,
            [](auto* p) { p[2].bEnable = 1; }, "[2].Enable=true "),
        Config<ALARM_IN_CFG>(
            QVNET_CONFIG_ALARM_INPUTS, -1, "Alarm", ListOf(3, "{'SensorType':'Both'," + strTexts + "}"), 3,
            [](auto* p) { p[2].nPole = 1; }, "[2].Pole=1 "),
        Config<ALARM_OUT_CFG>(
            QVNET_CONFIG_ALARM_OUTPUTS, -1, "AlarmOut",
            ListOf(3, "{'TimeSwitchDate':" + ListOf(20, "'083000'") + ",'TimeSwitchDurationTime':" + Numbers(20) + "," +
                          strTexts + "}"),
            3, [](auto* p) { p[1].switches[15].nHour = 9; }, "[1].TimeSwitchDate[15]=\"093000\" "),
        // Devices call its contact one way or the other.
        Config<ALARM_OUT_CFG>(
            QVNET_CONFIG_ALARM_OUTPUTS, -1, "AlarmOut", ListOf(2, "{'ChannelType':'NC'," + strTexts + "}"), 2,
            [](auto* p) { p[1].nContact = 0; }, "[1].ChannelType=\"NO\" [1].SensorType=\"NO\" "),
        Config<COMM_ATTR_CFG>(
            QVNET_CONFIG_SERIAL_PORTS, -1, "Comm",
            ListOf(40, "{'Port':1,'ProtocolName':'" + kLong + "','Attribute':[14400,8,'None','1']," + kOwn + "}"), 1,
            [](auto* p) { p->stPort[31].nAddress = 5; }, "[31].Address=5 "),
        Config<GENERAL_CFG>(
            QVNET_CONFIG_GENERAL, -1, "General", "{'LocalNo':1.5,'MachineName':'" + kLong + "'," + kOwn + "}", 1,
            [](auto* p) { p->nLocalNo = 2; }, ".LocalNo=2 "),
        Config<CHANNEL_TITLE_CFG>(
            QVNET_CONFIG_CHANNEL_TITLES, -1, "ChannelTitle", strTitles, 1,
            [](auto* p) { SafeStrCopy(p->stTitle[0].szName, "Gate"); }, "[0].IsSynToFront=0 [0].Name=\"Gate\" "),
        // Without a name an entry tells nothing of its title.
        Config<CHANNEL_TITLE_CFG>(
            QVNET_CONFIG_CHANNEL_TITLES, -1, "ChannelTitle", strTitles, 1,
            [](auto* p) { p->stTitle[31].szName[0] = '\0'; }, "[31].IsSynToFront=none [31].Name=none "),
        Config<ENCODE_CFG>(
            QVNET_CONFIG_F6_ENCODE, 1, "Encode.[1]",
            "{'MainFormat':" + ListOf(6, "{'Video':{'Compression':'AV1','FPS':12.5," + kOwn + "}}") +
                ",'ExtraFormat':[{'Video':{'BitRate':256,'Width':640}}]," + kOwn + "}",
            1, [](auto* p) { p->stExtra[0].stVideo.nBitRate = 512; }, ".ExtraFormat[0].Video.BitRate=512 "),
        Call<NVD_VIDEO_OUT_LIST>(
            "DecoderVideoOut", "[" + strOutputs.substr(1) + "]",
            [this](auto* p) { return QVNET_NVD_GetVideoOutCfg(m_lLoginID, p, kWait); },
            [this](auto* p) { return QVNET_NVD_SetVideoOutCfg(m_lLoginID, p, kWait); },
            [](auto& list) { list.stOutput[127].nHue = 3; }, "[127].Color.Hue=3 "),
        Call<NVD_MONITOR_WALL>(
            "DecoderMonitorWall", ListOf(2, strScreens),
            [this](auto* p) { return QVNET_NVD_GetMatrixCfg(m_lLoginID, 0, p, kWait); },
            [this](auto* p) { return QVNET_NVD_SetMatrixCfg(m_lLoginID, 0, p, kWait); },
            [](auto& wall) { wall.stScreen[31].stOutput[127].nRect[0] = 3; },
            "[0].CompositeScreens[31].VideoOutput[127].Rect[0]=3 "),
        // Devices get all members of a person and of a group, also those that they haven't told.
        Call<FACE_PERSON_RECORD>(
            "person",
            "{'personID':'p1','groupID':'g1','name':'" + kLong +
                "','sex':'Male','age':30,'idType':'','ID':'','address':'','remarks':'','threshold':0,'relevantID':'',"
                "'images':" +
                ListOf(9, "{'imageID':'i'," + kOwn + "}") + "," + kOwn + "}",
            [this](auto* p) {
                const FACE_PERSON_CONDITION condition{};
                return QVNET_FACE_GetPersonByCond(m_lLoginID, &condition, p, 1, nullptr, kWait);
            },
            [this](auto* p) { return QVNET_FACE_ModifyPerson(m_lLoginID, p->szPersonID, &p->person, kWait); },
            [](auto& record) { record.person.nAge = 31; }, ".age=31 "),
        Call<FACE_GROUP_INFO>(
            "group",
            "{'groupID':'g1','name':'" + kLong + "','personNum':1,'threshold':80,'remarks':'','channels':[5,1,200]," +
                kOwn + "}",
            [this](auto* p) { return QVNET_FACE_GetGroup(m_lLoginID, "g1", p, kWait); },
            [this](auto* p) { return QVNET_FACE_ModifyGroup(m_lLoginID, p, kWait); },
            [](auto& group) { group.nThreshold = 90; }, ".threshold=90 "),
    };
}

TEST_F(F6Pairs, ASetChangesOnlyWhatItWasAskedTo) {
    for (const CPair& pair : GetPairs()) {
        SCOPED_TRACE(pair.strName + " " + pair.strChange);
        Holds(pair.strName, pair.strTable);
        const CJson held = m_device.GetF6Config(pair.strName);
        ASSERT_EQ(pair.get(), 1);
        m_device.Disturb("configManager.getConfig", {.refusal = -1}, 1);  // the first question
        m_device.Disturb("FaceAlignment.getGroup", {.refusal = -1}, 1);
        ASSERT_EQ(pair.set(), 1);
        m_device.StopDisturbing();
        const CJson same = m_device.GetF6Config(pair.strName);
        EXPECT_EQ(Differences(held.View(), same.View()), pair.strAlways);
        pair.change();
        ASSERT_EQ(pair.set(), 1);
        EXPECT_EQ(Differences(same.View(), m_device.GetF6Config(pair.strName).View()), pair.strChange);
    }
}

}  // namespace
