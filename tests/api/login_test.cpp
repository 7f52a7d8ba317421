// Logging in, in every way, and being refused for every reason.
#include "api/api_test.h"
#include "device/endpoint/sdk_device_info.h"
#include "framework/sdk_data_center.h"
#include "framework/service_event.h"
#include "runtime/callback_threads.h"
#include "runtime/library_log.h"
#include "simulator/alarm_source.h"
#include "transport/nat_service.h"

namespace {

using LoginTest = ApiTest;

std::string Text(const LoginErrorInfo& error) {
    return std::to_string(error.nCode) + " " + error.szText;
}

AX_OS::CRefPtr<CSDKDeviceInfo> GetRecord(int32_t lLoginID) {
    return CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(lLoginID);
}

// A login answer with this result.
CFrames Answer(uint8_t nResult, uint8_t nReason) {
    return CDeviceFrame(0xB0).Set8(8, nResult).Set8(9, nReason);
}

TEST_F(LoginTest, ByAddress) {
    struct Case {
        int32_t nKind;
        uint32_t nType;
        uint8_t nVersion;  // of the login frame
        size_t nAddressQueries;
    };
    for (const Case& way :
         {Case{0, 0, 6, 0}, Case{3, 1, 6, 1}, Case{4, 2, 6, 1}, Case{6, 3, 3, 0}, Case{99, 0, 6, 0}}) {
        SCOPED_TRACE(way.nKind);
        CSimulatedDevice device({.nDisks = 3});
        DeviceInfo info;
        int32_t nError = -1;
        const int32_t lLoginID =
            QVNET_LoginEx("localhost", device.GetPort(), "admin", "simulated", way.nKind, nullptr, &info, &nError);
        ASSERT_GT(lLoginID, 0) << nError;
        EXPECT_EQ(nError, QVNET_LOGIN_SUCCESS);
        EXPECT_STREQ(info.chSerialNumber, "SIM0000001");
        EXPECT_EQ(info.byChanNum, 4);
        EXPECT_EQ(info.byAlarmInNum, 4);
        EXPECT_EQ(info.byAlarmOutNum, 2);
        EXPECT_EQ(info.byDiskNum, 3);

        EXPECT_EQ(device.WaitFor(0xD2).GetVersion(), way.nVersion);
        EXPECT_EQ(device.CountRequests({0xA3, 2}), way.nAddressQueries);
        EXPECT_EQ(GetRecord(lLoginID)->GetTarget().nLoginType, way.nType);
        EXPECT_EQ(GetRecord(lLoginID)->GetMediaAddress(1).strAddress, way.nType == 1 ? "239.255.42.1" : "");
        EXPECT_EQ(GetRecord(lLoginID)->GetMediaAddress(3).nPort, way.nType == 2 ? 36666U : 0U);
        EXPECT_EQ(QVNET_Logout(lLoginID), 1);
        EXPECT_TRUE(GetRecord(lLoginID).IsNull());
        EXPECT_THAT(device.GetFaults(), testing::IsEmpty());
    }
}

TEST_F(LoginTest, WaitsAsLongAsCanBe) {
    NetworkParam param{};
    param.nWaitTime = 0xFFFFFFFF;
    QVNET_SetNetworkParam(&param);
    CSimulatedDevice device;
    int32_t nError = 0;
    const int32_t lLoginID =
        QVNET_LoginEx("127.0.0.1", device.GetPort(), "admin", "simulated", 0, nullptr, nullptr, &nError);
    ASSERT_GT(lLoginID, 0) << nError;
    DateTime time;
    EXPECT_EQ(QVNET_QueryDeviceTime(lLoginID, &time, 0), 1);
}

TEST_F(LoginTest, ByTheSerialOfADeviceThatHasRegistered) {
    for (const int32_t nKind : {8, 2}) {
        SCOPED_TRACE(nKind);
        const std::string strSerial = "DIALS" + std::to_string(nKind);
        CSimulatedDevice device({.strSerial = strSerial});
        const uint16_t nPort = FindFreePort();
        const int32_t lServerID = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
        ASSERT_GT(lServerID, 0);
        EXPECT_EQ(QVNET_ListenServer("127.0.0.1", nPort, 0, nullptr, nullptr), 0);

        int32_t nError = 0;
        const auto logIn = [&](const char* szSerial) {
            return QVNET_LoginEx("", 0, "admin", "simulated", nKind, szSerial, nullptr, &nError);
        };
        EXPECT_EQ(logIn("NOBODY"), 0);
        EXPECT_EQ(nError, QVNET_LOGIN_CONNECT_FAILED);
        EXPECT_EQ(QVNET_GetLastError(), 0x8000006CU);

        device.Register(nPort);
        const std::string strServer = "server " + std::to_string(lServerID);
        ASSERT_TRUE(m_events.AwaitEvent(strServer + " 1 127.0.0.1 " + strSerial));
        const int32_t lLoginID = logIn(strSerial.c_str());
        ASSERT_GT(lLoginID, 0) << nError;
        EXPECT_EQ(logIn(strSerial.c_str()), 0);
        EXPECT_EQ(nError, QVNET_LOGIN_ALREADY_LOGGED_IN);
        EXPECT_EQ(QVNET_GetLastError(), 0x80000067U);
        SetValue(device, 1, "here");
        EXPECT_EQ(AskValue(lLoginID, 1), "here");

        EXPECT_EQ(QVNET_StopListenServer(lServerID), 1);
        EXPECT_TRUE(m_events.Has(Event("lost", lLoginID, "0.0.0.0")));
        EXPECT_EQ(QVNET_StopListenServer(lServerID), 0);
        EXPECT_THAT(device.GetFaults(), testing::IsEmpty());
    }
}

// Devices that dial in, and the application that hears of them.
class DialledIn : public ApiTest {
  protected:
    DialledIn() : m_lServerID(QVNET_ListenServer("127.0.0.1", m_nPort, 0, CEvents::OnService, &m_events)) {
        EXPECT_GT(m_lServerID, 0);
    }
    std::string Told(int32_t nEvent) const {
        return "server " + std::to_string(m_lServerID) + " " + std::to_string(nEvent) + " 127.0.0.1 SIM0000001";
    }
    CLoginResult LogIn(const char* szPassword, uint32_t nWaitMs = 30000) const {
        LoginRequestV30 request = MakeLogin(m_device);
        request.nLoginType = QVNET_LOGIN_REGISTERED;
        SafeStrCopy(request.szAddress, m_device.GetSettings().strSerial);
        SafeStrCopy(request.szPassword, std::string(szPassword));
        return ::LogIn(request, nWaitMs);
    }

