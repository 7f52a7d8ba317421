// Device sessions that are opened, lost and restored.
#include <gtest/gtest.h>

#include "message/inner_messages.h"
#include "protocol/control_messages.h"
#include "runtime/callback_slots.h"
#include "runtime/callback_threads.h"
#include "test_modules.h"

namespace {

struct LiveView : CTestModule<>, ILiveView {
    int32_t StartRealStream() override { return ++m_nStarts > m_nRefusals; }
    std::atomic<int> m_nStarts{0}, m_nRefusals{0};
};

class Control : public Framework {
  protected:
    void SetUp() override {
        Framework::SetUp();
        Intervals().nOfflineHoldMs = 20;
        Intervals().nUnfinishedLoginMs = 10;
        Intervals().nReconnectMs = 20;
        SetModuleFactory(kDeviceModule, [](int32_t, int32_t) {
            const CRefPtr<CTestModule<>> module(new CTestModule<>);
            module->m_bAnswers = true;
            return CCommMdlRef(module);
        });
        SetModuleFactory(kLiveViewModule, [](int32_t, int32_t) { return CCommMdlRef(new LiveView); });
        SetCallback(kDisconnectCallback, m_nDisconnects);
    }
    void TearDown() override {
        Framework::TearDown();
        SetModuleFactory(kDeviceModule, nullptr);
        SetModuleFactory(kLiveViewModule, nullptr);
        Intervals().nOfflineHoldMs = 5000;
        Intervals().nUnfinishedLoginMs = 1000;
        Intervals().nReconnectMs = 10000;
    }
    // The callback adds the login to the sum.
    static void SetCallback(CCallbackSlot<DisConnectCallBack> slot, std::atomic<int64_t>& nSum) {
        CSDKDataCenterEx::GetInstance().SetCallback<DisConnectCallBack>(
            slot,
            [](int32_t nLoginID, const char* szAddress, int32_t nPort, void* pUser) {
                EXPECT_STREQ(szAddress, "10.0.0.1");
                EXPECT_EQ(nPort, 80);
                *static_cast<std::atomic<int64_t>*>(pUser) += nLoginID;
            },
            &nSum);
    }
    template <class Message>
    static void PostFrom(CCommMdl& module, int32_t nLoginID, bool bMayReconnect) {
        const CRefPtr<Message> message(new Message);
        message->m_event = {"", "10.0.0.1", 80, 0, 0, nLoginID, bMayReconnect};
        module.PostPdu(message);
    }
    template <class Message>
    static void Post(const Login& login, bool bMayReconnect = true) {
        PostFrom<Message>(*login.device, login.nId, bMayReconnect);
    }
    bool IsLoggedIn(const Login& login) const { return !m_center.GetDeviceCommTag(login.nId).empty(); }

    std::atomic<int64_t> m_nDisconnects{0}, m_nReconnects{0};
};

TEST_F(Control, LoginRequestReachesANewDeviceConnection) {
    const int32_t nLoginID = m_center.NewLoginID();
    const CRefPtr<CTestApiMdl> api(new CTestApiMdl(nLoginID));
    m_center.RegisterCommMdl(api);
    const auto request = CDvripLogin::Create();
    request->SetTimeout(30000);
    const auto answer = api->SendPduSync(request).Cast<CDvripLoginAck>();
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->GetSubId(), "0");
    const auto device = m_center.FindCommMdl(m_center.GetDeviceCommTag(nLoginID));
    ASSERT_TRUE(device);
    EXPECT_EQ(device->GetCmdDealMdl(), api->GetCmdDealMdl());
}

TEST_F(Control, RequestThatFindsNoDeviceIsAnsweredAtOnce) {
    const CRefPtr<CTestApiMdl> api(new CTestApiMdl(m_center.NewLoginID()));
    m_center.RegisterCommMdl(api);
    const auto dialIn = CDvripLogin::Create();
    dialIn->m_nLoginKind = 10;
    dialIn->m_strAddress = "unknown serial";
    const auto ended = CDvripLogin::Create();  // the application logs out while it logs in
    for (const CPduRef& request : {CPduRef(dialIn), CPduRef(CDDNSRequest::Create()), CPduRef(ended)}) {
        if (request == ended) m_center.DelLogin(api->GetLoginID());
        request->SetTimeout(600000);
        const auto answer = api->SendPduSync(request);
        ASSERT_TRUE(answer);
        EXPECT_EQ(answer->GetSubId(), "-2");
    }
}

