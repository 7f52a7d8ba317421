// What a device tells of itself: its states, its abilities and its logs.
#include <arpa/inet.h>

#include <cstring>
#include <memory>

#include "api/api_test.h"
#include "runtime/byte_writer.h"
#include "simulator/test_texts.h"

namespace {

constexpr uint32_t kParameter = 0x80000007;
constexpr uint32_t kWrongAnswer = 0x80000015;
constexpr uint32_t kTooLong = 0x80000016;
constexpr uint32_t kRefused = 0xFFFFFFFF;

// Zeros with little-endian words at these offsets.
std::string Words(size_t nSize, std::initializer_list<std::pair<size_t, uint32_t>> words) {
    std::string strBytes(nSize, '\0');
    CFieldWriter writer(strBytes.data(), strBytes.size());
    for (const auto& [nOffset, nWord] : words)
        writer.U32At(nOffset, nWord);
    return strBytes;
}

// Speaks no F6 unless the settings say so.
class DeviceStateTest : public ApiTest {
  protected:
    explicit DeviceStateTest(const CDeviceSettings& settings = {.features = {}}) : m_device(settings) {}

    // The last error, which is 0 after a success and set in any case.
    uint32_t Query(uint32_t dwType, void* pBuffer, size_t nSize) {
        m_nReturned = 0xFFFF;
        const int32_t nResult =
            QVNET_QueryDevState(m_lLoginID, dwType, pBuffer, static_cast<uint32_t>(nSize), &m_nReturned, 20000);
        EXPECT_EQ(nResult == 1, QVNET_GetLastError() == 0);
        return QVNET_GetLastError();
    }
    template <class T>
    uint32_t Query(uint32_t dwType, T& state) {
        std::memset(static_cast<void*>(&state), 0x55, sizeof(state));
        return Query(dwType, &state, sizeof(state));
    }
    uint32_t AskInfo(int32_t nType, void* pBuffer, size_t nSize) {
        m_nReturned = 0xFFFF;
        const int32_t nResult =
            QVNET_QuerySystemInfo(m_lLoginID, nType, pBuffer, static_cast<uint32_t>(nSize), &m_nReturned, 20000);
        EXPECT_EQ(nResult == 1, QVNET_GetLastError() == 0);
        return QVNET_GetLastError();
    }
    void SetInfo(uint8_t nType, std::string strBody) { m_device.SetAnswer(0xA4, nType, std::move(strBody)); }

    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);
    uint32_t m_nReturned = 0;
};

// --- States

