// The configuration of a device, block by block: which bytes are read, and which are changed.
#include <cstring>

#include "api/config_test.h"

namespace {

// --- What is checked for every command

TEST_F(DeviceConfigTest, ChecksWhatItIsCalledWith) {
    constexpr uint32_t kParameter = 0x80000007;
    constexpr uint32_t kRefused = 0xFFFFFFFF;
    struct Case {
        uint32_t dwCommand;
        int32_t lChannel;
        uint32_t dwSize;
        uint32_t nGet;
        uint32_t nSet;
    };
    for (const Case& call : {
             Case{0, -1, 100, kParameter, kRefused},
             Case{9, -1, 100, kParameter, kRefused},
             Case{75, -1, 100, kParameter, kRefused},
             Case{40, -1, 100, kRefused, kRefused},
             Case{70, -1, 100, kRefused, kRefused},
             Case{1, -1, 591, 0x80000016, kParameter},
             Case{2, -1, 1900, kParameter, kParameter},
             Case{2, -1, 0, kParameter, kParameter},
             Case{4, 4, 100, kParameter, kParameter},  // the device has four channels
             Case{4, 3, 99, kParameter, kParameter},
             Case{4, -2, 100, kParameter, kRefused},
             Case{5, -1, 4 * 1184 - 1, kParameter, kParameter},
             Case{6, -1, 2043, kParameter, kParameter},
             Case{13, 1, 4 * 56 - 1, kParameter, kParameter},  // always for all channels
             Case{16, 11, 152, kParameter, kParameter},
             Case{16, 5, 9999, kParameter, kParameter},
             Case{52, -1, 8 * 9632 - 1, kParameter, kParameter},  // eight entries, whatever the channels
             Case{52, 8, 9632, kRefused, kRefused},
             Case{73, -1, 2771, kParameter, kParameter},
         }) {
        std::string strBuffer(call.dwSize, 'x');
        EXPECT_EQ(Get(call.dwCommand, call.lChannel, strBuffer.data(), call.dwSize), call.nGet) << call.dwCommand;
        EXPECT_EQ(Set(call.dwCommand, call.lChannel, strBuffer.data(), call.dwSize), call.nSet) << call.dwCommand;
    }
    uint8_t buffer[100];
    uint32_t nReturned = 0;
    EXPECT_EQ(QVNET_GetDevConfig(m_lLoginID, 4, -1, nullptr, 100, &nReturned, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), kParameter);
    EXPECT_EQ(QVNET_GetDevConfig(m_lLoginID, 4, -1, buffer, 100, nullptr, 0), 0);
    EXPECT_EQ(QVNET_GetDevConfig(0, 4, -1, buffer, 100, &nReturned, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004);
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID + 1, 4, -1, buffer, 100, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004);
    EXPECT_EQ(m_device.CountRequests(0xA3) + m_device.CountRequests(0xC1), 0U);
}

// --- Recording

class RecordConfigTest : public DeviceConfigTest {
  protected:
    static constexpr uint32_t kChannels = 4;

    explicit RecordConfigTest(const CDeviceSettings& settings = {}) : DeviceConfigTest(settings) {
        m_device.SetConfig(123, MakePattern(kChannels * 16));
        for (uint32_t i = 0; i < kChannels; ++i)
            m_device.SetConfig(125, MakePattern(1180, static_cast<uint8_t>(i * 50)), SheetOf(i));
    }
    static uint32_t SheetOf(uint32_t nChannel) { return 1 << 16 | (nChannel + 1); }
    static std::string NumberOf(uint32_t nChannel) { return {static_cast<char>(nChannel), '\0', '\0', '\0'}; }

    QVNET_RECORD_CFG m_configs[kChannels];
};

TEST_F(RecordConfigTest, ReadsOneChannelOrAll) {
    ASSERT_EQ(Get(QVNET_CONFIG_RECORD, -1, m_configs, sizeof(m_configs)), 0U);
    EXPECT_EQ(m_nReturned, sizeof(m_configs));
    QVNET_RECORD_CFG third;
    ASSERT_EQ(Get(QVNET_CONFIG_RECORD, 2, &third, sizeof(third)), 0U);
    EXPECT_EQ(m_nReturned, sizeof(third));
    EXPECT_EQ(std::memcmp(&third, &m_configs[2], sizeof(third)), 0);
    EXPECT_EQ(third.dwSize, 1184U);
    EXPECT_EQ(third.byRecordA, 33);
    EXPECT_EQ(third.byRecordB, 37);
    EXPECT_EQ(third.byRecordC, 46);
    EXPECT_EQ(std::memcmp(&third.stSchedule, m_device.GetConfig(125, SheetOf(2)).data() + 4, 1176), 0);

    m_device.SetConfig(123, MakePattern(60));  // no whole records
    EXPECT_EQ(Get(QVNET_CONFIG_RECORD, 0, &third, sizeof(third)), 0x80000027);
    m_device.SetConfig(123, MakePattern(48));  // none for the fourth channel
    EXPECT_EQ(Get(QVNET_CONFIG_RECORD, 3, &third, sizeof(third)), 0x80000027);
    EXPECT_EQ(Get(QVNET_CONFIG_RECORD, -1, m_configs, sizeof(m_configs)), 0x80000027);
    EXPECT_EQ(m_nReturned, 0U);
    EXPECT_EQ(m_configs[0].dwSize, 0U);
    EXPECT_EQ(Get(QVNET_CONFIG_RECORD, 2, &third, sizeof(third)), 0U);
    m_device.SetConfig(125, MakePattern(1179), SheetOf(2));
    EXPECT_EQ(Get(QVNET_CONFIG_RECORD, 2, &third, sizeof(third)), 0x80000027);
}

TEST_F(RecordConfigTest, ChangesOneChannel) {
    const std::string strBefore = m_device.GetConfig(123);
    QVNET_RECORD_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_RECORD, 1, &config, sizeof(config)), 0U);
    config.byRecordB = 0;
    config.stSchedule.stSect[6][5].iEndSec = 59;
    ASSERT_EQ(Set(QVNET_CONFIG_RECORD, 1, &config, sizeof(config)), 0U);

    EXPECT_TRUE(DiffersAt(m_device.GetConfig(123), strBefore, {20, 21, 22, 23}));
    EXPECT_EQ(m_device.GetConfig(123).substr(16, 8), std::string("\x11\x12\x13\x14\0\0\0\0", 8));
    for (uint32_t i = 0; i < kChannels; ++i) {
        std::string strSheet = MakePattern(1180, static_cast<uint8_t>(i * 50)).replace(0, 4, NumberOf(i));
        if (i == 1) strSheet.replace(1176, 4, std::string("\x3B\0\0\0", 4));
        EXPECT_EQ(m_device.GetConfig(125, SheetOf(i)), strSheet) << i;
    }
}

