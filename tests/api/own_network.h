// For tests that need another network than this machine has.
#pragma once

#include <gtest/gtest.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/file_descriptor.h"
#include "runtime/text.h"

inline void SwitchLoopback(bool bUp) {
    ifreq loopback{};
    SafeStrCopy(loopback.ifr_name, std::string("lo"));
    loopback.ifr_flags = static_cast<int16_t>(IFF_MULTICAST | (bUp ? IFF_UP : 0));
    EXPECT_EQ(ioctl(CFileDescriptor(socket(AF_INET, SOCK_DGRAM, 0)).Get(), SIOCSIFFLAGS, &loopback), 0);
}

// Runs the test that calls it once more, in a process with a network of its own: there is nothing but loopback, and the
// process may change that. True there; everywhere else the test has nothing left to do.
inline bool IsInOwnNetwork() {
    if (std::getenv("QVNET_TEST_OWN_NETWORK")) {
        SwitchLoopback(true);
        return true;
    }
    if (std::system("unshare -rn true") != 0) {
        [] { GTEST_SKIP() << "no network namespaces on this machine"; }();
        return false;
    }
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    const std::string strCommand =
        "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX QVNET_TEST_OWN_NETWORK=1 unshare -rn '" +
        std::filesystem::read_symlink("/proc/self/exe").string() +
        "' --gtest_brief=1 --gtest_filter=" + test.test_suite_name() + "." + test.name();
    EXPECT_EQ(std::system(strCommand.c_str()), 0);
    return false;
}
