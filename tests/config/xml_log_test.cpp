#include "config/state/xml_log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vector>

#include "runtime/data_center_ex.h"
#include "runtime/error_codes.h"
#include "simulator/test_texts.h"

namespace {

std::vector<XmlLogRecord> Parse(const std::string& strXml, size_t nRoom = 10) {
    std::vector<XmlLogRecord> records(nRoom);
    uint32_t nCount = 99;
    EXPECT_EQ(ParseXmlLog(strXml, records, nCount), kSuccess);
    records.resize(nCount);
    return records;
}

TEST(XmlLog, Records) {
    const auto records = Parse(
        "<?xml version=\"1.0\" encoding=\"utf-8\"?><result type=\"70000\" data='2'>0a0BfFx1</result><other/>"
        "<!-- <result> --><result username=\"\xC3\xBC\xC3\xBC\xC3\xBC\xC3\xBC\">00112233445566778899</result>"
        "<result time=\"23-5-6\" data=\"a>b\">");  // cut off
    ASSERT_EQ(records.size(), 3U);
    EXPECT_EQ(records[0].wType, 70000 - 65536);
    EXPECT_EQ(records[0].wData, 2);
    EXPECT_THAT(records[0].byContext, testing::ElementsAre(10, 11, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_STREQ(records[1].szUser, "\xC3\xBC\xC3\xBC\xC3\xBC");
    EXPECT_EQ(records[1].byContext[7], 0x77);
    EXPECT_EQ(records[1].byContext[8], 0);
    EXPECT_EQ(records[2].dwTime, 23U << 26 | 5 << 22 | 6 << 17);
    EXPECT_EQ(Parse("").size(), 0U);
    EXPECT_EQ(Parse("no log").size(), 0U);

    CSDKDataCenterEx::SetLastError(kSuccess);
    EXPECT_EQ(Parse("<result/><result/><result/>", 2).size(), 2U);
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), QVNET_ERROR_BUFFER_TOO_SMALL);
    EXPECT_EQ(Parse(Repeat(5000, "<result>00</result>"), 5000).size(), 5000U);
}

// What is no UTF-8 is read, too. Only a character that claims its closing quote or tag spoils the rest.
TEST(XmlLog, OtherCharacterSets) {
    const auto records = Parse(
        "<result username='M\xFCller' type=\"1\">0a</result><result username=\"\xD5\xC5\xC8\xFD\" "
        "type='2'>&#48;b</result>"
        "<result type=\"3\">0c\xE0</result><result type=\"4\">0d</result>");
    ASSERT_EQ(records.size(), 3U);
    EXPECT_STREQ(records[0].szUser, "M\xFCller");
    EXPECT_STREQ(records[1].szUser, "\xD5\xC5\xC8\xFD");
    EXPECT_EQ(records[1].byContext[0], 0x0B);
    EXPECT_EQ(records[2].wType, 3);
    EXPECT_EQ(records[2].byContext[0], 0x0C);
    EXPECT_EQ(Parse("<result type=\"1\">0a\xF0").size(), 1U);
    EXPECT_EQ(Parse(Repeat(500, "<result>0c\xE0</result>")).size(), 1U);
}

TEST(XmlLog, FurtherDeclarations) {
    EXPECT_EQ(Parse("<?xml version='1.0'?><result/><?xml version='1.0'?><result/>").size(), 2U);
    EXPECT_EQ(Parse("<result/><?xml ").size(), 1U);
}

// A reader that calls itself for each level would do so 200000 times.
TEST(XmlLog, DepthIsLimited) {
    constexpr size_t kLevels = 200000;
    for (const std::string& strPiece :
         {std::string("<a>"), std::string("<a x=\"/\">"), std::string("<a x='</a>'>"), std::string("<a><!--</a>-->"),
          std::string("<a><![CDATA[</a>]]>"), std::string("<a x=\"'\" y='/>'>"), std::string("<\xC3>"),
          std::string("<a><1 \"></a\">"), std::string("<a><!x '>"), std::string("<a>\xE0</a>"),
          std::string("<a>&#x</a>x41;"), std::string("<a b=\"\xC3\"/>\">")}) {
        std::vector<XmlLogRecord> records(1);
        uint32_t nCount = 0;
        const uint32_t nResult = ParseXmlLog("<result/>" + Repeat(kLevels, strPiece), records, nCount);
        EXPECT_TRUE(nResult == QVNET_ERROR_WRONG_ANSWER || nCount == 1) << strPiece;
    }
    std::vector<XmlLogRecord> records(1);
    uint32_t nCount = 0;
    EXPECT_EQ(ParseXmlLog(Repeat(kLevels, "<a>"), records, nCount), QVNET_ERROR_WRONG_ANSWER);
    // A declaration in the middle has quotes of its own kind.
    EXPECT_EQ(ParseXmlLog("<b/><?xml a\" version='\"><!--' ?>" + Repeat(kLevels, "<a>"), records, nCount),
              QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(ParseXmlLog("<?xml a\" version='\"><!--' ?>" + Repeat(kLevels, "<a>"), records, nCount),
              QVNET_ERROR_WRONG_ANSWER);
}

}  // namespace
