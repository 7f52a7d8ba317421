#include "runtime/json/json_table.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <string>

namespace {

CJson Parsed(std::string_view strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << strText;
    return json;
}

template <class T>
std::string Written(const T& structure, CJsonTable<T> table) {
    CJson json;
    WriteFields(json.Root(), structure, table);
    std::string strText = json.ToText();
    strText.pop_back();
    return strText;
}

// --- Integers and fractions

struct NUMBERS {
    int32_t nInt;
    uint32_t dwMask;
    uint32_t dwSigned;
    uint8_t byLow;
    int16_t sShort;
    uint64_t qwWide;
    float fReal;
    int32_t nFlag;
    int32_t nTruth;
    int32_t nCapped;
    int32_t nFixed;
};

JSON_TABLE(Numbers, NUMBERS) = {
    FIELD(nInt),        FIELD(dwMask), FIELD(dwSigned).Signed(), FIELD(byLow),          FIELD(sShort),
    FIELD(qwWide),      FIELD(fReal),  FIELD(nFlag).Flag(),      FIELD(nTruth).Truth(), FIELD(nCapped).AtMost(32),
    PRESET(nFixed, 50),
};

TEST(JsonTable, NumbersTakeTheFormOfTheirFields) {
    NUMBERS numbers = {};
    ASSERT_TRUE(ReadFields(Parsed(R"({"nInt":-5,"dwMask":4294967295,"dwSigned":-2147483648,"byLow":300,"sShort":70000,
        "qwWide":5000000000,"fReal":2,"nFlag":true,"nTruth":7,"nCapped":40,"nFixed":7})")
                               .View(),
                           numbers, kTable<Numbers>));
    EXPECT_EQ(numbers.byLow, 44);
    EXPECT_EQ(numbers.sShort, 4464);
    EXPECT_EQ(numbers.nFixed, 50);
    numbers.nFlag = 2;
    numbers.nCapped = 50;
    EXPECT_EQ(Written(numbers, kTable<Numbers>),
              R"({"byLow":44,"dwMask":4294967295,"dwSigned":-2147483648,"fReal":2.0,"nCapped":32,"nFlag":false,)"
              R"("nInt":-5,"nTruth":true,"qwWide":5000000000,"sShort":4464})");
}

TEST(JsonTable, KeepsWhatTheMessageDoesNotHave) {
    const CJson odd = Parsed(R"({"nInt":"7","dwMask":{},"byLow":null,"sShort":2.5,"fReal":[]})");
    NUMBERS numbers = {};
    numbers.nInt = numbers.sShort = 3;
    ASSERT_TRUE(ReadFields(odd.View(), numbers, kTable<Numbers>));
    EXPECT_EQ(numbers.nInt, 3);
    EXPECT_EQ(numbers.sShort, 3);
    ASSERT_TRUE(ReadFields(odd.View(), numbers, kTable<Numbers>, JsonReading::kForgiving));
    EXPECT_EQ(numbers.nInt, 3);
    EXPECT_EQ(numbers.sShort, 2);
    for (const char* szText : {"null", "[1,2]", "7", "\"text\""}) {
        EXPECT_TRUE(ReadFields(Parsed(szText).View(), numbers, kTable<Numbers>)) << szText;
    }
}

// --- Texts

struct TEXTS {
    char szCut[4];
    char chFull[4];
    char szWhole[4];
    char szList[2][4];
    int32_t nGuard;
};

JSON_TABLE(Texts, TEXTS) = {
    FIELD(szCut),
    FIELD(chFull).Full(),
    FIELD(szWhole).WholeOrEmpty(),
    FIELD(szList).Full(),
};

TEST(JsonTable, TextsKeepToTheirFields) {
    struct {
        const char* szText;
        std::string strCut, strFull, strWhole;
    } const cases[] = {
        {"abc", "abc", "abc", "abc"},
        {"abcd", "abc", "abcd", ""},
        {"abcdef", "abc", "abcd", ""},
        {"ab\u00e4c", "ab", "abä", ""},
        {"", "", "", ""},
    };
    for (const auto& row : cases) {
        CJson json;
        for (const char* szKey : {"szCut", "chFull", "szWhole"})
            json[szKey] = row.szText;
        for (int i = 0; i < 4; ++i)
            json["szList"].Append() = row.szText;
        TEXTS texts = {};
        ASSERT_TRUE(ReadFields(json.View(), texts, kTable<Texts>));
        EXPECT_EQ(std::string(texts.szCut), row.strCut);
        EXPECT_EQ(std::string(texts.chFull, strnlen(texts.chFull, 4)), row.strFull);
        EXPECT_EQ(std::string(texts.szWhole), row.strWhole);
        EXPECT_EQ(std::string(texts.szList[1], strnlen(texts.szList[1], 4)), row.strFull);
        EXPECT_EQ(texts.nGuard, 0);
        // A full field is read no further than its width.
        EXPECT_EQ(Parsed(Written(texts, kTable<Texts>)).View()["chFull"].Or(""), row.strFull);
    }
}

