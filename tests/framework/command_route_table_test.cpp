#include "framework/command_route_table.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "message/protocol_message.h"

namespace {

using Names = std::vector<std::string>;

struct Message : CoreFrame::CInnerProtocolStack {
    Message(std::string strType, std::string strId, std::string strSubId = "0")
        : m_strType(std::move(strType)), m_strId(std::move(strId)), m_strSubId(std::move(strSubId)) {}
    std::string GetProtocolType() const override { return m_strType; }
    std::string GetCmdId() const override { return m_strId; }
    std::string GetSubId() const override { return m_strSubId; }
    int32_t GetPduKind() const override { return 1; }
    std::string GetContentType() const override { return {}; }
    std::string m_strType, m_strId, m_strSubId;
};

TEST(RouteTable, BuiltInOneKnowsTheLibrarysMessages) {
    struct {
        const char* szType;
        const char* szId;
        Names functions;
        int32_t nPipe;
    } const cases[] = {
        {"kodvrip", "163", {"config.svrfun"}, 0},
        {"kodvrip", "188", {"media.svrfun"}, 1},
        {"kodvrip", "29", {"media.svrfun"}, 2},
        {"kodvrip", "238", {"alarm.svrfun"}, 3},
        {"InterPdu", "3005", {"alarm.svrfun"}, 0},
        {"InterPdu", "2001", {"control.svrfun"}, 0},
        {"InterPdu", "177", {}, 0},
        {"kosearch", "163", {}, 0},
    };
    const auto pTable = CommandRouteTable::GetBuiltIn();
    for (const auto& row : cases) {
        const Message pdu(row.szType, row.szId);
        EXPECT_EQ(pTable->FindDealFunctions(pdu), row.functions) << row.szId;
        EXPECT_EQ(pTable->FindPipe(pdu), row.nPipe) << row.szId;
    }
}

TEST(RouteTable, ReadsJson) {
    CommandRouteTable table;
    ASSERT_TRUE(table.Load(R"({"server-app":{"command-type":[
        {"type":"a","command":[
            {"id":"1","Pipe":"3","deal-function":[
                {"funcName":"skipped","entrance":"0"},
                {"funcName":"x","entrance":"1","next-function":[
                    {"condition":"0","funcName":"n0"},{"condition":"1","funcName":"n1"}]},
                {"funcName":"y","entrance":"1"},
                {"funcName":"behind the last one","entrance":"1"}]},
            {"id":"2","deal-function":{"funcName":"x","entrance":"0"}},
            {"id":"3"},
            {"id":"4","deal-function":{"funcName":"x","entrance":"1"}}]},
        {"type":"b","command":{"id":"5","deal-function":{"funcName":"z","entrance":"1"}}},
        {"type":"c"},
        {"type":"d","command":{"id":"6","deal-function":{"funcName":"z","entrance":"1"}}}]}})",
                           true));
    EXPECT_EQ(table.FindDealFunctions(Message("a", "1")), (Names{"x", "y"}));
    EXPECT_EQ(table.FindPipe(Message("a", "1")), 3);
    EXPECT_EQ(table.FindDealFunctions(Message("a", "2")), Names{});
    EXPECT_EQ(table.FindDealFunctions(Message("a", "4")), Names{});  // a command without functions ends the list
    EXPECT_EQ(table.FindDealFunctions(Message("b", "5")), Names{"z"});
    EXPECT_EQ(table.FindDealFunctions(Message("d", "6")), Names{});  // as does a type without commands

    Message posted("a", "1", "1");
    EXPECT_EQ(table.FindNextFunctions(posted), Names{});
    posted.SetSrcSvrFuncMdl("x");
    EXPECT_EQ(table.FindNextFunctions(posted), Names{"n1"});
}

TEST(RouteTable, StaysEmptyWithoutAUsableText) {
    const std::string strPath = std::filesystem::temp_directory_path() / ("routes-" + std::to_string(getpid()));
    CommandRouteTable table;
    EXPECT_FALSE(table.Load("no JSON", true));
    EXPECT_FALSE(table.Load(R"({"server-app":{}})", true));
    EXPECT_FALSE(table.Load(strPath, false));
    EXPECT_EQ(table.FindDealFunctions(Message("kodvrip", "163")), Names{});

    std::ofstream(strPath) << R"({"server-app":{"command-type":{"type":"a","command":{"id":"1",
        "deal-function":{"funcName":"x","entrance":"1"}}}}})";
    EXPECT_TRUE(table.Load(strPath, false));
    EXPECT_EQ(table.FindDealFunctions(Message("a", "1")), Names{"x"});
    std::filesystem::remove(strPath);

    EXPECT_TRUE(table.Load("", true));
    EXPECT_EQ(table.FindPipe(Message("kodvrip", "238")), 0);
    EXPECT_EQ(table.FindDealFunctions(Message("InterPdu", "6")), Names{"control.svrfun"});
}

}  // namespace
