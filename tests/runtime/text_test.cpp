#include "runtime/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <set>

#include "runtime/address.h"
#include "runtime/str_parse.h"

namespace {

using ::testing::ElementsAre;
using ::testing::MatchesRegex;

// A copy on the heap without a terminator, where the address sanitizer sees every byte read too many.
std::unique_ptr<char[]> Unterminated(std::string_view strText) {
    auto pText = std::make_unique<char[]>(strText.size());
    strText.copy(pText.get(), strText.size());
    return pText;
}

TEST(SafeStrCopy, CutsBetweenCharactersAndTerminates) {
    struct Case {
        const char* szText;
        size_t nSize;
        const char* szExpected;
    };
    const Case cases[] = {
        {"abcdef", 4, "abc"},
        {"abc", 4, "abc"},
        {"abcdef", 1, ""},
        {"", 4, ""},
        {nullptr, 4, ""},
        {"ab\u00e9", 5, "ab\u00e9"},
        {"ab\u00e9", 4, "ab"},
        {"a\u4e2d\u6587", 7, "a\u4e2d"},
        {"a\u4e2d\u6587", 6, "a\u4e2d"},
        {"a\u4e2d\u6587", 5, "a\u4e2d"},
        {"\U0001f600x", 5, "\U0001f600"},
        {"\U0001f600x", 4, ""},
        {"Caf\xe9 bar", 5, "Caf\xe9"},                        // not UTF-8: as it is
        {"\xb2\xe2\xca\xd4\xb2\xe2", 4, "\xb2\xe2\xca"},      // nor this
        {"\x80\x80\x80\x80\x80\x80", 5, "\x80\x80\x80\x80"},  // nor this
    };
    for (const auto& [szText, nSize, szExpected] : cases) {
        SCOPED_TRACE(std::string(szText ? szText : "(null)") + " into " + std::to_string(nSize));
        std::string strDst(nSize + 1, '#');
        EXPECT_EQ(SafeStrCopy(strDst.data(), szText, nSize), strlen(szExpected));
        EXPECT_STREQ(strDst.c_str(), szExpected);
        EXPECT_EQ(strDst.back(), '#');
        if (!szText) continue;
        strDst.assign(nSize + 1, '#');
        EXPECT_EQ(SafeStrCopy(strDst.data(), std::string_view(szText), nSize), strlen(szExpected));
        EXPECT_STREQ(strDst.c_str(), szExpected);
        EXPECT_EQ(strDst.back(), '#');
    }
    EXPECT_EQ(SafeStrCopy(nullptr, "abc", 4), 0U);
    char cUntouched = '#';
    EXPECT_EQ(SafeStrCopy(&cUntouched, "abc", 0), 0U);
    EXPECT_EQ(cUntouched, '#');
}

TEST(SafeStrCopy, ReadsNoFurtherThanTheSource) {
    char szDst[10];
    EXPECT_EQ(SafeStrCopyN(szDst, sizeof(szDst), "abcdef", 2), 2U);
    EXPECT_STREQ(szDst, "ab");
    EXPECT_EQ(SafeStrCopyN(szDst, sizeof(szDst), Unterminated("abcdef").get(), 6), 6U);
    EXPECT_STREQ(szDst, "abcdef");
    EXPECT_EQ(SafeStrCopy(szDst, Unterminated("0123456789").get(), sizeof(szDst)), 9U);
    EXPECT_STREQ(szDst, "012345678");
    EXPECT_EQ(SafeStrCopy(szDst, std::string_view("ab\0cd", 5), sizeof(szDst)), 2U);
    EXPECT_STREQ(szDst, "ab");
}

TEST(SafeStrCopy, FillsFieldsFromAnyText) {
    struct {
        char szFull[4] = {'a', 'b', 'c', 'd'};
        char szNext[4] = "xyz";
    } source;
    char szField[8];
    EXPECT_EQ(SafeStrCopy(szField, source.szFull), 4U);
    EXPECT_STREQ(szField, "abcd");
    EXPECT_EQ(SafeStrCopy(szField, std::string("a long text")), 7U);
    EXPECT_STREQ(szField, "a long ");
    EXPECT_EQ(SafeStrCopy(szField, {source.szNext, 2}), 2U);
    EXPECT_STREQ(szField, "xy");
    const char* szNone = nullptr;
    EXPECT_EQ(SafeStrCopy(szField, szNone), 0U);
    EXPECT_STREQ(szField, "");
}

TEST(Text, ConvertsBetweenCodePages) {
    char szText[4];
    EXPECT_EQ(Utf8ToAnsi("ab\u00e9", szText, sizeof(szText)), 2U);
    EXPECT_STREQ(szText, "ab");

    char field[5] = {'#', '#', '#', '#', '#'};
    EXPECT_EQ(AnsiToUtf8(Unterminated("ab\u00e9").get(), 4, field, 4), 4U);  // a full field has no terminator
    EXPECT_EQ(std::string_view(field, 5), "ab\u00e9#");
    EXPECT_EQ(AnsiToUtf8("ab\u00e9", 4, field, 3), 2U);
    EXPECT_STREQ(field, "ab");
}

TEST(Text, SplitsAndTrims) {
    std::string_view strPiece;
    std::string_view strRest = "a::b";
    EXPECT_TRUE(SplitAtSeparator(strRest, "::", strPiece, strRest));
    EXPECT_EQ(strPiece, "a");
    EXPECT_EQ(strRest, "b");
    EXPECT_TRUE(SplitAtSeparator(strRest, "::", strPiece, strRest));
    EXPECT_EQ(strPiece, "b");
    EXPECT_EQ(strRest, "");
    EXPECT_FALSE(SplitAtSeparator(strRest, "::", strPiece, strRest));
    EXPECT_EQ(strPiece, "b");

    EXPECT_EQ(TrimBlanks("\r\n\t a b \t\r\n"), "a b");
    EXPECT_EQ(TrimBlanks(" \t"), "");
}

TEST(Text, FindsTheValueOfAKey) {
    char szOut[8] = "before";
    EXPECT_EQ(FindKeyValue("a=1;b=2;", "b=", ";", szOut, sizeof(szOut)), 6U);
    EXPECT_STREQ(szOut, "2");
    EXPECT_EQ(FindKeyValue("b=1234567;", "b=", ";", szOut, sizeof(szOut)), 2U);
    EXPECT_STREQ(szOut, "1234567");
    for (const char* szText : {"b=12345678;", "b=2", "a=1;", ""}) {
        EXPECT_EQ(FindKeyValue(szText, "b=", ";", szOut, sizeof(szOut)), std::string_view::npos) << szText;
        EXPECT_STREQ(szOut, "");
    }
}

TEST(Text, ReadsNumbers) {
    const std::pair<std::string_view, int32_t> cases[] = {
        {"42", 42},
        {" \t\n+7 apples", 7},
        {"-12x", -12},
        {"", 0},
        {"   ", 0},
        {"-", 0},
        {"+-3", 0},
        {"x1", 0},
        {"2147483647", 2147483647},
        {"2147483648", 2147483647},
        {"-2147483648", -2147483647 - 1},
        {"-99999999999999999999999999", -2147483647 - 1},
    };
    for (const auto& [strText, nExpected] : cases)
        EXPECT_EQ(TextToInt(strText), nExpected) << strText;
}

TEST(Text, ChecksDeviceSerials) {
    for (const char* szValid : {"", "1234ABCD", "Abc123XYZ", "abcXYZ0"}) {
        EXPECT_TRUE(IsValidDeviceSerial(szValid)) << szValid;
    }
    for (const char* szInvalid : {"1234ABCG", "ABC-123", "Abc 12345", "ABC\u00e9"}) {
        EXPECT_FALSE(IsValidDeviceSerial(szInvalid)) << szInvalid;
    }
}

TEST(Text, MakesIds) {
    const uint32_t nFirst = NextSequenceNo();
    EXPECT_EQ(NextSequenceNo(), nFirst + 1);

    const auto isGuid = MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}");
    std::set<std::string> guids;
    for (int i = 0; i < 100; ++i) {
        const std::string strGuid = MakeGuidText();
        EXPECT_THAT(strGuid, isGuid);
        guids.insert(strGuid);
    }
    EXPECT_EQ(guids.size(), 100U);
}

