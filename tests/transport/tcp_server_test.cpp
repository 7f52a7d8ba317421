#include "transport/tcp_server.h"

#include <sys/resource.h>

#include <algorithm>

#include "runtime/intervals.h"
#include "transport/tcp_client.h"
#include "transport/test_peer.h"

namespace {

// Takes every connection but the refused ones, and sends back what it gets.
class CEchoOwner : public ITPListener {
  public:
    int32_t onConnect(uint32_t, int32_t nConnId, const CNetAddress&, bool) override {
        m_nConnId = nConnId;
        return m_bRefuse ? 1 : 0;
    }
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data, const CNetAddress&) override {
        EXPECT_EQ(nEngineId, 5u);
        m_pServer->SendToClient(nConnId, 1, CAutoBuffer::CreateCopy(static_cast<int32_t>(data.size()), data.data()));
        return 0;
    }
    int32_t onDisconnect(uint32_t, int32_t) override { return ++m_nLosses; }

    TPTCPServer* m_pServer = nullptr;
    std::atomic<bool> m_bRefuse{false};
    std::atomic<int32_t> m_nConnId{0};
    std::atomic<int> m_nLosses{0};
};

class TcpServerTest : public TransportTest {
  protected:
    TcpServerTest() {
        m_owner.m_pServer = &m_server;
        EXPECT_EQ(m_server.Listen("127.0.0.1", 0), 1);
    }
    ~TcpServerTest() override { m_server.Stop(); }

    CTestLink Connect() {
        CFileDescriptor handle(socket(AF_INET, SOCK_STREAM, 0));
        EXPECT_TRUE(StartConnect(handle.Get(), {htonl(INADDR_LOOPBACK), m_server.GetLocalPort()}));
        return CTestLink(std::move(handle));
    }
    CTestLink ConnectAndTalk() {
        auto link = Connect();
        link.Write({1, 2, 3});
        EXPECT_EQ(link.Read(3), (Bytes{1, 2, 3}));
        return link;
    }
    CEchoOwner m_owner;
    TPTCPServer m_server{&m_owner, 5};
};

TEST_F(TcpServerTest, ServesWhomItsOwnerTakes) {
    auto first = ConnectAndTalk();
    const int32_t nFirstId = m_owner.m_nConnId;
    auto second = ConnectAndTalk();
    m_owner.m_bRefuse = true;
    EXPECT_TRUE(Connect().HasEnded());

    EXPECT_EQ(m_server.CloseClient(nFirstId), 0);
    EXPECT_EQ(m_server.CloseClient(nFirstId), 1);
    EXPECT_TRUE(first.HasEnded());
    EXPECT_EQ(m_server.SendToClient(nFirstId, 1, MakeBuffer({1})), kTransportFailed);

    EXPECT_EQ(m_server.Stop(), 1);
    EXPECT_TRUE(second.HasEnded());
    EXPECT_EQ(m_owner.m_nLosses, 0);
    EXPECT_EQ(m_server.Listen("127.0.0.1", 0), 1);
    m_owner.m_bRefuse = false;
    ConnectAndTalk();
}

TEST_F(TcpServerTest, ListensNowhereElse) {
    CEchoOwner owner;
    TPTCPServer named(&owner, 5);
    TPTCPServer neighbour(&owner, 5);
    ASSERT_EQ(named.Listen("localhost", 0), 1);
    EXPECT_EQ(neighbour.Listen("127.0.0.2", named.GetLocalPort()), 1);
    for (const std::string& strNone : {std::string(300, 'n'), std::string("0")}) {
        TPTCPServer server(&owner, 5);
        EXPECT_EQ(server.Listen(strNone.c_str(), 0), -1) << strNone;
    }
    for (const char* const szAll : {static_cast<const char*>(nullptr), "", "0.0.0.0"}) {
        TPTCPServer all(&owner, 5);
        TPTCPServer other(&owner, 5);
        ASSERT_EQ(all.Listen(szAll, 0), 1);
        EXPECT_EQ(other.Listen("127.0.0.2", all.GetLocalPort()), -1);
    }
}

