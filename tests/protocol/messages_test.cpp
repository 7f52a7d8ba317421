#include <gtest/gtest.h>

#include <typeinfo>

#include "frames.h"
#include "protocol/alarm_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/login_messages.h"
#include "protocol/media_messages.h"
#include "protocol/playback_messages.h"
#include "protocol/query_messages.h"

namespace {

template <class T>
Bytes Encoded(const AX_OS::CRefPtr<T>& pdu) {
    const auto buffer = pdu->Encode();
    return buffer ? Bytes(buffer->GetBytes().begin(), buffer->GetBytes().end()) : Bytes();
}

AX_OS::CRefPtr<CDvripPDU> Receive(const Bytes& bytes) {
    CDvripBase frame;
    EXPECT_EQ(frame.Parse(bytes), 0u);
    return CDvripPDU::CreateFromFrame(std::move(frame));
}

template <class T>
AX_OS::CRefPtr<T> ReceiveAs(const Bytes& bytes) {
    CDvripBase frame;
    EXPECT_EQ(frame.Parse(bytes), 0u);
    return T::CreateReceived(std::move(frame));
}

// The members make the frame. The frame, read and packed again, is the same: what a member didn't take from it would
// be overwritten with its initial value.
template <class T, class Fill>
void Check(const std::string& strHeader, Fill fill) {
    SCOPED_TRACE(typeid(T).name());
    const Bytes expected = MakeFrame(T::kCommand, strHeader);
    const auto sent = T::Create();
    fill(*sent);
    EXPECT_EQ(Encoded(sent), expected);
    EXPECT_EQ(Encoded(ReceiveAs<T>(expected)), expected);
}

std::array<uint8_t, 20> States() {
    std::array<uint8_t, 20> states{};
    for (size_t i = 0; i < states.size(); ++i)
        states[i] = static_cast<uint8_t>(i + 1);
    return states;
}
const std::string kStates = "12:0102030405060708090A0B0C0D0E0F1011121314";

TEST(Messages, Login) {
    Check<CDvripLogin>("8:61646D696E 16:2A2A2A2A2A2A2A2A 24:0401 26:07 27:02 29:02 30:A1AA", [](auto& m) {
        m.m_strUserField = "admin";
        m.m_strPasswordField = "********";
        m.m_nByte26 = 7;
        m.m_nAuthForm = 2;
        m.m_nReverse = 2;
    });
    Check<CDvripLoginAck>("1:0102 8:030405060708 14:09 16:44332211 20:0A 21:3412 26:0B0C0D 30:EFBE", [](auto& m) {
        m.m_nByte1 = 1;
        m.m_nByte2 = 2;
        m.m_nResult = 3;
        m.m_nReason = 4;
        m.m_nChannelCount = 5;
        m.m_nByte11 = 6;
        m.m_nDeviceType = 7;
        m.m_nByte13 = 8;
        m.m_nByte14 = 9;
        m.m_nSessionId = 0x11223344;
        m.m_nSubLinks = 10;
        m.m_nLockTime = 0x1234;
        m.m_nMaxAttempts = 11;
        m.m_nFailedAttempts = 12;
        m.m_nByte28 = 13;
        m.m_nWord30 = 0xBEEF;
    });
    Check<CRelateLogin>("8:44332211 12:0105 17:06", [](auto& m) {
        m.m_nSessionId = 0x11223344;
        m.m_nLinkType = 1;
        m.m_nChannel = 5;
        m.m_nByte17 = 6;
    });
    Check<CRelateLoginAck>("8:44332211 12:050602", [](auto& m) {
        m.m_nSessionId = 0x11223344;
        m.m_nLinkType = 5;
        m.m_nChannel = 6;
        m.m_nResult = 2;
    });
    Check<CDevStatus>("8:0C", [](auto& m) { m.m_nType = 12; });
    Check<CDevStatusAck>("8:01", [](auto& m) { m.m_nType = 1; });
}

TEST(Messages, Alarm) {
    Check<CDevAlarmoutOnOff>("8:02 " + kStates, [](auto& m) {
        m.m_nType = 2;
        m.m_states = States();
    });
    Check<CDevAlarmoutOnOffAck>("8:01", [](auto& m) { m.m_nResult = 1; });
    Check<CDevAlarminOnOff>(kStates, [](auto& m) { m.m_states = States(); });
    Check<CDevAlarminOnOffAck>("8:01", [](auto& m) { m.m_nByte8 = 1; });
    Check<CAlarmDeploy>("8:03 " + kStates, [](auto& m) {
        m.m_nOperation = 3;
        m.m_states = States();
    });
    Check<CAlarmDeployAck>("8:0301 " + kStates, [](auto& m) {
        m.m_nOperation = 3;
        m.m_nResult = 1;
        m.m_states = States();
    });
    Check<CDevAlarmEvent>("8:02 12:9B010203 18:04 24:1000000020000000", [](auto& m) {
        m.m_nOperation = 2;
        m.m_nClass = 155;
        m.m_nClassParam = 1;
        m.m_nByte14 = 2;
        m.m_nByte15 = 3;
        m.m_nByte18 = 4;
        m.m_nWord1 = 0x10;
        m.m_nWord2 = 0x20;
    });
    Check<CDevAlarmEventAck>("8:01 12:A002 16:03", [](auto& m) {
        m.m_nByte8 = 1;
        m.m_nClass = 160;
        m.m_nByte13 = 2;
        m.m_nResult = 3;
    });
    Check<CIAlarmInfo>("8:01 9:44332211 13:02 15:12 16:03 17:88776655 21:0405 24:06", [](auto& m) {
        m.m_nKind = 1;
        m.m_nWord9 = 0x11223344;
        m.m_nSecondKey = 2;
        m.m_nSubType = 18;
        m.m_nByte16 = 3;
        m.m_nMessageId = 0x55667788;
        m.m_nFragmentCount = 4;
        m.m_nFragmentIndex = 5;
        m.m_nPicture = 6;
    });
    Check<CIAlarmInfoAck>("", [](auto&) {});
    Check<CIAlarmFile>("8:44332211 12:010203", [](auto& m) {
        m.m_nLength = 0x11223344;
        m.m_nFileKind = 1;
        m.m_nIndex = 2;
        m.m_nStep = 3;
    });
    Check<CIAlarmFileAck>("12:0102 16:03", [](auto& m) {
        m.m_nByte12 = 1;
        m.m_nByte13 = 2;
        m.m_nByte16 = 3;
    });
}

TEST(Messages, Query) {
    Check<CDevSystemInfo>("8:1F 12:FF 20:01", [](auto& m) {
        m.m_nType = 31;
        m.m_nByte12 = 255;
        m.m_nByte20 = 1;
    });
    Check<CDevSystemInfoAck>("8:0102 10:3412 12:0304 16:05 18:06 20:07", [](auto& m) {
        m.m_nType = 1;
        m.m_nByte9 = 2;
        m.m_nWord10 = 0x1234;
        m.m_nByte12 = 3;
        m.m_nByte13 = 4;
        m.m_nResult = 5;
        m.m_nByte18 = 6;
        m.m_nByte20 = 7;
    });
    Check<CDevDSPCapacity>("8:0102", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nType = 2;
    });
    Check<CDevDSPCapacityAck>("8:010203 15:04 16:44332211", [](auto& m) {
        m.m_nResult = 1;
        m.m_nByte9 = 2;
        m.m_nByte10 = 3;
        m.m_nByte15 = 4;
        m.m_nWord16 = 0x11223344;
    });
    Check<CDevProtocal>("8:0102", [](auto& m) {
        m.m_nType = 1;
        m.m_nParam = 2;
    });
    Check<CDevProtocalAck>("8:0102 10:44332211", [](auto& m) {
        m.m_nByte8 = 1;
        m.m_nByte9 = 2;
        m.m_nWord10 = 0x11223344;
    });
    Check<CDevQueryLog>("9:02 16:0301", [](auto& m) {
        m.m_nMode = 2;
        m.m_nType = 3;
        m.m_nXml = 1;
    });
    Check<CDevQueryLogAck>("8:44332211 12:01 16:02", [](auto& m) {
        m.m_nTotalLength = 0x11223344;
        m.m_nByte12 = 1;
        m.m_nByte16 = 2;
    });
    Check<CDevQueryRecord>("8:FF 9:E80703050607 15:08 16:07 19:02 20:E90704060708 26:09 27:0A", [](auto& m) {
        m.m_nChannel = 255;
        m.m_start = {2024, 3, 5, 6, 7, 8};
        m.m_nType = 7;
        m.m_nStream = 2;
        m.m_end = {2025, 4, 6, 7, 8, 9};
        m.m_nByte27 = 10;
        m.m_nParam1 = m.m_nParam2 = 99;  // of the other form
    });
    Check<CDevQueryRecord>("8:01 9:44332211 16:07 18:01 20:88776655 27:0A", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nType = 7;
        m.m_nForm = 1;
        m.m_nParam1 = 0x11223344;
        m.m_nParam2 = 0x55667788;
        m.m_nByte27 = 10;
        m.m_start = m.m_end = {2024, 3, 5, 6, 7, 8};  // of the other form
        m.m_nStream = 2;
    });
    Check<CDevQueryRecordAck>("16:0102", [](auto& m) {
        m.m_nByte16 = 1;
        m.m_nByte17 = 2;
    });
    Check<CDevAccount>("8:09", [](auto& m) { m.m_nOperation = 9; });
    Check<CDevAccountAck>("8:09 12:03", [](auto& m) {
        m.m_nByte8 = 9;
        m.m_nResult = 3;
    });
    Check<CDevChannelName>("8:02", [](auto& m) { m.m_nType = 2; });
    Check<CDevChannelNameAck>("8:02", [](auto& m) { m.m_nType = 2; });
}