    const uint16_t m_nPort = FindFreePort();
    const int32_t m_lServerID;
    CSimulatedDevice m_device{{.nChannels = 2, .bQuick = false}};
};

TEST_F(DialledIn, ALoginThatFailsEndsTheDeviceAndTellsIt) {
    struct Case {
        const char* szPassword;
        uint32_t nWaitMs;
        uint32_t nError;
    };
    int nTimes = 0;
    for (const Case& wrong : {Case{"mistyped", 30000, QVNET_LOGIN_PASSWORD_WRONG}, Case{"", 50, QVNET_LOGIN_TIMEOUT}}) {
        ++nTimes;
        m_device.Register(m_nPort);
        ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT), nTimes));
        if (wrong.nError == QVNET_LOGIN_TIMEOUT) m_device.Disturb(0xD2, {.nCopies = 0});
        EXPECT_EQ(LogIn(wrong.szPassword, wrong.nWaitMs).error.nCode, wrong.nError);
        EXPECT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_DISCONNECT), nTimes));
        m_device.WaitForLinks(CDeviceLink::kMain, 0);
    }
    m_device.StopDisturbing();
    m_device.Register(m_nPort);
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT), 3));
    EXPECT_EQ(QVNET_Logout(LogIn("simulated").lLoginID), 1);
    m_device.WaitForLinks(CDeviceLink::kMain, 0);
    EXPECT_EQ(m_events.CountOf(Told(QVNET_SERVICE_DISCONNECT)), 2);  // a logout is no news
}

TEST_F(DialledIn, ADeviceThatDialsAgainIsTakenWhenItsOldLoginEnds) {
    Intervals().nOfflineHoldMs = 1000;
    const CLibraryLog log;
    m_device.Register(m_nPort);
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT)));
    int32_t lLoginID = LogIn("simulated").lLoginID;
    for (int i = 1; i <= 2; ++i) {
        ASSERT_GT(lLoginID, 0);
        m_device.DropLinks();
        m_device.Register(m_nPort);  // is lost again, too
        m_device.DropLinks();
        m_device.Register(m_nPort);
        // The two dial at once, and a further link must not overtake them.
        ASSERT_TRUE(log.AwaitLine("DeviceOffline", i));
        ASSERT_TRUE(log.AwaitLine("REPEAT", 2 * i));
        m_device.RegisterSub(m_nPort, 2, 0);
        ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT), i + 1));
        EXPECT_TRUE(m_events.Has(Event("lost", lLoginID)));
        lLoginID = LogIn("simulated").lLoginID;
        SetValue(m_device, 0, "again");
        EXPECT_EQ(AskValue(lLoginID, 0), "again");
        m_device.WaitForLinks(CDeviceLink::kMedia, 1);
    }
    EXPECT_EQ(m_events.CountOf(Told(QVNET_SERVICE_DISCONNECT)), 0);
}

