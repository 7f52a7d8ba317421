// Messages on their way through the whole framework.
#include <gtest/gtest.h>

#include "framework/cmd_deal_mdl.h"
#include "framework/filter_func_mdls.h"
#include "message/inner_messages.h"
#include "protocol/alarm_messages.h"
#include "protocol/config_messages.h"
#include "test_modules.h"

namespace {

class Routing : public Framework {};

TEST_F(Routing, RequestsOfManyThreadsGetTheirOwnReplies) {
    constexpr int kLogins = 4;
    constexpr int kThreads = 3;
    constexpr int kRequests = 300;
    // Filled completely before the threads start, because they refer to its elements and a growing
    // vector would move them.
    std::vector<Login> logins;
    std::vector<std::thread> threads;
    for (int i = 0; i < kLogins; ++i)
        logins.push_back(MakeLogin());
    for (const Login& login : logins) {
        for (int i = 0; i < kThreads; ++i) {
            threads.emplace_back([&] {
                for (int j = 0; j < kRequests; ++j) {
                    const auto request = MakeRequest(login.device->GetName());
                    ASSERT_TRUE(login.api->SendPduSync(request).Cast<CDevStatusAck>());
                }
            });
        }
    }
    for (auto& thread : threads)
        thread.join();
    for (const Login& login : logins) {
        // Each device sees 3 times 300, that is 900 requests. The replies go to the waiting
        // senders and are not delivered to the module as messages, so its count stays 0.
        EXPECT_EQ(login.device->GetCount(), size_t{kThreads * kRequests});
        EXPECT_EQ(login.api->GetCount(), 0u);
    }
}

TEST_F(Routing, MessageReachesEachDestinationOnceWhereverItIsBound) {
    const CRefPtr<CTestModule<>> source(new CTestModule<>);
    m_center.RegisterCommMdl(source);
    std::vector<CRefPtr<CTestModule<>>> targets;
    const auto request = CDevStatus::Create();
    for (int i = 0; i < 7; ++i) {
        targets.emplace_back(new CTestModule<>);
        m_center.RegisterCommMdl(targets.back());
        request->AddDstCommMdl(targets.back()->GetName());
    }
    // An unknown destination must not keep the message from the other seven.
    request->AddDstCommMdl("nobody");
    EXPECT_EQ(source->PostPdu(request), CoreFrame::kPosted);
    // Serves as a marker: when the first target has two messages, the request before it has been
    // dealt with. The other targets may be bound to other dealing modules and are therefore
    // awaited one by one.
    source->PostPdu(MakeRequest(targets[0]->GetName()));  // comes after it
    ASSERT_TRUE(Await([&] { return targets[0]->GetCount() == 2; }));
    for (const auto& target : targets)
        ASSERT_TRUE(Await([&] { return target->GetCount() >= 1; }));
    EXPECT_EQ(targets[1]->GetCount(), 1u);
}

TEST_F(Routing, DirectMessagesPassTheServiceModules) {
    const Login login = MakeLogin();
    const CPduRef routed(new CInterF6Alarm);  // direct, but without a destination: the alarm module drops it
    login.device->PostPdu(routed);
    const CPduRef alarm(new CInterF6Alarm);
    alarm->AddDstCommMdl(login.api->GetName());
    alarm->AddDstCommMdl(login.device->GetName());
    login.device->PostPdu(alarm);
    ASSERT_TRUE(Await([&] { return login.device->GetCount() == 1; }));
    // The list holds the addressed alarm alone, which also shows that the message without a
    // destination did not arrive.
    EXPECT_EQ(login.api->GetReceived(), std::vector<CPduRef>{alarm});
    EXPECT_EQ(alarm->GetPipe(), 3);
}

TEST_F(Routing, SenderWithoutAReplyWaitsItsTimeAndALateReplyIsDropped) {
    const Login login = MakeLogin();
    login.device->m_bAnswers = false;
    const auto request = MakeRequest(login.device->GetName(), 50);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(login.api->SendPduSync(request));
    // The sender has to use up its whole 50 ms before it returns without a reply.
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));
    // The request is still alive here, but its sender has given up, so the reply is refused with
    // kReplyAbandoned instead of being delivered to the module.
    EXPECT_EQ(login.device->PostPdu(request->CreateAck(0), request), CoreFrame::kReplyAbandoned);
}

TEST_F(Routing, SetIsCompleteWhenAllItsMembersHaveTheirReplies) {
    const Login login = MakeLogin();
    const CRefPtr<CoreFrame::CPduSet> set(new CoreFrame::CPduSet);
    set->SetTimeout(30000);
    for (int i = 0; i < 3; ++i)
        set->AddPdu(MakeRequest(login.device->GetName()));
    // Returns when the set is complete, so the three replies can be taken out one after the other.
    login.api->SendPduSetSync(set);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(set->GetNextReply().Cast<CDevStatusAck>());
}

