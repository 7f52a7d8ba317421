#include "device/connection/pending_requests.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <atomic>
#include <deque>
#include <thread>

#include "protocol/config_messages.h"
#include "protocol/media_messages.h"
#include "runtime/intervals.h"

namespace {

// Or else a stream's "teardown" could reach the device before its "stop".
TEST(PendingRequests, ASweepSendsNothingThatIsJustBeingAdded) {
    std::atomic<int> nSentByOthers = 0;
    CPendingRequests requests([&, own = std::this_thread::get_id()](const auto&, const auto&) {
        nSentByOthers += std::this_thread::get_id() != own;
        return false;  // nothing is kept
    });
    const std::jthread sweeper([&](std::stop_token stop) {
        while (!stop.stop_requested())
            requests.Sweep();
    });
    const CoreFrame::CPduRef request = CSetIFrame::Create();
    for (uint32_t nId = 0; nId < 20000; ++nId)
        requests.Add({0xF6, nId}, request);
    EXPECT_EQ(nSentByOthers, 0);
}

// Its late answer can be taken for no other's. That holds for each tunnel, whose number is part of the command.
TEST(PendingRequests, ARequestWithItsOwnIdNeedsNoFence) {
    int nQuestions = 0;
    CPendingRequests requests([&](const CoreFrame::CPduRef& request, const auto&) {
        nQuestions += request.Cast<CSetIFrame>().IsNull();
        return true;
    });
    requests.GetFence().OnAsked();
    requests.GetFence().OnAnswer();
    for (const uint32_t nCommand : {0xF6U, 0x44U, 3U << 8 | 0x44U}) {
        const CoreFrame::CPduRef request = CSetIFrame::Create();
        request->SetTimeout(1);
        requests.Add({nCommand, 1}, request);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    requests.Sweep();
    EXPECT_EQ(nQuestions, 0);
}

// A busy application makes thousands of F6 calls in a second, each with an id of its own.
TEST(PendingRequests, KeepNothingOfWhatIsAnswered) {
    CPendingRequests requests([](const auto&, const auto&) { return true; });
    const CoreFrame::CPduRef request = CSetIFrame::Create();
    const size_t nBefore = mallinfo2().uordblks;
    for (uint32_t nId = 0; nId < 10000; ++nId) {
        requests.Add({0xF6, nId}, request);
        EXPECT_EQ(requests.Take({0xF6, nId}), request);
    }
    EXPECT_LT(mallinfo2().uordblks, nBefore + 100000);

    // Nor of what is given up: no other request can get the answer.
    Intervals().nLateAnswerMs = 1;
    request->SetTimeout(1);
    for (uint32_t nId = 0; nId < 10000; ++nId)
        requests.Add({0xF6, nId}, request);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    requests.Sweep();
    EXPECT_LT(mallinfo2().uordblks, nBefore + 100000);
    Intervals().nLateAnswerMs = 1000;
}

AX_OS::CRefPtr<CJsonF5Config> MakeF5(const std::string& strName, int nChannel = -1,
                                     const std::string& strOperation = "GetConfig") {
    return CJsonF5Config::CreateWithText(R"({"Request":{"OperateType":")" + strOperation + R"(","Name":")" + strName +
                                         R"(","Channel":)" + std::to_string(nChannel) + "}}");
}

