#include "config/tables/text_table.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "config/abilities.h"

namespace {

constexpr CWords kPolicies[] = {"Quality", "Speed", "Auto"};

struct SERVER {
    char szName[8];
    uint16_t wPort;
    int32_t nZone;
    uint32_t dwEnable;
    uint8_t byPolicy;
    char szWhole[4];
};

TEXT_TABLE(Server, SERVER, "::", "&&") = {
    AT(0, szName),          AT(1, wPort), AT(2, nZone), AT(4, dwEnable).Flag(), AT(5, byPolicy).Words(kPolicies),
    AT(6, szWhole).Whole(),
};

TEST(TextTable, ReadsTheFieldsThatAreThere) {
    SERVER server{};
    EXPECT_TRUE(ReadText(" camera 1 ::8000::-3::kept::7::auto::abc\r\n::more", server, kText<Server>));
    EXPECT_STREQ(server.szName, "camera ");
    EXPECT_EQ(server.wPort, 8000);
    EXPECT_EQ(server.nZone, -3);
    EXPECT_EQ(server.dwEnable, 1U);
    EXPECT_EQ(server.byPolicy, 2);
    EXPECT_STREQ(server.szWhole, "abc");
    // What is missing or unknown leaves the structure as it is.
    EXPECT_TRUE(ReadText("x::1::0::::0::none", server, kText<Server>));
    EXPECT_EQ(server.byPolicy, 2);
    EXPECT_STREQ(server.szWhole, "abc");
    EXPECT_FALSE(ReadText("y::2::0::::0::Speed::abcd", server, kText<Server>));
    EXPECT_STREQ(server.szName, "y");
    EXPECT_STREQ(server.szWhole, "abc");
}

TEST(TextTable, ChangesOnlyWhatHasChanged) {
    const std::string strBefore = "a long name::08000::-3:: kept ::7::AUTO::abcdef::more";
    SERVER server{};
    ReadText(strBefore, server, kText<Server>);
    std::string strRecord = strBefore;
    EXPECT_TRUE(WriteText(strRecord, server, kText<Server>));
    EXPECT_EQ(strRecord, strBefore);

    server = {.szName = "new", .wPort = 65535, .nZone = 5, .dwEnable = 0, .byPolicy = 9, .szWhole = "xyz"};
    EXPECT_TRUE(WriteText(strRecord, server, kText<Server>));
    EXPECT_EQ(strRecord, "new::65535::5:: kept ::0::Quality::xyz::more");
    strRecord.clear();
    EXPECT_TRUE(WriteText(strRecord, server, kText<Server>));
    EXPECT_EQ(strRecord, "new::65535::5::::0::Quality::xyz");
}

TEST(TextTable, RefusesTextsThatWouldChangeTheirNeighbours) {
    for (const char* szText : {"a::b", "a&&b", "end:"}) {
        SERVER server{};
        std::strcpy(server.szName, szText);
        std::string strRecord = "old::1";
        EXPECT_FALSE(WriteText(strRecord, server, kText<Server>)) << szText;
    }
    for (const char* szText : {"a:b", ":a", "a&b", "&a", "end&"}) {
        SERVER server{};
        std::strcpy(server.szName, szText);
        std::string strRecord = "old::1";
        EXPECT_TRUE(WriteText(strRecord, server, kText<Server>)) << szText;
        ReadText(strRecord, server, kText<Server>);
        EXPECT_STREQ(server.szName, szText);
    }
}

TEST(TextTable, OnlyTheLastFieldMayEndInHalfASeparator) {
    SERVER server{};
    std::strcpy(server.szWhole, "a:");
    std::string strRecord;
    ASSERT_TRUE(WriteText(strRecord, server, kText<Server>));
    EXPECT_EQ(strRecord, "::0::0::::0::Quality::a:");

    // Not the last of a record that may still grow, whoever has put it there.
    server = {};
    std::strcpy(server.szName, "end:");
    EXPECT_FALSE(ChangeText(strRecord = "old", server, kText<Server>));
    EXPECT_TRUE(ChangeText(strRecord = "end:", server, kText<Server>));
    server.wPort = 1;
    EXPECT_FALSE(ChangeText(strRecord, server, kText<Server>));
}

TEST(TextTable, KeepsWhatTheStructureCannotShow) {
    for (const std::string strBefore : {"a::70000::::x::::unknown", "a", "a::1"}) {
        SERVER server{};
        ReadText(strBefore, server, kText<Server>);
        std::string strRecord = strBefore;
        EXPECT_TRUE(ChangeText(strRecord, server, kText<Server>));
        EXPECT_EQ(strRecord, strBefore);
    }
    SERVER server{};
    server.dwEnable = 7;
    std::string strRecord = "a";
    EXPECT_TRUE(ChangeText(strRecord, server, kText<Server>));
    EXPECT_EQ(strRecord, "::0::0::::1::Quality::");
    std::strcpy(server.szWhole, "a&");  // the last field, before the next record
    EXPECT_FALSE(ChangeText(strRecord, server, kText<Server>));
}

KEY_TABLE(ServerKeys, SERVER) = {
    AT("Name", szName),
    AT("On", dwEnable).Flag().Words(kTruthWords),
    AT("Whole", szWhole).IfFits().ReadOnly(),
};

TEST(TextTable, HasKeyLines) {
    SERVER server{};
    ReadKeys("MyName:no\r\nname: a:b\r\nName:later\r\nWhole:abcd\r\nON:True", server, kKeys<ServerKeys>);
    EXPECT_STREQ(server.szName, " a:b");
    EXPECT_STREQ(server.szWhole, "");
    EXPECT_EQ(server.dwEnable, 1U);
    server.dwEnable = 5;
    std::string strLines;
    EXPECT_TRUE(AppendKeys(strLines, server, kKeys<ServerKeys>));
    EXPECT_EQ(strLines, "Name: a:b\r\nOn:true\r\n");
    std::strcpy(server.szName, "a\r\nOn:");
    EXPECT_FALSE(AppendKeys(strLines, server, kKeys<ServerKeys>));
}

TEST(TextTable, SplitsAsDevicesDo) {
    using testing::ElementsAre;
    EXPECT_THAT(SplitText("a&&&&b&&", "&&"), ElementsAre("a", "", "b", ""));
    EXPECT_THAT(SplitText("a", "&&"), ElementsAre("a"));
    EXPECT_THAT(SplitText("", "&&"), ElementsAre());

    const struct {
        const char* szText;
        bool bFound;
        const char* szValue;
    } cases[] = {
        {"Key:value\r\nOther:1", true, "value"},
        {"Other:1\r\nKey:a:b", true, "a:b"},
        {"Key:\r\n", true, ""},
        {"Key value", false, ""},
        {"MyKey:1\r\nKey:2", false, ""},
        {"Other:1", false, ""},
    };
    for (const auto& row : cases) {
        std::string_view strValue;
        EXPECT_EQ(SplitLines(row.szText, "Key", strValue), row.bFound) << row.szText;
        EXPECT_EQ(strValue, row.szValue) << row.szText;
    }
}

TEST(Abilities, ReadTheFunctionList) {
    CAbilities abilities;
    ASSERT_TRUE(ParseAbilities(
        "ftp:1:Record,snap&&Log:0:PageForPageLog&&Unknown:0:x&&NTP:1:&&STORE POSITION:1:DISK,?,?", abilities));
    CAbilities expected{};
    expected[kAbilityFtp] = 3;
    expected[kAbilityLog] = 1;
    expected[kAbilityStorePosition] = 1 << 16 | 1 << 3;
    EXPECT_EQ(abilities, expected);
    EXPECT_FALSE(ParseAbilities("", abilities));
}

}  // namespace
