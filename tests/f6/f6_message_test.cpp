#include "f6/f6_message.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

namespace {

std::span<uint8_t> BytesOf(std::vector<int32_t>& memory) {
    return {reinterpret_cast<uint8_t*>(memory.data()), memory.size() * sizeof(int32_t)};
}

std::string RequestOf(const CF6JsonParser& message, std::string_view strMethod, int32_t nChannel) {
    std::string strText;
    return message.BuildJson(strText, strMethod, nChannel) ? strText : "refused";
}

// --- Messages

struct PAGE {
    int32_t nToken;
    int32_t nCount;
};

struct RECORD {
    int32_t nId;
    int32_t nDisk;
};

JSON_TABLE(Page, PAGE) = {
    FIELD_AS("transaction", nToken),
    FIELD_AS("params.count", nCount),
};

JSON_TABLE(Record, RECORD) = {
    Needs("Disk"),
    FIELD_AS("Id", nId),
    FIELD_AS("Disk", nDisk),
};

struct CNextRecords : CF6Message<PAGE, RECORD> {
    explicit CNextRecords(bool bSendsChannel = false)
        : CF6Message({kTable<Page>, kTable<Record>, "params.infos", bSendsChannel}) {}
};

TEST(F6Message, WritesItsInput) {
    CNextRecords message(true);
    EXPECT_EQ(message.m_nResult, 0);
    EXPECT_EQ(RequestOf(message, "find.next", 0), "refused");  // needs an input
    const PAGE page = {7, 16};
    message.m_pInput = &page;
    EXPECT_EQ(RequestOf(message, "", 0), "refused");
    EXPECT_EQ(RequestOf(message, "find.next", 0),
              "{\"channel\":0,\"method\":\"find.next\",\"params\":{\"count\":16},\"transaction\":7}\n");
    EXPECT_EQ(RequestOf(message, "find.next", -1),
              "{\"method\":\"find.next\",\"params\":{\"count\":16},\"transaction\":7}\n");
}

TEST(F6Message, FillsAsManyRecordsAsThereIsRoomFor) {
    const std::string_view strReply =
        R"({"params":{"infos":[{"Id":1,"Disk":0},{"Id":2},{"Id":3,"Disk":1},{"Id":4,"Disk":1}]}})";
    struct {
        size_t nWords;
        size_t nLength;
        std::vector<int32_t> memory;
    } const cases[] = {{5, 16, {1, 0, 3, 1, 0}}, {8, 24, {1, 0, 3, 1, 4, 1, 0, 0}}, {1, 0, {0}}};
    for (const auto& row : cases) {
        std::vector<int32_t> memory(row.nWords, 0x55);
        size_t nLength = 99;
        EXPECT_TRUE(CNextRecords().ParseJson(strReply, BytesOf(memory), nLength));
        EXPECT_EQ(nLength, row.nLength);
        EXPECT_EQ(memory, row.memory);
    }
    std::vector<int32_t> memory(2, 0x55);
    size_t nLength = 99;
    EXPECT_TRUE(CNextRecords().ParseJson(R"({"result":true})", BytesOf(memory), nLength));
    EXPECT_EQ(nLength, 0u);
    EXPECT_EQ(memory[0], 0);
    EXPECT_FALSE(CNextRecords().ParseJson("no JSON", BytesOf(memory), nLength));
}

// --- Configuration tables

struct GENERAL {
    int32_t nLocalNo;
    char szName[8];
};

JSON_TABLE(General, GENERAL) = {
    NeedsObject("table"),
    FIELD_AS("table.LocalNo", nLocalNo),
    FIELD_AS("table.Name", szName),
};

struct CGeneral : CF6Setting<GENERAL> {
    CGeneral() : CF6Setting({"General", kTable<General>}) {}
};

TEST(F6Setting, WritesATable) {
    CGeneral message;
    EXPECT_EQ(RequestOf(message, "configManager.getConfig", 3),
              "{\"method\":\"configManager.getConfig\",\"params\":{\"name\":\"General\"}}\n");
    EXPECT_EQ(RequestOf(message, "configManager.setConfig", 3), "refused");
    const GENERAL general = {5, "Gate"};
    message.m_pInput = &general;
    EXPECT_EQ(RequestOf(message, "configManager.setConfig", 3),
              "{\"method\":\"configManager.setConfig\","
              "\"params\":{\"name\":\"General\",\"table\":{\"LocalNo\":5,\"Name\":\"Gate\"}}}\n");
    EXPECT_EQ(RequestOf(message, "configManager.restore", 3), "refused");
}

TEST(F6Setting, ReadsATable) {
    GENERAL general = {9, "old"};
    EXPECT_TRUE(CGeneral().ParseJson(R"({"params":{"table":{"LocalNo":5,"Name":"too long a name"}}})", general));
    EXPECT_EQ(general.nLocalNo, 5);
    EXPECT_STREQ(general.szName, "too lon");
    for (const char* szText : {R"({"params":{"table":7}})", R"({"params":null})", "{}", "no JSON"}) {
        EXPECT_FALSE(CGeneral().ParseJson(szText, general)) << szText;
        EXPECT_EQ(general.nLocalNo, 0);
    }
    std::vector<int32_t> memory(4, 0x55);
    size_t nLength = 99;
    EXPECT_FALSE(CGeneral().ParseJson(R"({"params":{"table":{}}})", BytesOf(memory), nLength));
    EXPECT_EQ(memory[0], 0x55);  // memory of another size isn't touched
    EXPECT_EQ(nLength, 0u);
}

JSON_TABLE(Alarm, RECORD) = {
    FIELD_AS("Id", nId),
    FIELD_AS("Disk", nDisk).Flag(),
};

struct CAlarms : CF6Setting<RECORD> {
    explicit CAlarms(bool bWritesOne = false)
        : CF6Setting({.szName = "Alarm.[%d]",
                      .rows = kTable<Alarm>,
                      .szChannelKey = "channel",
                      .bSendsChannel = true,
                      .bRecords = true,
                      .bWritesOne = bWritesOne}) {}
};

TEST(F6Setting, WritesRecords) {
    const RECORD records[] = {{1, 1}, {2, 0}};
    CAlarms message;
    message.m_pInput = records;
    message.m_nInputs = 2;
    EXPECT_EQ(RequestOf(message, "configManager.setConfig", 2),
              "{\"channel\":2,\"method\":\"configManager.setConfig\",\"params\":{\"channel\":2,\"name\":\"Alarm.[2]\","
              "\"table\":[{\"Disk\":true,\"Id\":1},{\"Disk\":false,\"Id\":2}]}}\n");
    CAlarms one(true);
    one.m_pInput = records;
    one.m_nInputs = 2;
    EXPECT_EQ(RequestOf(one, "configManager.setConfig", 2),
              "{\"channel\":2,\"method\":\"configManager.setConfig\",\"params\":{\"channel\":2,\"name\":\"Alarm.[2]\","
              "\"table\":{\"Disk\":true,\"Id\":1}}}\n");
    EXPECT_EQ(RequestOf(one, "configManager.setConfig", -1), "refused");  // nobody's table
}

TEST(F6Setting, ReadsRecordsOrASingleOne) {
    struct {
        const char* szText;
        size_t nLength;
    } const cases[] = {
        {R"({"params":{"table":[{"Id":1},{"Id":2},{"Id":3}]}})", 16},
        {R"({"params":{"table":{"Id":1}}})", 8},
        {R"({"params":{"table":[]}})", 0},
        {R"({"params":{}})", 0},
    };
    for (const auto& row : cases) {
        std::vector<int32_t> memory(5, 0x55);
        size_t nLength = 99;
        EXPECT_TRUE(CAlarms().ParseJson(row.szText, BytesOf(memory), nLength)) << row.szText;
        EXPECT_EQ(nLength, row.nLength) << row.szText;
        EXPECT_EQ(memory[0], row.nLength > 0 ? 1 : 0);
        EXPECT_EQ(memory[4], 0);
    }
}

struct CInput {
    int32_t nValue;
    int32_t nChannel;
};
JSON_TABLE(InputRows, CInput) = {
    FIELD_AS("V", nValue),
};
class CInputs : public CF6Setting<CInput> {
  public:
    CInputs()
        : CF6Setting({.szName = "In",
                      .rows = kTable<InputRows>,
                      .szChannelKey = "channel",
                      .bRecords = true,
                      .szList = "List",
                      .channelOffset = offsetof(CInput, nChannel)}) {}
};

TEST(F6RecordsInAList, NameTheirChannelOnlyWhenAlone) {
    CInput inputs[2] = {{1, 4}, {2, 5}};
    CInputs message;
    const auto getParams = [&](const char* szMethod, size_t nInputs) {
        message.m_pInput = inputs;
        message.m_nInputs = nInputs;
        std::string strText;
        CJson request;
        EXPECT_TRUE(message.BuildJson(strText, szMethod, 2) && request.Parse(strText));
        return request.View()["params"].ToText();
    };
    EXPECT_EQ(getParams("configManager.getConfig", 1), R"({"channel":4,"name":"In"})"
                                                       "\n");
    EXPECT_EQ(getParams("configManager.getConfig", 2), R"({"name":"In"})"
                                                       "\n");
    EXPECT_EQ(getParams("configManager.setConfig", 1), R"({"channel":4,"name":"In","table":[{"List":[{"V":1}]}]})"
                                                       "\n");
    EXPECT_EQ(getParams("configManager.setConfig", 2), R"({"name":"In","table":[{"List":[{"V":1},{"V":2}]}]})"
                                                       "\n");

    size_t nLength = 0;
    ASSERT_TRUE(message.ParseJson(R"({"params":{"table":[{"List":{"V":7}}]}})",
                                  {reinterpret_cast<uint8_t*>(inputs), sizeof(inputs)}, nLength));
    EXPECT_EQ(nLength, sizeof(CInput));
    EXPECT_EQ(inputs[0].nValue, 7);
}

}  // namespace