TEST_F(DeviceStateTest, ChecksSizesBeforeItAsks) {
    m_device.ForgetRequests();
    struct Case {
        uint32_t dwType;
        size_t nNeeded;
        uint32_t nError;
    };
    for (const Case& state : {
             Case{1, 104, kParameter},   Case{2, 16, kTooLong},      Case{3, 16, kParameter},
             Case{4, 388, kParameter},   Case{5, 12, kParameter},    Case{6, 16, kParameter},
             Case{7, 4, kParameter},     Case{8, 4, kParameter},     Case{9, 4932, kTooLong},
             Case{10, 3076, kParameter}, Case{11, 1540, kParameter}, Case{12, 48, kTooLong},
             Case{14, 136, kTooLong},    Case{15, 1000, kTooLong},   Case{16, 256, kParameter},
             Case{17, 660, kTooLong},    Case{18, 384, kTooLong},    Case{19, 78980, kTooLong},
             Case{21, 11012, kRefused},  Case{22, 176, kParameter},  Case{23, 280, kTooLong},
             Case{0, 9999, kParameter},  Case{36, 9999, kParameter}, Case{24, 9999, kRefused},
             Case{25, 999, kRefused},    Case{26, 172, kRefused},    Case{26, 9999, kParameter},
             Case{27, 40, kRefused},     Case{27, 9999, kParameter}, Case{28, 9999, kRefused},
             Case{29, 9999, kRefused},   Case{35, 9999, 0x8000019C},
         }) {
        std::string strBuffer(state.nNeeded, 'x');
        EXPECT_EQ(Query(state.dwType, strBuffer.data(), state.nNeeded - 1), state.nError) << state.dwType;
        EXPECT_EQ(m_nReturned, 0U) << state.dwType;
        EXPECT_EQ(strBuffer, std::string(state.nNeeded - 1, '\0') + 'x') << state.dwType;
    }
    EXPECT_EQ(m_device.CountRequests(), m_device.CountRequests({0xA1, 0}));  // signs of life
    EXPECT_EQ(QVNET_QueryDevState(m_lLoginID, 8, nullptr, 4, &m_nReturned, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), kParameter);
    EXPECT_EQ(QVNET_QueryDevState(m_lLoginID + 1, 8, &m_nReturned, 4, &m_nReturned, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004);
}

TEST_F(DeviceStateTest, Statuses) {
    m_device.SetAnswer(0xA1, 0, CDeviceFrame().Set32(16, 0x80000001));
    QVNET_DEV_FLAGS flags;
    ASSERT_EQ(Query(QVNET_DEVSTATE_FLAGS, flags), 0U);
    EXPECT_EQ(m_nReturned, sizeof(flags));
    EXPECT_EQ(flags.dwChannelNum, 4U);
    EXPECT_EQ(flags.byFlags1[0] + flags.byFlags1[31], 2);

    m_device.SetAnswer(0xA1, 12, "3:0:7&&0:0:5");
    uint32_t values[4];
    ASSERT_EQ(Query(QVNET_DEVSTATE_CHANNEL_VALUES, values), 0U);
    EXPECT_THAT(values, testing::ElementsAre(5, 0, 0, 7));

    m_device.SetAnswer(0xA1, 1, "raw");
    char szRaw[8];
    EXPECT_EQ(QVNET_QueryRecordState(m_lLoginID, szRaw, sizeof(szRaw), &m_nReturned, 20000), 1);
    EXPECT_EQ(std::string(szRaw, m_nReturned), "raw");
    EXPECT_EQ(QVNET_QueryRecordState(m_lLoginID, szRaw, 0, &m_nReturned, 20000), 1);
    EXPECT_EQ(m_nReturned, 0U);
    m_nReturned = 7;
    EXPECT_EQ(QVNET_QueryRecordState(m_lLoginID, nullptr, 0, &m_nReturned, 20000), 1);
    EXPECT_EQ(m_nReturned, 0U);
    EXPECT_EQ(QVNET_SetupRecordState(m_lLoginID, "\1\2\1", 3), 1);
    EXPECT_EQ(m_device.WaitFor(0xC5).GetHeader(8, 3), "\1\2\1");
}

TEST_F(DeviceStateTest, Texts) {
    char szText[64];
    struct Case {
        uint32_t dwType;
        const char* szExpected;
    };
    SetInfo(34, std::string("abc\0def", 7));
    for (const Case& text : {Case{QVNET_DEVSTATE_MODEL, "Simulated device"}, Case{QVNET_DEVSTATE_SERIAL, "SIM0000001"},
                             Case{QVNET_DEVSTATE_TEXT_34, "abc"}}) {
        const size_t nLength = std::strlen(text.szExpected);
        EXPECT_EQ(Query(text.dwType, szText, nLength), kRefused);
        EXPECT_EQ(Query(text.dwType, szText, nLength + 1), 0U);
        EXPECT_EQ(m_nReturned, nLength);
        EXPECT_STREQ(szText, text.szExpected);
    }
    SetInfo(34, "");
    EXPECT_EQ(Query(QVNET_DEVSTATE_TEXT_34, szText, sizeof(szText)), 0U);
    EXPECT_EQ(m_nReturned, 0U);
    uint32_t nVersion = 0;
    EXPECT_EQ(Query(QVNET_DEVSTATE_PROTOCOL_VERSION, nVersion), 0U);
    EXPECT_EQ(nVersion, m_device.GetSettings().nVersion);
}

TEST_F(DeviceStateTest, Attributes) {
    QVNET_DEV_ATTRIBUTE attributes;
    ASSERT_EQ(Query(QVNET_DEVSTATE_ATTRIBUTES, attributes), 0U);
    EXPECT_EQ(m_nReturned, 1000U);
    EXPECT_EQ(attributes.dwVersion, 2024U << 16 | 3 << 8 | 5);
    EXPECT_STREQ(attributes.szIdentText, "SIM0000001");
    EXPECT_STREQ(attributes.szSoftwareVersion, "1.0.0001.2.T");
    SetInfo(1, std::string(31, 'x'));
    EXPECT_EQ(Query(QVNET_DEVSTATE_ATTRIBUTES, attributes), 0x80000020);
}

TEST_F(DeviceStateTest, Items) {
    SetInfo(6, std::string(192, 'a') + Words(192, {{8, 0x3131}, {40, 1}, {44, 2}, {48, 3}, {52, 4}}));
    QVNET_DEV_ITEM_LIST list;
    ASSERT_EQ(Query(QVNET_DEVSTATE_ITEMS, list), 0U);
    EXPECT_EQ(list.dwCount, 2U);
    EXPECT_EQ(std::string(list.stItem[0].szName), std::string(31, 'a'));
    EXPECT_STREQ(list.stItem[1].szName, "11");
    EXPECT_EQ(list.stItem[1].dwValue4, 4U);
    SetInfo(6, std::string(200, 'a'));
    EXPECT_EQ(Query(QVNET_DEVSTATE_ITEMS, list), kWrongAnswer);
    SetInfo(6, std::string(33 * 192, 'a'));
    EXPECT_EQ(Query(QVNET_DEVSTATE_ITEMS, list), kTooLong);
}

TEST_F(DeviceStateTest, SignalProcessors) {
    QVNET_DSP_ABILITY ability;
    m_device.SetAnswer(0x83, 0, "1234567");
    EXPECT_EQ(Query(QVNET_DEVSTATE_DSP, ability), 0x80000023);
    EXPECT_EQ(m_nReturned, 0U);

    m_device.SetAnswer(0x83, 0, Words(8, {{0, 10}, {4, 20}}));
    ASSERT_EQ(Query(QVNET_DEVSTATE_DSP, ability), 0U);  // all else may be missing
    EXPECT_EQ(ability.dwKind, 3U);
    EXPECT_EQ(ability.dwDspValue0, 10U);
    EXPECT_EQ(ability.dwDspValue1, 20U);
    EXPECT_EQ(ability.dwEncodeCount, 1U);

    m_device.SetAnswer(0x83, 1, Words(9, {{0, 2}, {4, 7}}));
    m_device.SetConfig(16, std::string(388, 'c'));
    SetInfo(32, Words(32, {{0, 0x0905}}) + Words(32, {{0, 0x0920}}));  // channel 5 can do 9, channel 32 isn't there
    SetInfo(4, std::string(36, 'f'));
    ASSERT_EQ(Query(QVNET_DEVSTATE_DSP, ability), 0U);
    EXPECT_EQ(ability.dwEncodeCount, 2U);
    EXPECT_EQ(ability.byEncodeInfo[0], 7);
    EXPECT_EQ(ability.byEncodeConfig[387], 'c');
    EXPECT_EQ(ability.byChannelAbility[5], 9);
    EXPECT_EQ(ability.byAttr18, 'f');
}

TEST_F(DeviceStateTest, TalkFormats) {
    QVNET_CHANNEL_TALK_LIST list;
    const auto isUsualFormat = [&] {
        return list.nSupportNum == 1 && list.type[0].encodeType == 0 && list.type[0].nAudioBit == 8 &&
               list.type[0].dwSampleRate == 8000;
    };
    EXPECT_EQ(Query(QVNET_DEVSTATE_TALK_FORMATS, list), 0U);  // refused
    EXPECT_TRUE(isUsualFormat());
    SetInfo(10, std::string(40, '\1'));
    EXPECT_EQ(Query(QVNET_DEVSTATE_TALK_FORMATS, list), 0U);
    EXPECT_TRUE(isUsualFormat());

    SetInfo(10, Words(32, {{0, 3}}) + Words(72, {{0, 8 << 16 | 5}, {4, 16000}, {8, 2}}) + Words(72, {{0, 1}}));
    ASSERT_EQ(Query(QVNET_DEVSTATE_TALK_FORMATS, list), 0U);
    EXPECT_EQ(list.nSupportNum, 2);
    EXPECT_EQ(list.type[0].encodeType, 5);
    EXPECT_EQ(list.type[0].nAudioBit, 8);
    EXPECT_EQ(list.type[0].dwSampleRate, 16000U);
    EXPECT_EQ(list.type[0].bySubType, 2);
    EXPECT_EQ(list.type[1].nAudioBit, 16);
    EXPECT_EQ(list.type[1].dwSampleRate, 8000U);
}

// --- Disks

uint32_t Pack(uint32_t nYear, uint32_t nMonth, uint32_t nDay, uint32_t nHour, uint32_t nMinute, uint32_t nSecond) {
    return (nYear - 2000) << 26 | nMonth << 22 | nDay << 17 | nHour << 12 | nMinute << 6 | nSecond;
}

TEST_F(DeviceStateTest, Disks) {
    const std::string strDisk = Words(48, {{4, 1}, {32, 1000}, {36, 400}, {44, 0xB5}});
    QVNET_DISK_STATE state;
    SetInfo(2, Words(144, {{0, 40}}) + Repeat(40, strDisk));
    ASSERT_EQ(Query(QVNET_DEVSTATE_DISKS, state), 0U);
    EXPECT_EQ(m_nReturned, 3076U);
    EXPECT_EQ(state.dwDiskNum, 40U);
    EXPECT_EQ(state.stDisk[39].dwVolume, 1000U);
    EXPECT_EQ(state.stDisk[39].dwFreeSpace, 400U);
    EXPECT_EQ(state.stDisk[39].byStatus, 1);
    EXPECT_EQ(state.stDisk[39].byAttr1, 0xB5);
    ASSERT_EQ(Query(QVNET_DEVSTATE_DISKS, &state, 388), 0U);
    EXPECT_EQ(m_nReturned, 388U);
    EXPECT_EQ(state.dwDiskNum, 32U);

    // The other head, and disks that are divided.
    SetInfo(33, "max_partnum:8\r\nsupport_part:1\r\n");
    SetInfo(2, Words(288, {{0, 2}}) + strDisk + Words(48, {{4, 1}, {40, 1}, {44, 0x05B5}}));
    ASSERT_EQ(Query(QVNET_DEVSTATE_DISKS, state), 0U);
    EXPECT_EQ(state.stDisk[0].byAttr1, 5);
    EXPECT_EQ(state.stDisk[0].byAttr2, 3);
    EXPECT_EQ(state.stDisk[0].byAttr3, 1);
    EXPECT_EQ(state.stDisk[1].byStatus, 2);
    EXPECT_EQ(state.stDisk[1].byAttr2, 4);

    SetInfo(2, Words(144, {{0, 3}}) + strDisk + strDisk);
    EXPECT_EQ(Query(QVNET_DEVSTATE_DISKS, state), kWrongAnswer);
    EXPECT_EQ(state.dwDiskNum, 0U);
    EXPECT_EQ(m_nReturned, 3076U);
    SetInfo(2, Words(144, {{0, 257}}));
    EXPECT_EQ(Query(QVNET_DEVSTATE_DISKS, state), kWrongAnswer);
    EXPECT_EQ(m_nReturned, 0U);
    SetInfo(2, "");
    EXPECT_EQ(Query(QVNET_DEVSTATE_DISKS, state), kWrongAnswer);
}

TEST_F(DeviceStateTest, DiskList) {
    const std::string strDisk = Words(80, {{8, 1000}, {12, 400}});
    QVNET_DISK_STATE state;
    SetInfo(13, Words(144, {{4, 3}}) + strDisk + strDisk + std::string(79, 'x'));
    ASSERT_EQ(Query(QVNET_DEVSTATE_DISK_LIST, state), 0U);
    EXPECT_EQ(state.dwDiskNum, 2U);  // no more than there are
    EXPECT_EQ(state.stDisk[1].dwVolume, 1000U);
    EXPECT_EQ(state.stDisk[1].byStatus, 1);
    EXPECT_EQ(state.stDisk[2].dwVolume, 0U);
    for (const std::string& strWrong : {Words(143, {{4, 1}}), Words(144, {{4, 33}})}) {
        SetInfo(13, strWrong);
        EXPECT_EQ(Query(QVNET_DEVSTATE_DISK_LIST, state), kWrongAnswer);
    }
}

TEST_F(DeviceStateTest, RecordTimes) {
    QVNET_RECORD_TIME_RANGE range;
    SetInfo(2, Words(144, {{0, 3}}) + Words(48, {{12, Pack(2021, 3, 4, 5, 6, 7)}, {16, Pack(2021, 3, 5, 0, 0, 0)}}) +
                   Words(48, {}) +  // nothing is recorded there
                   Words(48, {{12, Pack(2021, 3, 4, 5, 6, 8)},
                              {16, Pack(2021, 3, 4, 9, 0, 0)},
                              {20, 1},
                              {24, Pack(2021, 4, 1, 0, 0, 0)},
                              {28, Pack(2021, 4, 2, 1, 2, 3)}}));
    ASSERT_EQ(Query(QVNET_DEVSTATE_RECORD_TIMES, range), 0U);
    EXPECT_EQ(m_nReturned, 176U);
    EXPECT_THAT(std::vector(&range.dwStartYear, &range.dwStartYear + 12),
                testing::ElementsAre(2021, 3, 4, 5, 6, 7, 2021, 4, 2, 1, 2, 3));
    SetInfo(2, Words(144, {{0, 1}}));
    EXPECT_EQ(Query(QVNET_DEVSTATE_RECORD_TIMES, range), kWrongAnswer);
    EXPECT_EQ(range.dwEndYear, 2000U);
}

// --- Lists that come as texts

TEST_F(DeviceStateTest, AccountAddresses) {
    m_device.SetAnswer(0xA6, 11, "a:1.2.3.4&&b:5.6.7.8&&c");
    uint32_t list[4];
    ASSERT_EQ(Query(QVNET_DEVSTATE_ACCOUNT_ADDRESSES, list), 0U);
    EXPECT_EQ(m_nReturned, 12U);
    EXPECT_THAT(list, testing::ElementsAre(2, inet_addr("1.2.3.4"), inet_addr("5.6.7.8"), 0));
    EXPECT_EQ(Query(QVNET_DEVSTATE_ACCOUNT_ADDRESSES, list, 11), 0U);  // room for a single one
    EXPECT_EQ(m_nReturned, 8U);
    EXPECT_EQ(list[0], 1U);
    m_device.SetAnswer(0xA6, 11, "");
    EXPECT_EQ(Query(QVNET_DEVSTATE_ACCOUNT_ADDRESSES, list), kRefused);
}

TEST_F(DeviceStateTest, LanguagesAndTextPair) {
    QVNET_LANGUAGE_LIST languages;
    SetInfo(20, "english|Farsi||Latin&&x");
    ASSERT_EQ(Query(QVNET_DEVSTATE_LANGUAGES, languages), 0U);
    EXPECT_EQ(languages.dwCount, 2U);
    EXPECT_EQ(languages.byLanguage[1], 17);
    SetInfo(20, Repeat(300, "Bosnian|"));
    ASSERT_EQ(Query(QVNET_DEVSTATE_LANGUAGES, languages), 0U);
    EXPECT_EQ(languages.dwCount, 252U);
    SetInfo(20, "");
    EXPECT_EQ(Query(QVNET_DEVSTATE_LANGUAGES, languages), kRefused);

    QVNET_TEXT_PAIR pair;
    SetInfo(29, "one::" + std::string(200, 'x'));
    ASSERT_EQ(Query(QVNET_DEVSTATE_TEXT_PAIR, pair), 0U);
    EXPECT_STREQ(pair.szText1, "one");
    EXPECT_EQ(std::string(pair.szText2), std::string(127, 'x'));
    SetInfo(29, "one");
    EXPECT_EQ(Query(QVNET_DEVSTATE_TEXT_PAIR, pair), kRefused);
}

TEST_F(DeviceStateTest, StateListAndSnapshots) {
    const auto list = std::make_unique<QVNET_STATE_LIST>();
    SetInfo(30, "door::open::1/2 3-4-5::1::6:left:7");
    ASSERT_EQ(Query(QVNET_DEVSTATE_LIST, *list), 0U);
    EXPECT_EQ(m_nReturned, 78980U);
    EXPECT_EQ(list->stItem[0].stSubItem[0].dwValue, 7U);
    SetInfo(30, "door");
    EXPECT_EQ(Query(QVNET_DEVSTATE_LIST, *list), 0x8000001F);

    QVNET_SNAP_ABILITY ability;
    SetInfo(31, "snap&1&CHANNEL::SIZE:0:2::FREQUENCE:1:5");
    ASSERT_EQ(Query(QVNET_DEVSTATE_SNAPSHOTS, ability), 0U);
    EXPECT_EQ(ability.dwCount, 1U);
    EXPECT_EQ(ability.stItem[0].dwSizeMask, 5U);
    SetInfo(31, "SNAP&1");
    EXPECT_EQ(Query(QVNET_DEVSTATE_SNAPSHOTS, ability), kRefused);
}

// --- F6 devices

class F6StateTest : public DeviceStateTest {
  protected:
    explicit F6StateTest(uint8_t nChannels = 4) : DeviceStateTest({.nChannels = nChannels}) {
        m_device.SetF6("storage.getDeviceNames", R"(["sda"])");
        m_device.On("storage.getDevice", F6Reply(R"({"result":3000000000})"));
        m_device.SetF6("devStorage.getDeviceInfo",
                       R"({"device":{"Partitions":[{"MountOn":"/mnt/1"},{"Status":"LvNotAvailable"}]}})");
        m_device.On("storage.getDirectory", F6Reply(R"({"result":7})"));
        m_device.SetF6("workDirectory.getTotalSpace", R"({"totalSpace":5000000000})");
        m_device.SetF6("workDirectory.getFreeSpace", R"({"freeSpace":2048000})");
    }
};

TEST_F(F6StateTest, Disks) {
    QVNET_DISK_STATE state;
    ASSERT_EQ(Query(QVNET_DEVSTATE_DISKS, state), 0U);
    EXPECT_EQ(m_nReturned, 0U);
    EXPECT_EQ(state.dwDiskNum, 2U);
    EXPECT_EQ(state.stDisk[0].dwVolume, 0xFFFFFFFF);   // more than the field holds
    EXPECT_EQ(state.stDisk[0].dwFreeSpace, 1759218U);  // the same share
    EXPECT_EQ(state.stDisk[0].byStatus, 1);
    EXPECT_EQ(state.stDisk[1].byStatus, 2);
    EXPECT_EQ(m_device.GetRequests("devStorage.getDeviceInfo")[0].GetJson()["params"]["pointer"].Or(0), -1294967296);
    EXPECT_EQ(m_device.GetRequests("storage.getDirectory")[0].GetJson()["params"]["path"].Or(""), "/mnt/1");

    m_device.Disturb("workDirectory.getFreeSpace", {.refusal = -1});
    EXPECT_EQ(Query(QVNET_DEVSTATE_DISKS, state), kRefused);
    m_device.Disturb("storage.getDevice", {.refusal = -1});
    m_device.ForgetRequests();
    EXPECT_EQ(Query(QVNET_DEVSTATE_DISKS, state), kRefused);
    EXPECT_EQ(m_device.CountRequests("devStorage.getDeviceInfo"), 0U);  // there is no handle to ask with
}

class F6CameraStateTest : public F6StateTest {
  protected:
    F6CameraStateTest() : F6StateTest(1) {}
};

TEST_F(F6CameraStateTest, CountsDisksInKilobytes) {
    QVNET_DISK_STATE state;
    ASSERT_EQ(Query(QVNET_DEVSTATE_DISKS, state), 0U);
    EXPECT_EQ(state.stDisk[0].dwVolume, 4882812U);
    EXPECT_EQ(state.stDisk[0].dwFreeSpace, 2000U);
}

TEST_F(F6StateTest, StorageHealthAndCloudID) {
    const auto list = std::make_unique<QVNET_STORAGE_COLLECT>();
    EXPECT_EQ(Query(QVNET_DEVSTATE_STORAGE_HEALTH, list.get(), sizeof(*list) - 1), kParameter);
    EXPECT_EQ(Query(QVNET_DEVSTATE_STORAGE_HEALTH, list.get(), sizeof(*list)), kRefused);
    m_device.SetF6("devStorage.factory.getCollect", R"({"list":["sda","sdb"]})");
    m_device.On("devStorage.getSmartValue", [](const CDeviceRequest& request) {
        const bool bFirst = request.GetJson()["devstoragename"].Or("") == "sda";
        return F6Reply(bFirst ? R"({"result":true,"params":{"values":[{"ID":5},{"ID":6,"Name":"n","Current":1,)"
                                R"("Worst":2,"Threshold":3,"Raw":4,"Predict":7}]}})"
                              : R"({"result":false})")(request);
    });
    ASSERT_EQ(Query(QVNET_DEVSTATE_STORAGE_HEALTH, list.get(), sizeof(*list)), 0U);
    EXPECT_EQ(m_nReturned, 18416772U);
    EXPECT_EQ(list->dwCount, 2U);
    EXPECT_EQ(list->stDisk[0].dwSmartCount, 2U);
    const STORAGE_SMART_VALUE value{6, "n", 1, 2, 3, 4, 7, {}};
    EXPECT_EQ(std::memcmp(&list->stDisk[0].stSmart[1], &value, sizeof(value)), 0);
    EXPECT_STREQ(list->stDisk[1].szName, "sdb");
    EXPECT_EQ(list->stDisk[1].dwSmartCount, 0U);

    char szID[32];
    m_device.SetF6("P2PCon.getUuid", R"({"State":")" + std::string(40, 'i') + "\"}");
    ASSERT_EQ(Query(QVNET_DEVSTATE_CLOUD_ID, szID), 0U);
    EXPECT_EQ(std::string(szID), std::string(31, 'i'));
    EXPECT_EQ(m_nReturned, 0U);
    EXPECT_EQ(Query(QVNET_DEVSTATE_CLOUD_ID, szID, 31), kRefused);
}

