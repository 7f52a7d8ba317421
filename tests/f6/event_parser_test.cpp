#include "f6/event_parser.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "f6/audio_files.h"
#include "f6/event_messages.h"
#include "f6/face_records.h"
#include "f6/sensor_values.h"
#include "runtime/text.h"
#include "simulator/test_texts.h"

namespace {

CJson Parsed(const std::string& strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << strText;
    return json;
}

std::unique_ptr<F6_ALARM_INFO> ParseEvent(const std::string& strCode, const std::string& strData) {
    auto pAlarm = std::make_unique<F6_ALARM_INFO>();
    const CJson event =
        Parsed(R"({"index":"i","from":"0.0.2.V.0@host","code":")" + strCode + R"(","Data":{)" + strData + "}}");
    EXPECT_TRUE(ParseF6Alarm(event.View(), *pAlarm));
    return pAlarm;
}

// What stands at an offset; all that isn't named is 0.
struct CAt {
    size_t nOffset;
    std::variant<std::vector<int32_t>, float, std::string> value;
};
using Ints = std::vector<int32_t>;

template <class Record>
testing::AssertionResult Holds(const Record& record, const std::vector<CAt>& fields) {
    std::vector<char> expected(sizeof(record));
    for (const auto& [nOffset, value] : fields) {
        if (const auto* pInts = std::get_if<Ints>(&value))
            std::memcpy(&expected[nOffset], pInts->data(), pInts->size() * 4);
        if (const auto* pFloat = std::get_if<float>(&value)) std::memcpy(&expected[nOffset], pFloat, 4);
        if (const auto* pText = std::get_if<std::string>(&value)) pText->copy(&expected[nOffset], pText->size());
    }
    const auto [pExpected, pFound] =
        std::mismatch(expected.begin(), expected.end(), reinterpret_cast<const char*>(&record));
    if (pExpected == expected.end()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "byte " << pExpected - expected.begin() << " is " << +*pFound;
}

TEST(EventParserTest, TheHead) {
    const auto pAlarm = std::make_unique<F6_ALARM_INFO>();
    EXPECT_FALSE(ParseF6Alarm(CJsonView(), *pAlarm));
    EXPECT_FALSE(ParseF6Alarm(Parsed("{}").View(), *pAlarm));
    EXPECT_TRUE(Holds(*pAlarm, {{8, Ints{2}}, {208, "NoIndex"}}));
    *pAlarm = {};
    EXPECT_TRUE(ParseF6Alarm(
        Parsed(R"({"code":"VideoMotion","Action":"Start","index":"3","from":"1.0.2.A.0@host","Data":{"EventID":9}})")
            .View(),
        *pAlarm));
    EXPECT_TRUE(Holds(*pAlarm, {{0, Ints{2, 1, 1, 1}}, {208, "3"}, {368, Ints{1}}}));
}

TEST(EventParserTest, WhatAllEventsHave) {
    const auto pAlarm =
        ParseEvent("VideoBlind", R"("EventID":9,"Name":"n","MediaTag":"t","UTC":86400,"UTCMS":7,"InitialUTC":90000.0,
        "TimeZone":-8,"TimeZoneDelta":30,"DST":true,"EventVideoLatch":4,"SnapCount":5,"GroupID":1,"CountInGroup":2,"IndexInGroup":3,
        "AlarmFrom":"f","videoSrc":[{"channel":"5.V.1@h","videoPath":"v"}],"Track":[null,[[1,2]]],"DetectRegion":[[3,4]],
        "SnapSrc":[{"channel":"6.V.1@h","Path":"p","snapTime":-15,"snapFormat":"","snapType":"link.big","snapSno":8,
                    "cutout":true,"relatePos":[1,2,3,4]},{"snapFormat":"x","snapType":"big","relatePos":[1,2,3,4]}],
        "Object":{"ObjectID":1,"ObjectType":"o","Category":"c","Confidence":2,"BoundingBox":[3,4,5,6],"Text":"x"},"Objects":[{},{}])");
    EXPECT_TRUE(Holds(*pAlarm, {{0, Ints{2, 0, 2, 2}},
                                {80, "n"},
                                {208, "i"},
                                {240, "t"},
                                {368, Ints{9, 1970, 1, 1, 15, 30, 0, 0x10007, 1970, 1, 1, 16, 30, 0, 0x10000, 4, 1, 5}},
                                {440, "t--v"},
                                {8756, Ints{2, 6}},
                                {8764, "t--p"},
                                {8892, Ints{15, 2, 8, 1, 1, 2, 3, 4}},
                                {17336, Ints{1, 2, 3}},
                                {17680, "f"},
                                {26896, Ints{1, 1}},
                                {26904, "o"},
                                {26936, "c"},
                                {26968, Ints{2, 3, 4, 5, 6}},
                                {26988, "x"},
                                {39060, Ints{2}},
                                {39260, Ints{1, 1, 2}},
                                {45336, Ints{1, 3, 4}}}));
}

TEST(EventParserTest, EachLayoutOfDetails) {
    const std::string strPlate =
        R"("PlateInfo":{"Location":[1,2,3,4],"Number":"n","Type":"t","PlateColor":"x","ColorType":"Red","Bright":6,"Direction":7,"Confidence":8})";
    const std::string strThermal =
        R"("Thermal":{"Condition":"Lower","Result":"AvgTemp","Temp":1.5,"Unit":"C","TempContrast":2.5})";
    const struct {
        const char* szCode;
        std::string strData;
        std::vector<CAt> detail;
        const char* szDetail = "";
    } kCases[] = {
        {"AnalogAlarm",
         R"("EventCode":"ValueStrike","SensorID":7,"SensorType":"t","Name":"n","CustomKey":"k","params":{"table":[{"type":"float","value":25}]})",
         {{0, Ints{3, 7}},
          {8, "t"},
          {40, "n"},
          {72, Ints{1}},
          {140, Ints{1, 25}},
          {148, 25.0F},
          {152, "25"},
          {6796, "k"}},
         "ValueStrike"},
        {"CrossLineDetection",
         R"("DetectLine":[[1,2],[3,4]],"StatResult":5,"Direction":"RightToLeft")",
         {{0, Ints{2, 1, 2, 3, 4}}, {196, Ints{5, 1}}},
         "RightToLeft"},
        {"CrossFenceDetection",
         R"("UpstairsLine":[[1,2]],"DownstairsLine":[[3,4]],"Direction":"Both")",
         {{0, Ints{1, 1, 2}}, {196, Ints{1, 3, 4}}, {392, Ints{2}}}},
        {"CrossRegionDetection", R"("Action":"Inside","Direction":"Leave")", {{0, Ints{3, 1}}}, "Leave"},
        {"FlowStat", R"("Forward":1,"Backward":2,"UpperLimit":3)", {{0, Ints{1, 2, 3}}}},
        {"NumberStat",
         R"("Number":1,"EnteredNumber":2,"ExitedNumber":3,"UpperLimit":4,"Type":"ExitOver")",
         {{0, Ints{1, 2, 3, 4, 3}}}},
        {"RetrogradeDetection", R"("Direction":[[1,2,9],[3,4],[9,9]])", {{0, Ints{1, 2, 3, 4}}}},
        {"DensityDetection", R"("Density":4)", {{0, Ints{4}}}},
        {"HDCTHumanNums", R"("Number":4)", {{0, Ints{4}}}},
        {"ParkingGateway",
         strPlate +
             R"(,"FirstColor":1,"FirstColorRate":0.5,"SecondColorRate":0.25,"Lane":2,"Speed":30,"Shutter":3,"Gain":4,"FillLightState":5,"TriggerType":6,"TriggerId":7)",
         {{0, Ints{1, 2, 3, 4}},
          {16, "n"},
          {48, "t"},
          {80, "Red"},
          {112, Ints{5, 6, 7, 8}},
          {384, Ints{1}},
          {392, 0.5F},
          {396, 0.25F},
          {400, Ints{2}},
          {404, 30.0F},
          {408, Ints{3, 4, 5, 6, 7}}}},
        {"ParkingSpaceDetection", R"("ParkingSpaceNumber":9,"Status":"ParkingSpaceBook")", {{0, Ints{9, 2}}}},
        {"PlateLicenseDetection",
         R"("ParkingSpaceNumber":9,"PlateInfo":{"Location":[1,2,3],"PlateColor":"x"},"CarColor":"c","AutoLogo":"l","CarType":"t")",
         {{0, Ints{9}}, {84, "x"}, {388, "c"}, {420, "l"}, {452, "t"}}},
        {"FaceStranger",
         R"("Target":[{"groupID":"g","groupName":"G","person":{"personID":"p","name":"n","age":3},"matchRate":4,"occurTime":"2021-06-01 08:30:00",
            "statisticEndTime":5,"statisticMatchedTimes":6,"image":{"imageID":"m","temperature":36.5,"mask":1}}],
            "SnapSrc":[{"channel":"2.V.0@h","snapType":"small"},{"channel":"3.V.0@h","snapType":"original"},
            {"channel":"2.V.0@h","snapType":"big","snapSno":1},{"channel":"2.V.0@h","snapType":"big","snapSno":2}])",
         {{0, "i"},
          {32, Ints{2, 2021, 6, 1, 8, 30}},
          {60, "g"},
          {92, "G"},
          {124, "p"},
          {156, "n"},
          {192, Ints{3}},
          {1160, Ints{4}},
          {1164, "m"},
          {1376, Ints{2}},
          {1512, Ints{2, 1}},
          {1692, Ints{6}},
          {1696, 36.5F},
          {1700, Ints{1}}}},
        {"FaceAlignment", R"("SnapCount":5000,"Target":{"groupID":"g"})", {{0, "i"}, {32, Ints{2}}}},
        {"MotionDirectedDistance", R"("Distance":4)", {{0, Ints{4}}}},
        {"DressCodeDetection", R"("FaceAlignState":"FaceStranger","Persons":[{"name":"n"}])", {{0, Ints{3}}, {4, "n"}}},
        {"CharacterDetection", R"("Direction":"None")", {{0, Ints{2}}}},
        {"UnbalanceDetection", R"("FaultDetail":"f","Description":"d")", {{0, "f"}, {32, "d"}}, "f"},
        {"ThermalTempRulesAlarm", strThermal, {{0, Ints{1, 2}}, {8, 1.5F}, {12, "C"}}},
        {"ThermalTempContrast", strThermal, {{0, Ints{1, 2}}, {12, "C"}, {44, 2.5F}}},
        {"ThermalHotTracking", strThermal, {{8, 1.5F}, {12, "C"}}},
        {"FaceDetection", R"("Number":4,"Direction":"Leave")", {}},
        {"CrossLineDetection", R"("DetectLine":"x","StatResult":[1],"Direction":1)", {}},
        {"AlarmLocal", R"("EventCode":1,"SensorID":"7","Name":{},"params":{"table":{"value":1}})", {}},
    };
    for (const auto& test : kCases) {
        const auto pAlarm = ParseEvent(test.szCode, test.strData);
        EXPECT_TRUE(Holds(pAlarm->detail, test.detail)) << test.szCode;
        EXPECT_STREQ(pAlarm->szDetail, test.szDetail) << test.szCode;
    }
}