TEST_F(DialledIn, TheReturnIsToldBehindTheLoss) {
    const CLibraryLog log;
    const auto pGoOn = std::make_shared<AX_OS::CSynchronize>();
    CCallbackThreads::Connections().Post(0, [this, pGoOn] {  // the callback of another login
        pGoOn->Wait(30000);
        m_events.Add("goes on");
    });
    m_device.Register(m_nPort);
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT)));
    EXPECT_FALSE(m_events.Has("goes on"));
    const int32_t lLoginID = LogIn("simulated").lLoginID;
    m_device.DropLinks();
    ASSERT_TRUE(log.AwaitLine("DelReverseDevice"));
    m_device.Register(m_nPort);
    AX_OS::SleepMs(200);
    EXPECT_EQ(m_events.CountOf(Told(QVNET_SERVICE_CONNECT)), 1);
    pGoOn->Signal();
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT), 2));
    EXPECT_TRUE(m_events.Has(Event("lost", lLoginID)));
}

TEST_F(DialledIn, AConnectionThatHasBeenReplacedIsntTold) {
    const CLibraryLog log;
    int nConnections = 0;
    for (const bool bTold : {false, true}) {  // before it ended
        const auto pGoOn = std::make_shared<AX_OS::CSynchronize>();
        const auto hold = [&] {
            CCallbackThreads::Events().Post(GetServiceKey(m_lServerID), [pGoOn] { pGoOn->Wait(30000); });
        };
        if (!bTold) hold();
        m_device.Register(m_nPort);
        ASSERT_TRUE(log.AwaitLine("Create device serial", ++nConnections));
        if (bTold) {
            ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT), 2));
            hold();
        }
        m_device.DropLinks();
        ASSERT_TRUE(log.AwaitLine("DelReverseDevice", nConnections));
        m_device.Register(m_nPort);
        ASSERT_TRUE(log.AwaitLine("Create device serial", ++nConnections));
        AX_OS::SleepMs(200);
        const int32_t lLoginID = LogIn("simulated").lLoginID;
        EXPECT_GT(lLoginID, 0);
        pGoOn->Signal();
        ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT), bTold ? 2 : 1));
        AX_OS::SleepMs(200);
        EXPECT_EQ(m_events.CountOf(Told(QVNET_SERVICE_CONNECT)), bTold ? 2 : 1);
        EXPECT_EQ(m_events.CountOf(Told(QVNET_SERVICE_DISCONNECT)), 0);
        QVNET_Logout(lLoginID);
        m_device.DropLinks();
        ASSERT_TRUE(log.AwaitLine("DelReverseDevice", nConnections));
    }
}

TEST_F(DialledIn, AFailedLoginToAReturnThatWasntToldEndsTheDevice) {
    const CLibraryLog log;
    const auto pGoOn = std::make_shared<AX_OS::CSynchronize>();
    const auto hold = [&](std::function<void()> wait) {
        CCallbackThreads::Events().Post(GetServiceKey(m_lServerID), std::move(wait));
    };
    m_device.Register(m_nPort);
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT)));
    hold([this] { m_device.WaitFor(0xD2); });  // until somebody logs in
    m_device.DropLinks();
    ASSERT_TRUE(log.AwaitLine("DelReverseDevice"));
    hold([pGoOn] { pGoOn->Wait(30000); });
    m_device.Register(m_nPort);
    ASSERT_TRUE(log.AwaitLine("Create device serial", 2));
    AX_OS::SleepMs(200);
    m_device.Disturb(0xD2, {.nCopies = 0});
    EXPECT_EQ(LogIn("", 500).error.nCode, QVNET_LOGIN_TIMEOUT);
    pGoOn->Signal();
    EXPECT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_DISCONNECT)));
}

