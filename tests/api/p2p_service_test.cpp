// Devices outside the local network: the watch over them, their P2P setting, and the links that they open themselves.
#include <memory>

#include "api/api_test.h"
#include "transport/nat_service.h"

namespace {

class P2PWatchTest : public testing::Test {
  protected:
    P2PWatchTest() { Init(); }
    ~P2PWatchTest() override { QVNET_Cleanup(); }

    void Init() { EXPECT_EQ(QVNET_InitEx(nullptr, nullptr, m_service.GetAddress(), m_service.GetPort()), 1); }
    std::unique_ptr<CWQNat> Register(const char* szSerial) {
        auto pDevice = std::make_unique<CWQNat>();
        EXPECT_EQ(pDevice->wq_nat_init(m_service.GetAddress(), m_service.GetPort(), szSerial, 0, {}), 1);
        EXPECT_TRUE(Await([&] { return pDevice->wq_nat_get_status() > 0; }));
        return pDevice;
    }
    static void OnState(const char* szSerial, int32_t nState, void* pUser) {
        static_cast<CEvents*>(pUser)->Add(std::string(szSerial) + " " + std::to_string(nState));
    }

    CEvents m_events;
    CNatService m_service;
};

TEST_F(P2PWatchTest, AsksForADevice) {
    const auto pDevice = Register("THERE");
    char szState[40] = "";
    EXPECT_EQ(QVNET_GetP2PDevState("THERE", szState, sizeof(szState)), 1);
    EXPECT_THAT(szState, testing::EndsWith(":8000"));
    EXPECT_EQ(QVNET_GetP2PDevState("THERE", nullptr, 0), 1);
    EXPECT_EQ(QVNET_GetP2PDevState("AWAY", nullptr, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NAT_NO_DEVICE);
    EXPECT_EQ(QVNET_SetYRServer("192.0.2.1", 80, 0, 0), 1);
    EXPECT_EQ(QVNET_GetLastError(), 0U);
}

TEST_F(P2PWatchTest, TellsEachChangeOnce) {
    EXPECT_EQ(QVNET_P2PListen("0123ABCG"), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_P2PListen("0123ABCF"), 1);
    EXPECT_EQ(QVNET_P2PListen("0123ABCF"), 0);
    QVNET_P2PSetStateCallBack(OnState, &m_events, 10);
    EXPECT_TRUE(m_events.AwaitEvent("0123ABCF 0"));
    const auto pDevice = Register("0123ABCF");
    EXPECT_TRUE(m_events.AwaitEvent("0123ABCF 1"));
    const size_t nQueries = m_service.GetCount(kWQQuery);
    EXPECT_TRUE(Await([&] { return m_service.GetCount(kWQQuery) > nQueries + 3; }));
    EXPECT_EQ(m_events.CountOf("0123ABCF 0"), 1);
    EXPECT_EQ(m_events.CountOf("0123ABCF 1"), 1);

    // Neither the list nor the callback outlives the library.
    QVNET_Cleanup();
    Init();
    EXPECT_EQ(QVNET_P2PListen("0123ABCF"), 1);
    std::this_thread::sleep_for(50ms);
    EXPECT_EQ(m_events.CountOf("0123ABCF 1"), 1);
}

TEST_F(P2PWatchTest, IsStoppedFromItsCallback) {
    QVNET_P2PListen("FIRST");
    QVNET_P2PListen("SECOND");
    const auto stop = [](const char* szSerial, int32_t nState, void* pUser) {
        QVNET_P2PStopListen(nullptr, 1);
        OnState(szSerial, nState, pUser);
    };
    QVNET_P2PSetStateCallBack(stop, &m_events, 10);
    EXPECT_TRUE(m_events.AwaitEvent("FIRST 0"));
    QVNET_Cleanup();
    EXPECT_FALSE(m_events.Has("SECOND 0"));
    EXPECT_EQ(m_service.GetCount(kWQQuery), 1U);
}

using OutsideLinkTest = ApiTest;

TEST_F(OutsideLinkTest, ReadsAndWritesTheP2PSetting) {
    CSimulatedDevice device({.features = {}});
    const int32_t lLoginID = LogIn(device);
    device.SetF5("P2P_SERVICE", R"({"Enable":1,"DeviceID":"id","Password":"1234567","LocalPort":7})");
    QVNET_P2P_SERVICE_CFG config;
    ASSERT_EQ(QVNET_GetP2PSeviceCfg(lLoginID, &config), 1);
    config.TransferPlan = 2;
    ASSERT_EQ(QVNET_SetP2PSeviceCfg(lLoginID, &config), 1);
    // The password stays, which is too long for the structure.
    EXPECT_EQ(device.GetF5("P2P_SERVICE").ToText(),
              R"({"DeviceID":"id","Enable":1,"LocalPort":7,"Password":"1234567","TransferPlan":2})"
              "\n");

    std::array<int32_t, 2> states{7, 7};
    EXPECT_EQ(QVNET_GetP2PNetState(lLoginID, 0, &states[0], &states[1]), 1);
    EXPECT_THAT(states, testing::ElementsAre(1, 0));
    EXPECT_EQ(QVNET_GetP2PNetState(lLoginID, 12345, &states[0], &states[1]), 0);
    EXPECT_EQ(QVNET_GetP2PNetState(lLoginID, 0, &states[0], nullptr), 0);
    EXPECT_EQ(QVNET_GetP2PNetState(0, QVNET_RealPlay(lLoginID, 0, nullptr), &states[0], &states[1]), 1);
    EXPECT_THAT(states, testing::ElementsAre(0, 0));
}

TEST_F(OutsideLinkTest, OrdersReverseLinksAndHearsOfThem) {
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    device.On(0xF5, [](const CDeviceRequest&) { return F5Message(R"({"Request":{"Name":"REVERSE_LINK"}})"); });
    struct {
        QVNET_REV_LINK_CFG config{2, {{"192.0.2.1", 80, 3, {}}}};
        QVNET_REV_LINK_INFO second{"192.0.2.2", 81, 4, {}};
    } order;
    EXPECT_EQ(QVNET_SetRevLink(lLoginID, &order.config), 1);
    EXPECT_EQ(device.GetRequests(0xF5).back().GetBody(),
              R"({"Request":{"Name":"REVERSE_LINK","OperateType":"SetLink"},"info":[{"ip":"192.0.2.1","linkcount":3,)"
              R"("port":80},{"ip":"192.0.2.2","linkcount":4,"port":81}],"validcount":2})"
              "\n");
    order.config.validcount = INT32_MAX;
    EXPECT_EQ(QVNET_SetRevLink(lLoginID, &order.config), 0);

    const auto report = [&](const std::string& strPort) {
        device.Push(F5Message(R"({"Notify":{"OperateType":"Notify","Name":"REVERSE_INFO"},"ip":"a","ret":5,"port":)" +
                              strPort + "}"));
    };
    const auto onReport = [](int32_t, const QVNET_REV_LINK_INFO* pInfo, void* pUser) {
        static_cast<CEvents*>(pUser)->Add(pInfo->ip + (" " + std::to_string(pInfo->port)) + " " +
                                          std::to_string(pInfo->linkcount));
    };
    EXPECT_EQ(QVNET_ListenRevLink(lLoginID, onReport, &m_events), 1);
    EXPECT_EQ(QVNET_ListenRevLink(lLoginID, nullptr, nullptr), 0);
    report("80");
    EXPECT_TRUE(m_events.AwaitEvent("a 80 5"));
    EXPECT_EQ(QVNET_StopRevLink(lLoginID), 1);
    QVNET_SetHeartBeatCallBack(CEvents::OnHeartbeat, &m_events);
    report("81");
    device.Push(CDeviceFrame(0xB1));
    EXPECT_TRUE(m_events.AwaitEvent(Event("alive", lLoginID, "SIM0000001")));
    EXPECT_FALSE(m_events.Has("a 81 5"));
}

}  // namespace
