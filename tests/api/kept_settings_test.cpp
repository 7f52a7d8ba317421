// A set changes what its caller has changed, on a device that has more than the structures know: more entries, longer
// texts, further fields. F5 settings are held to the same in f5_exports_test.h, and alarms of other forms in
// alarm_config_test.cpp.
#include <cstddef>

#include "api/config_commands_test.h"
#include "simulator/device_alarms.h"

namespace {

struct CSetting {
    uint32_t dwCommand;
    int32_t lChannel;
    size_t nSize;
    size_t nChanged;                 // a byte of the structure
    std::pair<int, uint32_t> place;  // where the device keeps that
    const char* szLost = nullptr;    // why an unchanged set loses what the structure doesn't know
};

#define FIELD_OF(Structure, field) sizeof(Structure), offsetof(Structure, field)
#define FIELD_OF_EACH(nCount, Structure, field) nCount * sizeof(Structure), offsetof(Structure, field)

constexpr size_t kChannels = 16;
constexpr size_t kInputs = 4;

constexpr char kAnew[] = "it is written without a question before, which some of these devices wouldn't answer";

const CSetting kSettings[] = {
    {QVNET_CONFIG_DEVICE, -1, FIELD_OF(QVNET_GENERAL_CFG, wSetting8), {0, 0}},
    {QVNET_CONFIG_NETWORK, -1, FIELD_OF(QVNET_NET_CFG, wValue62), {2, 0}},
    {QVNET_CONFIG_NETWORK, -1, FIELD_OF(QVNET_NET_CFG, stHostG.wPort), {14, 0}},
    {QVNET_CONFIG_CHANNEL, -1, FIELD_OF_EACH(kChannels, QVNET_CHANNEL_CFG, dwValue252), {127, 0}},
    {QVNET_CONFIG_04, -1, FIELD_OF(QVNET_CONFIG04, byValue9), {12, 0}},
    {QVNET_CONFIG_RECORD, -1, FIELD_OF_EACH(kChannels, QVNET_RECORD_CFG, byRecordC), {123, 0}},
    {QVNET_CONFIG_PORTS, -1, FIELD_OF(QVNET_COMM_CFG, stPtz[0].byFrameB), {5, 0}},
    {QVNET_CONFIG_ALARMS, -1, FIELD_OF(QVNET_ALARM_CFG, stAlarm243[0].byValue0), {243, 0}},
    {QVNET_CONFIG_10, -1, FIELD_OF(QVNET_CONFIG10, byValue4), {18, 0}},
    {QVNET_CONFIG_11, -1, FIELD_OF(QVNET_CONFIG11, stEntry[0].dwValueB), {30, 1}, kAnew},
    {QVNET_CONFIG_12, -1, FIELD_OF(QVNET_CONFIG12, stRecord[1].dwValue0), {140, 0}},
    {QVNET_CONFIG_13, -1, FIELD_OF_EACH(kChannels, QVNET_CONFIG13, byValue4), {123, 0}},
    {QVNET_CONFIG_14, -1, FIELD_OF(QVNET_CONFIG14, dwValue8), {36, 0}},
    {QVNET_CONFIG_STORE_POSITION, -1, FIELD_OF(QVNET_STORE_POSITION_CFG, stEntry[0].dwValue1), {37, 0}},
    {QVNET_CONFIG_16, 4, FIELD_OF(QVNET_CONFIG16_L4, byData), {190, 4}},
    {QVNET_CONFIG_16, 10, FIELD_OF(QVNET_CONFIG16_L10, byData), {190, 10}},
    {QVNET_CONFIG_16, 11, FIELD_OF(QVNET_CONFIG16_L11, dwValue4), {190, 11}},
    {QVNET_CONFIG_17, -1, FIELD_OF_EACH(kChannels, QVNET_CONFIG17, stEntry[0].byData), {34, 1}},
    {QVNET_CONFIG_TRANSFER_POLICY, -1, FIELD_OF(QVNET_TRANSFER_POLICY, dwEnable), {133, 0}, kAnew},
    {QVNET_CONFIG_19, -1, FIELD_OF(QVNET_CONFIG19, dwEnable), {42, 0}, kAnew},
    {QVNET_CONFIG_20, 3, FIELD_OF(QVNET_CONFIG20, dwValue8), {29, 0}},
    {QVNET_CONFIG_21, -1, FIELD_OF(QVNET_CONFIG21, dwValue0), {131, 0}, kAnew},
    {QVNET_CONFIG_AUTO_REGISTER, -1, FIELD_OF(QVNET_AUTO_REGISTER, stEntry[1].dwValue), {241, 0}},
    {QVNET_CONFIG_24, -1, FIELD_OF_EACH(kChannels, QVNET_CONFIG24, byValue), {38, 0}},
    {QVNET_CONFIG_EVENTS, -1, FIELD_OF(QVNET_EVENT_CFG, stEvent[1].dwValueA), {254, 0}},
    {QVNET_CONFIG_EVENTS, -1, FIELD_OF(QVNET_EVENT_CFG, stListA[2].szText1), {134, 1}},
    {QVNET_CONFIG_SNIFFER, -1, FIELD_OF(QVNET_SNIFFER_CFG, stEntry[3].dwParam4), {15, 0}},
    {QVNET_CONFIG_SERVER_ACCOUNT, -1, FIELD_OF(QVNET_SERVER_ACCOUNT_CFG, szToken7), {11, 0}},
    {QVNET_CONFIG_DNS, -1, FIELD_OF(QVNET_DNS_CFG, szPrimaryIp[8]), {40, 0}},
    {QVNET_CONFIG_NTP, -1, FIELD_OF(QVNET_NTP_CFG, dwUpdateInterval), {19, 0}, kAnew},
    {QVNET_CONFIG_AUDIO_DETECT, -1, FIELD_OF(QVNET_AUDIO_DETECT_CFG, stEntry[15].dwParam1), {255, 0}},
    {QVNET_CONFIG_CHANNEL_STORE, -1, FIELD_OF_EACH(kChannels, QVNET_CHANNEL_STORE_POSITION, dwParam1), {41, 0}},
    {QVNET_CONFIG_33, -1, FIELD_OF(QVNET_CFG_33, nValueA[0]), {0, 1}, kAnew},
    {QVNET_CONFIG_34, -1, FIELD_OF(QVNET_CFG_34, wValue), {2, 0}},
    {QVNET_CONFIG_34, -1, FIELD_OF(QVNET_CFG_34, dwExtra2), {120, 0}},
    {QVNET_CONFIG_35, -1, FIELD_OF_EACH(kChannels, QVNET_CFG_35, stItem[7].dwParam1), {44, 0}},
    {QVNET_CONFIG_DIAL, -1, FIELD_OF(QVNET_DIAL_CFG, iNetType), {131, 1}, kAnew},
    {QVNET_CONFIG_ALARM_257, -1, FIELD_OF(QVNET_ALARM_CFG_257, stEntry[15].dwEnable), {257, 0}},
    {QVNET_CONFIG_ALARM_258, -1, FIELD_OF(QVNET_ALARM_CFG_257, stEntry[15].dwEnable), {258, 0}},
    {QVNET_CONFIG_ALARM_245, -1, FIELD_OF_EACH(8, QVNET_ALARM_CFG_245, dwValue1), {245, 0}},
    {QVNET_CONFIG_ALARM_259, -1, FIELD_OF(QVNET_ALARM_CFG_259, dwEnable), {259, 0}},
    {QVNET_CONFIG_ALARM_243, -1, FIELD_OF_EACH(kInputs, QVNET_ALARM_CHANNEL_CFG, byValue0), {243, 0}},
    {QVNET_CONFIG_ALARM_244, -1, FIELD_OF_EACH(kInputs, QVNET_ALARM_CHANNEL_CFG, byValue0), {244, 0}},
    {QVNET_CONFIG_ALARM_246, -1, FIELD_OF_EACH(kChannels, QVNET_REGION_CHANNEL_CFG, byEnable), {246, 0}},
    {QVNET_CONFIG_ALARM_248, -1, FIELD_OF_EACH(kChannels, QVNET_ALARM_CHANNEL_CFG, byValue0), {248, 0}},
    {QVNET_CONFIG_ALARM_247, -1, FIELD_OF_EACH(kChannels, QVNET_ALARM_CHANNEL_CFG, byValue0), {247, 0}},
    {QVNET_CONFIG_ALARM_249_251, -1, FIELD_OF(QVNET_ALARM_CFG_249_251, stEntry[2].byValue0), {250, 0}},
    {QVNET_CONFIG_ALARM_252, -1, FIELD_OF(QVNET_ALARM_CFG_252, byEnable), {252, 0}},
    {QVNET_CONFIG_ALARM_260, -1, FIELD_OF(QVNET_ALARM_CFG_260, dwEnable[3]), {260, 0}},
};
void PrintTo(const CSetting& setting, std::ostream* pOut) {
    *pOut << "command " << setting.dwCommand << ", type " << setting.place.first;
}

class KeptSettingsTest : public ConfigCommandsTest {
  protected:
    KeptSettingsTest() : ConfigCommandsTest(kChannels) {
        m_blocks = m_alarms.GetBlocks();
        m_blocks.merge(MakeBlocks());
        m_device.SetAnswer(0xA4, 26,
                           "AutoRegister:1:Login&&NetSniffer:1:NetSniffer&&AudioDetect:1:AudioDetect&&"
                           "STORE POSITION:1:FTP,NFS&&NWDevType:1:NWDEV_3G&&NTP:2:AdjustSysTime&&"
                           "Qvnet.MultiNet:1:Config&&DEFAULTQUERY:1:DQUERY&&DHCP:1:RequestIP");
        const std::string strHost("\0\0\0\0", 4);
        std::string strRecords;
        for (int i = 0; i < 25; ++i)
            strRecords += std::string(i > 0 ? "::" : "") + std::to_string(i) + "&&1&&" + std::string(31, 'a') +
                          "&&b&&4&&" + std::string(80, 'c') + "&&d&&e&&f&&9&&more";
        const Blocks rich{
            {{13, 0}, strHost + "Name F&&Extra&&&&eth1&&more"},
            {{14, 0}, strHost + "Text G&&" + std::string(60, 'n') + "&&192.0.2.14&&8014&&more"},
            {{19, 0}, "Enable:true\r\nHost:time\r\nPort:123\r\nUpdateInterval:10\r\nTimeZone:-3\r\nMore:7\r\n\r\n"},
            {{0, 1}, "1&&1,2,5,6,3,4,9::7,8,11,12,9,10::more"},
            {{30, 1}, "0::5::1::7::more&&1::6::0::8"},
            {{42, 0}, "1::more"},
            {{133, 0}, "1::Auto::more"},
            {{35, 0}, "eth0::0::more&&eth1::1&&wlan0::1"},
            {{39, 0},
             "eth0::192.0.2.1::255.255.255.0::192.0.2.254::00:01::kept::Full::1000Mbps::more&&"
             "eth1::::::::::::Half::10Mbps&&wlan0::192.0.4.1::::::::third::Auto::Auto"},
            {{39, 1}, "eth0,0,1::eth1,1,0&&eth1"},
            {{131, 0}, Letters(200)},
            {{131, 1}, "iEnable:1\r\niNetType:3\r\nszAPN:a\r\nMore:7\r\n"},
            {{140, 0}, strRecords},
            {{255, 0}, Letters(20 * 388)},
        };
        for (const auto& [place, strBlock] : rich)
            m_blocks[place] = strBlock;
        m_blocks[{2, 0}].replace(
            24, 12, std::string("\xC0\0\2\1\xFF\xFF\xFF\0\xC0\0\2\xFE", 12));  // as in the list of interfaces
        for (uint32_t i = 1; i <= kChannels; ++i)
            m_blocks[{125, 1 << 16 | i}] = Letters(1180);
        // A set writes the number of each sheet, and alarm 249 has its outputs twice.
        for (auto& [place, strBlock] : m_blocks)
            if (place.first == 125) strBlock.replace(0, 4, std::string{static_cast<char>(place.second - 1), 0, 0, 0});
        m_blocks[{249, 0}].replace(4 * 88, 4, m_blocks[{249, 0}], 4 * 5, 4);
        for (const auto& [place, strBlock] : m_blocks)
            m_device.SetConfig(place.first, strBlock, place.second);
        // The default interface is told behind the list of all, and set alone.
        const auto isDefault = [](const CDeviceRequest& request) {
            return request.GetCommand() == 0xC1 && request.Get8(16) == 39 && request.Get8(24) == 1;
        };
        m_device.On(isDefault, [this](CDeviceRequest request) {
            const std::string strHeld = m_device.GetConfig(39, 1);
            request.SetBody(strHeld.substr(0, strHeld.find("&&") + 2) + request.GetBody());
            return m_device.AnswerItself(request);
        });
    }