TEST_F(DialledIn, AMoveToAnotherServerIsToldAtBoth) {
    const CLibraryLog log;
    const uint16_t nPort = FindFreePort();
    const int32_t lOther = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
    m_device.Register(m_nPort);
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT)));
    for (const int32_t lServerID : {m_lServerID, lOther})  // until somebody logs in
        CCallbackThreads::Events().Post(GetServiceKey(lServerID), [this] { m_device.WaitFor(0xD2); });
    m_device.DropLinks();
    ASSERT_TRUE(log.AwaitLine("DelReverseDevice"));
    m_device.Register(nPort);
    ASSERT_TRUE(log.AwaitLine("Create device serial", 2));
    AX_OS::SleepMs(200);
    EXPECT_GT(LogIn("simulated").lLoginID, 0);
    EXPECT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_DISCONNECT)));
    EXPECT_TRUE(m_events.AwaitEvent("server " + std::to_string(lOther) + " 1 127.0.0.1 SIM0000001"));
}

TEST_F(DialledIn, AStopTellsTheEndOfThoseThatWereTold) {
    const CLibraryLog log;
    const std::string strGone = "server " + std::to_string(m_lServerID) + " -1 0.0.0.0 ";
    m_device.Register(m_nPort);
    ASSERT_TRUE(m_events.AwaitEvent(Told(QVNET_SERVICE_CONNECT)));
    CCallbackThreads::Events().Post(GetServiceKey(m_lServerID), [this] {
        Await([this] { return !CSDKDataCenter::GetInstance().GetListenServer(m_lServerID); });
    });
    m_device.DropLinks();
    ASSERT_TRUE(log.AwaitLine("DelReverseDevice"));
    m_device.Register(m_nPort);
    CSimulatedDevice untold({.strSerial = "UNTOLD"});
    untold.Register(m_nPort);
    ASSERT_TRUE(log.AwaitLine("Create device serial", 3));
    EXPECT_EQ(QVNET_StopListenServer(m_lServerID), 1);
    EXPECT_EQ(m_events.CountOf(strGone + "SIM0000001"), 1);
    EXPECT_EQ(m_events.CountOf(strGone + "UNTOLD"), 0);
}

TEST(LoginBySerial, AsksTheNatService) {
    const CNatSeconds seconds(100);
    CNatService service;
    ASSERT_EQ(QVNET_InitEx(nullptr, nullptr, service.GetAddress(), service.GetPort()), 1) << QVNET_GetLastError();
    CSimulatedDevice device({.strUser = "vortal"});
    CWQNat registered;  // the device's own client, at the address where it takes logins
    ASSERT_EQ(registered.wq_nat_init(service.GetAddress(), service.GetPort(), "SIM0000001", device.GetPort(), {}), 1);
    ASSERT_TRUE(Await([&] { return service.FindClient("SIM0000001").nPort == device.GetPort(); }));

    LoginRequestV30 request = MakeLogin(device);
    SafeStrCopy(request.szAddress, device.GetSettings().strSerial);
    SafeStrCopy(request.szUserName, std::string("nobody"));
    for (const int32_t nType : {QVNET_LOGIN_SERIAL, QVNET_LOGIN_SERIAL_OLD}) {
        request.nLoginType = nType;
        const CLoginResult result = LogIn(request, 1);
        EXPECT_GT(result.lLoginID, 0) << Text(result.error);
        QVNET_Logout(result.lLoginID);
    }
    EXPECT_THAT(device.GetFaults(), testing::IsEmpty());
    QVNET_Cleanup();
}

TEST_F(LoginTest, RefusesWhatCantBeTried) {
    const CSimulatedDevice device;
    struct Case {
        int32_t nType;
        const char* szAddress;
        const char* szUser;
        uint32_t nLastError;
        const char* szError;
    };
    const std::string strNoHost(64, 'a');  // a host's name is shorter
    for (const Case& wrong : {
             Case{0, "", "admin", 0x80000007, "10 PARAMETER ERROR"},
             Case{0, "127.0.0.1", "", 0x80000007, "10 PARAMETER ERROR"},
             Case{5, "127.0.0.1", "admin", 0x80000007, "10 PARAMETER ERROR"},
             Case{0, strNoHost.c_str(), "admin", 0x80000007, "11 IP OR DOMAIN NAME ERROR"},
             Case{12, "SIM-1", "", 0x80000007, "12 SERIAL WRONG"},
             Case{14, "1234567G", "admin", 0x80000007, "12 SERIAL WRONG"},
             Case{14, "SIM0000001", "admin", 0x8000006C, "9 CONNECT FAILED"},
         }) {
        LoginRequestV30 request = MakeLogin(device);
        request.nLoginType = wrong.nType;
        SafeStrCopy(request.szAddress, std::string(wrong.szAddress));
        SafeStrCopy(request.szUserName, std::string(wrong.szUser));
        const CLoginResult result = LogIn(request);
        EXPECT_EQ(result.lLoginID, 0);
        EXPECT_EQ(result.nLastError, wrong.nLastError) << wrong.szError;
        EXPECT_EQ(Text(result.error), wrong.szError);
    }
    LoginErrorInfo error;
    EXPECT_EQ(QVNET_Login_V30(nullptr, &error, nullptr, 0), 0);
    EXPECT_EQ(Text(error), "10 PARAMETER ERROR");
    EXPECT_EQ(device.CountRequests(), 0U);
}

