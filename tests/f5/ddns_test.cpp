/*
 * Covers a registration that is only written and a state that is read. The first groups flat
 * fields under a server object, leaving the command and size outside it. The second fills parallel
 * lists of types and states, whose entries are stored without regard to the count sent with them.
 */
#include "f5/ddns.h"

#include "f5/f5_setting.h"

namespace {

TEST(DdnsRegister, NamesTheServerInAnObject) {
    const DDNS_REGISTER_CFG config = {.nSize = 696,
                                      .nCmd = 1,
                                      .dwId = 0xFFFFFFFF,
                                      .bEnable = -1,
                                      .szServerType = "dyn",
                                      .szServerIp = "10.0.0.1",
                                      .dwServerPort = 80,
                                      .szDomainName = "gate.example",
                                      .szUserName = "user",
                                      .szUserPsw = "word",
                                      .szAlias = "gate",
                                      .dwAlivePeriod = 60};
    EXPECT_EQ(BodyOf<CJsonDdnsRegister>(config),
              R"({"nCmd":1,"nSize":696,"struDdnsServer":{"bEnable":-1,"dwAlivePeriod":60,"dwId":4294967295,)"
              R"("dwServerPort":80,"szAlias":"gate","szDomainName":"gate.example","szServerIp":"10.0.0.1",)"
              R"("szServerType":"dyn","szUserName":"user","szUserPsw":"word"}})");
    // There is no table for reading, so even a valid reply is refused.
    DDNS_REGISTER_CFG read;
    EXPECT_FALSE(CJsonDdnsRegister().ParseJson("{}", read));
}

TEST(DdnsState, TakesAllEntriesThatAreThere) {
    const std::string strLong(40, 't');
    auto info =
        Read<CJsonDdnsState>(R"({"nSize":744,"nValidNum":1,"ddnsType":["dyn",")" + strLong + R"("],"nState":[3,-4]})");
    EXPECT_EQ(info.nValidNum, 1);
    EXPECT_STREQ(info.ddnsType[0], "dyn");
    // Of 40 characters 31 are kept, which leaves room for the terminator. The entry is read
    // although nValidNum is 1.
    EXPECT_EQ(info.ddnsType[1], strLong.substr(0, 31));
    EXPECT_EQ(info.nState[1], -4);
    EXPECT_STREQ(info.ddnsType[2], "");
    info = Read<CJsonDdnsState>(R"({"nValidNum":25,"ddnsType":)" + ListOf(25, "\"dyn\"") + R"(,"nState":)" +
                                ListOf(25, "-1") + "}");
    // The count stays at 25 as sent, beyond the entries stored, so it can't serve as a loop bound.
    // The zero in byReserved shows that the surplus entries didn't run on into it.
    EXPECT_EQ(info.nValidNum, 25);
    EXPECT_STREQ(info.ddnsType[19], "dyn");
    EXPECT_EQ(info.nState[19], -1);
    EXPECT_EQ(info.byReserved[0], 0);
}

}  // namespace