TEST(Messages, Media) {
    Check<CRealPlayAck>("16:03", [](auto& m) { m.m_nResult = 3; });
    Check<CRealMedia>("8:01 9:44332211 16:02 19:03 24:07 25:3412 28:04 30:7856", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nWord9 = 0x11223344;
        m.m_nByte16 = 2;
        m.m_nByte19 = 3;
        m.m_nStreamType = 7;
        m.m_nFragmentId = 0x1234;
        m.m_nByte28 = 4;
        m.m_nWord30 = 0x5678;
    });
    Check<CSetIFrame>("8:0105", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nStreamType = 5;
    });
    Check<CSetIFrameAck>("8:01", [](auto& m) { m.m_nResult = 1; });
    Check<CTalkData>("8:02 12:0304 17:05", [](auto& m) {
        m.m_nOperation = 2;
        m.m_nChannel = 3;
        m.m_nTalkValue = 4;
        m.m_nByte17 = 5;
    });
    Check<CTalkDataAck>("8:03", [](auto& m) { m.m_nChannel = 3; });
    Check<CTalkPlay>("8:03 12:01", [](auto& m) {
        m.m_nChannel = 3;
        m.m_nStart = 1;
    });
    Check<CTalkPlayAck>("8:01 12:03", [](auto& m) {
        m.m_nResult = 1;
        m.m_nChannel = 3;
    });
}