TEST_F(LoginTest, TellsWhyTheDeviceRefuses) {
    struct Case {
        uint8_t nResult;
        uint8_t nReason;
        uint32_t nLastError;
        const char* szError;
    };
    for (const Case& refusal : {
             Case{1, 0, 0x80000064, "1 PASSWORD WRONG"},
             Case{1, 1, 0x80000065, "2 NO SUCH USER"},
             Case{1, 3, 0x80000067, "4 USER ALREADY LOGINED"},
             Case{1, 4, 0x80000068, "5 ACCOUT LOCKED"},
             Case{1, 5, 0x80000069, "6 USER IS IN BLACKLIST"},
             Case{1, 6, 0x8000006A, "7 DEVICE IS BUSY"},
             Case{1, 7, 0xFFFFFFFF, "13 UNKNOWN ERROR"},
             Case{1, 8, 0x8000006D, "8 SUBCONNECT FAILED"},
             Case{3, 0, 0x80000067, "4 USER ALREADY LOGINED"},
             Case{9, 0, 0xFFFFFFFF, "13 UNKNOWN ERROR"},
         }) {
        CSimulatedDevice device;
        device.On(0xD2, [&](const CDeviceRequest&) { return Answer(refusal.nResult, refusal.nReason); });
        const CLoginResult result = LogIn(MakeLogin(device));
        EXPECT_EQ(result.lLoginID, 0);
        EXPECT_EQ(result.nLastError, refusal.nLastError) << refusal.szError;
        EXPECT_EQ(Text(result.error), refusal.szError);
        EXPECT_EQ(result.error.nRemainingAttempts, -1);
        EXPECT_EQ(result.error.nLockTime, -1);
    }
}

TEST_F(LoginTest, CountsAttempts) {
    CSimulatedDevice device({.nAttempts = 2, .nLockTime = 30});
    LoginRequestV30 request = MakeLogin(device);
    SafeStrCopy(request.szPassword, std::string("wrong"));
    CLoginResult result = LogIn(request);
    EXPECT_EQ(Text(result.error), "1 PASSWORD WRONG");
    EXPECT_EQ(result.error.nRemainingAttempts, 1);
    EXPECT_EQ(result.error.nLockTime, -1);
    LogIn(request);
    result = LogIn(request);
    EXPECT_EQ(Text(result.error), "5 ACCOUT LOCKED");
    EXPECT_EQ(result.error.nRemainingAttempts, -1);
    EXPECT_EQ(result.error.nLockTime, 30);
}

TEST_F(LoginTest, GivesUpOnASilentDevice) {
    CSimulatedDevice device;
    device.Disturb(0xD2, {.nCopies = 0});
    const CLoginResult result = LogIn(MakeLogin(device), 50);
    EXPECT_EQ(result.lLoginID, 0);
    EXPECT_EQ(result.nLastError, 0x80000066U);
    EXPECT_EQ(Text(result.error), "3 TIMEOUT");
    device.WaitForLinks(CDeviceLink::kNew, 0);

    device.GoOffline();
    const CLoginResult refused = LogIn(MakeLogin(device));
    EXPECT_EQ(refused.nLastError, 0x8000006CU);
    EXPECT_EQ(Text(refused.error), "9 CONNECT FAILED");
    EXPECT_THAT(CSDKDataCenterEx::GetInstance().GetLoginIDs(), testing::IsEmpty());
}

