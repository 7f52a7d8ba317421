// The settings of channels on large devices, and the names of channels.
#include <memory>

#include "api/config_commands_test.h"

namespace {

class ConfigChannelsTest : public ConfigCommandsTest {
  protected:
    explicit ConfigChannelsTest(uint8_t nChannels = 32) : ConfigCommandsTest(nChannels) {}

    // The device doesn't answer, so this waits until it has them.
    std::string GetNamesSent(size_t n = 1) const { return m_device.WaitFor(0xC6, n).GetBody(); }
    static std::string Field(std::string strName) { return strName.append(32 - strName.size(), '\0'); }

    char m_names[32][32] = {};
    int32_t m_nCount = -1;
};

TEST_F(ConfigChannelsTest, ChannelTwentyIsWritten) {
    auto config = Read<QVNET_CHANNEL_CFG>(QVNET_CONFIG_CHANNEL, 20);
    EXPECT_STREQ(config.szChannelName, "Channel 21");
    EXPECT_EQ(
        std::tuple(config.wSize, config.byChannelFlags & 2, config.byFixed343, config.wFixed344, config.byFixed346),
        std::tuple(384, 2, 1, 8000, 16));
    EXPECT_EQ(config.stStream[5].byShared, config.stStream[0].byShared);
    EXPECT_EQ(config.stExtra[0].bySign, 1);
    SafeStrCopy(config.szChannelName, "Gate");
    config.stStream[1].byEnableC = !config.stStream[1].byEnableC;
    config.stExtra[0].bySign = 0;
    ASSERT_EQ(Write(QVNET_CONFIG_CHANNEL, config, 20), 0U);
    std::string strChannels = Letters(5760);
    std::string strExtras = Letters(1280);
    strChannels[20 * 180 + 16 + 4] ^= 4;
    strExtras[20 * 40 + 8 + 12] ^= '\x80';
    EXPECT_EQ(m_device.GetConfig(127), strChannels);
    EXPECT_EQ(m_device.GetConfig(126), strExtras);
    EXPECT_THAT(GetNamesSent(), testing::HasSubstr("Channel 20&&Gate&&Channel 22"));

    std::vector<QVNET_CONFIG13> all(32);
    ASSERT_EQ(Get(QVNET_CONFIG_13, -1, all.data(), 32 * 56), 0U);
    all[20].byValue4 = 0;
    all[20].wValue6 = 0;
    ASSERT_EQ(Set(QVNET_CONFIG_13, -1, all.data(), 32 * 56), 0U);
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(123), Letters(512), {20 * 16 + 8}));
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(127), strChannels, {20 * 180 + 132, 20 * 180 + 133}));
}

TEST_F(ConfigChannelsTest, ShortBlocksAreFilledUpAndLoseNoChange) {
    m_device.SetConfig(126, Letters(4 * 40));
    auto config = Read<QVNET_CHANNEL_CFG>(QVNET_CONFIG_CHANNEL, 20);
    ASSERT_EQ(Write(QVNET_CONFIG_CHANNEL, config, 20), 0U);
    EXPECT_EQ(m_device.GetConfig(126), Letters(160) + std::string(480, '\0'));
    config.stExtra[1].byValue34 = 1;
    EXPECT_EQ(Write(QVNET_CONFIG_CHANNEL, config, 20), QVNET_ERROR_SET_CHANNEL);

    m_device.SetConfig(123, Letters(4 * 16));
    m_device.SetConfig(127, Letters(4 * 180));
    std::vector<QVNET_CONFIG13> all(32);
    ASSERT_EQ(Get(QVNET_CONFIG_13, -1, all.data(), 32 * 56), 0U);
    ASSERT_EQ(Set(QVNET_CONFIG_13, -1, all.data(), 32 * 56), 0U);
    EXPECT_EQ(m_device.GetConfig(123), Letters(64) + std::string(192, '\0'));
    EXPECT_EQ(m_device.GetConfig(127), Letters(720) + std::string(2160, '\0'));
    m_device.SetConfig(123, Letters(17));
    EXPECT_EQ(Get(QVNET_CONFIG_13, -1, all.data(), 32 * 56), QVNET_ERROR_WRONG_ANSWER);
}

