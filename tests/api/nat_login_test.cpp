// A device behind a NAT router: logins travel over links of the NAT-traversal service.
#include <array>
#include <memory>
#include <thread>

#include "api/live_test.h"
#include "api/transfer_test.h"
#include "simulator/upload_desk.h"
#include "transport/nat_service.h"

namespace {

// One link on the device's side: what comes on it goes to the device's port, and back.
class CNatDoor {
  public:
    CNatDoor(CWQNat& nat, int32_t nLink, uint16_t nPort) : m_socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in device{};
        device.sin_family = AF_INET;
        device.sin_port = htons(nPort);
        device.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        EXPECT_EQ(connect(m_socket.Get(), reinterpret_cast<const sockaddr*>(&device), sizeof(device)), 0);
        m_thread = std::thread([this, &nat, nLink] {
            uint8_t buffer[16384];
            for (ssize_t n; (n = recv(m_socket.Get(), buffer, sizeof(buffer), 0)) > 0;)
                nat.wq_nat_send(nLink, {buffer, static_cast<size_t>(n)}, true);
            nat.wq_nat_close(nLink);
        });
    }
    ~CNatDoor() {
        shutdown(m_socket.Get(), SHUT_RDWR);
        m_thread.join();
    }
    void Write(std::span<const uint8_t> data) const {
        for (ssize_t n; !data.empty(); data = data.subspan(static_cast<size_t>(n))) {
            n = send(m_socket.Get(), data.data(), data.size(), MSG_NOSIGNAL);
            if (n <= 0) return;
        }
    }

  private:
    const CFileDescriptor m_socket;
    std::thread m_thread;
};

// Registers a device with the service, and takes the links to it. Nobody reaches the device's port otherwise.
class CNatRouter {
  public:
    CNatRouter(const CNatService& service, const CSimulatedDevice& device) {
        const uint16_t nPort = device.GetPort();
        const CWQCallbacks callbacks{
            .onConnected =
                [this, nPort](int32_t nLink) {
                    GetDoor(nLink).reset();
                    GetDoor(nLink) = std::make_unique<CNatDoor>(m_nat, nLink, nPort);
                },
            .onDisconnected = [this](int32_t nLink, int32_t) { GetDoor(nLink).reset(); },
            .onData = [this](int32_t nLink, std::span<const uint8_t> data) { GetDoor(nLink)->Write(data); }};
        const char* const szSerial = device.GetSettings().strSerial.c_str();
        EXPECT_EQ(m_nat.wq_nat_init(service.GetAddress(), service.GetPort(), szSerial, 0, callbacks), 1);
        EXPECT_TRUE(Await([this] { return m_nat.wq_nat_get_status() > 0; }));
    }
    ~CNatRouter() {
        m_nat.wq_nat_exit();
        for (auto& door : m_doors)
            door.reset();
    }

  private:
    // Only a link's own thread uses its door.
    std::unique_ptr<CNatDoor>& GetDoor(int32_t nLink) { return m_doors.at(static_cast<size_t>(nLink)); }

    CWQNat m_nat;
    std::array<std::unique_ptr<CNatDoor>, 101> m_doors;
};

// Whatever was opened and started while it existed is gone when it goes.
struct CNothingLeft {
    const CProcessState before;
    ~CNothingLeft() { EXPECT_TRUE(IsAsBefore(before)); }
};

class NatLogin : public testing::Test {
  protected:
    NatLogin() {
        EXPECT_EQ(QVNET_InitEx(CEvents::OnDisconnect, &m_events, m_service.GetAddress(), m_service.GetPort()), 1);
    }
    ~NatLogin() override {
        EXPECT_THAT(m_device.GetFaults(), testing::IsEmpty());
        QVNET_Cleanup();
    }
    CLoginResult LogInBySerial(int32_t nType) const {
        LoginRequestV30 request = MakeLogin(m_device);
        request.nLoginType = nType;
        SafeStrCopy(request.szAddress, m_device.GetSettings().strSerial);
        return LogIn(request);
    }

    const CNothingLeft m_nothingLeft;
    const CShortIntervals m_intervals;
    CEvents m_events;
    CNatService m_service;
    CSimulatedDevice m_device{{.strUser = "vortal", .bQuick = false}};
    const CNatRouter m_router{m_service, m_device};
};

