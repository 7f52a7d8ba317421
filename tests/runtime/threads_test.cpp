#include "runtime/threads.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>

#include "runtime/locks.h"
#include "runtime/worker.h"
#include "simulator/await.h"

using namespace std::chrono_literals;
using AX_OS::CReadWriteMutex;
using AX_OS::CReadWriteMutexLock;

namespace {

TEST(ReadWriteMutex, ReadersShareAndTheLastOneLetsAWriterInFromAnyThread) {
    CReadWriteMutex mutex;
    mutex.ReadLock();
    std::atomic<bool> bWritten{false};
    auto writer = std::async(std::launch::async, [&] {
        CReadWriteMutexLock lock(mutex);
        bWritten = true;
    });
    // Another reader still gets in beside a waiting writer.
    std::async(std::launch::async, [&] { mutex.ReadLock(); }).get();
    mutex.ReadUnlock();
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(bWritten);
    std::async(std::launch::async, [&] { mutex.ReadUnlock(); }).get();
    writer.get();
    EXPECT_TRUE(bWritten);
}

TEST(ReadWriteMutex, ItsExclusiveHolderMayTakeItAgainInBothModes) {
    CReadWriteMutex mutex;
    CReadWriteMutexLock outer(mutex);
    std::atomic<bool> bRead{false};
    auto reader = std::async(std::launch::async, [&] {
        CReadWriteMutexLock lock(mutex, false);
        bRead = true;
    });
    {
        CReadWriteMutexLock again(mutex);
        CReadWriteMutexLock shared(mutex, false);
    }
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(bRead);
    outer.Unlock();
    outer.Unlock();
    reader.get();
    EXPECT_TRUE(bRead);
}

TEST(Synchronize, WaitsForOneSignalOrForAsManyAsAsked) {
    AX_OS::CSynchronize one;
    EXPECT_EQ(one.Wait(0), -1);
    one.Signal();
    EXPECT_EQ(one.Wait(0), 0);
    EXPECT_EQ(one.Wait(0), 0);

    AX_OS::CMultiSynchronize two(2);
    two.Signal();
    EXPECT_EQ(two.Wait(1), 258);
    auto last = std::async(std::launch::async, [&] { return two.Signal(); });
    EXPECT_EQ(two.Wait(10000), 0);
    EXPECT_EQ(last.get(), 0);
    EXPECT_EQ(two.Signal(), -1);
}

TEST(Thread, SurvivesAnyExceptionAndKnowsItself) {
    EXPECT_FALSE(AX_OS::IsLibraryThread());
    std::atomic<bool> bOurs{false};
    AX_OS::StartThread("a name that is much too long", [&] {
        bOurs = AX_OS::IsLibraryThread();
        throw std::runtime_error("broken");
    }).join();
    EXPECT_TRUE(bOurs);
    AX_OS::StartThread("other", [] { throw 42; }).join();
}

TEST(Worker, StepsWhenWokenOrWhenItsPauseIsOver) {
    CWorker worker;
    std::atomic<int> nSteps{0};
    ASSERT_TRUE(worker.Start("test-worker", [&] { return ++nSteps == 2 ? 1ms : CWorker::kUntilWoken; }));
    EXPECT_TRUE(Await([&] { return nSteps == 1; }));
    worker.Wake();
    EXPECT_TRUE(Await([&] { return nSteps == 3; }));
    worker.Stop();
    worker.Wake();
    EXPECT_EQ(nSteps, 3);
}

}  // namespace