    // The places that have changed since the last call, and by how many bytes.
    std::map<Place, size_t> TakeChanges() {
        std::map<Place, size_t> changes;
        for (auto& [place, strBlock] : m_blocks) {
            const std::string strNow = m_device.GetConfig(place.first, place.second);
            size_t nBytes = strNow.size() == strBlock.size() ? 0 : std::max(strNow.size(), strBlock.size());
            for (size_t i = 0; i < std::min(strNow.size(), strBlock.size()); ++i)
                nBytes += strNow[i] != strBlock[i];
            if (nBytes > 0) changes[place] = nBytes;
            strBlock = strNow;
        }
        return changes;
    }

    const CDeviceAlarms m_alarms{m_device, CDeviceAlarms::kWide};
    Blocks m_blocks;
};

TEST_F(KeptSettingsTest, ASetChangesWhatItsCallerHasChanged) {
    for (const CSetting& setting : kSettings) {
        SCOPED_TRACE(testing::PrintToString(setting));
        std::string strBuffer(setting.nSize, '\0');
        ASSERT_EQ(Get(setting.dwCommand, setting.lChannel, strBuffer.data(), strBuffer.size()), 0U);
        ASSERT_EQ(Set(setting.dwCommand, setting.lChannel, strBuffer.data(), strBuffer.size()), 0U);
        const std::map<Place, size_t> lost = TakeChanges();
        EXPECT_EQ(lost.size(), setting.szLost ? 1U : 0U) << testing::PrintToString(lost);
        EXPECT_EQ(lost.count(setting.place), lost.size());

        strBuffer[setting.nChanged] ^= 1;
        ASSERT_EQ(Set(setting.dwCommand, setting.lChannel, strBuffer.data(), strBuffer.size()), 0U);
        EXPECT_THAT(TakeChanges(), testing::ElementsAre(testing::Pair(setting.place, testing::Le(4U))));
    }
}

// --- A device that doesn't answer the question before a change

struct CUnanswered {
    uint32_t dwCommand;
    size_t nSize;
    int nType;
};
const CUnanswered kUnanswered[] = {
    {QVNET_CONFIG_04, sizeof(QVNET_CONFIG04), 12},
    {QVNET_CONFIG_10, sizeof(QVNET_CONFIG10), 18},
    {QVNET_CONFIG_14, sizeof(QVNET_CONFIG14), 36},
    {QVNET_CONFIG_AUDIO_DETECT, sizeof(QVNET_AUDIO_DETECT_CFG), 255},
    {QVNET_CONFIG_ALARMS, sizeof(QVNET_ALARM_CFG), 243},
    {QVNET_CONFIG_ALARM_257, sizeof(QVNET_ALARM_CFG_257), 257},
    {QVNET_CONFIG_ALARM_258, sizeof(QVNET_ALARM_CFG_257), 258},
    {QVNET_CONFIG_ALARM_249_251, sizeof(QVNET_ALARM_CFG_249_251), 251},
    {QVNET_CONFIG_ALARM_252, sizeof(QVNET_ALARM_CFG_252), 252},
    {QVNET_CONFIG_NETWORK, sizeof(QVNET_NET_CFG), 14},
};
void PrintTo(const CUnanswered& setting, std::ostream* pOut) {
    *pOut << "command " << setting.dwCommand;
}

class UnansweredSettingsTest : public KeptSettingsTest {
  protected:
    static constexpr uint32_t kWaitMs = 400;