// A refusal names nothing. Two late ones are taken by the next two requests, whose own answers still come.
TEST(FormerRequests, LateRefusalsShiftNoAnswers) {
    const auto refusal = CJsonF5ConfigAck::CreateWithText("Err:unsupport");
    CFormerRequests former;
    former.OnGivenUp(MakeF5("a"), true);
    former.OnGivenUp(MakeF5("b"), true);
    former.OnAnswered(MakeF5("c"), refusal.Get());
    former.OnAnswered(MakeF5("d"), refusal.Get());
    EXPECT_TRUE(former.Take(*MakeF5("c"), MakeF5("e")));
    EXPECT_TRUE(former.Take(*MakeF5("d"), MakeF5("e")));
    EXPECT_FALSE(former.Take(*MakeF5("e"), MakeF5("e")));

    // Nor where the same is asked again and again.
    const char* const kAsked[] = {"c", "d", "c", "d"};
    for (const char* const szName : kAsked)
        former.OnAnswered(MakeF5(szName), refusal.Get());
    for (const char* const szName : kAsked)
        EXPECT_TRUE(former.Take(*MakeF5(szName), MakeF5("e")));

    // Nor where the same is asked for channel after channel.
    former.OnAnswered(MakeF5("e", 1), refusal.Get());
    EXPECT_TRUE(former.Take(*MakeF5("e", 1), MakeF5("e", 2)));
}

TEST(FormerRequests, AreNotForgottenForWhatTheDeviceAlwaysRefuses) {
    const auto refusal = CJsonF5ConfigAck::CreateWithText("Err:unsupport");
    CFormerRequests former;
    former.OnGivenUp(MakeF5("late"), true);
    for (int i = 0; i < 200; ++i)
        former.OnAnswered(MakeF5(std::to_string(i % 40)), refusal.Get());
    EXPECT_TRUE(former.Take(*MakeF5("late"), MakeF5("next")));
}

template <class Message>
AX_OS::CRefPtr<Message> MakeBlock(int nIndex) {
    const auto message = Message::Create();
    message->m_nType = 124;
    message->m_nByte24 = static_cast<uint8_t>(nIndex);
    message->Encode();
    return message;
}

TEST(FormerRequests, ALateAnswerToABlockIsKnownBehindAnothersAnswer) {
    for (const int nOther : {0, 5}) {  // a refusal, or what has come once more
        CFormerRequests former;
        former.OnAnswered(MakeBlock<CDevConfigInfo>(1), MakeBlock<CDevConfigInfoAck>(1).Get());
        former.OnGivenUp(MakeBlock<CDevConfigInfo>(1), true);
        former.OnAnswered(MakeBlock<CDevConfigInfo>(2), MakeBlock<CDevConfigInfoAck>(nOther).Get());
        EXPECT_TRUE(former.Take(*MakeBlock<CDevConfigInfoAck>(1), MakeBlock<CDevConfigInfo>(3)));
        EXPECT_TRUE(former.Take(*MakeBlock<CDevConfigInfoAck>(2), MakeBlock<CDevConfigInfo>(3)));
    }
}

// A device may count from 0 what it is asked for from 1. One lost answer must not cost all that follow.
TEST(FormerRequests, AnswersWithAnotherIndexAreTaken) {
    CFormerRequests former;
    const auto answer = [&](int nIndex) {
        const auto request = MakeBlock<CDevConfigInfo>(nIndex);
        const auto block = MakeBlock<CDevConfigInfoAck>(nIndex - 1);
        EXPECT_FALSE(former.Take(*block, request));
        former.OnAnswered(request, block.Get());
    };
    answer(2);
    former.OnGivenUp(MakeBlock<CDevConfigInfo>(3), true);
    for (const int nIndex : {4, 5, 1, 2, 3, 4})
        answer(nIndex);

    // Nor where it was the first one, once what is dropped for it has been asked again.
    former = {};
    former.OnGivenUp(MakeBlock<CDevConfigInfo>(3), true);
    EXPECT_TRUE(former.Take(*MakeBlock<CDevConfigInfoAck>(3), MakeBlock<CDevConfigInfo>(4)));
    former.OnGivenUp(MakeBlock<CDevConfigInfo>(4), true);
    for (const int nIndex : {4, 5, 6})
        answer(nIndex);
}

