// Answers that come when nobody waits for them any more: they must not be taken for those of later requests.
#include <algorithm>
#include <array>
#include <future>
#include <random>

#include "device/asked_device.h"
#include "protocol/alarm_messages.h"

namespace {

using CoreFrame::CPduRef;

template <class Request>
CPduRef Make(const std::string& strBody) {
    const auto request = Request::Create();
    request->WriteBytes(0, strBody);
    return request;
}
template <>
CPduRef Make<CDevConfigSet>(const std::string& strBody) {
    const auto request = CDevConfigSet::Create(0, 5, strBody.size());
    request->WriteBytes(0, strBody);
    return request;
}

// The device gives back the body of each request, so that an answer tells whose it is.
class LateAnswers : public AskedDevice {
  protected:
    struct Command {
        const char* szName;
        uint8_t nRequest;
        uint8_t nAnswer;
        CPduRef (*make)(const std::string& strBody);
    };
    static constexpr auto kCommands = std::to_array<Command>({
        {"records", 0xA5, 0xB6, Make<CDevQueryRecord>},
        {"accounts", 0xA6, 0xB5, Make<CDevAccount>},
        {"log", 0xA2, 0xB2, Make<CDevQueryLog>},
        {"alarm inputs", 0x23, 0xE3, Make<CAlarmDeploy>},
        {"alarm outputs", 0x1B, 0x1B, Make<CDevAlarmoutOnOff>},
        {"PTZ protocols", 0xCD, 0xE4, Make<CDevProtocal>},
        {"clock", 0x24, 0x24, Make<CTimeManage>},
        {"control", 0x60, 0x60, Make<CDevControl>},
        {"capacity", 0x83, 0x83, Make<CDevDSPCapacity>},
        {"settings", 0xA3, 0xB3, Make<CDevConfigInfo>},
        {"a set", 0xC1, 0xC1, Make<CDevConfigSet>},
        {"F5", 0xF5, 0xF5, Make<CJsonF5Config>},
    });

    LateAnswers() {
        Intervals().nLateAnswerMs = kHoldMs;
        for (const Command& command : kCommands)
            m_device.On(command.nRequest, Echo);
    }
    ~LateAnswers() override { Intervals().nLateAnswerMs = 1000; }
    void SetUp() override {
        AskedDevice::SetUp();
        m_login.AskInfo(7);  // as every login does
    }

    static CFrames Echo(const CDeviceRequest& request) {
        const auto command = std::ranges::find(kCommands, request.GetCommand(), &Command::nRequest);
        CDeviceFrame answer(command->nAnswer, request.GetBody());
        if (command->nRequest == 0xA2) answer.Set32(8, static_cast<uint32_t>(request.GetBody().size()));
        return answer;
    }
    // JSON, for F5, whose answers needn't repeat more than the name.
    static std::string Body(int n) {
        return R"({"Request":{"Name":"X","OperateType":"AckGetConfig"},"value":)" + std::to_string(n) + "}";
    }
    std::string Ask(const Command& command, int n, int32_t nWaitMs = kWaitMs) {
        return m_login.Ask(command.make(Body(n)), nWaitMs);
    }
    static CFrames AcknowledgeF5(const CDeviceRequest& request) {
        static constexpr std::string_view kOperation = R"("OperateType":")";
        std::string strAnswer = request.GetBody();
        return F5Message(strAnswer.insert(strAnswer.find(kOperation) + kOperation.size(), "Ack"));
    }
    static std::string AskF5(CTestLogin& login, const char* szName, const char* szOperation, int32_t nWaitMs) {
        const std::string strBody =
            std::string(R"({"Request":{"Name":")") + szName + R"(","OperateType":")" + szOperation + "\"}}";
        return login.Ask(Make<CJsonF5Config>(strBody), nWaitMs);
    }
    static void OutlastTheHold() { std::this_thread::sleep_for(std::chrono::milliseconds(4 * kHoldMs)); }

    static constexpr uint32_t kHoldMs = 50;
    static constexpr const Command& kControl = kCommands[7];
};

