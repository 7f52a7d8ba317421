// The settings that devices keep as texts.
#include "api/config_commands_test.h"

namespace {

using ConfigTextsTest = ConfigCommandsTest;

TEST_F(ConfigTextsTest, Command11NumbersItsEntries) {
    auto config = Read<QVNET_CONFIG11>(QVNET_CONFIG_11);
    EXPECT_EQ(config.dwCount, 2U);
    EXPECT_EQ(std::tuple(config.stEntry[0].dwFlag, config.stEntry[0].dwValueA, config.stEntry[0].dwValueB),
              std::tuple(1, 5, 7));
    config.dwCount = 3;
    config.stEntry[2].dwFlag = 9;
    ASSERT_EQ(Write(QVNET_CONFIG_11, config), 0U);
    EXPECT_EQ(m_device.GetConfig(30, 1), "0::5::1::7&&1::6::0::8&&2::0::1::0");
    config.dwCount = 0;
    EXPECT_EQ(Write(QVNET_CONFIG_11, config), QVNET_ERROR_FAILED);
}

TEST_F(ConfigTextsTest, Command12HasNineFieldsOrTen) {
    m_device.SetConfig(140, "1&&1&& a&&b&&-4&&c&&d&&e&&f");
    auto config = Read<QVNET_CONFIG12>(QVNET_CONFIG_12);
    const QVNET_CONFIG12_RECORD expected{1, 1, " a", "b", 0U - 4, "c", "d", "e", "f", 0, {}};
    EXPECT_EQ(std::memcmp(&config.stRecord[0], &expected, sizeof(expected)), 0);
    config.dwCount = 2;
    config.stRecord[1] = {2, 7, "", "", 3, "", "", "ends:", "", 9, {}};
    ASSERT_EQ(Write(QVNET_CONFIG_12, config), 0U);
    EXPECT_EQ(m_device.GetConfig(140), "1&&1&& a&&b&&-4&&c&&d&&e&&f::2&&1&&&&&&3&&&&&&ends:&&");

    // The set itself learns of the tenth.
    m_device.SetConfig(140, "1&&1&& a&&b&&-4&&c&&d&&e&&f&&0");
    ASSERT_EQ(Write(QVNET_CONFIG_12, config), 0U);
    EXPECT_EQ(m_device.GetConfig(140), "1&&1&& a&&b&&-4&&c&&d&&e&&f&&0::2&&1&&&&&&3&&&&&&ends:&&&&9");

    config.dwCount = 0;
    EXPECT_EQ(Write(QVNET_CONFIG_12, config), QVNET_ERROR_FAILED);
    m_device.SetConfig(140, "");
    EXPECT_EQ(Write(QVNET_CONFIG_12, config), 0U);
}

TEST_F(ConfigTextsTest, Command12KeepsTheRecordsBehindItsTwenty) {
    std::string strText = "0&&0&&&&&&0&&&&&&&&";
    for (int i = 1; i < 22; ++i)
        strText += "::" + std::to_string(i) + "&&0&&&&&&0&&&&&&&&";
    m_device.SetConfig(140, strText + "::" + std::string(3900, '9'));
    auto config = Read<QVNET_CONFIG12>(QVNET_CONFIG_12);
    EXPECT_EQ(config.dwCount, 20U);
    ASSERT_EQ(Write(QVNET_CONFIG_12, config), 0U);
    EXPECT_EQ(m_device.GetConfig(140), strText);

    for (QVNET_CONFIG12_RECORD& record : config.stRecord)
        SafeStrCopy(record.szText40, std::string(255, 'x'));
    EXPECT_EQ(Write(QVNET_CONFIG_12, config), QVNET_ERROR_PARAMETER);
}

TEST_F(ConfigTextsTest, Command14KeepsWhatItDoesNotShow) {
    auto config = Read<QVNET_CONFIG14>(QVNET_CONFIG_14);
    QVNET_CONFIG14 expected{344, 1, 8, "host", 4464, {}, 9, " user", "pass", "", {}};
    SafeStrCopy(expected.szText292, std::string(47, 'n'));
    EXPECT_EQ(std::memcmp(&config, &expected, sizeof(config)), 0);
    SafeStrCopy(config.szText164, "a:b&&");
    ASSERT_EQ(Write(QVNET_CONFIG_14, config), 0U);
    EXPECT_EQ(m_device.GetConfig(36),
              "7::8::host::70000::9:: user::a:b&&::seven::eight::" + std::string(60, 'n') + "::more");
}

TEST_F(ConfigTextsTest, TextsThatAreNoneFail) {
    const std::string strLong(32, '1');
    std::string strMany = "0::1";
    for (int i = 0; i < 16; ++i)
        strMany += "&&0::1";
    const struct {
        uint32_t dwCommand;
        Place place;
        std::string strText;
        uint32_t nResult;
    } cases[] = {
        {11, {30, 1}, strMany, QVNET_ERROR_FAILED},
        {11, {30, 1}, "0::1&&&&2::1", QVNET_ERROR_FAILED},
        {11, {30, 1}, "", QVNET_ERROR_GET_CONFIG_11},
        {12, {140, 0}, strLong + "&&1", QVNET_ERROR_FAILED},
        {12, {140, 0}, "", 0},
        {14, {36, 0}, "1::2::1234567890123456::4", QVNET_ERROR_FAILED},
        {14, {36, 0}, "", 0},
        {18, {133, 0}, "1::" + strLong, QVNET_ERROR_FAILED},
        {18, {133, 0}, "", QVNET_ERROR_FAILED},
        {19, {42, 0}, strLong, QVNET_ERROR_FAILED},
        {23, {241, 0}, "||1|tail", QVNET_ERROR_FAILED},
        {23, {241, 0}, strMany, QVNET_ERROR_WRONG_ANSWER},
        {27, {11, 0}, "", 0},
        {28, {40, 0}, "PrimaryIp=1.2.3.4", QVNET_ERROR_WRONG_ANSWER},
        {28, {40, 0}, "", 0},
        {29, {19, 0}, "Port:1\r\n\r\nHost:a\r\n\r\n", QVNET_ERROR_FAILED},
        {33, {0, 1}, "1", QVNET_ERROR_GET_CONFIG_33},
        {36, {131, 1}, "iEnable:\r\n", QVNET_ERROR_GET_DIAL},
        {36, {131, 1}, "iEnable:1\r\nTimeSection:\r\n", QVNET_ERROR_WRONG_ANSWER},
    };
    std::vector<uint8_t> buffer(20000);
    for (const auto& [dwCommand, place, strText, nResult] : cases) {
        m_device.SetConfig(place.first, strText, place.second);
        EXPECT_EQ(Get(dwCommand, -1, buffer.data(), buffer.size()), nResult) << dwCommand << ": " << strText;
    }
}

TEST_F(ConfigTextsTest, SwitchesAndGroups) {
    const std::pair<const char*, std::tuple<int, int>> policies[] = {
        {"7::auto", {1, 2}}, {"0::Fluency-First::more", {0, 1}}, {"1::other", {1, 0}}, {"1", {0, 0}}};
    for (const auto& [szText, expected] : policies) {
        m_device.SetConfig(133, szText);
        const auto policy = Read<QVNET_TRANSFER_POLICY>(QVNET_CONFIG_TRANSFER_POLICY);
        EXPECT_EQ(std::tuple(policy.dwEnable, policy.dwPolicy), expected) << szText;
    }
    ASSERT_EQ(Write(QVNET_CONFIG_TRANSFER_POLICY, QVNET_TRANSFER_POLICY{12, 5, 7}), 0U);
    EXPECT_EQ(m_device.GetConfig(133), "1::ImgQlty-First");

    m_device.SetConfig(42, "5::more");
    EXPECT_EQ(Read<QVNET_CONFIG19>(QVNET_CONFIG_19).dwEnable, 1U);

    m_device.SetConfig(0, "4&&1,2,5,6,3,4::7,8,11,12,9", 1);
    const auto groups = Read<QVNET_CFG_33>(QVNET_CONFIG_33);
    EXPECT_THAT(groups.nValueA, testing::ElementsAre(1, 2, 3, 4, 5, 6));
    EXPECT_THAT(groups.nValueB, testing::ElementsAre(7, 8, 9, 0, 11, 12));
    EXPECT_EQ(std::tuple(groups.nLead, groups.dwEnableA), std::tuple(4, 1));
    ASSERT_EQ(Write(QVNET_CONFIG_33, groups), 0U);
    EXPECT_EQ(m_device.GetConfig(0, 1), "1&&1,2,5,6,3,4::7,8,11,12,9,0");
}

TEST_F(ConfigTextsTest, Command20SendsOneRecordAlone) {
    EXPECT_STREQ(Read<QVNET_CONFIG20>(QVNET_CONFIG_20, 0).szText, "");  // too long
    auto config = Read<QVNET_CONFIG20>(QVNET_CONFIG_20, 1);
    EXPECT_EQ(std::tuple(config.dwValue8, config.dwValue4, config.dwKind), std::tuple(4, 5, 2));
    EXPECT_STREQ(config.szData, "data");
    m_device.ForgetRequests();
    config.dwKind = 1;
    ASSERT_EQ(Write(QVNET_CONFIG_20, config, 1), 0U);
    EXPECT_EQ(m_device.WaitFor(0xC1).GetBody(), "2::04::5::1::::more");
    EXPECT_EQ(m_device.CountRequests(0xA4), 0U);
    std::strcpy(config.szText, "Speed:");
    ASSERT_EQ(Write(QVNET_CONFIG_20, config, 2), 0U);
    EXPECT_STREQ(Read<QVNET_CONFIG20>(QVNET_CONFIG_20, 2).szText, "Speed:");
    config.dwKind = 3;
    EXPECT_EQ(Write(QVNET_CONFIG_20, config, 1), QVNET_ERROR_FAILED);
}

TEST_F(ConfigTextsTest, AutoRegisterWritesTheDevicesCount) {
    auto config = Read<QVNET_AUTO_REGISTER>(QVNET_CONFIG_AUTO_REGISTER);
    EXPECT_EQ(config.byCount, 3);
    EXPECT_STREQ(config.stEntry[1].szText, "two");
    EXPECT_EQ(config.byValue1008, 44);
    EXPECT_STREQ(config.szText1009, "tail");
    config.byCount = 1;
    config.stEntry[2].dwValue = config.stEntry[3].dwValue = 9;
    ASSERT_EQ(Write(QVNET_CONFIG_AUTO_REGISTER, config), 0U);
    EXPECT_EQ(m_device.GetConfig(241), "one::01&& two::2::more&&three::9||300|tail|more||end");
    m_device.SetConfig(241, "a::1");
    ASSERT_EQ(Write(QVNET_CONFIG_AUTO_REGISTER, config), 0U);
    EXPECT_EQ(m_device.GetConfig(241), "one::1||44|tail");
}

TEST_F(ConfigTextsTest, TheServerAccountGoesByItsNumberOfPieces) {
    const auto all = Read<QVNET_SERVER_ACCOUNT_CFG>(QVNET_CONFIG_SERVER_ACCOUNT);
    const QVNET_SERVER_ACCOUNT_CFG expected{"main", "backup", 4464, 2, {}, "4", "5", "6", "1",
                                            "2",    "3",      "7",  0, 1,  13,  1,   0,   {}};
    EXPECT_EQ(std::memcmp(&all, &expected, sizeof(all)), 0);

    const std::string strHead = "&&1&&2&&3&&4&&5&&6&&7&&8&&9&&10";
    const struct {
        const char* szEnd;
        std::tuple<int, int, int> flagsABD;
        const char* szSwitched;
    } cases[] = {
        {"", {1, 255, 0}, ""},
        {"&&TRUE", {1, 255, 0}, "&&false"},
        {"&&true&&yes", {1, 255, 0}, "&&true&&false"},
        {"&&false&&yes", {0, 255, 0}, "&&true&&yes"},
        {"&&false&&False", {0, 255, 0}, "&&true&&true"},
        {"&&false&&false&&13", {0, 0, 0}, "&&true&&false&&13"},
        {"&&true&&&&13&&false", {1, 1, 1}, "&&false&&&&13&&false"},
    };
    for (const auto& [szEnd, flagsABD, szSwitched] : cases) {
        m_device.SetConfig(11, "main:1" + strHead + szEnd);
        auto config = Read<QVNET_SERVER_ACCOUNT_CFG>(QVNET_CONFIG_SERVER_ACCOUNT);
        EXPECT_EQ(std::tuple(config.byFlagA, config.byFlagB, config.byFlagD), flagsABD) << szEnd;
        config.byFlagA = config.byFlagA ? 0 : 5;
        config.wMainPort = config.wBackupPort = 80;
        ASSERT_EQ(Write(QVNET_CONFIG_SERVER_ACCOUNT, config), 0U);
        EXPECT_EQ(m_device.GetConfig(11), "main:80" + strHead + szSwitched);
    }
}

TEST_F(ConfigTextsTest, DnsKeepsFurtherPieces) {
    auto config = Read<QVNET_DNS_CFG>(QVNET_CONFIG_DNS);
    EXPECT_STREQ(config.szPrimaryIp, "192.0.2.1");
    EXPECT_STREQ(config.szSecondaryIp, "192.0.2.2");
    m_device.SetConfig(40, "PrimaryIp=1.1.1.1::Other=2::more");
    ASSERT_EQ(Write(QVNET_CONFIG_DNS, config), 0U);
    EXPECT_EQ(m_device.GetConfig(40), "PrimaryIp=192.0.2.1::SecondaryIp=192.0.2.2::more");
}

TEST_F(ConfigTextsTest, NtpHasTwoForms) {
    m_device.SetConfig(19, "enable: TRUE\r\nHost:2001:db8::1\r\nPort:70000\r\nUpdateInterval:10\r\nTimeZone:-3");
    auto config = Read<QVNET_NTP_CFG>(QVNET_CONFIG_NTP);
    EXPECT_EQ(config.dwFormat, 1U);
    config.dwEnable *= 5;
    ASSERT_EQ(Write(QVNET_CONFIG_NTP, config), 0U);
    EXPECT_EQ(m_device.GetConfig(19),
              "Enable:true\r\nHost:2001:db8::1\r\nPort:70000\r\nUpdateInterval:10\r\nTimeZone:-3\r\n\r\n");
    SafeStrCopy(config.szHost, "a\r\nPort:1");
    EXPECT_EQ(Write(QVNET_CONFIG_NTP, config), QVNET_ERROR_PARAMETER);

    m_device.SetAnswer(0xA4, 26, "FTP:2:Record&&NTP:1");
    SafeStrCopy(config.szServerIP, "10.1.2.3");
    ASSERT_EQ(Write(QVNET_CONFIG_NTP, config), 0U);
    EXPECT_EQ(m_device.GetConfig(19), std::string("\1\0\x70\x11\x0A\1\2\3\x0A\0\0\0\xFD\xFF\xFF\xFF", 16));
    m_device.SetConfig(19, m_device.GetConfig(19).replace(0, 1, "\xFF"));
    config = Read<QVNET_NTP_CFG>(QVNET_CONFIG_NTP);
    EXPECT_EQ(std::tuple(config.dwEnable, config.dwPort, config.dwFormat, config.nTimeZone),
              std::tuple(0xFFFFFFFF, 4464, 0, -3));
    EXPECT_STREQ(config.szServerIP, "10.1.2.3");
}

TEST_F(ConfigTextsTest, DialUpHasLines) {
    const std::string strReadOnly =
        "TypeMask:6\r\niAccessStat:2\r\nszDevIP:10.0.0.2\r\nszSubNetMask:255.0.0.0\r\nszGateWay:10.0.0.1\r\n";
    m_device.SetConfig(
        131,
        strReadOnly +
            "szAPN:iEnable\r\nIENABLE:1\r\niNetType:3\r\nszDialNum:*99#\r\nszUserName:u\r\nszPWD: p:&& \r\n"
            "iKeepLive:30\r\nTimeSection:1\r\nTimeSection:1 08:00:05-24:30:00\r\nActivate:true",
        1);
    auto config = Read<QVNET_DIAL_CFG>(QVNET_CONFIG_DIAL);
    EXPECT_EQ(std::tuple(config.TypeMask, config.iAccessStat), std::tuple(6, 2));
    EXPECT_STREQ(config.szGateWay, "10.0.0.1");
    ASSERT_EQ(Write(QVNET_CONFIG_DIAL, config), 0U);
    std::string strExpected =
        "iEnable:1\r\niNetType:3\r\nszAPN:iEnable\r\nszDialNum:*99#\r\nszUserName:u\r\nszPWD: p:&& \r\n"
        "iKeepLive:30\r\nActivate:True\r\n";
    for (int i = 0; i < 42; ++i)
        strExpected += i == 1 ? "TimeSection:1 8:0:5-24:30:0\r\n" : "TimeSection:0 0:0:0-0:0:0\r\n";
    EXPECT_EQ(m_device.WaitFor(0xC1).GetBody(), strExpected + "\r\n");
    const auto again = Read<QVNET_DIAL_CFG>(QVNET_CONFIG_DIAL);
    EXPECT_EQ(std::memcmp(&again, &config, sizeof(config)), 0);

    config.Activate = 2;
    m_device.Disturb(0xC1, {.refusal = 1});
    EXPECT_EQ(Write(QVNET_CONFIG_DIAL, config), QVNET_ERROR_SET_DIAL);
    EXPECT_THAT(m_device.WaitFor(0xC1, 2).GetBody(), testing::HasSubstr("Activate:False"));
}

}  // namespace
