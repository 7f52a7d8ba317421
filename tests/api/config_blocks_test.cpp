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

template <class T>
struct CChannels {
    T channel[4];
};

// A command with its structure.
template <class T>
struct CSetting : CCall {
    using S = T;

    constexpr explicit CSetting(uint32_t dwNumber, int32_t lWhich = -1) : CCall{dwNumber, lWhich, sizeof(T)} {}
    constexpr CSetting Of(int32_t lWhich) const { return CSetting(dwCommand, lWhich); }
    constexpr CSetting<CChannels<T>> All() const { return CSetting<CChannels<T>>(dwCommand); }
};

constexpr CSetting<QVNET_GENERAL_CFG> kDevice(QVNET_CONFIG_DEVICE);
constexpr CSetting<QVNET_CHANNEL_CFG> kChannel(QVNET_CONFIG_CHANNEL);
constexpr CSetting<QVNET_CONFIG04> kConfig4(QVNET_CONFIG_04);
constexpr CSetting<QVNET_COMM_CFG> kPorts(QVNET_CONFIG_PORTS);
constexpr CSetting<QVNET_CONFIG10> kConfig10(QVNET_CONFIG_10);
constexpr CSetting<QVNET_CONFIG11> kConfig11(QVNET_CONFIG_11);
constexpr CSetting<QVNET_CONFIG12> kConfig12(QVNET_CONFIG_12);
constexpr CSetting<QVNET_CONFIG13> kConfig13(QVNET_CONFIG_13);
constexpr CSetting<QVNET_CONFIG14> kConfig14(QVNET_CONFIG_14);
constexpr CSetting<QVNET_STORE_POSITION_CFG> kStores(QVNET_CONFIG_STORE_POSITION);
constexpr CSetting<QVNET_STORE_POSITION> kFirstStore(QVNET_CONFIG_STORE_POSITION);
constexpr CSetting<QVNET_CONFIG16_L4> kConfig16L4(QVNET_CONFIG_16, 4);
constexpr CSetting<QVNET_CONFIG16_L10> kConfig16L10(QVNET_CONFIG_16, 10);
constexpr CSetting<QVNET_CONFIG16_L11> kConfig16L11(QVNET_CONFIG_16, 11);
constexpr CSetting<QVNET_CONFIG17> kConfig17(QVNET_CONFIG_17);
constexpr CSetting<QVNET_TRANSFER_POLICY> kTransferPolicy(QVNET_CONFIG_TRANSFER_POLICY);
constexpr CSetting<QVNET_CONFIG19> kConfig19(QVNET_CONFIG_19);
constexpr CSetting<QVNET_CONFIG20> kConfig20(QVNET_CONFIG_20);
constexpr CSetting<QVNET_CONFIG21> kConfig21(QVNET_CONFIG_21);
constexpr CSetting<QVNET_CONFIG22> kConfig22(QVNET_CONFIG_22);
constexpr CSetting<QVNET_AUTO_REGISTER> kAutoRegister(QVNET_CONFIG_AUTO_REGISTER);
constexpr CSetting<QVNET_CONFIG24> kConfig24(QVNET_CONFIG_24);
constexpr CSetting<QVNET_EVENT_CFG> kEvents(QVNET_CONFIG_EVENTS);
constexpr CSetting<QVNET_SNIFFER_CFG> kSniffer(QVNET_CONFIG_SNIFFER);
constexpr CSetting<QVNET_SERVER_ACCOUNT_CFG> kServerAccount(QVNET_CONFIG_SERVER_ACCOUNT);
constexpr CSetting<QVNET_DNS_CFG> kDns(QVNET_CONFIG_DNS);
constexpr CSetting<QVNET_NTP_CFG> kNtp(QVNET_CONFIG_NTP);
constexpr CSetting<QVNET_AUDIO_DETECT_CFG> kAudioDetect(QVNET_CONFIG_AUDIO_DETECT);
constexpr CSetting<QVNET_CHANNEL_STORE_POSITION> kChannelStore(QVNET_CONFIG_CHANNEL_STORE);
constexpr CSetting<QVNET_CFG_33> kConfig33(QVNET_CONFIG_33);
constexpr CSetting<QVNET_CFG_34> kConfig34(QVNET_CONFIG_34);
constexpr CSetting<QVNET_CFG_35> kConfig35(QVNET_CONFIG_35);
constexpr CSetting<QVNET_DIAL_CFG> kDial(QVNET_CONFIG_DIAL);

