// What happens to a login between its beginning and its end, with many threads at work.
#include <atomic>
#include <functional>

#include "api/api_test.h"
#include "api/own_network.h"
#include "framework/sdk_data_center.h"
#include "message/inner_messages.h"

namespace {

using SessionTest = ApiTest;

// Threads that are joined at the end of the scope.
class CCrowd {
  public:
    // Each thread gets a copy of the work and its own number, counted from 0. What the work
    // captures by reference must outlive the crowd.
    template <class Work>
    CCrowd(int nThreads, Work work) {
        for (int i = 0; i < nThreads; ++i)
            m_threads.emplace_back(work, i);
    }
    // A thread that is destroyed without being joined ends the process. A crowd declared last is
    // destroyed first, so its threads are finished before the device and the variables they use go
    // away.
    ~CCrowd() {
        for (std::thread& thread : m_threads)
            thread.join();
    }

  private:
    std::vector<std::thread> m_threads;
};

// --- Questions and answers

TEST_F(SessionTest, ThreadsThatAskTheSameAllGetAnAnswer) {
    CSimulatedDevice device;
    SetValue(device, 0, "zero");
    SetValue(device, 1, "one");
    const int32_t lLoginID = LogIn(device);
    // Three threads ask for each of the two values, so equal questions are on their way together.
    // An answer given to one thread must not leave another waiting, nor reach a thread that asked
    // for the other value.
    const CCrowd crowd(6, [&](int i) {
        for (int n = 0; n < 20; ++n)
            EXPECT_EQ(AskValue(lLoginID, i % 2), i % 2 == 0 ? "zero" : "one");
    });
}

TEST_F(SessionTest, ALateAnswerBelongsToNobody) {
    CSimulatedDevice device;
    SetValue(device, 0, "zero");
    SetValue(device, 1, "one");
    const int32_t lLoginID = LogIn(device);
    // Holds back one answer, until it is released further down.
    device.Disturb(0xF5, {.bHold = true}, 1);
    // Gives up after 20 ms, while the device still has the answer.
    EXPECT_EQ(AskValue(lLoginID, 0, 20), "");
    EXPECT_EQ(QVNET_GetLastError(), 0x80000002U);
    // Runs beside the next question, and is joined at the end of the test.
    const std::jthread late([&] {
        std::this_thread::sleep_for(20ms);  // mostly while the next request waits for its turn
        device.ReleaseAnswers();
    });
    // The late "zero" arrives around this question. Were it matched just by the kind of the
    // request, it would be returned here instead of "one".
    EXPECT_EQ(AskValue(lLoginID, 1), "one");
    // The question that was given up can be asked again and gets a fresh answer.
    EXPECT_EQ(AskValue(lLoginID, 0), "zero");
}

TEST_F(SessionTest, AnAnswerNeedNotRepeatTheChannel) {
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    // The answer has the name and the type of the operation, but no channel to compare with the
    // question.
    device.On("VALUE", F5Reply(R"({"Request":{"Name":"VALUE","OperateType":"AckGetConfig"},"value":"any"})"));
    // The order tries the same channel twice in a row, a change, no channel at all, and a return
    // to an earlier one.
    for (const int nChannel : {2, 2, 3, -1, 2})
        ASSERT_EQ(AskValue(lLoginID, nChannel), "any") << nChannel;
}

TEST_F(SessionTest, TellsSignsOfLife) {
    QVNET_SetHeartBeatCallBack(CEvents::OnHeartbeat, &m_events);
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    // Sent by the device without being asked. The callback must name both the login and the
    // device.
    device.Push(CDeviceFrame(0xB1));
    EXPECT_TRUE(m_events.AwaitEvent(Event("alive", lLoginID, "SIM0000001")));
}

// --- The device goes, and comes back

TEST_F(SessionTest, ALostLoginEnds) {
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    device.GoOffline();
    EXPECT_TRUE(m_events.AwaitEvent(Event("lost", lLoginID)));
    // Without automatic reconnection the number is of no use any more: the question fails, and the
    // error differs from that of an answer that didn't come in time.
    EXPECT_EQ(AskValue(lLoginID, 0), "");
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004U);
    device.GoOnline();
    // The device itself is not blocked by the loss, so a new login works.
    EXPECT_GT(LogIn(device), 0);
}

