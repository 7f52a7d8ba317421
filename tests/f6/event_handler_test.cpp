#include "f6/event_handler.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "simulator/test_texts.h"

namespace {

EVENT_HANDLER_CFG Parsed(const std::string& strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << strText;
    EVENT_HANDLER_CFG handler = {};
    EXPECT_TRUE(ParseEventHandler(json.View(), handler));
    return handler;
}

CJson Built(const EVENT_HANDLER_CFG& handler) {
    CJson json;
    BuildEventHandler(json.Root(), handler);
    return json;
}

// A handler with a value of its own in every member, as a device sends it.
std::string WholeHandler(size_t nEntries, const std::string& strTimeSections) {
    const std::string strTitles = ListOf(nEntries, R"({"Text":"Alarm"})");
    return R"({"AlarmHoldTime":2,"AlarmOutChannels":)" + ListOf(nEntries, "3") +
           R"(,"AlarmOutEnable":true,"AlarmOutLatch":4,"BeepEnable":true,"Dejitter":5,"ExAlarmOutChannels":)" +
           ListOf(nEntries, "6") + R"(,"ExAlarmOutEnable":true,"LogEnable":true,"MMSEnable":true,)" +
           R"("MailDetail":{"AttachmentType":"picture","MaxSize":7,"MaxTimeLength":8},"MailEnable":true,)" +
           R"("MatrixChannels":)" + ListOf(nEntries, "9") + R"(,"MatrixEnable":true,"MessageEnable":true,"PtzLink":)" +
           ListOf(nEntries, R"(["Tour",10,0,0,11])") + R"(,"PtzLinkDelay":12,"PtzLinkEnable":true,"RecordChannels":)" +
           ListOf(nEntries, "13") + R"(,"RecordEnable":true,"RecordLatch":14,"SnapshotChannels":)" +
           ListOf(nEntries, "15") +
           R"(,"SnapshotEnable":true,"SnapshotPeriod":16,"SnapshotTimes":17,"SnapshotTitle":)" + strTitles +
           R"(,"SnapshotTitleEnable":true,"TimeSection":)" + strTimeSections + R"(,"TipEnable":true,"VideoTitle":)" +
           strTitles + R"(,"VideoTitleEnable":true,"Voice":{"AudioFileName":"a.wav","Channels":)" +
           ListOf(nEntries, "18") + R"(},"VoiceEnable":true})";
}

TEST(F6EventHandler, ComesBackAsItWas) {
    const std::string strSection = "\"1 08:00:00-18:30:05\"";
    const EVENT_HANDLER_CFG handler = Parsed(WholeHandler(20, ListOf(8, ListOf(7, strSection))));
    EXPECT_EQ(handler.nRecordChannelNum, 16);
    EXPECT_EQ(handler.stPtzLink[15].nAction, QVNET_PTZ_LINK_TOUR);
    EXPECT_EQ(handler.stPtzLink[15].nNumber, 10);
    EXPECT_EQ(handler.stPtzLink[15].nTarget, 11);
    EXPECT_EQ(handler.stSchedule.stSect[6][5].iEndSec, 5);
    EXPECT_EQ(Built(handler).ToText(), WholeHandler(16, ListOf(7, ListOf(6, strSection))) + "\n");
}

TEST(F6EventHandler, WithoutAnything) {
    const EVENT_HANDLER_CFG empty = {};
    const EVENT_HANDLER_CFG handler = Parsed("{}");
    EXPECT_EQ(std::memcmp(&handler, &empty, sizeof(empty)), 0);
    const CJson json = Built(handler);
    EXPECT_TRUE(json.View()["VideoTitle"].IsNull());
    for (const char* szList : {"SnapshotTitle", "RecordChannels", "PtzLink", "MatrixChannels"})
        EXPECT_TRUE(json.View()[szList].IsAbsent()) << szList;
    EXPECT_EQ(json.View()["Voice"].ToText(), "{\"AudioFileName\":\"\"}\n");
    EXPECT_EQ(json.View()["MailDetail"]["AttachmentType"].Or(""), "video");
    EXPECT_EQ(json.View()["TimeSection"][6][5].Or(""), "0 00:00:00-00:00:00");
}

TEST(F6EventHandler, PtzLinksMatchInAnyCase) {
    EVENT_HANDLER_CFG handler = Parsed(R"({"PtzLink":[["preset",3,8,9,2],["Preset",4],["Fly",5,0,0,1],[5,6,0,0,1]]})");
    ASSERT_EQ(handler.nPtzLinkNum, 3);
    EXPECT_EQ(handler.stPtzLink[1].nAction, QVNET_PTZ_LINK_NONE);
    handler.stPtzLink[2].nAction = 4;
    EXPECT_EQ(Built(handler).View()["PtzLink"].ToText(), "[[\"Preset\",3,0,0,2],[\"None\",5,0,0,1],[\"\",6,0,0,1]]\n");
}

TEST(F6EventHandler, OddValues) {
    EVENT_HANDLER_CFG handler = Parsed(
        R"({"TimeSection":[["1 01:00:00-02:00:00",5]],"TipEnable":1,"MailDetail":{"MaxSize":5},"RecordChannels":7})");
    EXPECT_EQ(handler.stSchedule.stSect[0][0].iBeginHour, 1);
    EXPECT_EQ(handler.stSchedule.stSect[0][1].iBeginHour, 0);
    EXPECT_EQ(handler.nTipEnable, 1);
    EXPECT_EQ(handler.nMailAttachment, 1);
    EXPECT_EQ(handler.nRecordChannelNum, 0);
    handler.nTipEnable = 2;
    handler.nMatrixChannelNum = 1000;
    const CJson json = Built(handler);
    EXPECT_FALSE(json.View()["TipEnable"].Or(true));
    EXPECT_EQ(json.View()["MatrixChannels"].GetSize(), 16u);
}

}  // namespace