// A call, and the place of a field in its structure.
#define PLACE(call, field) call, offsetof(decltype(call)::S, field)

TEST_F(ConfigCommandsTest, SettingWhatWasGotChangesNothing) {
    const std::pair<CCall, size_t> calls[] = {
        // and the number of blocks that are written
        {kDevice, 1},
        {kChannel.All(), 2},
        {kChannel.Of(2), 2},
        {kConfig4, 1},
        {kPorts, 2},
        {kConfig10, 1},
        {kConfig11, 1},
        {kConfig12, 1},
        {kConfig13.All(), 2},
        {kConfig14, 1},
        {kStores, 1},
        {kFirstStore, 1},
        {kConfig16L4, 1},
        {kConfig16L10, 1},
        {kConfig16L11, 1},
        {kConfig17.All(), 4},
        {kConfig17.Of(3), 1},
        {kTransferPolicy, 1},
        {kConfig19, 1},
        {kConfig20.All(), 1},
        {kConfig20.Of(1), 1},
        {kAutoRegister, 1},
        {kConfig24.All(), 1},
        {kEvents, 5},
        {kSniffer, 1},
        {kServerAccount, 1},
        {kDns, 1},
        {kAudioDetect, 3},
        {kChannelStore.All(), 1},
        {kConfig33, 1},
        {kConfig34, 2},
        {kConfig35.All(), 1},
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
    const char* szName;
    size_t nInBlock;
    size_t nInStructure;
    size_t nBytes = 1;
};
struct CLayout {
    CCall call;
    std::pair<int, uint32_t> place;
    size_t nInBlock;  // where the fields' offsets count from
    std::vector<CField> fields;
};
void PrintTo(const CLayout& layout, std::ostream* pOut) {
    *pOut << "command " << layout.call.dwCommand << ", type " << layout.place.first << " at " << layout.nInBlock;
}

#define LAYOUT(call, ...)                  \
    [] {                                   \
        using S = decltype(call)::S;       \
        return CLayout{call, __VA_ARGS__}; \
    }()
// At this offset lies this field, with one byte or with so many.
#define AT(nInBlock, field, ...) \
    { #field, nInBlock, offsetof(S, field) __VA_OPT__(, ) __VA_ARGS__ }

const CLayout kLayouts[] = {
    LAYOUT(kDevice, {0, 0}, 0,
           {AT(19, wSetting19), AT(12, bySetting12), AT(13, bySetting13), AT(18, bySetting18), AT(8, wSetting8, 2),
            AT(10, bySetting10), AT(15, bySetting15), AT(16, bySetting16), AT(17, bySetting17), AT(11, bySetting11)}),
    LAYOUT(kChannel.Of(2), {127, 0}, 2 * 180,
           {AT(136, byValue2, 2), AT(56, stStream[0].byShared), AT(76, dwValue252, 8), AT(84, dwValue260, 2),
            AT(86, dwValue264, 2), AT(88, dwValue268, 2), AT(90, dwValue272, 2), AT(92, byValue276),
            AT(96, byValue280, 8), AT(104, dwValue288, 2), AT(106, dwValue292, 2), AT(108, dwValue296, 2),
            AT(110, dwValue300, 2), AT(112, byValue304), AT(60, byValue316, 16), AT(57, byValue336),
            AT(134, byValue338, 2), AT(138, byValue340, 2), AT(140, byValue342)}),
    LAYOUT(kChannel.Of(2), {127, 0}, 2 * 180 + 48,
           {AT(1, stStream[5].byValue1), AT(3, stStream[5].byValue2), AT(0, stStream[5].byValue4),
            AT(2, stStream[5].byValue5), AT(6, stStream[5].wValue6, 2), AT(5, stStream[5].byValue20)}),
    LAYOUT(kChannel.Of(2), {126, 0}, 2 * 40 + 24,
           {AT(6, stExtra[1].dwValue0), AT(0, stExtra[1].dwValue4), AT(1, stExtra[1].dwValue8),
            AT(2, stExtra[1].dwValue12), AT(3, stExtra[1].dwValue16), AT(4, stExtra[1].dwValue20),
            AT(5, stExtra[1].dwValue24), AT(8, stExtra[1].byValue28, 2), AT(10, stExtra[1].byValue30, 2),
            AT(12, stExtra[1].byMagnitude), AT(13, stExtra[1].byValue34)}),
    LAYOUT(kConfig4, {12, 0}, 0, {AT(0, byValue9)}),
    LAYOUT(
        kPorts, {5, 0}, 64,
        {AT(14, stPtz[2].byFrameB), AT(13, stPtz[2].byFrameC), AT(24, stPtz[2].byValue5), AT(23, stPtz[2].byValue7)}),
    LAYOUT(kPorts, {1, 0}, 0, {AT(10, stCom[0].byFrameB), AT(11, stCom[0].byFrameC)}),
    LAYOUT(kConfig10, {18, 0}, 0, {AT(8, byValue4), AT(9, byValue5), AT(10, byValue6)}),
    LAYOUT(kConfig13.All(), {123, 0}, 3 * 16, {AT(8, channel[3].byValue4)}),
    LAYOUT(kConfig13.All(), {127, 0}, 3 * 180,
           {AT(132, channel[3].wValue6, 2), AT(117, channel[3].stStream[0].byValue1),
            AT(125, channel[3].stStream[1].byValue1), AT(127, channel[3].stStream[1].byValue2),
            AT(124, channel[3].stStream[1].byValue4), AT(126, channel[3].stStream[1].byValue5)}),
    LAYOUT(kStores, {37, 0}, 17160,
           {AT(0, stEntry[2].dwValue1, 4), AT(8, stEntry[2].wPort, 2), AT(10, stEntry[2].stTime[31][6][1].byValue4),
            AT(12, stEntry[2].szText1, 239), AT(252, stEntry[2].szText2, 63), AT(316, stEntry[2].byText3, 63),
            AT(380, stEntry[2].dwValue2, 8), AT(16516, stEntry[2].dwTailValue, 4), AT(16520, stEntry[2].byTailText, 63),
            AT(388 + 504 * 31 + 72 + 41, stEntry[2].stTime[31][1][1].dwBytes[5]),
            AT(388 + 8, stEntry[2].stTime[0][0][0].dwWord1, 12), AT(16584, stEntry[2].nTailValue)}),
    LAYOUT(kStores, {37, 0}, 33804, {AT(0, stEntry[3].dwValue1, 4), AT(388, stEntry[3].dwTailValue, 4)}),
    LAYOUT(kConfig16L4, {190, 4}, 0, {AT(0, byData, 500)}),
    LAYOUT(kConfig16L10, {190, 10}, 0, {AT(0, byData, 148)}),
    LAYOUT(kConfig16L11, {190, 11}, 0,
           {AT(0, dwValue4), AT(1, dwValue8), AT(2, dwValue12, 2), AT(8, wValue32, 2), AT(12, szText34, 15),
            AT(28, szText50, 31), AT(1212, szText82, 31), AT(1244, szText114, 31), AT(60 + 36, stEntry[1].dwValue),
            AT(64, stEntry[0].szText, 31)}),
    LAYOUT(kConfig17.Of(2), {34, 3}, 32 + 52,
           {AT(0, stEntry[1].byData, 16), AT(16, stEntry[1].dwValue, 4), AT(20, stEntry[1].byValue20),
            AT(21, stEntry[1].byValue21), AT(22, stEntry[1].byValue22)}),
    LAYOUT(kConfig24.Of(3), {38, 0}, 384,
           {AT(0, byValue, 5), AT(6, byValue11), AT(7, byValue12), AT(16, byValue13), AT(8, dwValue16, 4),
            AT(12, dwValue20, 4)}),
    LAYOUT(kEvents, {134, 1}, 320, {AT(0, stListA[2].szText1, 63), AT(64, stListA[2].szText2, 95)}),
    LAYOUT(kEvents, {134, 2}, 0, {AT(0, stListB[0].szText1, 63)}),
    LAYOUT(kEvents, {254, 0}, 660,
           {AT(268, stEvent[1].dwValueA, 4), AT(204, stEvent[1].szTextA, 63), AT(64, stEvent[1].dwValueB, 4),
            AT(196, stEvent[1].dwValueC, 4), AT(0, stEvent[1].szTextB, 63), AT(200, stEvent[1].dwValueD, 4),
            AT(272, stEvent[1].dwValueE, 12), AT(284 + 4, stEvent[1].stuHandler.dwChannelAParam, 4),
            AT(284 + 4 * 85, stEvent[1].stuHandler.dwParamA, 4)}),
    LAYOUT(kEvents, {125, 0xD0002}, 0, {AT(4, stEvent[1].stuSchedule, 1176)}),
    LAYOUT(kSniffer, {15, 0}, 3 * 1156,
           {AT(4, stEntry[3].dwParam1, 4), AT(12, stEntry[3].dwParam2, 4),
            AT(44 + 5 * 24, stEntry[3].stGroup[5].byHead, 24),
            AT(188 + 160 + 120, stEntry[3].stGroup[1].stItem[3].byData, 16),
            AT(188 + 16, stEntry[3].stGroup[0].stItem[0].szText, 23), AT(1148, stEntry[3].dwParam3, 8)}),
    LAYOUT(kAudioDetect, {255, 0}, 388,
           {AT(0, stEntry[1].dwParam1, 12), AT(12 + 24, stEntry[1].stuHandler.stLink, 256)}),
    LAYOUT(kAudioDetect, {125, 0x40002}, 0, {AT(4, stEntry[1].stuSchedule, 1176)}),
    LAYOUT(kChannelStore.Of(1), {41, 0}, 344, {AT(0, dwParam1, 24), AT(24, byData, 240)}),
    LAYOUT(kConfig34, {2, 0}, 0, {AT(84, byValue), AT(44, wValue, 2)}),
    LAYOUT(kConfig34, {120, 0}, 0, {AT(0, dwExtra1, 8)}),
    LAYOUT(kConfig35.Of(3), {44, 0}, 3 * 960 + 192 + 7 * 96,
           {AT(0, stItem[7].dwParam1, 24), AT(24, stItem[7].dwParam3), AT(28, stItem[7].dwParam4),
            AT(25, stItem[7].byParam5), AT(32, stItem[7].szName, 63)}),
};

class ConfigLayoutTest : public ConfigCommandsTest, public testing::WithParamInterface<CLayout> {};

TEST_P(ConfigLayoutTest, EachFieldHasItsBytes) {
    const auto& [call, place, nInBlock, fields] = GetParam();
    std::string strGot(call.nSize, 'x');
    ASSERT_EQ(Get(call.dwCommand, call.lChannel, strGot.data(), strGot.size()), 0U);
    for (const CField& field : fields) {
        SCOPED_TRACE(field.szName);
        Fill();
        Blocks expected = MakeBlocks();
        std::string& strBlock = expected[place];
        const size_t nOffset = nInBlock + field.nInBlock;
        EXPECT_EQ(strGot.substr(field.nInStructure, field.nBytes), strBlock.substr(nOffset, field.nBytes));

        std::string strChanged = strGot;
        strChanged[field.nInStructure] = strBlock[nOffset] = '~';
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
        {kDevice, 0, QVNET_ERROR_GET_GENERAL, kFailed, QVNET_ERROR_SET_GENERAL},
        {kChannel.Of(0), 127, QVNET_ERROR_NOT_SUPPORTED, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {kChannel.Of(0), 126, kFailed, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {kConfig4, 12, QVNET_ERROR_GET_CONFIG_4, 0, QVNET_ERROR_SET_CONFIG_4_10},
        {kPorts, 5, QVNET_ERROR_GET_PTZ_PORTS, QVNET_ERROR_SET_PORTS, QVNET_ERROR_SET_PORTS},
        {kPorts, 1, QVNET_ERROR_GET_COM_PORT, QVNET_ERROR_SET_PORTS, QVNET_ERROR_SET_PORTS},
        {kConfig10, 18, QVNET_ERROR_GET_CONFIG_10, 0, QVNET_ERROR_SET_CONFIG_4_10},
        {kConfig11, 30, QVNET_ERROR_GET_CONFIG_11, 0, kFailed},
        {kConfig12, 140, kFailed, 0, kFailed},
        {kConfig13.All(), 123, kFailed, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {kConfig13.All(), 127, kFailed, QVNET_ERROR_SET_CHANNEL, QVNET_ERROR_SET_CHANNEL},
        {kConfig14, 36, kFailed, 0, kFailed},
        {kFirstStore, 37, kFailed, kFailed, kFailed},
        {kConfig17.Of(1), 34, QVNET_ERROR_GET_CONFIG_17, QVNET_ERROR_GET_CONFIG_17, QVNET_ERROR_SET_CONFIG_17},
        {kConfig20.Of(1), 29, QVNET_ERROR_GET_CONFIG_20, 0, QVNET_ERROR_SET_TEXT_BLOCK},
        {kAutoRegister, 241, QVNET_ERROR_GET_AUTO_REGISTER, kFailed, QVNET_ERROR_SET_AUTO_REGISTER},
        {kConfig24.Of(1), 38, QVNET_ERROR_GET_CONFIG_24, kFailed, QVNET_ERROR_SET_CONFIG_24},
        {kEvents, 134, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_SET_EVENTS},
        {kEvents, 0x7C, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_GET_EVENTS, QVNET_ERROR_SET_EVENTS},
        {kEvents, 125, QVNET_ERROR_GET_EVENTS, kFailed, kFailed},
        {kSniffer, 15, QVNET_ERROR_WRONG_ANSWER, kFailed, QVNET_ERROR_SET_TEXT_BLOCK},
        {kServerAccount, 11, kFailed, QVNET_ERROR_SET_CONFIG_27, kFailed},
        {kDns, 40, kFailed, kFailed, kFailed},
        {kAudioDetect, 0x7C, QVNET_ERROR_GET_AUDIO_DETECT, 0, QVNET_ERROR_SET_AUDIO_DETECT},
        {kAudioDetect, 125, kFailed, kFailed, kFailed},
        {kChannelStore.Of(1), 41, QVNET_ERROR_GET_STORE_POSITION, kFailed, kFailed},
        {kConfig33, 0, QVNET_ERROR_GET_CONFIG_33, 0, QVNET_ERROR_SET_CONFIG_33},
        {kConfig34, 2, kFailed, kFailed, kFailed},
        {kConfig34, 120, 0, kFailed, kFailed},
        {kConfig35.Of(1), 44, kFailed, QVNET_ERROR_SET_CONFIG_35, QVNET_ERROR_SET_CONFIG_35},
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
        {PLACE(kChannel.All(), channel[3].szChannelName), "a&&b"},
        {PLACE(kChannel.Of(0), szChannelName), "a&"},
        {PLACE(kPorts, stPtz[0].byBaudIndex), "\x0A"},
        {PLACE(kPorts, stCom[0].byBaudIndex), "\x0A"},
        {PLACE(kPorts, stCom[0].byProtocol), "\x05"},
        {PLACE(kConfig11, dwCount), "\x11"},
        {PLACE(kConfig12, dwCount), "\x15"},
        {PLACE(kConfig12, stRecord[0].szText40), "a::b"},
        {PLACE(kConfig12, stRecord[0].szText300), "a&&b"},
        {PLACE(kConfig14, szText164), "pass:"},
        {{QVNET_CONFIG_STORE_POSITION, -1, 2 * sizeof(QVNET_STORE_POSITION)},
         offsetof(QVNET_STORE_POSITION_CFG, stEntry[1].szServerIP),
         "server"},
        {PLACE(kConfig16L11, szAddress), "1.2.3"},
        {PLACE(kConfig17.All(), channel[3].byCount), "\x11"},
        {PLACE(kConfig20.Of(0), szText), "a&&b"},
        {PLACE(kConfig20.Of(1), szData), "a::b"},
        {PLACE(kAutoRegister, stEntry[0].szText), "a||b"},
        {PLACE(kAutoRegister, szText1009), "a|b"},
        {PLACE(kSniffer, stEntry[0].szIP2), "256.0.0.1"},
        {PLACE(kServerAccount, szMainHost), "a:b"},
        {PLACE(kServerAccount, szBackupHost), "a|b"},
        {PLACE(kServerAccount, szToken4), "a&&b"},
        {PLACE(kDns, szSecondaryIp), "::1"},
        {PLACE(kConfig34, szIP), "host"},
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
    size_t nOffset;  // of the only byte that isn't 0, and is 1
    int nType;
    std::string strWritten;
};
void PrintTo(const CUnread& unread, std::ostream* pOut) {
    *pOut << "command " << unread.call.dwCommand;
}

class ConfigUnreadTest : public ConfigCommandsTest, public testing::WithParamInterface<CUnread> {};

TEST_P(ConfigUnreadTest, IsBuiltFromTheStructureAlone) {
    const auto& [call, nOffset, nType, strWritten] = GetParam();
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
INSTANTIATE_TEST_SUITE_P(
    All, ConfigUnreadTest,
    testing::Values(CUnread{PLACE(kConfig4, byValue9), 12, '\1' + std::string(31, '\0')},
                    CUnread{PLACE(kConfig10, byValue6), 18, std::string(10, '\0') + '\1' + std::string(13, '\0')},
                    CUnread{PLACE(kConfig12, dwCount), 140, "0&&0&&&&&&0&&&&&&&&"},
                    CUnread{PLACE(kConfig14, dwEnable), 36, "1::0::::0::0::::::::::"},
                    CUnread{PLACE(kConfig20.Of(2), dwKind), 29, "3::0::0::1::"},
                    CUnread{PLACE(kAudioDetect, stEntry[0].dwParam1), 0x7C, '\1' + std::string(6207, '\0')}));

TEST_F(ConfigCommandsTest, ASettingThatIsNotAnnouncedIsNotAskedFor) {
    for (const uint8_t nInfo : {17, 18, 26, 27})
        m_device.SetAnswer(0xA4, nInfo, std::string("0\0\0\0", 4));
    const CCall calls[] = {kConfig21, kConfig22,    kAutoRegister,       kEvents, kSniffer,
                           kNtp,      kAudioDetect, kChannelStore.Of(0), kDial,   kConfig20.Of(0)};
    for (const CCall& call : calls) {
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
    EXPECT_EQ(std::string(reinterpret_cast<char*>(&config) + offsetof(QVNET_GENERAL_CFG, byAttr2), 17),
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
    EXPECT_EQ(Write(QVNET_CONFIG_22, list), QVNET_ERROR_PARAMETER);  // a set takes one entry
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

    config.stCom[0].byProtocol = 3;  // none of them
    ASSERT_EQ(Write(QVNET_CONFIG_PORTS, config), 0U);
    EXPECT_EQ(m_device.GetConfig(1).at(8), 32);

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

// Without "devComm" the ports that are read are those of the blocks.
TEST_F(F6PortsTest, AreNotReplacedByThoseOfBlocks) {
    CSimulatedDevice other;
    other.SetF6("Global.getCaps", R"({"caps":[]})");
    const int32_t lOther = LogIn(other);
    const COMM_ATTR_CFG config{};
    EXPECT_EQ(QVNET_SetDevConfig(lOther, QVNET_CONFIG_PORTS, -1, &config, sizeof(config), 20000), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_F6);
    EXPECT_EQ(other.CountRequests("configManager.setConfig"), 0U);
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
