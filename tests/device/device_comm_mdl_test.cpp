// Device sessions against a simulated device: logging in, asking, losing the device and finding it again.
#include "device/connection/device_comm_mdl.h"

#include "device/discovery/registration_server.h"
#include "device/raw_client.h"
#include "device/session_fixture.h"
#include "protocol/alarm_messages.h"
#include "protocol/playback_messages.h"

using testing::IsEmpty;

using CDeviceCommMdlLogin = SessionFixture;
using CDeviceCommMdlAsk = SessionFixture;
using CDeviceCommMdlLoss = SessionFixture;
using CDeviceCommMdlF6 = SessionFixture;
using CDeviceCommMdlPtz = SessionFixture;

namespace {

CAsked LoginOfForm(uint8_t nForm) {
    return CAsked(
        [nForm](const CDeviceRequest& request) { return request.GetCommand() == 0xD2 && request.Get8(27) == nForm; });
}

}  // namespace

// --- Logging in

TEST_F(CDeviceCommMdlLogin, SendsWhatTheDeviceUnderstands) {
    const struct {
        const char* szWhat;
        CDeviceSettings settings;
        uint32_t nKind;
        uint8_t nVersion;  // of the login frames
        size_t nSubLinks;
        size_t nMediaLinks;
    } kCases[] = {
        {"digest", {}, 0, 6, 1, 0},
        {"plain, in the header", {.strPassword = "short", .eLogin = ELoginForm::kPlain}, 0, 6, 1, 0},
        {"plain, in the body", {.strPassword = "nine char", .eLogin = ELoginForm::kPlain}, 2, 6, 1, 0},
        {"a very long password", {.strPassword = std::string(63, 'x')}, 1, 6, 1, 0},
        {"with media links", {.nChannels = 3, .bQuick = false}, 0, 6, 1, 3},
        {"with media links that are confirmed", {.nChannels = 2, .bQuick = false, .bClaimWait = true}, 0, 6, 1, 2},
        {"an analytics recorder", {.nType = 141, .nChannels = 2}, 0, 6, 1, 2},
        {"old frames, new device", {}, 3, 3, 0, 0},
        {"old frames, old device", {.nVersion = 5}, 3, 3, 1, 0},
    };
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.szWhat);
        CSimulatedDevice device(c.settings);
        CTestLogin login(device, {.nKind = c.nKind});
        ASSERT_TRUE(login.IsAccepted());
        EXPECT_EQ(login.m_answer->m_nChannelCount, c.settings.nChannels);
        for (const CDeviceRequest& request : device.GetRequests(0xD2))
            EXPECT_EQ(request.GetVersion(), c.nVersion);
        device.WaitForLinks(CDeviceLink::kSub, c.nSubLinks);
        device.WaitForLinks(CDeviceLink::kMedia, c.nMediaLinks);
        EXPECT_EQ(login.AskInfo(7), c.settings.strSerial);
        EXPECT_THAT(device.GetFaults(), IsEmpty());
        login.LogOut();
        device.WaitForLinks(CDeviceLink::kMain, 0);
    }
}

TEST_F(CDeviceCommMdlLogin, AnnouncesItsSubLinks) {
    CSimulatedDevice device({.nChannels = 9, .bQuick = false});
    CTestLogin login(device);
    const uint32_t nSession = login.m_answer->m_nSessionId;
    const CDeviceRequest sub = device.WaitFor(0xF1);
    EXPECT_EQ(sub.Get32(8), nSession);
    EXPECT_EQ(sub.GetHeader(12, 6), std::string("\x03\x0A\0\0\0\0", 6));
    const CDeviceRequest media = device.WaitFor(0xF1, 10);
    EXPECT_EQ(media.Get32(8), nSession);
    EXPECT_EQ(media.GetHeader(12, 6), std::string("\x01\x09\0\0\0\0", 6));
}

