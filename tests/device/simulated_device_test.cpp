#include "simulator/simulated_device.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <thread>

#include "device/raw_client.h"

using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

CJson ReadJson(const std::string& strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << "no JSON";
    return json;
}

CDeviceFrame AskForInfo(uint8_t nType) {
    return CDeviceFrame(0xA4).Set8(8, nType);
}

CDeviceFrame ReadConfig(uint8_t nType) {
    return CDeviceFrame(0xA3).SetHeader(8, "config").Set8(16, nType);
}

CDeviceFrame WriteConfig(uint8_t nType, std::string strBlock) {
    return CDeviceFrame(0xC1, std::move(strBlock)).SetVersion(5).SetHeader(8, "config").Set8(16, nType);
}

std::string Call(CRawClient& client, const std::string& strMethod, const std::string& strParams = "null") {
    return client.Call(strMethod, strParams).GetBody();
}

// Result and reason of a login that is sent in one step.
std::pair<int, int> TryLogin(const CSimulatedDevice& device, const CDeviceFrame& login) {
    const CDeviceFrame answer = CRawClient(device.GetPort()).Ask(login);
    return {answer.Get8(8), answer.Get8(9)};
}

class SimulatedDevice : public testing::Test {
  protected:
    void LogIn() { ASSERT_EQ(m_client.Login(m_device.GetSettings()).Get8(8), 0); }

    CSimulatedDevice m_device;
    CRawClient m_client{m_device.GetPort()};
};

}  // namespace

// The bytes as they are on the wire, written down apart from the frame class.
TEST(SimulatedDeviceLogin, SpeaksInFramesOf32BytesAndABody) {
    CSimulatedDevice device({.strRealm = "R"});
    CRawClient client(device.GetPort());
    client.SendBytes("\xD2\0\0\x68\0\0\0\0"s + "\0\0\0\0\0\0\0\0"s + "********" + "\x04\x01\0\x02\0\0\xA1\xAA"s);
    const std::string strText = "Login&&Realm=R&&Auth=Default";
    EXPECT_EQ(client.ReceiveBytes(32),
              "\xB0\0\0\x68"s + static_cast<char>(strText.size()) + "\0\0\0"s + "\x01\x7F"s + std::string(22, '\0'));
    EXPECT_EQ(client.ReceiveBytes(strText.size()), strText);
}

TEST(SimulatedDeviceLogin, TakesADigestThatEndsAtItsFirstZeroByte) {
    CDeviceSettings settings{.nChannels = 16, .bQuick = false};
    const auto getDigest = [&settings] {
        const auto digest = MD5Digest(settings.strUser + settings.strRealm + settings.strPassword);
        return std::string(digest.begin(), digest.end());
    };
    while (getDigest().find('\0') > 15)
        settings.strRealm += '.';
    CSimulatedDevice device(settings);
    CRawClient client(device.GetPort());
    const CDeviceFrame answer = client.Login(settings);
    EXPECT_EQ(answer.Get8(8), 0);
    EXPECT_EQ(answer.Get8(10), 16);
    EXPECT_EQ(answer.Get8(20), 0);
    EXPECT_NE(answer.Get32(16), 0U);

    // The whole digest is a wrong password.
    CRawClient other(device.GetPort());
    other.Ask(CRawClient::MakeLogin(2).SetHeader(16, "********"));
    EXPECT_EQ(other.Ask(CRawClient::MakeLogin(2, "admin&&" + getDigest())).Get8(9), CLoginDesk::kWrongPassword);
    EXPECT_THAT(device.GetFaults(), IsEmpty());
}