TEST_F(LoginTest, SendsTheOption) {
    const auto getCommand = [](uint32_t nOption) {
        const CSimulatedDevice device;
        LoginRequestV30 request = MakeLogin(device);
        request.dwOption = nOption;
        QVNET_Logout(LogIn(request).lLoginID);
        const std::vector<CDeviceRequest> requests = device.GetRequests(CAsked::Anything());
        const auto login = std::ranges::find_if(  // a heartbeat may come first
            requests, [](const CDeviceRequest& other) { return other.GetCommand() != 0xA1; });
        return login == requests.end() ? 0 : int{login->GetCommand()};
    };
    EXPECT_EQ(getCommand(0), 0xD2);
    EXPECT_EQ(getCommand(0x1D5), 0xD5);
    SDKSwitchInfo switches{};
    switches.dwLoginOption = 0xD6;
    QVNET_SDKSwitch(&switches);
    EXPECT_EQ(getCommand(0), 0xD6);
}

// --- What the device tells of itself

TEST_F(LoginTest, AsksAnF6DeviceWhatItIs) {
    const CSimulatedDevice device(
        {.nType = 60, .nChannels = 16, .nDisks = 2, .features = {{"JSONF6", 1}, {"CHANNEL", 0x80010}, {"RC_DOWN", 1}}});
    const CLoginResult result = LogIn(MakeLogin(device));
    ASSERT_GT(result.lLoginID, 0) << Text(result.error);
    EXPECT_EQ(result.error.nCode, 0U);
    EXPECT_STREQ(result.error.szText, "SUCCESS");
    const DeviceInfoV30& info = result.info;
    EXPECT_EQ(info.dwDevType, 60U);
    EXPECT_STREQ(info.szDevType, "Simulated device");
    EXPECT_STREQ(info.szModel, "Simulated device");
    EXPECT_STREQ(info.szSerialNumber, "SIM0000001");
    EXPECT_STREQ(info.szSystemText37, "Simulated device");
    EXPECT_EQ(info.dwChanNum, 16U);
    EXPECT_EQ(info.dwDiskNum, 2U);
    EXPECT_EQ(info.dwAttr3, 16U);
    EXPECT_EQ(info.dwVideoStandard, 1U);
    EXPECT_STREQ(info.szLanguage, "English");
    EXPECT_STREQ(info.szProcessInfo, "simulated");
    EXPECT_STREQ(info.szSoftwareVersion, "1.0.0001.2.T");
    EXPECT_STREQ(info.szBuildDate, "2024-03-05");
    EXPECT_STREQ(info.szWebVersion, "3.2.1");
    EXPECT_STREQ(info.szWebBuildDate, "2024-03-04");
    EXPECT_STREQ(info.szHardwareVersion, "1.02");
    EXPECT_STREQ(info.stEnable.szEn[0], "CHANNEL");
    EXPECT_EQ(info.stF6Caps.nSupport, 1);
    EXPECT_EQ(info.stF6Caps.byGroup[6], 1);

    const auto record = GetRecord(result.lLoginID);
    EXPECT_EQ(record->GetInfo(kInfoManyPlaybacks), 1U);
    EXPECT_EQ(record->GetInfo(kInfoChannelFeature), 2U);
    EXPECT_EQ(record->GetInfo(kInfoReconnectDownload), 1U);
    EXPECT_EQ(record->GetInfo(kInfoNewFileSystem), 0U);
    EXPECT_EQ(record->GetF6Caps()[6], 1);
    EXPECT_THAT(device.GetFaults(), testing::IsEmpty());
}

// It may have been busy during the login. No answer isn't a no.
TEST_F(LoginTest, AsksASilentDeviceForF6OnceMore) {
    const uint32_t nUsualWait = Intervals().nFeatureWaitMs;
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const F6_ALARM_SUBSCRIBE all{};
    for (const char* const szQuestion : {"DEVICE_ENABLE", "Global.getCaps"}) {
        SCOPED_TRACE(szQuestion);
        CSimulatedDevice device;
        const CAlarmSource alarms(device);
        device.Disturb(szQuestion, {.nCopies = 0});
        Intervals().nFeatureWaitMs = 300;
        const int32_t lLoginID = LogIn(device);
        const int32_t lView = QVNET_RealPlay(lLoginID, 0, nullptr);
        EXPECT_GT(lView, 0);
        EXPECT_EQ(device.CountRequests(szQuestion), 1U);  // pictures don't need to know
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(QVNET_F6_ListenAlarm(lLoginID, &all), 0);
            EXPECT_EQ(QVNET_GetLastError(), 0x8000004FU);
            EXPECT_EQ(device.CountRequests(szQuestion), 2U);
        }
        device.StopDisturbing();
        Intervals().nFeatureWaitMs = nUsualWait;
        EXPECT_EQ(QVNET_F6_ListenAlarm(lLoginID, &all), 0);
        device.DropLinks();
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
        EXPECT_EQ(QVNET_F6_ListenAlarm(lLoginID, &all), 1) << std::hex << QVNET_GetLastError();
        EXPECT_EQ(device.CountRequests(szQuestion), 3U);
        EXPECT_EQ(QVNET_Logout(lLoginID), 1);
    }
}