TEST(Messages, Playback) {
    const auto fillStart = [](auto& m) {
        m.m_nChannel = 1;
        m.m_start = {2024, 3, 5, 6, 7, 8};
        m.m_nFileByte = 2;
        m.m_nFileWord = 0x11223344;
        m.m_nPlayMode = 3;
        m.m_nFileByte2 = 4;
        m.m_nSlot = 5;
        m.m_nByTime = 1;
        m.m_nEndTime = PackDateTime({2024, 3, 5, 7, 0, 0});
    };
    const std::string strStart = "8:01 9:E80703050607 15:08 16:02 17:44332211 21:0304 26:0501 28:0070CA60";
    Check<CDevPlayback>(strStart, fillStart);
    Check<CDevRecordVideo>(strStart, fillStart);
    Check<CPlaybackData>("1:01 8:02 15:12000000 26:03", [](auto& m) {
        m.m_nByte1 = 1;
        m.m_nChannel = 2;
        m.m_nStatus = 18;
        m.m_nSlot = 3;
    });
    Check<CDevStopPlayback>("8:01 26:02", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nSlot = 2;
    });
    Check<CDevPausePlayback>("1:01 8:02 26:03", [](auto& m) {
        m.m_nResume = 1;
        m.m_nChannel = 2;
        m.m_nSlot = 3;
    });
    Check<CRecordTimeControl>("8:01 9:3C000000 16:FFFFFFFF 26:02", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nSeconds = 60;
        m.m_nPosition = -1;
        m.m_nSlot = 2;
    });
    Check<CIDVRDownload>("8:4433221188776655 16:0201", [](auto& m) {
        m.m_nWord1 = 0x11223344;
        m.m_nWord2 = 0x55667788;
        m.m_nFileKind = 2;
        m.m_nStop = 1;
    });
    Check<CIDVRDownloadAck>("8:44332211 12:01 13:88776655 17:020304 21:05 31:06", [](auto& m) {
        m.m_nTotal = 0x11223344;
        m.m_nByte12 = 1;
        m.m_nWord13 = 0x55667788;
        m.m_nByte17 = 2;
        m.m_nFileKind = 3;
        m.m_nChannel = 4;
        m.m_nState = 5;
        m.m_nByte31 = 6;
    });
}

