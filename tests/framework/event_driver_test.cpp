/*
 * Checks drivers that run numbered events on a shared pool of threads, either when an event is due
 * or when UpdateEvent asks for it. An owner must be started before AddEvent accepts anything. The
 * value that OnEvent returns decides what follows: a positive one is the interval to the next run,
 * 0 ends the event, and -1 keeps it for requests only. The tests hold a run open with promises to
 * reach the moments at which requests, additions and Stop meet a running event.
 */
#include "framework/event_driver.h"

#include <gtest/gtest.h>

#include <functional>
#include <future>

#include "runtime/intervals.h"
#include "test_modules.h"

namespace {

// Passes each event on to a function of the test, together with the owner itself, so that the
// function can call Stop on it. The static counter shows how many owners were destroyed, and the
// fixture sets it to 0 before each test.
struct Owner : AX_OS::IReferable, CEventDriver {
    explicit Owner(std::function<int32_t(Owner&, uint32_t, EEventKind)> event) : m_event(std::move(event)) {}
    ~Owner() override { ++s_nGone; }
    int32_t OnEvent(uint32_t nId, EEventKind eKind) override { return m_event(*this, nId, eKind); }
    std::function<int32_t(Owner&, uint32_t, EEventKind)> m_event;
    static inline std::atomic<int> s_nGone{0};
};
using OwnerRef = CRefPtr<Owner>;

class EventDriver : public ::testing::Test {
  protected:
    void SetUp() override {
        Owner::s_nGone = 0;
        ASSERT_TRUE(StartDriverPool());
    }
    void TearDown() override { StopDriverPool(); }
};

TEST_F(EventDriver, RunsEventsWhenTheyAreDueAndWhenTheyAreRequested) {
    std::atomic<int> nDue{0}, nRequested{0};
    const OwnerRef owner(new Owner([&](Owner&, uint32_t nId, EEventKind eKind) {
        if (eKind == kRequestedEvent) {
            ++nRequested;
            return -1;  // stays, for requests only
        }
        EXPECT_EQ(nId, 5u);
        // The first three runs ask for another one and the fourth returns 0, so exactly four due
        // runs are expected.
        return ++nDue < 4 ? 1 : 0;
    }));
    EXPECT_EQ(owner->AddEvent(5, 1), 0u);  // not started
    ASSERT_EQ(owner->Start(), 0);
    EXPECT_EQ(owner->AddEvent(5, 1), 5u);
    // The number 5 is taken while its event exists, so the second addition is refused with 0.
    EXPECT_EQ(owner->AddEvent(5, 1000), 0u);
    // With the interval 0 the event never becomes due by itself and runs only through UpdateEvent.
    EXPECT_EQ(owner->AddEvent(6, 0), 6u);
    EXPECT_TRUE(Await([&] { return nDue == 4; }));
    EXPECT_EQ(owner->UpdateEvent(9, 0), -1);
    for (int i = 1; i <= 3; ++i) {
        EXPECT_EQ(owner->UpdateEvent(6, 0), 0);
        // Each request is awaited before the next one, because requests that wait together would
        // be merged into one run.
        EXPECT_TRUE(Await([&] { return nRequested == i; }));
    }
    EXPECT_EQ(owner->UpdateEvent(5, 0), -1);  // is gone
    owner->Stop();
    EXPECT_EQ(owner->UpdateEvent(6, 0), -1);
    EXPECT_EQ(nDue, 4);
}

TEST_F(EventDriver, WaitingRequestIsNotQueuedTwice) {
    std::promise<void> started, open;
    std::atomic<int> nRuns{0};
    const OwnerRef owner(new Owner([&](Owner&, uint32_t, EEventKind) {
        if (nRuns++ == 0) {
            started.set_value();
            open.get_future().wait();
        }
        return -1;
    }));
    owner->Start();
    owner->AddEvent(1, 0);
    owner->UpdateEvent(1, 0);
    // The five requests below must come while the first run is held up. They share one waiting
    // run, which makes two runs in total and not six.
    started.get_future().wait();
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(owner->UpdateEvent(1, 0), 0);
    open.set_value();
    EXPECT_TRUE(Await([&] { return nRuns == 2; }));
    owner->Stop();
    EXPECT_EQ(nRuns, 2);
}

// A job ends just when the next one is to begin.
TEST_F(EventDriver, EventThatIsWantedAgainDuringItsLastRunGoesOn) {
    // Tries both ways to want the event again: UpdateEvent first, then AddEvent. Here AddEvent is
    // accepted with a number that is still running.
    for (const bool bAdd : {false, true}) {
        std::promise<void> started, open;
        std::atomic<int> nRuns{0};
        std::atomic<bool> bOther{false};
        const OwnerRef owner(new Owner([&](Owner&, uint32_t nId, EEventKind) {
            if (nId == 2) {
                bOther = true;
            } else if (nRuns++ == 0) {
                started.set_value();
                open.get_future().wait();
            }
            // The first run ends the event with 0, although a new wish has arrived in the
            // meantime. That wish must win and lead to a second run.
            return 0;
        }));
        owner->Start();
        owner->AddEvent(1, 1);
        started.get_future().wait();
        if (bAdd) {
            EXPECT_EQ(owner->AddEvent(1, 1), 1u);
        } else {
            EXPECT_EQ(owner->UpdateEvent(1, 0), 0);
        }
        open.set_value();
        EXPECT_TRUE(Await([&] { return nRuns == 2; }));
        // The counter reaches 2 inside the second run, before its result has been handled. Events
        // of one driver do not overlap, so once event 2 has run, event 1 is over and UpdateEvent
        // has to refuse it.
        owner->AddEvent(2, 1);
        EXPECT_TRUE(Await([&] { return bOther.load(); }));
        EXPECT_EQ(owner->UpdateEvent(1, 0), -1);
        owner->Stop();
    }
}

TEST_F(EventDriver, StopWaitsForTheEventUnlessItComesFromIt) {
    std::promise<void> started;
    std::atomic<bool> bEnded{false};
    OwnerRef owner(new Owner([&](Owner&, uint32_t, EEventKind) {
        started.set_value();
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        bEnded = true;
        return 1;
    }));
    owner->Start();
    owner->AddEvent(1, 1);
    started.get_future().wait();
    // Stop is called during the sleep of 30 ms, so bEnded can only be true here if Stop waited for
    // the run.
    owner->Stop();
    EXPECT_TRUE(bEnded);

    // The event ends its owner, as an application does that logs out inside a callback.
    owner = new Owner([](Owner& self, uint32_t, EEventKind) {
        // Waiting for the running event would never end here, because Stop is called from that
        // event. It has to return at once and still leave the driver stopped.
        self.Stop();
        EXPECT_TRUE(self.IsStopped());
        return 1;
    });
    owner->Start();
    owner->AddEvent(1, 1);
    // The test gives up its reference, perhaps before the event has run. The count of 2 consists
    // of the first owner, released by the assignment above, and this one.
    owner.Reset();
    EXPECT_TRUE(Await([] { return Owner::s_nGone == 2; }));
}

TEST_F(EventDriver, ManyDriversComeAndGo) {
    std::atomic<int> nRuns{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int j = 0; j < 100; ++j) {
                // Each owner has its own counter, shared with its function. A value other than 1
                // after the increment would mean that two events of one owner ran at the same
                // time.
                auto pInside = std::make_shared<std::atomic<int>>(0);
                const OwnerRef owner(new Owner([&, pInside](Owner&, uint32_t nId, EEventKind) {
                    EXPECT_EQ(++*pInside, 1);
                    ++nRuns;
                    --*pInside;
                    return static_cast<int32_t>(nId);
                }));
                owner->Start();
                for (uint32_t nId = 1; nId < 5; ++nId)
                    owner->AddEvent(nId, nId);
                owner->UpdateEvent(1, 1);
                std::this_thread::yield();
                owner->Stop();
            }
        });
    }
    for (auto& thread : threads)
        thread.join();
    // Four threads with 100 owners each make 400. The pool is stopped before counting, so that
    // none of its threads can still hold an owner; TearDown then calls StopDriverPool once more.
    StopDriverPool();
    EXPECT_EQ(Owner::s_nGone, 400);
}

}  // namespace
