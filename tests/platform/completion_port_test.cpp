#include "platform/completion_port.h"

#include <gtest/gtest.h>
#include <sys/socket.h>

#include <thread>
#include <vector>

using namespace std::chrono_literals;

namespace {

TEST(CompletionPort, ReportsASocketOnceForEachArming) {
    CCompletionPort port;
    ASSERT_TRUE(port.Open());
    int pair[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, pair), 0);
    const CFileDescriptor near(pair[0]);
    CFileDescriptor far(pair[1]);

    ASSERT_TRUE(port.Arm(near.Get(), 7, CCompletionPort::kReadable));
    port.Post(1, 20ms);
    EXPECT_EQ(port.Wait()->nKey, 1);  // nothing to read yet
    ASSERT_EQ(send(far.Get(), "x", 1, 0), 1);
    auto report = port.Wait();
    EXPECT_EQ(report->nKey, 7);
    EXPECT_EQ(report->nEvents, uint32_t{CCompletionPort::kReadable});
    port.Post(2, 20ms);
    EXPECT_EQ(port.Wait()->nKey, 2);  // still readable, but not armed

    ASSERT_TRUE(port.Arm(near.Get(), 7, CCompletionPort::kReadable));
    EXPECT_EQ(port.Wait()->nKey, 7);
    far.Reset();
    ASSERT_TRUE(port.Arm(near.Get(), 7, CCompletionPort::kWritable));
    EXPECT_EQ(port.Wait()->nEvents, CCompletionPort::kReadable | CCompletionPort::kWritable);
    port.Stop();
    EXPECT_FALSE(port.Wait());
    EXPECT_FALSE(port.Wait());
}

TEST(CompletionPort, GivesEachPostToOneThread) {
    constexpr int32_t kPosts = 2000;
    CCompletionPort port;
    ASSERT_TRUE(port.Open());
    std::vector<std::atomic<int>> taken(kPosts + 1);
    std::atomic<int32_t> nTaken{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            while (const auto report = port.Wait()) {
                EXPECT_EQ(report->nEvents, uint32_t{CCompletionPort::kPosted});
                ++taken[static_cast<size_t>(report->nKey)];
                if (++nTaken == kPosts) port.Stop();
            }
        });
    }
    for (int32_t i = 1; i <= kPosts; ++i)
        port.Post(i, std::chrono::milliseconds(i % 3));
    for (auto& thread : threads)
        thread.join();
    for (size_t i = 1; i <= kPosts; ++i)
        EXPECT_EQ(taken[i], 1) << i;
}

}  // namespace