// It may be starting, and a program that needs F6 tries again at once.
TEST_F(LoginTest, AsksADeviceThatRefusesToTellItsF6AgainAfterAPause) {
    const uint32_t nUsualPause = Intervals().nF6PauseMs;
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const F6_ALARM_SUBSCRIBE all{};
    for (const char* const szQuestion : {"DEVICE_ENABLE", "Global.getCaps"}) {
        SCOPED_TRACE(szQuestion);
        CSimulatedDevice device;
        const CAlarmSource alarms(device);
        device.Disturb(szQuestion, {.refusal = -1});
        const int32_t lLoginID = LogIn(device);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(QVNET_F6_ListenAlarm(lLoginID, &all), 0);
        EXPECT_EQ(device.CountRequests(szQuestion), 2U);
        Intervals().nF6PauseMs = 0;
        device.DropLinks();
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
        EXPECT_EQ(QVNET_F6_ListenAlarm(lLoginID, &all), 0);
        device.StopDisturbing();
        EXPECT_EQ(QVNET_F6_ListenAlarm(lLoginID, &all), 1) << std::hex << QVNET_GetLastError();
        EXPECT_EQ(device.CountRequests(szQuestion), 4U);
        EXPECT_EQ(QVNET_Logout(lLoginID), 1);
        Intervals().nF6PauseMs = nUsualPause;
    }
}

// What a login doesn't learn stays unknown until the next one.
TEST_F(LoginTest, AsksABusyDeviceOnceMoreForItsAlarmInputs) {
    CSimulatedDevice device;
    device.Disturb({0xA4, 1}, {.delay = 600ms});  // over a slow link
    device.Disturb({0xA4, 1}, {.nCopies = 0}, 1);
    EXPECT_EQ(LogIn(MakeLogin(device)).info.dwAlarmInNum, device.GetSettings().nAlarmInputs);
}

// The login goes on without it. Here the device goes once more when it is asked again.
TEST_F(LoginTest, AsksADeviceThatWentAwayForItsAlarmInputsWhenItIsBack) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const uint32_t nUsualWait = Intervals().nFeatureWaitMs;
    Intervals().nFeatureWaitMs = 100;
    CSimulatedDevice device;
    device.Disturb({0xA4, 1}, {.dropAfter = 0}, 2);
    const int32_t lLoginID = LogIn(device);
    Intervals().nFeatureWaitMs = nUsualWait;
    const auto record = GetRecord(lLoginID);
    EXPECT_TRUE(Await([&] { return record->GetInfo(kInfoAlarmInputs) == device.GetSettings().nAlarmInputs; }));
}

// The first time that it is back it says nothing at all.
TEST_F(LoginTest, AsksADeviceThatHasDroppedTheQuestionForItsAlarmInputsWhenItIsBack) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    CSimulatedDevice device({.features = {}});
    device.Disturb({0xA4, 1}, {.nCopies = 0}, 2);
    const int32_t lLoginID = LogIn(device);
    device.Disturb(0xA4, {.nCopies = 0}, 3);
    for (const int nTimes : {1, 2}) {
        device.DropLinks();
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID), nTimes));
    }
    EXPECT_EQ(GetRecord(lLoginID)->GetInfo(kInfoAlarmInputs), device.GetSettings().nAlarmInputs);
}

// The question itself may be why the device goes.
TEST_F(LoginTest, DoesNotAskForAlarmInputsForEver) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const uint32_t nUsualWait = Intervals().nFeatureWaitMs;
    Intervals().nFeatureWaitMs = 100;
    CSimulatedDevice device({.features = {}});
    device.Disturb({0xA4, 1}, {.dropAfter = 0});
    const int32_t lLoginID = LogIn(device);
    device.ForgetRequests();
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID), 4));
    EXPECT_EQ(device.CountRequests({0xA4, 1}), 3U);
    Intervals().nFeatureWaitMs = nUsualWait;
}

