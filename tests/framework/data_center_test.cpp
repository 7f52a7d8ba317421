/*
 * Checks how the data center numbers logins and handles, ties communication modules to logins, and
 * takes logins and listening servers down again. The fixture sets module factories, so a lookup
 * such as GetHandleCommMdl yields test modules whose m_bStopped flag shows whether the center
 * ended them. Tests work through m_center: they make a login, allocate a handle, fetch its module,
 * and then delete the login or server and look at what is left. The tests of listening servers
 * also collect callbacks, because there the order and the number of reports matter.
 */
#include <gtest/gtest.h>

#include <future>

#include "framework/service_event.h"
#include "message/inner_messages.h"
#include "runtime/callback_slots.h"
#include "runtime/callback_threads.h"
#include "test_modules.h"

namespace {

// Stands in for a listening server: it only notes that it was stopped and hands back whatever
// callback the test has put into m_callback.
class TestServer : public IListenServer {
  public:
    void StopServer() override { m_bStopped = true; }
    CCallbackPair<ServiceCallBack> GetServiceCallback() const override { return m_callback; }
    CCallbackPair<ServiceCallBack> m_callback;
    bool m_bStopped = false;
};

// Gives false as well when the cast yields nothing, so a true result shows both that the module is
// a test module and that it was stopped.
bool IsStopped(const CCommMdlRef& module) {
    const auto test = module.Cast<CTestModule<>>();
    return test && test->m_bStopped;
}

class DataCenter : public Framework {
  protected:
    // The base class is set up first, then one factory for each of the five kinds that the tests
    // open. The factory ignores both its arguments.
    void SetUp() override {
        Framework::SetUp();
        for (const EModuleKind eKind :
             {kLiveViewModule, kPlaybackModule, kLocalPlaybackModule, kSearchModule, kPnpModule})
            SetModuleFactory(eKind, [](int32_t, int32_t) { return CCommMdlRef(new CTestModule<>); });
    }
    // Undoes SetUp in reverse: the factories go out before the base class ends its own part.
    void TearDown() override {
        for (const EModuleKind eKind :
             {kLiveViewModule, kPlaybackModule, kLocalPlaybackModule, kSearchModule, kPnpModule})
            SetModuleFactory(eKind, nullptr);
        Framework::TearDown();
    }
};

TEST_F(DataCenter, NumbersItsLoginsAndHandles) {
    EXPECT_EQ(m_center.NewLoginID(), 0x7FFFFFFE);
    EXPECT_EQ(m_center.NewLoginID(), 0x7FFFFFFD);
    // A login ID can be deleted once. The second attempt fails, and the next new ID goes on
    // counting down to 0x7FFFFFFC instead of reusing the freed one.
    EXPECT_TRUE(m_center.DelLogin(0x7FFFFFFE));
    EXPECT_FALSE(m_center.DelLogin(0x7FFFFFFE));
    EXPECT_EQ(m_center.NewLoginID(), 0x7FFFFFFC);
    for (int32_t i = 0; i < 7; ++i) {
        const int32_t nHandle = m_center.AllocHandle(i);
        // Each kind has its own block of 100000000 numbers, and its first handle here ends in 2.
        // Kind 3 therefore gets 300000002, from which GetHandleType finds 3 again.
        EXPECT_EQ(nHandle, i * 100000000 + 2);
        EXPECT_EQ(CSDKDataCenter::GetHandleType(nHandle), i);
    }
    // Seven kinds exist, 0 to 6. Kind 7 gets the handle 0, and GetHandleType answers 7 for numbers
    // that belong to no kind.
    EXPECT_EQ(m_center.AllocHandle(7), 0);
    for (const int32_t nHandle : {0, -5, 700000001})
        EXPECT_EQ(CSDKDataCenter::GetHandleType(nHandle), 7);
    // The upper end of a block belongs to it: 700000000 is still kind 6, while 700000001 is
    // already outside.
    EXPECT_EQ(CSDKDataCenter::GetHandleType(700000000), 6);
}

TEST_F(DataCenter, SpreadsModulesAndKeepsThoseOfALoginTogether) {
    const Login first = MakeLogin();
    const Login second = MakeLogin();
    EXPECT_EQ(first.api->GetCmdDealMdl(), first.device->GetCmdDealMdl());
    // Two logins can only be expected on different dealing modules when more than one hardware
    // thread is reported. The standard library may also answer 0 for unknown, which skips the
    // check too.
    if (std::thread::hardware_concurrency() > 1) {
        EXPECT_NE(first.api->GetCmdDealMdl().Get(), second.api->GetCmdDealMdl().Get());
    }
    const int32_t nHandle = m_center.AllocHandle(kPlaybackModule);
    // Without a login the lookup finds no module for a new handle. The call with the login ID then
    // makes it and binds it to the dealing module of that login; from then on the handle alone is
    // enough, but only together with the right kind.
    EXPECT_FALSE(m_center.GetHandleCommMdl(kPlaybackModule, nHandle));
    const auto playback = m_center.GetHandleCommMdl(kPlaybackModule, nHandle, first.nId);
    ASSERT_TRUE(playback);
    EXPECT_EQ(playback->GetCmdDealMdl(), first.api->GetCmdDealMdl());
    EXPECT_EQ(m_center.GetHandleCommMdl(kPlaybackModule, nHandle), playback);
    EXPECT_FALSE(m_center.GetHandleCommMdl(kLiveViewModule, nHandle));
    EXPECT_EQ(first.record->GetCommModules(kPlaybackModule), std::vector<int32_t>{nHandle});
    EXPECT_FALSE(m_center.RegisterCommMdl(playback));
    // Freeing the handle must both stop the module and take the handle out of the login's record,
    // otherwise the record would go on naming a module that has ended.
    m_center.FreeHandle(kPlaybackModule, nHandle);
    EXPECT_TRUE(IsStopped(playback));
    EXPECT_TRUE(first.record->GetCommModules(kPlaybackModule).empty());
}

TEST_F(DataCenter, LogoutEndsEverythingOfALogin) {
    const Login login = MakeLogin();
    const int32_t nView = m_center.AllocHandle(kLiveViewModule);
    const auto view = m_center.GetHandleCommMdl(kLiveViewModule, nView, login.nId);
    const int32_t nQuery = m_center.AllocDataHandle(login.nId, 7);
    EXPECT_EQ(std::any_cast<int>(m_center.GetDataHandle(nQuery)), 7);
    EXPECT_EQ(m_center.GetLoginIDByDeviceCommTag(login.device->GetName()), login.nId);
    EXPECT_EQ(m_center.GetApiCommMdl(login.nId), login.api);

    // From here on each way to reach the login has to fail: by handle, by data handle, by tag and
    // by device information. Asking for the view with the old login ID must not make a new module
    // either.
    EXPECT_TRUE(m_center.DelLogin(login.nId));
    EXPECT_TRUE(login.api->m_bStopped && login.device->m_bStopped && IsStopped(view));
    EXPECT_FALSE(m_center.GetHandleCommMdl(kLiveViewModule, nView, login.nId));
    EXPECT_FALSE(m_center.GetDataHandle(nQuery).has_value());
    EXPECT_EQ(m_center.GetLoginIDByDeviceCommTag(login.device->GetName()), -1);
    EXPECT_FALSE(CSDKDataCenterEx::GetInstance().GetDeviceInfo(login.nId));
    // Late calls for a deleted login are refused as well, so a tag or data handle that arrives
    // after the logout cannot bring parts of it back.
    EXPECT_FALSE(m_center.SetDeviceCommTag(login.nId, "late"));
    EXPECT_EQ(m_center.AllocDataHandle(login.nId, 7), 0);
}

TEST_F(DataCenter, FirstTagOfALoginStays) {
    const int32_t nLoginID = m_center.NewLoginID();
    // An empty tag is refused and does not count as the first one. Repeating the same tag
    // succeeds, a different one fails and leaves "one" in place.
    EXPECT_FALSE(m_center.SetDeviceCommTag(nLoginID, ""));
    EXPECT_TRUE(m_center.SetDeviceCommTag(nLoginID, "one"));
    EXPECT_TRUE(m_center.SetDeviceCommTag(nLoginID, "one"));
    EXPECT_FALSE(m_center.SetDeviceCommTag(nLoginID, "two"));
    EXPECT_EQ(m_center.GetDeviceCommTag(nLoginID), "one");
}

// Two threads ask for the module of the same handle, and in each even round the login is deleted
// at the same time. Either thread may then come away empty, but two modules that were handed out
// must be the same one.
TEST_F(DataCenter, HandleGetsOneModuleAndNoneWhenItsLoginEnds) {
    for (int i = 0; i < 200; ++i) {
        const Login login = MakeLogin();
        const int32_t nHandle = m_center.AllocHandle(kLiveViewModule);
        const auto make = [&] { return m_center.GetHandleCommMdl(kLiveViewModule, nHandle, login.nId); };
        auto first = std::async(std::launch::async, make);
        auto second = std::async(std::launch::async, make);
        if (i % 2 == 0) m_center.DelLogin(login.nId);
        const CCommMdlRef modules[] = {first.get(), second.get()};
        if (modules[0] && modules[1]) {
            EXPECT_EQ(modules[0], modules[1]);
        }
        // Both threads have finished by now, because get() waited for them. After this deletion a
        // module that either of them received has to be stopped, even if it was made while the
        // first deletion was running.
        m_center.DelLogin(login.nId);
        for (const auto& module : modules)
            EXPECT_TRUE(!module || IsStopped(module));
        EXPECT_FALSE(m_center.GetHandleCommMdl(kLiveViewModule, nHandle, login.nId));
    }
}

TEST_F(DataCenter, LocalPlaybackNeedsNoLogin) {
    const int32_t nHandle = m_center.AllocHandle(kLocalPlaybackModule);
    // The handle is passed in the place of the login ID, and no login was made in this test.
    EXPECT_TRUE(m_center.GetHandleCommMdl(kLocalPlaybackModule, nHandle, nHandle));
}

TEST_F(DataCenter, SearchesRunOneAtATime) {
    const auto search = m_center.GetSearchCommMdl();
    EXPECT_TRUE(search);
    // While one search module is out, the next request gets nothing. Only ReleaseSearchCommMdl
    // makes room for another one.
    EXPECT_FALSE(m_center.GetSearchCommMdl());
    m_center.ReleaseSearchCommMdl(search);
    EXPECT_TRUE(m_center.GetSearchCommMdl());

    const int32_t nId = m_center.NewPnpID();
    EXPECT_EQ(nId, 0x7FFFFFFE);
    const auto pnp = m_center.GetPnpCommMdl(nId);
    EXPECT_TRUE(pnp);
    // Asking again with the same ID gives the same module. After DelPnpCommMdl the ID is spent and
    // yields none.
    EXPECT_EQ(m_center.GetPnpCommMdl(nId), pnp);
    m_center.DelPnpCommMdl(nId);
    EXPECT_FALSE(m_center.GetPnpCommMdl(nId));
}

// Collects the texts of both callbacks in one list, so that their order can be compared. The mutex
// is there because callbacks may add from different threads.
struct Events {
    std::mutex mutex;
    std::vector<std::string> texts;
    void Add(std::string strText) {
        std::lock_guard lock(mutex);
        texts.push_back(std::move(strText));
    }
};

TEST_F(DataCenter, RemovedListeningServerReportsItsDevicesFirst) {
    Events events;
    CSDKDataCenterEx::GetInstance().SetCallback<DisConnectCallBack>(
        kDisconnectCallback,
        [](int32_t nLoginID, const char* szAddress, int32_t nPort, void* pUser) {
            static_cast<Events*>(pUser)->Add("login " + std::to_string(nLoginID) + szAddress + std::to_string(nPort));
        },
        &events);
    const CRefPtr<TestServer> server(new TestServer);
    server->m_callback = {[](int32_t nServerID, const char* szAddress, uint16_t nPort, int32_t nEvent,
                             const ServiceInfo* pInfo, uint32_t nInfoSize, void* pUser) {
                              EXPECT_EQ(nInfoSize, sizeof(ServiceInfo));
                              EXPECT_STREQ(pInfo->szReserved2, "");
                              static_cast<Events*>(pUser)->Add(std::to_string(nServerID) + szAddress +
                                                               std::to_string(nPort) + std::to_string(nEvent) +
                                                               pInfo->szSerial);
                          },
                          &events};
    const int32_t nServerID = m_center.AddListenServer(server);
    EXPECT_EQ(nServerID, 1);
    const Login login = MakeLogin();
    const CRefPtr<CTestModule<>> waiting(new CTestModule<>);
    m_center.RegisterCommMdl(waiting);
    // A1 belongs to a device with a login. B2 first comes without a tag, and repeating that is
    // refused, but the tag of the waiting module may still be added.
    EXPECT_TRUE(m_center.AddReverseDevice("A1", login.device->GetName(), nServerID));
    EXPECT_TRUE(m_center.AddReverseDevice("B2", "", nServerID));
    EXPECT_FALSE(m_center.AddReverseDevice("B2", "", nServerID));
    EXPECT_TRUE(m_center.AddReverseDevice("B2", waiting->GetName(), nServerID));
    // Taking the event marks B2 as told to the application. B3 has a module name but no taken
    // event, so its end is not reported later.
    EXPECT_TRUE(m_center.TakeDeviceEvent(nServerID, "B2", waiting->GetName()));
    EXPECT_TRUE(m_center.AddReverseDevice("B3", "not told yet", nServerID));
    EXPECT_TRUE(m_center.AddReverseDevice("C3", "", nServerID));  // still on its way
    // No server has the number 99, so the device is not entered.
    EXPECT_FALSE(m_center.AddReverseDevice("D4", "", 99));
    const int32_t nOther = m_center.NewLoginID();  // as yet without a device
    EXPECT_FALSE(m_center.GetReverseDevice("A1", true)->bTaken);
    EXPECT_TRUE(m_center.GetReverseDevice("A1", false)->bTaken);

    EXPECT_TRUE(m_center.DelListenServer(nServerID));
    EXPECT_EQ(events.texts,
              (std::vector<std::string>{"login " + std::to_string(login.nId) + "0.0.0.00", "10.0.0.00-1B2"}));
    EXPECT_TRUE(server->m_bStopped && waiting->m_bStopped && login.device->m_bStopped);
    EXPECT_FALSE(m_center.GetReverseDevice("A1", false));
    EXPECT_FALSE(m_center.DelListenServer(nServerID));
    // The login without a device does not belong to the server, so it must still be there to be
    // deleted.
    EXPECT_TRUE(m_center.DelLogin(nOther));
}

TEST_F(DataCenter, RemovedListeningServerIsSilentAfterwards) {
    struct Calls {
        std::promise<void> started, open;
        std::atomic<int> nCount{0};
    } calls;
    const CRefPtr<TestServer> server(new TestServer);
    server->m_callback = {[](int32_t, const char*, uint16_t, int32_t, const ServiceInfo*, uint32_t, void* pUser) {
                              auto& user = *static_cast<Calls*>(pUser);
                              // Only the first call goes on to block. Later ones are merely
                              // counted, since setting the promise a second time would throw.
                              if (user.nCount++ > 0) return;
                              user.started.set_value();
                              user.open.get_future().wait();
                          },
                          &calls};
    const int32_t nServerID = m_center.AddListenServer(server);
    const CCommMdlRef device(new CTestModule<>);
    m_center.RegisterCommMdl(device);
    for (int i = 0; i < 5; ++i) {
        const CRefPtr<CInterDeviceConnect> message(new CInterDeviceConnect);
        message->m_event.strSerial = std::to_string(i);
        m_center.AddReverseDevice(message->m_event.strSerial, device->GetName(), nServerID);
        message->m_event.nListenServerId = nServerID;
        device->PostPdu(message);
    }
    // The first callback must be running before the server is removed. The short wait of 20 ms
    // then lets DelListenServer return although that callback is still held up.
    calls.started.get_future().wait();
    Intervals().nCallbackEndWaitMs = 20;
    EXPECT_TRUE(m_center.DelListenServer(nServerID));
    Intervals().nCallbackEndWaitMs = 3000;
    calls.open.set_value();
    std::promise<void> last;
    // This job has the key of the server, so it serves as a marker behind the callbacks that were
    // queued before it. Once it has run, a count of 1 shows that the other reports were not
    // delivered.
    CCallbackThreads::Events().Post(GetServiceKey(nServerID), [&] { last.set_value(); });
    last.get_future().wait();
    EXPECT_EQ(calls.nCount, 1);
}

}  // namespace
