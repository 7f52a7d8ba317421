#include "f6/code_tables.h"

#include <gtest/gtest.h>

namespace {

TEST(F6Codes, OfAlarms) {
    for (const CJsonWord& word : kAlarmTypes) {
        EXPECT_EQ(AlarmNameToCode(word.szWord), word.nCode);
        EXPECT_STREQ(AlarmCodeToName(word.nCode), word.szWord);
    }
    for (const int32_t nCode : {-1, 7, 104, 418})
        EXPECT_STREQ(AlarmCodeToName(nCode), "All");
    for (const char* szName : {"All", "facedetection", ""})
        EXPECT_EQ(AlarmNameToCode(szName), 0);
}

TEST(F6Codes, OfWhatIsNotInTheTables) {
    EXPECT_EQ(ResolutionNameToCode("1_3M"), ResolutionNameToCode("1280x960"));
    EXPECT_EQ(ResolutionNameToCode("2432x2048"), 25);
    EXPECT_EQ(VideoCodecNameToCode("H.266"), 7);
    EXPECT_STREQ(VideoCodecCodeToName(6), "H.264");
    EXPECT_STREQ(AudioCodecCodeToName(10), "G.711A");
    EXPECT_STREQ(H264ProfileCodeToName(-1), "Baseline");
    EXPECT_EQ(ColorNameToCode("white"), 0);
    EXPECT_EQ(RefModeNameToCode("8X"), 0);
}

TEST(F6Codes, OfSensorValues) {
    const std::pair<const char*, int32_t> cases[] = {
        {"float", 1},       {"string/double", 1}, {"string", 2}, {"string/datetime", 3},
        {"string/time", 4}, {"string/time2", 2},  {"int", 0},    {"", 0}};
    for (const auto& [szName, nCode] : cases)
        EXPECT_EQ(DataTypeNameToCode(szName), nCode) << szName;
}

}  // namespace