TEST(SimulatedDeviceLogin, PlainNamesHaveTheirPlaceByLength) {
    const auto makeShort = [](const char* szUser, const char* szPassword) {
        return CRawClient::MakeLogin(0).SetHeader(8, szUser).SetHeader(16, szPassword);
    };
    CSimulatedDevice shortNames({.strPassword = "1234567", .eLogin = ELoginForm::kPlain});
    EXPECT_EQ(TryLogin(shortNames, CRawClient::MakeLogin(2).SetHeader(16, "********")),
              std::pair(1, +CLoginDesk::kNoSuchUser));
    EXPECT_EQ(TryLogin(shortNames, makeShort("admin", "1234567")), std::pair(0, 0));
    EXPECT_EQ(TryLogin(shortNames, makeShort("admin", "1234567").Set8(0, 0xE6)), std::pair(0, 0));
    EXPECT_EQ(TryLogin(shortNames, makeShort("admin", "123456")), std::pair(1, +CLoginDesk::kWrongPassword));
    EXPECT_EQ(TryLogin(shortNames, makeShort("root", "1234567")), std::pair(1, +CLoginDesk::kNoSuchUser));
    EXPECT_EQ(TryLogin(shortNames, CRawClient::MakeLogin(0, "admin&&1234567")), std::pair(1, +CLoginDesk::kMalformed));
    EXPECT_THAT(shortNames.GetFaults(), SizeIs(1));

    CSimulatedDevice longNames({.strPassword = "12345678", .eLogin = ELoginForm::kPlain});
    EXPECT_EQ(TryLogin(longNames, CRawClient::MakeLogin(0, "admin&&12345678")), std::pair(0, 0));
    EXPECT_EQ(TryLogin(longNames, CRawClient::MakeLogin(0, "admin&&123456789")),
              std::pair(1, +CLoginDesk::kWrongPassword));
    EXPECT_EQ(TryLogin(longNames, CRawClient::MakeLogin(0, "root&&12345678")), std::pair(1, +CLoginDesk::kNoSuchUser));
    EXPECT_NE(TryLogin(longNames, makeShort("admin", "12345678")).first, 0);
}

TEST(SimulatedDeviceLogin, RefusesWithAReason) {
    CSimulatedDevice device({.nAttempts = 2, .nLockTime = 90});
    CDeviceSettings wrong = device.GetSettings();
    wrong.strPassword = "guessed";
    CRawClient client(device.GetPort());
    const CDeviceFrame refused = client.Login(wrong);
    EXPECT_EQ(refused.Get8(9), CLoginDesk::kWrongPassword);
    EXPECT_EQ(refused.Get8(26) - refused.Get8(27), 1);
    client.Login(wrong);
    const CDeviceFrame locked = client.Login(device.GetSettings());
    EXPECT_EQ(locked.Get8(9), CLoginDesk::kLocked);
    EXPECT_EQ(locked.Get16(21), 90);

    CSimulatedDevice busy;
    busy.Disturb(0xD2, {.refusal = CLoginDesk::kBusy});
    CRawClient other(busy.GetPort());
    EXPECT_EQ(other.Login(busy.GetSettings()).Get8(9), CLoginDesk::kBusy);
    EXPECT_EQ(busy.CountLinks(CDeviceLink::kMain), 0U);
    busy.StopDisturbing();
    EXPECT_EQ(other.Login(busy.GetSettings()).Get8(8), 0);
}

TEST_F(SimulatedDevice, TiesFurtherConnectionsToTheirLogin) {
    LogIn();
    CRawClient sub(m_device.GetPort());
    EXPECT_EQ(sub.Claim(m_client.m_nSession + 1, 3, 5).Get8(14), 1);
    EXPECT_THAT(m_device.GetFaults(), SizeIs(1));
    const CDeviceFrame answer = sub.Claim(m_client.m_nSession, 3, 5);
    EXPECT_EQ(answer.Get8(12), 3);
    EXPECT_EQ(answer.Get8(14), 0);
    CRawClient media(m_device.GetPort());
    media.Claim(m_client.m_nSession, 1, 3);
    m_device.WaitForLinks(CDeviceLink::kSub, 1);
    EXPECT_EQ(m_device.PushMedia(1, CDeviceFrame(0xBC)), 0U);
    EXPECT_EQ(m_device.PushMedia(2, CDeviceFrame(0xBC)), 1U);
    EXPECT_EQ(media.Receive().GetCommand(), 0xBC);
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0xA1)).GetCommand(), 0xB1);  // the heartbeat
}