TEST(Messages, Configuration) {
    const std::string strConfig = "8:636F6E666967 ";
    Check<CDevConfigInfo>(strConfig + "16:010203 24:0405", [](auto& m) {
        m.m_nType = 1;
        m.m_nByte17 = 2;
        m.m_nByte18 = 3;
        m.m_nByte24 = 4;
        m.m_nByte25 = 5;
    });
    Check<CDevConfigInfoAck>("16:01020304 24:05", [](auto& m) {
        m.m_nType = 1;
        m.m_nByte17 = 2;
        m.m_nByte18 = 3;
        m.m_nResult = 4;
        m.m_nByte24 = 5;
    });
    Check<CDevConfigSet>(strConfig + "16:010203 20:04 24:0506", [](auto& m) {
        m.m_nType = 1;
        m.m_nByte17 = 2;
        m.m_nByte18 = 3;
        m.m_nByte20 = 4;
        m.m_nByte24 = 5;
        m.m_nByte25 = 6;
    });
    Check<CDevConfigSetAck>("8:0102 16:030405 24:06", [](auto& m) {
        m.m_nResult = 1;
        m.m_nByte9 = 2;
        m.m_nByte16 = 3;
        m.m_nByte17 = 4;
        m.m_nByte18 = 5;
        m.m_nByte24 = 6;
    });
    Check<CSetChannelName>(strConfig, [](auto&) {});
    Check<CImExDevConfig>("8:0102030405", [](auto& m) {
        m.m_nOperation = 1;
        m.m_nFileKind = 2;
        m.m_nStep = 3;
        m.m_nData = 4;
        m.m_nByte12 = 5;
    });
    Check<CImExDevConfigAck>("8:01 10:02 12:03", [](auto& m) {
        m.m_nOperation = 1;
        m.m_nState = 2;
        m.m_nRefused = 3;
    });
    Check<CJsonF5Config>("12:44332211", [](auto& m) { m.m_nWord12 = 0x11223344; });
    Check<CJsonF5ConfigAck>("8:44332211 12:0506", [](auto& m) {
        m.m_nWord8 = 0x11223344;
        m.m_nResult = 5;
        m.m_nSecondResult = 6;
    });
    Check<CF6Protocol>("8:01000011 15:02 16:030000220400003305000044", [](auto& m) {
        m.m_nRequestId = 0x11000001;
        m.m_nPiece = 2;
        m.m_nJsonLength = 0x22000003;
        m.m_nTailLength = 0x33000004;
        m.m_nSessionId = 0x44000005;
    });
    Check<CF6ProtocolAck>("8:01000011 12:0607 15:02 16:03000022040000330500004408000055", [](auto& m) {
        m.m_nRequestId = 0x11000001;
        m.m_nStatus = 6;
        m.m_nByte13 = 7;
        m.m_nPiece = 2;
        m.m_nJsonLength = 0x22000003;
        m.m_nTailLength = 0x33000004;
        m.m_nSessionId = 0x44000005;
        m.m_nWord28 = 0x55000008;
    });
    Check<CGeneralInfoAck>("8:44332211 12:05", [](auto& m) {
        m.m_nWord8 = 0x11223344;
        m.m_nByte12 = 5;
    });
}

TEST(Messages, Control) {
    Check<CDevPTZControl>("8:0102030405 16:06 20:070000110800002209000033", [](auto& m) {
        m.m_nStop = 1;
        m.m_nChannel = 2;
        m.m_nCommand = 3;
        m.m_nParam1 = 4;
        m.m_nParam2 = 5;
        m.m_nParam3 = 6;
        m.m_nWideParam1 = 0x11000007;
        m.m_nWideParam2 = 0x22000008;
        m.m_nWideParam3 = 0x33000009;
    });
    Check<CDevControl>("8:01 12:02 16:03", [](auto& m) {
        m.m_nType = 1;
        m.m_nParam1 = 2;
        m.m_nParam2 = 3;
    });
    Check<CDevControlAck>("8:01 12:02 14:03 16:04", [](auto& m) {
        m.m_nType = 1;
        m.m_nResult = 2;
        m.m_nByte14 = 3;
        m.m_nByte16 = 4;
    });
    Check<CDevDealInfo>("8:01 12:02 16:03 20:04 24:05", [](auto& m) { m.m_params = {1, 2, 3, 4, 5}; });
    Check<CDevDealInfoAck>("8:01 12:02", [](auto& m) {
        m.m_nByte8 = 1;
        m.m_nByte12 = 2;
    });
    Check<CNVRSearch>("8:0203", [](auto& m) {
        m.m_nOperation = 2;
        m.m_nParam = 3;
    });
    Check<CIPCOperate>("8:0203", [](auto& m) {
        m.m_nOperation = 2;
        m.m_nParam = 3;
    });
    Check<CIPCOperateAck>("16:44332211", [](auto& m) { m.m_nResult = 0x11223344; });
    Check<CTimeManage>("8:01 16:180305060708", [](auto& m) {
        m.m_nSet = 1;
        m.m_time = {2024, 3, 5, 6, 7, 8};
    });
    Check<CTimeManage>("", [](auto&) {});
    Check<CTimeManageAck>("8:0102 16:180305060708", [](auto& m) {
        m.m_nByte8 = 1;
        m.m_nResult = 2;
        m.m_time = {2024, 3, 5, 6, 7, 8};
    });
    Check<CRecordControl>("8:0102 23:03", [](auto& m) {
        m.m_control[0] = 1;
        m.m_control[1] = 2;
        m.m_control[15] = 3;
    });
    Check<CNetKeyControl>("16:9001020304 22:05", [](auto& m) {
        m.m_nByte17 = 1;
        m.m_nKey = 2;
        m.m_nByte19 = 3;
        m.m_nByte20 = 4;
        m.m_nByte22 = 5;
    });
    Check<CInfoRefresh>("8:01 16:0203", [](auto& m) {
        m.m_nChannel = 1;
        m.m_nByte16 = 2;
        m.m_nByte17 = 3;
    });
    Check<CInfoRefreshAck>("8:0102 16:0304", [](auto& m) {
        m.m_nByte8 = 1;
        m.m_nResult = 2;
        m.m_nByte16 = 3;
        m.m_nByte17 = 4;
    });
    Check<CDevSerial>("8:01020304050607", [](auto& m) {
        m.m_nPort = 1;
        m.m_nOperation = 2;
        m.m_params = {3, 4, 5, 6};
        m.m_nEnable = 7;
    });
    Check<CDevSerialAck>("8:010203", [](auto& m) {
        m.m_nPort = 1;
        m.m_nOperation = 2;
        m.m_nResult = 3;
    });
    const auto fillTunnel = [](auto& m) {
        m.m_nOperation = 1;
        m.m_nTunnelId = 0x11223344;
        m.m_nKind = 2;
        m.m_nByte17 = 3;
        m.m_nByte20 = 4;
    };
    Check<CTunnelProto>("8:01 9:44332211 16:0203 20:04", fillTunnel);
    Check<CTunnelProtoAck>("8:01 9:44332211 16:0203 20:04", fillTunnel);
    Check<CDDNSRequest>("8:3201", [](auto& m) {
        m.m_nKind = 50;
        m.m_nByte9 = 1;
    });
    Check<CDDNSRequestAck>("8:01 12:02", [](auto& m) {
        m.m_nByte8 = 1;
        m.m_nResult = 2;
    });
    Check<CDevUpgrage>("8:01 10:7374617274 16:44332211 20:02 24:01 28:E8030000", [](auto& m) {
        m.m_nValue1 = 1;
        m.m_strStep = "start";
        m.m_nChecksum = 0x11223344;
        m.m_nValue2 = 2;
        m.m_nStep = CDevUpgrage::kStart;
        m.m_nFileSize = 1000;
    });
    Check<CDevUpgrage>("9:07 10:44332211 24:03", [](auto& m) {
        m.m_nBlockCount = 7;
        m.m_nStep = CDevUpgrage::kData;
        m.m_nBlockIndex = 0x11223344;
    });
    Check<CDevUpgrageAck>("9:6572726F7221 24:020304", [](auto& m) {
        m.m_strText = "error!";
        m.m_nState = 2;
        m.m_nByte25 = 3;
        m.m_nPosition = 4;
    });
}

