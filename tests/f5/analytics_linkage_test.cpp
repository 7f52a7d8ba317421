/*
 * Puts alarm schedules and input linkages through JSON and back, comparing whole structures and
 * whole bodies. Read fills its structure with 0x55 before parsing, so a field the parser skips
 * shows up as a mismatch. BodyOf then writes what was read, and its text must match down to the
 * order of the keys.
 */
#include "f5/analytics_linkage.h"

#include "f5/f5_setting.h"

namespace {

std::string Section(int64_t nStart, int64_t nEnd, uint32_t nEnable) {
    return R"({"en":)" + std::to_string(nEnable) + R"(,"end":)" + std::to_string(nEnd) + R"(,"star":)" +
           std::to_string(nStart) + "}";
}

TEST(AnalyticsSchedule, TimesTravelAsSecondsOfTheDay) {
    // 3725 is 1 * 3600 + 2 * 60 + 5. Hours don't wrap at 24, so 90061 is 25:01:01, and -61 divides
    // towards zero into 0, -1, -1.
    struct {
        int32_t nStart;
        int32_t nEnd;
        WORKSHEET_SECTION section;
    } const cases[] = {
        {3725, 86399, {1, 1, 2, 5, 23, 59, 59}},
        {0, 90061, {0, 0, 0, 0, 25, 1, 1}},
        {-61, 30615, {0x80000000, 0, -1, -1, 8, 30, 15}},
    };
    for (const auto& row : cases) {
        const std::string strSection = Section(row.nStart, row.nEnd, row.section.en);
        const auto config = Read<CJsonAlarmWorkSheet>(R"({"sec":)" + ListOf(8, ListOf(7, strSection)) + "}");
        for (const auto& day : config.sec)
            for (const WORKSHEET_SECTION& section : day)
                EXPECT_EQ(std::memcmp(&section, &row.section, sizeof(section)), 0) << strSection;
        EXPECT_EQ(BodyOf<CJsonAlarmWorkSheet>(config), R"({"sec":)" + ListOf(7, ListOf(6, strSection)) + "}");
    }
    const auto empty = Read<CJsonAlarmWorkSheet>("{}");
    EXPECT_EQ(BodyOf<CJsonAlarmWorkSheet>(empty), R"({"sec":)" + ListOf(7, ListOf(6, Section(0, 0, 0))) + "}");
    ALARMWORKSHEET_CFG huge = {};
    huge.sec[0][0].startHour = INT32_MAX;
    EXPECT_NE(BodyOf<CJsonAlarmWorkSheet>(huge).find(Section(0, 0, 0)), std::string::npos);
}

TEST(GpiLinkage, HasNeitherFtpNorMail) {
    const auto config =
        Read<CJosnGPIAssc>(R"({"enable":1,"polarity":2,"assc":{"size":36,"asschn":[300,1,2,3,4],"bFtp":1,"bMail":1}})");
    EXPECT_EQ(config.assc.bFtp, 0);
    // The channels are bytes, so 300 becomes 300 - 256 = 44, and the fifth one is dropped.
    EXPECT_EQ(BodyOf<CJosnGPIAssc>(config),
              R"({"assc":{"asschn":[44,1,2,3],"bAlarmOutEn":0,"bVoice":0,"dwAlarmOut":0,"iAOLatch":0,"iRecLatch":0,)"
              R"("size":36},"enable":1,"polarity":2})");
}

}  // namespace
