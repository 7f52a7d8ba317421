/*
 * Checks how network settings agree on the length of a list, which each of them decides
 * differently. One stops at the first empty name, one skips gaps and counts what is left, one
 * counts what it has read, and one passes the device's count on unchanged. Replies with more
 * entries than the arrays hold show that surplus is dropped, and a reserved byte that stays zero
 * shows that nothing was written past the end.
 */
#include "f5/network_access.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "f5/f5_setting.h"

namespace {

TEST(DevEnable, ReadsAListOrASingleFeature) {
    auto info = Read<CJosnDevEnable>(
        R"({"nSize":832,"szDevType":"IPC","szEn":["JSONF6","FeatureX1"],"dwEnMask":[1,4294967295,7]})");
    EXPECT_EQ(info.nSize, 832);
    EXPECT_STREQ(info.szEn[0], "JSONF6");
    // The field holds seven characters and a terminator, so FeatureX1 is cut to Feature.
    EXPECT_STREQ(info.szEn[1], "Feature");
    EXPECT_EQ(info.dwEnMask[1], 0xFFFFFFFFu);
    // Only two features are named, so the third mask, 7, is not taken over.
    EXPECT_EQ(info.dwEnMask[2], 0u);

    // A plain text and a plain number are read as lists of one entry.
    info = Read<CJosnDevEnable>(R"({"szEn":"ABC","dwEnMask":5})");
    EXPECT_STREQ(info.szEn[0], "ABC");
    EXPECT_EQ(info.dwEnMask[0], 5u);
    EXPECT_STREQ(info.szEn[1], "");

    info = Read<CJosnDevEnable>(R"({"szEn":)" + ListOf(70, "\"F\"") + R"(,"dwEnMask":)" + ListOf(70, "3") + "}");
    EXPECT_STREQ(info.szEn[63], "F");
    EXPECT_EQ(info.dwEnMask[63], 3u);
    EXPECT_EQ(info.byReserved[0], 0);

    EXPECT_STREQ(Read<CJosnDevEnable>("{}").szEn[0], "");
}

TEST(DevEnable, WritesUpToTheFirstEmptyName) {
    DEVICE_ENABLE_INFO info = {};
    EXPECT_EQ(BodyOf<CJosnDevEnable>(info), R"({"nSize":0,"szDevType":""})");
    std::strcpy(info.szEn[0], "A");
    // Behind the empty name at index 1 this one isn't reached, so one name and one mask are
    // written. With no names at all both lists are left out.
    std::strcpy(info.szEn[2], "C");
    info.dwEnMask[0] = 0x80000000;
    EXPECT_EQ(BodyOf<CJosnDevEnable>(info), R"({"dwEnMask":[2147483648],"nSize":0,"szDevType":"","szEn":["A"]})");
}

TEST(RegServers, AreWrittenWithoutGaps) {
    REGSERVER_CONFIG config = {};
    EXPECT_EQ(BodyOf<CJsonRevLinkConfig>(config), R"({"dwEnable":0,"nValidNum":0})");
    config.dwEnable = 1;
    config.ServerInfo[0] = {"10.0.0.1", 9000, 1};
    // A port without an address doesn't make an entry. The server after it moves up, and nValidNum
    // is 2 because the writer counts for itself; the field in the structure is still 0.
    config.ServerInfo[1].ServerPort = 1;
    config.ServerInfo[2] = {"10.0.0.3", 9003, 0};
    EXPECT_EQ(BodyOf<CJsonRevLinkConfig>(config),
              R"({"ServerInfo":[{"ServerIp":"10.0.0.1","ServerPort":9000,"enable":1},)"
              R"({"ServerIp":"10.0.0.3","ServerPort":9003,"enable":0}],"dwEnable":1,"nValidNum":2})");
}

// The reply lists nine servers, but the count limits how many are read, and five is the most. With
// a count of 0 or none, dwEnable is cleared as well, even though the reply says 1.
TEST(RegServers, OnlyAsManyAreReadAsTheDeviceCounts) {
    const std::string strServers = R"("ServerInfo":)" + ListOf(9, R"({"ServerIp":"100.100.100.100x","ServerPort":9})");
    struct {
        const char* szCount;
        uint32_t nEnable;
        size_t nServers;
    } const cases[] = {
        {R"("nValidNum":9,)", 1, 5}, {R"("nValidNum":2,)", 1, 2}, {R"("nValidNum":0,)", 0, 0}, {"", 0, 0}};
    for (const auto& row : cases) {
        const auto config = Read<CJsonRevLinkConfig>(R"({"dwEnable":1,)" + std::string(row.szCount) + strServers + "}");
        EXPECT_EQ(config.dwEnable, row.nEnable) << row.szCount;
        for (size_t i = 0; i < 5; ++i)
            EXPECT_STREQ(config.ServerInfo[i].ServerIp, i < row.nServers ? "100.100.100.100" : "") << row.szCount;
    }
}

TEST(IPFilter, CountsTheAddressesItself) {
    const auto config = Read<CJosnIPFilter>(R"({"dwEnable":1,"dwType":2,"TrustIP":{"dwIPNum":7,"SZIP":)" +
                                            ListOf(250, "\"10.0.0.1\"") + "}}");
    // Neither the 7 sent nor the 250 listed is used, but the number of addresses stored. Without a
    // list that is 0.
    EXPECT_EQ(config.dwIPNum, 200u);
    EXPECT_STREQ(config.SZIP[199], "10.0.0.1");
    EXPECT_EQ(config.byReserved3[0], 0);
    EXPECT_EQ(Read<CJosnIPFilter>(R"({"TrustIP":{"dwIPNum":7}})").dwIPNum, 0u);

    NET_IP_FILTER_CFG filter = {};
    filter.dwType = 2;
    EXPECT_EQ(BodyOf<CJosnIPFilter>(filter), R"({"TrustIP":{"dwIPNum":0},"dwEnable":0,"dwType":2})");
    // Writing does go by the count, so the second address is written although it is empty.
    filter.dwIPNum = 2;
    std::strcpy(filter.SZIP[0], "10.0.0.1");
    EXPECT_EQ(BodyOf<CJosnIPFilter>(filter),
              R"({"TrustIP":{"SZIP":["10.0.0.1",""],"dwIPNum":2},"dwEnable":0,"dwType":2})");
}

TEST(RtspCfg, AddressesMayFillTheirFields) {
    const std::string strAddress(128, 'r');
    const auto info =
        Read<CJosnRtspCfg>(R"({"nSize":9,"nValidNum":12,"chRstpUrl":)" + ListOf(12, "\"" + strAddress + "x\"") + "}");
    EXPECT_EQ(info.nValidNum, 12);
    // All 128 characters are used and no terminator follows, so the length has to be given.
    // Reading the field as a C string would run on into the next one.
    EXPECT_EQ(std::string(info.chRstpUrl[9], 128), strAddress);
    EXPECT_EQ(info.byReserved[0], 0);
    // The writer has to stop at the field's length too. It writes the ten addresses it has, next
    // to the unchanged count of 12.
    EXPECT_EQ(BodyOf<CJosnRtspCfg>(info),
              R"({"chRstpUrl":)" + ListOf(10, "\"" + strAddress + "\"") + R"(,"nSize":9,"nValidNum":12})");
}

TEST(UpnpState, TravelsBothWays) {
    const auto info = Read<CJosnUpnpState>(R"({"nSize":24,"nState":-1})");
    EXPECT_EQ(BodyOf<CJosnUpnpState>(info), R"({"nSize":24,"nState":-1})");
}

}  // namespace
