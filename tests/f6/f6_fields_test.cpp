#include "f6/f6_fields.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <string>

#include "runtime/json/json_table.h"

namespace {

CJson Parsed(std::string_view strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << strText;
    return json;
}

TEST(F6Fields, IntegersAreStrict) {
    struct {
        const char* szText;
        bool bRead;
        int32_t nValue;
    } const cases[] = {{"7", true, 7},      {"true", true, 1},  {"4294967295", true, -1}, {"3.5", false, 9},
                       {"\"7\"", false, 9}, {"null", false, 9}, {"[7]", false, 9}};
    for (const auto& row : cases) {
        int32_t nValue = 9;
        EXPECT_EQ(GetJsonInt(Parsed(row.szText).View(), nValue), row.bRead) << row.szText;
        EXPECT_EQ(nValue, row.nValue) << row.szText;
    }
    int32_t nValue = 9;
    EXPECT_FALSE(GetJsonInt({}, nValue));
}

TEST(F6Fields, PolygonsKeepToTheirPoints) {
    CJson json;
    for (int32_t i = 0; i < 30; ++i) {
        const CJsonRef point = json["a"].Append();
        point.At(0) = i;
        point.At(1) = -i;
    }
    F6_POINT_LIST list = {};
    ASSERT_TRUE(GetJsonPolygon(json.View()["a"], list));
    EXPECT_EQ(list.nCount, 24);
    EXPECT_EQ(list.point[23].y, -23);

    for (const int32_t nCount : {INT_MIN, 0, 2, INT_MAX}) {
        list.nCount = nCount;
        SetJsonPolygon(json["b"], list);
        EXPECT_EQ(json.View()["b"].GetSize(), nCount <= 0 ? 0u : nCount == 2 ? 2u : 24u);
        json["b"].SetNull();
    }
    EXPECT_TRUE(GetJsonPolygon(Parsed("[]").View(), list));
    EXPECT_EQ(list.nCount, 0);
    EXPECT_FALSE(GetJsonPolygon(Parsed("{}").View(), list));
}

TEST(F6Fields, RectanglesAndColoursHaveFourNumbers) {
    int32_t rect[4] = {9, 9, 9, 9};
    EXPECT_FALSE(GetJsonRect(Parsed("[1,2,3]").View(), rect));
    EXPECT_FALSE(GetJsonRect(Parsed("[1,2,3,4,5]").View(), rect));
    EXPECT_EQ(rect[0], 9);
    EXPECT_TRUE(GetJsonRect(Parsed("[1,2,3,4]").View(), rect));
    uint8_t color[4] = {};
    EXPECT_TRUE(GetJsonColor(Parsed("[300,0,0,255]").View(), color));
    CJson json;
    SetJsonRect(json["rect"], rect);
    SetJsonColor(json["color"], color);
    EXPECT_EQ(json.ToText(), "{\"color\":[44,0,0,255],\"rect\":[1,2,3,4]}\n");
}

TEST(F6Fields, Directions) {
    const std::pair<const char*, int32_t> cases[] = {{"\"LeftToRight\"", 0}, {"\"Enter\"", 0}, {"\"RightToLeft\"", 1},
                                                     {"\"Leave\"", 1},       {"\"Both\"", 2},  {"7", 9}};
    for (const auto& [szText, nCode] : cases) {
        int32_t nRead = 9;
        EXPECT_EQ(DirectionNameToCode(Parsed(szText).View(), nRead), nCode != 9);
        EXPECT_EQ(nRead, nCode) << szText;
    }
    CJson json;
    SetJsonDirection(json["a"], true, true);
    SetJsonDirection(json["b"], false, true);
    SetJsonDirection(json["c"], false, false);
    EXPECT_EQ(json.ToText(), "{\"a\":\"Both\",\"b\":\"Enter\",\"c\":\"LeftToRight\"}\n");
}

JSON_TABLE(Schedule, QVNET_SCHEDULE) = {
    FIELD_AS("section", stSect).By<GetJsonTimeSection, SetJsonTimeSection>(),
};

TEST(F6Fields, TimeSectionsOfAWeek) {
    QVNET_SCHEDULE schedule = {};
    ReadFields(Parsed(R"({"section":[["1 08:00:00-18:30:05",7,"1 9:5"]]})").View(), schedule, kTable<Schedule>);
    const QVNET_TSECT expected[] = {{1, 8, 0, 0, 18, 30, 5}, {}, {1, 9, 5, 5, 5, 5, 5}};
    for (size_t i = 0; i < 3; ++i)
        EXPECT_EQ(std::memcmp(&schedule.stSect[0][i], &expected[i], sizeof(QVNET_TSECT)), 0) << i;
    CJson json;
    WriteFields(json.Root(), schedule, kTable<Schedule>);
    EXPECT_EQ(json.View()["section"][6].GetSize(), 6u);
    EXPECT_EQ(json.View()["section"][0][0].Or(""), "1 08:00:00-18:30:05");
}

}  // namespace
