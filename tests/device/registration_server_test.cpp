#include "device/discovery/registration_server.h"

#include "device/asked_device.h"
#include "device/raw_client.h"
#include "runtime/library_log.h"
#include "runtime/settings.h"

namespace {

using testing::ElementsAre;

class ListeningServer : public SessionFixture {
  protected:
    ListeningServer() {
        m_nId = CSDKDataCenter::GetInstance().AddListenServer(m_server);
        m_server->SetServiceCallback(m_nId, OnService, this);
        EXPECT_GT(m_server->StartListen("127.0.0.1", 0), 0);
    }
    ~ListeningServer() override { CSDKDataCenter::GetInstance().DelListenServer(m_nId); }
    static void OnService(int32_t nServerId, const char* szAddress, uint16_t nPort, int32_t nEvent,
                          const ServiceInfo* pInfo, uint32_t, void* pUser) {
        auto& self = *static_cast<ListeningServer*>(pUser);
        EXPECT_EQ(nServerId, self.m_nId);
        std::lock_guard lock(self.m_eventMutex);
        self.m_events.push_back(std::to_string(nEvent) + " " + pInfo->szSerial + " " + szAddress + " " +
                                std::to_string(pInfo->nChannelNum) + " " + std::to_string(nPort));
    }
    std::vector<std::string> GetEvents() {
        std::lock_guard lock(m_eventMutex);
        return m_events;
    }
    static CDeviceFrame MakeRegistration(const std::string& strSerial, size_t nSize = 192) {
        std::string strRecord(192, '\0');
        CFieldWriter record(strRecord.data(), strRecord.size());
        record.TextAt(0, 16, "10.0.0.9");
        record.U32At(16, 0x11F90);  // only the lower half is a port
        record.U32At(20, 8);
        record.TextAt(56, 56, "the MAC");
        record.TextAt(112, 80, strSerial);
        strRecord.resize(nSize);
        return CDeviceFrame(0xB4, strRecord).Set8(8, 7).Set8(9, 1);
    }

    const CLibraryLog m_log;
    const AX_OS::CRefPtr<CSDKTcpServer> m_server{new CSDKTcpServer};
    int32_t m_nId = 0;
    std::mutex m_eventMutex;
    std::vector<std::string> m_events;
};

TEST_F(ListeningServer, GivesADeviceItsConnection) {
    CRawClient device(m_server->GetLocalPort());
    const std::string strSerial(40, 'S');
    device.Send(MakeRegistration(strSerial));
    EXPECT_TRUE(Await([&] { return !GetEvents().empty(); }));
    EXPECT_THAT(GetEvents(), ElementsAre("1 " + std::string(31, 'S') + " 10.0.0.9 8 8080"));
    EXPECT_EQ(device.Receive().GetCommand(), 0xA1);  // a heartbeat: the connection has an owner
    // A login finds it by the name that the application was told.
    EXPECT_TRUE(CSDKDataCenter::GetInstance().GetReverseDevice(std::string(31, 'S'), false));
    EXPECT_TRUE(m_log.AwaitLine("peer = 127.0.0.1"));

    EXPECT_TRUE(CSDKDataCenter::GetInstance().DelListenServer(m_nId));
    EXPECT_TRUE(device.IsAtEnd());
    EXPECT_EQ(GetEvents().back(), "-1 " + std::string(31, 'S') + " 0.0.0.0 0 0");
    EXPECT_FALSE(CSDKDataCenter::GetInstance().GetReverseDevice(std::string(31, 'S'), false));
}

TEST_F(ListeningServer, KeepsUnregisteredConnectionsOpen) {
    CRawClient device(m_server->GetLocalPort());
    device.Send(MakeRegistration("SERIAL").Set8(8, 6));
    EXPECT_TRUE(m_log.AwaitLine("CSDKTcpServer::DealWithRegister ERROR."));
    device.Send(MakeRegistration("SERIAL", 191));
    EXPECT_TRUE(m_log.AwaitLine("A reverse device serial == NULL, MAC = ."));
    device.Send(MakeRegistration("S"));
    EXPECT_TRUE(m_log.AwaitLine("A reverse device serial == NULL, MAC = the MAC."));
    device.Send(MakeRegistration("SERIAL").Set8(9, 3).Set16(10, 2));
    EXPECT_TRUE(m_log.AwaitLine("A reverse sub link can't find device, serial = SERIAL."));
    device.Send(MakeRegistration("SERIAL"));
    EXPECT_EQ(device.Receive().GetCommand(), 0xA1);

    CRawClient second(m_server->GetLocalPort());
    second.Send(MakeRegistration("SERIAL"));
    EXPECT_TRUE(m_log.AwaitLine("queue size = 1."));
    second.Send(MakeRegistration("SERIAL"));
    second.Send(CDeviceFrame(0xB1));
    EXPECT_TRUE(second.IsAtEnd());
    EXPECT_FALSE(m_log.Has("queue size = 2."));  // a connection counts once
    EXPECT_TRUE(Await([&] { return !GetEvents().empty(); }));
    EXPECT_THAT(GetEvents(), ElementsAre("1 SERIAL 10.0.0.9 8 8080"));
}

TEST_F(ListeningServer, ReadsNothingOfADeviceBeforeItsLogin) {
    {
        CRawClient device(m_server->GetLocalPort());
        device.Send(MakeRegistration("SERIAL"));
        EXPECT_EQ(device.Receive().GetCommand(), 0xA1);
        device.Send(CDeviceFrame(0xF6, "no JSON").Set32(16, 7));
    }
    EXPECT_TRUE(Await([&] { return GetEvents().size() == 2; }));
    EXPECT_FALSE(m_log.Has("createF6PDU"));
}

TEST_F(ListeningServer, KeepsNoMoreWaitingLinksThanADeviceCanUse) {
    CRawClient device(m_server->GetLocalPort());
    device.Send(MakeRegistration("SERIAL"));  // with 8 channels
    EXPECT_EQ(device.Receive().GetCommand(), 0xA1);
    std::vector<std::unique_ptr<CRawClient>> links;
    for (int i = 0; i < 11; ++i) {
        links.push_back(std::make_unique<CRawClient>(m_server->GetLocalPort()));
        for (int n = 0; n < 3; ++n)
            links.back()->Send(MakeRegistration("SERIAL").Set8(9, 2));
        const std::string strMark = "MARK" + std::to_string(i) + ".";
        links.back()->Send(MakeRegistration(strMark).Set8(9, 2));
        EXPECT_TRUE(m_log.AwaitLine("can't find device, serial = " + strMark));
    }
    // Those that wait end with their device. The last one is still free to be another.
    CSDKDataCenter::GetInstance().DelReverseDevice("SERIAL");
    for (int i = 0; i < 10; ++i)
        EXPECT_TRUE(links[i]->IsAtEnd()) << i;
    links.back()->Send(MakeRegistration("OTHER"));
    EXPECT_EQ(links.back()->Receive().GetCommand(), 0xA1);
}

TEST_F(ListeningServer, ForgetsADeviceWhoseModuleDoesNotStart) {
    struct CFailing : CoreFrame::CCommMdl, IReverseDevice {
        void Stop() override {}
        bool Start() override { return false; }
        void SetReverseClient(int32_t, const CRegistration&, const AX_OS::CRefPtr<CSDKTcpClient>&, uint8_t,
                              uint16_t) override {}
    };
    SetModuleFactory(kDeviceModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CFailing); });
    CRawClient device(m_server->GetLocalPort());
    device.Send(MakeRegistration("SERIAL"));
    EXPECT_TRUE(device.IsAtEnd());
    EXPECT_FALSE(CSDKDataCenter::GetInstance().GetReverseDevice("SERIAL", false));
}

