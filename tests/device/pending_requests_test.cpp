#include "device/connection/pending_requests.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <array>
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

// They are told by their subjects.
class CFormerMessages {
  public:
    using Message = AX_OS::CRefPtr<CDvripPDU>;

    void OnGivenUp(const Message& request, bool bDone) { m_former.OnGivenUp(CSubject(request.Get()), bDone); }
    void OnAnswered(const Message& request, const CDvripPDU* pAnswer) {
        m_former.OnAnswered(CSubject(request.Get()), CSubject(pAnswer));
    }
    bool Take(const CDvripPDU& answer, const Message& waits) {
        return m_former.Take(CSubject(&answer), CSubject(waits.Get()));
    }
    bool IsToldApart(const Message& request, const Message& next) const {
        return m_former.IsToldApart(CSubject(request.Get()), CSubject(next.Get()));
    }
    // Whether the answer to a request is taken for a late one. Without an answer the request is given up.
    bool LosesAnswer(const Message& request, const CDvripPDU* pAnswer) {
        const bool bLost = pAnswer && Take(*pAnswer, request);
        if (!pAnswer || bLost) {
            OnGivenUp(request, true);
        } else {
            OnAnswered(request, pAnswer);
        }
        return bLost;
    }

  private:
    CFormerRequests m_former;
};

// A refusal names nothing. Two late ones are taken by the next two requests, whose own answers still come.
TEST(FormerRequests, LateRefusalsShiftNoAnswers) {
    const auto refusal = CJsonF5ConfigAck::CreateWithText("Err:unsupport");
    CFormerMessages former;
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
    CFormerMessages former;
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
        CFormerMessages former;
        former.OnAnswered(MakeBlock<CDevConfigInfo>(1), MakeBlock<CDevConfigInfoAck>(1).Get());
        former.OnGivenUp(MakeBlock<CDevConfigInfo>(1), true);
        former.OnAnswered(MakeBlock<CDevConfigInfo>(2), MakeBlock<CDevConfigInfoAck>(nOther).Get());
        EXPECT_TRUE(former.Take(*MakeBlock<CDevConfigInfoAck>(1), MakeBlock<CDevConfigInfo>(3)));
        EXPECT_TRUE(former.Take(*MakeBlock<CDevConfigInfoAck>(2), MakeBlock<CDevConfigInfo>(3)));
    }
}