// What a session asks after each login has to be answered, or every login waits.
TEST_F(SimulatedDevice, AnswersTheQuestionsAfterALogin) {
    EXPECT_THAT(m_device.GetFaults(), IsEmpty());
    LogIn();
    for (const uint8_t nType : {1, 7, 37, 8, 2}) {
        const CDeviceFrame answer = m_client.Ask(AskForInfo(nType));
        EXPECT_EQ(answer.GetCommand(), 0xB4);
        EXPECT_EQ(answer.Get8(8), nType);
        EXPECT_EQ(answer.Get8(16), 0);
        EXPECT_THAT(answer.GetBody(), Not(IsEmpty()));
    }
    EXPECT_EQ(m_client.Ask(AskForInfo(99)).Get8(16), 1);
    EXPECT_THAT(m_client.Ask(ReadConfig(2)).GetBody(), SizeIs(164));
    const CDeviceFrame features =
        m_client.Ask(F5Message(R"({"Request":{"Name":"DEVICE_ENABLE","OperateType":"GetConfig"}})"));
    const CJson list = ReadJson(features.GetBody());
    EXPECT_EQ(list.View()["szEn"][0].Or(""), "JSONF6");
    EXPECT_EQ(list.View()["dwEnMask"][0].Or(0), 1);
    EXPECT_EQ(list.View()["Request"]["OperateType"].Or(""), "AckGetConfig");
    for (const char* szMethod :
         {"Global.getCaps", "magicBox.getDeviceType", "magicBox.getHardwareVersion", "magicBox.getProcessInfo",
          "magicBox.getSoftwareVersion", "magicBox.getProductDefinition"}) {
        const CJson reply = ReadJson(Call(m_client, szMethod));
        EXPECT_TRUE(reply.View()["result"].Or(false)) << szMethod;
        EXPECT_TRUE(reply.View()["params"].IsObject()) << szMethod;
    }
    EXPECT_THAT(m_device.GetFaults(), IsEmpty());
}

TEST_F(SimulatedDevice, KeepsConfigurationBlocksUnderTheBytesThatNameThem) {
    LogIn();
    m_device.SetConfig(250, "sound", 3);
    const CDeviceFrame answer = m_client.Ask(ReadConfig(0x7C).Set8(24, 8).Set8(25, 3));
    EXPECT_EQ(answer.Get8(16), 0x7C);
    EXPECT_EQ(answer.Get8(19), 0);
    EXPECT_EQ(answer.GetBody(), "sound");
    EXPECT_EQ(m_client.Ask(ReadConfig(0x7C).Set8(24, 8).Set8(25, 4)).Get8(19), 1);

    EXPECT_EQ(m_client.Ask(WriteConfig(34, "two").Set8(17, 2)).Get8(8), 0);
    EXPECT_EQ(m_device.GetConfig(34, 2), "two");
    EXPECT_EQ(m_client.Ask(ReadConfig(34).Set8(17, 2)).GetBody(), "two");

    m_client.Ask(WriteConfig(13, "rest").Set8(20, 7));  // one of four leading bytes travels in the header
    EXPECT_EQ(m_device.GetConfig(13), "\x07\0\0\0rest"s);
    const CDeviceFrame split = m_client.Ask(ReadConfig(13));
    EXPECT_EQ(split.Get8(20), 7);
    EXPECT_EQ(split.GetBody(), "rest");
}

TEST_F(SimulatedDevice, AnswersQueriesFromTables) {
    LogIn();
    m_device.SetAnswer(0xA1, 1, CDeviceFrame().Set32(9, 5));
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0xA1).Set8(8, 1)).GetHeader(8, 5), "\x01\x05\0\0\0"s);
    m_device.SetAnswer(0xA6, 1, "accounts");
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0xA6).Set8(8, 1)).GetBody(), "accounts");
    m_device.SetAnswer(0x83, 2, "capacity");
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0x83).Set8(8, 1).Set8(9, 2)).GetBody(), "capacity");
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0x83).Set8(9, 3)).Get8(8), 1);

    m_client.Send(CDeviceFrame(0xC6, "Door&&&&Gate").SetHeader(8, "config"));  // isn't answered
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0xA8).Set8(8, 1)).GetBody(), "Door&&&&Gate");
    EXPECT_THAT(m_client.Ask(CDeviceFrame(0xA8)).GetBody(), SizeIs(96));
    EXPECT_THAT(m_device.GetChannelNames(), ElementsAre("Door", "", "Gate"));

    m_client.Ask(CDeviceFrame(0x24).Set8(8, 1).SetHeader(16, "\x19\x01\x02\x03\x04\x05"));
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0x24)).GetHeader(16, 6), "\x19\x01\x02\x03\x04\x05");
    m_client.Ask(CDeviceFrame(0x23).Set8(8, 3).Set8(12, 1));
    EXPECT_EQ(m_client.Ask(CDeviceFrame(0x23).Set8(8, 1)).Get8(12), 1);
}

