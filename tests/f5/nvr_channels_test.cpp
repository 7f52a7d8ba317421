/*
 * Covers recorder channel lists, questions about a single camera, and protocol names. Lists and
 * names are read from replies that overfill them, to show where each is cut. The questions are
 * requests to read that carry part of a structure, so they are compared as whole texts, request
 * object included.
 */
#include "f5/nvr_channels.h"

#include <memory>

#include "f5/f5_setting.h"

namespace {

// BodyOf can't be used here, as it sends SetConfig and removes the request object. The empty name
// keeps the setting's own, which the expected texts then show.
template <class Setting>
std::string QuestionOf(const typename Setting::Structure& structure) {
    Setting message;
    message.SetHeader({}, "GetConfig", -1);
    std::string strText;
    EXPECT_TRUE(message.GetJsonStrCmd(strText, structure));
    return strText;
}

// The values are set so that a field left out of a question can be noticed: bTimeEnable is 1 here
// but appears in neither expected text.
constexpr QVNET_NVR_NET_CHANNEL kCamera = {.protocol = 3,
                                           .ip = "10.0.0.9",
                                           .Port = 80,
                                           .UserName = "user",
                                           .Password = "word",
                                           .channel = 1,
                                           .bEnable = 1,
                                           .nNvrResolution = 2,
                                           .bTimeEnable = 1,
                                           .byReserved = {}};

TEST(NVRConfigNet, BothFormsCutTheList) {
    const std::string strReply = R"({"nSize":5,"nValidNum":40,"nMaxEncode":6,"NetConfig":)" +
                                 ListOf(40, R"({"ip":"10.0.0.9","channel":4294967295})") + "}";
    const auto config = Read<CJosnNVRConfigNet>(strReply);
    // The size comes from the parser and not from the reply, which says 5.
    EXPECT_EQ(config.nSize, 14092);
    EXPECT_EQ(config.nValidNum, 32);
    EXPECT_EQ(config.nMaxEncode, 6);
    EXPECT_STREQ(config.NetConfig[31].ip, "10.0.0.9");
    EXPECT_EQ(config.NetConfig[31].channel, 0xFFFFFFFF);

    // The same reply fits the larger form whole: the count stays 40 instead of 32, and entry 40,
    // the first one not sent, is empty.
    const auto configEx = std::make_unique<QVNET_NVR_NET_CONFIG_EX>(Read<CJosnNVRConfigNetEx>(strReply));
    EXPECT_EQ(configEx->nValidNum, 40);
    EXPECT_STREQ(configEx->NetConfig[39].ip, "10.0.0.9");
    EXPECT_STREQ(configEx->NetConfig[40].ip, "");
}

TEST(NVRConfigNet, ATextThatDoesNotFitIsLeftOut) {
    const auto config = Read<CJosnNVRConfigNet>(R"({"nValidNum":1,"NetConfig":[{"ip":")" + std::string(256, 'i') +
                                                R"(","UserName":")" + std::string(63, 'u') + R"(","Port":80}]})");
    // An address of 256 characters is dropped entirely rather than cut, while the fields after it
    // are still read. The user name of 63 fits exactly.
    EXPECT_STREQ(config.NetConfig[0].ip, "");
    EXPECT_EQ(config.NetConfig[0].UserName, std::string(63, 'u'));
    EXPECT_EQ(config.NetConfig[0].Port, 80);
}

TEST(NVRCamera, TheQuestionNamesIt) {
    const QVNET_NVR_CUR_CHANNEL_INFO info = {
        .nSize = 460, .nChannelNum = 1, .nError = 1, .byReserved = {}, .configNetChN = kCamera};
    EXPECT_EQ(QuestionOf<CJosnNVRCurChnInfo>(info),
              "{\"Request\":{\"Name\":\"NVR_CUR_CHANN_INFO\",\"OperateType\":\"GetConfig\"},"
              "\"configNetChN\":{\"Password\":\"word\",\"Port\":80,\"UserName\":\"user\",\"bEnable\":1,\"channel\":1,"
              "\"ip\":\"10.0.0.9\",\"nNvrResolution\":2,\"protocol\":3},\"size\":460}\n");
    // This question puts the camera's fields at the top level, beside Request, and spells the key
    // Username where the one above has UserName. The channel and the enable flag are not sent.
    const QVNET_NVR_SEARCHED_DEV_IP found = {.basicParam = kCamera, .netParam = {}};
    EXPECT_EQ(QuestionOf<CJsonNvrMixedDevCfg>(found),
              "{\"Password\":\"word\",\"Port\":80,"
              "\"Request\":{\"Name\":\"NVR_MODIFY_SEARCHINFO\",\"OperateType\":\"GetConfig\"},"
              "\"Username\":\"user\",\"ip\":\"10.0.0.9\",\"protocol\":3}\n");
}

TEST(NVRProtocols, NamesAreCutAndCountsFitTheList) {
    const std::string strName(70, 'n');
    const auto info = Read<CJsonProtocolSort>(R"({"nSize":9,"nSortCount":70,"nSortList":)" + ListOf(70, "5") +
                                              R"(,"sortName":)" + ListOf(70, "\"" + strName + "\"") + "}");
    // Here the count is lowered from 70 to the 64 entries stored, so it can bound a loop. Names
    // are cut to 63 characters instead of being left out.
    EXPECT_EQ(info.nSortCount, 64);
    EXPECT_EQ(info.nSortList[63], 5);
    EXPECT_EQ(info.sortName[63], strName.substr(0, 63));
}

}  // namespace