TEST_F(RecordConfigTest, TellsOfEachFailure) {
    ASSERT_EQ(Get(QVNET_CONFIG_RECORD, -1, m_configs, sizeof(m_configs)), 0U);
    const auto isSheet = [](int nCommand, uint8_t nSheet) {
        return [=](const CDeviceRequest& request) {
            return request.GetCommand() == nCommand && request.Get8(16) == 125 && request.Get8(25) == nSheet;
        };
    };
    // One sheet that is refused doesn't keep the others from being written.
    m_configs[0].stSchedule.stSect[0][0].dwFlags = 7;
    m_configs[3].stSchedule.stSect[0][0].dwFlags = 7;
    m_device.Disturb(isSheet(0xC1, 2), {.refusal = 1});
    EXPECT_EQ(Set(QVNET_CONFIG_RECORD, -1, m_configs, sizeof(m_configs)), 0x8000003B);
    EXPECT_EQ(m_device.GetConfig(125, SheetOf(0))[4], 7);
    EXPECT_EQ(m_device.GetConfig(125, SheetOf(3))[4], 7);

    // What couldn't be read isn't written back empty.
    m_device.StopDisturbing();
    m_device.Disturb(isSheet(0xA3, 1), {.refusal = 1});
    m_device.ForgetRequests();
    EXPECT_EQ(Set(QVNET_CONFIG_RECORD, 3, &m_configs[3], sizeof(m_configs[3])), 0x8000003B);
    EXPECT_EQ(m_device.CountRequests([](const CDeviceRequest& request) {
        return request.GetCommand() == 0xC1 && request.Get8(16) == 125;
    }),
              0U);
}

// Here the sheet of an earlier question comes in place of the first, and so on.
TEST_F(RecordConfigTest, WritesNoSheetThatMayBeAnotherChannels) {
    CSimulatedDevice device({.nChannels = kChannels});
    device.Disturb({0xA4, 7}, {.nCopies = 0});  // so that nothing tells when a late answer can't come any more
    device.SetConfig(123, std::string(kChannels * 16, '\0'));
    for (uint32_t i = 0; i < kChannels; ++i)
        device.SetConfig(125, std::string(1180, static_cast<char>(10 * i)), SheetOf(i));
    const auto isSheet = [](uint8_t nSheet) {
        return [=](const CDeviceRequest& request) {
            return request.GetCommand() == 0xA3 && request.Get8(16) == 125 && request.Get8(25) == nSheet;
        };
    };
    const int32_t lLoginID = LogIn(device);
    QVNET_RECORD_CFG config{};
    uint32_t nReturned = 0;
    device.Disturb(isSheet(4), {.bHold = true}, 1);
    EXPECT_EQ(QVNET_GetDevConfig(lLoginID, 5, 3, &config, sizeof(config), &nReturned, 500), 0);
    device.On(isSheet(1), [&](const CDeviceRequest& request) {
        device.ReleaseAnswers();
        return device.AnswerItself(request);
    });
    config.stSchedule.stSect[0][0].dwFlags = 7;
    EXPECT_EQ(QVNET_SetDevConfig(lLoginID, 5, 3, &config, sizeof(config), 20000), 1);
    for (uint32_t i = 0; i < kChannels; ++i)
        EXPECT_EQ(device.GetConfig(125, SheetOf(i))[4], i == 3 ? 7 : static_cast<char>(10 * i));
    QVNET_Logout(lLoginID);
}