TEST_F(SessionTest, ALostLoginComesBack) {
    // With this callback set, a lost login keeps its number and is restored by the library.
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    CSimulatedDevice device;
    SetValue(device, 0, "back");
    const int32_t lLoginID = LogIn(device);
    // Three rounds, as a login may be restored more than once. The events add up in the list, so
    // round i waits for the i-th of each.
    for (int i = 1; i <= 3; ++i) {
        device.GoOffline();
        EXPECT_TRUE(m_events.AwaitEvent(Event("lost", lLoginID), i));
        EXPECT_EQ(AskValue(lLoginID, 0, 10), "");
        device.GoOnline();
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID), i));
        EXPECT_EQ(AskValue(lLoginID, 0), "back");
    }
    EXPECT_THAT(device.GetFaults(), testing::IsEmpty());
}

TEST_F(SessionTest, NothingIsSentWhileTheDeviceRefusesTheNewLogin) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    // Leaves a long pause between two attempts, in which the calls below can try to get through.
    Intervals().nReconnectMs = 500;
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    device.Disturb(0xD2, {.refusal = CLoginDesk::kBusy});
    // Forgets the requests of the first login, so that the counts below begin with the
    // reconnection.
    device.ForgetRequests();
    device.DropLinks();
    // An attempt makes two 0xD2 requests, so this is the end of the first one. The loop below goes
    // on until the second attempt has made both of its requests.
    device.WaitFor(0xD2, 2);
    while (device.CountRequests(0xD2) < 4) {
        // The connection is there again, but the login isn't. The call has to fail at once on this
        // side, because an order to a device that hasn't accepted the user must not be sent.
        EXPECT_EQ(QVNET_SetupRecordState(lLoginID, "\1", 1), 0);
        std::this_thread::sleep_for(5ms);
    }
    for (const CDeviceRequest& request : device.GetRequests())
        EXPECT_THAT(request.GetCommand(), testing::AnyOf(0xD2, 0xA1));  // signs of life go on
    device.StopDisturbing();
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
    // The same call that failed before succeeds once the login is back.
    EXPECT_EQ(QVNET_SetupRecordState(lLoginID, "\1", 1), 1);
}

// It may have been upgraded, or replaced.
TEST_F(SessionTest, ADeviceThatIsBackIsAskedWhoItIs) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    // A device with F6 tells its version through a method call, one without it through 0xA4 with
    // 8. The identity comes through 0xA4 with 7 in both cases.
    for (const bool bF6 : {true, false}) {
        SCOPED_TRACE(bF6);
        CSimulatedDevice device(
            {.features = bF6 ? std::map<std::string, uint32_t>{{"JSONF6", 1}} : std::map<std::string, uint32_t>{}});
        const int32_t lLoginID = LogIn(device);
        int nTimes = 0;
        const auto reconnect = [&] {
            // Forgotten in each round, so the counts checked afterwards cover just the latest
            // reconnection.
            device.ForgetRequests();
            device.DropLinks();
            EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID), ++nTimes));
            QVNET_DEV_ATTRIBUTE attributes{};
            uint32_t nReturned = 0;
            EXPECT_EQ(QVNET_QueryDevState(lLoginID, QVNET_DEVSTATE_ATTRIBUTES, &attributes, sizeof(attributes),
                                          &nReturned, 30000),
                      1);
            return std::string(attributes.szIdentText) + " " + attributes.szSoftwareVersion;
        };
        EXPECT_EQ(reconnect(), "SIM0000001 1.0.0001.2.T");
        // Both ways of telling the version are changed, so the same expectation holds for both
        // kinds of device.
        device.SetAnswer(0xA4, 7, "SIM0000002");
        device.SetAnswer(0xA4, 8, "2.0");
        device.SetF6("magicBox.getSoftwareVersion", R"({"version":{"Version":"2.0"}})");
        EXPECT_EQ(reconnect(), "SIM0000002 2.0");
        // Not everything is asked again: these two requests are left out when a login is restored.
        EXPECT_EQ(device.CountRequests({0xA4, 37}), 0U);
        EXPECT_EQ(device.CountRequests("DEVICE_ENABLE"), 0U);

        // What isn't answered stays.
        device.SetAnswer(0xA4, 7, "SIM0000003");
        device.SetAnswer(0xA4, 8, "3.0");
        device.SetF6("magicBox.getSoftwareVersion", R"({"version":{"Version":"3.0"}})");
        // The device keeps silent about its identity. The old one stays, while the new version is
        // taken over, so each answer counts for itself.
        device.Disturb({0xA4, 7}, {.nCopies = 0});
        EXPECT_EQ(reconnect(), "SIM0000002 3.0");
        device.StopDisturbing();
        device.Disturb(bF6 ? CAsked("magicBox.getSoftwareVersion") : CAsked(0xA4, 8), {.nCopies = 0});
        // On a device with F6 this is the older way, which would answer. The expected 3.0 shows
        // that the library doesn't turn to it when the method call gets no answer.
        device.SetAnswer(0xA4, 8, "4.0");
        EXPECT_EQ(reconnect(), "SIM0000003 3.0");
        EXPECT_EQ(QVNET_Logout(lLoginID), 1);
    }
}

