#include "device/discovery/ddns_comm_mdl.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include "device/asked_device.h"
#include "device/requests/device_requests.h"
#include "transport/socket_calls.h"

namespace {

class DDNSQuery : public SessionFixture {
  protected:
    ~DDNSQuery() override { LogOut(); }

    // Each question has a login without a device.
    uint32_t Ask(uint16_t nPort, uint32_t nWaitMs = 20000) {
        LogOut();
        CSDKDataCenter& center = CSDKDataCenter::GetInstance();
        m_nLogin = center.NewLoginID();
        const AX_OS::CRefPtr<CApiCommMdl> apiMdl(new CApiCommMdl(m_nLogin));
        center.RegisterCommMdl(apiMdl);
        center.SetApiCommTag(m_nLogin, apiMdl->GetName());
        return QueryIPByResolveSvr(m_nLogin, {50, 0, "127.0.0.1", nPort, "front door"}, m_strAnswer, nWaitMs);
    }
    void LogOut() { CSDKDataCenter::GetInstance().DelLogin(m_nLogin); }

    int32_t m_nLogin = 0;
    std::string m_strAnswer;
};

TEST_F(DDNSQuery, BringsTheServersAnswer) {
    CSimulatedDevice server;
    server.SetAnswer(0x81, 50, std::string(164, 'a'));
    EXPECT_EQ(Ask(server.GetPort()), 0u);
    EXPECT_EQ(m_strAnswer, std::string(164, 'a'));
    EXPECT_EQ(server.WaitFor(0x81).GetBody(), "front door");
    EXPECT_EQ(server.WaitFor(0x81).Get8(8), 50);
    server.WaitForLinks(CDeviceLink::kNew, 1);
    LogOut();
    server.WaitForLinks(CDeviceLink::kNew, 0);
}

TEST_F(DDNSQuery, FailsWithTheServer) {
    CSimulatedDevice server;
    EXPECT_EQ(Ask(server.GetPort()), QVNET_ERROR_FAILED);  // it doesn't know the name
    server.Disturb(0x81, {.nCopies = 0});
    EXPECT_EQ(Ask(server.GetPort(), 50), QVNET_ERROR_NO_ANSWER);
    server.GoOffline();
    EXPECT_EQ(Ask(server.GetPort(), 3600000), QVNET_ERROR_FAILED);  // at once
    EXPECT_EQ(QueryIPByResolveSvr(0, {}, m_strAnswer), QVNET_ERROR_FAILED);
}

// A server whose system takes no more connections neither accepts nor refuses.
TEST_F(DDNSQuery, GivesUpWhenTheServerCantBeReached) {
    CFileDescriptor listener(socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_TRUE(BindSocket(listener.Get(), {htonl(INADDR_LOOPBACK), 0}));
    ASSERT_EQ(listen(listener.Get(), 0), 0);
    const CNetAddress address = GetSocketAddress(listener.Get());
    std::vector<CFileDescriptor> waiting;
    for (int i = 0; i < 4; ++i) {
        waiting.push_back(MakeTcpSocket());
        StartConnect(waiting.back().Get(), address);
    }
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(Ask(address.nPort, 3600000), QVNET_ERROR_FAILED);
}

}  // namespace