TEST_F(RecordConfigTest, ThreadsDoNotUndoEachOther) {
    std::vector<std::thread> threads;
    for (uint32_t i = 0; i < kChannels; ++i)
        threads.emplace_back([this, i] {
            QVNET_RECORD_CFG& config = m_configs[i];
            uint32_t nReturned = 0;
            for (uint8_t nTurn = 1; nTurn <= 10; ++nTurn) {
                const auto nChannel = static_cast<int32_t>(i);
                EXPECT_TRUE(QVNET_GetDevConfig(m_lLoginID, 5, nChannel, &config, sizeof(config), &nReturned, 20000));
                EXPECT_TRUE(nTurn == 1 || config.byRecordA == nTurn - 1) << i;
                config.byRecordA = nTurn;
                config.stSchedule.stSect[3][3].iBeginHour = nTurn;
                EXPECT_TRUE(QVNET_SetDevConfig(m_lLoginID, 5, nChannel, &config, sizeof(config), 20000));
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    ASSERT_EQ(Get(QVNET_CONFIG_RECORD, -1, m_configs, sizeof(m_configs)), 0U);
    for (const QVNET_RECORD_CFG& config : m_configs) {
        EXPECT_EQ(config.byRecordA, 10);
        EXPECT_EQ(config.stSchedule.stSect[3][3].iBeginHour, 10);
    }
}

class OldRecordConfigTest : public RecordConfigTest {
  protected:
    OldRecordConfigTest() : RecordConfigTest({.eLogin = ELoginForm::kPlain, .nVersion = 2}) {}
};

TEST_F(OldRecordConfigTest, WritesOneBlock) {
    const std::string strBefore = MakePattern(5568);
    m_device.SetConfig(3, strBefore);
    QVNET_RECORD_CFG config{};
    config.byRecordA = 1;
    config.byRecordB = 2;
    config.stSchedule.stSect[6][5] = {
        .dwFlags = 5, .iBeginHour = 1, .iBeginMin = 2, .iBeginSec = 3, .iEndHour = 23, .iEndMin = 59, .iEndSec = 58};
    ASSERT_EQ(Set(QVNET_CONFIG_RECORD, 3, &config, sizeof(config)), 0U);
    const std::string strAfter = m_device.GetConfig(3);
    const size_t nRecord = 3 * 348;
    EXPECT_EQ(strAfter.substr(0, nRecord + 8), strBefore.substr(0, nRecord + 8));
    EXPECT_EQ(strAfter.substr(nRecord + 8, 7), std::string(7, '\0'));
    EXPECT_EQ(strAfter.substr(nRecord + 336, 10), "\1\2\3\x17\x3B\x3A\6" + strBefore.substr(nRecord + 343, 1) + "\1\2");
    EXPECT_EQ(strAfter.substr(nRecord + 346), strBefore.substr(nRecord + 346));

    m_device.SetConfig(3, MakePattern(5567));
    EXPECT_EQ(Set(QVNET_CONFIG_RECORD, 3, &config, sizeof(config)), 0x8000003B);
    EXPECT_EQ(m_device.GetConfig(3).size(), 5567U);
}

// --- Network

class NetworkConfigTest : public DeviceConfigTest {
  protected:
    NetworkConfigTest() {
        m_device.SetAnswer(0xA4, 26, "Qvnet.MultiNet:1:Config&&DEFAULTQUERY:1:DQUERY&&DHCP:1:RequestIP");
        m_device.SetConfig(2, MakePattern(164, 10));
        m_device.SetConfig(11, "192.0.2.11:9000|more&&t180&&t308&&t436&&t20&&t148&&t164&&t564&&8&&9&&");
        m_device.SetConfig(13, HostText(false, "Name F&&Extra&&Value&&eth1"));
        m_device.SetConfig(14, HostText(true, "Text G&&Name G&&192.0.2.14&&8014"));
        m_device.SetConfig(35, "eth0::0&&eth1::1&&wlan0::1");
        m_device.SetConfig(39, kInterfaces, 0);
        m_device.SetConfig(39, "eth0,0,1&&eth1", 1);
        m_device.SetConfig(39, "eth0,0,1::eth1,1,0,00:00:00:00:00:07::wlan0,2,0&&eth1", 1);
    }
    static std::string HostText(bool bOff, const std::string& strFields) {
        return std::string(1, bOff ? '\1' : '\0') + std::string(3, '\0') + strFields;
    }
    // Reads, lets the test change something, and writes.
    template <class Change>
    void ChangeConfig(Change change, size_t nSize = sizeof(QVNET_NET_CFG)) {
        QVNET_NET_CFG config;
        ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, nSize), 0U);
        change(config);
        ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, nSize), 0U);
    }
    static constexpr const char* kInterfaces =
        "eth0::192.0.2.1::255.255.255.0::192.0.2.254::00:00:00:00:00:01::kept::Full::1000Mbps&&"
        "eth1::192.0.3.1::255.255.255.0::192.0.3.254::::also::Half::10Mbps&&wlan0::192.0.4.1::::::::third";
};

TEST_F(NetworkConfigTest, ReadsAllItsBlocks) {
    QVNET_NET_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_nReturned, 1928U);
    EXPECT_EQ(config.dwSize, 1928U);
    EXPECT_EQ(std::string(config.szName, 16), MakePattern(16, 18));
    EXPECT_EQ(config.wValue68, 79 * 256 + 78);
    EXPECT_EQ(config.dwValue100, 0x71706F6EU);
    EXPECT_STREQ(config.stHostA.szAddress, "50.51.52.53");
    EXPECT_EQ(config.stHostA.wPort, 55 * 256 + 54);
    EXPECT_EQ(config.stHostA.byEnable, 94);
    EXPECT_EQ(config.stHostD.byEnable, 114);
    EXPECT_STREQ(config.szAddress36, "46.47.48.49");

    const QVNET_NET_IF& first = config.stInterface[0];
    const QVNET_NET_IF& second = config.stInterface[1];
    EXPECT_STREQ(first.szIP, "192.0.2.1");
    EXPECT_EQ(first.byMode, QVNET_NET_AUTO);  // not one of the list
    EXPECT_EQ(first.byFlags, 1 | QVNET_NET_DHCP_PRESENT);
    EXPECT_EQ(first.byDefault, 0);
    EXPECT_STREQ(second.szGateway, "192.0.3.254");
    EXPECT_EQ(second.byMode, QVNET_NET_10_HALF);
    EXPECT_EQ(second.byValue, 1);
    EXPECT_EQ(second.byFlags, QVNET_NET_DHCP | QVNET_NET_DHCP_PRESENT);
    EXPECT_EQ(second.byDefault, 1);
    EXPECT_STREQ(second.szMAC, "00:00:00:00:00:07");

    EXPECT_EQ(config.stHostF.byEnable, 1);
    EXPECT_STREQ(config.stHostF.szName, "Name F");
    EXPECT_STREQ(config.stHostF.szExtra, "Extra");
    EXPECT_EQ(config.stHostF.byIfIndex, 1);
    EXPECT_STREQ(config.szHostFValue, "Value");
    EXPECT_EQ(config.stHostG.byEnable, 0);
    EXPECT_STREQ(config.szHostGText, "Text G");
    EXPECT_STREQ(config.stHostG.szName, "Name G");
    EXPECT_STREQ(config.stHostG.szExtra, "Name G");
    EXPECT_STREQ(config.stHostG.szAddress, "192.0.2.14");
    EXPECT_EQ(config.stHostG.wPort, 8014);
    EXPECT_STREQ(config.stService.szHost, "192.0.2.11");
    EXPECT_EQ(config.stService.wPort, 9000);
    EXPECT_STREQ(config.stService.szText180, "t180");
    EXPECT_STREQ(config.stService.szText564, "t564");
}