TEST_F(LateAnswers, CompleteNothingElseAfterAStall) {
    for (const Command& command : kCommands) {
        SCOPED_TRACE(command.szName);
        m_device.Stall();
        EXPECT_EQ(Ask(command, 1, 10), "-");
        EXPECT_EQ(Ask(command, 2, 2 * kHoldMs + 50), "-");
        auto last = std::async(std::launch::async, [&] { return Ask(command, 3); });
        OutlastTheHold();
        m_device.ReleaseAnswers();
        EXPECT_EQ(last.get(), Body(3));
        EXPECT_EQ(Ask(command, 4), Body(4));
    }
}

// It answers what it does answer at once, so nobody has to sit out the hold.
TEST_F(LateAnswers, KeepNobodyWaitingBehindWhatTheDeviceIgnores) {
    Intervals().nLateAnswerMs = 60000;
    for (const Command& command : kCommands) {
        SCOPED_TRACE(command.szName);
        m_device.Disturb(command.nRequest, {.nCopies = 0}, 1);
        EXPECT_EQ(Ask(command, 1, 100), "-");
        EXPECT_EQ(Ask(command, 2), Body(2));
    }
    m_device.SetAnswer(0xA4, 8, "version");
    m_device.Disturb({0xA4, 8}, {.nCopies = 0}, 1);
    EXPECT_EQ(m_login.AskInfo(8, 100), "-");
    EXPECT_EQ(m_login.AskInfo(8), "version");
}

// Nor on a device that works on two things at once, where an answer tells whose it is.
TEST_F(LateAnswers, KeepNobodyWaitingWhoIsToldApart) {
    Intervals().nLateAnswerMs = 60000;
    const Command& log = kCommands[2];
    m_device.Disturb(log.nRequest, {.delay = 400ms}, 1);
    auto overtaken = std::async(std::launch::async, [&] { return Ask(log, 1); });
    m_device.WaitFor(log.nRequest);
    std::this_thread::sleep_for(200ms);
    EXPECT_EQ(m_login.AskInfo(7), "SIM0000001");
    EXPECT_EQ(overtaken.get(), Body(1));
    for (const Command& command : std::span(kCommands).last(3)) {
        SCOPED_TRACE(command.szName);
        m_device.Disturb(command.nRequest, {.nCopies = 0}, 1);
        EXPECT_EQ(Ask(command, 1, 100), "-");
        EXPECT_EQ(Ask(command, 1, 5000), Body(1));  // the same once more
        m_device.Disturb(command.nRequest, {.delay = 300ms}, 1);
        EXPECT_EQ(Ask(command, 2, 10), "-");
        EXPECT_EQ(Ask(command, 3, 5000), Body(3));  // which waits, or it would get the late answer
    }
    m_device.On(0xF5, AcknowledgeF5);
    m_device.Disturb(0xF5, {.nCopies = 0}, 1);
    EXPECT_EQ(AskF5(m_login, "A", "GetConfig", 100), "-");
    EXPECT_THAT(AskF5(m_login, "A", "SetConfig", 5000), testing::HasSubstr("AckSetConfig"));
}

// Several may be late at a time, and they needn't name their channel.
TEST_F(LateAnswers, ToSeveralChannelsAreNotTheNextOnes) {
    Intervals().nLateAnswerMs = 1000;
    CSimulatedDevice device;
    for (int i = 0; i < 3; ++i)
        device.SetConfig(34, std::to_string(i), static_cast<uint32_t>(i));
    device.On(0xF5, [](const CDeviceRequest& request) {
        const int nChannel = request.GetJson()["Request"]["Channel"].Or(-1);
        return F5Message(R"({"Request":{"Name":"X","OperateType":"AckGetConfig"},"value":")" +
                         std::to_string(nChannel) + "\"}");
    });
    CTestLogin login(device);
    login.AskInfo(7);
    device.Disturb(0xA3, {.delay = 400ms}, 1);
    auto overtaken = std::async(std::launch::async, [&] { return login.AskConfig(34, 0); });
    device.WaitFor(0xA3);
    std::this_thread::sleep_for(200ms);
    EXPECT_EQ(login.AskInfo(7), "SIM0000001");
    EXPECT_EQ(overtaken.get(), "0");

    device.Disturb(0xA3, {.delay = 300ms});
    device.Disturb(0xF5, {.delay = 300ms});
    for (int i = 0; i < 3; ++i)
        EXPECT_THAT(login.AskConfig(34, static_cast<uint32_t>(i), 130), testing::AnyOf("-", std::to_string(i)));
    for (int i = 0; i < 3; ++i)
        EXPECT_THAT(login.AskF5("X", i, 200), testing::AnyOf("-", std::to_string(i)));
}