TEST_F(NatLogin, WorksLikeAnyOther) {
    SetValue(m_device, 1, "here");
    for (const int32_t nType : {QVNET_LOGIN_SERIAL, QVNET_LOGIN_SERIAL_OLD}) {
        SCOPED_TRACE(nType);
        const CLoginResult result = LogInBySerial(nType);
        ASSERT_GT(result.lLoginID, 0) << result.error.szText;
        EXPECT_STREQ(result.info.szSerialNumber, "SIM0000001");
        EXPECT_EQ(AskValue(result.lLoginID, 1), "here");
        // With the login come a further link and one for each channel.
        if (nType == QVNET_LOGIN_SERIAL) {
            m_device.WaitForLinks(CDeviceLink::kSub, 1);
            m_device.WaitForLinks(CDeviceLink::kMedia, 4);
        }
        EXPECT_EQ(QVNET_Logout(result.lLoginID), 1);
        m_device.WaitForLinks(CDeviceLink::kMain, 0);
        m_device.WaitForLinks(CDeviceLink::kMedia, 0);
    }
}

TEST_F(NatLogin, CarriesLiveViews) {
    m_device.SetF6("Global.getCaps", R"({"caps":[]})");
    CLiveCameras cameras(m_device);
    for (const int32_t nType : {QVNET_LOGIN_SERIAL, QVNET_LOGIN_SERIAL_OLD}) {
        {
            CViewer viewer(LogInBySerial(nType).lLoginID, 2);
            cameras.Send({2, 0}, MakeLiveBytes(1, 50000), 8000);
            EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1, 50000)));
        }
        EXPECT_TRUE(cameras.AwaitStreams(0));
    }
}

TEST_F(NatLogin, ComesBackWhenItWasLost) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    SetValue(m_device, 1, "back");
    const int32_t lLoginID = LogInBySerial(QVNET_LOGIN_SERIAL).lLoginID;
    ASSERT_GT(lLoginID, 0);
    m_device.DropLinks();
    EXPECT_TRUE(m_events.AwaitEvent("lost " + std::to_string(lLoginID) + " SIM0000001"));
    EXPECT_TRUE(m_events.AwaitEvent("back " + std::to_string(lLoginID) + " SIM0000001"));
    EXPECT_EQ(AskValue(lLoginID, 1), "back");
}

// Firmware for a device whose path carries nothing for a while.
class NatUpgrade : public NatLogin {
  protected:
    void Start(int32_t nSize) {
        Intervals().nOfflineHoldMs = 60000;  // the login stays, and with it the handle
        m_lLoginID = LogInBySerial(QVNET_LOGIN_SERIAL).lLoginID;
        media_test::WriteFile(m_folder / "firmware", media_test::Text(MakeFileBytes(nSize)));
        m_lHandle = QVNET_StartUpgrade_V30(m_lLoginID, 5, 6, (m_folder / "firmware").c_str(),
                                           CTransferReports::OnUpgrade, &m_reports);
        ASSERT_GT(m_lHandle, 0);
        m_service.m_nLossPercent = 100;
    }

    const media_test::TestFolder m_folder;
    const CUploadDesk m_desk{m_device};
    CTransferReports m_reports;
    int32_t m_lLoginID = 0;
    int32_t m_lHandle = 0;
};

TEST_F(NatUpgrade, TellsWhenFirmwareIsLostOnItsWay) {
    for (const uint32_t nVersion : {53U, 35U}) {  // with a stream, and without
        SCOPED_TRACE(nVersion);
        m_service.m_nVersion = nVersion;
        Start(100);
        ASSERT_EQ(QVNET_SendUpgrade(m_lHandle), 1);
        m_reports.AwaitLast(100, -1);
        const CNatSeconds seconds(20);
        m_reports.AwaitLast(0, -2);
        EXPECT_EQ(QVNET_StopUpgrade(m_lHandle), 1);
        EXPECT_EQ(QVNET_Logout(m_lLoginID), 1);
        m_service.m_nLossPercent = 0;
    }
}

TEST_F(NatUpgrade, HasNotFailedWhenTheDeviceRestartsWithAllOfIt) {
    const CUploadDesk silent(m_device, {.strFirmwareVerdict = ""});
    Start(100);
    m_service.m_nLossPercent = 0;
    Intervals().nOfflineHoldMs = 20;
    ASSERT_EQ(QVNET_SendUpgrade(m_lHandle), 1);
    m_reports.AwaitLast(-1, 100);
    std::this_thread::sleep_for(200ms);  // the library hears that all has arrived
    m_device.DropLinks();
    EXPECT_TRUE(m_events.AwaitEvent("lost " + std::to_string(m_lLoginID) + " SIM0000001"));
    EXPECT_EQ(m_reports.Get().back(), std::pair(-1, 100));
}