TEST_F(NetworkConfigTest, KeepsWhatHasNotChanged) {
    std::string strMain = m_device.GetConfig(2);
    ChangeConfig([](QVNET_NET_CFG&) {});
    // The main interface is in a list of its own, and its address in the main block, too.
    strMain.replace(24, 12, std::string("\xC0\0\2\1\xFF\xFF\xFF\0\xC0\0\2\xFE", 12));
    EXPECT_EQ(m_device.GetConfig(2), strMain);
    EXPECT_EQ(m_device.GetConfig(13), HostText(false, "Name F&&Extra&&&&eth1"));  // the value is the device's
    EXPECT_EQ(m_device.GetConfig(14), HostText(true, "Text G&&Name G&&192.0.2.14&&8014"));
    EXPECT_EQ(m_device.GetConfig(35), "eth0::0&&eth1::1&&wlan0::1");
    EXPECT_EQ(m_device.GetConfig(39, 1), "eth1");
    const std::string strList = kInterfaces;
    const size_t nMac = strList.find("254::::also") + 5;
    const std::string strWritten = std::string(strList).insert(nMac, "00:00:00:00:00:07") + "::Auto::100Mbps";
    EXPECT_EQ(m_device.GetConfig(39, 0), strWritten);

    ChangeConfig([](QVNET_NET_CFG& config) { config.stInterface[0].szIP[0] = config.stInterface[0].szMask[0] = 0; });
    EXPECT_EQ(m_device.GetConfig(2), strMain);
    EXPECT_EQ(m_device.GetConfig(39, 0), strWritten);
}

TEST_F(NetworkConfigTest, KeepsWhatTheGetHasMissed) {
    ChangeConfig([](QVNET_NET_CFG&) {});
    const auto getBlocks = [this] {
        return std::array{m_device.GetConfig(13), m_device.GetConfig(14), m_device.GetConfig(35),
                          m_device.GetConfig(39, 0), m_device.GetConfig(2)};
    };
    m_device.SetConfig(39, "eth0,0,1::eth1,1,0::wlan0,2,0&&eth1", 1);
    const auto before = getBlocks();
    for (const int nType : {13, 14, 39})
        m_device.Disturb({0xA3, nType}, {.refusal = 1});
    QVNET_NET_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    ASSERT_STREQ(config.stInterface[1].szIP, "");
    m_device.StopDisturbing();
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(getBlocks(), before);

    // What the application fills in is written, and what it has seen it can empty.
    SafeStrCopy(config.stHostF.szName, "New");
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetConfig(13), HostText(false, "New&&Extra&&&&eth1"));
    ChangeConfig([](QVNET_NET_CFG& read) { read.stHostF = {}; });
    EXPECT_EQ(m_device.GetConfig(13), HostText(true, "&&&&&&eth0"));
}

TEST_F(NetworkConfigTest, TakesASetBackAfterAGetThatHasMissedSomething) {
    ChangeConfig([](QVNET_NET_CFG&) {});
    const auto getBlocks = [this] {
        return std::array{m_device.GetConfig(13), m_device.GetConfig(14), m_device.GetConfig(39, 0),
                          m_device.GetConfig(2)};
    };
    m_device.SetConfig(13, HostText(true, "&&Extra&&&&eth0"));
    m_device.SetConfig(14, HostText(true, "&&extra&&&&0"));
    const auto before = getBlocks();
    for (const int nType : {13, 14, 35})
        m_device.Disturb({0xA3, nType}, {.refusal = 1});
    QVNET_NET_CFG read;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &read, sizeof(read)), 0U);
    m_device.StopDisturbing();

    QVNET_NET_CFG changed = read;
    SafeStrCopy(changed.stInterface[0].szIP, "10.9.8.7");
    SafeStrCopy(changed.stHostF.szName, "New");
    changed.stHostF.byEnable = changed.stHostG.byEnable = 1;
    changed.stHostG.wPort = 9;
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &changed, sizeof(changed)), 0U);
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_NE(getBlocks()[i], before[i]) << i;
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &read, sizeof(read)), 0U);
    EXPECT_EQ(getBlocks(), before);
}

// Without the list of interfaces, eth1 can't be told from eth0.
TEST_F(NetworkConfigTest, KeepsTheInterfaceOfAHost) {
    const auto getHost = [this] { return m_device.GetConfig(13); };
    const std::string strHost = HostText(false, "Name F&&Extra&&&&eth1");
    m_device.SetConfig(13, strHost);
    QVNET_NET_CFG config;
    m_device.Disturb({0xA3, 39}, {.refusal = 1});
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    m_device.StopDisturbing();
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(getHost(), strHost);

    for (const CAsked& asked : {CAsked(0xA3, 39), CAsked(0xA4, 26)}) {
        ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
        m_device.Disturb(asked, {.refusal = 1});
        SafeStrCopy(config.stHostF.szName, "Name F");
        ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(getHost(), strHost);
        m_device.StopDisturbing();
        config.stHostF.byIfIndex = 0;
        ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ(getHost(), HostText(false, "Name F&&Extra&&&&eth0"));
        m_device.Disturb(asked, {.refusal = 1});
        config.stHostF.byIfIndex = 1;  // whatever that is called
        EXPECT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0x80000038);
        EXPECT_EQ(getHost(), HostText(false, "Name F&&Extra&&&&eth0"));
        m_device.StopDisturbing();
        m_device.SetConfig(13, strHost);
    }
}

TEST_F(NetworkConfigTest, KeepsWhatTheSetHasMissed) {
    const auto getMain = [this] { return m_device.GetConfig(2).substr(24, 4); };
    m_device.SetConfig(39, "eth0,1,1::eth1,0,1&&eth1", 1);
    ChangeConfig([this](QVNET_NET_CFG&) { m_device.SetConfig(39, "", 1); });
    EXPECT_EQ(getMain(), std::string("\xC0\0\3\1", 4));
    EXPECT_EQ(m_device.GetConfig(39, 1), "");

    // The names of its interfaces aren't known then.
    const std::string strDhcp = "lan1::1&&lan2::0";
    m_device.SetConfig(35, strDhcp);
    m_device.SetConfig(39, "lan1::192.0.2.1::255.255.255.0::192.0.2.254&&lan2::192.0.3.1", 0);
    m_device.SetConfig(39, "lan1,0,1::lan2,1,1&&lan1", 1);
    ChangeConfig([this](QVNET_NET_CFG&) { m_device.SetConfig(39, "", 0); });
    EXPECT_EQ(getMain(), std::string("\xC0\0\2\1", 4));
    EXPECT_EQ(m_device.GetConfig(39, 1), "lan1");
    EXPECT_EQ(m_device.GetConfig(35), strDhcp);

    // Nobody has told the default.
    m_device.SetConfig(39, "", 1);
    ChangeConfig([](QVNET_NET_CFG&) {});
    EXPECT_EQ(m_device.GetConfig(39, 1), "");
}

