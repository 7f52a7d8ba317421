#include "device/connection/pending_requests.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "protocol/media_messages.h"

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

}  // namespace