TEST_F(Control, LoginFailsAtOnceWhenItsConnectionDoesNotStart) {
    struct CFailing : CTestModule<> {
        bool Start() override { return false; }
    };
    const CRefPtr<CFailing> module(new CFailing);
    SetModuleFactory(kDeviceModule, [module](int32_t, int32_t) { return CCommMdlRef(module); });
    const CRefPtr<CTestApiMdl> api(new CTestApiMdl(m_center.NewLoginID()));
    m_center.RegisterCommMdl(api);
    const auto request = CDvripLogin::Create();
    request->SetTimeout(30000);
    const auto answer = api->SendPduSync(request);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->GetSubId(), "-2");
    EXPECT_TRUE(module->m_bStopped);
    EXPECT_FALSE(m_center.FindCommMdl(module->GetName()));
}

TEST_F(Control, LogoutCancelsTheReportOfALoginThatHasEnded) {
    std::atomic<bool> bGoOn{false};
    CCallbackThreads::Connections().Post(1, [&] { Await([&] { return bGoOn.load(); }); });
    const Login login = MakeLogin();
    const Login last = MakeLogin();
    Post<CInterDeviceDiscon>(login);
    EXPECT_TRUE(Await([&] { return !IsLoggedIn(login); }));
    EXPECT_FALSE(m_center.DelLogin(login.nId));
    bGoOn = true;
    Post<CInterDeviceDiscon>(last);
    EXPECT_TRUE(Await([&] { return m_nDisconnects >= last.nId; }));
    EXPECT_EQ(m_nDisconnects, last.nId);
}

TEST_F(Control, LostSessionEndsWhenNobodyWantsItBack) {
    const Login login = MakeLogin();
    login.record->m_bFinished = false;
    Post<CInterDeviceDiscon>(login);
    std::this_thread::sleep_for(std::chrono::milliseconds(60));
    EXPECT_EQ(m_nDisconnects, 0);  // the application doesn't know the login yet
    login.record->m_bFinished = true;
    EXPECT_TRUE(Await([&] { return m_nDisconnects == login.nId; }));
    EXPECT_FALSE(IsLoggedIn(login));

    // One that the application has ended itself is not reported.
    const Login closed = MakeLogin();
    const Login last = MakeLogin();
    Post<CInterDeviceDiscon>(closed);
    m_center.DelLogin(closed.nId);
    Post<CInterDeviceDiscon>(last);
    EXPECT_TRUE(Await([&] { return m_nDisconnects == int64_t{login.nId} + last.nId; }));
}

TEST_F(Control, LossIsToldWhenTheProcessCanMakeNoMoreThreads) {
    const Login login = MakeLogin();
    const CNoMoreThreads noMoreThreads;
    Post<CInterDeviceDiscon>(login);
    EXPECT_TRUE(Await([&] { return m_nDisconnects == login.nId; }));
}

TEST_F(Control, LostSessionIsRestored) {
    SetCallback(CCallbackSlot<DisConnectCallBack>{kReconnectCallback.nPair}, m_nReconnects);
    const Login login = MakeLogin();
    const int32_t nView = m_center.AllocHandle(kLiveViewModule);
    const auto view = m_center.GetHandleCommMdl(kLiveViewModule, nView, login.nId).Cast<LiveView>();
    view->m_nRefusals = 2;  // the device is still busy
    const int32_t nQuery = m_center.AllocDataHandle(login.nId, 7);

    Post<CInterDeviceConnect>(login);  // of a first login: means nothing
    Post<CInterDeviceDiscon>(login);
    EXPECT_TRUE(Await([&] { return login.device->GetCount() >= 3; }));  // again and again
    EXPECT_TRUE(login.device->GetReceived().back().Cast<CInterDeviceReConnect>());
    EXPECT_TRUE(Await([&] { return m_nDisconnects == login.nId; }));
    EXPECT_EQ(m_nReconnects, 0);
    const int32_t nNewQuery = m_center.AllocDataHandle(login.nId, 7);  // quicker than the news of the device's return

    const CRefPtr<CInterDeviceConnect> back(new CInterDeviceConnect);
    back->m_event = {"", "10.0.0.1", 80, 0, 0, login.nId, true, 0, {nQuery}};
    login.device->PostPdu(back);
    EXPECT_TRUE(Await([&] { return m_nReconnects == login.nId; }));
    EXPECT_TRUE(Await([&] { return view->m_nStarts == 3; }));
    EXPECT_EQ(login.api->m_nRenewals, 1);
    EXPECT_FALSE(m_center.GetDataHandle(nQuery).has_value());
    EXPECT_TRUE(m_center.GetDataHandle(nNewQuery).has_value());
    EXPECT_TRUE(IsLoggedIn(login));

    // A device that dials in itself is not called back.
    Post<CInterDeviceDiscon>(login, false);
    EXPECT_TRUE(Await([&] { return m_nDisconnects == 2 * int64_t{login.nId}; }));
    EXPECT_FALSE(IsLoggedIn(login));
}