TEST(Messages, LoginTextAndCommand) {
    const auto login = CDvripLogin::Create(0, 3);
    login->m_strLoginText = "administrator&&secret";
    login->m_nLoginCommand = 0xE6;
    Bytes expected = MakeFrame(0xE6, "24:0401 30:A1AA", ToBytes("administrator&&secret"));
    expected[3] = 0x38;
    EXPECT_EQ(Encoded(login), expected);

    expected[0] = 0xD2;
    EXPECT_EQ(Receive(expected).Cast<CDvripLogin>()->m_strLoginText, "administrator&&secret");
}

TEST(Messages, LoginAnswerWithFullTexts) {
    const std::string strModel(64, 'm');
    const std::string strSerial(48, 's');
    const auto full = Receive(MakeFrame(0xB0, "31:08", ToBytes(strModel + strSerial + "rest"))).Cast<CDvripLoginAck>();
    EXPECT_EQ(full->m_strModel, strModel);
    EXPECT_EQ(full->m_strSerial, strSerial);
    EXPECT_TRUE(full->HasFlag31());
    const auto brief = Receive(MakeFrame(0xB0, "30:FFF7", ToBytes("model"))).Cast<CDvripLoginAck>();
    EXPECT_EQ(brief->m_strModel, "model");
    EXPECT_EQ(brief->m_strSerial, "");
    EXPECT_FALSE(brief->HasFlag31());
}

TEST(Messages, StatusFlags) {
    // Inputs 0 and 2; group 1 unknown; the last bits of all the others.
    const auto status =
        Receive(MakeFrame(0xB1, "8:01 9:05000000 13:01 16:FFFFFFFF 20:00000080 24:00000080 28:80 29:0180"))
            .Cast<CDevStatusAck>();
    std::array<uint8_t, 152> expected{};
    expected[0] = expected[2] = 1;
    std::fill_n(expected.begin() + 32, 32, CDevStatusAck::kUnknown);
    expected[95] = expected[127] = expected[135] = expected[136] = expected[151] = 1;
    EXPECT_EQ(status->m_flags, expected);

    const auto unknown = Receive(MakeFrame(0xB1, "13:16")).Cast<CDevStatusAck>();
    expected.fill(0);
    std::fill_n(expected.begin() + 64, 72, CDevStatusAck::kUnknown);
    EXPECT_EQ(unknown->m_flags, expected);
}

