// The session with the NAT-traversal service: registration, keys, queries.
#include "transport/nat_service.h"

namespace {

class NatSession : public testing::Test {
  protected:
    CNatService m_service;
    CNatParty m_party{m_service};
    CWQNat& m_nat = m_party.m_nat;
};

uint32_t U32(const Bytes& message, size_t nOffset) {
    return CByteReader(message).U32At(nOffset);
}

TEST(NatCipher, IsThePublishedOne) {
    Bytes block(8);
    Encipher(block, {});
    EXPECT_EQ(block, (Bytes{0x0A, 0x3A, 0xEA, 0x41, 0x40, 0xA9, 0xBA, 0x94}));
    Decipher(block, {});
    EXPECT_EQ(block, Bytes(8));
}

TEST_F(NatSession, RegistersAndLearnsItsNatType) {
    EXPECT_EQ(m_nat.wq_nat_get_status(), -1);
    EXPECT_EQ(m_nat.wq_nat_connect("device", true), -1);
    const CNatSeconds seconds(300);
    m_service.m_nKeepalive = 1;
    // It asks another server to write to it. Even the socket that had written to nobody else gets that, unless the
    // machine is too slow for the wait.
    uint32_t nNatType = 0;
    EXPECT_TRUE(Await([&] {
        m_service.Forget();
        EXPECT_TRUE(m_party.Start());
        Await([&] { return (nNatType = U32(m_service.Await(kWQRegistration), 12)) != 0; });
        m_nat.wq_nat_exit();
        return nNatType == 2;
    }));
    const Bytes hello = m_service.Await(kWQHello);
    ASSERT_EQ(hello.size(), 12u);
    EXPECT_EQ(U32(hello, 8), 50u << 16 | 1);
    EXPECT_EQ(CWQPacket(m_service.Await(kWQDetection), {}).TextAt(4, 16), "127.0.0.3");
    const Bytes registration = m_service.Await(kWQRegistration);
    ASSERT_EQ(registration.size(), 60u);
    EXPECT_EQ(U32(registration, 8), 53u);
    EXPECT_EQ(U32(registration, 16), 40u);
    const std::string strId = CWQPacket(registration, {}).CipherTextAt(20, 40);
    EXPECT_EQ(strId.size(), 32u);
    EXPECT_EQ(strId.find_first_not_of("0123456789abcdef"), std::string::npos);
}

TEST_F(NatSession, RegistersWhileALibraryIsBeingLoaded) {
    const CNatSeconds seconds(20);
    m_service.m_bSilent = true;
    ASSERT_EQ(m_nat.wq_nat_init(m_service.GetAddress(), m_service.GetPort(), "client", 0, {}), 1);
    m_nat.wq_nat_set_key(CNatService::kKey);
    const CLibraryBeingLoaded library;
    m_service.m_bSilent = false;
    EXPECT_TRUE(Await([&] { return m_service.GetCount(kWQKeyRegistration) > 0; }));
}

TEST_F(NatSession, ReadsAnEncipheredServerList) {
    m_service.m_bCipherList = true;
    EXPECT_TRUE(m_party.Start());
}

TEST_F(NatSession, StaysRegisteredAndNoticesWhenItIsNot) {
    const CNatSeconds seconds(20);
    m_service.m_nKeepalive = 1;
    ASSERT_TRUE(m_party.Start());
    EXPECT_TRUE(Await([&] { return m_service.GetCount(kWQRegistration) > 3; }));
    m_service.m_bSilent = true;
    EXPECT_TRUE(Await([&] { return m_nat.wq_nat_get_status() == 0; }));
    // After five messages without an answer it looks for the service again.
    m_service.Forget();
    m_service.Await(kWQHello);
    m_service.m_bSilent = false;
    EXPECT_TRUE(Await([&] { return m_nat.wq_nat_get_status() == 1; }));
}

TEST_F(NatSession, ProvesThatItHasTheKey) {
    const CNatSeconds seconds(20);
    m_service.m_nKeepalive = 1;
    ASSERT_TRUE(m_party.Start(CNatService::kKey));
    // It may have registered without the key before the key was set; the next time it has it.
    m_service.Await(kWQKeyRegistration);
    EXPECT_TRUE(Await([&] { return m_nat.wq_nat_get_status() == 1; }));
    m_nat.wq_nat_set_key("another");
    EXPECT_TRUE(Await([&] { return m_nat.wq_nat_get_status() == -2; }));
    EXPECT_EQ(m_nat.wq_nat_connect("device", true), -1);
    m_service.m_bSilent = true;
    m_nat.wq_nat_set_key(CNatService::kKey);
    EXPECT_TRUE(Await([&] { return m_nat.wq_nat_get_status() == 0; }));
    m_service.m_bSilent = false;
    EXPECT_TRUE(Await([&] { return m_nat.wq_nat_get_status() == 1; }));
}

TEST_F(NatSession, QueriesADevice) {
    char szReply[1024];
    std::string strService;
    EXPECT_EQ(m_nat.wq_nat_query("device", szReply, strService), -3);
    CNatParty device(m_service, "device");
    ASSERT_TRUE(device.Start());
    ASSERT_TRUE(m_party.Start());
    EXPECT_EQ(m_nat.wq_nat_query(nullptr, szReply, strService), -3);
    EXPECT_EQ(m_nat.wq_nat_query("nobody", szReply, strService), -1);
    const int32_t nSize = m_nat.wq_nat_query("device", szReply, strService);
    ASSERT_GT(nSize, 10);
    EXPECT_EQ(strService, "127.0.0.1:8000");
    EXPECT_EQ(std::string(szReply, 10), R"({"wanport")");
    EXPECT_EQ(m_nat.wq_nat_query("device", std::span(szReply).first(10), strService), 10);
    m_service.m_nLostQueries = 1;
    EXPECT_EQ(m_nat.wq_nat_query("device", szReply, strService), nSize);

    const CNatSeconds seconds(20);
    m_service.m_bSilent = true;
    EXPECT_EQ(m_nat.wq_nat_query("device", szReply, strService), -2);
}

// A server that has gone mad, or somebody who uses its address.
TEST_F(NatSession, SurvivesAnyDatagram) {
    m_party.m_strId = "client";
    ASSERT_TRUE(m_party.Start());
    m_service.m_nLinkState = 0;
    m_nat.wq_nat_connect("device", false);
    const CNetAddress session = m_service.FindClient("client");
    const CNetAddress link{session.nAddress, CByteReader(m_service.Await(kWQIntroduction)).U16At(226)};
    std::mt19937 random(1);
    for (int i = 0; i < 20000; ++i) {
        constexpr uint16_t kTypes[] = {1001, 1003, 1004, 1005, 1007, 1011, 1013, 1015, 1017, 1022, 2000,
                                       2001, 2002, 2003, 2004, 2005, 2006, 2007, 2008, 3002, 5002};
        CWQMessage message(static_cast<EWQType>(kTypes[random() % std::size(kTypes)]), 4 + random() % 600);
        message.BytesAt(4, MakeBytes(message.GetBytes().size() - 4, random()));
        m_service.SendAsServer(0, message, i % 2 ? link : session);
    }
    m_service.m_nLinkState = 1;
    EXPECT_TRUE(m_party.Start());
}

}  // namespace