    bool SetWithin(const CUnanswered& setting, const std::string& strBuffer) {
        const auto nBytes = static_cast<uint32_t>(strBuffer.size());
        return QVNET_SetDevConfig(m_lLoginID, setting.dwCommand, -1, strBuffer.data(), nBytes, kWaitMs) == 1;
    }
    static CAsked Reading(int nType) {
        return [nType](const CDeviceRequest& request) {
            if (request.GetCommand() != 0xA3) return false;
            return nType < 243 ? request.Get8(16) == nType
                               : request.Get8(16) == 0x7C && request.Get8(24) == nType - 242;
        };
    }
};

class KeptInPausesTest : public UnansweredSettingsTest, public testing::WithParamInterface<CUnanswered> {};

TEST_P(KeptInPausesTest, NothingIsLost) {
    const CUnanswered& setting = GetParam();
    std::string strBuffer(setting.nSize, '\0');
    ASSERT_EQ(Get(setting.dwCommand, -1, strBuffer.data(), strBuffer.size()), 0U);
    // One question is lost, and the device is there again.
    m_device.Disturb(Reading(setting.nType), {.nCopies = 0}, 1);
    EXPECT_TRUE(SetWithin(setting, strBuffer));
    EXPECT_THAT(TakeChanges(), testing::IsEmpty());

    // It isn't there.
    m_device.Disturb(Reading(setting.nType), {.nCopies = 0});
    m_device.Disturb({0xA4, 7}, {.nCopies = 0});
    EXPECT_FALSE(SetWithin(setting, strBuffer));
    EXPECT_THAT(TakeChanges(), testing::IsEmpty());
}
INSTANTIATE_TEST_SUITE_P(All, KeptInPausesTest, testing::ValuesIn(kUnanswered));

// Both questions are answered in the end, the first one while the next block is asked for.
TEST_F(UnansweredSettingsTest, AreNotTakenForTheNext) {
    std::string strBuffer(sizeof(QVNET_ALARM_CFG), '\0');
    ASSERT_EQ(Get(QVNET_CONFIG_ALARMS, -1, strBuffer.data(), strBuffer.size()), 0U);
    m_device.Disturb(Reading(243), {.bHold = true}, 1);
    m_device.On(Reading(244), [this](const CDeviceRequest& request) {
        m_device.ReleaseAnswers();
        return m_device.AnswerItself(request);
    });
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_ALARMS, -1, strBuffer.data(),
                                 static_cast<uint32_t>(strBuffer.size()), kWaitMs),
              1);
    EXPECT_THAT(TakeChanges(), testing::IsEmpty());
}

