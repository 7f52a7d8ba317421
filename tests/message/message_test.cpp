#include <gtest/gtest.h>

#include <future>
#include <string_view>

#include "message/inner_messages.h"
#include "message/inner_parser.h"
#include "message/module_name.h"
#include "message/protocol_message.h"
#include "message/source_address.h"

using CoreFrame::CPduRef;
using CoreFrame::CPduSet;

namespace {

CPduRef Message() {
    return CPduRef(new CInterF6Common);
}

TEST(Message, IsNewWithoutRoute) {
    const CPduRef pdu = Message();
    const CPduRef next = Message();
    EXPECT_EQ(std::stoi(next->GetSerial()), std::stoi(pdu->GetSerial()) + 1);
    pdu->SetPipe(7);
    pdu->SetPipe(-1);
    EXPECT_EQ(pdu->GetPipe(), -1);
    pdu->SetPipe(6);
    EXPECT_EQ(pdu->GetPipe(), 6);
    EXPECT_EQ(pdu->GetDstCommMdlCount(), 0u);
}

TEST(Message, ReplyWakesItsSenderOnce) {
    const CPduRef request = Message();
    const CPduRef reply = Message();
    request->SetTimeout(10000);
    request->SetSynchronize(std::make_shared<AX_OS::CSynchronize>());
    auto receiver = std::async(std::launch::async, [&] { return reply->SetRequestPdu(request); });
    EXPECT_EQ(request->Wait(), 0);
    EXPECT_EQ(receiver.get(), CoreFrame::kReplyTaken);
    EXPECT_EQ(Message()->SetRequestPdu(request), CoreFrame::kReplyAbandoned);
    CPduRef taken;
    EXPECT_FALSE(request->DetachSynchronize(taken));
    EXPECT_EQ(taken, reply);
    EXPECT_FALSE(request->GetRequestPdu());
}

TEST(Message, LateReplyIsAbandonedAndAnUnawaitedOneKnowsItsRequest) {
    const CPduRef request = Message();
    request->SetTimeout(1);
    request->SetSynchronize(std::make_shared<AX_OS::CSynchronize>());
    EXPECT_EQ(request->Wait(), -1);
    CPduRef reply;
    EXPECT_TRUE(request->DetachSynchronize(reply));
    EXPECT_EQ(Message()->SetRequestPdu(request), CoreFrame::kReplyAbandoned);

    const CPduRef unawaited = Message();
    reply = Message();
    EXPECT_EQ(reply->SetRequestPdu(unawaited), CoreFrame::kReplyUnawaited);
    EXPECT_EQ(reply->GetRequestPdu(), unawaited);
}

TEST(MessageSet, WaitsForTheRepliesOfAllMembers) {
    const AX_OS::CRefPtr<CPduSet> set(new CPduSet);
    const CPduRef members[] = {Message(), Message(), Message()};
    for (const CPduRef& member : members)
        set->AddPdu(member);
    set->AddPdu(members[0]);
    ASSERT_EQ(set->GetCount(), 3u);
    set->SetTimeout(1);
    set->SetSynchronize(std::make_shared<AX_OS::CMultiSynchronize>(3));

    const CPduRef replies[] = {Message(), Message(), Message()};
    for (int i = 2; i >= 0; --i) {
        EXPECT_EQ(set->Wait(), 258);
        EXPECT_EQ(replies[i]->SetRequestPdu(members[i]), CoreFrame::kReplyTaken);
    }
    EXPECT_EQ(set->Wait(), 0);
    CPduRef none;
    EXPECT_FALSE(set->DetachSynchronize(none));
    for (const CPduRef& reply : replies)
        EXPECT_EQ(set->GetNextReply(), reply);
    EXPECT_EQ(set->GetNextPdu(), members[0]);
    EXPECT_EQ(set->FindReply(members[1]->GetSerial()), replies[1]);
}

TEST(ModuleName, HasItsNumberAndTheTick) {
    EXPECT_EQ(CoreFrame::MakeModuleId("CmdDealMdl", -5).substr(0, 23), "CmdDealMdl--0000000005_");
    EXPECT_EQ(CoreFrame::MakeModuleId("CmdDealMdl", 5).size(), 30u);
    EXPECT_NE(CoreFrame::MakeModuleId("CommMdl"), CoreFrame::MakeModuleId("CommMdl"));
}

AX_OS::CRefPtr<CInterPdu> Parse(std::string_view strText, bool bFromDevice, size_t nTail = 0) {
    const std::string strData = std::string(strText) + std::string(nTail, 't');
    return CInterPdu::createF6PDU({reinterpret_cast<const uint8_t*>(strData.data()), strData.size()}, strText.size(),
                                  nTail, bFromDevice);
}

TEST(F6Message, ResultOfAnAnswer) {
    struct {
        std::string_view strText;
        int32_t nResult;
    } const cases[] = {
        {R"({"id":7,"result":true})", 0},
        {R"({"id":7,"result":false,"error":"errPwd"})", -9996},
        {R"({"id":7,"result":false,"error":{"code":1,"message":"NoResource"}})", -9999},
        {R"({"id":7,"result":false,"params":{"error":"WndNumsOverLimit"}})", -9989},
        {R"({"id":7,"result":false,"error":"whatever"})", -1},
        {R"({"id":7,"result":false,"params":[]})", -1},
        {R"({"id":7,"result":"some text"})", 0},
        {R"({"id":7,"result":-3,"error":"errPwd"})", -3},
        {R"({"id":7})", 0},
        {R"({"id":7,"error":"ipExist"})", -9994},
        {R"({"id":7,"error":{"message":"whatever"}})", -1},
        {R"({"id":7,"error":null})", 0},
        {R"({"id":7,"error":"","params":{"error":"ipExist"}})", 0},
        {R"({"id":7,"result":true,"error":"ipExist"})", 0},
    };
    for (const auto& row : cases) {
        const auto answer = Parse(row.strText, true);
        ASSERT_TRUE(answer.Cast<CInterF6CommonAck>()) << row.strText;
        EXPECT_EQ(answer->m_nResult, row.nResult) << row.strText;
        EXPECT_EQ(answer->GetSubId(), std::to_string(row.nResult));
        EXPECT_EQ(answer->GetCmdId(), "3000");
        EXPECT_EQ(answer->m_nF6Id, 7u);
    }
}

TEST(F6Message, RequestWithoutAnIdGetsItsSerial) {
    const auto request = Parse(R"({"method":"configManager.getConfig"})", false);
    ASSERT_TRUE(request.Cast<CInterF6Common>());
    EXPECT_EQ(std::to_string(request->m_nF6Id), request->GetSerial());
    EXPECT_EQ(request->GetJsonText(), "{\"id\":" + request->GetSerial() + ",\"method\":\"configManager.getConfig\"}\n");
}

TEST(F6Message, MethodChoosesTheClass) {
    const auto video = Parse(R"({"method":"devVideoInput.videoData","session":3,"uri":"5.V.1@host"})", true, 100);
    ASSERT_TRUE(video.Cast<CInterF6RealVideo>());
    EXPECT_EQ(video.Cast<CInterF6RealVideo>()->m_nSession, 3);
    EXPECT_EQ(video.Cast<CInterF6RealVideo>()->m_nChannel, 5);
    EXPECT_TRUE(video->IsDirect());
    EXPECT_EQ(video->GetTailData().size(), 100u);

    const auto playback = Parse(R"({"method":"devVideoInput.videoData","realtime":false})", true);
    EXPECT_TRUE(playback.Cast<CInterF6PlaybackData>() && playback->IsStream());
    EXPECT_TRUE(playback->GetTailData().empty());

    EXPECT_FALSE(Parse(R"({"method":"fileStream.factory.create"})", true));
    EXPECT_EQ(Parse(R"({"method":"fileStream.factory.create"})", false).Cast<CInterF6Playback>()->m_nStreamObject, -1);
}

// A device's own session stands beside the parameters, the stream's among them.
TEST(F6Message, FieldsComeFromTheParametersFirst) {
    const auto playback =
        Parse(R"({"method":"devVideoInput.videoData","realtime":false,"session":9,"params":{"session":4}})", true);
    EXPECT_EQ(playback.Cast<CInterF6PlaybackData>()->m_nSession, 4);
    const auto attach = Parse(R"({"method":"eventManager.attach","params":{"codes":["All"],"subcon":true}})", false);
    EXPECT_TRUE(attach.Cast<CInterF6AlarmSubscribe>()->m_bSubscribe);
    const auto write = Parse(R"({"method":"devComm.write","channel":2,"params":{"length":5}})", false);
    EXPECT_EQ(write.Cast<CInterF6CommData>()->m_nChannel, 2);
    const auto data = Parse(R"({"method":"devComm.write","params":{"channel":3}})", true);
    EXPECT_EQ(data.Cast<CInterF6CommData>()->m_nChannel, 3);
}

TEST(F6Message, RefusesWhatIsNoMessage) {
    for (const char* szText : {"", "no JSON", R"({"id":"seven"})", R"({"id":-1})", R"({"id":4294967303})",
                               R"({"method":"devComm.write","channel":"one"})"}) {
        EXPECT_FALSE(Parse(szText, true)) << szText;
    }
    const uint8_t data[] = {'{', '}', 'x'};
    EXPECT_TRUE(CInterPdu::createF6PDU(data, 2, 1, true));
    EXPECT_FALSE(CInterPdu::createF6PDU(data, 2, SIZE_MAX, true));
    EXPECT_FALSE(CInterPdu::createF6PDU(data, 4, 0, true));
}

TEST(F6Message, RecordComesFromItsFiller) {
    SetInnerFiller(kInterF6Alarm, [](CJsonView root) {
        auto record = std::make_unique<CInnerRecord<int>>();
        record->value = root["params"]["Code"].Or(0);
        return record;
    });
    const auto alarm = Parse(R"({"method":"eventManager.notify","params":{"Code":12}})", true).Cast<CInterF6Alarm>();
    SetInnerFiller(kInterF6Alarm, nullptr);
    ASSERT_TRUE(alarm);
    EXPECT_EQ(*alarm->GetRecord<int>(), 12);
    EXPECT_EQ(alarm->GetRecord<char>(), nullptr);
}

TEST(SourceAddress, IsReadFromTheRight) {
    struct {
        std::string_view strText;
        bool bResult;
        int32_t nUnit, nChannel, nKind;
    } const cases[] = {
        {"2.0.5.V.1@host", true, 2, 5, 0},
        {"5.V.1@host", true, -1, 5, 0},
        {"0.5.AW.1@host", false, -1, 5, 8},
        {"5.V.1", false, -1, -1, -1},
        {"V@host", true, -1, -1, -1},
        {"V.1@host", false, -1, -1, -1},
        {"1.2.3.what.1@a@host", true, 1, 3, -1},
    };
    for (const auto& row : cases) {
        int32_t nUnit = -1, nChannel = -1, nKind = -1;
        EXPECT_EQ(ParseF6SourceAddress(row.strText, nUnit, nChannel, nKind), row.bResult) << row.strText;
        EXPECT_EQ(nUnit, row.nUnit) << row.strText;
        EXPECT_EQ(nChannel, row.nChannel) << row.strText;
        EXPECT_EQ(nKind, row.nKind) << row.strText;
    }
}

TEST(ParserRegistry, KnowsTheLatestParserOfAnId) {
    struct Parser : IInnerParser {
        int32_t Parse(const uint8_t*, int32_t, IPduReceiver&) override { return 0; }
    } first, second;
    EXPECT_EQ(GetProtocolParser(77), nullptr);
    SetProtocolParser(77, &first);
    SetProtocolParser(77, &second);
    EXPECT_EQ(GetProtocolParser(77), &second);
    SetProtocolParser(77, nullptr);
    SetProtocolParser(77, nullptr);
    EXPECT_EQ(GetProtocolParser(77), nullptr);
}

}  // namespace