// --- System information

TEST_F(DeviceStateTest, SystemInfoOfTheDevice) {
    char buffer[8];
    SetInfo(40, "answer");
    EXPECT_EQ(AskInfo(40, buffer, sizeof(buffer)), 0U);
    EXPECT_EQ(std::string(buffer, m_nReturned), "answer");
    EXPECT_EQ(AskInfo(40, buffer, 5), kTooLong);
    EXPECT_EQ(AskInfo(41, buffer, sizeof(buffer)), kRefused);
    EXPECT_EQ(AskInfo(17, buffer, 3), kParameter);
    EXPECT_EQ(AskInfo(353, buffer, 19), kParameter);
    std::string strLong(20, 'x');
    EXPECT_EQ(AskInfo(353, strLong.data(), strLong.size()), 0x80000172);
    EXPECT_EQ(QVNET_QuerySystemInfo(0, 40, buffer, sizeof(buffer), &m_nReturned, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004);
}

TEST_F(DeviceStateTest, Abilities) {
    uint32_t abilities[512];
    SetInfo(26, "FTP:1:Record,snap&&Log:0:PageForPageLog&&NTP:1:&&Unknown:0:x&&STORE POSITION:1:DISK,?,?");
    ASSERT_EQ(AskInfo(QVNET_INFO_ABILITIES, abilities, sizeof(abilities)), 0U);
    EXPECT_EQ(m_nReturned, 2048U);
    EXPECT_EQ(abilities[0], 3U);
    EXPECT_EQ(abilities[2], 0U);
    EXPECT_EQ(abilities[13], 1U << 16 | 1U << 3);
    EXPECT_EQ(abilities[19], 1U);
    EXPECT_EQ(abilities[511], 0U);
    SetInfo(26, "");
    EXPECT_EQ(AskInfo(QVNET_INFO_ABILITIES, abilities, sizeof(abilities)), 0U);
    EXPECT_EQ(m_nReturned, 0U);
    EXPECT_EQ(AskInfo(QVNET_INFO_ABILITIES, abilities, 2047), kParameter);
}

TEST_F(DeviceStateTest, InfoThatTheLibraryComposes) {
    QVNET_SDK_INFO_289 info;
    SetInfo(27, "1::2::3::4");
    ASSERT_EQ(AskInfo(QVNET_INFO_SDK_289, &info, sizeof(info)), 0U);
    EXPECT_EQ(info.bEnable, 1U);
    EXPECT_EQ(info.dwValue3, 4U);
    SetInfo(27, "2");
    ASSERT_EQ(AskInfo(QVNET_INFO_SDK_289, &info, sizeof(info)), 0U);
    EXPECT_EQ(info.bEnable + info.dwValue3, 0U);

    QVNET_PARTITION_ABILITY partitions;
    EXPECT_EQ(AskInfo(QVNET_INFO_PARTITIONS, &partitions, sizeof(partitions)), kRefused);
    SetInfo(33, "support_part:0\r\nmax_partnum:8");
    ASSERT_EQ(AskInfo(QVNET_INFO_PARTITIONS, &partitions, sizeof(partitions)), 0U);
    EXPECT_EQ(partitions.dwMaxPartNum, 0U);
    SetInfo(33, "support_part:1\r\nmax_partnum:8");
    ASSERT_EQ(AskInfo(QVNET_INFO_PARTITIONS, &partitions, sizeof(partitions)), 0U);
    EXPECT_EQ(partitions.dwMaxPartNum, 8U);

    uint32_t nOutputs = 9;
    m_device.On(0x23, [](const CDeviceRequest& request) {
        return CDeviceFrame(0xE3).Set8(8, request.Get8(8)).SetHeader(12, std::string("\0\1\1\2\2", 5));
    });
    ASSERT_EQ(AskInfo(QVNET_INFO_ALARM_OUTPUTS, &nOutputs, sizeof(nOutputs)), 0U);
    EXPECT_EQ(nOutputs, 3U);
    uint32_t values[3];
    EXPECT_EQ(AskInfo(QVNET_INFO_LOGIN_VALUE, values, sizeof(values)), 0U);
    EXPECT_EQ(m_nReturned, 12U);
}

TEST_F(DeviceStateTest, Resolutions) {
    const auto ability = std::make_unique<QVNET_RESOLUTION_ABILITY>();
    EXPECT_EQ(AskInfo(QVNET_INFO_RESOLUTIONS, ability.get(), sizeof(*ability)), kRefused);
    m_device.On({0x83, 2}, [](const CDeviceRequest& request) {
        const std::string strChannel = std::to_string(request.Get8(8));  // from 1
        return CDeviceFrame(0x83, "MainResolution:3&" + strChannel +
                                      "\r\nMainResolution:60&1\r\nExtraResolution_1:57&9\r\nMainResolution:4&6\r\n");
    });
    ASSERT_EQ(AskInfo(QVNET_INFO_RESOLUTIONS, ability.get(), sizeof(*ability)), 0U);
    EXPECT_EQ(ability->dwChannelNum, 4U);
    const uint8_t(&last)[192] = ability->stChannel[3].byAbility;
    EXPECT_EQ(last[3], 4);
    EXPECT_EQ(last[4], 6);
    EXPECT_EQ(last[60], 0);
    EXPECT_EQ(last[32 + 57], 9);
}

// --- Logs

class DeviceLogTest : public DeviceStateTest {
  protected:
    uint32_t QueryLog(const DeviceLogCondition& condition, size_t nRecords = 100) {
        m_records.assign(nRecords, {});
        const auto dwSize = static_cast<uint32_t>(nRecords * sizeof(DeviceLogRecord));
        const int32_t nResult =
            QVNET_QueryDeviceLog(m_lLoginID, &condition, m_records.data(), dwSize, &m_nReturned, 20000);
        return nResult == 1 ? 0 : QVNET_GetLastError();
    }
    std::vector<DeviceLogRecord> m_records;
};

TEST_F(DeviceLogTest, BinaryRecords) {
    m_device.SetAnswer(0xA2, 7, Words(16, {{0, 11}, {4, 1}}) + Words(16, {{0, 12}, {4, 2}}) + Words(16, {{0, 13}}));
    ASSERT_EQ(QueryLog({7, {}, {}, 1, 100}), 0U);
    EXPECT_EQ(m_nReturned, 2U);
    EXPECT_EQ(m_records[0].dwTime, 12U);
    EXPECT_EQ(m_records[0].dwLogType, 2U);
    EXPECT_EQ(m_records[0].byBinary, 1);
    EXPECT_EQ(m_records[0].szContent[4], 2);
    for (const auto& [dwFirst, dwEnd, nExpected] : {std::array{5U, 9U, 0U}, {1U, 2U, 1U}, {2U, 1U, 0U}, {0U, 3U, 3U}}) {
        EXPECT_EQ(QueryLog({7, {}, {}, dwFirst, dwEnd}), 0U);
        EXPECT_EQ(m_nReturned, nExpected);
    }
    EXPECT_EQ(QueryLog({7, {}, {}, 0, 3}, 1), 0U);
    EXPECT_EQ(m_nReturned, 1U);

    char buffer[64];
    EXPECT_EQ(QVNET_QueryLogEx(m_lLoginID, 7, buffer, sizeof(buffer), &m_nReturned, nullptr, 20000), 1);
    EXPECT_EQ(m_nReturned, 48U);
    EXPECT_EQ(QVNET_QueryLogEx(m_lLoginID, 7, buffer, 47, &m_nReturned, nullptr, 20000), 0);
    EXPECT_EQ(QVNET_GetLastError(), kTooLong);
}

TEST_F(DeviceLogTest, TextRecords) {
    SetInfo(26, "Log:0:PageForPageLog");
    m_device.SetAnswer(0xA2, 7,
                       "Type:3\r\nUsername:Timea\r\nTime:2023/5/6/7/8/9\r\nContext:door\r\n|Type:4\r\nTime:23/5\r\n"
                       "Username:a name that is too long\r\nContext:" +
                           std::string(64, 'x'));
    ASSERT_EQ(QueryLog({7, {2023, 1, 2, 3, 4, 5}, {2024, 6, 7, 8, 9, 10}, 6, 8}), 0U);
    EXPECT_EQ(m_device.GetRequests(0xA2).back().GetBody(),
              "Type:7\r\nUsername:\r\nStartTime:2023/1/2/3/4\r\nEndTime:2024/6/7/8/9\r\nStRecordNum:6\r\n"
              "EdRecordNum:8\r\n");
    EXPECT_EQ(m_nReturned, 2U);
    EXPECT_EQ(m_records[0].dwLogType, 3U);
    EXPECT_EQ(m_records[0].dwTime, Pack(2023, 5, 6, 7, 8, 9));
    EXPECT_STREQ(m_records[0].szUser, "Timea");
    EXPECT_STREQ(m_records[0].szContent, "door");
    EXPECT_EQ(m_records[0].byBinary, 0);
    EXPECT_EQ(m_records[1].dwLogType, 4U);
    EXPECT_EQ(m_records[1].dwTime, 0U);
    EXPECT_STREQ(m_records[1].szUser, "");
    EXPECT_STREQ(m_records[1].szContent, "");
}

TEST_F(DeviceLogTest, Xml) {
    constexpr uint32_t kXml = 1;
    XmlLogRecord records[100];
    const auto query = [&](uint32_t dwSize) {
        const int32_t nResult = QVNET_QueryLogEx(m_lLoginID, 0, records, dwSize, &m_nReturned, &kXml, 20000);
        return nResult == 1 ? 0 : QVNET_GetLastError();
    };
    EXPECT_EQ(query(sizeof(records)), 0x80000003);  // it may know better another time
    SetInfo(28, std::string("\1\0\0\0", 4));
    m_device.SetAnswer(0xA2, 0,
                       "<?xml version=\"1.0\"?>\n<result time=\"2023-05-06 07:08:09\" type=\"3\" data=\"9\" "
                       "username=\"administrator\">0a0b</result>\n<result/>");
    ASSERT_EQ(query(sizeof(records)), 0U);
    EXPECT_EQ(m_device.GetRequests(0xA2).size(), 1U);
    EXPECT_EQ(m_nReturned, 2U);
    EXPECT_EQ(records[0].dwTime, Pack(2023, 5, 6, 7, 8, 9));
    EXPECT_STREQ(records[0].szUser, "adminis");
    EXPECT_EQ(query(64), kTooLong);  // the text itself
    ASSERT_EQ(query(sizeof(records)), 0U);
    EXPECT_EQ(m_device.CountRequests({0xA4, 28}), 2U);  // asked until it has answered

    m_device.SetAnswer(0xA2, 0, "<result/>");
    EXPECT_EQ(query(sizeof(XmlLogRecord) - 1), 0U);  // the text fits, its only entry doesn't
    EXPECT_EQ(m_nReturned, 0U);
    EXPECT_EQ(QVNET_GetLastError(), kTooLong);
}

// --- The configuration tables of F6 devices

TEST_F(F6StateTest, ConfigurationByNumbers) {
    m_device.SetF6Config("General", R"({"LocalNo":5,"MachineName":"Hall","Own":1})");
    m_device.SetF6Config("ChannelTitle", R"([{"Name":"One"},{"Name":"Two"}])");
    m_device.SetF6Config("ChannelTitle:2", R"({"IsSynToFront":true,"Name":"Three"})");
    const auto get = [&](uint32_t dwCommand, int32_t lChannel, auto& config) {
        const int32_t nResult =
            QVNET_GetDevConfig(m_lLoginID, dwCommand, lChannel, &config, sizeof(config), &m_nReturned, 20000);
        return nResult == 1 ? 0 : QVNET_GetLastError();
    };
    const auto set = [&](uint32_t dwCommand, int32_t lChannel, const auto& config, size_t nLess = 0) {
        const auto dwSize = static_cast<uint32_t>(sizeof(config) - nLess);
        return QVNET_SetDevConfig(m_lLoginID, dwCommand, lChannel, &config, dwSize, 20000) == 1 ? 0
                                                                                                : QVNET_GetLastError();
    };

    GENERAL_CFG general;
    ASSERT_EQ(get(QVNET_CONFIG_GENERAL, -1, general), 0U);
    EXPECT_EQ(m_nReturned, 4132U);
    EXPECT_EQ(general.nLocalNo, 5);
    general.nLocalNo = 6;
    ASSERT_EQ(set(QVNET_CONFIG_GENERAL, -1, general), 0U);
    EXPECT_EQ(m_device.GetF6Config("General").ToText(), "{\"LocalNo\":6,\"MachineName\":\"Hall\",\"Own\":1}\n");
    EXPECT_EQ(set(QVNET_CONFIG_GENERAL, -1, general, 1), kParameter);
    EXPECT_EQ(get(QVNET_CONFIG_GENERAL, 4, general), kParameter);  // the device has four channels

    CHANNEL_TITLE_CFG titles;
    ASSERT_EQ(get(QVNET_CONFIG_CHANNEL_TITLES, -1, titles), 0U);
    EXPECT_EQ(m_nReturned, 11136U);
    EXPECT_STREQ(titles.stTitle[1].szName, "Two");
    ASSERT_EQ(get(QVNET_CONFIG_CHANNEL_TITLES, 2, titles), 0U);
    EXPECT_STREQ(titles.stTitle[0].szName, "Three");
    EXPECT_EQ(set(QVNET_CONFIG_CHANNEL_TITLES, 2, titles), 0U);

    m_device.SetF6Config("General", "7");  // no table
    EXPECT_EQ(get(QVNET_CONFIG_GENERAL, -1, general), kWrongAnswer);
    EXPECT_EQ(m_nReturned, 0U);

    struct Case {
        uint32_t dwCommand;
        int32_t lChannel;
        uint32_t dwSize;
        uint32_t nGet;
        uint32_t nSet;
    };
    std::string strBuffer(486408, 'x');
    for (const Case& call : {
             Case{74, -1, 2591, kTooLong, kParameter},
             Case{256, -1, 486408, kParameter, kParameter},
             Case{256, 0, 486407, kTooLong, kParameter},
             Case{258, -1, 2487, kParameter, kParameter},
         }) {
        EXPECT_EQ(QVNET_GetDevConfigEx(m_lLoginID, call.dwCommand, 1, call.lChannel, strBuffer.data(), call.dwSize,
                                       &m_nReturned, 0),
                  0);
        EXPECT_EQ(QVNET_GetLastError(), call.nGet) << call.dwCommand;
        EXPECT_EQ(QVNET_SetDevConfigEx(m_lLoginID, call.dwCommand, 1, call.lChannel, strBuffer.data(), call.dwSize, 0),
                  0);
        EXPECT_EQ(QVNET_GetLastError(), call.nSet) << call.dwCommand;
    }
}

}  // namespace