TEST(SimulatedDeviceLog, ComesInPieces) {
    const std::string strLog(5000, 'L');
    for (const size_t nPiece : {2000, 3000}) {
        CSimulatedDevice device({.nLogPiece = nPiece});
        device.SetAnswer(0xA2, 4, strLog);
        CRawClient client(device.GetPort());
        client.Login(device.GetSettings());
        client.Send(CDeviceFrame(0xA2).Set8(9, 1).Set8(16, 4));
        std::string strReceived;
        while (strReceived.size() < strLog.size()) {
            const CDeviceFrame piece = client.Receive();
            EXPECT_EQ(piece.Get32(8), strLog.size());
            strReceived += piece.GetBody();
            if (piece.GetBody().size() > 2048 && strReceived.size() < strLog.size()) client.Send(CDeviceFrame(0xA2));
        }
        EXPECT_EQ(strReceived, strLog);
        EXPECT_EQ(device.CountRequests(0xA2), nPiece == 3000 ? 2U : 1U);
    }
}

TEST_F(SimulatedDevice, KeepsF5SettingsByNameChannelAndParameters) {
    LogIn();
    const auto read = [this](const std::string& strMore) {
        return m_client.Ask(F5Message(R"({"Request":{"Name":"RULES","OperateType":"GetConfig")" + strMore));
    };
    EXPECT_EQ(read("}}").Get8(12), 3);
    m_device.SetF5("RULES", R"({"n":0})");
    m_device.SetF5("RULES", R"({"n":2})", {{"Channel", 2}});
    m_device.SetF5("RULES", R"({"n":25})", {{"Channel", 2}, {"nRule", 5}});
    const std::pair<const char*, int> cases[] = {{"}}", 0},
                                                 {R"(,"Channel":1}})", 0},
                                                 {R"(,"Channel":2}})", 2},
                                                 {R"(,"Channel":2,"nRule":4}})", 2},
                                                 {R"(,"Channel":2,"nRule":5}})", 25},
                                                 {R"(,"Channel":2},"nRule":5})", 25}};
    for (const auto& [szRequest, nExpected] : cases)
        EXPECT_EQ(ReadJson(read(szRequest).GetBody()).View()["n"].Or(-1), nExpected) << szRequest;

    const CDeviceFrame written =
        m_client.Ask(F5Message(R"({"Request":{"Name":"RULES","OperateType":"SetConfig","Channel":1},"n":1})"));
    EXPECT_EQ(ReadJson(written.GetBody()).View()["Request"]["OperateType"].Or(""), "AckSetConfig");
    EXPECT_EQ(m_device.GetF5("RULES", {{"Channel", 1}}).ToText(), "{\"n\":1}\n");
    EXPECT_EQ(ReadJson(read(R"(,"Channel":1}})").GetBody()).View()["n"].Or(-1), 1);
}

TEST_F(SimulatedDevice, AnswersF6CallsInPiecesWithTails) {
    LogIn();
    const std::string strTail(70000, '\xFF');
    m_device.SetF6("HeatMap.getPicByTime", R"({"n":1})", strTail);
    CDeviceFrame piece = m_client.Call("HeatMap.getPicByTime");
    const uint32_t nJson = piece.Get32(16);
    EXPECT_EQ(piece.Get32(20), strTail.size());
    std::string strBody = piece.GetBody();
    for (uint8_t nIndex = 1; strBody.size() < nJson + strTail.size(); ++nIndex) {
        EXPECT_THAT(piece.GetBody(), SizeIs(32000));
        piece = m_client.Receive();
        EXPECT_EQ(piece.Get8(15), nIndex);
        strBody += piece.GetBody();
    }
    EXPECT_EQ(strBody.substr(nJson), strTail);
    const CJson reply = ReadJson(strBody.substr(0, nJson));
    EXPECT_EQ(reply.View()["id"].Or(0U), piece.Get32(8));
    EXPECT_EQ(reply.View()["params"]["n"].Or(0), 1);

    EXPECT_FALSE(ReadJson(Call(m_client, "no.suchMethod")).View()["result"].Or(true));
    Call(m_client, "configManager.setConfig", R"({"name":"Alarm","channel":1,"table":[5]})");
    EXPECT_EQ(m_device.GetF6Config("Alarm:1").ToText(), "[5]\n");
    const CJson table = ReadJson(Call(m_client, "configManager.getConfig", R"({"name":"Alarm","channel":1})"));
    EXPECT_EQ(table.View()["params"]["table"][0].Or(0), 5);
    EXPECT_FALSE(ReadJson(Call(m_client, "configManager.getConfig", R"({"name":"x"})")).View()["result"].Or(true));

    // A call in pieces is one request.
    const std::string strCall = R"({"method":"import","session":)" + std::to_string(m_client.m_nSession) + "}";
    m_client.SendBytes(F6Message(strCall, "tail", {.nId = 77, .nSession = m_client.m_nSession}, 20).Encode());
    const CDeviceRequest request = m_device.WaitFor("import");
    EXPECT_EQ(request.GetBody(), strCall);
    EXPECT_EQ(request.m_strTail, "tail");
    EXPECT_THAT(request.m_pieces, SizeIs((strCall.size() + 4 + 19) / 20));
    EXPECT_THAT(m_device.GetFaults(), IsEmpty());
}

