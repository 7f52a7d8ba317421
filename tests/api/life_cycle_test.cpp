// The library's start and end.
#include <sys/resource.h>

#include <fstream>
#include <sstream>

#include "api/api_test.h"
#include "transport/nat_service.h"

namespace {

bool CanLogIn() {
    const CSimulatedDevice device;
    const CLoginResult result = LogIn(MakeLogin(device));
    QVNET_Logout(result.lLoginID);
    return result.lLoginID > 0;
}

TEST(LifeCycle, CountsInitialisations) {
    const CShortIntervals intervals;
    const CProcessState before;
    CEvents first, second;
    for (int i = 0; i < 2; ++i) {
        QVNET_Cleanup();  // one too many counts for nothing
        EXPECT_EQ(QVNET_Init(CEvents::OnDisconnect, &first), 1);
        EXPECT_EQ(QVNET_Init(CEvents::OnDisconnect, &second), 1);
        QVNET_Cleanup();
        {
            CSimulatedDevice device;
            const int32_t lLoginID = LogIn(device);
            device.DropLinks();
            EXPECT_TRUE(first.AwaitEvent("lost " + std::to_string(lLoginID) + " 127.0.0.1", i + 1));
            EXPECT_FALSE(second.Has("lost " + std::to_string(lLoginID) + " 127.0.0.1"));
        }
        QVNET_Cleanup();
        EXPECT_FALSE(CanLogIn());
        EXPECT_TRUE(IsAsBefore(before));
    }
}

TEST(LifeCycle, NeedsNoInitForSettings) {
    EXPECT_EQ(QVNET_GetSDKVersion(), 0x3000703U);
    EXPECT_EQ(QVNET_SDKSwitch(nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007U);
    EXPECT_EQ(QVNET_QueryConfig(1, nullptr, nullptr, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(QVNET_GetIPByDDNSID(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007U);
    std::thread([] { EXPECT_EQ(QVNET_GetLastError(), 0U); }).join();

    // What is set before the start stays in force through it, until the clean-up.
    NetworkParam wait{};
    wait.nWaitTime = 50;
    QVNET_SetNetworkParam(&wait);
    QVNET_SetNetworkParam(nullptr);
    EXPECT_EQ(QVNET_Init(nullptr, nullptr), 1);
    EXPECT_EQ(QVNET_GetLastError(), 0U);
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    SetValue(device, 0, "late");
    device.Disturb(0xF5, {.delay = 1s}, 1);
    EXPECT_EQ(AskValue(lLoginID, 0, 0), "");
    EXPECT_EQ(QVNET_GetLastError(), 0x80000002U);
    QVNET_Cleanup();
    EXPECT_EQ(QVNET_GetLastError(), 0U);
}

TEST(LifeCycle, LeavesNothingBehindWhenItCantStart) {
    const CProcessState before;
    rlimit files;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &files), 0);
    const rlimit few{3, files.rlim_max};  // no more than the standard ones
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &few), 0);
    const int32_t nResult = QVNET_Init(nullptr, nullptr);
    setrlimit(RLIMIT_NOFILE, &files);
    EXPECT_EQ(nResult, 0);
    EXPECT_EQ(QVNET_GetLastError(), 0xFFFFFFFFU);
    EXPECT_TRUE(IsAsBefore(before));

    EXPECT_EQ(QVNET_Init(nullptr, nullptr), 1);
    EXPECT_TRUE(CanLogIn());
    QVNET_Cleanup();
}

TEST(LifeCycle, RunsWithoutItsNatService) {
    const CNatSeconds seconds(5);
    CNatService service;
    const CProcessState before;
    service.m_bSilent = true;
    EXPECT_EQ(QVNET_InitEx(nullptr, nullptr, service.GetAddress(), service.GetPort()), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000190U);
    EXPECT_TRUE(CanLogIn());
    QVNET_Cleanup();
    EXPECT_FALSE(CanLogIn());
    EXPECT_TRUE(IsAsBefore(before));
}

TEST(LifeCycle, LogsNoPasswords) {
    const auto folder = std::filesystem::current_path();
    const auto logFolder = std::filesystem::temp_directory_path() / ("qvnet" + std::to_string(getpid()));
    std::filesystem::create_directory(logFolder);
    std::filesystem::current_path(logFolder);
    SDKSwitchInfo switches{};
    switches.dwLogFile = 1;
    EXPECT_EQ(QVNET_SDKSwitch(&switches), 1);
    EXPECT_EQ(QVNET_Init(nullptr, nullptr), 1);
    EXPECT_TRUE(CanLogIn());
    QVNET_Cleanup();
    std::stringstream log;
    log << std::ifstream("QVNETSDK_LOG.txt").rdbuf();
    std::filesystem::current_path(folder);
    std::filesystem::remove_all(logFolder);

    EXPECT_THAT(log.str(), testing::HasSubstr("INIT\r\n"));
    EXPECT_THAT(log.str(), testing::ContainsRegex("Login, 127.0.0.1:[0-9]+, usr:admin, pw:[*]+. err = _EC.0., ret = "));
    EXPECT_THAT(log.str(), testing::Not(testing::HasSubstr(CDeviceSettings().strPassword)));
}

}  // namespace