TEST(Messages, LiveViewOfManyChannels) {
    const auto request = CRealPlay::Create();
    request->m_nChannelCount = 17;
    for (size_t i = 0; i < 17; ++i) {
        request->m_channelCodes[i] = static_cast<uint8_t>(i % 4);
        request->m_channelBytes[i] = static_cast<uint8_t>(i + 1);
    }
    request->m_channelCodes[16] = 3;
    request->m_nPictureCount = 1;
    request->m_nPictureIndex = 2;
    request->m_nTransport = 3;
    request->m_nByte27 = 4;
    request->m_nMode = 5;
    request->m_nWord30 = 0x1234;
    const Bytes expected = MakeFrame(0x11, "8:0C010203000102030001020300010203 24:0102030405 30:3412",
                                     FromHex("0102030405060708090A0B0C0D0E0F1011"));
    EXPECT_EQ(Encoded(request), expected);

    const auto read = ReceiveAs<CRealPlay>(expected);
    EXPECT_EQ(read->m_nChannelCount, 17);
    EXPECT_EQ(read->m_channelCodes, request->m_channelCodes);
    EXPECT_EQ(read->m_channelBytes, request->m_channelBytes);
    EXPECT_EQ(Encoded(read), expected);

    const auto tooLong = ReceiveAs<CRealPlay>(MakeFrame(0x11, "", Bytes(100, 7)));
    EXPECT_EQ(tooLong->m_channelBytes.back(), 7);
}

TEST(Messages, SnapshotCarriesItsRecordOnly) {
    const auto request = CRealPlay::Create();
    request->m_nMode = CRealPlay::kSnapshot;
    request->m_nNoExtension = 1;
    request->m_nChannelCount = 65;
    const Bytes record(40, 9);
    EXPECT_TRUE(request->WriteBytes(0, record));
    const Bytes expected = MakeFrame(0x11, "8:02020202020202020202020202020202 28:0A", record);
    EXPECT_EQ(Encoded(request), expected);
    EXPECT_EQ(request->m_nChannelCount, 0);
}

TEST(Messages, ConfigurationTargets) {
    const struct {
        int32_t nType;
        uint32_t nIndex;
        std::string strRead;
        std::string strWrite;
    } kCases[] = {
        {250, 3, "16:7C 24:0803", "16:7C 24:0803"},
        {243, 3, "16:7C 24:0103", "16:7C 24:0103"},
        {260, 3, "16:7C 24:1203", "16:7C 24:1203"},
        {242, 3, "16:F2", "16:F2"},
        {125, 0x050003, "16:7D 24:0503", "16:7D 24:0503"},
        {0, 3, "24:03", "24:03"},
        {134, 3, "16:86 24:03", "16:86 24:03"},
        {190, 3, "16:BE03", "16:BE03"},
        {30, 3, "16:1E0003", "16:1E0003"},
        {9, 3, "16:09", "16:0903"},
        {2, 3, "16:02", "16:02"},
    };
    for (const auto& [nType, nIndex, strRead, strWrite] : kCases) {
        SCOPED_TRACE(nType);
        const auto read = CDevConfigInfo::Create();
        read->SetTarget(nType, nIndex);
        EXPECT_EQ(Encoded(read), MakeFrame(0xA3, "8:636F6E666967 " + strRead));
        const auto write = CDevConfigSet::Create();
        write->SetTarget(nType, nIndex);
        EXPECT_EQ(Encoded(write), MakeFrame(0xC1, "8:636F6E666967 " + strWrite));
    }
}

TEST(Messages, DirectDelivery) {
    const auto isDirect = [](const Bytes& frame) {
        const auto pdu = Receive(frame);
        return pdu && pdu->IsDirect();
    };
    EXPECT_TRUE(isDirect(MakeFrame(0xEE)));
    EXPECT_FALSE(isDirect(MakeFrame(0xEE, "24:01")));
    EXPECT_FALSE(CIAlarmInfo::Create()->IsDirect());
    for (const uint8_t nCommand : {0xBC, 0xBB, 0xD3, 0x1D})
        EXPECT_TRUE(isDirect(MakeFrame(nCommand)));
    EXPECT_TRUE(CRealMedia::Create()->IsDirect());
    EXPECT_FALSE(CRealMedia::Create()->IsStream());
    EXPECT_TRUE(CPlaybackData::Create()->IsStream());
    EXPECT_TRUE(CTalkData::Create()->IsDirect());
    EXPECT_FALSE(isDirect(MakeFrame(0xB1)));
}

TEST(Messages, EndOfAPlayedFile) {
    const auto isEnd = [](const Bytes& frame) { return Receive(frame).Cast<CPlaybackData>()->IsEnd(); };
    EXPECT_FALSE(isEnd(MakeFrame(0xBB, "", Bytes(10))));
    EXPECT_TRUE(isEnd(MakeFrame(0xBB, "15:12", Bytes(10))));
    EXPECT_TRUE(isEnd(MakeFrame(0xBB, "15:15", Bytes(10))));
    EXPECT_TRUE(isEnd(MakeFrame(0xBB)));
}