TEST(EventParserTest, AttributesGoByTheTypeOfTheObject) {
    const std::string strExtra =
        R"("Extra":{"Glass":"SunGlass","Cat":"Scarf","Mask":"Maskless","Live":"Liveness","Age":30,"Sex":"Woman",
        "Posture":"Head","MotorCategory":"ForkliftTruck","PlateType":"BigBus","PlateColor":"GraDually","MotorColor":"Brown",
        "NonMotorColor":"Grey","NonMotorCategory":"Tricycle","Helmet":"HelmetNess","Raincoat":"RaincoatLess","UpperStyle":"Striped",
        "UpperColor":"Red","LowerStyle":"Longuette","LowerColor":"Blue","Bag":"Trunk","AgeRange":"young","Umbrella":"Umbrellaness"})";
    const std::pair<std::string, std::vector<CAt>> kCases[] = {
        {R"("HumanFace")", {{0, Ints{3, 3, 2, 1, 30, 2}}}},
        {R"("Vehicle","Category":"Motor")", {{0, Ints{2, 17, 25, 7, 12}}}},
        {R"("Vehicle","Category":"Non-Motor")", {{0, Ints{2, 2, 2, 2, 1}}}},
        {R"("Human")", {{0, Ints{5, 6, 4, 5, 5, 2, 0}}, {28, "young"}, {60, Ints{2}}}},
        {R"("Vehicle")", {}},
    };
    for (const auto& [strType, attributes] : kCases) {
        const auto pAlarm = ParseEvent("x", R"("Objects":[null,{"ObjectType":)" + strType + "," + strExtra + "}]");
        EXPECT_TRUE(Holds(pAlarm->objects[1].attributes, attributes)) << strType;
    }
}