TEST_F(NetworkConfigTest, SetsADefaultInterfaceThatNobodyHasRead) {
    QVNET_NET_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    config.stInterface[0].byDefault = 1;
    config.stInterface[1].byDefault = 0;
    const int32_t lOther = LogIn(m_device);
    const auto isDefault = [](int nCommand) {
        return [nCommand](const CDeviceRequest& request) {
            return request.GetCommand() == nCommand && request.Get8(16) == 39 && request.Get8(24) == 1;
        };
    };
    m_device.Disturb(isDefault(0xA3), {.refusal = 1});
    m_device.Disturb(isDefault(0xC1), {.refusal = 1}, 1);
    EXPECT_EQ(QVNET_SetDevConfig(lOther, QVNET_CONFIG_NETWORK, -1, &config, sizeof(config), 20000), 0);
    EXPECT_EQ(QVNET_SetDevConfig(lOther, QVNET_CONFIG_NETWORK, -1, &config, sizeof(config), 20000), 1);
    EXPECT_EQ(m_device.GetConfig(39, 1), "eth0");
}

TEST_F(NetworkConfigTest, NamesNoDefaultInterfaceThatTheDeviceDoesNotName) {
    m_device.SetConfig(39, "eth0,0,1::eth1,1,0", 1);
    QVNET_NET_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetConfig(39, 1), "eth0,0,1::eth1,1,0");
}

// Without that list the first interface would be taken for eth0.
TEST_F(NetworkConfigTest, ChangesNoOtherInterfaceWhenTheSetHasMissedTheirNames) {
    m_device.SetConfig(13, HostText(false, "Name F&&Extra&&&&eth0"));
    const struct {
        std::function<void(QVNET_NET_CFG&)> change;
        bool bDone;
    } cases[] = {
        {[](QVNET_NET_CFG& config) { config.wValue62 = 5; }, true},
        {[](QVNET_NET_CFG& config) { config.stInterface[0].byFlags ^= QVNET_NET_DHCP; }, false},
        {[](QVNET_NET_CFG& config) { config.stInterface[0].byDefault = 1; }, false},
        {[](QVNET_NET_CFG& config) { config.stHostF.byIfIndex = 0; }, false},
        {[](QVNET_NET_CFG& config) { config.stInterface[1].byDefault = 1; }, false},
    };
    for (const char* szDhcp : {"eth1::1&&eth0::0", "eth1::0&&eth0::1", "eth1::1"}) {
        m_device.SetConfig(35, szDhcp);
        for (const auto& test : cases) {
            SCOPED_TRACE(testing::Message() << szDhcp << ", case " << &test - cases);
            m_device.SetConfig(39, "eth1::192.0.2.1::255.255.255.0::192.0.2.254&&eth0::192.0.3.1", 0);
            m_device.SetConfig(39, "eth1,0,1::eth0,1,1&&lan5", 1);
            QVNET_NET_CFG config;
            ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
            test.change(config);
            m_device.SetConfig(39, "", 0);
            EXPECT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), test.bDone ? 0U : 0x80000038);
            EXPECT_EQ(m_device.GetConfig(35), szDhcp);
            EXPECT_NE(m_device.GetConfig(39, 1), "eth0");
            EXPECT_EQ(m_device.GetConfig(13), HostText(false, "Name F&&Extra&&&&eth0"));
        }
    }
}

TEST_F(NetworkConfigTest, TellsWhatHasNotReachedTheDevice) {
    const auto setAddress = [](QVNET_NET_CFG& config) { SafeStrCopy(config.stInterface[1].szIP, "198.51.100.7"); };
    const auto setDhcp = [](QVNET_NET_CFG& config) { config.stInterface[1].byFlags ^= QVNET_NET_DHCP; };
    const auto setSpeed = [](QVNET_NET_CFG& config) { config.stInterface[0].byMode = QVNET_NET_100_FULL; };
    const auto setDefault = [](QVNET_NET_CFG& config) {
        config.stInterface[0].byDefault = 1;
        config.stInterface[1].byDefault = 0;
    };
    const auto setMain = [](QVNET_NET_CFG& config) { SafeStrCopy(config.stInterface[0].szIP, "192.0.2.9"); };
    const struct {
        CAsked refused;
        std::function<void(QVNET_NET_CFG&)> change;
        bool bDone;
    } cases[] = {
        {{0xC1, 39}, setAddress, false}, {{0xC1, 39}, setSpeed, false},  {{0xC1, 39}, setDefault, false},
        {{0xC1, 39}, setDhcp, true},     {{0xC1, 39}, setMain, true},  // the main block has it
        {{0xC1, 35}, setDhcp, false},    {{0xC1, 35}, setAddress, true}, {{0xA3, 39}, setAddress, false},
        {{0xA3, 39}, setMain, true},     {{0xA3, 35}, setDhcp, false},   {{0xA3, 35}, setAddress, true},
        {{0xA4, 26}, setAddress, false}, {{0xA4, 26}, setDhcp, false},   {{0xA4, 26}, setMain, true},
    };
    for (const auto& test : cases) {
        const auto& [refused, change, bDone] = test;
        SCOPED_TRACE(testing::Message() << "case " << &test - cases);
        // The simulated device keeps also what it refuses.
        const auto restore = [this] {
            m_device.SetConfig(35, "eth0::0&&eth1::1");
            m_device.SetConfig(39, kInterfaces, 0);
            m_device.SetConfig(39, "eth0,0,1::eth1,1,0&&eth1", 1);
        };
        restore();
        QVNET_NET_CFG config;
        ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
        m_device.Disturb(refused, {.refusal = 1});
        EXPECT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
        restore();
        change(config);
        EXPECT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), bDone ? 0U : 0x80000038);
        m_device.StopDisturbing();
    }
}

TEST_F(NetworkConfigTest, KeepsTheFieldsBehindOneThatIsTooLong) {
    const std::string strHostF = HostText(false, std::string(64, 'n') + "&&extra&&&&eth1");
    const std::string strHostG = HostText(false, "text&&extra&&a.long.host.name&&8014");
    m_device.SetConfig(13, strHostF);
    m_device.SetConfig(14, strHostG);
    ChangeConfig([](QVNET_NET_CFG&) {});
    EXPECT_EQ(m_device.GetConfig(13), strHostF);
    EXPECT_EQ(m_device.GetConfig(14), strHostG);
    ChangeConfig([](QVNET_NET_CFG& config) { config.stHostG.wPort = 9; });
    EXPECT_EQ(m_device.GetConfig(14), HostText(false, "text&&extra&&a.long.host.name&&9"));
}