TEST_F(Routing, SendersReturnWhenTheirModuleIsTakenOut) {
    const Login login = MakeLogin();
    login.device->m_bAnswers = false;
    // The timeout is ten minutes. The join below can therefore only come back soon if deleting the
    // login wakes the sender.
    std::thread sender([&] { EXPECT_FALSE(login.api->SendPduSync(MakeRequest(login.device->GetName(), 600000))); });
    // The request has to be at the device first, so that the sender is really waiting when the
    // login is deleted.
    ASSERT_TRUE(Await([&] { return login.device->GetCount() == 1; }));
    m_center.DelLogin(login.nId);
    sender.join();
    // A module that was already taken out must not wait at all, or this line would last ten
    // minutes.
    EXPECT_FALSE(login.api->SendPduSync(MakeRequest(login.device->GetName(), 600000)));
}

TEST_F(Routing, ModuleThatWasTakenOutGetsWhatIsUnderWayForAWhile) {
    // For this time after its removal a module still gets messages, although it can no longer be
    // found by name. After it the link to the dealing module is gone and PostPdu answers
    // kNotRunning.
    Intervals().nRemovalHoldMs = 1000;
    const Login login = MakeLogin();
    m_center.UnregisterCommMdl(login.device->GetName());
    EXPECT_TRUE(login.device->m_bStopped);
    EXPECT_FALSE(m_center.FindCommMdl(login.device->GetName()));
    login.api->PostPdu(MakeRequest(login.device->GetName()));
    EXPECT_TRUE(Await([&] { return login.device->GetCount() == 1; }));
    EXPECT_TRUE(Await([&] { return !login.device->GetCmdDealMdl(); }));
    EXPECT_EQ(login.device->PostPdu(MakeRequest(login.api->GetName())), CoreFrame::kNotRunning);
    Intervals().nRemovalHoldMs = 2000;
}

TEST_F(Routing, ModulesThatWantItArePolled) {
    // Asks for polling through the constructor argument. Poll answers true four times and false
    // from the fifth call on. More than six calls therefore show that polling goes on after the
    // module has said that it has nothing to do.
    struct Polled : CTestModule<> {
        Polled() : CTestModule(true) {}
        bool Poll() override { return ++m_nPolls < 5; }  // busy at first
        std::atomic<int> m_nPolls{0};
    };
    const CRefPtr<Polled> module(new Polled);
    m_center.RegisterCommMdl(module);
    EXPECT_TRUE(Await([&] { return module->m_nPolls > 6; }));
}

// Several threads send at a device whose module is slow now and then, while the framework goes down.
TEST(RoutingLife, FrameworkStartsAndStopsUnderLoad) {
    for (int i = 0; i < 10; ++i) {
        CSDKManage manage;
        ASSERT_EQ(manage.Start(), 0);
        CSDKDataCenter& center = CSDKDataCenter::GetInstance();
        const CRefPtr<CTestModule<>> device(new CTestModule<>);
        device->m_bAnswers = true;
        ASSERT_TRUE(center.RegisterCommMdl(device));
        std::atomic<bool> bStop{false};
        std::atomic<int> nReplies{0};
        std::vector<std::thread> senders;
        for (int j = 0; j < 4; ++j) {
            senders.emplace_back([&] {
                const CRefPtr<CTestModule<>> source(new CTestModule<>);
                center.RegisterCommMdl(source, device->GetName());
                // The loop goes on after the framework has stopped, since bStop is set later.
                // Sending through a stopped framework must return and not hang, otherwise the
                // joins below would never finish.
                while (!bStop) {
                    source->PostPdu(MakeRequest(device->GetName()));
                    if (source->SendPduSync(MakeRequest(device->GetName()))) ++nReplies;
                }
            });
        }
        // Stopping begins only after more than 50 replies, so that all of this happens under real
        // traffic.
        ASSERT_TRUE(Await([&] { return nReplies > 50; }));
        manage.Stop();
        // After Stop the center takes no more modules and gives 0 instead of a login ID.
        EXPECT_FALSE(center.RegisterCommMdl(CCommMdlRef(new CTestModule<>)));
        EXPECT_EQ(center.NewLoginID(), 0);
        bStop = true;
        for (auto& sender : senders)
            sender.join();
        EXPECT_TRUE(device->m_bStopped);
        // The test still holds the device, which outlives the framework, so its link to the
        // dealing module has to be cleared.
        EXPECT_FALSE(device->GetCmdDealMdl());
    }
}