// Nothing in the answers says which channel's schedule they hold.
TEST_F(UnansweredSettingsTest, AreNotTakenForThoseOfOtherChannels) {
    const auto isSheet = [](int nChannel) {
        return [=](const CDeviceRequest& request) {
            return request.GetCommand() == 0xA3 && request.Get8(16) == 125 && request.Get8(25) == nChannel + 1;
        };
    };
    m_device.SetConfig(125, std::string(4, '\0') + std::string(1176, 'z'), 1 << 16 | 1);
    TakeChanges();
    QVNET_RECORD_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_RECORD, 5, &config, sizeof(config)), 0U);
    m_device.Disturb(isSheet(0), {.bHold = true}, 1);
    m_device.On(isSheet(1), [this](const CDeviceRequest& request) {
        m_device.ReleaseAnswers();
        return m_device.AnswerItself(request);
    });
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_RECORD, 5, &config, sizeof(config), kWaitMs), 1);
    EXPECT_THAT(TakeChanges(), testing::IsEmpty());
}

// The way to the device takes longer than the application waits.
TEST_F(UnansweredSettingsTest, AreKeptOnASlowLine) {
    const CUnanswered& setting = kUnanswered[0];
    std::string strBuffer(setting.nSize, '\0');
    ASSERT_EQ(Get(setting.dwCommand, -1, strBuffer.data(), strBuffer.size()), 0U);
    m_device.Disturb(Reading(setting.nType), {.delay = 60ms});
    m_device.Disturb({0xA4, 7}, {.delay = 60ms});
    QVNET_SetDevConfig(m_lLoginID, setting.dwCommand, -1, strBuffer.data(), static_cast<uint32_t>(setting.nSize), 20);
    EXPECT_THAT(TakeChanges(), testing::IsEmpty());
}