TEST_F(NetworkConfigTest, ChangesEachBlock) {
    std::string strMain = m_device.GetConfig(2);
    ChangeConfig([](QVNET_NET_CFG& config) {
        QVNET_NET_IF& second = config.stInterface[1];
        SafeStrCopy(second.szIP, std::string("198.51.100.7"));
        second.byMode = QVNET_NET_100_FULL;
        second.byFlags = 0;
        second.byDefault = 0;
        config.stInterface[0].byDefault = 1;
        config.stInterface[0].byValue = 1;  // neither is the main interface
        config.stHostB.szAddress[0] = '\0';
        config.stHostB.wPort = 1;
        config.stHostD.szAddress[0] = '\0';
        config.stHostF.byEnable = 0;
        config.stHostF.byIfIndex = 0;
        config.stHostG.wPort = 1;
        config.dwValue100 = 0;
    });
    strMain.replace(76, 4, std::string(4, '\0')).replace(100, 4, std::string(4, '\0'));
    EXPECT_EQ(m_device.GetConfig(2), strMain);
    EXPECT_EQ(m_device.GetConfig(13), HostText(true, "Name F&&Extra&&&&eth0"));
    EXPECT_EQ(m_device.GetConfig(14).substr(4), "Text G&&Name G&&192.0.2.14&&1");
    EXPECT_EQ(m_device.GetConfig(35), "eth0::0&&eth1::0&&wlan0::1");
    EXPECT_EQ(m_device.GetConfig(39, 1), "eth0");
    EXPECT_NE(m_device.GetConfig(39, 0).find("eth1::198.51.100.7::255.255.255.0::192.0.3.254::00:00:00:00:00:07::also::"
                                             "Full::100Mbps&&wlan0"),
              std::string::npos);
}

TEST_F(NetworkConfigTest, HasThreeLengths) {
    // An application with the short structure doesn't change what it can't see.
    const std::string strMain = m_device.GetConfig(2);
    std::string strConfig(1852, 'x');
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, strConfig.data(), strConfig.size()), 0U);
    EXPECT_EQ(m_nReturned, 1852U);
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, strConfig.data(), strConfig.size()), 0U);
    EXPECT_EQ(m_device.GetConfig(2).substr(36), strMain.substr(36));

    // Nor does one with the long structure change what the device doesn't have.
    for (const size_t nBlock : {88, 96}) {
        m_device.SetConfig(2, strMain.substr(0, nBlock));
        ChangeConfig([&](const QVNET_NET_CFG& config) { EXPECT_EQ(config.dwValue92 != 0, nBlock == 96); });
        EXPECT_EQ(m_device.GetConfig(2).substr(36), strMain.substr(36, nBlock - 36));
    }
    QVNET_NET_CFG config{};
    m_device.SetConfig(2, strMain.substr(0, 95));
    EXPECT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0x80000024);
    EXPECT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0x80000038);
}

TEST_F(NetworkConfigTest, RefusesWhatCannotBeWritten) {
    QVNET_NET_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    m_device.ForgetRequests();
    const auto refuses = [&](auto change) {
        QVNET_NET_CFG changed = config;
        change(changed);
        return Set(QVNET_CONFIG_NETWORK, -1, &changed, sizeof(changed)) == 0x80000007;
    };
    EXPECT_TRUE(refuses([](QVNET_NET_CFG& net) { std::strcpy(net.stHostD.szAddress, "host"); }));
    EXPECT_TRUE(refuses([](QVNET_NET_CFG& net) { std::strcpy(net.stInterface[0].szMask, "255.255"); }));
    EXPECT_TRUE(refuses([](QVNET_NET_CFG& net) { std::strcpy(net.stInterface[1].szMAC, "0::1"); }));
    EXPECT_TRUE(refuses([](QVNET_NET_CFG& net) { std::strcpy(net.stHostF.szName, "a&&b"); }));
    EXPECT_TRUE(refuses([](QVNET_NET_CFG& net) { std::strcpy(net.szHostGText, "a&&"); }));
    EXPECT_EQ(m_device.CountRequests(), 0U);
}

TEST_F(NetworkConfigTest, ListsMayEndWithASeparator) {
    const std::string strOne = "eth0::192.0.2.1::255.255.255.0::192.0.2.254::00:00:00:00:00:01::kept::Full::10Mbps";
    m_device.SetConfig(39, strOne + "&&", 0);
    m_device.SetConfig(35, "eth1::0&&");
    ChangeConfig([](QVNET_NET_CFG& config) {
        EXPECT_EQ(config.stInterface[1].byMode, 0);
        config.stInterface[0].byFlags |= QVNET_NET_DHCP;
    });
    EXPECT_EQ(m_device.GetConfig(39, 0), strOne);
    EXPECT_EQ(m_device.GetConfig(35), "eth1::0&&eth0::1");
}

