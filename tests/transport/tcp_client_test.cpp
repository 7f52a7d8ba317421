#include "transport/tcp_client.h"

#include <linux/sockios.h>
#include <sys/ioctl.h>

#include <future>
#include <random>

#include "runtime/intervals.h"
#include "transport/sdk_clients.h"
#include "transport/test_peer.h"

namespace {

using ClientRef = AX_OS::CRefPtr<CSDKTcpClient>;

class TcpClientTest : public TransportTest {
  protected:
    ClientRef MakeClient(ISDKTPListener& listener, uint32_t nClientId = 0) {
        return AX_OS::MakeRef<CSDKTcpClient>(&listener, nClientId, kTestParser);
    }
    ClientRef Connect(ISDKTPListener& listener) {
        auto client = MakeClient(listener);
        EXPECT_EQ(client->Connect("127.0.0.1", m_peer.GetPort(), 60000), 0);
        return client;
    }
    CTestPeer m_peer;
};

TEST_F(TcpClientTest, CarriesFramesBothWays) {
    CRecorder recorder;
    const auto client = MakeClient(recorder, 7);
    EXPECT_EQ(client->GetConState(), 0u);
    ASSERT_EQ(client->Open("127.0.0.1", m_peer.GetPort()), 0);
    auto link = m_peer.Accept();
    ASSERT_TRUE(recorder.Await({"connected"}));
    EXPECT_EQ(client->GetConState(), 1u);
    EXPECT_EQ(client->Open("127.0.0.1", m_peer.GetPort()), kTransportWrongState);

    for (const uint8_t nByte : MakeFrame('a', 10))
        link.Write({nByte});
    link.Write(Join({MakeFrame('b', 1), MakeFrame('c', 0), MakeFrame('d', 300000)}));
    ASSERT_TRUE(recorder.Await({"connected", "a10", "b1", "c0", "d300000"}));
    EXPECT_EQ(recorder.m_nClientId, 7u);

    EXPECT_EQ(client->Send(1, MakeBuffer(MakeFrame('e', 9))), kTransportSent);
    EXPECT_EQ(link.Read(41), MakeFrame('e', 9));
    EXPECT_EQ(client->Send(1, nullptr), kTransportNothingToSend);
    client->Close();
    EXPECT_TRUE(link.HasEnded());
    EXPECT_EQ(client->Send(1, MakeBuffer({1})), kTransportWrongState);
    EXPECT_EQ(recorder.GetCount(), 5u);  // a close is no loss
}

TEST_F(TcpClientTest, ReceivesWhileALibraryIsBeingLoaded) {
    const CLibraryBeingLoaded library;
    CRecorder recorder;
    const auto client = Connect(recorder);
    m_peer.Accept().Write(MakeFrame('a', 1));
    EXPECT_TRUE(recorder.AwaitLast("lost"));
}

TEST_F(TcpClientTest, ReportsEachLossOnce) {
    for (const bool bReset : {false, true}) {
        CRecorder recorder;
        const auto client = Connect(recorder);
        auto link = m_peer.Accept();
        link.Write(MakeFrame('a', 100000));
        bReset ? link.ResetNow() : link.Finish();
        // What has arrived comes first. (A reset may overtake what is still under way.)
        ASSERT_TRUE(recorder.AwaitLast("lost"));
        EXPECT_TRUE(bReset || recorder.Await({"a100000", "lost"}));
        EXPECT_FALSE(client->IsConnected());
        EXPECT_EQ(client->GetConState(), 0u);
        const size_t nCount = recorder.GetCount();
        client->Disconnect(kPeerGone);
        client->Close();
        EXPECT_EQ(recorder.GetCount(), nCount);
    }
}

TEST_F(TcpClientTest, EndsAStreamThatMakesNoSense) {
    std::promise<void> inside;
    std::promise<void> arrived;
    CRecorder recorder([&](const std::string& strText, ISDKConnection*) {
        if (strText != "a0") return;
        inside.set_value();
        arrived.get_future().wait();
    });
    const auto client = Connect(recorder);
    auto link = m_peer.Accept();
    link.Write(Join({MakeFrame('a', 0), Bytes(32, 0xFF)}));
    inside.get_future().wait();
    link.Write(MakeFrame('b', 0));  // somewhere inside the senseless frame, though it looks like one
    EXPECT_TRUE(Await([&] {
        int nUntaken = 0;
        return ioctl(link.Get(), SIOCOUTQ, &nUntaken) == 0 && nUntaken == 0;
    }));
    arrived.set_value();
    EXPECT_TRUE(recorder.Await({"a0", "lost"}));
    EXPECT_TRUE(link.HasEnded());

    // Opened again, it starts afresh, and so it does when a frame breaks off.
    std::vector<std::string> expected{"a0", "lost"};
    for (const char cLetter : {'c', 'd'}) {
        EXPECT_EQ(client->Connect("127.0.0.1", m_peer.GetPort(), 60000), 0);
        auto next = m_peer.Accept();
        next.Write(Join({MakeFrame(cLetter, 0), Bytes(20, 0)}));
        next.Finish();
        expected.insert(expected.end(), {std::string{cLetter, '0'}, "lost"});
        EXPECT_TRUE(recorder.Await(expected));
    }
    client->Close();
}

TEST_F(TcpClientTest, ReportsAFailedConnect) {
    uint16_t nClosedPort = 0;
    {
        CTestPeer gone;
        nClosedPort = gone.GetPort();
    }
    CRecorder recorder;
    const auto client = MakeClient(recorder);
    EXPECT_EQ(client->Connect("127.0.0.1", nClosedPort, 60000), kTransportNotConnected);
    EXPECT_EQ(client->Connect("", nClosedPort, 60000), kTransportNotConnected);
    ASSERT_EQ(client->Open("127.0.0.1", nClosedPort), 0);
    EXPECT_TRUE(recorder.Await({"refused"}));
    // It may try again.
    EXPECT_EQ(client->Connect("127.0.0.1", m_peer.GetPort(), 60000), 0);
    client->Close();
    EXPECT_EQ(client->Open("127.0.0.1", m_peer.GetPort()), kTransportFailed);
}

TEST_F(TcpClientTest, GivesUpOnAPeerThatDoesNotAnswer) {
    // With a full backlog the system drops further requests to connect.
    CTestPeer busy(0);
    std::vector<CFileDescriptor> fillers;
    do {
        fillers.push_back(MakeTcpSocket());
        StartConnect(fillers.back().Get(), {htonl(INADDR_LOOPBACK), busy.GetPort()});
    } while (WaitConnected(fillers.back().Get(), 200ms));

    CRecorder recorder;
    const auto waiting = MakeClient(recorder);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(waiting->Connect("127.0.0.1", busy.GetPort(), 300), kTransportNotConnected);
    EXPECT_GE(std::chrono::steady_clock::now() - start, 300ms);

    Intervals().nConnectDeadlineMs = 300;
    const auto client = MakeClient(recorder);
    ASSERT_EQ(client->Open("127.0.0.1", busy.GetPort()), 0);
    EXPECT_TRUE(recorder.Await({"refused"}));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 600ms);
    Intervals().nConnectDeadlineMs = CIntervals().nConnectDeadlineMs.load();
}

