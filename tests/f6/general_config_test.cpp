#include "f6/general_config.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace {

template <class Setting>
std::string TableOf(const typename Setting::Input& config, int32_t nChannel) {
    Setting message;
    message.m_pInput = &config;
    std::string strText;
    EXPECT_TRUE(message.BuildJson(strText, "configManager.setConfig", nChannel));
    CJson json;
    EXPECT_TRUE(json.Parse(strText));
    EXPECT_TRUE(json.View()["channel"].IsAbsent());
    strText = json.View()["params"].ToText();
    strText.pop_back();
    return strText;
}

TEST(F6General, HasNoChannel) {
    GENERAL_CFG config = {.nLocalNo = 8, .szMachineName = "Gate", .byReserved = {}};
    EXPECT_EQ(TableOf<CF6JsonGeneral>(config, 3), R"({"name":"General","table":{"LocalNo":8,"MachineName":"Gate"}})");
    const std::string strName(40, 'n');
    EXPECT_TRUE(CF6JsonGeneral().ParseJson(R"({"params":{"table":{"MachineName":")" + strName + "\"}}}", config));
    EXPECT_EQ(config.szMachineName, strName.substr(0, 31));
    EXPECT_EQ(config.nLocalNo, 0);
    EXPECT_FALSE(CF6JsonGeneral().ParseJson(R"({"params":{"table":[]}})", config));
}

TEST(F6ChannelTitles, KeepTheirPlacesUnlessForOneChannel) {
    CHANNEL_TITLE_CFG config = {};
    EXPECT_EQ(TableOf<CF6JsonChannelTitle>(config, -1), R"({"name":"ChannelTitle"})");
    config.stTitle[0] = {1, "Gate", {}};
    config.stTitle[1].nSynToFront = 1;
    config.stTitle[2] = {2, "Yard", {}};
    EXPECT_EQ(TableOf<CF6JsonChannelTitle>(config, -1),
              R"({"name":"ChannelTitle","table":[{"IsSynToFront":1,"Name":"Gate"},null,)"
              R"({"IsSynToFront":2,"Name":"Yard"}]})");
    EXPECT_EQ(TableOf<CF6JsonChannelTitle>(config, 5),
              R"({"channel":5,"name":"ChannelTitle","table":[{"IsSynToFront":1,"Name":"Gate"},)"
              R"({"IsSynToFront":2,"Name":"Yard"}]})");
}

TEST(F6ChannelTitles, AreReadFromAListOrASingleOne) {
    const std::string strTitle = R"({"IsSynToFront":7,"Name":"Gate"})";
    std::string strList = strTitle + ",null";
    for (int i = 2; i < 40; ++i)
        strList += "," + strTitle;
    struct {
        std::string strTable;
        bool bFirst;
        bool bLast;
    } const cases[] = {{"[" + strList + "]", true, true},
                       {strTitle, true, false},
                       {"[]", false, false},
                       {"7", false, false},
                       {"null", false, false}};
    for (const auto& row : cases) {
        CHANNEL_TITLE_CFG config;
        ASSERT_TRUE(CF6JsonChannelTitle().ParseJson(R"({"params":{"table":)" + row.strTable + "}}", config));
        EXPECT_STREQ(config.stTitle[0].szName, row.bFirst ? "Gate" : "");
        EXPECT_EQ(config.stTitle[0].nSynToFront, row.bFirst);
        EXPECT_STREQ(config.stTitle[1].szName, "");
        EXPECT_STREQ(config.stTitle[31].szName, row.bLast ? "Gate" : "");
        EXPECT_EQ(config.byReserved[0], 0);
    }
}

}  // namespace
