// What becomes of texts that are too long, and the settings whose functions belong to other families.
#include "f5/analytics_atm.h"
#include "f5/analytics_rules.h"
#include "f5/f5_setting.h"
#include "f5/front_end_operate.h"
#include "f5/mobile.h"
#include "f5/nvr_channel_names.h"
#include "f5/p2p_service.h"
#include "f5/platform_accounts.h"
#include "f5/video_ports.h"
#include "f5/wireless_module.h"

namespace {

std::string Text(size_t nLength) {
    return "\"" + std::string(nLength, 'x') + "\"";
}

TEST(F5SettingTexts, AreCutOrLeftOut) {
    EXPECT_EQ(std::strlen(Read<CJsonPhonePushCofig>(R"({"szServerIP":)" + Text(30) + "}").szServerIP), 24U);
    EXPECT_EQ(std::strlen(Read<CJsonLumaVelCfg>(R"({"UserName":)" + Text(40) + "}").UserName), 31U);
    EXPECT_EQ(std::strlen(Read<CJosnNetChName>(R"({"nValidNum":1,"chName":[)" + Text(70) + "]}").chName[0]), 63U);

    const auto rules = Read<CJosnBZSOneLineRule>(R"({"nValidNum":2,"oneLine":[{"chMemo":)" + Text(63) +
                                                 R"(},{"chMemo":)" + Text(64) + "}]}");
    EXPECT_EQ(std::strlen(rules.oneLine[0].chMemo), 63U);
    EXPECT_STREQ(rules.oneLine[1].chMemo, "");
    const auto tables = Read<CJsonHdmiPlayTime>(R"({"hdmi_table":[{"filename":[)" + Text(128) + R"(,"b"]}]})");
    EXPECT_STREQ(tables.hdmi_table[0].filename[0], "");
    EXPECT_STREQ(tables.hdmi_table[0].filename[1], "b");
    EXPECT_STREQ(Read<CJsonQuorCfg>(R"({"chQuorIP":)" + Text(16) + "}").chQuorIP, "");
    EXPECT_STREQ(Read<CJsonP2PService>(R"({"Password":)" + Text(7) + "}").Password, "");
    EXPECT_STREQ(
        Read<CJsonNQWirelessState>(R"({"nValid":1,"state":[{"szVersion":)" + Text(32) + "}]}").state[0].szVersion, "");
}

TEST(F5SettingTexts, AllNamesOfALargeRecorderTravel) {
    const auto body = [](size_t nLength) {
        return R"({"bSyncFront":)" + ListOf(1024, "1") + R"(,"chName":)" + ListOf(1024, Text(nLength)) +
               R"(,"nValidNum":1025})";
    };
    EXPECT_EQ(BodyOf<CJsonNetChName>(Read<CJsonNetChName>(body(90))), body(79));
}

TEST(F5SettingTexts, FaceAreasAreCountedByTheKeyOfAnswers) {
    EXPECT_EQ(Read<CJosnATMAlarmAreaFace>(R"({"faceAreaNum":1,"faceArea":[{"top":5}]})").faceArea[0].top, 0);
    EXPECT_EQ(Read<CJosnATMAlarmAreaFace>(R"({"faceareanum":1,"faceArea":[{"top":5}]})").faceArea[0].top, 5);
}

TEST(F5SettingTexts, ServiceAndFrontEnd) {
    const char* const szService = R"({"AccountShare":5,"ConnectState":3,"DeviceID":"id","Enable":1,"LocalPort":2,)"
                                  R"("Password":"sixsix","TransferPlan":4})";
    EXPECT_EQ(BodyOf<CJsonP2PService>({1, "id", "sixsix", {}, 2, 3, 4, 5}), szService);
    EXPECT_EQ(BodyOf<CJsonP2PService>(Read<CJsonP2PService>(szService)), szService);
    EXPECT_EQ(BodyOf<CJsonFrontEndOperate>({1, 2, 3, 4}),
              R"({"nOperateParam1":2,"nOperateParam2":3,"nOperateParam3":4,"nOperateType":1})");
}

}  // namespace
