// An application begins and ends things for months: nothing of them may stay.
#include <malloc.h>

#include "api/api_test.h"
#include "simulator/echo_channels.h"

namespace {

struct CWork {
    const char* szName;
    void (*pRun)(int32_t lLoginID, const CSimulatedDevice& device);
};
void PrintTo(const CWork& work, std::ostream* pOut) {
    *pOut << work.szName;
}

constexpr CWork kWork[] = {
    {"Login", [](int32_t, const CSimulatedDevice& device) { QVNET_Logout(LogIn(device)); }},
    {"View",
     [](int32_t lLoginID, const CSimulatedDevice&) { QVNET_StopRealPlay(QVNET_RealPlay(lLoginID, 0, nullptr)); }},
    {"Tunnel", [](int32_t lLoginID,
                  const CSimulatedDevice&) { QVNET_CloseTunnel(QVNET_OpenTunnel(lLoginID, 5, nullptr, nullptr)); }},
    {"RefusedPort",
     [](int32_t lLoginID, const CSimulatedDevice&) {
         const TransComParamV30 port{0, 9, {}, 3, 2, 4, 9};
         QVNET_CreateTransComChannelV30(lLoginID, &port, nullptr, nullptr);
     }},
    {"TakenPort",
     [](int32_t, const CSimulatedDevice& device) {
         QVNET_ListenServer("127.0.0.1", device.GetPort(), 0, nullptr, nullptr);
     }},
};

class Leaks : public ApiTest, public testing::WithParamInterface<CWork> {
  protected:
    // One heap for all threads: no other would be counted.
    static void SetUpTestSuite() { mallopt(M_ARENA_MAX, 1); }
};
INSTANTIATE_TEST_SUITE_P(, Leaks, testing::ValuesIn(kWork), [](const auto& test) { return test.param.szName; });

TEST_P(Leaks, NothingStaysOfWhatHasEnded) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "a sanitizer keeps freed memory";
#endif
    constexpr int kTimes = 300;
    Intervals().nRemovalHoldMs = 1;
    CSimulatedDevice device;
    CEchoChannels::Teach(device);
    const int32_t lLoginID = LogIn(device);
    size_t nBytes[3];
    for (size_t& nHeap : nBytes) {
        for (int i = 0; i < kTimes; ++i)
            GetParam().pRun(lLoginID, device);
        std::this_thread::sleep_for(300ms);
        device.ForgetRequests();
        nHeap = mallinfo2().uordblks;
    }
    // On a busy machine the last ones go later, and a list may have doubled.
    EXPECT_TRUE(Await([&] { return mallinfo2().uordblks < nBytes[1] + kTimes * 700; }))
        << nBytes[1] << ", then " << nBytes[2];
    QVNET_Logout(lLoginID);
    Intervals().nRemovalHoldMs = 2000;
}

}  // namespace