// Which class a device's frame becomes, and which class answers a request.
TEST(Messages, ClassesOfReceivedFrames) {
    const std::map<uint8_t, const std::type_info*> kClasses = {
        {0x12, &typeid(CDevPTZControl)},      {0x61, &typeid(CDevDealInfo)},
        {0xA1, &typeid(CDevStatus)},          {0xA2, &typeid(CDevQueryLog)},
        {0xA3, &typeid(CDevConfigInfo)},      {0xA4, &typeid(CDevSystemInfo)},
        {0xA5, &typeid(CDevQueryRecord)},     {0xA6, &typeid(CDevAccount)},
        {0xBB, &typeid(CPlaybackData)},       {0xBC, &typeid(CRealMedia)},
        {0xC2, &typeid(CDevPlayback)},        {0xC9, &typeid(CDevStopPlayback)},
        {0xCA, &typeid(CRecordTimeControl)},  {0xCB, &typeid(CDevRecordVideo)},
        {0xCC, &typeid(CDevPausePlayback)},   {0xCD, &typeid(CDevProtocal)},
        {0xD2, &typeid(CDvripLogin)},         {0xEE, &typeid(CIAlarmInfo)},
        {0x1A, &typeid(CDevAlarminOnOffAck)}, {0x1B, &typeid(CDevAlarmoutOnOffAck)},
        {0x1D, &typeid(CTalkDataAck)},        {0x20, &typeid(CDevSerialAck)},
        {0x24, &typeid(CTimeManageAck)},      {0x31, &typeid(CInfoRefreshAck)},
        {0x44, &typeid(CTunnelProtoAck)},     {0x60, &typeid(CDevControlAck)},
        {0x64, &typeid(CGeneralInfoAck)},     {0x69, &typeid(CDevAlarmEventAck)},
        {0x80, &typeid(CSetIFrameAck)},       {0x82, &typeid(CDDNSRequestAck)},
        {0x83, &typeid(CDevDSPCapacityAck)},  {0x90, &typeid(CNVRSearchAck)},
        {0x91, &typeid(CIPCOperateAck)},      {0x99, &typeid(CNetKeyControlAck)},
        {0xB0, &typeid(CDvripLoginAck)},      {0xB1, &typeid(CDevStatusAck)},
        {0xB2, &typeid(CDevQueryLogAck)},     {0xB3, &typeid(CDevConfigInfoAck)},
        {0xB4, &typeid(CDevSystemInfoAck)},   {0xB5, &typeid(CDevAccountAck)},
        {0xB6, &typeid(CDevQueryRecordAck)},  {0xB8, &typeid(CDevChannelNameAck)},
        {0xBA, &typeid(CDevUpgrageAck)},      {0xC0, &typeid(CTalkPlayAck)},
        {0xC1, &typeid(CDevConfigSetAck)},    {0xD3, &typeid(CIDVRDownloadAck)},
        {0xE3, &typeid(CAlarmDeployAck)},     {0xE4, &typeid(CDevProtocalAck)},
        {0xF1, &typeid(CRelateLoginAck)},     {0xF2, &typeid(CIAlarmFileAck)},
        {0xF3, &typeid(CImExDevConfigAck)},   {0xF5, &typeid(CJsonF5ConfigAck)},
        {0xF6, &typeid(CF6ProtocolAck)},
    };
    for (int i = 0; i < 256; ++i) {
        const auto nCommand = static_cast<uint8_t>(i);
        SCOPED_TRACE(i);
        const auto pdu = Receive(MakeFrame(nCommand));
        const auto it = kClasses.find(nCommand);
        ASSERT_EQ(!pdu.IsNull(), it != kClasses.end());
        if (!pdu) continue;
        const CDvripPDU& message = *pdu;
        EXPECT_EQ(typeid(message), *it->second);
        EXPECT_EQ(pdu->GetCmdId(), std::to_string(i));
        EXPECT_EQ(pdu->GetPduKind(), pdu.Cast<IDvripRequst>() ? 1 : 0);
    }
}

template <class Request, class Reply>
void CheckReply(uint8_t nRequest, uint8_t nReply) {
    SCOPED_TRACE(typeid(Request).name());
    const auto request = Request::Create();
    EXPECT_EQ(request->GetCommand(), nRequest);
    EXPECT_EQ(request->GetPduKind(), 1);
    const auto reply = request->CreateAck(-2);
    ASSERT_TRUE(reply.template Cast<Reply>());
    EXPECT_EQ(reply->GetCommand(), nReply);
    EXPECT_EQ(reply->GetPduKind(), 0);
    EXPECT_EQ(reply->GetSubId(), "-2");
}

