#include "config/state/state_texts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

TEST(StateTexts, StateList) {
    const auto list = std::make_unique<QVNET_STATE_LIST>();
    ASSERT_TRUE(ParseStateList("a::b::1/2 3-4-5::2::6:left:7::8:right:9&&c::d::1 2::0", *list));
    EXPECT_EQ(list->dwCount, 2U);
    const QVNET_STATE_ITEM& item = list->stItem[0];
    EXPECT_STREQ(item.szText, "b");
    EXPECT_THAT((std::array{item.dwValue1, item.dwValue2, item.dwValue3, item.dwValue4, item.dwValue5}),
                testing::ElementsAre(1, 2, 3, 4, 5));
    EXPECT_EQ(item.dwSubCount, 2U);
    EXPECT_EQ(item.stSubItem[1].dwId, 8U);
    EXPECT_STREQ(item.stSubItem[1].szName, "right");

    const std::string strLong(32, 'x');
    for (const std::string& strWrong : {
             std::string(),
             std::string("a"),
             std::string("a::b"),
             std::string("a::b::1/2::0"),
             strLong + "::b::1 2::0",
             "a::b::1 2::1::1:" + strLong + ":2",
             std::string("a::b::1 2::3::6:left:7"),  // fewer sub-items than it says
             std::string("a::b::1 2::0&&"),
         })
        EXPECT_FALSE(ParseStateList(strWrong, *std::make_unique<QVNET_STATE_LIST>())) << strWrong;

    std::string strMany = "a::b::1 2::99";
    for (int i = 0; i < 99; ++i)
        strMany += "::1:x:2";
    const std::string strItem = strMany;
    for (int i = 0; i < 40; ++i)
        strMany += "&&" + strItem;
    ASSERT_TRUE(ParseStateList(strMany, *list));
    EXPECT_EQ(list->dwCount, 32U);
    EXPECT_EQ(list->stItem[31].dwSubCount, 32U);
}

TEST(StateTexts, SnapAbility) {
    const auto ability = std::make_unique<QVNET_SNAP_ABILITY>();
    std::string strModes = "MODE";
    for (int i = 0; i < 20; ++i)
        strModes += ":3";
    ASSERT_TRUE(
        ParseSnapAbility("SNAP&x&7::SIZE:0:2:32:-1:99::" + strModes + "::QUALITY:1::FORMAT&&OTHER:5", *ability));
    EXPECT_EQ(ability->dwCount, 3U);
    const QVNET_SNAP_ABILITY_ITEM& item = ability->stItem[0];
    EXPECT_EQ(item.dwValue, 7U);
    EXPECT_EQ(item.dwSizeMask, 5U);
    EXPECT_EQ(item.dwModeCount, 16U);
    EXPECT_EQ(item.byMode[15], 3);
    EXPECT_EQ(item.dwFormatCount, 0U);
    EXPECT_EQ(item.dwQualityCount, 1U);
    EXPECT_EQ(ability->stItem[2].dwValue, 0U);
    EXPECT_FALSE(ParseSnapAbility("SNOP&x&7", *ability));
}

}  // namespace
