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

// Each of these would make the XML reader call itself 200000 times if its levels weren't counted, or if they
// were counted by other rules than its own.
TEST(XmlLog, DepthIsLimited) {
    constexpr size_t kLevels = 200000;
    for (const std::string& strPiece :
         {std::string("<a>"), std::string("<a x=\"/\">"), std::string("<a x='</a>'>"), std::string("<a><!--</a>-->"),
          std::string("<a><![CDATA[</a>]]>"), std::string("<a x=\"'\" y='/>'>"), std::string("<\xC3>"),
          std::string("<a><1 \"></a\">"), std::string("<a><!x '>")}) {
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
