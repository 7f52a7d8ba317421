// The links of the NAT-traversal client: two clients in one process, with a service between them.
#include "transport/nat_service.h"

namespace {

class NatLinks : public testing::Test {
  protected:
    // Both are registered; the second is a device with a known id.
    void Start() {
        ASSERT_TRUE(m_device.Start());
        ASSERT_TRUE(m_client.Start());
    }
    int32_t Connect() { return m_client.m_nat.wq_nat_connect("device", true); }

    CNatService m_service;
    CNatParty m_device{m_service, "device"};
    CNatParty m_client{m_service};
};

TEST_F(NatLinks, CarryABlockOfAnySizeBothWays) {
    for (const uint32_t nVersion : {53U, 35U}) {
        SCOPED_TRACE(nVersion);
        m_service.m_nVersion = nVersion;
        Start();
        const int32_t nLink = Connect();
        ASSERT_EQ(nLink, 1);
        for (const size_t nSize : {1U, 1376U, 1377U, 10401U, 200000U}) {
            const Bytes data = MakeBytes(nSize);
            EXPECT_EQ(m_client.m_nat.wq_nat_send(nLink, data, true), static_cast<int32_t>(nSize));
            ASSERT_TRUE(m_device.AwaitData(data));
            const int32_t nBack = m_device.AwaitLink();
            EXPECT_EQ(m_device.m_nat.wq_nat_send(nBack, data, true), static_cast<int32_t>(nSize));
            ASSERT_TRUE(m_client.AwaitData(data));
        }
        EXPECT_EQ(m_client.m_nat.wq_nat_send(nLink, {}, true), 0);
        const Bytes small = MakeBytes(100);
        EXPECT_EQ(m_device.m_nat.SendBlock(1, {.nType = 0xE305, .nSecondWord = 7}, small), 100);
        EXPECT_TRUE(m_client.Await("record 58117 7 100"));

        EXPECT_EQ(m_client.m_nat.wq_nat_send_port(nLink, 0, small), -3);
        EXPECT_EQ(m_client.m_nat.wq_nat_send_port(nLink, 9, MakeBytes(1401)), -2);
        EXPECT_EQ(m_client.m_nat.wq_nat_send_port(101, 9, small), -1);
        EXPECT_EQ(m_client.m_nat.wq_nat_send_port(2, 9, small), 0);
        EXPECT_EQ(m_client.m_nat.wq_nat_send_port(nLink, 9, small), 100);
        if (nVersion < 36) {
            EXPECT_TRUE(m_device.Await("port 9 100"));
        }

        // A stream just ends; without one the peer says so.
        m_client.m_nat.wq_nat_close(nLink);
        EXPECT_TRUE(m_device.Await(nVersion < 36 ? "down 1 4" : "down 1 2"));
        EXPECT_EQ(m_client.m_nat.wq_nat_send(nLink, small, true), 0);
        EXPECT_EQ(m_client.m_nat.wq_nat_send(0, small, true), -1);
    }
}

TEST_F(NatLinks, LoseNothingOnABadPath) {
    for (const uint32_t nVersion : {53U, 35U}) {
        SCOPED_TRACE(nVersion);
        m_service.m_nVersion = nVersion;
        Start();
        const int32_t nLink = Connect();
        ASSERT_EQ(nLink, 1);
        m_service.m_nLossPercent = 10;
        m_service.m_nDoublePercent = 5;
        m_service.m_nSwapPercent = 5;
        const Bytes data = MakeBytes(nVersion < 36 ? 50000 : 2000000);
        EXPECT_EQ(m_client.m_nat.wq_nat_send(nLink, data, true), static_cast<int32_t>(data.size()));
        EXPECT_TRUE(m_device.AwaitData(data));
        m_service.m_nLossPercent = m_service.m_nDoublePercent = m_service.m_nSwapPercent = 0;
    }
}

// One side knows that the path is open and takes no more probes; the other one has missed the news.
TEST_F(NatLinks, ComeUpOnBothSidesWhenAKeepaliveIsLost) {
    Start();
    m_service.m_bDropAnswers = true;
    m_service.m_nLostKeepalives = 1;
    const int32_t nLink = Connect();
    ASSERT_EQ(nLink, 1);
    const Bytes data = MakeBytes(10000);
    EXPECT_EQ(m_client.m_nat.wq_nat_send(nLink, data, true), 10000);
    EXPECT_TRUE(m_device.AwaitData(data));
}

TEST_F(NatLinks, GoThroughTheRelayWhenThereIsNoOtherWay) {
    Start();
    const CNatSeconds seconds(600);
    m_service.m_bRelay = true;
    m_service.m_nLossPercent = 100;
    const int32_t nLink = Connect();
    ASSERT_EQ(nLink, 1);
    const Bytes data = MakeBytes(50000);
    m_client.m_nat.wq_nat_send(nLink, data, true);
    EXPECT_TRUE(m_device.AwaitData(data));
    EXPECT_EQ(m_service.GetCount(kWQRelayRelease), 0u);
}

TEST_F(NatLinks, TellWhyTheyFail) {
    struct Case {
        const char* szNote;
        uint32_t nSecondMs;  // short where somebody is waited for in vain
        std::function<void()> prepare;
    };
    const Case cases[] = {
        {"down 1 6", 50, [&] { m_service.m_nLinkState = 0; }},
        {"down 1 1", 1000, [&] { m_service.m_nLinkState = -1; }},
        {"down 1 7", 300, [&] { m_service.m_bIntroduce = false; }},
        {"down 1 8", 1000,
         [&] {
             // The service tells the device to take no links.
             CWQMessage setting(kWQStatisticsSetting, 40);
             setting.U32At(12, 5);
             setting.CipherTextAt(16, 24, "5");
             m_service.SendAsServer(0, setting, m_service.FindClient("device"));
         }},
    };
    Start();
    for (const Case& test : cases) {
        SCOPED_TRACE(test.szNote);
        CNatSeconds seconds(test.nSecondMs);
        test.prepare();
        EXPECT_EQ(Connect(), 0);
        EXPECT_TRUE(m_client.Await(test.szNote));
        m_service.m_nLinkState = 1;
        m_service.m_bIntroduce = true;
    }
    // The device has heard of none of them.
    EXPECT_EQ(m_device.GetNotes(), std::vector<std::string>{});
}

TEST_F(NatLinks, FailWhenNoProbeGetsThrough) {
    Start();
    m_service.m_nLossPercent = 100;
    EXPECT_EQ(m_client.m_nat.wq_nat_connect("device", false), 1);
    EXPECT_TRUE(Await([&] { return m_service.m_nPathDatagrams > 1; }));
    const CNatSeconds seconds(20);
    EXPECT_TRUE(m_client.Await("down 1 3"));
    EXPECT_EQ(m_device.GetNotes(), std::vector<std::string>{});
}

TEST_F(NatLinks, EndAfterTheTimeOutOfTheCaller) {
    m_client.m_nat.wq_nat_set_timeout(100);
    Start();
    m_service.m_nLossPercent = 100;
    EXPECT_EQ(Connect(), -3);
    EXPECT_EQ(m_client.GetNotes(), std::vector<std::string>{});
}

TEST_F(NatLinks, EndWhenThePeerFallsSilent) {
    for (const uint32_t nVersion : {53U, 35U}) {
        SCOPED_TRACE(nVersion);
        m_service.m_nVersion = nVersion;
        Start();
        Intervals().nNatSecondMs = 300;
        ASSERT_EQ(Connect(), 1);
        ASSERT_TRUE(m_device.Await("up 1"));
        const CNatSeconds seconds(20);
        m_service.m_nLossPercent = 100;
        EXPECT_TRUE(m_client.Await("down 1 2"));
        EXPECT_TRUE(m_device.Await("down 1 2"));
        m_service.m_nLossPercent = 0;
    }
}

TEST_F(NatLinks, AreAHundredAtMost) {
    Start();
    const CNatSeconds seconds(10000);
    m_service.m_nLinkState = 0;
    for (int32_t i = 1; i <= 100; ++i)
        EXPECT_EQ(m_client.m_nat.wq_nat_connect("device", false), i);
    EXPECT_EQ(m_client.m_nat.wq_nat_connect("device", false), -2);
    m_client.m_nat.wq_nat_close(50);
    EXPECT_TRUE(Await([&] { return m_client.m_nat.wq_nat_connect("device", false) == 50; }));
}

// Strangers know where the sockets are, but not what is said there.
TEST_F(NatLinks, SurviveWhatStrangersSend) {
    m_service.m_nVersion = 35;
    Start();
    const int32_t nLink = Connect();
    ASSERT_EQ(nLink, 1);
    const CFileDescriptor stranger = CNatService::Bind("127.0.0.9");
    std::mt19937 random(1);
    const uint16_t nFirst = m_service.FindClient("device").nPort;
    for (const uint16_t nType : {1001, 1003, 1004, 1005, 1007, 1011, 1013, 1015, 1017, 2000,
                                 2001, 2002, 2003, 2004, 2005, 2006, 2007, 2008, 3002, 5002}) {
        for (uint32_t nPort = nFirst; nPort < nFirst + 300U; ++nPort) {
            Bytes data = MakeBytes(4 + random() % 600, nPort);
            CFieldWriter fields(data.data(), data.size());
            fields.U16At(0, kWQMagic);
            fields.U16At(2, nType);
            const CNetAddress target{htonl(INADDR_LOOPBACK), static_cast<uint16_t>(nPort)};
            SendTo(stranger.Get(), data, &target);
        }
    }
    const Bytes data = MakeBytes(30000);
    EXPECT_EQ(m_client.m_nat.wq_nat_send(nLink, data, true), 30000);
    EXPECT_TRUE(m_device.AwaitData(data));
    EXPECT_EQ(m_device.GetNotes(), std::vector<std::string>{"up 1"});
    EXPECT_EQ(m_device.m_nat.wq_nat_get_status(), 1);
}

}  // namespace
