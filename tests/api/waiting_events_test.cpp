// Events that wait for a slow callback: their number, the other logins, and the end of their own.
#include <atomic>
#include <cstring>
#include <memory>

#include "alarm_test.h"
#include "f6/event_parser.h"

namespace {

// Holds the alarm callback in m_told while more alarms come in, so that a test can see what
// becomes of those that wait. The usual order is Listen, SendWhileBlocked, something that ends or
// disturbs the login, Block(false), and then a look at the lines that were told.
class WaitingEvents : public AlarmTest {
  protected:
    // Runs before the destructor of AlarmTest, so whatever that one ends already meets the long
    // values again and not the 100 or 300 that a test has set.
    ~WaitingEvents() override {
        Intervals().nCallbackQueueLimit = 10000;
        Intervals().nLastEventsMs = 10000;
    }

    // Each alarm becomes one line of its ID and the text of its first picture; an alarm told
    // without a picture reads like "6 null0".
    static void OnAlarm(int32_t, const IVA_SCENE_ALARM* pAlarm, void* pUser) {
        const IVA_ALARM_PICTURE& picture = pAlarm->pictures[0];
        CTold::Add(pUser, Line(pAlarm->record.head.dwAlarmID, AsText(picture.pData, picture.dwLength)));
    }

    void Listen() {
        ASSERT_EQ(QVNET_IVA_ListenAlarmATMIDVR(m_lLoginID, OnAlarm, &m_told), 1);
        // An alarm sent before the device has the subscription would reach nobody, and the test
        // would wait for it in vain.
        m_alarms.WaitForSubscribers(160);
    }
    // The first one is being told when this returns.
    void SendWhileBlocked(uint32_t nAlarms) {
        // Has to come before the first alarm, which could otherwise pass through the callback and
        // leave nothing blocked.
        m_told.Block(true);
        for (uint32_t nId = 0; nId < nAlarms; ++nId)
            SendAlarm(nId, 0);
        // The line of alarm 0 can be taken while its callback is still held. Of 10 alarms, 1 to 9
        // are then left to wait behind it.
        ASSERT_EQ(m_told.Take(1), Lines{"0 null0"});
    }
    // nPictures is what the record announces, strPicture what comes along with it. If fewer
    // pictures come than announced, the alarm stays incomplete and waits for the rest.
    void SendAlarm(uint32_t nId, uint8_t nPictures, const std::string& strPicture = "") {
        m_alarms.Send(160, AlarmEvent(160, AnalyticsRecord({.nId = nId, .nPictures = nPictures}) + strPicture));
    }
    void SendPicture(uint32_t nId, const std::string& strPicture) {
        m_alarms.Send(160, AnalyticsPicture({.nId = nId}, strPicture));
    }
};

// --- How many may wait

std::string MakeEventParams(int i) {
    // The number goes into three fields, so that an event that is lost, doubled or out of order
    // differs from the wanted one.
    const std::string strNumber = std::to_string(i);
    return R"({"code":"VideoMotion","index":")" + strNumber + R"(","channel":)" + strNumber +
           R"(,"Data":{"UTC":1700000000,"TimeZone":8,"Name":"a rule","EventID":)" + strNumber + "}}";
}

TEST_F(WaitingEvents, ABurstOfF6EventsIsToldWhole) {
    constexpr int kEvents = 2000;
    Intervals().nCallbackQueueLimit = 100;  // for what "alarms.limit" doesn't count
    struct CWhole {
        std::atomic<bool> bGoOn = false;
        std::atomic<int> nCalls = 0, nWrong = 0;
    } whole;
    const auto onEvent = [](int32_t, const F6_ALARM_INFO* pAlarm, void* pUser) {
        auto& self = *static_cast<CWhole*>(pUser);
        self.bGoOn.wait(false);
        CJson params;
        // nCalls is also the number of the event that is due: the first call wants event 0. One
        // lost event would make all later ones count as wrong.
        params.Parse(MakeEventParams(self.nCalls));
        // Starts out zeroed, because memcmp compares the whole structure, also what the parser
        // doesn't fill in.
        const auto pWanted = std::make_unique<F6_ALARM_INFO>();
        ParseF6Alarm(params.View(), *pWanted);
        self.nWrong += std::memcmp(pWanted.get(), pAlarm, sizeof(*pAlarm)) != 0;
        // Comes last, so that whoever sees nCalls reach kEvents also sees the final nWrong.
        ++self.nCalls;
    };
    ASSERT_EQ(QVNET_F6_SetAlarmUpCallback(0, onEvent, &whole), 1);
    const F6_ALARM_SUBSCRIBE all{};
    ASSERT_EQ(QVNET_F6_ListenAlarm(m_lLoginID, &all), 1);
    m_alarms.WaitForSubscribers(CAlarmSource::kF6Events);
    for (int i = 0; i < kEvents; ++i)
        m_alarms.Send(CAlarmSource::kF6Events, F6Event(MakeEventParams(i)));
    m_device.WaitForLinks(CDeviceLink::kSub, 2);
    // As in TransferTest::Settle, the answer shows that what the device sent before has been
    // received. The events thus pile up behind the first callback, far beyond the limit of 100.
    SetValue(m_device, 0, "here");
    EXPECT_EQ(AskValue(m_lLoginID, 0), "here");
    whole.bGoOn = true;
    whole.bGoOn.notify_all();
    EXPECT_TRUE(Await([&] { return whole.nCalls == kEvents; })) << whole.nCalls;
    EXPECT_EQ(whole.nWrong, 0);
}

TEST_F(WaitingEvents, ManyBlockedLoginsHoldUpNoOther) {
    constexpr size_t kBlocked = 80;
    struct CBlocked {
        // No login has the handle 0, so at first every login that gets a message blocks.
        std::atomic<int32_t> lFree = 0;
        std::atomic<bool> bGoOn = false, bTold = false;
    } blocked;
    const auto onMessage = [](int32_t, int32_t lLoginID, const void*, uint32_t, const char*, int32_t, void* pUser) {
        auto& self = *static_cast<CBlocked*>(pUser);
        if (lLoginID == self.lFree) self.bTold = true;
        if (lLoginID != self.lFree) self.bGoOn.wait(false);
    };
    QVNET_SetDVRMessCallBack(onMessage, &blocked);
    std::vector<int32_t> logins;
    while (logins.size() < kBlocked) {
        QVNET_StartListenEx(logins.emplace_back(LogIn(m_device)));
    }
    m_alarms.WaitForSubscribers(20, kBlocked);
    m_alarms.Send(20, AlarmEvent(20, "for those that block"));
    // Set before this login listens, so that its first callback already finds itself to be the
    // free one.
    blocked.lFree = m_lLoginID;
    QVNET_StartListenEx(m_lLoginID);
    m_alarms.WaitForSubscribers(20, kBlocked + 1);
    m_alarms.Send(20, AlarmEvent(20, "for all"));
    EXPECT_TRUE(Await([&] { return blocked.bTold.load(); }));
    // The callbacks must be let go before the logouts, since a logout waits for the callback of
    // its login.
    blocked.bGoOn = true;
    blocked.bGoOn.notify_all();
    for (const int32_t lLoginID : logins)
        QVNET_Logout(lLoginID);
}

// --- When the link is lost

TEST_F(WaitingEvents, ALostLoginEndsBehindItsLastEvent) {
    // Long enough that alarm 77, which announces two pictures and brings one, isn't told because
    // of the time. Only the lost link completes it, so it comes last although it was sent first.
    Intervals().nAlarmPictureWaitMs = 100000;
    Listen();
    SendAlarm(77, 2, "the only one");
    SendWhileBlocked(50);
    SetValue(m_device, 0, "here");
    EXPECT_EQ(AskValue(m_lLoginID, 0), "here");
    m_device.DropLinks();
    std::this_thread::sleep_for(200ms);  // far longer than it takes to end a login
    EXPECT_FALSE(m_events.Has(Event("lost", m_lLoginID)));
    m_told.Block(false);
    ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
    Lines wanted;
    // Starts at 1 because SendWhileBlocked has already taken the line of alarm 0.
    for (int i = 1; i < 50; ++i)
        wanted.push_back(Line(i, "null0"));
    wanted.push_back("77 the only one");
    EXPECT_EQ(m_told.TakeAll(), wanted);
}

TEST_F(WaitingEvents, ACallbackThatBlocksDoesntKeepTheSerialOfALostDevice) {
    // The callback stays blocked until "lost" has come, so the login has to end by this limit and
    // not by the release.
    Intervals().nLastEventsMs = 300;
    const uint16_t nPort = FindFreePort();
    const int32_t lServerID = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
    const std::string strRegistered = Line("server", lServerID, 1, "127.0.0.1 SIM0000001");
    QVNET_Logout(m_lLoginID);
    // The second round is the actual test: the serial must be free to register and log in again
    // after a login that ended with its callback blocked.
    for (int nTime = 1; nTime <= 2; ++nTime) {
        m_device.Register(nPort);
        ASSERT_TRUE(m_events.AwaitEvent(strRegistered, nTime));
        m_lLoginID = QVNET_LoginEx("", 0, "admin", "simulated", 8, "SIM0000001", nullptr, nullptr);
        ASSERT_GT(m_lLoginID, 0);
        Listen();
        SendWhileBlocked(10);
        m_device.DropLinks();
        ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
        m_told.Block(false);
        QVNET_Logout(m_lLoginID);  // waits for the callback
        // Alarms 1 to 9 were still waiting when the login was given up, and they must not be told
        // late.
        EXPECT_EQ(m_told.TakeAll(), Lines{});
    }
    QVNET_StopListenServer(lServerID);
}

TEST_F(WaitingEvents, NothingFollowsALogoutOrACleanupOfALostLogin) {
    for (const bool bCleanup : {false, true}) {
        LogInAgain();
        Listen();
        SendWhileBlocked(10);
        m_device.DropLinks();
        std::this_thread::sleep_for(100ms);  // the last events are being told
        {
            // Needs a thread of its own, as the call waits for the callback that is released
            // below. The closing brace joins it, so the checks run after the call has returned.
            const std::jthread end([&] { bCleanup ? QVNET_Cleanup() : void(QVNET_Logout(m_lLoginID)); });
            std::this_thread::sleep_for(100ms);
            m_told.Block(false);
        }
        std::this_thread::sleep_for(50ms);
        EXPECT_EQ(m_told.TakeAll(), Lines{});
        EXPECT_FALSE(m_events.Has(Event("lost", m_lLoginID)));
    }
}

TEST_F(WaitingEvents, ADeviceThatIsBackCountsAnew) {
    Intervals().nAlarmPictureWaitMs = 100000;
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    Listen();
    // This picture has no alarm yet when the link drops. If it were kept, the later alarm 5 would
    // be told with "old".
    SendPicture(5, "old");
    SendAlarm(6, 1);
    m_device.DropLinks();
    EXPECT_EQ(m_told.Take(1), Lines{"6 null0"});
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    m_alarms.WaitForSubscribers(160);
    for (const uint32_t nId : {5, 6}) {
        SendAlarm(nId, 1);
        SendPicture(nId, "new");
    }
    EXPECT_EQ(m_told.Take(2), (Lines{"5 new", "6 new"}));
}

}  // namespace
