#include "transport/udp_client.h"

#include <netinet/in.h>

#include "runtime/address.h"
#include "runtime/settings.h"
#include "transport/sdk_clients.h"
#include "transport/test_peer.h"

namespace {

// A plain datagram socket on this machine.
class CDatagramPeer {
  public:
    explicit CDatagramPeer(const char* szAddress = "127.0.0.1") {
        EXPECT_TRUE(BindSocket(m_socket.Get(), {TextToIpv4(szAddress), 0}));
    }
    uint16_t GetPort() const { return GetSocketAddress(m_socket.Get()).nPort; }
    void Write(const Bytes& bytes, const char* szTarget, uint16_t nPort) {
        const CNetAddress target{TextToIpv4(szTarget), nPort};
        EXPECT_EQ(SendTo(m_socket.Get(), bytes, &target), static_cast<ssize_t>(bytes.size()));
    }
    Bytes Read() {
        pollfd readable{m_socket.Get(), POLLIN, 0};
        EXPECT_EQ(poll(&readable, 1, 60000), 1);
        Bytes bytes(2000);
        CNetAddress source;
        bytes.resize(static_cast<size_t>(std::max<ssize_t>(ReceiveFrom(m_socket.Get(), bytes, &source), 0)));
        return bytes;
    }
    int Get() const { return m_socket.Get(); }

