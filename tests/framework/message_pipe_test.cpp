/*
 * Checks a queue that passes messages to a handler, one at a time and in the order of each sender.
 * A message whose sender waits carries a synchronize object and may be delivered by the sending
 * thread itself, which is why overlap and nested deliveries are tested. Push reports whether the
 * message was accepted, and Join ends the deliveries before the tests read what the handler has
 * noted.
 */
#include "framework/message_pipe.h"

#include <gtest/gtest.h>

#include <future>
#include <map>
#include <vector>

#include "message/inner_messages.h"
#include "test_modules.h"

using CoreFrame::CMessagePipe;

namespace {

// The synchronize object only marks the message as one with a waiting sender; nobody in these
// tests really waits on it.
CPduRef Message(bool bSenderWaits = false) {
    const CPduRef pdu(new CInterF6Common);
    if (bSenderWaits) pdu->SetSynchronize(std::make_shared<AX_OS::CSynchronize>());
    return pdu;
}

TEST(MessagePipe, DeliversOneAtATimeAndEachSendersMessagesInOrder) {
    constexpr int kSenders = 6;
    constexpr int kMessages = 1500;
    std::atomic<int> nInside{0};
    std::atomic<bool> bOverlap{false};
    std::vector<CPduRef> delivered;
    CMessagePipe pipe("test-pipe", [&](const CPduRef& pdu) {
        if (++nInside > 1) bOverlap = true;
        // The vector has no lock and relies on the very rule under test, that deliveries do not
        // overlap.
        delivered.push_back(pdu);
        --nInside;
    });

    // The outer vector gets its full size before the threads start, so each thread can keep a
    // reference to its own list.
    std::vector<std::vector<CPduRef>> sent(kSenders);
    std::vector<std::thread> senders;
    for (auto& messages : sent) {
        senders.emplace_back([&] {
            for (int i = 0; i < kMessages; ++i) {
                messages.push_back(Message(i % 3 == 0));  // every third sender would wait, and may deliver itself
                ASSERT_EQ(pipe.Push(messages.back()), CoreFrame::kPosted);
            }
        });
    }
    for (auto& sender : senders)
        sender.join();
    ASSERT_TRUE(Await([&] { return pipe.GetSize() == 0; }));
    pipe.Join();

    EXPECT_FALSE(bOverlap);
    ASSERT_EQ(delivered.size(), size_t{kSenders * kMessages});
    // Messages are told apart by address, which works because the lists in sent keep all of them
    // alive.
    std::map<const void*, size_t> place;
    for (size_t i = 0; i < delivered.size(); ++i)
        place[delivered[i].Get()] = i;
    for (const auto& messages : sent) {
        for (int i = 1; i < kMessages; ++i)
            ASSERT_LT(place[messages[i - 1].Get()], place[messages[i].Get()]);
    }
}

TEST(MessagePipe, RefusesTheNewestWhenItIsFullAndAllWhenItStops) {
    std::promise<void> started, open;
    std::atomic<int> nDelivered{0};
    CMessagePipe pipe("test-pipe", [&](const CPduRef&) {
        if (nDelivered++ > 0) return;
        started.set_value();
        open.get_future().wait();
    });
    pipe.Push(Message());
    // The first message has left the queue once its delivery has started. Exactly kMaxMessages
    // then fit behind it, and the next one is refused.
    started.get_future().wait();
    for (size_t i = 0; i < CMessagePipe::kMaxMessages; ++i)
        ASSERT_EQ(pipe.Push(Message()), CoreFrame::kPosted);
    EXPECT_EQ(pipe.Push(Message()), CoreFrame::kPipeFull);

    pipe.StopThread();
    EXPECT_EQ(pipe.Push(Message()), CoreFrame::kNotRunning);
    open.set_value();
    pipe.Join();
    // What was still queued when the pipe stopped is dropped and not delivered.
    EXPECT_EQ(nDelivered, 1);
    EXPECT_EQ(pipe.GetSize(), 0u);
}

TEST(MessagePipe, SenderInsideADeliveryDoesNotWaitForItself) {
    std::vector<int> order;
    std::atomic<int> nLeft{2};
    CMessagePipe* pPipe = nullptr;
    CMessagePipe pipe("test-pipe", [&](const CPduRef& pdu) {
        order.push_back(pdu->HasSynchronize() ? 2 : 1);
        if (pdu->HasSynchronize()) return;
        EXPECT_EQ(pPipe->Push(Message(true)), CoreFrame::kPosted);
        --nLeft;
        // The exception must not end the pipe: the second plain message is still expected after
        // it.
        throw std::runtime_error("spoils one message only");
    });
    pPipe = &pipe;
    pipe.Push(Message());
    pipe.Push(Message());
    EXPECT_TRUE(Await([&] { return nLeft == 0; }));
    pipe.Join();
    // The message pushed from inside comes directly after its cause, even if the second plain
    // message was already queued by then.
    EXPECT_EQ(order, (std::vector<int>{1, 2, 1, 2}));
}

}  // namespace