TEST_F(TcpClientTest, QueuesWhatThePeerDoesNotTakeYet) {
    struct Owner : ITPListener {
        int32_t onData(uint32_t, int32_t, std::span<const uint8_t>, const CNetAddress&) override { return 0; }
        int32_t onSendDataAck(uint32_t, int32_t, int32_t nSendId, bool bSuccess) override {
            EXPECT_TRUE(bSuccess);
            std::lock_guard lock(mutex);
            ids.push_back(nSendId);
            return 0;
        }
        std::mutex mutex;
        std::vector<int32_t> ids;
    } owner;
    const auto client = AX_OS::MakeRef<TPTCPClient>(&owner, 0);
    ASSERT_EQ(client->Connect("127.0.0.1", m_peer.GetPort(), 60000), 0);
    auto link = m_peer.Accept();
    EXPECT_EQ(client->SetSendQueueMax(0), -1);
    EXPECT_EQ(client->SetSendQueueMax(2), 1);

    // One is on its way, and one more than the limit waits.
    constexpr size_t kSize = 16 * 1024 * 1024;
    EXPECT_EQ(client->Send(1, MakeBuffer(Bytes(kSize, 1))), kTransportSent);
    for (const int32_t nId : {2, 3, 4})
        EXPECT_EQ(client->Send(nId, MakeBuffer({static_cast<uint8_t>(nId)})), kTransportSent);
    EXPECT_EQ(client->Send(5, MakeBuffer({5})), kTransportQueueFull);
    EXPECT_EQ(client->Send(kPrioritySend, MakeBuffer({9})), kTransportSent);

    const Bytes expected = Join({Bytes(kSize, 1), {9, 2, 3, 4}});
    EXPECT_TRUE(link.Read(expected.size()) == expected);
    EXPECT_TRUE(Await([&] {
        std::lock_guard lock(owner.mutex);
        return owner.ids.size() == 4;
    }));
    client->Close();
    EXPECT_EQ(owner.ids, (std::vector<int32_t>{1, 2, 3, 4}));
}