// The password may have been changed. Devices lock an account whose password is wrong too often, for everybody.
TEST_F(SessionTest, AWrongPasswordIsNotRepeatedAtEveryTurn) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    // Kept to be put back, because each round shortens this wait at its end.
    const uint32_t nUsualWait = Intervals().nRefusedUserMs;
    for (const int nReason : {CLoginDesk::kWrongPassword, CLoginDesk::kNoSuchUser, CLoginDesk::kLocked}) {
        SCOPED_TRACE(nReason);
        CSimulatedDevice device;
        const int32_t lLoginID = LogIn(device);
        device.ForgetRequests();
        // Each attempt asks for a challenge first. Only refusals of the user count, and only in a row.
        device.Disturb(0xD2, {.refusal = nReason});
        device.Disturb(0xD2, {.refusal = CLoginDesk::kBusy}, 2);
        device.Disturb(0xD2, {.refusal = nReason}, 2);
        // In the order they take effect: two attempts find the device busy, one is refused for the
        // user, one finds it busy, and the rest are refused for the user. With two requests each,
        // the first four attempts make 8. Two refusals in a row then make 12, and after them the
        // long wait begins.
        device.Disturb(0xD2, {.refusal = CLoginDesk::kBusy}, 4);  // the last one comes first
        device.DropLinks();
        device.WaitFor(0xD2, 12);
        // Ten times the usual pause. If the attempts went on at their normal pace, there would be
        // more than 12 requests by now.
        std::this_thread::sleep_for(10 * std::chrono::milliseconds(Intervals().nReconnectMs));
        EXPECT_EQ(device.CountRequests(0xD2), 12U);
        device.StopDisturbing();
        // Shortened while the login is already waiting, and it must take effect then. So the wait
        // can't be fixed when it begins.
        Intervals().nRefusedUserMs = 100;
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
        // The next round needs the long wait again, or its count of 12 would be exceeded.
        Intervals().nRefusedUserMs = nUsualWait;
        EXPECT_EQ(QVNET_Logout(lLoginID), 1);
    }
}

// An order to reconnect may be late, and find the connection lost again.
TEST_F(SessionTest, ALoginThatIsBackTooEarlyIsStillRestored) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    Intervals().nOfflineHoldMs = 1000;
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    device.ForgetRequests();
    device.DropLinks();
    // Reaches past the public calls to the connection itself, since the order to reconnect is an
    // internal message.
    const auto connection =
        CSDKDataCenter::GetInstance().FindCommMdl(CSDKDataCenter::GetInstance().GetDeviceCommTag(lLoginID));
    // A single order could come before the loss is noticed and have no effect, so a new one is
    // given until the device sees a login request.
    EXPECT_TRUE(Await([&] {
        connection->DealPdu(new CInterDeviceReConnect);
        return device.CountRequests(0xD2) > 0;
    }));
    // Both events are still due: the early order may not swallow the loss, nor leave the login
    // without its return.
    EXPECT_TRUE(m_events.AwaitEvent(Event("lost", lLoginID)));
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
}

// --- Calls from inside callbacks

// Runs a function once, from the callback that tells of a lost connection.
class CFromInside {
  public:
    explicit CFromInside(std::function<void(int32_t)> work) : m_work(std::move(work)) {}

    // A static function, because the library takes a plain function and a user word. The user word
    // is the object itself, which must live until no more callbacks can come.
    static void Callback(int32_t lLoginID, const char*, int32_t, void* pUser) {
        auto& self = *static_cast<CFromInside*>(pUser);
        // Exchanged in one step, so that of two losses, even at the same moment, just one runs the
        // work.
        if (self.m_bCalled.exchange(true)) return;
        self.m_work(lLoginID);
        // Set after the work, so whoever waits for it knows that the work has ended and not merely
        // begun.
        self.m_bDone = true;
    }
    bool AwaitEnd() const {
        return Await([this] { return m_bDone.load(); });
    }