TEST_F(SimulatedDevice, LetsATestAnswer) {
    LogIn();
    m_device.On({0xA4, 7}, [this](const CDeviceRequest& request) {
        CFrames answer = m_device.AnswerItself(request);
        answer[0].SetBody(answer[0].GetBody() + "!");
        answer.push_back(CDeviceFrame(0xB1));
        return answer;
    });
    EXPECT_EQ(m_client.Ask(AskForInfo(7)).GetBody(), m_device.GetSettings().strSerial + "!");
    EXPECT_EQ(m_client.Receive().GetCommand(), 0xB1);
    EXPECT_EQ(m_client.Ask(AskForInfo(8)).GetBody(), m_device.GetSettings().strSoftware);
    m_device.On({0xA4, 7}, nullptr);
    EXPECT_EQ(m_client.Ask(AskForInfo(7)).GetBody(), m_device.GetSettings().strSerial);

    m_device.On("magicBox.getDeviceType", F6Reply(R"({"result":false,"error":"errPwd"})"));
    EXPECT_EQ(ReadJson(Call(m_client, "magicBox.getDeviceType")).View()["error"].Or(""), "errPwd");
    m_device.On("WIFI", F5Reply("{}", 5, 6));
    EXPECT_EQ(m_client.Ask(F5Message(R"({"Request":{"Name":"WIFI"}})")).GetHeader(12, 2), "\x05\x06");
}

TEST_F(SimulatedDevice, RemembersWhatItWasAsked) {
    LogIn();
    std::thread asker([this] {
        for (uint8_t nType = 1; nType <= 3; ++nType)
            m_client.Ask(AskForInfo(nType));
    });
    EXPECT_EQ(m_device.WaitFor(0xA4, 3).Get8(8), 3);
    EXPECT_EQ(m_device.WaitFor({0xA4, 2}).Get8(8), 2);
    asker.join();
    EXPECT_EQ(m_device.CountRequests(), 5U);
    m_device.ForgetRequests();
    EXPECT_EQ(m_device.CountRequests(), 0U);
    m_client.Ask(AskForInfo(7));
    EXPECT_EQ(m_device.WaitFor(0xA4).Get8(8), 7);
}

TEST_F(SimulatedDevice, IsSilentLateOrTwiceWhenTold) {
    LogIn();
    const auto askBoth = [this] {
        m_client.Send(AskForInfo(7));
        return m_client.Ask(AskForInfo(8)).Get8(8);
    };
    m_device.Disturb({0xA4, 7}, {.nCopies = 0}, 1);
    EXPECT_EQ(askBoth(), 8);
    EXPECT_EQ(m_client.Ask(AskForInfo(7)).Get8(8), 7);  // the silence was for once

    m_device.Disturb({0xA4, 7}, {.delay = 100ms}, 1);
    EXPECT_EQ(askBoth(), 8);
    EXPECT_EQ(m_client.Receive().Get8(8), 7);

    m_device.Disturb({0xA4, 7}, {.nCopies = 2, .bHold = true}, 1);
    EXPECT_EQ(askBoth(), 8);
    m_device.ReleaseAnswers();
    EXPECT_EQ(m_client.Receive().Get8(8), 7);
    EXPECT_EQ(m_client.Receive().Get8(8), 7);
}