TEST_F(LateAnswers, NeedOneQuestionForAllThatWait) {
    Intervals().nLateAnswerMs = 60000;
    m_device.ForgetRequests();
    m_device.Stall();
    for (int i = 0; i < 2; ++i) {
        for (const Command& command : kCommands)
            EXPECT_EQ(Ask(command, 1, 10), "-");
    }
    EXPECT_EQ(m_device.CountRequests(0xA4), 1U);
    m_device.ReleaseAnswers();
    for (const Command& command : kCommands)
        EXPECT_EQ(Ask(command, 2), Body(2));
    EXPECT_LE(m_device.CountRequests(0xA4), 2U);
}

// A device that searches its log beside everything else.
TEST_F(LateAnswers, KeepTheLineClosedForAllOnceOneHasComeOutOfOrder) {
    Intervals().nLateAnswerMs = 600;
    const Command& log = kCommands[2];
    m_device.Disturb(log.nRequest, {.delay = 300ms});
    EXPECT_EQ(Ask(log, 1, 50), "-");
    std::this_thread::sleep_for(500ms);
    EXPECT_EQ(Ask(log, 2, 50), "-");
    EXPECT_NE(Ask(log, 3, 400), Body(2));
    EXPECT_EQ(Ask(log, 4), Body(4));
}

// Each run has other numbers; --gtest_repeat makes it as long as one likes.
TEST_F(LateAnswers, AreNeverToldAsOthersWhateverTheDeviceDoes) {
    const auto nSeed = std::random_device()();
    const auto answer = [this](const CDeviceRequest& request) {
        const bool bOurs = std::ranges::find(kCommands, request.GetCommand(), &Command::nRequest) != kCommands.end();
        return bOurs ? Echo(request) : m_device.AnswerItself(request);
    };
    std::mt19937 random(nSeed);  // of the device's thread
    m_device.On(CAsked::Anything(), [&](const CDeviceRequest& request) {
        const auto isOneOf = [&](uint32_t n) { return random() % n == 0; };
        std::this_thread::sleep_for(isOneOf(100) ? 5ms * kHoldMs : isOneOf(10) ? 10ms : 1ms);
        CFrames frames = isOneOf(20) ? CFrames() : answer(request);
        if (!frames.empty() && isOneOf(20)) frames.push_back(frames.back());
        return frames;
    });
    m_device.ForgetRequests();
    std::atomic<int> nLast{0}, nAnswered{0};
    std::vector<std::jthread> callers;
    for (uint32_t i = 0; i < 12; ++i) {
        callers.emplace_back([&, own = std::mt19937(nSeed + i)]() mutable {
            for (const auto end = std::chrono::steady_clock::now() + 1s; std::chrono::steady_clock::now() < end;) {
                static constexpr int kWaitsMs[] = {5, 20, kHoldMs, 3 * kHoldMs, 20 * kHoldMs};
                const int n = ++nLast;
                const Command& command = kCommands[own() % kCommands.size()];
                const std::string strAnswer = Ask(command, n, kWaitsMs[own() % std::size(kWaitsMs)]);
                EXPECT_THAT(strAnswer, testing::AnyOf("-", Body(n))) << command.szName << ", seed " << nSeed;
                nAnswered += strAnswer != "-";
                std::this_thread::sleep_for(std::chrono::milliseconds(own() % 30));
            }
        });
    }
    callers.clear();
    EXPECT_GT(nAnswered, 0);
    EXPECT_LT(m_device.CountRequests(0xA4), nLast - nAnswered + 10U);

    m_device.On(CAsked::Anything(), answer);
    for (const Command& command : kCommands)
        EXPECT_EQ(Ask(command, 0), Body(0)) << command.szName;
}

// Nor is a line closed for good, or an answer taken for another, when the device drops what shows that it's done.
TEST_F(LateAnswers, StayApartWhenTheDeviceDropsAFence) {
    for (const int nDropped : {1, 3, 0}) {
        m_device.Disturb({0xA4, 7}, {.nCopies = 0}, nDropped);
        m_device.Disturb(0x60, {.nCopies = 0}, 1);
        EXPECT_EQ(Ask(kControl, 1, 100), "-");
        EXPECT_EQ(Ask(kControl, 2), Body(2));
        for (int n = 3; n < 6; ++n) {
            m_device.Stall();
            EXPECT_EQ(Ask(kControl, 1, 10), "-");
            auto last = std::async(std::launch::async, [&] { return Ask(kControl, n); });
            OutlastTheHold();
            m_device.ReleaseAnswers();
            EXPECT_EQ(last.get(), Body(n));
        }
        EXPECT_EQ(m_login.AskInfo(7), "SIM0000001");
    }
}

