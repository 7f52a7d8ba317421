#include "runtime/callback_threads.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>

#include "runtime/intervals.h"
#include "runtime/threads.h"

using namespace std::chrono_literals;

namespace {

TEST(CallbackThreads, KeepTheOrderOfEachKey) {
    CCallbackThreads threads("test-events", 8);
    EXPECT_FALSE(threads.Post(1, [] {}));
    threads.Start();
    constexpr int kKeys = 20;
    constexpr int kEvents = 200;
    std::vector<std::vector<int>> seen(kKeys);
    std::atomic<int> nLeft{kKeys * kEvents};
    std::promise<void> done;
    for (int i = 0; i < kEvents; ++i) {
        for (int nKey = 0; nKey < kKeys; ++nKey) {
            ASSERT_TRUE(threads.Post(nKey, [&, nKey, i] {
                seen[nKey].push_back(i);
                if (--nLeft == 0) done.set_value();
            }));
        }
    }
    done.get_future().wait();
    threads.Stop();
    for (const auto& events : seen) {
        ASSERT_EQ(events.size(), size_t{kEvents});
        EXPECT_TRUE(std::is_sorted(events.begin(), events.end()));
    }
}

TEST(CallbackThreads, GoOnWhileCallbacksBlock) {
    CCallbackThreads threads("test-events", 16);
    threads.Start();
    std::promise<void> open;
    const std::shared_future<void> gate = open.get_future();
    std::atomic<int> nBlocked{0};
    for (int nKey = 0; nKey < 10; ++nKey) {
        threads.Post(nKey, [&, gate] {
            ++nBlocked;
            gate.wait();
        });
    }
    std::promise<void> passed;
    threads.Post(100, [&] { passed.set_value(); });
    EXPECT_EQ(passed.get_future().wait_for(20s), std::future_status::ready);
    EXPECT_EQ(nBlocked, 10);
    open.set_value();
    threads.Stop();
}

TEST(CallbackThreads, OneKeepsWatchHoweverLongTheOthersBlock) {
    Intervals().nCallbackIdleMs = 10;
    CCallbackThreads threads("test-events", 16);
    threads.Start();
    std::promise<void> open, allBlocked, passed;
    const std::shared_future<void> gate = open.get_future();
    std::atomic<int> nFree{4};
    for (int nKey = 0; nKey < 4; ++nKey) {
        threads.Post(nKey, [&, gate] {
            if (--nFree == 0) allBlocked.set_value();
            gate.wait();
        });
    }
    EXPECT_EQ(allBlocked.get_future().wait_for(20s), std::future_status::ready);
    std::this_thread::sleep_for(200ms);  // in which idle threads end
    threads.Post(100, [&] { passed.set_value(); });
    EXPECT_EQ(passed.get_future().wait_for(20s), std::future_status::ready);
    open.set_value();
    threads.Stop();
    Intervals().nCallbackIdleMs = 10000;
}

TEST(CallbackThreads, CancelWaitsForTheRunningCallbackUnlessItComesFromOne) {
    CCallbackThreads threads("test-events", 4);
    threads.Start();
    std::promise<void> started;
    std::atomic<bool> bEnded{false};
    std::atomic<bool> bDropped{true};
    threads.Post(1, [&] {
        threads.Cancel(1);  // from inside: returns at once
        started.set_value();
        std::this_thread::sleep_for(50ms);
        bEnded = true;
    });
    started.get_future().wait();
    threads.Post(1, [&] { bDropped = false; });
    threads.Cancel(1);
    EXPECT_TRUE(bEnded);
    threads.Stop();
    EXPECT_TRUE(bDropped);
}

TEST(CallbackThreads, CancelGivesUpOnACallbackThatNeverEnds) {
    Intervals().nCallbackEndWaitMs = 30;
    CCallbackThreads threads("test-events", 4);
    threads.Start();
    std::promise<void> started, open;
    threads.Post(1, [&] {
        started.set_value();
        open.get_future().wait();
    });
    started.get_future().wait();
    threads.Cancel(1);
    open.set_value();
    threads.Stop();
    Intervals().nCallbackEndWaitMs = 3000;
}

TEST(CallbackThreads, RefuseTheNewestWhenTheQueueIsFullAndSurviveAnException) {
    Intervals().nCallbackQueueLimit = 2;
    CCallbackThreads threads("test-events", 1);
    threads.Start();
    std::promise<void> started, open, last;
    threads.Post(1, [&] {
        started.set_value();
        open.get_future().wait();
        throw std::runtime_error("of the application");
    });
    started.get_future().wait();
    EXPECT_TRUE(threads.Post(1, [] { throw 42; }));
    EXPECT_TRUE(threads.Post(1, [&] { last.set_value(); }));
    EXPECT_TRUE(threads.Post(
        1, [] {}, CCallbackThreads::kOwn));
    EXPECT_FALSE(threads.Post(1, [] {}));
    open.set_value();
    EXPECT_EQ(last.get_future().wait_for(20s), std::future_status::ready);
    threads.Stop();
    Intervals().nCallbackQueueLimit = 10000;
}

}  // namespace