TEST(Text, NamesColors) {
    EXPECT_EQ(ColorIndexToName(1, false), "white");
    EXPECT_EQ(ColorIndexToName(11, true), "Other");
    EXPECT_EQ(ColorIndexToName(12, true), "Unknown");
    EXPECT_EQ(ColorIndexToName(0, false), "unknown");
    for (int32_t nCode = 1; nCode <= 10; ++nCode) {
        EXPECT_EQ(ColorNameToIndex(ColorIndexToName(nCode, true)), nCode);
        EXPECT_EQ(ColorNameToIndex(ColorIndexToName(nCode, false)), nCode);
    }
    EXPECT_EQ(ColorNameToIndex("Black"), 10);
    for (const char* szName : {"", "Other", "WHITE", "Whit", "Whiter"})
        EXPECT_EQ(ColorNameToIndex(szName), 0);
}

TEST(Text, CreatesDirectories) {
    const auto root = std::filesystem::path(testing::TempDir()) / MakeGuidText();
    const std::string strMixed = root.string() + "\\a/b\\c";
    EXPECT_TRUE(CreateDirectories(strMixed.c_str()));
    EXPECT_TRUE(std::filesystem::is_directory(root / "a" / "b" / "c"));
    EXPECT_TRUE(CreateDirectories((strMixed + "/").c_str()));

    std::ofstream(root / "file") << "x";
    EXPECT_FALSE(CreateDirectories((root / "file").c_str()));
    EXPECT_FALSE(CreateDirectories((root / "file" / "below").c_str()));
    EXPECT_FALSE(CreateDirectories(nullptr));
    EXPECT_FALSE(CreateDirectories(""));
    const std::string strLong = root.string() + "/" + std::string(260 - root.string().size() - 1, 'x');
    EXPECT_FALSE(CreateDirectories(strLong.c_str()));
    EXPECT_TRUE(CreateDirectories(strLong.substr(0, 259).c_str()));
    std::filesystem::remove_all(root);
}