TEST(JsonTable, ForgivingTextsTakeNumbers) {
    const CJson json = Parsed(R"({"szCut":12,"szWhole":true})");
    TEXTS texts = {};
    ReadFields(json.View(), texts, kTable<Texts>);
    EXPECT_STREQ(texts.szCut, "");
    ReadFields(json.View(), texts, kTable<Texts>, JsonReading::kForgiving);
    EXPECT_STREQ(texts.szCut, "12");
    EXPECT_STREQ(texts.szWhole, "");
}

// --- Counted arrays

struct POINT_ENTRY {
    int32_t x;
    int32_t nReserved;
};

struct LISTS {
    int32_t nObeyed;
    int32_t obeyed[3];
    int32_t nGuard1;
    uint32_t nCounted;
    POINT_ENTRY counted[3];
    int32_t nGuard2;
};

JSON_TABLE(PointEntry, POINT_ENTRY) = {
    NeedsObject(""),
    FIELD(x),
};

JSON_TABLE(Lists, LISTS) = {
    FIELD(nObeyed),
    LIST(obeyed, nObeyed),
    LIST_AS("inner.counted", counted, nCounted).Of<PointEntry>().Counts(),
};

TEST(JsonTable, CountsNeverLeadOutOfAnArray) {
    for (const int32_t nCount : {INT_MIN, -1, 0, 2, 3, 4, 1000, INT_MAX}) {
        CJson json = Parsed(R"({"obeyed":[1,2,3,4,5]})");
        json["nObeyed"] = nCount;
        LISTS lists = {};
        ASSERT_TRUE(ReadFields(json.View(), lists, kTable<Lists>));
        const int32_t nUsed = nCount < 0 ? 0 : nCount > 3 ? 3 : nCount;
        EXPECT_EQ(lists.nObeyed, nCount);
        for (int32_t i = 0; i < 3; ++i)
            EXPECT_EQ(lists.obeyed[i], i < nUsed ? i + 1 : 0) << nCount;
        EXPECT_EQ(lists.nGuard1, 0);

        lists.nCounted = static_cast<uint32_t>(nCount);
        const CJson written = Parsed(Written(lists, kTable<Lists>));
        EXPECT_EQ(written.View()["obeyed"].GetSize(), nUsed);
        EXPECT_EQ(written.View()["obeyed"].IsAbsent(), nUsed == 0);
        EXPECT_EQ(written.View()["inner"]["counted"].GetSize(), nUsed);
    }
}

TEST(JsonTable, CountsWhatItReads) {
    struct {
        const char* szText;
        uint32_t nCount;
        int32_t nSecond;
    } const cases[] = {
        {R"({"inner":{"counted":[{"x":1},{"x":2},{"x":3},{"x":4}]}})", 3, 2},
        {R"({"inner":{"counted":[{"x":1},null,{"x":3},{"x":4}]}})", 2, 3},
        {R"({"inner":{"counted":[]}})", 0, 0},
        {R"({"inner":{"counted":{"x":1}}})", 9, 0},  // no array, so the count stays
        {R"({})", 9, 0},
    };
    for (const auto& row : cases) {
        LISTS lists = {};
        lists.nCounted = 9;
        ASSERT_TRUE(ReadFields(Parsed(row.szText).View(), lists, kTable<Lists>));
        EXPECT_EQ(lists.nCounted, row.nCount) << row.szText;
        EXPECT_EQ(lists.counted[1].x, row.nSecond) << row.szText;
        EXPECT_EQ(lists.nGuard2, 0);
    }
}

// --- Structures in structures, and shapes that vary

struct TITLE {
    int32_t nSync;
    char szName[16];
};

struct TITLES {
    TITLE title[3];
    int32_t rect[4];
    int32_t section[2][3][2];
    TITLE first;
};

bool ReadPair(CJsonView value, int32_t (&pair)[2]) {
    if (value.GetSize() != 2) return false;
    pair[0] = value[0].Or(0);
    pair[1] = value[1].Or(0);
    return true;
}

void WritePair(CJsonRef place, const int32_t (&pair)[2]) {
    place.At(0) = pair[0];
    place.At(1) = pair[1];
}

JSON_TABLE(Title, TITLE) = {
    FIELD_AS("Sync", nSync),
    FIELD_AS("Name", szName).Essential(),
};

JSON_TABLE(Titles, TITLES) = {
    FIELD_AS("table", title).Of<Title>().OrSingle(),
    FIELD(rect).Exact(),
    FIELD(section).By<ReadPair, WritePair>(),
    FIELD(first).Of<Title>().OrFirst(),
};

TEST(JsonTable, LeavesOutEntriesWithoutTheirEssentials) {
    TITLES titles = {};
    EXPECT_FALSE(WriteFields(CJson().Root(), titles.first, kTable<Title>));
    titles.title[0] = {1, "Gate"};
    titles.title[1].nSync = 1;
    titles.title[2] = {0, "Yard"};
    const CJson written = Parsed(Written(titles, kTable<Titles>));
    EXPECT_EQ(written.View()["table"].ToText(), "[{\"Name\":\"Gate\",\"Sync\":1},{\"Name\":\"Yard\",\"Sync\":0}]\n");
    EXPECT_TRUE(written.View()["first"].IsAbsent());
}