TEST_F(SimulatedDevice, SpoilsTheBytesOfAnAnswer) {
    LogIn();
    const std::string strAnswer = m_client.Ask(AskForInfo(7)).Encode();
    m_device.Disturb(0xA4, {.bSingleBytes = true}, 1);
    EXPECT_EQ(m_client.Ask(AskForInfo(7)).Encode(), strAnswer);

    m_device.Disturb(0xA4, {.bJoined = true}, 1);
    m_client.Send(AskForInfo(7));
    EXPECT_EQ(m_client.ReceiveBytes(33 + strAnswer.size() + 32).substr(33, strAnswer.size()), strAnswer);

    for (const int32_t nError : {3, -3, -1000}) {
        m_device.Disturb(0xA4, {.nLengthError = nError}, 1);
        m_client.Send(AskForInfo(7));
        CDeviceFrame expected;
        expected.Decode(strAnswer);
        expected.SetHeader(4, m_client.ReceiveBytes(strAnswer.size()).substr(4, 4));
        EXPECT_EQ(static_cast<int32_t>(expected.Get32(4)), static_cast<int32_t>(strAnswer.size()) - 32 + nError);
    }

    m_device.Disturb(0xA4, {.bodySize = 48}, 1);
    const std::string strFull = m_client.Ask(AskForInfo(7)).GetBody();
    EXPECT_EQ(strFull, m_device.GetSettings().strSerial + std::string(38, 'x'));

    m_device.Disturb(0xA4, {.dropAfter = 40}, 1);
    m_client.Send(AskForInfo(7));
    EXPECT_EQ(m_client.ReceiveBytes(40), strAnswer.substr(0, 40));
    EXPECT_TRUE(m_client.IsAtEnd());
}

TEST_F(SimulatedDevice, SpoilsTheContentOfJsonAnswers) {
    LogIn();
    m_device.SetF5("X", R"({"n":1,"s":"a","list":[{"b":true}]})");
    m_device.SetF6("x.get", R"({"n":1,"s":"a","list":[{"b":true}]})");
    const auto ask = [this](const CDisturbance& disturbance) {
        m_device.Disturb("X", disturbance, 1);
        m_device.Disturb("x.get", disturbance, 1);
        const std::string strF5 =
            m_client.Ask(F5Message(R"({"Request":{"Name":"X","OperateType":"GetConfig"}})")).GetBody();
        const CJson f5 = ReadJson(strF5);
        const CJson f6 = ReadJson(Call(m_client, "x.get"));
        EXPECT_EQ(f5.View()["Request"]["Name"].Or(""), "X");
        EXPECT_TRUE(f6.View()["id"].IsInteger());
        CJson settings;
        settings.Root() = f5.View();
        settings.Root().Remove("Request");
        EXPECT_EQ(settings.ToText(), f6.View()["params"].IsObject() ? f6.View()["params"].ToText() : settings.ToText());
        return settings.ToText();
    };
    EXPECT_EQ(ask({.bWrongTypes = true}), "{\"list\":[{\"b\":\"seven\"}],\"n\":\"seven\",\"s\":7}\n");
    EXPECT_EQ(ask({.nTextSize = 3}), "{\"list\":[{\"b\":true}],\"n\":1,\"s\":\"xxx\"}\n");
    EXPECT_EQ(ask({.bWrongLists = true}), "{\"list\":7,\"n\":1,\"s\":\"a\"}\n");

    m_device.Disturb("X", {.bodySize = 65536}, 1);
    const std::string strFull =
        m_client.Ask(F5Message(R"({"Request":{"Name":"X","OperateType":"GetConfig"}})")).GetBody();
    EXPECT_THAT(strFull, SizeIs(65536));
    EXPECT_EQ(ReadJson(strFull).View()["n"].Or(0), 1);

    m_device.Disturb(CAsked::Anything(), {.refusal = 5});
    EXPECT_EQ(m_client.Ask(F5Message(R"({"Request":{"Name":"X","OperateType":"GetConfig"}})")).Get8(12), 5);
    EXPECT_EQ(ReadJson(Call(m_client, "x.get")).View()["result"].Or(0), 5);
    EXPECT_EQ(m_client.Ask(WriteConfig(4, "x")).Get8(8), 5);
}

TEST_F(SimulatedDevice, GoesAwayAndComesBackAtTheSamePort) {
    LogIn();
    m_device.DropLinks();
    EXPECT_TRUE(m_client.IsAtEnd());
    CRawClient second(m_device.GetPort());
    second.Login(m_device.GetSettings());
    m_device.GoOffline();
    EXPECT_TRUE(second.IsAtEnd());
    EXPECT_THROW(CRawClient(m_device.GetPort()), std::runtime_error);
    m_device.GoOnline();
    CRawClient third(m_device.GetPort());
    EXPECT_EQ(third.Login(m_device.GetSettings()).Get8(8), 0);
    EXPECT_GT(third.m_nSession, second.m_nSession);
    m_device.WaitForLinks(CDeviceLink::kMain, 1);
}