TEST_F(TcpServerTest, RefusesAllWithoutAnOwner) {
    TPTCPServer server(nullptr, 0);
    ASSERT_EQ(server.Listen(nullptr, 0), 1);
    EXPECT_EQ(TPTCPServer(nullptr, 0).Listen(nullptr, server.GetLocalPort()), kTransportFailed);
    CFileDescriptor handle(socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_TRUE(StartConnect(handle.Get(), {htonl(INADDR_LOOPBACK), server.GetLocalPort()}));
    EXPECT_TRUE(CTestLink(std::move(handle)).HasEnded());
}

TEST_F(TcpServerTest, GivesUpSilentClients) {
    Intervals().nSilenceMs = 50;
    auto link = ConnectAndTalk();
    m_server.EnableHeartbeat(false);
    std::this_thread::sleep_for(60ms);
    m_server.CheckClients();
    m_server.EnableHeartbeat(true);
    EXPECT_TRUE(Await([&] {
        m_server.CheckClients();
        return m_owner.m_nLosses > 0;
    }));
    EXPECT_TRUE(link.HasEnded());
    m_server.CheckClients();
    EXPECT_EQ(m_owner.m_nLosses, 1);
    EXPECT_EQ(m_server.CloseClient(m_owner.m_nConnId), 1);
    Intervals().nSilenceMs = CIntervals().nSilenceMs.load();
}

TEST_F(TcpServerTest, OutlastsAWantOfDescriptors) {
    Intervals().nAcceptPauseMs = 1;
    std::vector<CFileDescriptor> sockets(2);
    for (auto& handle : sockets)
        handle = CFileDescriptor(socket(AF_INET, SOCK_STREAM, 0));
    rlimit before{};
    getrlimit(RLIMIT_NOFILE, &before);
    const rlimit few{std::min<rlim_t>(before.rlim_cur, 200), before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    std::vector<CFileDescriptor> fillers;
    do {
        fillers.emplace_back(socket(AF_INET, SOCK_STREAM, 0));
    } while (fillers.back());

    // An accept that waits has its descriptor already, so one connection may still be taken.
    std::vector<CTestLink> links;
    for (auto& handle : sockets) {
        EXPECT_TRUE(StartConnect(handle.Get(), {htonl(INADDR_LOOPBACK), m_server.GetLocalPort()}));
        links.emplace_back(std::move(handle));
        links.back().Write({1, 2, 3});
    }
    std::this_thread::sleep_for(20ms);
    fillers.clear();
    for (auto& link : links)
        EXPECT_EQ(link.Read(3), (Bytes{1, 2, 3}));
    setrlimit(RLIMIT_NOFILE, &before);
    Intervals().nAcceptPauseMs = CIntervals().nAcceptPauseMs.load();
}

TEST_F(TcpServerTest, LeavesDescriptorsToTheApplication) {
    std::vector<CFileDescriptor> strangers(60);
    for (auto& handle : strangers)
        handle = CFileDescriptor(socket(AF_INET, SOCK_STREAM, 0));
    rlimit before{};
    getrlimit(RLIMIT_NOFILE, &before);
    const rlimit few{static_cast<rlim_t>(strangers.back().Get()) + 40, before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    std::vector<CFileDescriptor> files;
    do {
        files.emplace_back(socket(AF_INET, SOCK_STREAM, 0));
    } while (files.back());
    files.erase(files.begin(), files.begin() + 20);  // the free descriptors needn't be the highest
    for (const auto& handle : strangers)
        EXPECT_TRUE(StartConnect(handle.Get(), {htonl(INADDR_LOOPBACK), m_server.GetLocalPort()}));
    bool bLeft = true;
    for (int i = 0; i < 30 && bLeft; ++i) {
        std::this_thread::sleep_for(10ms);
        bLeft = static_cast<bool>(CFileDescriptor(socket(AF_INET, SOCK_STREAM, 0)));
    }
    EXPECT_TRUE(bLeft);
    setrlimit(RLIMIT_NOFILE, &before);
}

TEST_F(TcpServerTest, StopsWhileConnectionsComeAndGo) {
    for (int i = 0; i < 30; ++i) {
        const uint16_t nPort = m_server.GetLocalPort();
        std::thread clients([nPort] {
            for (int n = 0; n < 10; ++n) {
                CFileDescriptor handle(socket(AF_INET, SOCK_STREAM, 0));
                if (StartConnect(handle.Get(), {htonl(INADDR_LOOPBACK), nPort})) {
                    CTestLink(std::move(handle)).Write({1, 2, 3});
                }
            }
        });
        std::this_thread::sleep_for(std::chrono::microseconds(i * 30));
        m_server.Stop();
        clients.join();
        ASSERT_EQ(m_server.Listen("127.0.0.1", 0), 1);
    }
}

// Counts its connections for as long as there is anything of them.
class CCountingServer : public TPTCPServer {
  public:
    explicit CCountingServer(CEchoOwner& owner) : TPTCPServer(&owner, 5), m_owner(owner) { owner.m_pServer = this; }
    ~CCountingServer() override { Stop(); }

    static inline std::atomic<int> s_nAlive{0};

  private:
    struct CClient : TPTCPClient {
        using TPTCPClient::TPTCPClient;
        ~CClient() override { --s_nAlive; }
    };
    AX_OS::CRefPtr<TPPortContext> CreateClient(int32_t nConnId, CFileDescriptor socket,
                                               const CNetAddress& peer) override {
        ++s_nAlive;
        return AX_OS::MakeRef<CClient>(&m_owner, GetEngineId(), nConnId, std::move(socket), peer);
    }

    CEchoOwner& m_owner;
};

TEST_F(TcpServerTest, KeepsNothingOfEndedConnections) {
    CEchoOwner owner;
    CCountingServer server(owner);
    ASSERT_EQ(server.Listen("127.0.0.1", 0), 1);
    {
        CFileDescriptor handle(socket(AF_INET, SOCK_STREAM, 0));
        EXPECT_TRUE(StartConnect(handle.Get(), {htonl(INADDR_LOOPBACK), server.GetLocalPort()}));
        CTestLink link(std::move(handle));
        link.Write({1, 2, 3});
        EXPECT_EQ(link.Read(3), (Bytes{1, 2, 3}));
        EXPECT_EQ(CCountingServer::s_nAlive, 1);
    }
    EXPECT_TRUE(Await([&] {
        server.CheckClients();
        return CCountingServer::s_nAlive == 0;
    }));
}

}  // namespace
