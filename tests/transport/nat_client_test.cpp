// The connections that the device sessions use: through the NAT-traversal service, and through the P2P service.
#include "runtime/settings.h"
#include "transport/nat/nat_connection.h"
#include "transport/nat_service.h"
#include "transport/p2p_connection.h"

namespace {

using ClientRef = AX_OS::CRefPtr<CSDKWQClient>;

// The library's own client, and a device that is another one.
class NatClient : public testing::Test {
  protected:
    NatClient() {
        SetProtocolParser(kTestParser, &m_parser);
        EXPECT_TRUE(m_device.Start());
        EXPECT_EQ(WQNatGlobalInit(m_service.GetAddress(), m_service.GetPort()), 1);
    }
    ~NatClient() override {
        WQNatGlobalCleanup();
        SetProtocolParser(kTestParser, nullptr);
    }
    // Both ends are up when it returns.
    ClientRef Connect(ISDKTPListener& listener) {
        m_device.ForgetNotes();
        auto client = AX_OS::MakeRef<CSDKWQClient>(&listener, 7, kTestParser);
        EXPECT_GE(client->Connect("device", true), 1);
        EXPECT_TRUE(client->IsConnected());
        m_nDeviceLink = m_device.AwaitLink();
        return client;
    }

    CTestParser m_parser;
    CNatService m_service;
    CNatParty m_device{m_service, "device"};
    int32_t m_nDeviceLink = 0;
};

TEST_F(NatClient, CarriesFramesBothWays) {
    CRecorder recorder;
    const auto client = AX_OS::MakeRef<CSDKWQClient>(&recorder, 7, kTestParser);
    EXPECT_EQ(client->Send(1, MakeBuffer({1})), kTransportFailed);
    EXPECT_EQ(client->Connect(nullptr, true), -1);
    EXPECT_EQ(client->Connect("nobody", true), -1);
    EXPECT_FALSE(client->IsConnected());
    ASSERT_GE(client->Connect("device", true), 1);
    EXPECT_EQ(client->GetPeerAddress(), "127.0.0.1:8000");

    EXPECT_EQ(client->Send(1, MakeBuffer(MakeFrame('a', 5000))), kTransportSent);
    ASSERT_TRUE(m_device.AwaitData(MakeFrame('a', 5000)));
    const int32_t nLink = m_device.AwaitLink();
    m_device.m_nat.wq_nat_send(nLink, Join({MakeFrame('b', 3), MakeFrame('c', 200000)}), true);
    ASSERT_TRUE(recorder.Await({"b3", "c200000"}));
    EXPECT_EQ(recorder.m_nClientId, 7u);

    m_device.m_nat.wq_nat_close(nLink);
    ASSERT_TRUE(recorder.Await({"b3", "c200000", "lost"}));
    EXPECT_FALSE(client->IsConnected());
    client->Close();
    EXPECT_EQ(client->Connect("device", true), -1);
}

// What the type word of a media record becomes in the header of a frame.
TEST_F(NatClient, TurnsMediaRecordsIntoFrames) {
    struct CHeaderParser : IInnerParser {
        int32_t Parse(const uint8_t* pData, int32_t nLength, IPduReceiver&) override {
            std::lock_guard lock(m_mutex);
            m_data.insert(m_data.end(), pData, pData + nLength);
            return 0;
        }
        std::mutex m_mutex;
        Bytes m_data;
    } parser;
    SetProtocolParser(kTestParser, &parser);
    CRecorder recorder;
    const auto client = Connect(recorder);
    m_device.m_nat.SendBlock(m_nDeviceLink, {.nType = 0x8000}, Bytes{1, 2});
    m_device.m_nat.SendBlock(m_nDeviceLink, {.nType = 0xE305}, Bytes{3});
    m_device.m_nat.SendBlock(m_nDeviceLink, {.nType = 0x8F00}, Bytes{4});
    m_device.m_nat.SendBlock(m_nDeviceLink, {.nType = 0x0005}, Bytes{5});
    EXPECT_TRUE(Await([&] {
        std::lock_guard lock(parser.m_mutex);
        return parser.m_data.size() >= 34 + 33 + 33 + 1;
    }));
    const auto makeHeader = [](uint8_t nLength, uint8_t n8, uint8_t n20, uint8_t n21, uint8_t n24) {
        Bytes header(32);
        header[0] = 0xBC;
        header[4] = nLength;
        header[8] = n8;
        header[20] = n20;
        header[21] = n21;
        header[22] = 1;
        header[24] = n24;
        return header;
    };
    EXPECT_EQ(
        parser.m_data,
        Join({makeHeader(2, 0, 0, 0, 0), {1, 2}, makeHeader(1, 5, 0, 3, 7), {3}, makeHeader(1, 0, 1, 7, 0), {4}, {5}}));
    client->Close();
}

TEST_F(NatClient, MayBeClosedFromAnywhere) {
    // By its listener, while it is called.
    ClientRef client;
    std::atomic<bool> bClosed{false};
    CRecorder closing([&](const std::string&, ISDKConnection* pConnection) {
        pConnection->Close();
        bClosed = true;
    });
    client = Connect(closing);
    m_device.m_nat.wq_nat_send(m_nDeviceLink, MakeFrame('a', 1), true);
    EXPECT_TRUE(Await([&] { return bClosed.load(); }));

    // By another thread, while the listener is called: that one waits.
    std::atomic<bool> bInside{false};
    std::atomic<bool> bLeft{false};
    CRecorder slow([&](const std::string&, ISDKConnection*) {
        bInside = true;
        std::this_thread::sleep_for(50ms);
        bLeft = true;
    });
    client = Connect(slow);
    m_device.m_nat.wq_nat_send(m_nDeviceLink, MakeFrame('a', 1), true);
    EXPECT_TRUE(Await([&] { return bInside.load(); }));
    client->Close();
    EXPECT_TRUE(bLeft);

    // By nobody: the last reference goes, and the peer is told.
    CRecorder recorder;
    client = Connect(recorder);
    m_device.ForgetNotes();
    client = nullptr;
    EXPECT_TRUE(Await([&] { return !m_device.GetNotes().empty(); }));
    EXPECT_EQ(recorder.GetCount(), 0u);
}

TEST_F(NatClient, QueriesADevice) {
    char szState[36] = "";
    char szAddress[256] = "x";
    uint16_t nPort = 1;
    EXPECT_EQ(TPWQNat::QueryDeviceNat("device", szState, sizeof(szState), szAddress, sizeof(szAddress), &nPort), 0);
    EXPECT_STREQ(szState, "127.0.0.1:8000");
    EXPECT_STREQ(szAddress, "127.0.0.1");
    EXPECT_EQ(nPort, m_service.FindClient("device").nPort);
    EXPECT_EQ(TPWQNat::QueryDeviceNat("device", szState, 14), -1);
    EXPECT_EQ(TPWQNat::QueryDeviceNat("nobody", szState, sizeof(szState)), static_cast<int32_t>(0x80000192));
    EXPECT_EQ(TPWQNat::QueryDeviceNat(nullptr, szState, sizeof(szState)), static_cast<int32_t>(0x80000007));
}

TEST(NatGlobal, FailsWithoutAService) {
    const CNatSeconds seconds(10);
    const CFileDescriptor silent = CNatService::Bind("127.0.0.2");
    EXPECT_EQ(WQNatGlobalInit("127.0.0.2", GetLocalPort(silent)), -1);
    EXPECT_EQ(WQNatGlobalInit("127.0.0.2", 0), 0);
    EXPECT_EQ(WQNatGlobalInit(nullptr, 8000), 0);
    WQNatGlobalCleanup();
}

// --- The P2P client

// Stands in for the engine: it takes the session, and reports what the test tells it to.
class CEngineClient : public CSDKUdxClient {
  public:
    using CSDKUdxClient::CSDKUdxClient;
    int32_t StartSession(const std::string& strDeviceId, uint32_t nSession) override {
        m_nSession = nSession;
        OnP2PEvent(strDeviceId == "device" ? kP2PSessionUp : kP2PSessionFailed, 5, {}, nSession);
        return 0;
    }
    uint32_t m_nSession = 0;
};

TEST(P2PClient, FailsWithoutAnEngine) {
    CRecorder recorder;
    const auto client = AX_OS::MakeRef<CSDKUdxClient>(&recorder, 1, 0);
    EXPECT_EQ(client->Connect("device", 60000), -1);
    EXPECT_EQ(client->Send(1, MakeBuffer({1})), -1);
    EXPECT_FALSE(client->IsConnected());
    client->Close();
}

TEST(P2PClient, TakesWhatAnEngineReports) {
    CTestParser parser;
    SetProtocolParser(kTestParser, &parser);
    CRecorder recorder;
    const auto client = AX_OS::MakeRef<CEngineClient>(&recorder, 1, kTestParser);
    EXPECT_EQ(client->Connect("nobody", 60000), -1);
    ASSERT_EQ(client->Connect("device", 60000), 0);
    EXPECT_TRUE(client->IsConnected());
    EXPECT_EQ(CSDKUdxClient::FindSession(client->m_nSession), client);

    const Bytes data(10, 0xBC);
    client->SetOwner({.nChannel = 3, .nStream = 1});
    CSDKUdxClient::OnP2PEvent(kP2PData, 5, data, client->m_nSession);
    CSDKUdxClient::OnP2PEvent(kP2PData, 5, data, client->m_nSession + 1000);
    CSDKUdxClient::OnP2PEvent(kP2PSessionClosed, 5, {}, client->m_nSession);
    CSDKUdxClient::OnP2PEvent(kP2PSessionClosed, 5, {}, client->m_nSession);
    EXPECT_TRUE(
        recorder.Await({"\xBC"
                        "10",
                        "lost"}));
    client->Close();
    EXPECT_TRUE(CSDKUdxClient::FindSession(client->m_nSession).IsNull());
    SetProtocolParser(kTestParser, nullptr);
}

}  // namespace