TEST(JsonTable, ReadsShapesThatDevicesMixUp) {
    TITLES titles = {};
    ReadFields(Parsed(R"({"table":{"Name":"Gate"},"rect":[1,2,3],"first":[{"Name":"a"},{"Name":"b"}]})").View(), titles,
               kTable<Titles>);
    EXPECT_STREQ(titles.title[0].szName, "Gate");
    EXPECT_STREQ(titles.title[1].szName, "");
    EXPECT_EQ(titles.rect[0], 0);
    EXPECT_STREQ(titles.first.szName, "a");
}

TEST(JsonTable, ArraysMayBeDeep) {
    TITLES titles = {};
    ReadFields(Parsed(R"({"section":[[[1,2],[3],[5,6],[7,8]],[[9,10]],[[11,12]]]})").View(), titles, kTable<Titles>);
    EXPECT_EQ(Parsed(Written(titles, kTable<Titles>)).View()["section"].ToText(),
              "[[[1,2],[0,0],[5,6]],[[9,10],[0,0],[0,0]]]\n");
}

// --- Words, conditions, constants

struct CONDITION {
    int32_t nStream;
    int32_t nColor;
    int32_t nAge;
    int32_t nStart;
    char szName[8];
    char szUsers[3][8];
};

constexpr CJsonWord kStreams[] = {{"Main", 0}, {"Extra1", 1}};
constexpr CJsonWord kColors[] = {{"Red", 1}, {"Green", 2}};

JSON_TABLE(Condition, CONDITION) = {
    Constant("Order", "Ascent"),
    Constant("Flags", nullptr),
    Constant("Enable", true),
    FIELD(nStream).Words(kStreams),
    FIELD(nColor).Words(kColors, 9, "Other"),
    FIELD(nAge).IfSet(),
    FIELD(nStart).IfNotNegative(),
    FIELD(szName).IfSet(),
    FIELD(szUsers).IfSet(),
};

TEST(JsonTable, WritesOnlyWhatConditionsAllow) {
    CONDITION condition = {.nStream = 5, .nColor = 5, .nAge = 0, .nStart = -1, .szName = "", .szUsers = {}};
    EXPECT_EQ(Written(condition, kTable<Condition>),
              R"({"Enable":true,"Flags":null,"Order":"Ascent","nColor":"Other"})");
    condition = {.nStream = 1, .nColor = 2, .nAge = 3, .nStart = 0, .szName = "x", .szUsers = {"a", "", "c"}};
    EXPECT_EQ(Written(condition, kTable<Condition>),
              R"({"Enable":true,"Flags":null,"Order":"Ascent","nAge":3,"nColor":"Green","nStart":0,)"
              R"("nStream":"Extra1","szName":"x","szUsers":["a",null,"c"]})");
}

TEST(JsonTable, ReadsWords) {
    CONDITION condition = {};
    condition.nStream = 7;
    ReadFields(Parsed(R"({"nStream":"main","nColor":"Blue"})").View(), condition, kTable<Condition>);
    EXPECT_EQ(condition.nStream, 7);
    EXPECT_EQ(condition.nColor, 9);
    ReadFields(Parsed(R"({"nStream":"Main","nColor":"Red"})").View(), condition, kTable<Condition>);
    EXPECT_EQ(condition.nStream, 0);
    EXPECT_EQ(condition.nColor, 1);
}

struct STREAMS {
    int32_t nStreams[2][2];
};

JSON_TABLE(Streams, STREAMS) = {
    FIELD(nStreams).Words(kStreams),
};

TEST(JsonTable, AnUnknownCodeKeepsItsPlaceInAnInnerArray) {
    const STREAMS streams = {{{0, 5}, {1, 0}}};
    EXPECT_EQ(Written(streams, kTable<Streams>), R"({"nStreams":[["Main",null],["Extra1","Main"]]})");
}

// --- Whole structures and special code

bool RefuseZero(CJsonView object, int32_t& nValue) {
    nValue *= 2;
    return object["id"].Or(0) != 0;
}

JSON_TABLE(Id, int32_t) = {
    NeedsObject("params"),
    WHOLE("id"),
    CODE(RefuseZero, nullptr),
};

JSON_TABLE(Name, char) = {
    WHOLE("params.name"),
};

TEST(JsonTable, DescribesSingleValuesToo) {
    int32_t nId = 0;
    EXPECT_FALSE(ReadFields(Parsed(R"({"id":4})").View(), nId, kTable<Id>));
    EXPECT_FALSE(ReadFields(Parsed(R"({"id":0,"params":{}})").View(), nId, kTable<Id>));
    EXPECT_TRUE(ReadFields(Parsed(R"({"id":4,"params":{}})").View(), nId, kTable<Id>));
    EXPECT_EQ(nId, 8);
    EXPECT_EQ(Written(nId, kTable<Id>), R"({"id":8})");
    EXPECT_EQ(Written(*"a name of any length", kTable<Name>), R"({"params":{"name":"a name of any length"}})");
}

}  // namespace