// Some devices never answer such a question. They take the change without, and the wait is one as before.
TEST_F(UnansweredSettingsTest, AreLearntOnce) {
    const CUnanswered& setting = kUnanswered[0];
    const std::string strBuffer(setting.nSize, '\0');
    m_device.Disturb(Reading(setting.nType), {.nCopies = 0});
    m_device.ForgetRequests();
    for (const size_t nQuestions : {2, 3, 4}) {
        EXPECT_TRUE(SetWithin(setting, strBuffer));
        EXPECT_EQ(m_device.CountRequests(Reading(setting.nType)), nQuestions);
    }
}

// What a device has told once it can tell again, also when that took two questions.
TEST_F(UnansweredSettingsTest, AreNotMadeUpOnceTheyWereTold) {
    const CUnanswered& setting = kUnanswered[0];
    const std::string strBuffer(setting.nSize, '\0');
    m_device.Disturb(Reading(setting.nType), {.nCopies = 0}, 1);
    EXPECT_TRUE(SetWithin(setting, strBuffer));
    TakeChanges();
    m_device.Disturb(Reading(setting.nType), {.nCopies = 0});
    EXPECT_FALSE(SetWithin(setting, strBuffer));
    EXPECT_THAT(TakeChanges(), testing::IsEmpty());
}