TEST(RoutingLife, TableThatCannotBeReadOnlyDropsTheMessages) {
    auto pRoutes = std::make_shared<CommandRouteTable>();
    // The text is broken JSON, so loading fails. The framework starts with this table all the
    // same, but the request finds no route: the sender gets no reply within 20 ms and the module
    // receives nothing.
    EXPECT_FALSE(pRoutes->Load("{", true));
    CSDKManage manage(pRoutes);
    ASSERT_EQ(manage.Start(), 0);
    EXPECT_NE(CSDKManage().Start(), 0);  // one at a time
    const CRefPtr<CTestModule<>> module(new CTestModule<>);
    CSDKDataCenter::GetInstance().RegisterCommMdl(module);
    EXPECT_FALSE(module->SendPduSync(MakeRequest(module->GetName(), 20)));
    EXPECT_EQ(module->GetCount(), 0u);
}

// A second stage behind the first service-function module runs once, although that one posts everywhere.
TEST(RoutingLife, NextFunctionGetsAMessageOnce) {
    // Counts its calls and passes nothing on. Its name has to match the funcName of the
    // next-function in the table below.
    struct Second : CoreFrame::CSvrFuncMdl {
        Second() : CSvrFuncMdl("second") {}
        void DealPdu(const CPduRef&) override { ++m_nCalls; }
        std::atomic<int> m_nCalls{0};
    };
    auto pRoutes = std::make_shared<CommandRouteTable>();
    // Sends command 161 to alarm.svrfun and from there to the function named second.
    ASSERT_TRUE(pRoutes->Load(R"({"server-app":{"command-type":{"type":"kodvrip","command":{"id":"161",
        "deal-function":{"funcName":"alarm.svrfun","entrance":"1",
        "next-function":{"condition":"0","funcName":"second"}}}}}})",
                              true));
    CSDKManage manage(pRoutes);
    ASSERT_EQ(manage.Start(), 0);
    const CRefPtr<Second> second(new Second);
    const CRefPtr<CTestModule<>> module(new CTestModule<>);
    CSDKDataCenter::GetInstance().RegisterSvrFuncMdl(second);
    CSDKDataCenter::GetInstance().RegisterCommMdl(module);
    // Nobody replies to these requests, so the timeout of 1 ms keeps both calls short.
    module->SendPduSync(MakeRequest(module->GetName(), 1));
    module->SendPduSync(MakeRequest(module->GetName(), 1));
    EXPECT_TRUE(Await([&] { return second->m_nCalls >= 2; }));
    // Stopping first makes the count final, so a message that reached the second function twice
    // would show as more than 2.
    manage.Stop();
    EXPECT_EQ(second->m_nCalls, 2);
    EXPECT_EQ(module->GetCount(), 0u);
}

TEST(Filters, LetThroughWhatIsTheirs) {
    // A single dealing module is enough here. The filters are called directly through DealPdu,
    // without the data center and without a route choosing them.
    const CoreFrame::CCmdDealMdlRef cmdDealMdl(new CoreFrame::CCmdDealMdl(CommandRouteTable::GetBuiltIn()));
    ASSERT_TRUE(cmdDealMdl->Start());
    const CRefPtr<CTestModule<>> target(new CTestModule<>);
    cmdDealMdl->AddCommMdl(target);
    const CoreFrame::CSvrFuncMdlRef alarm(new CAlarmFuncMdl), config(new CConfigFuncMdl), media(new CMediaFuncMdl);
    for (const auto& module : {alarm, config, media})
        cmdDealMdl->AddSvrFuncMdl(module);

    // Each row names a filter, a message and whether it may pass. The same message type can differ
    // by filter: CDevConfigInfo passes the configuration module but not the media module.
    struct {
        CoreFrame::CSvrFuncMdlRef module;
        CPduRef pdu;
        bool bPasses;
    } const cases[] = {
        {config, CDevConfigInfo::Create(), true},   {config, CDevConfigInfoAck::Create(), false},
        {config, CJsonF5ConfigAck::Create(), true}, {config, CDevAlarminOnOff::Create(), false},
        {alarm, CDevAlarmEventAck::Create(), true}, {alarm, CDevAlarmEvent::Create(), true},
        {alarm, new CInterF6Alarm, false},          {config, new CInterF6Common, true},
        {config, new CInterF6CommonAck, false},     {media, new CInterF6CommData, false},
        {media, new CInterF6Playback, true},        {media, CDevConfigInfo::Create(), false},
    };
    std::vector<CPduRef> expected;
    for (const auto& row : cases) {
        row.pdu->SetPipe(0);
        row.pdu->AddDstCommMdl(target->GetName());
        row.module->DealPdu(row.pdu);
        if (row.bPasses) expected.push_back(row.pdu);
    }
    // Six of the twelve rows pass. Waiting for the count alone would miss a message that was let
    // through wrongly, so the module is stopped and the whole list is compared, including its
    // order.
    EXPECT_TRUE(Await([&] { return target->GetCount() >= expected.size(); }));
    cmdDealMdl->Stop();
    EXPECT_EQ(target->GetReceived(), expected);
}

}  // namespace
