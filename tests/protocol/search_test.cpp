#include <gtest/gtest.h>

#include "frames.h"
#include "protocol/search_messages.h"

namespace {

template <class T>
Bytes Encoded(const AX_OS::CRefPtr<T>& pdu) {
    const auto buffer = pdu->Encode();
    return Bytes(buffer->GetBytes().begin(), buffer->GetBytes().end());
}

// A frame with an extra part behind its data.
Bytes SearchFrame(uint8_t nCommand, const std::string& strHeader, std::string_view strData, std::string_view strExtra) {
    Bytes frame = MakeFrame(nCommand, strHeader, ToBytes(strData));
    frame[2] = static_cast<uint8_t>(strExtra.size());
    frame.insert(frame.end(), strExtra.begin(), strExtra.end());
    return frame;
}

AX_OS::CRefPtr<CSearchPDU> Receive(const Bytes& bytes) {
    CSearchBase frame;
    EXPECT_EQ(frame.Parse(bytes), 0u);
    return CSearchPDU::CreateFromFrame(std::move(frame));
}

std::string AsText(std::span<const uint8_t> bytes) {
    return std::string(bytes.begin(), bytes.end());
}

TEST(Search, AsksForDevices) {
    const auto request = CSearchDevice::Create();
    request->m_nValueA = 1;
    request->m_nValueB = 2;
    EXPECT_EQ(request->GetProtocolType(), "kosearch");
    EXPECT_EQ(Encoded(request), MakeFrame(0xA3, "1:01 16:02"));
    request->m_nValueA = 0;
    EXPECT_EQ(Encoded(request), MakeFrame(0xA3, "1:01 16:02"));
    EXPECT_EQ(Receive(MakeFrame(0xA3, "1:01 16:02")).Cast<CSearchDevice>()->m_nValueB, 2);
}

TEST(Search, ReadsBothPartsOfAnAnswer) {
    const Bytes frame = SearchFrame(0xB3, "8:01 16:02 20:03", "the settings", "the texts");
    const auto answer = Receive(frame).Cast<CSearchDeviceAck>();
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->m_nExtraLength, 9);
    EXPECT_EQ(answer->m_nDeviceType, 1);
    EXPECT_EQ(answer->m_nForm, 2);
    EXPECT_EQ(answer->m_nFlags, 3);
    EXPECT_EQ(AsText(answer->GetDataBuffer(4)), "settings");
    EXPECT_EQ(AsText(answer->GetDataBuffer(4, kFrameExtra)), "texts");
    EXPECT_TRUE(answer->GetDataBuffer(12).empty());
    EXPECT_EQ(Encoded(answer), frame);

    const auto bare = Receive(SearchFrame(0xB3, "", "", "texts"));
    EXPECT_EQ(AsText(bare->GetDataBuffer(0, kFrameExtra)), "texts");
}

TEST(Search, LogsInWithNamesOfAnyLength) {
    const auto brief = CSearchLogin::Create();
    brief->m_strUserName = "operator";
    brief->m_strPassword = "secret12";  // fills its eight bytes
    const std::string strHeader = "8:6F70657261746F72 16:7365637265743132 24:0401";
    EXPECT_EQ(Encoded(brief), MakeFrame(0xD2, strHeader));
    EXPECT_EQ(Receive(MakeFrame(0xD2, strHeader)).Cast<CSearchLogin>()->m_strPassword, "secret12");

    const auto full = CSearchLogin::Create();
    full->m_strCredentials = "user&&secret";
    full->m_strIdentity = "00:11:22:33:44:55";
    EXPECT_EQ(Encoded(full), SearchFrame(0xD2, "24:0401", "user&&secret", "00:11:22:33:44:55"));

    const auto answer = Receive(MakeFrame(0xB0, "8:0103")).Cast<CSearchLoginAck>();
    EXPECT_EQ(answer->m_nResult, 1);
    EXPECT_EQ(answer->m_nReason, 3);
}

TEST(Search, SetsADevicesSettings) {
    const auto request = CSearchSetConfig::Create();
    const std::string strBlock(164, 'b');
    const std::string strIdentity(300, 'i');
    EXPECT_TRUE(request->WriteBytes(0, strBlock));
    request->m_strIdentity = strIdentity;
    const Bytes expected = SearchFrame(0xC1, "8:636F6E666967 16:02", strBlock, strIdentity.substr(0, 255));
    EXPECT_EQ(Encoded(request), expected);
    EXPECT_FALSE(request->WriteBytes(160, "beyond"));  // would run into the extra part
    EXPECT_EQ(Encoded(request), expected);

    const auto reply = request->CreateAck(0);
    EXPECT_TRUE(reply.Cast<CSearchSetConfigAck>());
    EXPECT_EQ(Receive(MakeFrame(0xC1, "8:01")).Cast<CSearchSetConfigAck>()->m_nResult, 1);
    EXPECT_FALSE(Receive(MakeFrame(0x10)));
}

}  // namespace