TEST(EventParserTest, ListsAndTextsAreCut) {
    const std::string strLong = '"' + std::string(300, 'x') + '"';
    const auto p = ParseEvent(
        "AlarmLocal", R"("MediaTag":)" + strLong + R"(,"EventCode":)" + strLong + R"(,"Objects":)" + ListOf(40, "{}") +
                          R"(,"SnapSrc":)" + ListOf(40, "{}") + R"(,"videoSrc":)" + ListOf(40, R"({"videoPath":"v"})") +
                          R"(,"Track":)" + ListOf(40, ListOf(30, "[1,2]")) + R"(,"params":{"table":)" +
                          ListOf(20, "{}") + "}");
    EXPECT_EQ((Ints{p->nObjectCount, p->nSnapCount, p->nVideoCount, p->nTrackCount, p->tracks[31].nCount,
                    p->detail.sensor.nValueCount}),
              (Ints{32, 32, 32, 32, 24, 16}));
    EXPECT_EQ(std::strlen(p->videos[31].szPath), 127U);
    EXPECT_EQ(std::strlen(p->szDetail), 63U);
    EXPECT_EQ(ParseEvent("x", R"("SnapCount":50,"SnapSrc":"x")")->nSnapCount, 50);
}

TEST(EventParserTest, SensorValues) {
    const struct {
        std::string strMembers;
        int32_t nType;
        std::vector<CAt> fields;
    } kCases[] = {
        {R"("value":25.0)", -1, {{64, Ints{1}}, {72, 25.0F}, {76, "25.000000"}}},
        {R"("value":12345678.91)", -1, {{64, Ints{1}}, {72, 12345679.0F}, {76, "12345678.910000"}}},
        {R"("value":-1.5e300)", -1, {{64, Ints{1}}, {72, -HUGE_VALF}, {76, "-1.5e+300"}}},
        {R"("value":1.5)", 2, {{64, Ints{2}}}},
        {R"("value":true)", 2, {{64, Ints{2, 1}}, {72, 1.0F}, {76, "1"}}},
        {R"("value":3000000000)", -1, {{64, Ints{1, -1294967296}}, {72, 3e9F}, {76, "3000000000"}}},
        {R"("value":-7)", 2, {{64, Ints{2, -7}}, {72, -7.0F}, {76, "-7"}}},
        {R"("value":"081500")", -1, {{64, Ints{2}}, {76, "081500"}}},
        {R"("value":"081500")", 4, {{64, Ints{4}}, {76, "081500"}, {216, Ints{8, 15}}}},
        {R"("value":"20210601_081502")",
         3,
         {{64, Ints{3}}, {76, "20210601_081502"}, {204, Ints{2021, 6, 1, 8, 15, 2}}}},
        {R"("value":[],"PointID":"P","pointID":"long","name":"n","unit":"u","platformID":"f","time":"2021-6-1 8:15:2","dateTime":"1999-1-1")",
         -1,
         {{0, "P"}, {32, "n"}, {64, Ints{-1}}, {232, Ints{2021, 6, 1, 8, 15, 2}}, {260, "u"}, {292, "f"}}},
    };
    for (const auto& test : kCases) {
        SENSOR_POINT_VALUE value{};
        ParseSensorPointValue(Parsed("{" + test.strMembers + "}").View(), value, test.nType);
        EXPECT_TRUE(Holds(value, test.fields)) << test.strMembers;
    }
}