// Not every device has the block with the second value of alarm 250.
TEST_F(UnansweredSettingsTest, AreNoFailureWhereABlockMayBeMissing) {
    const CUnanswered setting{QVNET_CONFIG_ALARM_249_251, sizeof(QVNET_ALARM_CFG_249_251), 256};
    std::string strBuffer(setting.nSize, '\0');
    ASSERT_EQ(Get(setting.dwCommand, -1, strBuffer.data(), strBuffer.size()), 0U);
    for (const int nLost : {1, 2}) {
        strBuffer[offsetof(QVNET_ALARM_CFG_249_251, stEntry[2].byValue1)] ^= 1;
        m_device.Disturb(Reading(setting.nType), {.nCopies = 0}, nLost);
        EXPECT_TRUE(SetWithin(setting, strBuffer));
        EXPECT_EQ(TakeChanges().count({setting.nType, 0}), nLost == 1 ? 1U : 0U);
    }
}

// Of one that doesn't tell its serial number either, silence says nothing.
TEST_F(UnansweredSettingsTest, AreAskedForTwiceWithoutASerialNumber) {
    m_device.Disturb({0xA4, 7}, {.nCopies = 0});
    const CUnanswered& setting = kUnanswered[0];
    const std::string strBuffer(setting.nSize, '~');
    for (const int nLost : {1, 2}) {
        const int32_t lOther = LogIn(m_device);
        m_device.ForgetRequests();
        m_device.Disturb(Reading(setting.nType), {.nCopies = 0}, nLost);
        EXPECT_EQ(QVNET_SetDevConfig(lOther, setting.dwCommand, -1, strBuffer.data(),
                                     static_cast<uint32_t>(setting.nSize), kWaitMs),
                  1);
        EXPECT_EQ(m_device.CountRequests(Reading(setting.nType)), 2U);
        EXPECT_THAT(TakeChanges(), testing::ElementsAre(testing::Pair(Place(setting.nType, 0), nLost == 1 ? 1U : 31U)));
    }
}

}  // namespace