TEST_F(CDeviceCommMdlLogin, TakesAnotherCommandForTheLogin) {
    CSimulatedDevice device;
    EXPECT_TRUE(CTestLogin(device, {.nCommand = 0xD1}).IsAccepted());
    EXPECT_EQ(device.GetRequests()[0].GetCommand(), 0xD1);
}

TEST_F(CDeviceCommMdlLogin, ReportsEachRefusal) {
    CSimulatedDevice device;
    EXPECT_EQ(CTestLogin(device, {.strPassword = "wrong"}).GetOutcome(), 0x100);
    EXPECT_EQ(CTestLogin(device, {.strUser = "nobody"}).GetOutcome(), 0x101);
    for (const int nReason : {3, 4, 5, 6, 7}) {
        device.Disturb(LoginOfForm(2), {.refusal = nReason}, 2);
        EXPECT_EQ(CTestLogin(device).GetOutcome(), 0x100 | nReason);
    }
    for (const char* const szKind : {"HttpDigest", "Basic"}) {
        CSimulatedDevice other({.strAuthKind = szKind});
        EXPECT_EQ(CTestLogin(other).GetOutcome(), 0x17F);
    }
    EXPECT_THAT(device.GetFaults(), IsEmpty());
}

TEST_F(CDeviceCommMdlLogin, GivesUpOnASilentDevice) {
    CSimulatedDevice device;
    device.Disturb(0xD2, {.nCopies = 0}, 1);
    EXPECT_EQ(CTestLogin(device, {.nWaitMs = 50}).GetOutcome(), -1);
    device.Disturb(LoginOfForm(2), {.dropAfter = 5}, 1);
    EXPECT_EQ(CTestLogin(device, {.nWaitMs = 50}).GetOutcome(), -1);
    CSimulatedDevice strange({.strAuthKind = "Unheard of"});
    EXPECT_EQ(CTestLogin(strange, {.nWaitMs = 50}).GetOutcome(), -1);
}

TEST_F(CDeviceCommMdlLogin, SaysAtOnceThatThereIsNoConnection) {
    CSimulatedDevice device;
    device.GoOffline();
    EXPECT_EQ(CTestLogin(device).GetOutcome(), -2);
    // Without the service behind them.
    for (const uint32_t nKind : {12, 13, 14})
        EXPECT_EQ(CTestLogin(device, {.nKind = nKind, .strSerial = "SIM0000001"}).GetOutcome(), -2);
}