TEST_F(ConfigChannelsTest, OneValueIsReadFromTwoBytes) {
    const uint8_t cases[][3] = {{0, 0, 0}, {9, 4, 4}, {1, 5, 6}, {1, 7, 1}, {2, 5, 2}};
    for (const auto& [nFirst, nSecond, nShown] : cases) {
        std::string strBlock = Letters(180);
        strBlock[140] = static_cast<char>(nFirst);
        strBlock[142] = static_cast<char>(nSecond);
        m_device.SetConfig(127, strBlock);
        const auto config = Read<QVNET_CHANNEL_CFG>(QVNET_CONFIG_CHANNEL, 0);
        EXPECT_EQ(config.byValue342, nShown);
        EXPECT_EQ(Write(QVNET_CONFIG_CHANNEL, config, 0), 0U);
        EXPECT_EQ(m_device.GetConfig(127), strBlock);
    }
}

TEST_F(ConfigChannelsTest, ListsBehindTheSixteenthAreNotErased) {
    std::vector<QVNET_CONFIG17> lists(32);
    ASSERT_EQ(Get(QVNET_CONFIG_17, -1, lists.data(), 32 * 904), 0U);
    EXPECT_EQ(m_nReturned, 16 * 904U);
    EXPECT_EQ(std::tuple(lists[2].byMaxCount, lists[2].byCount, lists[2].byHeader[0]), std::tuple(16, 2, 0));
    lists[20].dwSize = 904;
    ASSERT_EQ(Set(QVNET_CONFIG_17, -1, lists.data(), 32 * 904), 0U);
    EXPECT_EQ(CountWrites(), 17U);
    EXPECT_EQ(m_device.WaitFor(0xC1, 17).Get8(17), 20);
    EXPECT_EQ(m_device.GetConfig(34, 21), std::string("\x15\0", 2) + Letters(30));

    m_device.SetAnswer(0xA4, 15, "\1\4" + std::string(62, '\0'));
    const auto list = Read<QVNET_CONFIG17>(QVNET_CONFIG_17, 2);
    EXPECT_EQ(std::tuple(list.byMaxCount, list.byHeader[0]), std::tuple(4, '!'));
    EXPECT_STREQ(list.szChannelName, "Channel 3");
    m_device.SetConfig(34, Letters(32 + 52), 3);  // its count says otherwise
    EXPECT_EQ(Get(QVNET_CONFIG_17, 2, lists.data(), 904), QVNET_ERROR_GET_CONFIG_17);
}

TEST_F(ConfigChannelsTest, Command24ChangesOneBit) {
    std::vector<QVNET_CONFIG24> all(32);
    EXPECT_EQ(Get(QVNET_CONFIG_24, -1, all.data(), 32 * 132), QVNET_ERROR_FAILED);
    m_device.SetConfig(38, std::string(2 * 128, '\xFF'));
    auto config = Read<QVNET_CONFIG24>(QVNET_CONFIG_24, 1);
    EXPECT_EQ(std::tuple(config.byFlag9, config.byFlag10), std::tuple(1, 1));
    config.byFlag9 = config.byFlag10 = 0;
    ASSERT_EQ(Write(QVNET_CONFIG_24, config, 1), 0U);
    EXPECT_EQ(m_device.GetConfig(38), std::string(256, '\xFF').replace(128 + 5, 1, "\xFE"));
    EXPECT_EQ(Write(QVNET_CONFIG_24, config, 2), QVNET_ERROR_GET_CONFIG_24);
}

// --- Names

