#include "f6/network_status.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {

TEST(F6RemoteDevices, StatesByTheirPlaces) {
    const std::pair<const char*, uint32_t> cases[] = {{R"({"Online":true,"Error":"PwdFailed"})", 0},
                                                      {R"({"Online":false})", 2},
                                                      {R"({"Online":false,"Error":"Logining"})", 3},
                                                      {R"({"Online":false,"Error":"PwdFailed"})", 7},
                                                      {R"({"Error":"UserLocked"})", 9},
                                                      {R"({"Online":false,"Error":"Unplugged"})", 2},
                                                      {R"({"Online":false,"Error":12})", 12},
                                                      {R"({"Online":false,"Error":false})", 2},
                                                      {"null", 2}};
    std::string strList;
    for (const auto& [szDevice, nState] : cases)
        strList += std::string(szDevice) + ",";
    for (size_t i = std::size(cases); i < 1100; ++i)
        strList += R"({"Online":false,"Error":5},)";
    strList.pop_back();
    const auto list = std::make_unique<REMOTE_DEVICE_STATUS_LIST>();
    ASSERT_TRUE(CF6JsonChannelState().ParseJson(R"({"params":{"status":[)" + strList + "]}}", *list));
    EXPECT_EQ(list->nNetChnNum, 1024);
    for (uint32_t i = 0; i < 1024; ++i) {
        EXPECT_EQ(list->NetChnState[i].nChn, i);
        EXPECT_EQ(list->NetChnState[i].nState, i < std::size(cases) ? cases[i].second : 5);
    }
    EXPECT_FALSE(CF6JsonChannelState().ParseJson(R"({"params":{}})", *list));
}

}  // namespace