TEST_F(TcpClientTest, OffersRefusedDataAgain) {
    struct Owner : ITPListener {
        int32_t onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress&) override {
            EXPECT_EQ(data.data()[data.size()], 0);
            if (data[0] == 'n' || ++nOffers < 3) return -1;
            bTaken = true;
            return 0;
        }
        std::atomic<int> nOffers{0};
        std::atomic<bool> bTaken{false};
    } owner;
    const auto client = AX_OS::MakeRef<TPTCPClient>(&owner, 0);
    ASSERT_EQ(client->Connect("127.0.0.1", m_peer.GetPort(), 60000), 0);
    auto link = m_peer.Accept();
    client->SetRecvPaused(true);
    link.Write({'y'});
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(owner.nOffers, 0);
    client->SetRecvPaused(false);
    EXPECT_TRUE(Await([&] { return owner.bTaken.load(); }));
    EXPECT_EQ(owner.nOffers, 3);
    client->Close();
}

TEST_F(TcpClientTest, FindsASilentPeer) {
    CRecorder recorder;
    const auto client = Connect(recorder);
    auto link = m_peer.Accept();
    const Bytes heartbeat = MakeFrame('h', 0);
    EXPECT_EQ(client->SetHeartbeat(nullptr, 0, 1s), kTransportFailed);
    ASSERT_EQ(client->SetHeartbeat(heartbeat.data(), 32, 300ms), 0);

    // A device that says nothing before a login, but whose system takes the heartbeats, is alive.
    std::atomic<bool> bStop{false};
    std::thread poll([&] {
        for (; !bStop; std::this_thread::sleep_for(1ms))
            client->DoHeartbeat();
    });
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(link.Read(32), heartbeat);
    EXPECT_TRUE(client->IsConnected());

    // One that has once answered must go on to do so.
    link.Write(MakeFrame('a', 0));
    EXPECT_TRUE(recorder.Await({"a0", "lost"}));
    bStop = true;
    poll.join();
    client->Close();
}

TEST_F(TcpClientTest, ClosesInsideADelivery) {
    // The rest of the piece isn't delivered any more, and the close doesn't wait for itself.
    CRecorder recorder([](const std::string& strText, ISDKConnection* pConnection) {
        if (strText == "b0") pConnection->Close();
    });
    const auto client = Connect(recorder);
    auto link = m_peer.Accept();
    link.Write(Join({MakeFrame('a', 0), MakeFrame('b', 0), MakeFrame('c', 0)}));
    EXPECT_TRUE(link.HasEnded());
    client->Close();
    EXPECT_TRUE(recorder.Await({"a0", "b0"}));
}

TEST_F(TcpClientTest, LivesUntilTheDeliveryThatDropsItEnds) {
    ClientRef client;
    std::promise<void> ready;
    CRecorder recorder([&, mayDrop = ready.get_future().share()](const std::string&, ISDKConnection*) {
        mayDrop.wait();
        client.Reset();
    });
    client = Connect(recorder);
    auto link = m_peer.Accept();
    ready.set_value();
    link.Write(Join({MakeFrame('a', 0), MakeFrame('b', 0)}));
    EXPECT_TRUE(link.HasEnded());
    EXPECT_TRUE(recorder.Await({"a0", "b0"}));
}