TEST_F(ConfigChannelsTest, ALongNameStaysBesideAChangedOne) {
    std::vector<std::string> names = m_device.GetChannelNames();
    names[0] = std::string(30, 'a') + "ä" + std::string(31, 'b');
    m_device.SetChannelNames(names);
    ASSERT_EQ(QVNET_QueryChannelName(m_lLoginID, m_names[0], 16 * 32 + 31, &m_nCount, 20000), 1);
    EXPECT_EQ(m_nCount, 16);
    EXPECT_EQ(m_names[0], std::string(30, 'a'));

    std::memset(m_names[1], 'x', 32);
    ASSERT_EQ(QVNET_SetupChannelName(m_lLoginID, m_names[0], 16 * 32 + 31), 1);
    names[1] = std::string(32, 'x');
    EXPECT_TRUE(Await([&] { return m_device.GetChannelNames() == names; }));

    SafeStrCopy(m_names[1], "a&&b");
    EXPECT_EQ(QVNET_SetupChannelName(m_lLoginID, m_names[0], 512), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_SetupChannelName(m_lLoginID, m_names[0], 511), 0);
    EXPECT_EQ(QVNET_SetupChannelName(0, nullptr, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(ConfigChannelsTest, FixedNamesGoBackNoShorter) {
    std::string strFields;
    for (int i = 0; i < 32; ++i)
        strFields += i == 3 ? std::string(32, 'f') : Field("Fixed " + std::to_string(i));
    const CFixedChannelNames fixed(m_device, strFields);
    NetworkParam param{};
    param.nWaitTime = 1500;  // each read first asks in vain for the text
    QVNET_SetNetworkParam(&param);
    ASSERT_EQ(QVNET_QueryChannelName(m_lLoginID, m_names[0], sizeof(m_names), &m_nCount, 0), 1);
    EXPECT_EQ(m_nCount, 32);
    SafeStrCopy(m_names[20], "a&&b");
    ASSERT_EQ(QVNET_SetupChannelName(m_lLoginID, m_names[0], sizeof(m_names)), 1);
    EXPECT_EQ(GetNamesSent(), strFields.replace(20 * 32, 32, Field("a&&b")));

    QVNET_CHANNEL_CFG config{};
    SafeStrCopy(config.szChannelName, "Gate");
    ASSERT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_CHANNEL, 21, &config, sizeof(config), 0), 1);
    EXPECT_EQ(fixed.GetFields(), strFields.replace(21 * 32, 32, Field("Gate")));
}

TEST_F(ConfigChannelsTest, NamesThatCannotBeReadAreAllGivenOrStay) {
    const auto set = [this](size_t nSize) {
        return QVNET_SetupChannelName(m_lLoginID, m_names[0], static_cast<int32_t>(nSize));
    };
    const Answer silence = [](const CDeviceRequest&) { return CFrames(); };
    NetworkParam param{};
    param.nWaitTime = 500;
    QVNET_SetNetworkParam(&param);
    SafeStrCopy(m_names[1], "b");
    m_device.On(0xA8, silence);
    EXPECT_EQ(set(512), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_ANSWER);
    ASSERT_EQ(set(sizeof(m_names)), 1);
    EXPECT_EQ(GetNamesSent(), std::string(m_names[0], 512));
    SafeStrCopy(m_names[16], "not in the short form");
    EXPECT_EQ(set(sizeof(m_names)), 0);

    m_device.On(0xA8, nullptr);
    m_device.SetChannelNames({"a"});
    char szFirst[32];
    ASSERT_EQ(QVNET_QueryChannelName(m_lLoginID, szFirst, 32, &m_nCount, 20000), 1);
    m_device.On(0xA8, silence);
    EXPECT_EQ(set(31 * 32), 0);
    ASSERT_EQ(set(sizeof(m_names)), 1);
    EXPECT_EQ(GetNamesSent(2), "&&b" + std::string(30, '&') + "not in the short form" + std::string(30, '&'));

    // One that can tell them in both forms.
    m_device.On({0xA8, 0}, [](const CDeviceRequest&) { return CFrames(CDeviceFrame(0xB8, std::string(1024, 'x'))); });
    EXPECT_EQ(set(512), 0);
    EXPECT_EQ(m_device.CountRequests(0xC6), 2U);
}

TEST_F(ConfigChannelsTest, AMissedQuestionForNamesDoesNotChangeTheirForm) {
    SetWaitTime(500);
    m_device.Disturb(0xA8, {.nCopies = 0}, 2);
    EXPECT_EQ(QVNET_SetupChannelName(m_lLoginID, m_names[0], sizeof(m_names)), 0);
    EXPECT_EQ(m_device.CountRequests(0xC6), 0U);
}

TEST_F(ConfigChannelsTest, ASlowDeviceIsSentNamesInItsOldForm) {
    const CFixedChannelNames fixed(m_device, Field("Old"));
    for (const auto& [nWaitMs, nAnswerMs] : {std::pair(1700, 1050), std::pair(500, 600)}) {
        const int32_t lLoginID = LogIn(m_device);  // each finds out for itself
        SetWaitTime(nWaitMs);
        m_device.Disturb(0xA4, {.delay = std::chrono::milliseconds(nAnswerMs)});
        EXPECT_EQ(QVNET_SetupChannelName(lLoginID, m_names[0], sizeof(m_names)), 1) << nWaitMs;
        m_device.StopDisturbing();
    }
}

TEST_F(ConfigChannelsTest, APausedDeviceIsSentNoNames) {
    SetWaitTime(500);
    m_device.Stall();
    EXPECT_EQ(QVNET_SetupChannelName(m_lLoginID, m_names[0], sizeof(m_names)), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(m_device.CountRequests(0xC6), 0U);
}

TEST_F(ConfigChannelsTest, LongNamesTravelAsText) {
    m_device.SetChannelNames({"a", "", std::string(100, 'c'), ""});
    const auto names = std::make_unique<NVR_NET_CH_NAME_EX_CFG>();
    ASSERT_EQ(QVNET_QueryChannelNameEx(m_lLoginID, names.get(), 20000), 1);
    EXPECT_EQ(names->nValidNum, 4U);
    ASSERT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 1);
    EXPECT_EQ(GetNamesSent(), "a&&&&" + std::string(100, 'c') + "&&");

    // One new name leaves the others.
    names->nValidNum = 1;
    SafeStrCopy(names->chName[0], "GATE");
    m_device.ForgetRequests();
    ASSERT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 1);
    EXPECT_EQ(GetNamesSent(), "GATE&&&&" + std::string(100, 'c') + "&&");

    names->nValidNum = 2;
    SafeStrCopy(names->chName[1], "b&");
    EXPECT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_QueryChannelNameEx(m_lLoginID, names.get(), 0), 0);

    m_device.SetChannelNames(std::vector<std::string>(1100, "n"));
    ASSERT_EQ(QVNET_QueryChannelNameEx(m_lLoginID, names.get(), 20000), 1);
    EXPECT_EQ(names->nValidNum, 1024U);
}