TEST_F(NatUpgrade, WaitsForASlowLink) {
    constexpr int32_t kSize = 100000;
    Start(kSize);
    const CNatSeconds longOnes(10000);  // the link isn't given up
    const int32_t lPort = QVNET_CreateTransComChannel(m_lLoginID, 0, 4, 8, 1, 3, nullptr, nullptr);
    while (QVNET_SendTransComData(lPort, "x", 1) == 1) {
        // until the link takes no more
    }
    ASSERT_EQ(QVNET_SendUpgrade(m_lHandle), 1);
    std::this_thread::sleep_for(200ms);  // several steps
    m_service.m_nLossPercent = 0;
    EXPECT_EQ(m_reports.AwaitLast(0, -1),
              CTransferReports::OfBlocks(kSize, 4096, {{kSize, -1}, {-1, 40}, {-1, 100}, {0, -1}}));
    EXPECT_TRUE(m_desk.GetFirmware().strBytes == MakeFileBytes(kSize));
    EXPECT_EQ(QVNET_StopUpgrade(m_lHandle), 1);
}

TEST_F(NatLogin, GoesStraightToADeviceWithAPublicAddress) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    m_service.m_nPublicPort = m_device.GetPort();
    m_service.m_nLinkState = -1;
    const int32_t lLoginID = LogInBySerial(QVNET_LOGIN_SERIAL).lLoginID;
    ASSERT_GT(lLoginID, 0);
    m_device.DropLinks();
    EXPECT_TRUE(m_events.AwaitEvent("back " + std::to_string(lLoginID) + " 127.0.0.1"));
}

TEST_F(NatLogin, DevicesThatAreGoneHoldNobodyUp) {
    m_service.m_bSilent = true;
    m_service.m_nLinkState = 0;
    std::atomic<int> nGivenUp{0};
    std::vector<std::jthread> gone;
    for (int i = 0; i < 40; ++i) {
        gone.emplace_back([&, i] {
            LoginRequestV30 request = MakeLogin(m_device);
            request.nLoginType = QVNET_LOGIN_SERIAL;
            SafeStrCopy(request.szAddress, "GONE" + std::to_string(i));
            EXPECT_EQ(LogIn(request, 4000).lLoginID, 0);
            ++nGivenUp;
        });
    }
    EXPECT_TRUE(Await([&] { return m_service.GetCount(kWQQuery) >= 32; }));
    CLiveDevice there;
    EXPECT_GT(CViewer(there.LogIn(), 0).GetHandle(), 0);
    EXPECT_EQ(nGivenUp, 0);
}

// Their logins are still there, and the application wants to see them.
TEST_F(NatLogin, ViewsOfDevicesThatHaveFallenSilentHoldNobodyUp) {
    constexpr int kSilent = 33;
    const CNatSeconds longOnes(4000);  // a busy machine needs them for so many links, and none is given up meanwhile
    CLiveDevice far(false, {.strUser = "vortal", .strSerial = "FAR"});
    const CNatRouter router(m_service, far.device);
    LoginRequestV30 request = MakeLogin(far.device);
    request.nLoginType = QVNET_LOGIN_SERIAL;
    SafeStrCopy(request.szAddress, "FAR");
    std::vector<int32_t> logins;
    for (int i = 0; i < kSilent; ++i)
        logins.push_back(LogIn(request).lLoginID);
    ASSERT_THAT(logins, testing::Each(testing::Gt(0)));
    const CViewer linked(logins[0], 1);

    SetWaitTime(60000);  // nor a view
    m_service.m_bSilent = true;
    m_service.m_nLinkState = 0;
    m_service.Forget();
    std::atomic<int> nGivenUp{0};
    std::vector<std::jthread> views;
    for (const int32_t lLoginID : logins) {
        views.emplace_back([&, lLoginID] {
            EXPECT_EQ(QVNET_RealPlayEx(lLoginID, 0, nullptr, QVNET_PLAY_REAL), 0);
            ++nGivenUp;
        });
    }
    EXPECT_TRUE(Await([&] { return m_service.GetCount(kWQIntroduction) >= 32; }));
    CLiveDevice there;
    EXPECT_GT(CViewer(there.LogIn(), 0).GetHandle(), 0);
    EXPECT_GT(CViewer(logins[0], 1, QVNET_PLAY_SUB_1).GetHandle(), 0) << "it needs no other link";
    EXPECT_EQ(nGivenUp, 0);
    const auto begin = std::chrono::steady_clock::now();
    for (const int32_t lLoginID : logins)
        EXPECT_EQ(QVNET_Logout(lLoginID), 1);
    views.clear();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 15s) << "a logout ends the wait";
    SetWaitTime(5000);
}

TEST_F(NatLogin, FailsWhenTheDeviceIsNotThere) {
    m_service.m_nLinkState = -1;
    const CLoginResult result = LogInBySerial(QVNET_LOGIN_SERIAL);
    EXPECT_EQ(result.lLoginID, 0);
    EXPECT_EQ(result.nLastError, 0x8000006CU);
    EXPECT_EQ(result.error.nCode, uint32_t{QVNET_LOGIN_CONNECT_FAILED});
}

}  // namespace