TEST_F(LateAnswers, AreAwaitedForASecondFromADeviceThatKnowsNoFences) {
    CSimulatedDevice device;
    device.Disturb({0xA4, 7}, {.nCopies = 0});
    CTestLogin login(device);
    EXPECT_EQ(login.AskInfo(7, 10), "-");
    device.SetConfig(34, "block");
    device.Disturb(0xA3, {.nCopies = 0}, 1);
    EXPECT_EQ(login.AskConfig(34, 0, 100), "-");
    EXPECT_EQ(login.AskConfig(34, 0), "block");
    EXPECT_EQ(device.CountRequests(0xA4), 1U);
}

// A device that reads its settings beside everything else, and gives both answers.
TEST_F(LateAnswers, ToASettingAskedForTwiceAreNotTheNextOnes) {
    CSimulatedDevice device;
    device.SetConfig(34, "first", 1);
    device.SetConfig(34, "next", 2);
    CTestLogin login(device);
    login.AskInfo(7);
    device.Disturb(0xA3, {.bHold = true}, 1);
    EXPECT_EQ(login.AskConfig(34, 1, 100), "-");
    EXPECT_EQ(login.AskConfig(34, 1), "first");
    device.Disturb(0xA3, {.bHold = true}, 1);
    auto next = std::async(std::launch::async, [&] { return login.AskConfig(34, 2); });
    device.WaitFor(0xA3, 3);
    device.ReleaseAnswers();
    EXPECT_EQ(next.get(), "next");
}

// Without fences what an F5 answer repeats of its request is all that can be known, and not every device repeats it.
TEST_F(LateAnswers, CompleteNoF5RequestOfAnotherOperationOrName) {
    m_device.On(0xF5, AcknowledgeF5);
    CTestLogin login(m_device);
    m_device.Stall();
    EXPECT_EQ(AskF5(login, "A", "GetConfig", 10), "-");
    EXPECT_EQ(AskF5(login, "B", "GetConfig", 4 * kHoldMs), "-");
    auto last = std::async(std::launch::async, [&] { return AskF5(login, "A", "SetConfig", kWaitMs); });
    m_device.WaitFor(0xF5, 3);
    m_device.ReleaseAnswers();
    EXPECT_THAT(last.get(), testing::HasSubstr("AckSetConfig"));
}

// The device sends a long log only as long as it is asked for more.
TEST_F(LateAnswers, MixNoLogIntoTheNext) {
    CSimulatedDevice device({.nLogPiece = 3000});
    device.SetAnswer(0xA2, 1, std::string(20000, '1'));
    device.SetAnswer(0xA2, 2, std::string(20000, '2'));
    CTestLogin login(device);
    login.AskInfo(7);
    const auto ask = [&login](uint8_t nType, int32_t nWaitMs) {
        const auto query = CDevQueryLog::Create();
        query->m_nMode = 1;
        query->m_nType = nType;
        return login.Ask(query, nWaitMs);
    };
    const auto isForMore = [](const CDeviceRequest& request) {
        return request.GetCommand() == 0xA2 && request.Get8(9) == 0;
    };
    device.Disturb(isForMore, {.delay = 1ms * kHoldMs});
    device.Disturb(isForMore, {.delay = 4ms * kHoldMs}, 1);
    device.Stall();
    EXPECT_EQ(ask(1, 10), "-");
    auto last = std::async(std::launch::async, ask, uint8_t{2}, int32_t{kWaitMs});
    OutlastTheHold();
    device.ReleaseAnswers();
    EXPECT_EQ(last.get(), std::string(20000, '2'));
}

TEST_F(LateAnswers, AreNoMatterWhileAllIsAnswered) {
    m_device.ForgetRequests();
    for (const Command& command : kCommands)
        EXPECT_EQ(Ask(command, 1), Body(1));
    EXPECT_EQ(m_device.CountRequests(0xA4), 0U);
}

}  // namespace