TEST_F(ConfigChannelsTest, LongNamesAreNotSentToADeviceWithFields) {
    const auto names = std::make_unique<NVR_NET_CH_NAME_EX_CFG>();
    names->nValidNum = 32;
    SetWaitTime(500);
    m_device.Disturb("NVR_NET_CH_NAME", {.refusal = -1});  // which is tried next
    // This one has both forms. While it misses the questions for the text, it could have fields only.
    m_device.Disturb(0xA8, {.nCopies = 0}, 2);
    EXPECT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 0);
    EXPECT_EQ(m_device.CountRequests(0xC6), 0U);
    EXPECT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 1);
    EXPECT_THAT(GetNamesSent(), testing::StartsWith("&&"));
    // Once it has told the text, it is known.
    const int32_t lAnother = LogIn(m_device);
    ASSERT_EQ(QVNET_QueryChannelNameEx(lAnother, names.get(), 20000), 1);
    m_device.Disturb(0xA8, {.nCopies = 0}, 2);
    EXPECT_EQ(QVNET_SetupChannelNameEx(lAnother, names.get(), 0), 1);
    EXPECT_THAT(GetNamesSent(2), testing::StartsWith("&&"));

    const CFixedChannelNames fixed(m_device, Field("Old"));
    m_device.Disturb({0xA8, 0}, {.nCopies = 0}, 1);  // that question can be missed, too
    EXPECT_EQ(QVNET_SetupChannelNameEx(LogIn(m_device), names.get(), 0), 0);
    ASSERT_EQ(QVNET_QueryChannelName(m_lLoginID, m_names[0], sizeof(m_names), &m_nCount, 500), 1);
    EXPECT_EQ(fixed.GetFields(), Field("Old"));
}