// A device may count from 0 what it is asked for from 1. One lost answer must not cost all that follow.
TEST(FormerRequests, AnswersWithAnotherIndexAreTaken) {
    CFormerMessages former;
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

// A device needn't name its blocks at all.
TEST(FormerRequests, AnswersWithoutAnIndexAreTaken) {
    CFormerMessages former;
    for (int i = 0; i < 12; ++i) {
        const auto request = MakeBlock<CDevConfigInfo>(i % 4);
        const auto block = MakeBlock<CDevConfigInfoAck>(0);
        EXPECT_FALSE(former.Take(*block, request));
        former.OnAnswered(request, block.Get());
    }
}

// Nor need it say another index than ever. That looks like an answer that comes once more.
TEST(FormerRequests, AnswersThatAlwaysSayTheSameIndexAreTaken) {
    CFormerMessages former;
    int nLost = 0;
    for (int i = 0; i < 90; ++i)
        nLost +=
            former.LosesAnswer(MakeBlock<CDevConfigInfo>(i % 3 == 0 ? 0 : 1), MakeBlock<CDevConfigInfoAck>(1).Get());
    EXPECT_LE(nLost, 1);
}

AX_OS::CRefPtr<CDevConfigSet> MakeSet(int32_t nType, uint32_t nIndex = 0) {
    const auto request = CDevConfigSet::Create();
    request->SetTarget(nType, nIndex);
    request->Encode();
    return request;
}

AX_OS::CRefPtr<CDevConfigSetAck> MakeSetAck(uint8_t nType, uint8_t nIndex = 0, uint8_t nResult = 0) {
    const auto answer = CDevConfigSetAck::Create();
    answer->m_nByte16 = nType;
    answer->m_nByte17 = nIndex;
    answer->m_nResult = nResult;
    answer->Encode();
    return answer;
}

TEST(FormerRequests, LateAnswersToSetsAreNotTheNextOnes) {
    CFormerMessages former;
    for (const uint8_t nType : {45, 190})
        former.OnGivenUp(MakeSet(nType), true);
    for (const uint8_t nType : {45, 190})
        EXPECT_TRUE(former.Take(*MakeSetAck(nType), MakeSet(12)));
    EXPECT_FALSE(former.Take(*MakeSetAck(12), MakeSet(12)));

    // Zeros are no answer to the block of type 0: a device that repeats nothing sends them, too.
    former.OnGivenUp(MakeSet(0, 1), true);
    EXPECT_FALSE(former.Take(*MakeSetAck(0), MakeSet(12)));
}

// A device that is late goes on answering in order. Each caller gets the own block, whatever the device has ignored.
TEST(FormerRequests, LateAnswersToBlocksAreNotTheNextOnes) {
    for (const int nIgnored : {-1, 0, 9}) {
        for (const bool bAskedAgain : {false, true}) {
            CFormerMessages former;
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
                    if (!bTaken) continue;
                    EXPECT_EQ(due.front(), nIndex);
                    former.OnAnswered(request, answer.Get());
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
    CFormerMessages former;
    former.OnAnswered(MakeBlock<CDevConfigInfo>(1), MakeBlock<CDevConfigInfoAck>(1).Get());
    for (const int nIndex : {0, 3})
        former.OnGivenUp(MakeBlock<CDevConfigInfo>(nIndex), true);
    EXPECT_TRUE(former.IsToldApart(MakeBlock<CDevConfigInfo>(3), MakeBlock<CDevConfigInfo>(0)));
}

// The same setting of several channels, from a device that has named them right before.
TEST(FormerRequests, LateF5AnswersOfOtherChannelsAreDropped) {
    CFormerMessages former;
    former.OnAnswered(MakeF5("a", 7), MakeF5("a", 7).Get());
    for (const int nChannel : {0, 0, 1})
        former.OnGivenUp(MakeF5("a", nChannel), true);
    for (const int nChannel : {0, 0, 1})
        EXPECT_TRUE(former.Take(*MakeF5("a", nChannel), MakeF5("a", 2)));
    for (const int nChannel : {0, 2})  // each was late once
        EXPECT_FALSE(former.Take(*MakeF5("a", nChannel), MakeF5("a", 2)));

    // What names no channel may have been a late one, too. Then the request's own comes next.
    former.OnGivenUp(MakeF5("a", 5), true);
    former.OnAnswered(MakeF5("a", 3), MakeF5("a").Get());
    EXPECT_TRUE(former.Take(*MakeF5("a", 3), MakeF5("a", 4)));

    // Another name tells enough.
    former.OnGivenUp(MakeF5("b", 5), true);
    EXPECT_TRUE(former.Take(*MakeF5("b"), MakeF5("a", 5)));
}

TEST(FormerRequests, WhatComesTwiceIsNotTheNextAnswer) {
    CFormerMessages former;
    former.OnAnswered(MakeF5("a", 1), MakeF5("a", 1).Get());
    EXPECT_TRUE(former.Take(*MakeF5("a", 1), MakeF5("b", 1)));
    EXPECT_FALSE(former.Take(*MakeF5("a", 1), MakeF5("b", 1)));
    former.OnAnswered(MakeF5("a", 2), MakeF5("a", 2).Get());
    EXPECT_TRUE(former.Take(*MakeF5("a", 2), MakeF5("a", 3)));
    EXPECT_FALSE(former.Take(*MakeF5("a", 2), MakeF5("a", 3)));

    // A device may call all its answers "AckGetConfig".
    former.OnAnswered(MakeF5("a", 2), MakeF5("a", 2).Get());
    EXPECT_FALSE(former.Take(*MakeF5("a", 2), MakeF5("a", 2, "SetConfig")));
}

// The same setting is asked for as a whole and for a channel, or a channel of it is refused.
TEST(FormerRequests, LateF5AnswersAreKnownByTheChannelOrNone) {
    for (const auto& [nLate, nNext, nResult] : {std::array{-1, 0, 0}, std::array{1, -1, 0}, std::array{1, 0, 5}}) {
        CFormerMessages former;
        former.OnGivenUp(MakeF5("a", nLate), true);
        former.OnGivenUp(MakeF5("a", nLate), true);
        const auto late = CJsonF5ConfigAck::CreateWithText(
            R"({"Request":{"OperateType":"AckGetConfig","Name":"a","Channel":)" + std::to_string(nLate) + "}}");
        late->m_nResult = static_cast<uint8_t>(nResult);
        for (int i = 0; i < 2; ++i)
            EXPECT_TRUE(former.Take(*late, MakeF5("a", nNext)));
        EXPECT_FALSE(former.Take(*MakeF5("a", nNext), MakeF5("a", nNext)));
    }
}

// One setting is read as a whole, of channel 0, which the device refuses, and of channel 1. Late refusals go to the
// wrong ones: soon afterwards each gets its own answer again.
TEST(FormerRequests, LateRefusalsDoNotShiftAChannelsAnswersForGood) {
    const auto refusal = CJsonF5ConfigAck::CreateWithText("Err:unsupport");
    refusal->m_nResult = 3;
    CFormerMessages former;
    std::deque<int> due;
    const auto read = [&](int nChannel) {  // returns whose answer it was
        for (due.push_back(nChannel); !due.empty();) {
            const int nAnswered = due.front();
            due.pop_front();
            const CFormerMessages::Message answer =
                nAnswered == 0 ? CFormerMessages::Message(refusal) : MakeF5("a", nAnswered);
            if (former.Take(*answer, MakeF5("a", nChannel))) continue;
            former.OnAnswered(MakeF5("a", nChannel), answer.Get());
            return nAnswered;
        }
        former.OnGivenUp(MakeF5("a", nChannel), true);
        return nChannel;
    };
    read(1);
    for (const int nChannel : {0, 0, 0, 1, 1, 1, -1, -1}) {
        due.push_back(nChannel);
        former.OnGivenUp(MakeF5("a", nChannel), true);
    }
    int nWrong = 0;
    for (int i = 0; i < 90; ++i) {
        const int nChannel = i % 3 - 1;
        for (int nTries = 0, nAnswered = 0; nAnswered == 0 && nTries < 3; ++nTries) {
            nAnswered = read(nChannel);
            nWrong += i >= 30 && nAnswered != nChannel;
        }
    }
    EXPECT_EQ(nWrong, 0);
}

TEST(FormerRequests, ALateAnswerThatComesTwiceIsDroppedTwice) {
    CFormerMessages former;
    former.OnGivenUp(MakeBlock<CDevConfigInfo>(1), true);
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(former.Take(*MakeBlock<CDevConfigInfoAck>(1), MakeBlock<CDevConfigInfo>(2)));
    EXPECT_FALSE(former.Take(*MakeBlock<CDevConfigInfoAck>(2), MakeBlock<CDevConfigInfo>(2)));

    former = {};
    former.OnGivenUp(MakeF5("a"), true);
    EXPECT_TRUE(former.Take(*MakeF5("a"), MakeF5("b")));
    EXPECT_TRUE(former.Take(*MakeF5("a"), MakeF5("b")));
    EXPECT_FALSE(former.Take(*MakeF5("b"), MakeF5("b")));
}

// A device may name channels in a way of its own. Until that is known it may lose one answer.
TEST(FormerRequests, F5AnswersThatNameAnotherChannelAreTaken) {
    struct Case {
        const char* szDevice;
        std::array<int, 4> named;  // when it is asked for the channels 0 to 3
    };
    const Case kCases[] = {{"counts from 0", {0, 0, 1, 2}},
                           {"counts from 1", {1, 2, 3, 4}},
                           {"always says 0", {}},
                           {"is right by chance", {3, 3, 3, 3}}};
    for (const Case& device : kCases) {
        SCOPED_TRACE(device.szDevice);
        CFormerMessages former;
        int nLost = 0;
        for (int i = 0; i < 100; ++i) {
            const auto answer = MakeF5("a", device.named[i % 4]);
            nLost += former.LosesAnswer(MakeF5("a", i % 4), i % 7 == 6 ? nullptr : answer.Get());
        }
        EXPECT_LE(nLost, 1);
    }
}

// Some devices leave out the operation, or call the answer to a set like that to a get.
TEST(FormerRequests, LateF5AnswersAreKnownByTheirNames) {
    for (const char* const szAsked : {"SetConfig", "SetLink"}) {
        for (const char* const szTold : {"", "AckGetConfig", "AckSetLink"}) {
            CFormerMessages former;
            former.OnGivenUp(MakeF5("a", 1, szAsked), true);
            const auto answer = [&](const char* szName) {
                return CJsonF5ConfigAck::CreateWithText(std::string(R"({"Request":{"Channel":1,"Name":")") + szName +
                                                        R"(","OperateType":")" + szTold + "\"}}");
            };
            EXPECT_TRUE(former.Take(*answer("a"), MakeF5("b", 1)));
            EXPECT_FALSE(former.Take(*answer("b"), MakeF5("b", 1)));
        }
    }
}

// A set is asked again and gets the late answer to the first one. Its own comes behind that to a get.
TEST(FormerRequests, ALateF5AnswerCountsForItsOwnOperation) {
    CFormerMessages former;
    const auto set = MakeF5("a", 1, "SetConfig");
    former.OnGivenUp(set, true);
    former.OnGivenUp(MakeF5("a", 1), true);
    former.OnAnswered(set, set.Get());
    EXPECT_TRUE(former.Take(*MakeF5("a", 1), MakeF5("b", 1)));
    former.OnAnswered(MakeF5("b", 1), MakeF5("b", 1).Get());
    EXPECT_TRUE(former.Take(*set, MakeF5("a", 1)));
}

TEST(FormerRequests, AChannelThatIsMissingOrZeroTellsNothing) {
    CFormerMessages former;
    former.OnGivenUp(MakeF5("a", 1, "SetConfig"), true);
    const auto late = CJsonF5ConfigAck::CreateWithText(R"({"Request":{"OperateType":"AckSetConfig","Name":"a"}})");
    EXPECT_TRUE(former.Take(*late, MakeF5("a", 1)));

    former = {};
    former.OnAnswered(MakeF5("a", 0), MakeF5("a", 0).Get());
    EXPECT_FALSE(former.Take(*MakeF5("a", 0), MakeF5("a")));  // the whole, which some call 0
}

// Nor need they name a channel. What was refused or lost once must not cost the answers that follow.
TEST(FormerRequests, F5AnswersWithoutAChannelAreTaken) {
    const auto refusal = CJsonF5ConfigAck::CreateWithText("Err:unsupport");
    const auto answer = CJsonF5ConfigAck::CreateWithText(R"({"Request":{"OperateType":"AckGetConfig","Name":"a"}})");
    CFormerMessages former;
    former.OnGivenUp(MakeF5("b"), true);
    int nLost = 0;
    for (int i = 0; i < 100; ++i)
        nLost += former.LosesAnswer(MakeF5("a", i % 4 - 1), i % 7 == 0 ? refusal.Get() : answer.Get());
    EXPECT_LE(nLost, 1);
}

// Some devices name channel 0 where none was asked for, and call all their answers "AckGetConfig".
TEST(FormerRequests, Channel0InPlaceOfNoneCostsNoLaterAnswer) {
    CFormerMessages former;
    former.OnGivenUp(MakeF5("ignored"), true);
    former.OnAnswered(MakeF5("a"), MakeF5("a", 0).Get());
    EXPECT_FALSE(former.Take(*MakeF5("a", 1), MakeF5("a", 1, "SetConfig")));
}

// Nor does none where one was asked for, unless the whole is late.
TEST(FormerRequests, AMissingChannelCostsNoLaterAnswer) {
    CFormerMessages former;
    former.OnGivenUp(MakeF5("ignored"), true);
    const auto answer = CJsonF5ConfigAck::CreateWithText(R"({"Request":{"OperateType":"AckGetConfig","Name":"a"}})");
    former.OnAnswered(MakeF5("a", 1), answer.Get());
    EXPECT_FALSE(former.Take(*answer, MakeF5("a", 1, "SetConfig")));
}

TEST(FormerRequests, AreForgottenOnceTheyCantBeAnsweredAnyMore) {
    Intervals().nSilenceMs = 20;
    CFormerMessages former;
    former.OnGivenUp(MakeF5("a"), true);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    EXPECT_FALSE(former.Take(*MakeF5("a"), MakeF5("a", -1, "SetConfig")));  // its answer says "AckGetConfig"
    Intervals().nSilenceMs = 60000;
}

TEST(FormerRequests, RefusalsNeedntNameAChannel) {
    CFormerMessages former;
    former.OnAnswered(MakeF5("a", 7), MakeF5("a", 7).Get());
    former.OnGivenUp(MakeF5("a", 0), true);
    const auto refusal =
        CJsonF5ConfigAck::CreateWithText(R"({"Request":{"OperateType":"AckGetConfig","Name":"a","Channel":0}})");
    refusal->m_nResult = 3;
    EXPECT_FALSE(former.Take(*refusal, MakeF5("a", 3)));

    former = {};
    former.OnAnswered(MakeBlock<CDevConfigInfo>(1), MakeBlock<CDevConfigInfoAck>(1).Get());
    former.OnGivenUp(MakeBlock<CDevConfigInfo>(0), true);
    const auto block = CDevConfigInfoAck::Create();
    block->m_nType = 124;
    block->m_nResult = 1;
    block->Encode();
    EXPECT_FALSE(former.Take(*block, MakeBlock<CDevConfigInfo>(3)));

    former = {};
    former.OnAnswered(MakeSet(45, 1), MakeSetAck(45, 1).Get());
    former.OnGivenUp(MakeSet(45, 0), true);
    EXPECT_FALSE(former.Take(*MakeSetAck(45, 0, 1), MakeSet(45, 3)));
}

// What is refused as a whole can be asked for channel by channel, also where the answers name no channel.
TEST(FormerRequests, ARefusalWithoutAChannelCostsNoAnswerOfAChannel) {
    CFormerMessages former;
    former.OnGivenUp(MakeF5("ignored"), true);
    former.OnAnswered(MakeF5("a"), CJsonF5ConfigAck::CreateWithText("Err:unsupport").Get());
    EXPECT_FALSE(former.Take(*MakeF5("a"), MakeF5("a", 0)));
    EXPECT_TRUE(former.Take(*MakeF5("a"), MakeF5("b", 0)));
}

// The one that went to a question for the whole. What comes next may be that whole, or name no channel.
TEST(FormerRequests, ALateRefusalDoesNotShiftAllAnswers) {
    CFormerMessages former;
    former.OnGivenUp(MakeF5("a", 3), true);
    former.OnAnswered(MakeF5("a"), CJsonF5ConfigAck::CreateWithText("Err:unsupport").Get());
    EXPECT_FALSE(former.Take(*MakeF5("a"), MakeF5("a", 4)));
    former.OnAnswered(MakeF5("a", 4), MakeF5("a").Get());
    EXPECT_TRUE(former.Take(*MakeF5("a", 4), MakeF5("a", 5)));
}

// Some devices leave out channel 0, or the channel of what is set. Such a late answer went to channel 2, whose own
// comes after that of channel 1.
TEST(FormerRequests, ALateAnswerWithoutItsChannelDoesNotShiftAllAnswers) {
    for (const bool bSet : {false, true}) {
        CFormerMessages former;
        if (bSet) former.OnAnswered(MakeF5("a", 1), MakeF5("a", 1).Get());
        former.OnGivenUp(bSet ? MakeF5("a", 1, "SetConfig") : MakeF5("a", 0), true);
        former.OnGivenUp(MakeF5("a", 1), true);
        former.OnAnswered(MakeF5("a", 2), MakeF5("a").Get());
        EXPECT_TRUE(former.Take(*MakeF5("a", 1), MakeF5("a", 3)));
        EXPECT_TRUE(former.Take(*MakeF5("a", 2), MakeF5("a", 3))) << bSet;
    }
}

// Some devices say it twice, and the second one may go to the question for a channel.
TEST(FormerRequests, ARepeatedWholeDoesNotHideThatChannelsAreNamed) {
    CFormerMessages former;
    former.OnAnswered(MakeF5("a", 1), MakeF5("a", 1).Get());
    former.OnAnswered(MakeF5("a", 2), MakeF5("a").Get());
    EXPECT_TRUE(former.IsToldApart(MakeF5("a", 2), MakeF5("a", 3)));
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