TEST_F(SimulatedDevice, StreamsLiveViewsOnTheLinksOfTheirChannels) {
    LogIn();
    CRawClient media(m_device.GetPort());
    media.Claim(m_client.m_nSession, 1, 2);
    m_device.SetLiveStream({.nFrames = 300, .nBytes = 100000, .nPerSecond = 0});
    // Channel 1 has a link of its own, channel 3 comes on the main link; both send their second stream.
    const std::string strStreams(4, '\x01');
    m_client.Send(CDeviceFrame(0x11, strStreams).SetHeader(8, "\0\1\0\1"s));
    for (auto [pClient, nChannel] : {std::pair(&media, 1), std::pair(&m_client, 3)}) {
        for (uint32_t i = 0; i < 300; ++i) {
            const CDeviceFrame frame = pClient->Receive();
            ASSERT_EQ(frame.GetCommand(), 0xBC);
            ASSERT_EQ(frame.Get8(8), nChannel);
            ASSERT_EQ(frame.Get8(24), 5);
            ASSERT_EQ(CheckStreamBody(frame.GetBody()), i);
        }
    }
    std::string strSpoilt = MakeStreamBody(7, 100);
    EXPECT_EQ(CheckStreamBody(strSpoilt), 7U);
    strSpoilt[50] ^= 1;
    EXPECT_EQ(CheckStreamBody(strSpoilt), std::nullopt);

    m_device.SetLiveStream({.nPerSecond = 1000});
    m_client.Send(CDeviceFrame(0x11, strStreams).SetHeader(8, "\0\1\0\0"s));
    EXPECT_EQ(CheckStreamBody(media.Receive().GetBody()), 0U);
    EXPECT_EQ(CheckStreamBody(media.Receive().GetBody()), 1U);
    m_client.Send(CDeviceFrame(0x11, strStreams));
    m_client.Ask(AskForInfo(7));
    m_device.PushMedia(1, CDeviceFrame(0xEE));  // behind all that the stream has sent
    while (media.Receive().GetCommand() != 0xEE) {
    }
    m_device.PushMedia(1, CDeviceFrame(0xEE));
    EXPECT_EQ(media.Receive().GetCommand(), 0xEE);
}

TEST_F(SimulatedDevice, PlaysRecordingsBack) {
    LogIn();
    m_device.SetPlaybackStream({.nFrames = 5, .nBytes = 100, .nPerSecond = 0});
    m_client.Send(CDeviceFrame(0xC2).Set8(8, 3).Set8(26, 1));
    for (uint32_t i = 0; i < 5; ++i) {
        const CDeviceFrame frame = m_client.Receive();
        EXPECT_EQ(frame.GetCommand(), 0xBB);
        EXPECT_EQ(frame.Get8(8), 3);
        EXPECT_EQ(frame.Get8(26), 1);
        EXPECT_EQ(CheckStreamBody(frame.GetBody()), i);
    }
    const CDeviceFrame last = m_client.Receive();
    EXPECT_EQ(last.Get32(15), 18U);
    EXPECT_THAT(last.GetBody(), IsEmpty());

    m_device.SetPlaybackStream({.nPerSecond = 0});
    m_client.Send(CDeviceFrame(0xCB).Set8(8, 1));
    m_client.Receive();
    m_client.Send(CDeviceFrame(0xCC).Set8(8, 1));
    m_client.Send(AskForInfo(7));
    while (m_client.Receive().GetCommand() != 0xB4) {
    }
    EXPECT_EQ(m_client.Ask(AskForInfo(7)).GetCommand(), 0xB4);  // paused
    m_client.Send(CDeviceFrame(0xCC).Set8(1, 1).Set8(8, 1));
    EXPECT_EQ(m_client.Receive().GetCommand(), 0xBB);
    m_client.Send(CDeviceFrame(0xC9).Set8(8, 1));
    m_client.Send(AskForInfo(7));
    while (m_client.Receive().GetCommand() != 0xB4) {
    }
    EXPECT_EQ(m_client.Ask(AskForInfo(7)).GetCommand(), 0xB4);
}