// A device that is late goes on answering in order. That may cost some callers their blocks, but not all who follow.
// Nor do questions for which it never has an answer.
TEST(FormerRequests, LateAnswersToBlocksDontShiftAllThatFollow) {
    for (const int nIgnored : {-1, 0, 9}) {
        for (const bool bAskedAgain : {false, true}) {
            CFormerRequests former;
            for (int i = 0; nIgnored != -1 && i < 70; ++i)
                former.OnGivenUp(MakeBlock<CDevConfigInfo>(nIgnored), true);
            std::deque<int> due;
            const auto giveUp = [&](int nIndex) {
                due.push_back(nIndex);
                former.OnGivenUp(MakeBlock<CDevConfigInfo>(nIndex), true);
            };
            const auto read = [&](int nIndex) {
                const auto request = MakeBlock<CDevConfigInfo>(nIndex);
                due.push_back(nIndex);
                for (bool bTaken = false; !bTaken; due.pop_front()) {
                    ASSERT_FALSE(due.empty());
                    const auto answer = MakeBlock<CDevConfigInfoAck>(due.front());
                    bTaken = !former.Take(*answer, request);
                    if (bTaken) former.OnAnswered(request, answer.Get());
                }
            };
            giveUp(0);
            if (bAskedAgain) {
                giveUp(2);
                read(2);
            }
            giveUp(0);
            giveUp(0);
            for (int nIndex = 1; nIndex < 9; ++nIndex)
                read(nIndex);
            EXPECT_TRUE(due.empty()) << nIgnored << bAskedAgain;
        }
    }
}

TEST(FormerRequests, ABlockOfAllZerosIsToldFromOthers) {
    CFormerRequests former;
    former.OnAnswered(MakeBlock<CDevConfigInfo>(1), MakeBlock<CDevConfigInfoAck>(1).Get());
    for (const int nIndex : {0, 3})
        former.OnGivenUp(MakeBlock<CDevConfigInfo>(nIndex), true);
    EXPECT_TRUE(former.IsToldApart(MakeBlock<CDevConfigInfo>(3), MakeBlock<CDevConfigInfo>(0), false));
}

// The same setting of several channels, from a device that has named them right before.
TEST(FormerRequests, LateF5AnswersOfOtherChannelsAreDropped) {
    CFormerRequests former;
    former.OnAnswered(MakeF5("a", 7), MakeF5("a", 7).Get());
    for (const int nChannel : {0, 0, 1})
        former.OnGivenUp(MakeF5("a", nChannel), true);
    for (const int nChannel : {0, 0, 1})
        EXPECT_TRUE(former.Take(*MakeF5("a", nChannel), MakeF5("a", 2)));
    for (const int nChannel : {1, 2})  // each was late once
        EXPECT_FALSE(former.Take(*MakeF5("a", nChannel), MakeF5("a", 2)));

    // What names no channel may have been a late one, too. Then the request's own comes next.
    former.OnGivenUp(MakeF5("a", 5), true);
    former.OnAnswered(MakeF5("a", 3), MakeF5("a").Get());
    EXPECT_TRUE(former.Take(*MakeF5("a", 3), MakeF5("a", 4)));
}