  private:
    const std::function<void(int32_t)> m_work;
    std::atomic<bool> m_bCalled{false};
    std::atomic<bool> m_bDone{false};
};

TEST(InsideACallback, EverythingButTheCleanupWorks) {
    const CShortIntervals intervals;
    // Taken before the library starts. The comparison comes after the inner block, when the device
    // and its threads are gone too.
    const CProcessState before;
    {
        CSimulatedDevice device;
        SetValue(device, 0, "asked");
        const CFromInside inside([&](int32_t lLostID) {
            const int32_t lLoginID = LogIn(device);
            EXPECT_EQ(AskValue(lLoginID, 0), "asked");
            EXPECT_EQ(QVNET_Logout(lLoginID), 1);
            // Even the login whose loss is being reported can be ended from here, so it isn't
            // restored later.
            EXPECT_EQ(QVNET_Logout(lLostID), 1);
            // The library has now been started twice. The clean-up below is refused and takes
            // nothing off that count.
            EXPECT_EQ(QVNET_Init(nullptr, nullptr), 1);  // counts
            QVNET_Cleanup();                             // doesn't
            EXPECT_EQ(QVNET_GetLastError(), 0x80000017U);
        });
        EXPECT_EQ(QVNET_Init(CFromInside::Callback, const_cast<CFromInside*>(&inside)), 1);
        QVNET_SetAutoReconnect(CEvents::OnReconnect, nullptr);
        const int32_t lLoginID = LogIn(device);
        device.DropLinks();
        ASSERT_TRUE(inside.AwaitEnd());
        EXPECT_EQ(AskValue(lLoginID, 0), "");
        // Matches the start inside the callback, so the library still runs and the next login
        // works. The second clean-up ends it.
        QVNET_Cleanup();
        EXPECT_GT(LogIn(device), 0);
        QVNET_Cleanup();  // before the callback's user word and the device go
    }
    EXPECT_TRUE(IsAsBefore(before));
}

TEST(InsideACallback, ACleanupWaitsAndRefusesANewStart) {
    const CShortIntervals intervals;
    CSimulatedDevice device;
    // Tells the main thread that the callback is running, before it waits for the clean-up.
    std::atomic<bool> bInside{false};
    const CFromInside inside([&](int32_t) {
        bInside = true;
        // The clean-up has begun when logins are refused.
        EXPECT_TRUE(Await([&] { return LogIn(MakeLogin(device)).nLastError == 0xFFFFFFFF; }));
        // While a clean-up is going on, a start is refused instead of being counted. It would
        // otherwise seem to succeed and then be swept away.
        EXPECT_EQ(QVNET_Init(nullptr, nullptr), 0);
        EXPECT_EQ(QVNET_GetLastError(), 0x80000017U);
    });
    EXPECT_EQ(QVNET_Init(CFromInside::Callback, const_cast<CFromInside*>(&inside)), 1);
    LogIn(device);
    device.DropLinks();
    // The clean-up may begin only when the callback is inside, or the loss might not be reported
    // at all.
    EXPECT_TRUE(Await([&] { return bInside.load(); }));
    // The callback waits for the clean-up to begin, and the clean-up for the callback to end. This
    // works because logins are refused before that wait; in the other order both would wait for
    // each other.
    QVNET_Cleanup();
    EXPECT_TRUE(inside.AwaitEnd());
}

// --- The worst moments

TEST_F(SessionTest, ALogoutEndsWhatWaits) {
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    device.Disturb(0xF5, {.nCopies = 0});
    device.ForgetRequests();
    const auto start = std::chrono::steady_clock::now();
    {
        // The time allowed is far longer than the test may take, so the questions can end in time
        // only through the logout.
        const CCrowd asking(4, [&](int i) { EXPECT_EQ(AskValue(lLoginID, i, 1000 * 1000), ""); });
        // Makes sure that at least one question has been sent before the logouts start.
        device.WaitFor(0xF5);
        // Two threads log out at the same time, and both are told that it worked. This crowd is
        // joined first, then the one that asks.
        const CCrowd leaving(2, [&](int) { EXPECT_EQ(QVNET_Logout(lLoginID), 1); });
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, kPatience);
    device.WaitForLinks(CDeviceLink::kMain, 0);
}

