#include "runtime/date_time.h"

#include <gtest/gtest.h>

#include <limits>

#include "simulator/test_zone.h"

namespace {

constexpr uint32_t Packed(uint32_t nYear, uint32_t nMonth, uint32_t nDay, uint32_t nHour, uint32_t nMinute,
                          uint32_t nSecond) {
    return nYear << 26 | nMonth << 22 | nDay << 17 | nHour << 12 | nMinute << 6 | nSecond;
}

// Five hours behind UTC, with daylight saving from March to November.
class LocalTime : public testing::Test {
    const CTestZone m_zone{"EST5EDT,M3.2.0,M11.1.0"};
};

TEST(DateTime, ConvertsCalendarSeconds) {
    struct Case {
        int64_t nTime;
        int32_t nZone;
        const char* szExpected;
    };
    const Case cases[] = {
        {0, 0, "1970-01-01 00:00:00"},
        {951782400, 8, "2000-02-29 08:00:00"},
        {1483228799, 0, "2016-12-31 23:59:59"},
        {1483228799, 1, "2017-01-01 00:59:59"},
        {4107542400, 0, "2100-03-01 00:00:00"},  // 2100 is no leap year
        {0, -1, "1969-12-31 23:00:00"},
        {std::numeric_limits<int64_t>::max(), 8, "9999-12-31 23:59:59"},
        {std::numeric_limits<int64_t>::min(), -8, "0001-01-01 00:00:00"},
    };
    for (const auto& [nTime, nZone, szExpected] : cases) {
        EXPECT_EQ(FormatDateTime(Time64ToDateTime(nTime, nZone)), szExpected);
    }

    const CDateTimeTz time = Time64ToDateTimeTz(0, 5, 30, true);
    EXPECT_EQ(FormatDateTime(time), "1970-01-01 05:30:00");
    EXPECT_EQ(time.bDaylightSaving, 1);
}

TEST_F(LocalTime, IsUsedForTheLocalZone) {
    EXPECT_EQ(FormatTime64(0), "1969-12-31 19:00:00");
    EXPECT_EQ(FormatTime64(std::numeric_limits<int64_t>::max()), "9999-12-31 18:59:59");
    EXPECT_EQ(FormatTime64(std::numeric_limits<int64_t>::min()), "0000-12-31 19:00:00");
    EXPECT_EQ(FormatDateTime(Time64ToDateTime(1688212800, kLocalZone)), "2023-07-01 08:00:00");
    EXPECT_EQ(FormatDateTime(Time64ToDateTimeTz(1688212800, kLocalZone, 30, false)), "2023-07-01 08:00:00");
    EXPECT_EQ(MakeTime64(2023, 7, 1, 8, 0, 0, kLocalZone), 1688212800);
    EXPECT_EQ(MakeTime64(2023, 7, 1, 12, 0, 0, 0), 1688212800);
    EXPECT_EQ(MakeLocalTime64(TimeToLocalTm(1688212800)), 1688212800);

    // The hour that comes twice is told by the daylight-saving flag.
    EXPECT_EQ(MakeLocalTime64Dst(2023, 11, 5, 1, 30, 0, 1U << 16), 1699162200);
    EXPECT_EQ(MakeLocalTime64Dst(2023, 11, 5, 1, 30, 0, 0xFFFF), 1699162200 + 3600);
}

TEST_F(LocalTime, DoesNotCountWhenRecordsAreCompared) {
    const CDateTime early{2023, 3, 12, 2, 59, 59};  // in the hour that the machine's clock skips
    const CDateTime late{2023, 3, 12, 3, 0, 0};
    EXPECT_EQ(DiffDateTimeSeconds(early, late), 1U);
    EXPECT_EQ(DiffDateTimeSeconds(late, early), 1U);
    EXPECT_TRUE(IsDateTimeNotBefore(late, early));
    EXPECT_TRUE(IsDateTimeNotBefore(late, late));
    EXPECT_FALSE(IsDateTimeNotBefore(early, late));

    const uint32_t nDayEnd = Packed(23, 5, 6, 24, 0, 0);
    EXPECT_TRUE(IsPackedTimeRangeValid(nDayEnd, Packed(23, 5, 6, 23, 59, 59)));
    EXPECT_FALSE(IsPackedTimeRangeValid(nDayEnd, Packed(23, 5, 7, 0, 0, 0)));
}

TEST(DateTime, SurvivesNonsense) {
    constexpr int32_t nMin = std::numeric_limits<int32_t>::min();
    constexpr int32_t nMax = std::numeric_limits<int32_t>::max();
    MakeTime64(nMin, nMin, nMin, nMin, nMin, nMin, kLocalZone);
    MakeTime64(nMax, nMax, nMax, nMax, nMax, nMax, 0);
    const CDateTime nonsense{~0U, ~0U, ~0U, ~0U, ~0U, ~0U};
    EXPECT_EQ(DiffDateTimeSeconds(nonsense, nonsense), 0U);
    EXPECT_EQ(FormatDateTime(nonsense).size(), 65U);
}

TEST(DateTime, PacksAndUnpacks) {
    const CDateTime time{2023, 5, 6, 7, 8, 9};
    EXPECT_EQ(PackDateTime(time), Packed(23, 5, 6, 7, 8, 9));
    EXPECT_EQ(FormatDateTime(UnpackDateTime(Packed(23, 5, 6, 7, 8, 9))), "2023-05-06 07:08:09");
    EXPECT_EQ(FormatDateTime(UnpackDateTime(PackDateTime({2063, 12, 31, 23, 59, 59}))), "2063-12-31 23:59:59");
    EXPECT_EQ(PackDateTime({}), 0U);
    EXPECT_EQ(PackDateTime({1970, 1, 1, 0, 0, 0}), Packed(0, 1, 1, 0, 0, 0));
    EXPECT_EQ(PackDateTime({2100, 17, 1, 0, 64, 0}), Packed(63, 1, 1, 0, 0, 0));  // no field spills into the next
}

TEST(DateTime, ParsesTexts) {
    EXPECT_EQ(FormatDateTime(ParseDateTimeText("2023-05-06 07:08:09")), "2023-05-06 07:08:09");
    EXPECT_EQ(FormatDateTime(ParseDateTimeText(" 2023-5-6  7:8 ")), "2023-05-06 07:08:00");
    EXPECT_EQ(FormatDateTime(ParseDateTimeText("2023-05-06")), "2023-05-06 00:00:00");
    EXPECT_EQ(FormatDateTime(ParseDateTimeText("")), "0000-00-00 00:00:00");

    CDateTime time{1, 2, 3, 4, 5, 6};
    EXPECT_EQ(ParseDateTimeFields("2023-05-06 07", time), 4);
    EXPECT_EQ(FormatDateTime(time), "2023-05-06 07:05:06");
    EXPECT_EQ(ParseDateTimeFields("", time), 0);
    EXPECT_EQ(ParseDateTimeFields("2024-05-06 07:08:09", time), 6);
    EXPECT_EQ(FormatDateTime(time), "2024-05-06 07:08:09");
}

TEST(DateTime, ParsesTextsIntoPackedValues) {
    uint32_t nPacked = 7;
    EXPECT_EQ(ParseDateTimeToPacked(nullptr, 19, nPacked), -1);
    EXPECT_EQ(ParseDateTimeToPacked("2023-05-06 07:08:09", 0, nPacked), -1);
    EXPECT_EQ(nPacked, 7U);
    for (const std::string strText : {"2023-05-06 07:08:09", "23-05-06 07:08:09"}) {
        EXPECT_EQ(ParseDateTimeToPacked(strText.c_str(), static_cast<int32_t>(strText.size()), nPacked), 0);
        EXPECT_EQ(nPacked, Packed(23, 5, 6, 7, 8, 9)) << strText;
    }
    EXPECT_EQ(ParseDateTimeToPacked("2023-05-06 07:08:09", 13, nPacked), 0);
    EXPECT_EQ(nPacked, Packed(23, 5, 6, 7, 0, 0));
}

TEST(DateTime, ParsesTimeSections) {
    const auto parse = [](const std::string& strText) {
        uint8_t section[8] = {99, 1, 1, 1, 1, 1, 1, 99};
        EXPECT_EQ(ParseTimeSection(strText.c_str(), static_cast<int32_t>(strText.size()), section), 0);
        return std::vector<int>(section, section + 8);
    };
    EXPECT_EQ(parse("08:00:00-18:30:00"), std::vector({99, 8, 0, 0, 18, 30, 0, 99}));
    EXPECT_EQ(parse("08:15-24:00"), std::vector({99, 8, 15, 0, 24, 0, 0, 99}));
    EXPECT_EQ(parse("08:15:30"), std::vector({99, 8, 15, 30, 0, 0, 0, 99}));
    uint8_t section[8] = {};
    EXPECT_EQ(ParseTimeSection(nullptr, 5, section), -1);
    EXPECT_EQ(ParseTimeSection("1:2:3-4:5:6", 0, section), -1);
}

TEST(DateTime, KnowsLeapYears) {
    for (const int32_t nYear : {2000, 2024})
        EXPECT_TRUE(IsLeapYear(nYear));
    for (const int32_t nYear : {1900, 2023, 2100})
        EXPECT_FALSE(IsLeapYear(nYear));
}

}  // namespace