TEST(EventParserTest, APicturesRecord) {
    F6_ALARM_PICTURE p{};
    ParseF6AlarmPicture(
        Parsed(
            R"({"realtime":1,"src":"5.V.1@h","snapFormat":"","snapType":"link.original","snapTime":-1500,"snapSno":4})")
            .View(),
        p);
    EXPECT_EQ((Ints{p.bRealTime, p.nChannel, p.nKind, p.nSnapTime, p.nSnapSno}), (Ints{1, 5, 3, 1500, 4}));
}

template <class Record>
std::string Built(void (*pBuild)(CJsonRef, const Record&), const Record& record) {
    CJson json;
    pBuild(json.Root(), record);
    return std::string(TrimBlanks(json.ToText()));
}

TEST(FaceRecordsTest, TheChannelsOfAGroup) {
    const std::string strRest = R"("groupID":"g","name":"n","personNum":2,"remarks":"r","threshold":80})";
    const std::pair<std::string, std::string> kCases[] = {{"[0,5,200,-1]", R"("channels":[0,5],)"},
                                                          {"[-1,5]", R"("channels":[-1],)"},
                                                          {"-1", R"("channels":[-1],)"},
                                                          {"5", ""}};
    for (const auto& [strRead, strWritten] : kCases) {
        FACE_GROUP_INFO group{};
        ASSERT_TRUE(ParseFaceGroup(Parsed(R"({"channels":)" + strRead + "," + strRest).View(), group));
        EXPECT_EQ(Built(BuildFaceGroup, group), "{" + strWritten + strRest);
    }
    FACE_GROUP_INFO group{};
    EXPECT_FALSE(ParseFaceGroup(Parsed("[]").View(), group));
}