TEST_F(ConfigChannelsTest, ALogoutEndsAllChangesOfLongNames) {
    const CFixedChannelNames fixed(m_device, Field("Old"));
    const auto names = std::make_unique<NVR_NET_CH_NAME_EX_CFG>();
    names->nValidNum = 32;
    std::vector<std::jthread> threads(16);
    for (std::jthread& thread : threads)
        thread = std::jthread([&] { EXPECT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 0); });
    m_device.WaitFor(0xA8);
    std::this_thread::sleep_for(100ms);  // the others wait behind the first
    QVNET_Logout(m_lLoginID);
}

class ConfigLargeRecorderTest : public ConfigChannelsTest {
  protected:
    ConfigLargeRecorderTest() : ConfigChannelsTest(128) {}
};

TEST_F(ConfigLargeRecorderTest, AllNamesAreReadAndWritten) {
    std::vector<std::string> names(128);
    for (size_t i = 0; i < names.size(); ++i)
        names[i] = "A camera with a long name " + std::to_string(i);
    m_device.SetChannelNames(names);
    std::vector<char> fields(128 * 32);
    const auto nSize = static_cast<int32_t>(fields.size());
    ASSERT_EQ(QVNET_QueryChannelName(m_lLoginID, fields.data(), nSize, &m_nCount, 20000), 1);
    EXPECT_EQ(m_nCount, 128);
    EXPECT_STREQ(&fields[127 * 32], names[127].c_str());

    SafeStrCopy(&fields[127 * 32], names[127] = "The last one, with a longer nam", 32);
    ASSERT_EQ(QVNET_SetupChannelName(m_lLoginID, fields.data(), nSize), 1);
    EXPECT_TRUE(Await([&] { return m_device.GetChannelNames() == names; }));
    SafeStrCopy(fields.data(), names[0] = "Gate", 32);
    ASSERT_EQ(QVNET_SetupChannelName(m_lLoginID, fields.data(), 512), 1);
    EXPECT_TRUE(Await([&] { return m_device.GetChannelNames() == names; }));
}

class ConfigManyChannelsTest : public ConfigChannelsTest {
  protected:
    ConfigManyChannelsTest() : ConfigChannelsTest(40) {}
};

TEST_F(ConfigManyChannelsTest, NamesTravelOverF5) {
    const auto names = std::make_unique<NVR_NET_CH_NAME_EX_CFG>();
    names->nValidNum = 40;
    SafeStrCopy(names->chName[39], "a&&b");
    ASSERT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 1);
    ASSERT_EQ(QVNET_QueryChannelNameEx(m_lLoginID, names.get(), 20000), 1);
    EXPECT_STREQ(names->chName[39], "a&&b");
    EXPECT_EQ(m_device.CountRequests(0xA8) + CountWrites(), 0U);

    names->nValidNum = 1;
    SafeStrCopy(names->chName[0], "GATE");
    ASSERT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 1);
    const CJson held = m_device.GetF5("NVR_NET_CH_NAME");
    EXPECT_EQ(held.View()["nValidNum"].Or(0), 40);
    EXPECT_EQ(held.View()["chName"][0].Or(""), "GATE");
    EXPECT_EQ(held.View()["chName"][39].Or(""), "a&&b");
    // Not when they can't be read.
    m_device.Disturb("NVR_NET_CH_NAME", {.refusal = 1}, 1);
    EXPECT_EQ(QVNET_SetupChannelNameEx(m_lLoginID, names.get(), 0), 0);

    std::vector<uint8_t> buffer(1000);
    EXPECT_EQ(Get(QVNET_CONFIG_CHANNEL, 0, buffer.data(), buffer.size()), QVNET_ERROR_FAILED);
    EXPECT_EQ(Set(QVNET_CONFIG_CHANNEL, 32, buffer.data(), buffer.size()), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(Get(QVNET_CONFIG_35, 0, buffer.data(), buffer.size()), QVNET_ERROR_PARAMETER);
}

}  // namespace