TEST_F(ListeningServer, GivesASerialToOneDeviceOnly) {
    std::vector<std::unique_ptr<CRawClient>> devices;
    for (int i = 0; i < 20; ++i)
        devices.push_back(std::make_unique<CRawClient>(m_server->GetLocalPort()));
    for (const auto& pDevice : devices)
        pDevice->Send(MakeRegistration("SERIAL"));
    EXPECT_TRUE(m_log.AwaitLine("queue size = 19."));
    EXPECT_TRUE(Await([&] { return GetEvents().size() == 1; }));
}

TEST_F(ListeningServer, RefusesMoreDevicesThanThereMayBe) {
    SetSetting("server.max_devices", "1");
    CRawClient first(m_server->GetLocalPort());
    first.Send(MakeRegistration("FIRST"));
    EXPECT_EQ(first.Receive().GetCommand(), 0xA1);
    CRawClient second(m_server->GetLocalPort());
    second.Send(MakeRegistration("SECOND"));
    EXPECT_TRUE(second.IsAtEnd());
    ClearSetting("server.max_devices");
}

TEST_F(ListeningServer, EndsWhileDevicesRegister) {
    for (int i = 0; i < 20; ++i) {
        const AX_OS::CRefPtr<CSDKTcpServer> server(new CSDKTcpServer);
        const int32_t nId = CSDKDataCenter::GetInstance().AddListenServer(server);
        server->SetServiceCallback(nId, nullptr, nullptr);
        ASSERT_GT(server->StartListen("127.0.0.1", 0), 0);
        std::vector<std::unique_ptr<CRawClient>> devices;
        for (int n = 0; n < 5; ++n) {
            devices.push_back(std::make_unique<CRawClient>(server->GetLocalPort()));
            devices.back()->Send(MakeRegistration("SERIAL" + std::to_string(n)));
        }
        std::this_thread::sleep_for(std::chrono::microseconds(i * 100));
        EXPECT_TRUE(CSDKDataCenter::GetInstance().DelListenServer(nId));
        for (int n = 0; n < 5; ++n)
            EXPECT_FALSE(CSDKDataCenter::GetInstance().GetReverseDevice("SERIAL" + std::to_string(n), false));
    }
}

TEST_F(ListeningServer, ReportsAPortThatIsTaken) {
    const AX_OS::CRefPtr<CSDKTcpServer> server(new CSDKTcpServer);
    EXPECT_LT(server->StartListen("127.0.0.1", m_server->GetLocalPort()), 0);
}

}  // namespace
