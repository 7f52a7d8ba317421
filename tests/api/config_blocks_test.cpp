// What holds for all commands of the configuration, and the settings that devices keep as bytes.
#include <memory>

#include "api/config_commands_test.h"
#include "device/endpoint/sdk_device_info.h"
#include "runtime/data_center_ex.h"

namespace {

struct CCall {
    uint32_t dwCommand;
    int32_t lChannel;
    size_t nSize;
};

TEST_F(ConfigCommandsTest, SettingWhatWasGotChangesNothing) {
    const std::pair<CCall, size_t> calls[] = {
        // and the number of blocks that are written
        {{1, -1, 592}, 1},      {{3, -1, 4 * 384}, 2}, {{3, 2, 384}, 2},       {{4, -1, 100}, 1},
        {{6, -1, 2044}, 2},     {{10, -1, 20}, 1},     {{11, -1, 1256}, 1},    {{12, -1, 18888}, 1},
        {{13, -1, 4 * 56}, 2},  {{14, -1, 344}, 1},    {{15, -1, 102500}, 1},  {{15, -1, 25624}, 1},
        {{16, 4, 504}, 1},      {{16, 10, 152}, 1},    {{16, 11, 1300}, 1},    {{17, -1, 4 * 904}, 4},
        {{17, 3, 904}, 1},      {{18, -1, 12}, 1},     {{19, -1, 8}, 1},       {{20, -1, 4 * 4752}, 1},
        {{20, 1, 4752}, 1},     {{23, -1, 1136}, 1},   {{24, -1, 4 * 132}, 1}, {{25, -1, 37000}, 5},
        {{26, -1, 4980}, 1},    {{27, -1, 1382}, 1},   {{28, -1, 288}, 1},     {{30, -1, 29576}, 3},
        {{31, -1, 4 * 396}, 1}, {{33, -1, 184}, 1},    {{34, -1, 1232}, 2},    {{35, -1, 4 * 820}, 1},
    };
    for (const auto& [call, nWrites] : calls) {
        SCOPED_TRACE(testing::Message() << "command " << call.dwCommand << ", channel " << call.lChannel);
        Fill();
        std::vector<uint8_t> buffer(call.nSize);
        ASSERT_EQ(Get(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), 0U);
        EXPECT_EQ(m_nReturned, call.nSize);
        EXPECT_EQ(Set(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), 0U);
        EXPECT_EQ(m_device.CountRequests(0xC1), nWrites);
        EXPECT_TRUE(GetBlocks() == MakeBlocks());
    }
    EXPECT_EQ(m_device.GetChannelNames()[3], "Channel 4");
}

// --- Where each field lies

struct CField {
    size_t nInStructure;
    size_t nInBlock;
    size_t nBytes = 1;
};
struct CLayout {
    CCall call;
    std::pair<int, uint32_t> place;
    size_t nInStructure;  // where the fields' offsets count from
    size_t nInBlock;
    std::vector<CField> fields;
};
void PrintTo(const CLayout& layout, std::ostream* pOut) {
    *pOut << "command " << layout.call.dwCommand << ", type " << layout.place.first << " at " << layout.nInBlock;
}

// clang-format off
const CLayout kLayouts[] = {
    {{1, -1, 592}, {0, 0}, 0, 0, {{2, 19}, {580, 12}, {581, 13}, {582, 18}, {584, 8, 2}, {586, 10}, {587, 15},
                                  {588, 16}, {589, 17}, {590, 11}}},
    {{3, 2, 384}, {127, 0}, 0, 360, {{2, 136, 2}, {39, 56}, {252, 76, 8}, {260, 84, 2}, {264, 86, 2}, {268, 88, 2},
                                     {272, 90, 2}, {276, 92}, {280, 96, 8}, {288, 104, 2}, {292, 106, 2}, {296, 108, 2},
                                     {300, 110, 2}, {304, 112}, {316, 60, 16}, {336, 57}, {338, 134, 2}, {340, 138, 2},
                                     {342, 140}}},
    {{3, 2, 384}, {127, 0}, 36 + 5 * 24, 360 + 48, {{1, 1}, {2, 3}, {4, 0}, {5, 2}, {6, 6, 2}, {20, 5}}},
    {{3, 2, 384}, {126, 0}, 180 + 36, 80 + 24, {{0, 6}, {4, 0}, {8, 1}, {12, 2}, {16, 3}, {20, 4}, {24, 5}, {28, 8, 2},
                                                {30, 10, 2}, {33, 12}, {34, 13}}},
    {{4, -1, 100}, {12, 0}, 0, 0, {{9, 0}}},
    {{6, -1, 2044}, {5, 0}, 1608 + 16, 64, {{1, 14}, {2, 13}, {5, 24}, {7, 23}}},
    {{6, -1, 2044}, {1, 0}, 2028, 0, {{1, 10}, {2, 11}}},
    {{10, -1, 20}, {18, 0}, 0, 0, {{4, 8}, {5, 9}, {6, 10}}},
    {{13, -1, 224}, {123, 0}, 3 * 56, 3 * 16, {{4, 8}}},
    {{13, -1, 224}, {127, 0}, 3 * 56, 3 * 180, {{6, 132, 2}, {9, 117}, {33, 125}, {34, 127}, {36, 124}, {37, 126}}},
    {{15, -1, 102500}, {37, 0}, 51248, 17160, {{4, 0, 4}, {24, 8, 2}, {25492, 10}, {26, 12, 239}, {266, 252, 63},
                                               {330, 316, 63}, {396, 380, 8}, {25500, 16516, 4}, {25504, 16520, 63},
                                               {408 + 784 * 31 + 112 + 76, 388 + 504 * 31 + 72 + 41},
                                               {408 + 24, 388 + 8, 12}, {25568, 16584}}},
    {{15, -1, 102500}, {37, 0}, 76872, 33804, {{4, 0, 4}, {25500, 388, 4}}},
    {{16, 4, 504}, {190, 4}, 0, 0, {{4, 0, 500}}},
    {{16, 10, 152}, {190, 10}, 0, 0, {{4, 0, 148}}},
    {{16, 11, 1300}, {190, 11}, 0, 0, {{4, 0}, {8, 1}, {12, 2, 2}, {32, 8, 2}, {34, 12, 15}, {50, 28, 31},
                                       {82, 1212, 31}, {114, 1244, 31}, {148 + 36, 60 + 36}, {152, 64, 31}}},
    {{17, 2, 904}, {34, 3}, 40 + 52, 32 + 52, {{0, 0, 16}, {16, 16, 4}, {20, 20}, {21, 21}, {22, 22}}},
    {{24, 3, 132}, {38, 0}, 0, 384, {{4, 0, 5}, {11, 6}, {12, 7}, {13, 16}, {16, 8, 4}, {20, 12, 4}}},
    {{25, -1, 37000}, {134, 1}, 6 + 320, 320, {{0, 0, 63}, {64, 64, 95}}},
    {{25, -1, 37000}, {134, 2}, 2567, 0, {{0, 0, 63}}},
    {{25, -1, 37000}, {254, 0}, 5128 + 1976, 660, {{0, 268, 4}, {4, 204, 63}, {68, 64, 4}, {72, 196, 4}, {76, 0, 63},
                                                   {140, 200, 4}, {144, 272, 12}, {1464 + 56, 284 + 4, 4},
                                                   {1464 + 380, 284 + 4 * 85, 4}}},
    {{25, -1, 37000}, {125, 0xD0002}, 5128 + 1976, 0, {{284, 4, 1176}}},
    {{26, -1, 4980}, {15, 0}, 4 + 3 * 1180, 3 * 1156, {{16, 4, 4}, {36, 12, 4}, {68 + 5 * 184, 44 + 5 * 24, 24},
                                                       {68 + 184 + 24 + 120, 188 + 160 + 120, 16},
                                                       {68 + 24 + 16, 188 + 16, 23}, {1172, 1148, 8}}},
    {{30, -1, 29576}, {255, 0}, 8 + 1832, 388, {{0, 0, 12}, {1320 + 124, 12 + 24, 256}}},
    {{30, -1, 29576}, {125, 0x40002}, 8 + 1832, 0, {{140, 4, 1176}}},
    {{31, 1, 396}, {41, 0}, 0, 344, {{4, 0, 24}, {28, 24, 240}}},
    {{34, -1, 1232}, {2, 0}, 0, 0, {{0, 84}, {2, 44, 2}}},
    {{34, -1, 1232}, {120, 0}, 0, 0, {{24, 0, 8}}},
    {{35, 3, 820}, {44, 0}, 4 + 700, 3 * 960 + 192 + 7 * 96, {{0, 0, 24}, {24, 24}, {28, 28}, {32, 25}, {36, 32, 63}}},
};
// clang-format on

class ConfigLayoutTest : public ConfigCommandsTest, public testing::WithParamInterface<CLayout> {};

TEST_P(ConfigLayoutTest, EachFieldHasItsBytes) {
    const auto& [call, place, nInStructure, nInBlock, fields] = GetParam();
    std::string strGot(call.nSize, 'x');
    ASSERT_EQ(Get(call.dwCommand, call.lChannel, strGot.data(), strGot.size()), 0U);
    for (const CField& field : fields) {
        SCOPED_TRACE(field.nInStructure);
        Fill();
        Blocks expected = MakeBlocks();
        std::string& strBlock = expected[place];
        const size_t nOffset = nInBlock + field.nInBlock;
        EXPECT_EQ(strGot.substr(nInStructure + field.nInStructure, field.nBytes),
                  strBlock.substr(nOffset, field.nBytes));

        std::string strChanged = strGot;
        strChanged[nInStructure + field.nInStructure] = strBlock[nOffset] = '~';
        ASSERT_EQ(Set(call.dwCommand, call.lChannel, strChanged.data(), strChanged.size()), 0U);
        const Blocks blocks = GetBlocks();
        // A changed text of a device's full field ends where the structure's does.
        const size_t nEnd = nOffset + field.nBytes;
        if (field.nBytes % 8 == 7 && blocks.at(place)[nEnd] == '\0') strBlock[nEnd] = '\0';
        EXPECT_TRUE(DiffersAt(blocks.at(place), strBlock, {}));
        EXPECT_TRUE(blocks == expected);
    }
}
INSTANTIATE_TEST_SUITE_P(All, ConfigLayoutTest, testing::ValuesIn(kLayouts));

// --- Failures

TEST_F(ConfigCommandsTest, EachStepHasItsFailure) {
    constexpr uint32_t kFailed = QVNET_ERROR_FAILED;
    const struct {
        CCall call;
        int nType;  // 0x7C stands for those from 243 on
        uint32_t nGet, nSetUnread, nSetUnwritten;
    } steps[] = {
        {{1, -1, 592}, 0, QVNET_ERROR_GET_GENERAL, kFailed, QVNET_ERROR_SET_GENERAL},
        {{3, 0, 384}, 127, QVNET_ERROR_NOT_SUPPORTED, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {{3, 0, 384}, 126, kFailed, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {{4, -1, 100}, 12, QVNET_ERROR_GET_CONFIG_4, 0, QVNET_ERROR_SET_CONFIG_4_10},
        {{6, -1, 2044}, 5, QVNET_ERROR_GET_PTZ_PORTS, QVNET_ERROR_SET_PORTS, QVNET_ERROR_SET_PORTS},
        {{6, -1, 2044}, 1, QVNET_ERROR_GET_COM_PORT, QVNET_ERROR_SET_PORTS, QVNET_ERROR_SET_PORTS},
        {{10, -1, 20}, 18, QVNET_ERROR_GET_CONFIG_10, 0, QVNET_ERROR_SET_CONFIG_4_10},
        {{11, -1, 1256}, 30, QVNET_ERROR_GET_CONFIG_11, 0, kFailed},
        {{12, -1, 18888}, 140, kFailed, 0, kFailed},
        {{13, -1, 224}, 123, kFailed, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {{13, -1, 224}, 127, kFailed, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {{14, -1, 344}, 36, kFailed, 0, kFailed},
        {{15, -1, 25624}, 37, kFailed, kFailed, kFailed},
        {{17, 1, 904}, 34, QVNET_ERROR_GET_CONFIG_17, QVNET_ERROR_GET_CONFIG_17, QVNET_ERROR_SET_CONFIG_17},
        {{20, 1, 4752}, 29, QVNET_ERROR_GET_CONFIG_20, 0, QVNET_ERROR_SET_TEXT_BLOCK},
        {{23, -1, 1136}, 241, QVNET_ERROR_GET_AUTO_REGISTER, kFailed, QVNET_ERROR_SET_AUTO_REGISTER},
        {{24, 1, 132}, 38, QVNET_ERROR_GET_CONFIG_24, kFailed, QVNET_ERROR_SET_CONFIG_24},
        {{25, -1, 37000}, 134, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_SET_EVENTS},
        {{25, -1, 37000}, 0x7C, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_SET_EVENTS},
        {{25, -1, 37000}, 125, QVNET_ERROR_GET_EVENTS, kFailed, kFailed},
        {{26, -1, 4980}, 15, QVNET_ERROR_WRONG_ANSWER, kFailed, QVNET_ERROR_SET_TEXT_BLOCK},
        {{27, -1, 1382}, 11, kFailed, QVNET_ERROR_SET_CONFIG_27, kFailed},
        {{28, -1, 288}, 40, kFailed, kFailed, kFailed},
        {{30, -1, 29576}, 0x7C, QVNET_ERROR_GET_AUDIO_DETECT, 0, QVNET_ERROR_SET_AUDIO_DETECT},
        {{30, -1, 29576}, 125, kFailed, kFailed, kFailed},
        {{31, 1, 396}, 41, QVNET_ERROR_GET_STORE_POSITION, kFailed, kFailed},
        {{33, -1, 184}, 0, QVNET_ERROR_GET_CONFIG_33, 0, QVNET_ERROR_SET_CONFIG_33},
        {{34, -1, 1232}, 2, kFailed, kFailed, kFailed},
        {{34, -1, 1232}, 120, 0, kFailed, kFailed},
        {{35, 1, 820}, 44, kFailed, QVNET_ERROR_SET_CONFIG_35, QVNET_ERROR_SET_CONFIG_35},
    };
    for (const auto& [call, nType, nGet, nSetUnread, nSetUnwritten] : steps) {
        SCOPED_TRACE(testing::Message() << "command " << call.dwCommand << ", type " << nType);
        Fill();
        std::vector<uint8_t> buffer(call.nSize);
        std::vector<uint8_t> other(call.nSize);
        ASSERT_EQ(Get(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), 0U);
        m_device.Disturb({0xA3, nType}, {.refusal = 1});
        EXPECT_EQ(Get(call.dwCommand, call.lChannel, other.data(), other.size()), nGet);
        EXPECT_EQ(Set(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), nSetUnread);
        m_device.StopDisturbing();
        m_device.Disturb({0xC1, nType}, {.refusal = 1});
        EXPECT_EQ(Set(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), nSetUnwritten);
        m_device.StopDisturbing();
    }
}

TEST_F(ConfigCommandsTest, WhatCannotBeWrittenIsRefusedFirst) {
    const struct {
        CCall call;
        size_t nOffset;
        std::string strBytes;  // with a zero byte behind them
    } cases[] = {
        {{3, -1, 4 * 384}, 3 * 384 + 4, "a&&b"},
        {{3, 0, 384}, 4, "a&"},
        {{6, -1, 2044}, 1608 + 3, "\x0A"},
        {{6, -1, 2044}, 2028 + 3, "\x0A"},
        {{6, -1, 2044}, 2028 + 4, "\x05"},
        {{11, -1, 1256}, 4, "\x11"},
        {{12, -1, 18888}, 4, "\x15"},
        {{12, -1, 18888}, 8 + 40, "a::b"},
        {{12, -1, 18888}, 8 + 300, "a&&b"},
        {{14, -1, 344}, 164, "pass:"},
        {{15, -1, 51248}, 25624 + 8, "server"},
        {{16, 11, 1300}, 16, "1.2.3"},
        {{17, -1, 4 * 904}, 3 * 904 + 37, "\x11"},
        {{20, 0, 4752}, 16, "a&&b"},
        {{20, 1, 4752}, 144, "a::b"},
        {{23, -1, 1136}, 8, "a||b"},
        {{23, -1, 1136}, 1009, "a|b"},
        {{26, -1, 4980}, 4 + 20, "256.0.0.1"},
        {{27, -1, 1382}, 0, "a:b"},
        {{27, -1, 1382}, 256, "a|b"},
        {{27, -1, 1382}, 518, "a&&b"},
        {{28, -1, 288}, 16, "::1"},
        {{34, -1, 1232}, 4, "host"},
    };
    for (const auto& [call, nOffset, strBytes] : cases) {
        std::vector<char> buffer(call.nSize);
        ASSERT_EQ(Get(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), 0U);
        std::strcpy(&buffer[nOffset], strBytes.c_str());
        EXPECT_EQ(Set(call.dwCommand, call.lChannel, buffer.data(), buffer.size()), QVNET_ERROR_PARAMETER)
            << call.dwCommand << " at " << nOffset;
    }
    EXPECT_EQ(CountWrites(), 0U);
}

struct CUnread {
    CCall call;
    int nType;
    size_t nOffset;  // of the only byte that isn't 0, and is 1
    std::string strWritten;
};
void PrintTo(const CUnread& unread, std::ostream* pOut) {
    *pOut << "command " << unread.call.dwCommand;
}

class ConfigUnreadTest : public ConfigCommandsTest, public testing::WithParamInterface<CUnread> {};

TEST_P(ConfigUnreadTest, IsBuiltFromTheStructureAlone) {
    const auto& [call, nType, nOffset, strWritten] = GetParam();
    for (uint32_t i = 3; i <= 16; ++i)
        m_device.SetConfig(125, Letters(1180), 4 << 16 | i);
    m_device.Disturb({0xA3, nType}, {.nCopies = 0});
    std::vector<uint8_t> buffer(call.nSize);
    buffer[nOffset] = 1;
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, call.dwCommand, call.lChannel, buffer.data(),
                                 static_cast<uint32_t>(call.nSize), 2000),
              1);
    EXPECT_EQ(m_device.WaitFor({0xC1, nType}).GetBody(), strWritten);
}
INSTANTIATE_TEST_SUITE_P(All, ConfigUnreadTest,
                         testing::Values(CUnread{{4, -1, 100}, 12, 9, '\1' + std::string(31, '\0')},
                                         CUnread{
                                             {10, -1, 20}, 18, 6, std::string(10, '\0') + '\1' + std::string(13, '\0')},
                                         CUnread{{12, -1, 18888}, 140, 4, "0&&0&&&&&&0&&&&&&&&"},
                                         CUnread{{14, -1, 344}, 36, 4, "1::0::::0::0::::::::::"},
                                         CUnread{{20, 2, 4752}, 29, 12, "3::0::0::1::"},
                                         CUnread{{30, -1, 29576}, 0x7C, 8, '\1' + std::string(6207, '\0')}));

TEST_F(ConfigCommandsTest, ASettingThatIsNotAnnouncedIsNotAskedFor) {
    for (const uint8_t nInfo : {17, 18, 26, 27})
        m_device.SetAnswer(0xA4, nInfo, std::string("0\0\0\0", 4));
    for (const CCall call : {CCall{21, -1, 200},
                             {22, -1, 1184},
                             {23, -1, 1136},
                             {25, -1, 37000},
                             {26, -1, 4980},
                             {29, -1, 308},
                             {30, -1, 29576},
                             {31, 0, 396},
                             {36, -1, 1092},
                             {20, 0, 4752}}) {
        std::string strBuffer(call.nSize, 'x');
        EXPECT_EQ(Get(call.dwCommand, call.lChannel, strBuffer.data(), call.nSize), QVNET_ERROR_FAILED);
        EXPECT_EQ(strBuffer, std::string(call.nSize, '\0')) << call.dwCommand;
        EXPECT_EQ(Set(call.dwCommand, call.lChannel, strBuffer.data(), call.nSize), QVNET_ERROR_FAILED);
    }
    EXPECT_EQ(m_device.CountRequests(0xA3) + CountWrites(), 0U);
}

// --- Single commands

TEST_F(ConfigCommandsTest, GeneralSettingsGatherTheirSources) {
    m_device.SetAnswer(0xA4, 1, MakePattern(32, 0));
    auto config = Read<QVNET_GENERAL_CFG>(QVNET_CONFIG_DEVICE);
    EXPECT_EQ(config.wSize, 592);
    EXPECT_EQ(config.dwSoftwareVersion, 0x10000U);
    EXPECT_EQ(config.dwBuildDate, 0x0D0C0E0FU);
    EXPECT_EQ(config.dwAttr18, 0x15141312U);
    EXPECT_EQ(config.dwAttr22, 0x161718U);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(&config) + 557, 17),
              std::string("\2\3\1\1\1\4\5\7\x08\6\x09\x0A\1\0\0\0\x0B", 17));
    EXPECT_EQ(config.dwFlags, 3U);
    EXPECT_EQ(config.dwDspCapA, 0x04030201U);
    EXPECT_EQ(config.dwDspCapB, 0x08070605U);
    EXPECT_EQ(config.dwDspCap1, 1U);
    EXPECT_STREQ(config.szIdentText, "SIM0000001");

    m_device.SetAnswer(0x83, 1, MakePattern(260));
    m_device.SetConfig(16, Letters(388));
    config = Read<QVNET_GENERAL_CFG>(QVNET_CONFIG_DEVICE);
    EXPECT_EQ(config.dwDspCap1, 0x04030201U);
    EXPECT_EQ(config.byDspCap1Data[31], 36);
    EXPECT_EQ(std::memcmp(config.byConfig16, Letters(388).data(), 388), 0);

    m_device.SetAnswer(0x83, 0, MakePattern(7));
    EXPECT_EQ(Get(QVNET_CONFIG_DEVICE, -1, &config, sizeof(config)), QVNET_ERROR_GET_DSP_CAPACITY);
    m_device.SetConfig(0, Letters(21));
    EXPECT_EQ(Write(QVNET_CONFIG_DEVICE, config), QVNET_ERROR_SET_GENERAL);
}

TEST_F(ConfigCommandsTest, ClockAndRawBlock) {
    ASSERT_EQ(Write(QVNET_CONFIG_TIME, QVNET_TIME{2031, 12, 30, 23, 59, 58}), 0U);
    EXPECT_EQ(m_device.WaitFor(0x24).GetHeader(16, 6), "\x1F\x0C\x1E\x17\x3B\x3A");
    EXPECT_EQ(Read<QVNET_TIME>(QVNET_CONFIG_TIME).dwYear, 2031U);

    QVNET_CONFIG71 config{.dwReserved = 0, .dwSubType = 3, .byData = {}};
    std::memcpy(config.byData, Letters(2572).data(), 2572);
    ASSERT_EQ(Write(QVNET_CONFIG_71, config), 0U);
    EXPECT_EQ(m_device.GetConfig(9, 3), Letters(2572));
    EXPECT_EQ(Get(QVNET_CONFIG_71, -1, &config, sizeof(config)), QVNET_ERROR_PARAMETER);
}

TEST_F(ConfigCommandsTest, StorageHasSixLayouts) {
    constexpr uint32_t kThere = 25624;
    constexpr uint32_t kAbsent = QVNET_STORE_ABSENT;
    const struct {
        size_t nLength;
        uint32_t dwSize1, dwSize3, dwDual;
        size_t nTail;  // of the first server
    } layouts[] = {{8580, kAbsent, kThere, 0, 8452},    {9096, kThere, kThere, 0, 8452},
                   {16644, kAbsent, kThere, 0, 16516},  {17160, kThere, kThere, 0, 16516},
                   {33288, kAbsent, kAbsent, 1, 16516}, {34320, kThere, kThere, 1, 16516}};
    const auto config = std::make_unique<QVNET_STORE_POSITION_CFG>();
    for (const auto& [nLength, dwSize1, dwSize3, dwDual, nTail] : layouts) {
        SCOPED_TRACE(nLength);
        m_device.SetConfig(37, Letters(nLength));
        ASSERT_EQ(Get(QVNET_CONFIG_STORE_POSITION, -1, config.get(), sizeof(*config)), 0U);
        EXPECT_EQ(config->stEntry[1].dwSize, dwSize1);
        EXPECT_EQ(config->stEntry[3].dwSize, dwSize3);
        EXPECT_EQ(config->dwDualServer, dwDual);
        EXPECT_EQ(config->stEntry[0].dwAbility, 0b101U);
        EXPECT_STREQ(config->stEntry[0].szServerIP, "37.38.39.40");
        EXPECT_EQ(config->stEntry[0].stTime[31][6][1].byValue5, '!' + 11);
        // With the first server alone the others stay.
        config->stEntry[0].nTailValue = -2;
        ASSERT_EQ(Write(QVNET_CONFIG_STORE_POSITION, config->stEntry[0]), 0U);
        EXPECT_TRUE(DiffersAt(m_device.GetConfig(37), Letters(nLength), {nTail + 68}));
        EXPECT_EQ(Read<QVNET_STORE_POSITION>(QVNET_CONFIG_STORE_POSITION).nTailValue, -2);
    }
    m_device.SetConfig(37, Letters(8581));
    EXPECT_EQ(Write(QVNET_CONFIG_STORE_POSITION, *config), QVNET_ERROR_FAILED);
}

TEST_F(ConfigCommandsTest, EventsAndSourcesGoByTheDevicesCounts) {
    m_device.SetAnswer(0xA4, 27, "1::0::0::99");
    const auto events = Read<QVNET_EVENT_CFG>(QVNET_CONFIG_EVENTS);
    EXPECT_EQ(events.byListACount, 0);
    EXPECT_EQ(events.byListBCount, 16);
    EXPECT_EQ(events.stEvent[1].dwSupportActions, 0x1FFFU);
    EXPECT_EQ(Write(QVNET_CONFIG_EVENTS, events), 0U);
    EXPECT_EQ(CountWrites(), 2U);

    m_device.ForgetRequests();
    EXPECT_EQ(Write(QVNET_CONFIG_AUDIO_DETECT, QVNET_AUDIO_DETECT_CFG{}), 0U);  // without a get before it
    EXPECT_EQ(m_device.GetConfig(255).size(), 2 * 388U);
    EXPECT_EQ(m_device.CountRequests({0xC1, 125}), 2U);
    EXPECT_EQ(Read<QVNET_AUDIO_DETECT_CFG>(QVNET_CONFIG_AUDIO_DETECT).dwCount, 2U);
}

// What a device with fewer entries has told is set on one with more.
TEST_F(ConfigCommandsTest, EntriesBehindTheStructuresOwnStay) {
    auto events = Read<QVNET_EVENT_CFG>(QVNET_CONFIG_EVENTS);
    events.byEventCount = events.byListACount = 1;
    events.stEvent[0].dwValueA = 7;
    events.stEvent[1] = {};
    std::fill(std::begin(events.stListA) + 1, std::end(events.stListA), QVNET_EVENT_TEXT{});
    auto sources = Read<QVNET_AUDIO_DETECT_CFG>(QVNET_CONFIG_AUDIO_DETECT);
    sources.dwCount = 1;
    sources.stEntry[0].dwParam1 = 7;
    sources.stEntry[1] = {};
    EXPECT_EQ(Write(QVNET_CONFIG_EVENTS, events), 0U);
    EXPECT_EQ(Write(QVNET_CONFIG_AUDIO_DETECT, sources), 0U);

    Blocks expected = MakeBlocks();
    expected[{254, 0}].replace(268, 4, "\7\0\0\0", 4);
    expected[{255, 0}].replace(0, 4, "\7\0\0\0", 4);
    EXPECT_TRUE(GetBlocks() == expected);

    // Without a count, all are meant.
    events.byEventCount = 0;
    sources.dwCount = 0;
    EXPECT_EQ(Write(QVNET_CONFIG_EVENTS, events), 0U);
    EXPECT_EQ(Write(QVNET_CONFIG_AUDIO_DETECT, sources), 0U);
    EXPECT_EQ(m_device.GetConfig(254).substr(660, 4), std::string(4, '\0'));
    EXPECT_EQ(m_device.GetConfig(255).substr(388, 4), std::string(4, '\0'));
}

TEST_F(ConfigCommandsTest, Commands21And22AreBuiltFromZeros) {
    QVNET_CONFIG21 config{1, "four", 40, 3, 48, 52, {"a", "", "c", "d"}, 184, {9}};
    ASSERT_EQ(Write(QVNET_CONFIG_21, config), 0U);
    std::string strExpected(reinterpret_cast<const char*>(&config), 200);
    strExpected.replace(56, 128, "a&&&&c&&d" + std::string(119, '\0'))[188] = '\0';
    EXPECT_EQ(m_device.GetConfig(131), strExpected);
    config.byReserved[0] = 0;
    for (const uint32_t dwMode : {3, 4}) {
        config.dwMode = dwMode;
        ASSERT_EQ(Write(QVNET_CONFIG_21, config), 0U);
        const auto read = Read<QVNET_CONFIG21>(QVNET_CONFIG_21);
        EXPECT_EQ(std::memcmp(&read, &config, sizeof(read)), 0);
    }
    EXPECT_EQ(m_device.GetConfig(131)[56 + 64], 'c');
    config.dwMode = 0;
    for (auto& szItem : config.szItem)
        SafeStrCopy(szItem, std::string(31, 'x'));
    EXPECT_EQ(Write(QVNET_CONFIG_21, config), QVNET_ERROR_PARAMETER);

    m_device.SetConfig(135, Letters(11 * 44));
    const auto list = Read<QVNET_CONFIG22>(QVNET_CONFIG_22);
    EXPECT_EQ(list.byCount, 10);
    ASSERT_EQ(Write(QVNET_CONFIG_22, list.stEntry[9]), 0U);
    EXPECT_EQ(m_device.GetConfig(135), Letters(440).substr(396).replace(35, 1, 1, '\0'));
}

// --- Ports

TEST_F(ConfigCommandsTest, PortsNameRatesAndProtocolsByTheirPlace) {
    const std::string strPort = Letters(8) + std::string("\4\x08\1\2\x40\x38\0\0", 8);  // 14400 baud
    m_device.SetConfig(1, strPort);
    auto config = Read<QVNET_COMM_CFG>(QVNET_CONFIG_PORTS);
    EXPECT_EQ(config.dwPtzProtocolNum, 3U);
    EXPECT_STREQ(config.szPtzProtocol[2], "ptz2--------");
    EXPECT_EQ(config.dwComProtocolNum, 3U);
    EXPECT_STREQ(config.szComProtocol[2], "com4-----------");
    EXPECT_EQ(std::string(reinterpret_cast<char*>(config.stCom), 5), std::string("\3\1\2\0\2", 5));

    config.stCom[0].byProtocol = 1;
    config.stPtz[1] = {.byDataBits = 2,
                       .byFrameB = 0,
                       .byFrameC = 0,
                       .byBaudIndex = 9,
                       .byProtocol = 1,
                       .byValue5 = 0,
                       .byValue6 = 7,
                       .byValue7 = 0};
    ASSERT_EQ(Write(QVNET_CONFIG_PORTS, config), 0U);
    EXPECT_EQ(m_device.GetConfig(1), std::string(strPort).replace(8, 1, "\2"));
    EXPECT_EQ(m_device.GetConfig(5).substr(32 + 8, 12), std::string("\0\xC2\1\0\7\0\0P\7\0\1\0", 12));

    m_device.SetAnswer(0xCD, 0, Names(100, "ptz"));
    const auto layout = Read<COMM_ATTR_CFG>(QVNET_CONFIG_PORTS);
    EXPECT_EQ(layout.nPortNum, 4);
    EXPECT_STREQ(layout.stPort[0].szProtocolName, "com2-----------");
    const COMM_PORT_ATTR& port = layout.stPort[3];
    EXPECT_EQ(std::tuple(port.nPort, port.nBus, port.nAddress, port.byDataBits, port.byBaudRate),
              std::tuple(3, 1, 7, 2, 9));
    EXPECT_STREQ(port.szProtocolName, "ptz1--------");
    EXPECT_STREQ(layout.stProtocols.szName[99], "ptz96-------");
    EXPECT_EQ(layout.byReserved[0], 0);

    m_device.SetAnswer(0xCD, 1, Letters(21));
    EXPECT_EQ(Get(QVNET_CONFIG_PORTS, -1, &config, sizeof(config)), QVNET_ERROR_GET_COM_PROTOCOLS);
    m_device.SetAnswer(0xCD, 0, Letters(21));
    EXPECT_EQ(Get(QVNET_CONFIG_PORTS, -1, &config, sizeof(config)), QVNET_ERROR_GET_PTZ_PROTOCOLS);
}

TEST_F(ConfigCommandsTest, PortsWithoutTheirRightAreSkipped) {
    auto device = CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(m_lLoginID);
    auto rights = device->GetRights();
    rights[73] = 0;
    device->SetRights(rights);
    const auto config = Read<QVNET_COMM_CFG>(QVNET_CONFIG_PORTS);
    EXPECT_EQ(config.dwPtzProtocolNum, 0U);
    EXPECT_EQ(config.dwComProtocolNum, 3U);
    EXPECT_EQ(Write(QVNET_CONFIG_PORTS, config), 0U);
    EXPECT_EQ(m_device.CountRequests({0xA3, 5}) + m_device.CountRequests({0xC1, 5}), 0U);
    rights[69] = 0;
    device->SetRights(rights);
    EXPECT_EQ(Write(QVNET_CONFIG_PORTS, config), 0U);
    EXPECT_EQ(CountWrites(), 1U);
}

TEST_F(ConfigCommandsTest, APtzProtocolTellsWhatItOffers) {
    std::string strAttributes(56, 'x');
    uint32_t nReturned = 7;
    EXPECT_EQ(QVNET_GetPtzOptAttr(m_lLoginID, 3, strAttributes.data(), 55, &nReturned, 20000), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_GetPtzOptAttr(m_lLoginID, 3, strAttributes.data(), 56, &nReturned, 20000), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FAILED);
    EXPECT_EQ(nReturned, 0U);
    m_device.SetAnswer(0xCD, 2, Letters(56));
    EXPECT_EQ(QVNET_GetPtzOptAttr(m_lLoginID, 3, strAttributes.data(), 56, &nReturned, 20000), 1);
    EXPECT_EQ(nReturned, 56U);
    EXPECT_EQ(strAttributes, Letters(56));
    EXPECT_EQ(m_device.WaitFor({0xCD, 2}).Get8(9), 3);
}

using F6PortsTest = DeviceConfigTest;

TEST_F(F6PortsTest, AreATableWithCapabilitiesAndProtocols) {
    m_device.SetF6Config("Comm",
                         R"([{"Port":5,"Address":2,"ProtocolName":"Transcom","Attribute":[115200,4,"Even","1.5"]},)"
                         R"({"Attribute":[14400,9,"odd","1"]},null,{"Attribute":[9600,8,"None"]}])");
    m_device.SetF6("devComm.getCaps", R"({"caps":{"Bus":"RS-485","Mode":"RSSemiDuplex232","IsInternal":1}})");
    m_device.SetF6("commPort.getProtocolList", R"({"list":["Console","A name that is too long"]})");
    for (const uint32_t dwCommand : {QVNET_CONFIG_SERIAL_PORTS, QVNET_CONFIG_PORTS}) {
        m_device.ForgetRequests();
        COMM_ATTR_CFG config;
        ASSERT_EQ(Get(dwCommand, 2, &config, sizeof(config)), 0U);
        EXPECT_EQ(m_nReturned, 11332U);
        EXPECT_EQ(m_device.WaitFor("configManager.getConfig").GetJson()["params"].ToText(),
                  "{\"iPortNo\":2,\"name\":\"Comm\"}\n");
        EXPECT_EQ(m_device.WaitFor("devComm.getCaps").GetJson()["channel"].Or(-1), 5);
        EXPECT_EQ(config.nPortNum, 4);
        const auto head = [&](size_t nPort) { return std::string(reinterpret_cast<char*>(&config.stPort[nPort]), 24); };
        EXPECT_EQ(head(0), std::string("\5\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\2\0\0\0\4\1\2\x09", 24));
        EXPECT_EQ(head(1).substr(20) + head(3).substr(20), std::string(8, '\0'));
        EXPECT_EQ(config.stPort[3].nPort, 3);
        EXPECT_STREQ(config.stProtocols.szName[1], "A name that is ");

        m_device.On("configManager.setConfig", F6Reply(R"({"result":true})"));
        config.nPortNum = 2;
        config.stPort[1].byBaudRate = 12;
        ASSERT_EQ(Set(dwCommand, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(m_device.WaitFor("configManager.setConfig").GetJson()["params"].ToText(),
                  R"({"name":"Comm","table":[{"Address":2,"Attribute":[115200,4,"Even","1.5"],"Port":5,)"
                  R"("ProtocolName":"Transcom"},{"Attribute":[9600,9,"odd","1"]}]})"
                  "\n");
    }
    QVNET_COMM_CFG blocks;
    EXPECT_EQ(Get(QVNET_CONFIG_PORTS, -1, &blocks, sizeof(blocks)), QVNET_ERROR_PARAMETER);
    m_device.SetF6("commPort.getProtocolList", "{}");
    COMM_ATTR_CFG config;
    EXPECT_EQ(Get(QVNET_CONFIG_SERIAL_PORTS, -1, &config, sizeof(config)), QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(config.nPortNum, 0);
}

TEST_F(F6PortsTest, ASetChangesOnlyWhatTheCallerHasChanged) {
    const std::string strOther =
        R"({"Attribute":[14400,9,"odd","1"],"Own":[1],"Port":7,"ProtocolName":"A name longer than its field"})";
    const auto ports = [&](const char* szRate, const char* szAddress) {
        return "[" + strOther + R"(,{"Address":)" + szAddress + R"(,"Attribute":[)" + szRate +
               R"(,8,"None","1"],"Own":{"Delay":5},"Port":2},{"Attribute":[9600,8,"None"]},null])" + "\n";
    };
    m_device.SetF6("commPort.getProtocolList", R"({"list":[]})");
    for (const uint32_t dwCommand : {QVNET_CONFIG_SERIAL_PORTS, QVNET_CONFIG_PORTS}) {
        m_device.SetF6Config("Comm", ports("230400", "3"));
        COMM_ATTR_CFG config;
        ASSERT_EQ(Get(dwCommand, -1, &config, sizeof(config)), 0U);
        ASSERT_EQ(Set(dwCommand, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(m_device.GetF6Config("Comm").ToText(), ports("230400", "3"));
        config.stPort[1].nAddress = 4;
        ASSERT_EQ(Set(dwCommand, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(m_device.GetF6Config("Comm").ToText(), ports("230400", "4"));
        config.stPort[1].byBaudRate = 9;
        ASSERT_EQ(Set(dwCommand, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(m_device.GetF6Config("Comm").ToText(), ports("115200", "4"));

        // An attribute that can't be read is completed, so that the change arrives.
        config.stPort[2].byParity = 2;
        ASSERT_EQ(Set(dwCommand, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(m_device.GetF6Config("Comm").View()[2].ToText(), "{\"Attribute\":[9600,8,\"Even\",\"1\"]}\n");
    }
}

TEST_F(F6PortsTest, ATableThatTheDeviceLacksIsWrittenWhole) {
    COMM_ATTR_CFG config{};
    config.nPortNum = 1;
    config.stPort[0].byBaudRate = 5;
    const std::string strTable = R"([{"Address":0,"Attribute":[9600,5,"None","1"],"Port":0,"ProtocolName":""}])"
                                 "\n";
    ASSERT_EQ(Set(QVNET_CONFIG_SERIAL_PORTS, -1, &config, sizeof(config)), 0U);  // a refusal
    EXPECT_EQ(m_device.GetF6Config("Comm").ToText(), strTable);
    m_device.SetF6Config("Comm", "null");
    ASSERT_EQ(Set(QVNET_CONFIG_SERIAL_PORTS, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetF6Config("Comm").ToText(), strTable);

    m_device.SetF6Config("Comm", R"({"Own":1})");
    EXPECT_EQ(Set(QVNET_CONFIG_SERIAL_PORTS, -1, &config, sizeof(config)), QVNET_ERROR_WRONG_ANSWER);
    m_device.Disturb("configManager.getConfig", {.nCopies = 0});
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_SERIAL_PORTS, -1, &config, sizeof(config), 200), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(m_device.CountRequests("configManager.setConfig"), 2U);
}

}  // namespace