TEST(FaceRecordsTest, APersonWithImages) {
    const std::string strImage =
        R"({"area":[1,2,3,4],"imageID":"m","moustache":"with","skinColor":"white","updateTime":10})";
    const auto person = [](const std::string& strImages) {
        return R"({"ID":"1","address":"a","age":3,"groupID":"g","idType":"t","images":)" + strImages +
               R"(,"name":"n","personID":"p","relevantID":"v","remarks":"r","sex":2,"threshold":5})";
    };
    FACE_PERSON_RECORD record{};
    ParsePersonWithImages(Parsed(person("[null," + ListOf(10, strImage).substr(1))).View(), record);
    EXPECT_EQ(record.images[6].stUpdateTime.dwSecond, 10U);
    EXPECT_EQ(Built(BuildPersonWithImages, record), person(ListOf(7, strImage)));
    EXPECT_EQ(Built(BuildFaceImage, FACE_IMAGE_INFO{}), R"({"area":[0,0,0,0],"imageID":"","skinColor":"unknown"})");
}

template <class Message>
std::string ParamsOf(Message message, const typename Message::Input& input) {
    message.m_pInput = &input;
    std::string strText;
    EXPECT_TRUE(message.BuildJson(strText, "m", -1));
    return std::string(TrimBlanks(Parsed(strText).View()["params"].ToText()));
}

TEST(EventMessagesTest, ASubscription) {
    F6_ALARM_SUBSCRIBE subscription{1, {3, 0, 1, 4}, {2}, 1, 5, 1, {1, 2, 0, 3}, 2, {}};
    EXPECT_EQ(
        ParamsOf(CF6EventAttach(), subscription),
        R"({"channel":5,"codes":["VideoMotion","VideoBlind"],"needSnap":["original","small","link.big"],"needVideo":true,"streamType":1,"subcon":true})");
    subscription = {1, {}, {}, 0, 5, 1, {}, 0, {}};
    EXPECT_EQ(ParamsOf(CF6EventAttach(false), subscription), R"({"channel":-1,"needVideo":true,"subcon":false})");
}

TEST(EventMessagesTest, AudioFiles) {
    AUDIO_FILE_UPLOAD_INFO upload{7, 100, upload.kBegin, 1, "a.wav", {0, 1, 2, 1}};
    EXPECT_EQ(
        ParamsOf(CF6JsonFileUpload(), upload),
        R"({"Path":"user/data/AudioFiles","Status":"Begin","fileInfo":{"channels":[1,3],"fileType":"Audio","ruleType":"VideoMotion"},"fileLength":100,"fileName":"a.wav","transaction":7})");
    EXPECT_EQ(ParamsOf(CF6JsonFileList(), {}), R"({"Path":"user/data/AudioFiles","condition":{"fileType":"Audio"}})");

    AUDIO_UPLOAD_INFO_CFG files;
    ASSERT_TRUE(CF6JsonFileList().ParseJson(
        R"({"params":{"fileList":[null,{"fileInfo":{"ruleType":"VideoLoss","channels":[4,5]}}]}})", files));
    EXPECT_TRUE(Holds(files, {{0, Ints{2, 0, 0, 3, 4}}}));
    ASSERT_TRUE(CF6JsonFileList().ParseJson(R"({"params":{"fileList":)" + ListOf(50, "{}") + "}}", files));
    EXPECT_EQ(files.nCount, 40);
    EXPECT_FALSE(CF6JsonFileList().ParseJson("{}", files));
}

}  // namespace