// A camera with one interface and none of the lists.
TEST_F(DeviceConfigTest, NetworkOfASimpleDevice) {
    m_device.SetConfig(2, MakePattern(88, 10));
    m_device.SetConfig(11, "");
    QVNET_NET_CFG config;
    ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_STREQ(config.stInterface[0].szIP, "34.35.36.37");
    EXPECT_EQ(config.stInterface[0].byMode, QVNET_NET_100_AUTO);
    EXPECT_EQ(config.stInterface[0].byDefault, 1);
    EXPECT_STREQ(config.stInterface[1].szIP, "");
    EXPECT_STREQ(config.stHostF.szName, "");

    SafeStrCopy(config.stInterface[0].szIP, std::string("192.0.2.9"));
    config.stInterface[0].szGateway[0] = '\0';
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(2), MakePattern(88, 10), {24, 25, 26, 27, 32, 33, 34, 35}));
    EXPECT_EQ(m_device.CountRequests(0xC1), 1U);

    const std::string strMain = m_device.GetConfig(2);
    config.stInterface[0].byValue = config.stInterface[1].byValue = 1;  // neither is the main interface
    SafeStrCopy(config.stInterface[0].szIP, "192.0.2.10");
    ASSERT_EQ(Set(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetConfig(2), strMain);

    // Devices that join their interfaces have another name for them.
    m_device.SetAnswer(0xA4, 26, "DHCP:1:RequestIP");
    m_device.SetConfig(35, "bond0::1");
    m_device.SetF5("DEVICE_ENABLE", R"({"szEn":["A","B","C","NET_CFG"],"dwEnMask":[1,1,1,128]})");
    for (const int nMode : {0, 1, 2}) {
        m_device.SetF5("NET_CARD_MODE", "{\"nMode\":" + std::to_string(nMode) + "}");
        ASSERT_EQ(Get(QVNET_CONFIG_NETWORK, -1, &config, sizeof(config)), 0U);
        EXPECT_EQ((config.stInterface[0].byFlags & QVNET_NET_DHCP) != 0, nMode != 0);
    }
}

