/*
 * Checks reading, writing, looking up and changing JSON, nearly always by turning a tree back into
 * text and comparing that. Parsed makes the tree a test starts from, and ToText gives it back in
 * one fixed form, compact, with sorted names and a line feed at the end, so a single string
 * comparison covers the structure, the types and the order. Views look into a tree without
 * changing it, while the operators of CJson create what they pass through. The last test hands
 * three such trees to CarryChanges and compares the first one afterwards.
 */
#include "runtime/json/json.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <locale>

#include "runtime/json/json_changes.h"

namespace {

// A refusal is reported together with the text, but the test goes on with whatever Parse has left
// in the tree.
CJson Parsed(std::string_view strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << strText;
    return json;
}

TEST(Json, WritesCompactTextInByteOrder) {
    CJson json;
    json["params"]["codes"].Append() = "All";
    json["params"]["SID"] = 7;
    json["method"] = "a/b \"c\" \\ \b\f\n\r\t\x01\x1f\x7f";
    json["id"] = std::numeric_limits<uint64_t>::max();
    json["n\xc3\xa4me"] = "\xe4\xb8\xad \xff";  // UTF-8 stays, and so does what isn't
    json[""] = false;
    json["none"].SetNull();
    // Names are compared as bytes, so "SID" comes before "codes", and "none" before the name whose
    // second byte is 0xc3.
    EXPECT_EQ(json.ToText(),
              "{\"\":false,\"id\":18446744073709551615,"
              "\"method\":\"a/b \\\"c\\\" \\\\ \\b\\f\\n\\r\\t\\u0001\\u001f\x7f\",\"none\":null,"
              "\"n\xc3\xa4me\":\"\xe4\xb8\xad \xff\",\"params\":{\"SID\":7,\"codes\":[\"All\"]}}\n");
}

TEST(Json, WritesNumbersSoThatTheyReadBackTheSame) {
    // Seventeen significant digits tell any two doubles apart, hence the long form of 0.1. A whole
    // number gets ".0" so that it reads back as a double and not as an integer; 1e16 still fits
    // into 17 digits, 1e17 needs the exponent.
    const std::pair<double, const char*> cases[] = {{1, "1.0"},
                                                    {-0.0, "-0.0"},
                                                    {0.1, "0.10000000000000001"},
                                                    {0.5, "0.5"},
                                                    {1e16, "10000000000000000.0"},
                                                    {1e17, "1e+17"},
                                                    {123456.75, "123456.75"},
                                                    {1e-5, "1.0000000000000001e-05"},
                                                    {1e300, "1.0000000000000001e+300"},
                                                    {INFINITY, "1e+9999"},
                                                    {-INFINITY, "-1e+9999"},
                                                    {NAN, "null"}};
    for (const auto& [fValue, szText] : cases) {
        CJson json;
        json.Root() = fValue;
        EXPECT_EQ(json.ToText(), std::string(szText) + "\n");
        if (std::isfinite(fValue)) {
            // 7.5 is none of the cases, so a number that couldn't be read can't pass for a match.
            EXPECT_EQ(Parsed(szText).View().Or(7.5), fValue);
        }
    }
    // The two ends of int64_t and the upper end of uint64_t have to stay exact, which a detour
    // through double would spoil.
    for (const char* szText : {"-9223372036854775808", "9223372036854775807", "18446744073709551615", "0"}) {
        EXPECT_EQ(Parsed(szText).ToText(), std::string(szText) + "\n");
        EXPECT_TRUE(Parsed(szText).View().IsInteger());
    }
}

TEST(Json, ReadsWhatDevicesSend) {
    const std::pair<const char*, const char*> cases[] = {
        {" {\"a\" : 1 , \"b\":[ ]}\r\n", R"({"a":1,"b":[]})"},
        {"// first\n{/*x*/\"a\"/**/:/*}*/[1/*,*/,2]//\r}", R"({"a":[1,2]})"},
        {R"({"a":1} and more })", R"({"a":1})"},
        {R"({"a":{"x":1},"b":2,"a":{"y":3}})", R"({"a":{"y":3},"b":2})"},
        {R"([007,-1.50,2E3,18446744073709551616,true,false,null])",
         "[7,-1.5,2000.0,1.8446744073709552e+19,true,false,null]"},
        {"\"raw\ttab\"", "\"raw\\ttab\""},
        {R"("\/\u0041\u00e4\u4e2d\ud83d\ude00\n")", "\"/A\xc3\xa4\xe4\xb8\xad\xf0\x9f\x98\x80\\n\""},
        {R"("\ud83d\u0041 \ude00 \ud83d")",
         "\"\xef\xbf\xbd"
         "A \xef\xbf\xbd \xef\xbf\xbd\""},
        {R"({"\u0041b":"x\\"})", R"({"Ab":"x\\"})"}};
    for (const auto& [szText, szResult] : cases)
        EXPECT_EQ(Parsed(szText).ToText(), std::string(szResult) + "\n");
}

TEST(Json, RefusesWhatIsNoJson) {
    for (const char* szText : {"",
                               "  ",
                               "/* open",
                               "/",
                               "{",
                               "[",
                               "{\"a\"",
                               "{\"a\":",
                               "{\"a\":1",
                               "{\"a\" 1}",
                               "{a:1}",
                               "{\"a\":1,}",
                               "{\"a\":1 \"b\":2}",
                               "[1,]",
                               "[1 2]",
                               "[1",
                               "]",
                               "\"open",
                               "\"\\",
                               "\"\\x\"",
                               "\"\\u12",
                               "\"\\u12g4\"",
                               "tru",
                               "nul",
                               "-",
                               "-inf",
                               "nan",
                               "+1",
                               "[1e999]",
                               "[1.2.3]",
                               "\xef\xbb\xbf"}) {
        CJson json;
        // With something in the tree beforehand, the check below shows that a failed Parse also
        // drops the old content.
        json["old"] = 1;
        EXPECT_FALSE(json.Parse(szText)) << szText;
        EXPECT_TRUE(json.View().IsNull()) << szText;
    }
    // Unlike "", this view has no data pointer at all.
    EXPECT_FALSE(CJson().Parse({}));
}

TEST(Json, LimitsTheDepth) {
    // Brackets in brackets, nDepth deep: 128 levels are accepted, 129 are not.
    const auto nested = [](size_t nDepth) { return std::string(nDepth, '[') + std::string(nDepth, ']'); };
    EXPECT_EQ(Parsed(nested(128)).ToText(), nested(128) + "\n");
    CJson json;
    EXPECT_FALSE(json.Parse(nested(129)));
    std::string strObjects;
    // Objects count towards the depth as lists do. A parser that went down all million levels by
    // recursion would run out of stack before it noticed the missing end.
    for (int i = 0; i < 1000000; ++i)
        strObjects += "{\"a\":";
    EXPECT_FALSE(json.Parse(strObjects));
    // A closed list gives its depth back: the deepest place here is 101, though 201 lists are
    // opened.
    EXPECT_TRUE(json.Parse("[" + nested(100) + "," + nested(100) + "]"));
}

TEST(Json, LimitsTheNumberOfValues) {
    std::string strList = "[";
    // With the last 0 that makes 999999 numbers, and the list itself is the millionth value. One
    // more number is too many.
    for (int i = 0; i < 999998; ++i)
        strList += "0,";
    EXPECT_TRUE(CJson().Parse(strList + "0]"));
    EXPECT_FALSE(CJson().Parse(strList + "0,0]"));
}

TEST(Json, IgnoresTheLocaleOfTheApplication) {
    struct CDecimalComma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    // The locale owns the facet and deletes it. If a stream or a conversion followed this locale,
    // 12.5 would come out as 12,5 and 1234567 as 1.234.567.
    const std::locale former = std::locale::global(std::locale(std::locale::classic(), new CDecimalComma));
    const std::string strText = Parsed("[12.5,1.250,1234567]").ToText();
    // Put back before the check, so that neither its output nor a later test runs with the strange
    // locale.
    std::locale::global(former);
    EXPECT_EQ(strText, "[12.5,1.25,1234567]\n");
}

TEST(Json, TellsAbsentFromWrongType) {
    const CJson json =
        Parsed(R"({"n":null,"t":"12","o":{},"a":[5],"b":true,"i":-1,"u":4294967297,"f":-2.75,"h":1e30})");
    const CJsonView view = json.View();
    // What a member reads as: integer, number, truth; 99 where it doesn't.
    struct {
        const char* szName;
        // A fraction is cut towards zero, so -2.75 reads as -2. 1e30 is beyond int64_t and reads
        // as 0, yet still counts as read.
        int64_t nValue;
        double fValue;
        // Also says whether the row is readable as a number at all: 99 means kWrongType for all
        // three kinds.
        int nTruth;
    } const cases[] = {{"n", 99, 99, 99},
                       {"t", 99, 99, 99},
                       {"o", 99, 99, 99},
                       {"a", 99, 99, 99},
                       {"b", 1, 1, 1},
                       {"i", -1, -1, 1},
                       {"u", 4294967297, 4294967297.0, 1},
                       {"f", -2, -2.75, 1},
                       {"h", 0, 1e30, 1}};
    for (const auto& row : cases) {
        const JsonRead expected = row.nTruth == 99 ? JsonRead::kWrongType : JsonRead::kOk;
        // Starting from 99 shows that a failed Get leaves the variable alone.
        int64_t nValue = 99;
        EXPECT_EQ(view[row.szName].Get(nValue), expected) << row.szName;
        EXPECT_EQ(nValue, row.nValue) << row.szName;
        double fValue = 99;
        EXPECT_EQ(view[row.szName].Get(fValue), expected) << row.szName;
        EXPECT_EQ(fValue, row.fValue) << row.szName;
        bool bValue = false;
        EXPECT_EQ(view[row.szName].Get(bValue), expected) << row.szName;
        EXPECT_EQ(bValue, row.nTruth == 1) << row.szName;
        std::string strValue = "kept";
        // Nothing is converted between text and numbers: "12" is no number above, and no number
        // reads as text here.
        EXPECT_EQ(view[row.szName].Get(strValue), row.szName[0] == 't' ? JsonRead::kOk : JsonRead::kWrongType);
        EXPECT_EQ(strValue, row.szName[0] == 't' ? "12" : "kept");
    }
    // 4294967297 is 2^32 + 1, of which the lower 32 bits are 1. In the same way -1 becomes 0xFFFF
    // in 16 bits.
    EXPECT_EQ(view["u"].Or(int32_t{0}), 1);  // wraps
    EXPECT_EQ(view["i"].Or(uint16_t{0}), 0xFFFF);
    EXPECT_EQ(view["f"].Or(0.0f), -2.75f);
    EXPECT_EQ(view["t"].Or(""), "12");

    // Looking further into anything is harmless.
    int32_t nValue = 3;
    // A missing name, a name asked of a text or a list, an index past the end or below zero, an
    // index into an object, a path through null and a view of nothing: they all end in the same
    // absent view, which differs from a null that is there.
    for (const CJsonView absent : {view["x"], view["t"]["x"], view["a"]["x"], view["a"][1], view["a"][-1], view["o"][0],
                                   view["n"]["x"][7]["y"], CJsonView()}) {
        EXPECT_TRUE(absent.IsAbsent());
        EXPECT_FALSE(absent.IsNull());
        EXPECT_EQ(absent.Get(nValue), JsonRead::kAbsent);
        EXPECT_EQ(absent.Or("none"), "none");
        EXPECT_EQ(absent.GetSize(), 0u);
        EXPECT_TRUE(absent.GetNames().empty());
    }
    EXPECT_EQ(nValue, 3);
    EXPECT_EQ(view["a"][0].Or(0), 5);
}

TEST(Json, WritesIntoAnyPlace) {
    CJson json = Parsed(R"({"a":"text","b":[1],"c":{"d":1}})");
    json["a"]["x"] = 1;        // was a text
    // The list had one element, so the places 1 and 2 are filled with null.
    json["b"].At(3) = 2.5f;    // leaves no holes
    json["c"].Append() = "e";  // was an object
    // This copies the value: "x" is removed from "a" next and stays in "copy".
    json["copy"] = json["a"];
    json["a"].Remove("x");
    // Removing a name that isn't there, or any name from a list, changes nothing.
    json["a"].Remove("y");
    json["b"].Remove("y");
    EXPECT_EQ(json.ToText(), "{\"a\":{},\"b\":[1,null,null,2.5],\"c\":[\"e\"],\"copy\":{\"x\":1}}\n");
    EXPECT_TRUE(json.View()["b"][1].IsNull());

    // The source lies inside the tree it replaces, so it must be copied before the old content
    // goes.
    json.Root() = json["copy"].View();  // a part takes the place of the whole
    EXPECT_EQ(json.ToText(), "{\"x\":1}\n");
    CJson other = json;
    CJson taken = std::move(json);
    // Assigning an absent view writes null. The other tree keeps its 1, so the copy shares nothing
    // with it.
    other["x"] = CJsonView();
    EXPECT_EQ(other.ToText() + taken.ToText(), "{\"x\":null}\n{\"x\":1}\n");
    // After the move json is empty and can be filled again.
    json["again"] = true;
    EXPECT_EQ(json.ToText(), "{\"again\":true}\n");
}

TEST(Json, CarriesOnlyChangesOver) {
    // What differs between before and after is applied to the value, and the rest of the value
    // stays. In the first row b went from 2 to 3 and is set, a didn't change and keeps 1.5, and c
    // is unknown to both and stays. When a list shrinks from three elements to one, the value
    // loses its second and third and keeps its own fourth: [1.5,4.5].
    const struct {
        const char* szBefore;
        const char* szAfter;
        const char* szValue;
        // A value shorter than the lists is filled up as far as the change needs: [7] becomes
        // [7,1,0], but an unchanged object after the last change isn't added.
        const char* szExpected;
    } cases[] = {
        {R"({"a":1,"b":2})", R"({"a":1,"b":3})", R"({"a":1.5,"b":2.5,"c":4})", R"({"a":1.5,"b":3,"c":4})"},
        {R"({"a":{"b":0,"c":0}})", R"({"a":{"b":1,"c":0}})", "{}", R"({"a":{"b":1}})"},
        {R"({"a":{"b":1},"c":[1]})", R"({"d":{"e":0}})", R"({"a":7,"c":[2],"f":0})", R"({"d":{"e":0},"f":0})"},
        {"[1,2,3]", "[1,5,3]", "[1.5,2.5,3.5,4.5]", "[1.5,5,3.5,4.5]"},
        {"[1,2,3]", "[1]", "[1.5,2.5,3.5,4.5]", "[1.5,4.5]"},
        {"[1,2]", "[1,2,3]", "[1.5,2.5,4.5]", "[1.5,2.5,3,4.5]"},
        {"[[1,1],[2,2],[3,3]]", "[[1,1],[5,5]]", "[[1,1],[2,2],[3,3],[4,4]]", "[[1,1],[5,5]]"},  // a line
        {R"({"a":[1],"b":[1]})", R"({"b":null})", R"({"a":[1,2],"b":[1,2]})", R"({"a":[2],"b":[2]})"},
        {"[1]", "[1,[2]]", "[1.5]", "[1.5,[2]]"},
        {"[0,0,0]", "[0,1,0]", "[7]", "[7,1,0]"},
        {R"([0,"a","b"])", R"([1,"a","b"])", "[7]", R"([1,"a","b"])"},
        {R"([{"a":0},{"a":0},{"a":0}])", R"([{"a":1},{"a":0},{"a":0}])", R"([{"b":2}])", R"([{"a":1,"b":2}])"},
        {R"([{"a":0},{"a":0},{"a":0}])", R"([{"a":0},{"a":1},{"a":0}])", R"([{"b":2}])", R"([{"b":2},{"a":1}])"},
        {"[0,0]", "[0,1]", "null", "[0,1]"},
    };
    for (const auto& row : cases) {
        CJson value = Parsed(row.szValue);
        // The two temporary trees live until the end of this statement, so their views hold during
        // the call.
        CarryChanges(value.Root(), Parsed(row.szBefore).View(), Parsed(row.szAfter).View());
        EXPECT_EQ(value.ToText(), std::string(row.szExpected) + '\n');
    }
}

}  // namespace