// A device may name channels in a way of its own. It loses none of its answers.
TEST(FormerRequests, F5AnswersThatNameAnotherChannelAreTaken) {
    struct Case {
        const char* szDevice;
        std::vector<std::pair<int, int>> answered;  // the channel that was asked for, and the one it named
        int nNamed;                                 // when it is asked for channel 3
        bool bRefused = false;
    };
    const Case kCases[] = {
        {"counts from 1", {{7, 8}, {8, 9}}, 4},      {"always says 0", {{0, 0}}, 0},
        {"is right by chance", {{7, 8}, {8, 8}}, 4}, {"refuses with a 0", {{7, 7}}, 0, true},
        {"repeats only what is set", {}, 4},
    };
    for (const Case& device : kCases) {
        SCOPED_TRACE(device.szDevice);
        CFormerRequests former;
        former.OnAnswered(MakeF5("b", 5), MakeF5("b", 5).Get());
        former.OnAnswered(MakeF5("a", 5, "SetConfig"), MakeF5("a", 5, "SetConfig").Get());
        for (const auto& [nAsked, nNamed] : device.answered)
            former.OnAnswered(MakeF5("a", nAsked), MakeF5("a", nNamed).Get());
        for (const int nChannel : {device.nNamed, 9})
            former.OnGivenUp(MakeF5("a", nChannel), true);
        const auto answer = CJsonF5ConfigAck::CreateWithText(
            R"({"Request":{"OperateType":"AckGetConfig","Name":"a","Channel":)" + std::to_string(device.nNamed) + "}}");
        answer->m_nResult = device.bRefused ? 3 : 0;
        EXPECT_FALSE(former.Take(*answer, MakeF5("a", 3)));
    }

    // Nor is one that counts from 1 taken for another because its late answers look right.
    CFormerRequests former;
    former.OnGivenUp(MakeF5("a", 3), true);
    former.OnAnswered(MakeF5("a", 4), MakeF5("a", 4).Get());
    for (const int nChannel : {5, 9})
        former.OnGivenUp(MakeF5("a", nChannel), true);
    EXPECT_FALSE(former.Take(*MakeF5("a", 5), MakeF5("a", 4)));
}

TEST(AnswerFence, IsNoSlowerForWhatTheDeviceDroppedBefore) {
    Intervals().nLateAnswerMs = 50;
    int nAsked = 0;
    CAnswerFence fence([&] { return ++nAsked > 0; });
    fence.OnAsked();
    fence.OnAnswer();
    const auto begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 30; ++i) {
        bool bPassed = false;
        ASSERT_TRUE(fence.Await([&] { bPassed = true; }));
        for (const int nDropped = nAsked; nAsked == nDropped; fence.Sweep())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        while (!bPassed)
            fence.OnAnswer();
    }
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
    Intervals().nLateAnswerMs = 1000;
}

// Behind a stall. Which of two answers it was that counts can't be told, so a fence takes one more.
TEST(AnswerFence, WaitsForNoQuestionThatMayHaveBeenAnswered) {
    int nAsked = 0;
    bool bPassed = false;
    CAnswerFence fence([&] { return ++nAsked > 0; });
    fence.OnAsked();
    fence.OnAsked();
    const auto received = CAnswerFence::Clock::now();
    fence.OnAnswer(received);
    fence.OnAnswer(received);
    for (int i = 1; i <= 3; ++i) {
        ASSERT_TRUE(fence.Await([&] { bPassed = true; }));
        EXPECT_EQ(nAsked, 2 * i - 1);
        fence.OnAnswer();
        EXPECT_EQ(nAsked, 2 * i);
        EXPECT_FALSE(std::exchange(bPassed, false));
        fence.OnAnswer();
        EXPECT_TRUE(std::exchange(bPassed, false));
    }
}

// What comes twice answers no second question. Or else a slow device would get more and more of them.
TEST(AnswerFence, AsksADeviceThatSaysEverythingTwiceNoMoreOften) {
    int nAsked = 0;
    CAnswerFence fence([&] { return ++nAsked > 0; });
    const auto answerTwice = [&] {
        const auto received = CAnswerFence::Clock::now();
        fence.OnAnswer(received);
        fence.OnAnswer(received);
    };
    fence.OnAsked();
    answerTwice();
    fence.OnAsked();
    fence.OnAsked();
    answerTwice();
    ASSERT_TRUE(fence.Await([] {}));
    EXPECT_EQ(nAsked, 0);

    // Once is no habit: the questions may have been forgotten behind a long stall.
    Intervals().nSilenceMs = 1;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    ASSERT_TRUE(fence.Await([] {}));
    EXPECT_EQ(nAsked, 1);
    Intervals().nSilenceMs = 60000;
}

}  // namespace