TEST_F(SessionTest, WhatWasSentArrivesThoughTheLoginEnds) {
    if (!IsInOwnNetwork()) return;
    // The clean-up comes last, because the library isn't started again in this loop.
    for (const bool bCleanup : {false, true}) {
        CSimulatedDevice device;
        const int32_t lLoginID = LogIn(device);
        const int32_t lPort = QVNET_CreateTransComChannel(lLoginID, 0, 4, 8, 1, 3, nullptr, nullptr);
        if (bCleanup) {
            // Else the device may have something to say, too, and the system gives up when nobody listens any more.
            SetValue(device, 0, "here");
            EXPECT_EQ(AskValue(lLoginID, 0), "here");
        }
        // With the loopback off, the order can't reach the device when it is sent. The login ends
        // while the data is still with the system, and it must be delivered once the network is
        // back. Closing the connection hard would throw it away.
        SwitchLoopback(false);
        EXPECT_EQ(QVNET_SendTransComData(lPort, "order", 5), 1);
        // Both branches must have the same type, so the result of the logout is turned into void.
        bCleanup ? QVNET_Cleanup() : void(QVNET_Logout(lLoginID));
        SwitchLoopback(true);
        EXPECT_EQ(device.WaitFor({0x20, 2}).GetBody(), "order");
        device.WaitForLinks(CDeviceLink::kMain, 0);
    }
}

TEST(Cleanup, EndsWhateverRuns) {
    const CShortIntervals intervals;
    const CProcessState before;
    // The rounds differ: the odd ones reconnect by themselves, and 0, 3, 6 and 9 leave the first
    // two login requests unanswered. Round 9 has both.
    for (int nRound = 0; nRound < 10; ++nRound) {
        SCOPED_TRACE(nRound);
        CEvents events;
        CSimulatedDevice device;
        SetValue(device, 0, "answer");
        EXPECT_EQ(QVNET_Init(CEvents::OnDisconnect, &events), 1);
        if (nRound % 2 != 0) QVNET_SetAutoReconnect(CEvents::OnReconnect, &events);
        if (nRound % 3 == 0) device.Disturb(0xD2, {.nCopies = 0}, 2);  // somebody waits for a login
        std::atomic<bool> bStop{false};
        // Thread 0 also cuts the connections, and threads 0, 2 and 4 log out. The odd ones leave
        // their logins for the clean-up to end.
        const CCrowd crowd(6, [&](int i) {
            while (!bStop) {
                const CLoginResult login = LogIn(MakeLogin(device));
                AskValue(login.lLoginID, 0, 1000);
                if (i == 0) device.DropLinks();
                if (i % 2 == 0) QVNET_Logout(login.lLoginID);
            }
        });
        // From 0 to 27 ms, so the clean-up meets the threads at different stages of their work.
        std::this_thread::sleep_for(std::chrono::milliseconds(3 * nRound));
        QVNET_Cleanup();
        // Must be set before the crowd is destroyed at the end of the round, or joining its
        // threads would not end. Until then they go on calling a library that has been cleaned up,
        // which has to fail quietly.
        bStop = true;
    }
    EXPECT_TRUE(IsAsBefore(before));
}

TEST_F(SessionTest, AHundredLoginsSideBySide) {
    std::vector<std::unique_ptr<CSimulatedDevice>> devices;
    for (int i = 0; i < 4; ++i) {
        devices.push_back(std::make_unique<CSimulatedDevice>());
        SetValue(*devices.back(), 0, "device " + std::to_string(i));
    }
    {
        // 200 logins, 50 for each device. Thread 5, for example, uses device 1 and then device 2,
        // and the text of the answer shows whether it came from the right one.
        const CCrowd crowd(100, [&](int i) {
            for (int n = 0; n < 2; ++n) {
                const size_t nDevice = static_cast<size_t>(i + n) % devices.size();
                const int32_t lLoginID = LogIn(*devices[nDevice]);
                EXPECT_EQ(AskValue(lLoginID, 0), "device " + std::to_string(nDevice));
                EXPECT_EQ(QVNET_Logout(lLoginID), 1);
            }
        });
    }
    for (const auto& device : devices) {
        // All threads are joined by now, so any link that remains was left open by a logout.
        device->WaitForLinks(CDeviceLink::kMain, 0);
        EXPECT_THAT(device->GetFaults(), testing::IsEmpty());
    }
}

}  // namespace