// Some addresses swallow what is sent there, as this one does once its queue is full.
TEST_F(CDeviceCommMdlLogin, DoesNotWaitForUnreachableDevices) {
    constexpr int kLogins = 60;
    const CFileDescriptor listener(socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_EQ(listen(listener.Get(), 0), 0);
    sockaddr_in address{};
    socklen_t nSize = sizeof(address);
    getsockname(listener.Get(), reinterpret_cast<sockaddr*>(&address), &nSize);
    const uint16_t nPort = ntohs(address.sin_port);
    const CRawClient first(nPort);

    CSimulatedDevice device;
    std::atomic<int> nOver{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < kLogins; ++i) {
        threads.emplace_back([&] {
            EXPECT_LT(CTestLogin(device, {.nPort = nPort}).GetOutcome(), 0);
            ++nOver;
        });
    }
    EXPECT_TRUE(Await([] { return CSDKDataCenterEx::GetInstance().GetLoginIDs().size() == kLogins; }));
    EXPECT_TRUE(CTestLogin(device).IsAccepted());
    EXPECT_EQ(nOver, 0);
    // Nor does a logout.
    for (const int32_t nLoginID : CSDKDataCenterEx::GetInstance().GetLoginIDs())
        CSDKDataCenter::GetInstance().DelLogin(nLoginID);
    for (std::thread& thread : threads)
        thread.join();
}

TEST_F(CDeviceCommMdlLogin, FailsWhenTheDeviceGoesInTheMiddle) {
    CSimulatedDevice device;
    device.On(LoginOfForm(2), [&device](const CDeviceRequest& request) {
        CFrames answer = device.AnswerItself(request);
        if (answer[0].Get8(8) == 0) device.GoOffline();  // takes the answer's own link with it
        return answer;
    });
    EXPECT_NE(CTestLogin(device, {.nWaitMs = 100}).GetOutcome(), 0);
}

// Nobody waits for a device that has answered and is gone.
TEST_F(CDeviceCommMdlLogin, EndsWithADeviceThatHangsUpAfterItsAnswer) {
    CSimulatedDevice device({.eLogin = ELoginForm::kPlain});
    device.Disturb(LoginOfForm(0), {.dropAfter = 32 + 112});
    for (int i = 0; i < 20; ++i)
        ASSERT_NE(CTestLogin(device).GetOutcome(), -1);
}

TEST_F(CDeviceCommMdlLogin, ComesThroughBadTransport) {
    CSimulatedDevice device;
    device.Disturb(0xD2, {.bSingleBytes = true});
    device.Disturb(0xA4, {.bJoined = true});
    CTestLogin login(device);
    ASSERT_TRUE(login.IsAccepted());
    EXPECT_EQ(login.AskInfo(7), "SIM0000001");
}

TEST_F(CDeviceCommMdlLogin, TakesADeviceThatHasDialledIn) {
    const AX_OS::CRefPtr<CSDKTcpServer> server(new CSDKTcpServer);
    CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    const int32_t nServer = center.AddListenServer(server);
    server->SetServiceCallback(nServer, nullptr, nullptr);
    ASSERT_GT(server->StartListen("127.0.0.1", 0), 0);
    for (const bool bQuick : {true, false}) {
        CSimulatedDevice device({.nChannels = 2, .bQuick = bQuick, .strSerial = bQuick ? "QUICK" : "SLOW"});
        const std::string strSerial = device.GetSettings().strSerial;
        device.Register(server->GetLocalPort());
        ASSERT_TRUE(Await([&] {
            const auto record = center.GetReverseDevice(strSerial, false);
            const auto module = center.FindCommMdl(record ? record->strModule : "").Cast<CDeviceCommMdl>();
            return module && module->IsThere();
        }));
        device.RegisterSub(server->GetLocalPort(), 3);
        device.RegisterSub(server->GetLocalPort(), 2, 1);
        CTestLogin login(device, {.nKind = 10, .strSerial = strSerial});
        ASSERT_TRUE(login.IsAccepted());
        EXPECT_EQ(login.AskInfo(7), strSerial);
        // It isn't called back: the login ends with the connection.
        device.DropLinks();
        EXPECT_TRUE(Await([&] { return center.GetDeviceCommTag(login.m_nId).empty(); }));
        EXPECT_TRUE(Await([&] { return !center.GetReverseDevice(strSerial, false); }));
        EXPECT_THAT(device.GetFaults(), IsEmpty());
        EXPECT_TRUE(Await([&] { return m_nDisconnects == (bQuick ? 1 : 2); }));
    }
}

// --- Questions and answers

TEST_F(CDeviceCommMdlAsk, GivesEachThreadItsOwnAnswer) {
    CSimulatedDevice device;
    for (uint32_t i = 0; i < 8; ++i) {
        device.SetConfig(34, "block " + std::to_string(i), i);
        device.SetF5("ALGORITHM", R"({"value":"setting )" + std::to_string(i) + "\"}", {{"Channel", i}});
    }
    device.Disturb(0xF5, {.nCopies = 2});  // each answer comes twice
    CTestLogin login(device);
    std::vector<std::thread> threads;
    for (uint32_t i = 0; i < 8; ++i) {
        threads.emplace_back([&login, i] {
            for (int n = 0; n < 50; ++n) {
                ASSERT_EQ(login.AskConfig(34, i), "block " + std::to_string(i));
                ASSERT_EQ(login.AskF5("ALGORITHM", static_cast<int32_t>(i)), "setting " + std::to_string(i));
                ASSERT_EQ(login.AskInfo(7), "SIM0000001");
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
}

TEST_F(CDeviceCommMdlAsk, DropsALateAnswer) {
    CSimulatedDevice device;
    device.SetConfig(34, "first", 1);
    device.SetConfig(34, "second", 2);
    CTestLogin login(device);
    device.Disturb(0xA3, {.bHold = true}, 1);
    EXPECT_EQ(login.AskConfig(34, 1, 30), "-");
    // The next question of the kind waits for it.
    std::thread next([&login] { EXPECT_EQ(login.AskConfig(34, 2), "second"); });
    EXPECT_EQ(login.AskInfo(7), "SIM0000001");  // others don't
    EXPECT_EQ(device.CountRequests(0xA3), 1U);
    device.ReleaseAnswers();
    next.join();
}

TEST_F(CDeviceCommMdlAsk, WaitsASecondForALateAnswer) {
    CSimulatedDevice device;
    for (int i = 0; i < 4; ++i) {
        device.SetF5("ALGORITHM", R"({"value":")" + std::to_string(i) + "\"}", {{"Channel", i}});
        device.SetConfig(34, std::to_string(i), static_cast<uint32_t>(i));
    }
    CTestLogin login(device);
    Intervals().nLateAnswerMs = 100;
    device.Disturb(0xF5, {.bHold = true}, 1);
    device.Disturb(0xA3, {.bHold = true}, 1);
    EXPECT_EQ(login.AskF5("ALGORITHM", 0, 30), "-");
    EXPECT_EQ(login.AskConfig(34, 0, 30), "-");
    // What is known of the later question keeps the answers apart, even when the first one comes after it.
    device.On(
        [](const CDeviceRequest& request) { return request.GetCommand() == 0xF5 || request.GetCommand() == 0xA3; },
        [&device](const CDeviceRequest& request) {
            device.ReleaseAnswers();
            return device.AnswerItself(request);
        });
    for (int i = 1; i < 4; ++i) {
        EXPECT_EQ(login.AskF5("ALGORITHM", i), std::to_string(i));
        EXPECT_EQ(login.AskConfig(34, static_cast<uint32_t>(i)), std::to_string(i));
    }
    Intervals().nLateAnswerMs = 1000;
}

TEST_F(CDeviceCommMdlAsk, CountsTheTurnInTheWait) {
    CSimulatedDevice device;
    CTestLogin login(device);
    device.Disturb(0xA3, {.nCopies = 0}, 1);
    std::thread first([&login] { EXPECT_EQ(login.AskConfig(34, 1, 400), "-"); });
    device.WaitFor(0xA3);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(login.AskConfig(34, 2, 50), "-");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 350ms);
    first.join();
    EXPECT_EQ(device.CountRequests(0xA3), 1U);  // nobody wants the second one any more
}

TEST_F(CDeviceCommMdlAsk, ConfirmsWhatTheDeviceDoesNotAnswer) {
    CSimulatedDevice device;
    CTestLogin login(device);
    const auto names = CSetChannelName::Create();
    names->WriteBytes(0, "door&&yard");
    EXPECT_EQ(login.m_api->Request(names)->GetSubId(), "0");
    EXPECT_TRUE(Await([&] { return device.GetChannelNames() == std::vector<std::string>{"door", "yard"}; }));
    // No part of the library knows this one.
    EXPECT_EQ(login.Ask(CDevAlarminOnOff::Create(), 20), "-");
}

TEST_F(CDeviceCommMdlAsk, JoinsALog) {
    const std::string strLog = [] {
        std::string strText;
        for (int i = 0; strText.size() < 20000; ++i)
            strText += std::to_string(i) + "&&";
        return strText;
    }();
    for (const size_t nPiece : {100U, 2048U, 3000U, 50000U}) {  // long ones have to be asked for
        CSimulatedDevice device({.nLogPiece = nPiece});
        device.SetAnswer(0xA2, 1, strLog);
        device.SetAnswer(0xA2, 2, "");
        CTestLogin login(device);
        for (const uint8_t nType : {1, 2, 1}) {
            const auto query = CDevQueryLog::Create();
            query->m_nMode = 1;
            query->m_nType = nType;
            EXPECT_EQ(login.Ask(query, 20000), nType == 1 ? strLog : "");
        }
    }
}

TEST_F(CDeviceCommMdlAsk, HearsTheHeartbeat) {
    CSimulatedDevice device;
    CTestLogin login(device);
    login.m_record->SetInfo(kInfoSerialNumber, "SERIAL");
    std::atomic<int> nHeartbeats{0};
    CSDKDataCenterEx::GetInstance().SetCallback<HeartBeatCallBack>(
        kHeartbeatCallback,
        [](int32_t, const char* szAddress, const char* szInfo, void* pUser) {
            EXPECT_STREQ(szAddress, "127.0.0.1");
            EXPECT_STREQ(szInfo, "SERIAL");
            ++*static_cast<std::atomic<int>*>(pUser);
        },
        &nHeartbeats);
    device.Push(CDeviceFrame(0xB1).Set8(8, 2));  // an alarm state
    device.Push(CDeviceFrame(0xB1));
    EXPECT_TRUE(Await([&] { return nHeartbeats > 0; }));
    login.LogOut();
    const int nBefore = nHeartbeats;
    device.Push(CDeviceFrame(0xB1));
    EXPECT_EQ(nHeartbeats, nBefore);
}

// --- Losing the device

TEST_F(CDeviceCommMdlLoss, EndsTheLoginWithoutReconnection) {
    CSimulatedDevice device({.nChannels = 4, .bQuick = false});
    CTestLogin login(device);
    device.WaitForLinks(CDeviceLink::kMedia, 4);
    device.DropLinks();
    EXPECT_TRUE(Await([&] { return m_nDisconnects > 0; }));
    EXPECT_FALSE(CApiCommMdl::Find(login.m_nId));
    EXPECT_EQ(login.AskInfo(7), "-");
    EXPECT_EQ(m_nDisconnects, 1);  // however many links there were
}

TEST_F(CDeviceCommMdlLoss, RestoresTheLogin) {
    EnableReconnect();
    CSimulatedDevice device({.nChannels = 2, .bQuick = false});
    CTestLogin login(device);
    const std::vector<std::function<void()>> losses = {
        [&] { device.DropLinks(true); },
        [&] {
            device.GoOffline();
            EXPECT_TRUE(Await([&] { return m_nDisconnects == 2; }));
            std::this_thread::sleep_for(200ms);  // some attempts in vain
            device.GoOnline();
        },
        [&] {  // one sub-link is enough
            for (const CDeviceLink& link : device.GetLinks()) {
                if (link.eKind == CDeviceLink::kSub) device.DropLink(link.nId);
            }
        },
        [&] {  // the device is there, but doesn't answer a login
            CSDKDataCenterEx::GetInstance().SetNetworkParam({.nWaitTime = 100});
            device.Disturb(0xD2, {.nCopies = 0}, 1);
            device.DropLinks();
        },
    };
    int nLosses = 0;
    for (const auto& lose : losses) {
        const int32_t nQuery = CSDKDataCenter::GetInstance().AllocDataHandle(login.m_nId, 7);
        lose();
        ++nLosses;
        ASSERT_TRUE(Await([&] { return m_nReconnects == nLosses; })) << nLosses;
        EXPECT_EQ(m_nDisconnects, nLosses);
        EXPECT_EQ(login.AskInfo(7), "SIM0000001");
        EXPECT_FALSE(CSDKDataCenter::GetInstance().GetDataHandle(nQuery).has_value());
        device.WaitForLinks(CDeviceLink::kMain, 1);
        device.WaitForLinks(CDeviceLink::kMedia, 2);
    }
    EXPECT_THAT(device.GetFaults(), IsEmpty());
}

TEST_F(CDeviceCommMdlLoss, NoticesASilentDevice) {
    CSimulatedDevice device;
    Intervals().nHeartbeatMs = 400;  // three of them must outlast the stalls of a busy machine
    CTestLogin login(device);
    device.WaitFor(0xA1, 5);
    EXPECT_EQ(m_nDisconnects, 0);
    device.Disturb(0xA1, {.nCopies = 0});
    EXPECT_TRUE(Await([&] { return m_nDisconnects == 1; }));
    Intervals().nHeartbeatMs = 20000;
}

TEST_F(CDeviceCommMdlLoss, LogsOutAtAnyMoment) {
    CSimulatedDevice device({.nChannels = 8, .bQuick = false});
    device.Disturb(0xA4, {.delay = 5ms});
    for (int i = 0; i < 60; ++i) {
        std::atomic<int32_t> nLoginID{0};
        std::thread user([&] {
            CTestLogin login(device, {.nWaitMs = 30 + i});
            nLoginID = login.m_nId;
            login.AskInfo(7, 100);
        });
        // Ids count down, so this is the one that the thread has got or will get.
        std::this_thread::sleep_for(std::chrono::milliseconds(i % 30));
        for (const int32_t nId : CSDKDataCenterEx::GetInstance().GetLoginIDs())
            CSDKDataCenter::GetInstance().DelLogin(nId);
        if (i % 10 == 0) device.DropLinks();
        user.join();
    }
    device.WaitForLinks(CDeviceLink::kMain, 0);
    device.WaitForLinks(CDeviceLink::kMedia, 0);
}

TEST_F(CDeviceCommMdlLoss, ServesAHundredLoginsSideBySide) {
    CSimulatedDevice device({.nChannels = 2});
    CSimulatedDevice gone;
    gone.GoOffline();
    std::vector<std::thread> threads;
    for (int i = 0; i < 100; ++i) {
        threads.emplace_back([&, i] {
            for (int n = 0; n < 3; ++n) {
                CTestLogin login(i % 10 == 0 ? gone : device);
                if (i % 10 == 0) continue;
                ASSERT_TRUE(login.IsAccepted());
                ASSERT_EQ(login.AskInfo(7), "SIM0000001");
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    device.WaitForLinks(CDeviceLink::kMain, 0);
    EXPECT_EQ(m_nDisconnects, 0);
}

// --- F6 calls

TEST_F(CDeviceCommMdlF6, SendsAndJoinsPieces) {
    CSimulatedDevice device({.nF6Piece = 700});
    CTestLogin login(device);
    device.SetF6("test.echo", R"({"text":"hello"})", std::string(5000, 'T'));
    const std::string strHead = R"({"id":77,"method":"test.echo","params":{}})";
    std::string strAnswer;
    EXPECT_EQ(login.CallF6(strHead, strAnswer), 0);
    EXPECT_THAT(strAnswer, testing::HasSubstr("hello"));
    EXPECT_TRUE(strAnswer.ends_with(std::string(5000, 'T')));
    EXPECT_THAT(device.WaitFor("test.echo").m_pieces.size(), 1U);

    // The text grows by the session and a line feed.
    const size_t nText = device.WaitFor("test.echo").GetBody().size();
    for (const size_t nBody : {32000U, 32001U, 100000U}) {
        device.ForgetRequests();
        EXPECT_EQ(login.CallF6(strHead, strAnswer, std::string(nBody - nText, 'x')), 0);
        const CDeviceRequest call = device.WaitFor("test.echo");
        EXPECT_EQ(call.m_pieces.size(), (nBody + 31999) / 32000);
        EXPECT_EQ(call.m_strTail, std::string(nBody - nText, 'x'));
    }
    EXPECT_EQ(login.CallF6(strHead, strAnswer, std::string(256 * 32000, 'x')), -1);  // too many pieces
    EXPECT_THAT(device.GetFaults(), IsEmpty());
}

TEST_F(CDeviceCommMdlF6, SurvivesWhatADeviceMayState) {
    CSimulatedDevice device;
    CTestLogin login(device);
    const auto push = [&](uint8_t nPiece, uint32_t nJson, uint32_t nTail, std::string strBody) {
        device.Push(
            CDeviceFrame(0xF6, std::move(strBody)).Set32(8, 5).Set8(15, nPiece).Set32(16, nJson).Set32(20, nTail));
    };
    push(0, 0xFFFFFFFF, 1, "{}");  // their sum is 0 in 32 bits
    push(0, 0, 0, "");
    push(0, 10, 0, "{\"id\"");  // the same piece twice
    push(0, 10, 0, "{\"id\"");
    push(0, 2, 0, "}{");
    std::string strAnswer;
    EXPECT_EQ(login.CallF6(R"({"id":5,"method":"Global.getCaps"})", strAnswer), 0);
}

TEST_F(CDeviceCommMdlF6, TakesAnEventForTheAnswerOfItsSubscriptionOnly) {
    CSimulatedDevice device;
    CTestLogin login(device);
    std::string strAnswer;
    const struct {
        const char* szCall;
        const char* szEvent;
        int nResult;
    } kCases[] = {{"eventManager.attach", "eventManager.notify", 0},
                  {"eventManager.detach", "eventManager.notify", -1},
                  {"sensor.attach", "sensor.notify", 0},
                  {"sensor.attach", "eventManager.pictureData", -1}};
    for (const auto& c : kCases) {
        device.On(c.szCall, [&c](const CDeviceRequest& call) {
            CFrames frames =
                F6Message(std::string(R"({"params":{},"method":")") + c.szEvent + "\"}", "", {.nId = call.Get32(8)});
            frames.push_back(F6Reply(R"({"result":false})")(call)[0]);
            return frames;
        });
        EXPECT_EQ(login.CallF6(std::string(R"({"method":")") + c.szCall + "\"}", strAnswer), c.nResult) << c.szCall;
    }
}

// --- Cameras

TEST_F(CDeviceCommMdlPtz, RepeatsAMoveUntilItIsStopped) {
    CSimulatedDevice device;
    CTestLogin login(device);
    const auto control = [&login](uint8_t nStop, uint8_t nChannel, uint8_t nCommand) {
        const auto request = CDevPTZControl::Create();
        request->m_nStop = nStop;
        request->m_nChannel = nChannel;
        request->m_nCommand = nCommand;
        EXPECT_EQ(login.m_api->Request(request)->GetSubId(), "0");
    };
    const auto moves = [](uint8_t nChannel) {
        return CAsked([nChannel](const CDeviceRequest& request) {
            return request.GetCommand() == 0x12 && request.Get8(9) == nChannel;
        });
    };
    control(1, 0, 3);  // stands still
    control(0, 0, 6);  // done once
    control(0, 1, 3);
    control(0, 2, 3);
    device.WaitFor(moves(1), 5);
    control(1, 1, 3);
    device.ForgetRequests();
    device.WaitFor(moves(2), 5);
    EXPECT_LE(device.CountRequests(moves(1)), 1U);  // one that was on its way
    control(1, 2, 3);
    EXPECT_EQ(login.AskInfo(7), "SIM0000001");
    device.ForgetRequests();
    std::this_thread::sleep_for(60ms);
    EXPECT_EQ(device.CountRequests(0x12), 0U);
    EXPECT_EQ(device.CountRequests(moves(0)), 0U);
}