TEST_F(SimulatedDevice, DialsInAndRegisters) {
    CFileDescriptor listener(socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_EQ(listen(listener.Get(), 5), 0);
    sockaddr_in address{};
    socklen_t nSize = sizeof(address);
    getsockname(listener.Get(), reinterpret_cast<sockaddr*>(&address), &nSize);
    const auto accept = [&listener] { return CRawClient(CFileDescriptor(::accept(listener.Get(), nullptr, nullptr))); };

    EXPECT_NE(m_device.Register(ntohs(address.sin_port)), 0);
    CRawClient main = accept();
    const std::string strFrame = main.ReceiveBytes(224);
    EXPECT_EQ(strFrame.substr(0, 12), "\xB4\0\0\x68\xC0\0\0\0\x07\x01\0\0"s);
    EXPECT_EQ(strFrame.substr(32, 10), "127.0.0.1\0"s);
    EXPECT_EQ(static_cast<uint8_t>(strFrame[48]) | static_cast<uint8_t>(strFrame[49]) << 8, m_device.GetPort());
    EXPECT_STREQ(strFrame.c_str() + 32 + 112, m_device.GetSettings().strSerial.c_str());

    // The login comes over the device's own connection, and it opens the media link for a live view itself.
    EXPECT_EQ(main.Login(m_device.GetSettings(), 2).Get8(8), 0);
    m_device.SetLiveStream({.nFrames = 1});
    main.Send(CDeviceFrame(0x11, std::string(4, '\0')).SetHeader(8, "\0\0\1"s));
    CRawClient media = accept();
    EXPECT_EQ(media.ReceiveBytes(224).substr(8, 4), "\x07\x02\x03\0"s);
    EXPECT_EQ(CheckStreamBody(media.Receive().GetBody()), 0U);
    EXPECT_NE(m_device.RegisterSub(ntohs(address.sin_port), 3), 0);
    EXPECT_EQ(accept().ReceiveBytes(224).substr(8, 4), "\x07\x03\0\0"s);
    EXPECT_THAT(m_device.GetFaults(), IsEmpty());
}

TEST_F(SimulatedDevice, ReportsWhatBreaksTheProtocol) {
    m_client.Send(AskForInfo(7));  // before the login: not answered
    LogIn();
    m_client.Send(CDeviceFrame(0xA3).Set8(16, 2));
    m_client.Send(F5Message("{"));
    m_client.SendBytes(F6Message("{}", "", {.nSession = 5}).Encode());
    EXPECT_EQ(m_client.Ask(AskForInfo(8).SetVersion(5)).Get8(8), 8);
    EXPECT_THAT(m_device.GetFaults(), ElementsAre("0xA4: a request before the login",
                                                  "0xA3: no \"config\" in the header", "0xF5: a body that is no JSON",
                                                  "0xF6: a session that isn't the login's", "0xA4: a wrong version"));
}

TEST(SimulatedDevices, AreCheap) {
    std::vector<std::unique_ptr<CSimulatedDevice>> devices;
    for (int i = 0; i < 20; ++i)
        devices.push_back(std::make_unique<CSimulatedDevice>());
    std::vector<std::unique_ptr<CRawClient>> clients;
    for (size_t i = 0; i < 500 + devices.size(); ++i) {
        CSimulatedDevice& device = *devices[i < 500 ? 0 : i - 500];
        clients.push_back(std::make_unique<CRawClient>(device.GetPort()));
        ASSERT_EQ(clients.back()->Login(device.GetSettings()).Get8(8), 0);
    }
    EXPECT_EQ(devices[0]->Push(CDeviceFrame(0xB1)), 501U);
    for (size_t i = 0; i < 501; ++i)
        ASSERT_EQ(clients[i]->Receive().GetCommand(), 0xB1);
}

// For the thread sanitizer.
TEST_F(SimulatedDevice, IsUsedFromManyThreadsAtOnce) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([this] {
            for (int n = 0; n < 50; ++n) {
                CRawClient client(m_device.GetPort());
                client.Login(m_device.GetSettings());
                client.Ask(AskForInfo(7));
                m_device.Push(CDeviceFrame(0xB1));
                m_device.SetConfig(4, "block", 0);
                m_device.Disturb({0xA4, 99}, {.delay = 1ms}, 1);
                client.Send(AskForInfo(99));
            }
        });
    }
    m_device.WaitFor({0xA4, 99}, 200);
    for (std::thread& thread : threads)
        thread.join();
    m_device.WaitForLinks(CDeviceLink::kMain, 0);
}