std::vector<std::string> Tokens(CStrParse& parse, std::string_view strText) {
    std::vector<std::string> tokens;
    const bool bSplit = parse.SetText(strText);
    EXPECT_EQ(bSplit, parse.GetCount() > 0);
    for (int32_t i = 0; i < parse.GetCount(); ++i)
        tokens.push_back(parse.GetString());
    return tokens;
}

TEST(StrParse, SplitsAtEverySeparator) {
    CStrParse parse;
    EXPECT_THAT(Tokens(parse, "a::b"), ElementsAre("a", "", "b"));
    EXPECT_THAT(Tokens(parse, "a:"), ElementsAre("a", ""));
    EXPECT_THAT(Tokens(parse, ":"), ElementsAre("", ""));
    EXPECT_THAT(Tokens(parse, " a b :\tc\r\n"), ElementsAre("a b", "c"));
    EXPECT_THAT(Tokens(parse, ""), ElementsAre());
    parse.SetSeparator("&&");
    parse.SetTrim(false);
    EXPECT_THAT(Tokens(parse, " a &&b&c&&"), ElementsAre(" a ", "b&c", ""));
    parse.SetSeparator("");
    EXPECT_FALSE(parse.SetText("a"));
}

TEST(StrParse, ReadsTokensInSequenceAndByIndex) {
    CStrParse parse;
    parse.SetSeparator("::");
    ASSERT_TRUE(parse.SetText("key::12ab::last"));
    EXPECT_EQ(parse.GetString(), "key");
    EXPECT_EQ(parse.GetInt(), 12);
    EXPECT_EQ(parse.GetString(), "last");
    EXPECT_EQ(parse.GetString(), "");
    EXPECT_EQ(parse.GetString(0), "key");
    EXPECT_EQ(parse.GetString(), "12ab");
    EXPECT_EQ(parse.GetString(3), "");
    EXPECT_EQ(parse.GetInt(0), 0);
}

TEST(Address, ConvertsBothWays) {
    EXPECT_EQ(TextToIpv4("192.168.1.10"), 0x0A01A8C0U);
    EXPECT_EQ(Ipv4ToText(0x0A01A8C0), "192.168.1.10");
    EXPECT_EQ(Ipv4ToText(TextToIpv4("255.255.255.255")), "255.255.255.255");
    EXPECT_EQ(TextToIpv4("257.0.0.1.9"), 0x01000001U);
    EXPECT_EQ(TextToIpv4(Unterminated("1.2.3.4999999999").get()) & 0xFFFFFF, 0x030201U);
    EXPECT_EQ(TextToIpv4(""), 0U);
    EXPECT_EQ(TextToIpv4(nullptr), 0U);
}

TEST(Address, ResolvesHostNames) {
    std::string strAddress;
    EXPECT_TRUE(ResolveHostName("192.0.2.7", strAddress));
    EXPECT_EQ(strAddress, "192.0.2.7");
    EXPECT_TRUE(ResolveHostName("localhost", strAddress));
    EXPECT_EQ(strAddress, "127.0.0.1");
    EXPECT_FALSE(ResolveHostName(std::string(300, 'x').c_str(), strAddress));
    EXPECT_FALSE(ResolveHostName("", strAddress));
    EXPECT_FALSE(ResolveHostName(nullptr, strAddress));
    EXPECT_EQ(strAddress, "127.0.0.1");
}

}  // namespace