TEST_F(TcpClientTest, TwoDeliveriesMayCloseEachOther) {
    ClientRef clients[2];
    std::atomic<int> nInside{0};
    const auto closeOther = [&](int nOther) {
        return [&, nOther](const std::string&, ISDKConnection*) {
            ++nInside;
            while (nInside < 2)
                std::this_thread::yield();
            clients[nOther]->Close();
        };
    };
    CRecorder recorders[] = {CRecorder(closeOther(1)), CRecorder(closeOther(0))};
    std::vector<CTestLink> links;
    for (int i = 0; i < 2; ++i) {
        clients[i] = Connect(recorders[i]);
        links.push_back(m_peer.Accept());
    }
    for (auto& link : links)
        link.Write(MakeFrame('a', 0));
    for (auto& link : links)
        EXPECT_TRUE(link.HasEnded());
    for (auto& recorder : recorders)
        EXPECT_TRUE(recorder.Await({"a0"}));
}

TEST_F(TcpClientTest, NothingComesAfterClose) {
    // Each listener is gone as soon as Close returns, while data streams in and the peer may end the link at any time.
    std::minstd_rand random;
    const Bytes frames = Join({MakeFrame('a', 10), MakeFrame('b', 5000), MakeFrame('c', 100)});
    for (int i = 0; i < 200; ++i) {
        auto recorder = std::make_unique<CRecorder>();
        auto client = Connect(*recorder);
        auto link = m_peer.Accept();
        std::thread sender([&, nPieces = random() % 30] {
            for (unsigned n = 0; n < nPieces; ++n)
                link.Write(frames);
            link.Finish();
        });
        std::thread user([&] {
            for (int n = 0; n < 20; ++n)
                client->Send(n, MakeBuffer(frames));
        });
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 500));
        client->Close();
        recorder.reset();
        sender.join();
        user.join();
    }
}

TEST_F(TcpClientTest, ACountedListenerIsHeldWhileItIsCalled) {
    struct Owner : CRecorder, AX_OS::IReferable {
        using CRecorder::CRecorder;
        ~Owner() override {
            client->Close();
            *pGone = true;
        }
        ClientRef client;
        std::atomic<bool>* pGone = nullptr;
    };
    for (int i = 0; i < 100; ++i) {
        std::atomic<bool> bGone{false};
        AX_OS::CRefPtr<Owner> owner(new Owner([&](const std::string&, ISDKConnection*) {
            std::this_thread::sleep_for(100us);
            EXPECT_FALSE(bGone);
        }));
        owner->pGone = &bGone;
        owner->client = Connect(*owner);
        auto link = m_peer.Accept();
        link.Write(Join({MakeFrame('a', 0), MakeFrame('b', 0), MakeFrame('c', 0)}));
        std::this_thread::sleep_for(std::chrono::microseconds(i * 5));
        owner.Reset();
        EXPECT_TRUE(Await([&] { return bGone.load(); }));
    }
}

TEST(SocketEngine, StartsAndStopsAgainAndAgain) {
    CTestPeer peer;
    CRecorder recorder;
    const auto early = AX_OS::MakeRef<CSDKTcpClient>(&recorder, 0, kTestParser);
    EXPECT_EQ(early->Connect("127.0.0.1", peer.GetPort(), 60000), kTransportFailed);
    for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(IOCPStartup(), 0);
        EXPECT_EQ(IOCPStartup(), kTransportStarted);
        const auto client = AX_OS::MakeRef<CSDKTcpClient>(&recorder, 0, kTestParser);
        EXPECT_EQ(client->Connect("127.0.0.1", peer.GetPort(), 60000), 0);
        EXPECT_EQ(IOCPCleanup(), 1);  // closes what is left
        EXPECT_FALSE(client->IsConnected());
        EXPECT_EQ(IOCPCleanup(), 1);
    }
}

}  // namespace