TEST_F(LoginTest, AsksAnOldDeviceNoF6Questions) {
    const CSimulatedDevice device({.nChannels = 1, .features = {}});
    const CLoginResult result = LogIn(MakeLogin(device));
    ASSERT_GT(result.lLoginID, 0);
    EXPECT_EQ(result.nLastError, 0U);  // what the device can't tell is no failure
    EXPECT_EQ(device.CountRequests(0xF6), 0U);
    EXPECT_EQ(result.info.stF6Caps.nSupport, 0);
    EXPECT_STREQ(result.info.szBuildDate, "2024-03-05");
    EXPECT_STREQ(result.info.szSoftwareVersion, "1.0.0001.2.T");
}

// The version is written from its numbers when the device doesn't name it.
TEST_F(LoginTest, PutsTheVersionTogether) {
    for (const uint8_t nChannels : {1, 4}) {
        CSimulatedDevice device({.nChannels = nChannels});
        device.SetF6("magicBox.getProductDefinition",
                     R"({"definition":{"MajorVersion":2,"MinorVersion":1,"OEMVersion":3,"Revision":4,)"
                     R"("TypeVersion":"R"}})");
        device.Disturb("magicBox.getSoftwareVersion", {.refusal = -1});
        const CLoginResult result = LogIn(MakeLogin(device));
        EXPECT_STREQ(result.info.szSoftwareVersion, nChannels == 1 ? "2.1.0003.4.R" : "2.1.3.4.R");
        // The record is the same without the information.
        const LoginRequestV30 request = MakeLogin(device);
        const int32_t lLoginID = QVNET_Login_V30(&request, nullptr, nullptr, 0);
        ASSERT_GT(lLoginID, 0);
        EXPECT_EQ(GetRecord(lLoginID)->GetInfo(kInfoSoftwareVersion), result.info.szSoftwareVersion);
    }
}

TEST_F(LoginTest, KeepsTheVersionOfADeviceWithoutAProductDefinition) {
    CSimulatedDevice device;
    device.SetF6("magicBox.getSoftwareVersion", R"({"version":{"Version":"3.4","WebVersion":"5.6"}})");
    device.Disturb("magicBox.getProductDefinition", {.refusal = -1});
    const CLoginResult result = LogIn(MakeLogin(device));
    EXPECT_STREQ(result.info.szSoftwareVersion, "3.4");
    EXPECT_STREQ(result.info.szWebVersion, "5.6");
}

TEST_F(LoginTest, CountsDisksOnlyInAKnownAnswer) {
    const auto countDisks = [](uint32_t nCount, size_t nSize) {
        CSimulatedDevice device({.features = {}});
        std::string strDisks(nSize, '\0');
        std::memcpy(strDisks.data(), &nCount, sizeof(nCount));
        device.SetAnswer(0xA4, 2, strDisks);
        return LogIn(MakeLogin(device)).info.dwDiskNum;
    };
    EXPECT_EQ(countDisks(2, 240), 2U);
    EXPECT_EQ(countDisks(2, 384), 2U);
    EXPECT_EQ(countDisks(2, 300), 0U);
    EXPECT_EQ(countDisks(129, 144 + 129 * 48), 0U);
}

// --- Asking a server for a device

TEST_F(LoginTest, FindsADeviceThroughAResolveServer) {
    CSimulatedDevice server;
    std::string strAnswer(164, '\0');
    strAnswer.replace(128, 10, "192.0.2.77");
    server.On(0x81, [&](const CDeviceRequest& request) {
        EXPECT_EQ(request.Get8(8), 50);
        EXPECT_EQ(request.GetBody(), "camera");
        return CDeviceFrame(0x82, strAnswer);
    });
    char szAddress[36];
    const auto ask = [&](uint16_t nPort) {
        return QVNET_GetDVRIPByResolveSvr("127.0.0.1", nPort, "camera!", 6, nullptr, 0, szAddress);
    };
    ASSERT_EQ(ask(server.GetPort()), 1) << std::hex << QVNET_GetLastError();
    EXPECT_STREQ(szAddress, "192.0.2.77");
    strAnswer.resize(163);
    EXPECT_EQ(ask(server.GetPort()), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000015U);
    server.GoOffline();
    EXPECT_EQ(ask(server.GetPort()), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0xFFFFFFFFU);
}

}  // namespace