TEST(Messages, RepliesToRequests) {
    CheckReply<CRealPlay, CRealPlayAck>(0x11, 0x11);
    CheckReply<CDevPTZControl, CDevPTZControlAck>(0x12, 0x12);
    CheckReply<CDevAlarminOnOff, CDevAlarminOnOffAck>(0x1A, 0x1A);
    CheckReply<CDevAlarmoutOnOff, CDevAlarmoutOnOffAck>(0x1B, 0x1B);
    CheckReply<CTalkData, CTalkDataAck>(0x1D, 0x1D);
    CheckReply<CDevSerial, CDevSerialAck>(0x20, 0x20);
    CheckReply<CAlarmDeploy, CAlarmDeployAck>(0x23, 0xE3);
    CheckReply<CTimeManage, CTimeManageAck>(0x24, 0x24);
    CheckReply<CInfoRefresh, CInfoRefreshAck>(0x31, 0x31);
    CheckReply<CTunnelProto, CTunnelProtoAck>(0x44, 0x44);
    CheckReply<CDevControl, CDevControlAck>(0x60, 0x60);
    CheckReply<CDevDealInfo, CDevDealInfoAck>(0x61, 0x61);
    CheckReply<CDevAlarmEvent, CDevAlarmEventAck>(0x68, 0x69);
    CheckReply<CSetIFrame, CSetIFrameAck>(0x80, 0x80);
    CheckReply<CDDNSRequest, CDDNSRequestAck>(0x81, 0x82);
    CheckReply<CDevDSPCapacity, CDevDSPCapacityAck>(0x83, 0x83);
    CheckReply<CNVRSearch, CNVRSearchAck>(0x90, 0x90);
    CheckReply<CIPCOperate, CIPCOperateAck>(0x91, 0x91);
    CheckReply<CNetKeyControl, CNetKeyControlAck>(0x99, 0x99);
    CheckReply<CDevStatus, CDevStatusAck>(0xA1, 0xB1);
    CheckReply<CDevQueryLog, CDevQueryLogAck>(0xA2, 0xB2);
    CheckReply<CDevConfigInfo, CDevConfigInfoAck>(0xA3, 0xB3);
    CheckReply<CDevSystemInfo, CDevSystemInfoAck>(0xA4, 0xB4);
    CheckReply<CDevQueryRecord, CDevQueryRecordAck>(0xA5, 0xB6);
    CheckReply<CDevAccount, CDevAccountAck>(0xA6, 0xB5);
    CheckReply<CDevChannelName, CDevChannelNameAck>(0xA8, 0xB8);
    CheckReply<CTalkPlay, CTalkPlayAck>(0xC0, 0xC0);
    CheckReply<CDevConfigSet, CDevConfigSetAck>(0xC1, 0xC1);
    CheckReply<CDevPlayback, CDevPlaybackAck>(0xC2, 0xC2);
    CheckReply<CRecordControl, CRecordControlAck>(0xC5, 0xC5);
    CheckReply<CSetChannelName, CSetChannelNameAck>(0xC6, 0xC6);
    CheckReply<CDevUpgrage, CDevUpgrageAck>(0xC7, 0xBA);
    CheckReply<CDevStopPlayback, CDevStopPlaybackAck>(0xC9, 0xC9);
    CheckReply<CRecordTimeControl, CRecordTimeControlAck>(0xCA, 0xCA);
    CheckReply<CDevRecordVideo, CDevRecordVideoAck>(0xCB, 0xCB);
    CheckReply<CDevPausePlayback, CDevPausePlaybackAck>(0xCC, 0xCC);
    CheckReply<CDevProtocal, CDevProtocalAck>(0xCD, 0xE4);
    CheckReply<CDvripLogin, CDvripLoginAck>(0xD2, 0xB0);
    CheckReply<CIDVRDownload, CIDVRDownloadAck>(0xD3, 0xD3);
    CheckReply<CIAlarmInfo, CIAlarmInfoAck>(0xEE, 0xEE);
    CheckReply<CRelateLogin, CRelateLoginAck>(0xF1, 0xF1);
    CheckReply<CIAlarmFile, CIAlarmFileAck>(0xF2, 0xF2);
    CheckReply<CImExDevConfig, CImExDevConfigAck>(0xF3, 0xF3);
    CheckReply<CJsonF5Config, CJsonF5ConfigAck>(0xF5, 0xF5);
    CheckReply<CF6Protocol, CF6ProtocolAck>(0xF6, 0xF6);
    EXPECT_FALSE(CPlaybackData::Create()->CreateAck(0));
    EXPECT_FALSE(CRealMedia::Create()->CreateAck(0));

    const auto reply = CJsonF5Config::Create()->CreateAck(R"({"Request":{"OperateType":"AckGetConfig"}})", 0);
    EXPECT_EQ(reply->GetOperateType(), "GetConfig");
    EXPECT_EQ(reply->GetExtBuffer().size(), 42u);
}

}  // namespace