  private:
    CFileDescriptor m_socket = MakeUdpSocket();
};

// Media datagrams start with 8 bytes that belong to no frame.
Bytes WithPrefix(const Bytes& frame) {
    return Join({Bytes(8, 0xFF), frame});
}

// Opens on a port that is free, and returns it. Another process may take a port just when it has been found.
template <class Open>
uint16_t OpenOnFreePort(Open open) {
    for (int i = 0; i < 50; ++i) {
        const uint16_t nPort = CDatagramPeer().GetPort();
        if (open(nPort) == 0) return nPort;
    }
    ADD_FAILURE() << "no port";
    return 0;
}

using UdpClientTest = TransportTest;

TEST_F(UdpClientTest, FollowsThePortOfItsPeerButNoStranger) {
    CRecorder recorder;
    CDatagramPeer peer;
    CDatagramPeer movedPeer;
    CDatagramPeer stranger("127.0.0.2");
    const auto client = AX_OS::MakeRef<CSDKUdpClient>(&recorder, 0, kTestParser);
    ASSERT_EQ(client->BindOpen("127.0.0.1", 0, "127.0.0.1", peer.GetPort()), 0);
    const uint16_t nPort = client->GetLocalAddress().nPort;
    EXPECT_GE(nPort, 10000);
    EXPECT_LE(nPort, 20000);

    peer.Write({}, "127.0.0.1", nPort);  // an empty datagram ends nothing
    movedPeer.Write(WithPrefix(MakeFrame('a', 0)), "127.0.0.1", nPort);
    stranger.Write(WithPrefix(MakeFrame('b', 0)), "127.0.0.1", nPort);
    ASSERT_TRUE(recorder.Await({"a0", "b0"}));
    client->Send(1, MakeBuffer({1}));
    EXPECT_EQ(movedPeer.Read(), Bytes{1});

    // Without a name, whoever wrote last is the peer.
    const auto anyone = AX_OS::MakeRef<CSDKUdpClient>(&recorder, 0, kTestParser);
    ASSERT_EQ(anyone->BindOpen("127.0.0.1", 0, nullptr, 0), 0);
    EXPECT_EQ(anyone->Send(1, MakeBuffer({1})), kTransportSendFailed);
    EXPECT_TRUE(anyone->IsConnected());
    stranger.Write(WithPrefix(MakeFrame('c', 0)), "127.0.0.1", anyone->GetLocalAddress().nPort);
    ASSERT_TRUE(recorder.Await({"a0", "b0", "c0"}));
    anyone->Send(1, MakeBuffer({3}));
    EXPECT_EQ(stranger.Read(), Bytes{3});

    // A datagram that announces too much costs no other.
    const Bytes tooLarge = MakeFrame('x', 1000000);
    stranger.Write(WithPrefix({tooLarge.begin(), tooLarge.begin() + 1000}), "127.0.0.1", nPort);
    stranger.Write(WithPrefix(MakeFrame('d', 0)), "127.0.0.1", nPort);
    ASSERT_TRUE(recorder.Await({"a0", "b0", "c0", "d0"}));
    anyone->Close();
    client->Close();
}

TEST_F(UdpClientTest, GivesUpASilentPeer) {
    struct Owner : ITPListener {
        int32_t onData(uint32_t, int32_t, std::span<const uint8_t>, const CNetAddress&) override { return 0; }
        int32_t onDisconnect(uint32_t, int32_t) override { return ++nLosses; }
        std::atomic<int> nLosses{0};
    } owner;
    CDatagramPeer peer;
    const auto client = AX_OS::MakeRef<TPUDPClient>(&owner, 0);
    ASSERT_EQ(client->BindOpen("127.0.0.1", 0, "127.0.0.1", peer.GetPort()), 0);
    client->SetHeartbeat("x", 1, 20ms);
    EXPECT_TRUE(Await([&] {
        client->DoHeartbeat();
        return owner.nLosses > 0;
    }));
    EXPECT_EQ(peer.Read(), Bytes{'x'});
    EXPECT_FALSE(client->IsConnected());
    client->Close();
    EXPECT_EQ(owner.nLosses, 1);
}

// A key picture comes in one burst.
TEST_F(UdpClientTest, LosesNothingWhileItsOwnerIsBusy) {
    struct Owner : ITPListener {
        int32_t onData(uint32_t, int32_t, std::span<const uint8_t>, const CNetAddress&) override {
            bSent.wait(false);
            return ++nDatagrams;
        }
        std::atomic<bool> bSent{false};
        std::atomic<int> nDatagrams{0};
    } owner;
    constexpr int kDatagrams = 150;
    CDatagramPeer peer;
    const auto client = AX_OS::MakeRef<TPUDPClient>(&owner, 0);
    ASSERT_EQ(client->BindOpen("127.0.0.1", 0, "127.0.0.1", peer.GetPort()), 0);
    for (int i = 0; i < kDatagrams; ++i)
        peer.Write(Bytes(1400), "127.0.0.1", client->GetLocalAddress().nPort);
    owner.bSent = true;
    owner.bSent.notify_all();
    EXPECT_TRUE(Await([&] { return owner.nDatagrams >= kDatagrams; })) << owner.nDatagrams;
    client->Close();
}

class BroadcastTest : public TransportTest {
  protected:
    BroadcastTest() { SetSetting("broadcast.target", "127.255.255.255"); }
    ~BroadcastTest() override { ClearSetting("broadcast.target"); }
};

TEST_F(BroadcastTest, ReachesEverybodyOnItsPort) {
    CRecorder recorders[2];
    std::vector<AX_OS::CRefPtr<CSDKBroadcast>> sockets;
    for (auto& recorder : recorders)
        sockets.push_back(AX_OS::MakeRef<CSDKBroadcast>(&recorder, 0, kTestParser));
    const uint16_t nPort = OpenOnFreePort([&](uint16_t n) { return sockets[0]->BindOpen(nullptr, 0, nullptr, n); });
    ASSERT_EQ(sockets[1]->BindOpen(nullptr, 0, nullptr, nPort), 0);
    EXPECT_EQ(sockets[0]->Send(1, MakeBuffer(MakeFrame('a', 100))), kTransportSent);
    for (auto& recorder : recorders)
        EXPECT_TRUE(recorder.Await({"a100"}));
    for (auto& socket : sockets)
        socket->Stop();
}

TEST_F(BroadcastTest, KeepsPlugAndPlayAnnouncements) {
    const auto receiver = AX_OS::MakeRef<CPNPBroadcast>(nullptr, 0, kTestParser);
    OpenOnFreePort([&](uint16_t n) { return receiver->BindOpen(nullptr, n, nullptr, n); });
    SetSetting("pnp.key", "abc");
    Bytes scrambled{'a', 'b', 'c', 'a' ^ 1};
    EXPECT_EQ(receiver->Send(1, MakeBuffer(scrambled)), kTransportSent);
    EXPECT_EQ(receiver->Send(2, MakeBuffer(Bytes(30, 'b'))), kTransportSent);
    CPNPBroadcast::Datagrams datagrams;
    ASSERT_TRUE(Await([&] {
        for (auto& datagram : receiver->GetDevices())
            datagrams.push_back(datagram);
        return datagrams.size() == 2;
    }));
    ClearSetting("pnp.key");
    ScramblePnp(scrambled);
    const auto first = datagrams[0]->GetBytes();
    EXPECT_EQ(Bytes(first.begin(), first.end()), (Bytes{0, 0, 0, 1}));
    EXPECT_EQ(datagrams[1]->GetLength(), 30);
    receiver->Stop();
}

TEST_F(UdpClientTest, AMulticastReceiverHearsOneDevice) {
    constexpr char kGroup[] = "239.77.1.2";
    CRecorder recorder;
    const auto receiver = AX_OS::MakeRef<CSDKMulticast>(&recorder, 0, kTestParser, "127.0.0.1");
    const uint16_t nPort = OpenOnFreePort([&](uint16_t n) { return receiver->BindOpen("127.0.0.1", 0, kGroup, n); });
    const auto second = AX_OS::MakeRef<CSDKMulticast>(&recorder, 0, kTestParser, "127.0.0.10");
    ASSERT_EQ(second->BindOpen("127.0.0.1", 0, "239.77.1.3", nPort), 0);

    CDatagramPeer device;
    CDatagramPeer other("127.0.0.2");
    for (CDatagramPeer* pPeer : {&device, &other}) {
        const in_addr interface { htonl(INADDR_LOOPBACK) };
        setsockopt(pPeer->Get(), IPPROTO_IP, IP_MULTICAST_IF, &interface, sizeof(interface));
    }
    other.Write(WithPrefix(MakeFrame('x', 1)), kGroup, nPort);
    device.Write(WithPrefix(MakeFrame('a', 92)), kGroup, nPort);
    device.Write(WithPrefix(MakeFrame('y', 1)), "239.77.1.3", nPort);
    device.Write(WithPrefix(MakeFrame('b', 1)), kGroup, nPort);
    EXPECT_TRUE(recorder.Await({"a92", "b1"}));
    receiver->Close();
    second->Close();
}

}  // namespace