TEST_F(DeviceConfigTest, KeepsValuesThatTheGetHasMissed) {
    m_device.SetConfig(2, MakePattern(88));
    m_device.SetConfig(120, MakePattern(8));
    QVNET_CFG_34 config;
    m_device.Disturb({0xA3, 120}, {.refusal = 1});
    ASSERT_EQ(Get(QVNET_CONFIG_34, -1, &config, sizeof(config)), 0U);
    m_device.StopDisturbing();
    ASSERT_EQ(Set(QVNET_CONFIG_34, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetConfig(120), MakePattern(8));
    config.dwExtra2 = 9;
    ASSERT_EQ(Set(QVNET_CONFIG_34, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetConfig(120), MakePattern(4) + std::string("\x09\0\0\0", 4));

    ASSERT_EQ(Get(QVNET_CONFIG_34, -1, &config, sizeof(config)), 0U);
    config.dwExtra1 = 0;
    ASSERT_EQ(Set(QVNET_CONFIG_34, -1, &config, sizeof(config)), 0U);
    EXPECT_EQ(m_device.GetConfig(120), std::string("\0\0\0\0\x09\0\0\0", 8));
}

// --- What is set by hand

TEST_F(DeviceConfigTest, SetsTheClock) {
    const DateTime written{2031, 2, 3, 4, 5, 6};
    EXPECT_EQ(QVNET_SetupDeviceTime(m_lLoginID, &written), 1);
    DateTime read{};
    EXPECT_EQ(QVNET_QueryDeviceTime(m_lLoginID, &read, 20000), 1);
    EXPECT_EQ(std::memcmp(&read, &written, sizeof(read)), 0);
    m_device.Disturb(0x24, {.refusal = 2});
    EXPECT_EQ(QVNET_QueryDeviceTime(m_lLoginID, &read, 20000), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000019);
    EXPECT_EQ(QVNET_SetupDeviceTime(m_lLoginID, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007);
}

TEST_F(DeviceConfigTest, PutsLinesOnThePicture) {
    ChannelOsdString lines{};
    lines.dwEnable = 3;
    lines.dwAttribute[1] = 0x107;
    lines.dwAttribute[2] = 9;
    std::memcpy(lines.szLine[1], "a line that is full ", 20);
    ASSERT_EQ(QVNET_SetupChannelOsdString(m_lLoginID, 31, &lines, sizeof(lines)), 1);
    m_device.WaitFor(0x61, 6);
    const std::vector<CDeviceRequest> requests = m_device.GetRequests(0x61);
    const auto fieldsOf = [](const CDeviceRequest& request) {
        return std::vector<int>{request.Get8(8), request.Get8(12), request.Get8(16), request.Get8(20),
                                request.Get8(24)};
    };
    EXPECT_THAT(fieldsOf(requests[1]), testing::ElementsAre(1, 1, 31, 1, 7));
    EXPECT_EQ(requests[1].GetBody(), "a line that is full ");
    EXPECT_THAT(fieldsOf(requests[2]), testing::ElementsAre(1, 2, 31, 0, 0));
    EXPECT_EQ(requests[2].GetBody(), "");
    EXPECT_EQ(QVNET_SetupChannelOsdString(m_lLoginID, 32, &lines, sizeof(lines)), 0);
    EXPECT_EQ(QVNET_SetupChannelOsdString(m_lLoginID, 0, &lines, sizeof(lines) - 1), 0);
    EXPECT_EQ(QVNET_SetMaxFlux(m_lLoginID, 1), 0);
}

TEST_F(DeviceConfigTest, MovesCameras) {
    const auto sent = [this](size_t nRequest) {
        const CDeviceRequest request = m_device.WaitFor(0x12, nRequest);
        return std::vector<uint32_t>{request.Get8(8),   request.Get8(9),   request.Get8(10),
                                     request.Get8(11),  request.Get8(12),  request.Get8(16),
                                     request.Get32(20), request.Get32(24), request.Get32(28)};
    };
    EXPECT_EQ(QVNET_PTZControl(m_lLoginID, 3, 10, 5, 0), 1);
    EXPECT_THAT(sent(1), testing::ElementsAre(0, 3, 16, 5, 5, 5, 0, 0, 0));
    EXPECT_EQ(QVNET_QVPTZControlEx(m_lLoginID, 0, 14, 0x101, 2, 3, 7), 1);
    EXPECT_THAT(sent(2), testing::ElementsAre(1, 0, 14, 1, 2, 3, 0, 0, 0));
    EXPECT_EQ(QVNET_QVPTZControlEx(m_lLoginID, 0, 51, 0x101, 2, 3, 0), 1);
    EXPECT_THAT(sent(3), testing::ElementsAre(0, 0, 51, 0, 0, 0, 0x101, 2, 3));
    EXPECT_EQ(QVNET_QVPTZControl(m_lLoginID, 4, 1, 1, 1, 1, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007);
    EXPECT_EQ(QVNET_QVPTZControl(m_lLoginID, 0, 128, 1, 1, 1, 0), 0);
    EXPECT_EQ(QVNET_QVPTZControl(m_lLoginID + 1, 0, 1, 1, 1, 1, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004);
}

TEST_F(DeviceConfigTest, ACameraStandsStillAfterAReconnection) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    EXPECT_EQ(QVNET_PTZControl(m_lLoginID, 0, 0, 5, 0), 1);
    m_device.WaitFor(0x12, 3);
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    m_device.ForgetRequests();
    std::this_thread::sleep_for(100ms);  // in which a move is repeated some times
    EXPECT_EQ(m_device.CountRequests(0x12), 0U);
}

TEST_F(DeviceConfigTest, ReadsAndSetsAlarmInputsAndOutputs) {
    m_device.On(0x1B, [](const CDeviceRequest&) { return CDeviceFrame(0x1B); });
    const auto statesOf = [this](int nCommand) { return m_device.GetRequests(nCommand).back().GetHeader(12, 20); };
    const std::string strNone(20, '\2');

    const AlarmIoState inputs[] = {{0, 1}, {2, 0x100}};
    EXPECT_EQ(QVNET_IOControl(m_lLoginID, QVNET_IO_ALARM_INPUT, inputs, sizeof(inputs)), 1);
    EXPECT_EQ(statesOf(0x23), std::string("\1\2\0", 3) + strNone.substr(3));
    m_device.On(0x23, [](const CDeviceRequest& request) {
        return CDeviceFrame(0xE3).Set8(8, request.Get8(8)).SetHeader(12, std::string("\0\1\1\2\1\3", 6));
    });
    AlarmIoState read[4]{};
    read[2].wIndex = 77;
    uint32_t nCount = 0;
    EXPECT_EQ(QVNET_QueryIOControlState(m_lLoginID, QVNET_IO_ALARM_INPUT, read, 11, &nCount, 20000), 1);
    EXPECT_EQ(nCount, 3U);
    EXPECT_EQ(read[1].wIndex, 1);
    EXPECT_EQ(read[1].wState, 1);
    EXPECT_EQ(read[2].wIndex, 77);

    AlarmOutputControl outputs[3]{};
    EXPECT_EQ(QVNET_QueryIOControlState(m_lLoginID, QVNET_IO_OUTPUT_CONTROL, outputs, sizeof(outputs), &nCount, 0), 1);
    EXPECT_EQ(nCount, 2U);  // of the device
    EXPECT_EQ(outputs[0].wState, 1);
    EXPECT_EQ(outputs[1].wState, 2);
    EXPECT_EQ(QVNET_IOControl(m_lLoginID, QVNET_IO_OUTPUT_CONTROL, &outputs[1], sizeof(outputs[1])), 1);
    EXPECT_EQ(statesOf(0x23).substr(0, 6), std::string("\0\1\1\2\1\3", 6));

    const AlarmOutputAction actions[] = {{4, 1, 1, 0}, {5, 20, 1, 0}, {6, 1, 1, 0}};
    EXPECT_EQ(QVNET_IOControl(m_lLoginID, QVNET_IO_OUTPUT_ACTION, actions, sizeof(actions)), 1);
    EXPECT_EQ(m_device.CountRequests(0x1B), 1U);
    EXPECT_EQ(m_device.GetRequests(0x1B).back().Get8(8), 5);
    EXPECT_EQ(statesOf(0x1B), "\2\1" + strNone.substr(2));

    const AlarmIoState wrong[] = {{1, 1}, {20, 1}};
    EXPECT_EQ(QVNET_IOControl(m_lLoginID, QVNET_IO_ALARM_OUTPUT, wrong, sizeof(wrong)), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007);
    EXPECT_EQ(QVNET_IOControl(m_lLoginID, QVNET_IO_OUTPUT_SWITCH, wrong, sizeof(wrong)), 1);
    EXPECT_EQ(m_device.GetRequests(0x1B).back().Get8(8), 101);
    EXPECT_EQ(QVNET_IOControl(m_lLoginID, 4, wrong, sizeof(wrong)), 1);
    EXPECT_EQ(m_device.CountRequests(0x1B), 2U);
    EXPECT_EQ(QVNET_QueryIOControlState(m_lLoginID, 3, nullptr, 0, &nCount, 0), 0);
}

TEST_F(DeviceConfigTest, SetsNoInputsAndOutputsThatTheDeviceSaysItHasNot) {
    for (const bool bTold : {true, false}) {
        CSimulatedDevice device({.nAlarmInputs = 0, .nAlarmOutputs = 0});
        device.On(0x1B, [](const CDeviceRequest&) { return CDeviceFrame(0x1B); });
        if (!bTold) device.Disturb({0xA4, 1}, {.refusal = 1});
        const int32_t lLoginID = LogIn(device);
        const AlarmOutputControl second{1, 1, {}};  // which begins with an AlarmIoState
        for (const int32_t nType : {QVNET_IO_ALARM_INPUT, QVNET_IO_ALARM_OUTPUT, QVNET_IO_OUTPUT_CONTROL})
            EXPECT_EQ(QVNET_IOControl(lLoginID, nType, &second, sizeof(second)), bTold ? 0 : 1) << nType;
    }
}

TEST_F(DeviceConfigTest, TwoThreadsSwitchTwoOutputs) {
    auto pStates = std::make_shared<std::string>(20, '\0');
    m_device.On(0x23, [pStates](const CDeviceRequest& request) {
        if (request.Get8(8) == 6) *pStates = request.GetHeader(12, 20);
        return CDeviceFrame(0xE3).Set8(8, request.Get8(8)).SetHeader(12, *pStates);
    });
    const auto work = [&](uint16_t nOutput) {
        AlarmOutputControl output{};
        output.wIndex = nOutput;
        for (int i = 0; i < 100; ++i) {
            output.wState = static_cast<uint16_t>(i % 3);
            EXPECT_EQ(QVNET_IOControl(m_lLoginID, QVNET_IO_OUTPUT_CONTROL, &output, sizeof(output)), 1);
            AlarmOutputControl read[2]{};
            uint32_t nCount = 0;
            QVNET_QueryIOControlState(m_lLoginID, QVNET_IO_OUTPUT_CONTROL, read, sizeof(read), &nCount, 0);
            EXPECT_EQ(read[nOutput].wState, output.wState);
        }
    };
    std::thread other(work, uint16_t{0});
    work(1);
    other.join();
}

}  // namespace