// Devices that stay silent after an outage keep only their own logins waiting.
TEST_F(Control, SilentDevicesDelayNobodyElse) {
    struct SilentView : LiveView {
        int32_t StartRealStream() override {
            return Await([this] { return m_bStopped.load(); }) ? 0 : 1;
        }
    };
    SetCallback(CCallbackSlot<DisConnectCallBack>{kReconnectCallback.nPair}, m_nReconnects);
    std::vector<Login> logins;
    for (int i = 0; i < 12; ++i) {
        logins.push_back(MakeLogin());
        if (i == 0) SetModuleFactory(kLiveViewModule, [](int32_t, int32_t) { return CCommMdlRef(new SilentView); });
        if (i < 8) m_center.GetHandleCommMdl(kLiveViewModule, m_center.AllocHandle(kLiveViewModule), logins[i].nId);
        Post<CInterDeviceDiscon>(logins[i]);
    }
    int64_t nAnswering = 0;
    for (size_t i = 0; i < logins.size(); ++i) {
        ASSERT_TRUE(Await([&] { return logins[i].device->GetCount() > 0; }));
        Post<CInterDeviceConnect>(logins[i]);
        if (i >= 8) nAnswering += logins[i].nId;
    }
    EXPECT_TRUE(Await([&] { return m_nReconnects == nAnswering; }));

    // The application gives the others up and hears nothing of them any more.
    for (size_t i = 0; i < 8; ++i)
        m_center.DelLogin(logins[i].nId);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    EXPECT_EQ(m_nReconnects, nAnswering);
}

// Silent views must not keep the others waiting by being asked for again and again.
TEST_F(Control, EachViewHasItsTurnBeforeAnyIsAskedForAgain) {
    static std::atomic<int> nTurns;
    nTurns = 0;
    struct SilentView : LiveView {
        int32_t StartRealStream() override {
            m_nTurn = ++nTurns;
            if (m_nTurn > 2) return 1;
            std::this_thread::sleep_for(std::chrono::milliseconds(1000));
            return 0;
        }
        std::atomic<int> m_nTurn{0};
    };
    SetCallback(CCallbackSlot<DisConnectCallBack>{kReconnectCallback.nPair}, m_nReconnects);
    SetModuleFactory(kLiveViewModule, [](int32_t, int32_t) { return CCommMdlRef(new SilentView); });
    const Login login = MakeLogin();
    CRefPtr<SilentView> last;
    for (int i = 0; i < 3; ++i) {
        const int32_t nView = m_center.AllocHandle(kLiveViewModule);
        last = m_center.GetHandleCommMdl(kLiveViewModule, nView, login.nId).Cast<SilentView>();
    }
    Post<CInterDeviceDiscon>(login);
    ASSERT_TRUE(Await([&] { return login.device->GetCount() > 0; }));
    Post<CInterDeviceConnect>(login);
    EXPECT_TRUE(Await([&] { return last->m_nTurn > 0; }));
    EXPECT_EQ(last->m_nTurn, 3);
}

TEST_F(Control, LoginsComeAndGoWhileTheLibraryStops) {
    std::atomic<bool> bStop{false};
    std::atomic<int> nLogins{0};
    std::vector<std::thread> users;
    for (int i = 0; i < 4; ++i) {
        users.emplace_back([&] {
            while (!bStop) {
                const int32_t nLoginID = m_center.NewLoginID();
                const CRefPtr<CTestApiMdl> api(new CTestApiMdl(nLoginID));
                CSDKDataCenterEx::GetInstance().AddDeviceInfo(nLoginID, new CTestRecord);
                m_center.RegisterCommMdl(api);
                m_center.SetApiCommTag(nLoginID, api->GetName());
                const auto request = CDvripLogin::Create();
                request->SetTimeout(600000);
                if (api->SendPduSync(request)) ++nLogins;
                PostFrom<CInterDeviceDiscon>(*api, nLoginID, false);  // now and then both sides end it
                if (nLogins % 5 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(20));
                m_center.DelLogin(nLoginID);
            }
        });
    }
    EXPECT_TRUE(Await([&] { return nLogins > 200; }));
    m_manage.Stop();
    bStop = true;
    for (auto& user : users)
        user.join();
}

}  // namespace
