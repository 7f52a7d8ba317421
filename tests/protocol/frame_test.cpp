#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "frames.h"
#include "protocol/config_messages.h"
#include "protocol/login_messages.h"
#include "protocol/media_messages.h"

namespace {

CDvripBase Parsed(const Bytes& bytes) {
    CDvripBase frame;
    frame.Parse(bytes);
    return frame;
}

CDvripBase Built(uint8_t nCommand, std::string_view strText, size_t nCapacity = CFrame::kDefaultCapacity) {
    return CDvripBase(kRequest, nCommand, strText, 0, 0, nCapacity);
}

TEST(DvripFrame, IsCutWhenItIsWhole) {
    const Bytes first = MakeFrame(0xB1, "8:01", ToBytes("state"));
    Bytes both = first;
    const Bytes second = MakeFrame(0x00);
    both.insert(both.end(), second.begin(), second.end());

    CDvripBase frame;
    for (size_t n = 0; n < first.size(); ++n) {
        EXPECT_EQ(frame.Parse(std::span(first).first(n)), n);
        EXPECT_TRUE(frame.IsEmpty());
    }
    EXPECT_EQ(frame.Parse(both), second.size());
    EXPECT_EQ(frame.GetKind(), 0);
    EXPECT_TRUE(std::ranges::equal(frame.GetFrameBytes(), first));
    EXPECT_EQ(frame.Parse(second), 0u);
    EXPECT_EQ(frame.GetKind(), -1);

    Bytes endless = first;
    std::fill_n(endless.begin() + 4, 4, uint8_t{0xFF});
    EXPECT_EQ(frame.Parse(endless), endless.size());
}

TEST(DvripFrame, ReadsAndWritesWithinItsParts) {
    CDvripBase frame = Built(0x60, "", 4);
    EXPECT_EQ(frame.GetVersion(), 6);
    Bytes four(4);
    EXPECT_TRUE(frame.WriteBytes(28, FromHex("01020304"), kFrameHeader));
    EXPECT_FALSE(frame.WriteBytes(30, FromHex("FFFFFFFF"), kFrameHeader));
    EXPECT_FALSE(frame.ReadBytes(30, four, kFrameHeader));
    EXPECT_FALSE(frame.ReadBytes(SIZE_MAX, four, kFrameHeader));
    EXPECT_FALSE(frame.ReadBytes(0, four, kFrameBody));
    EXPECT_TRUE(frame.ReadBytes(28, four, kFrameHeader));
    EXPECT_EQ(four, FromHex("01020304"));

    EXPECT_TRUE(frame.WriteBytes(0, FromHex("0A0B"), kFrameBody));
    EXPECT_TRUE(frame.WriteBytes(5, FromHex("0C"), kFrameBody));  // beyond the capacity
    EXPECT_FALSE(frame.WriteBytes(0, Bytes(), kFrameBody));
    EXPECT_FALSE(frame.WriteBytes(SIZE_MAX, FromHex("0C"), kFrameBody));
    const Bytes expected = MakeFrame(0x60, "28:01020304", FromHex("0A0B0000000C"));
    EXPECT_TRUE(std::ranges::equal(frame.GetFrameBytes(), expected));

    CDvripBase bare = Built(0xBC, "", 0);
    EXPECT_FALSE(bare.WriteBytes(0, FromHex("01"), kFrameBody));
    CDvripBase empty;
    EXPECT_FALSE(empty.WriteBytes(0, FromHex("01"), kFrameHeader));
    EXPECT_FALSE(empty.ReadBytes(0, four, kFrameHeader));
    EXPECT_TRUE(Built(0xBC, "", size_t{1} << 40).IsEmpty());
    EXPECT_TRUE(Built(0xBC, "", SIZE_MAX).IsEmpty());
    EXPECT_EQ(Built(0xBC, "", SIZE_MAX).GetKind(), -1);
}

TEST(DvripFrame, CarriesATextFromTheStart) {
    EXPECT_EQ(Built(0x64, "longer than it", 4).GetBody().size(), 14u);
    EXPECT_EQ(Built(0xF6, "[1]", 4).GetBody().size(), 3u);
    EXPECT_EQ(Built(0xF6, "[1]", 3).GetBody().size(), 0u);
    EXPECT_EQ(Built(0xF6, "no JSON").GetBody().size(), 0u);
}

TEST(DvripFrame, TellsTheKindOfAnF5TextFromTheText) {
    const struct {
        std::string strText;
        int32_t nKind;
        int32_t nSubId;
        std::string strOperateType;
        std::string strName;
    } kCases[] = {
        {"", 0, 0, "", ""},
        {"no JSON", 0, 0, "", ""},
        {"Err:unsupport", 0, -3, "", ""},
        {std::string("Err:unsupport\0\0", 15), 0, -3, "", ""},
        {"Err:unsupported", 0, 0, "", ""},
        {"{}", 0, -2, "", ""},
        {"[1,2]", 0, -2, "", ""},
        {R"({"Request":{"OperateType":"AckGetConfig","Name":"A"}})", 0, 0, "GetConfig", "A"},
        {R"({"Request":{"OperateType":"AckSetConfig"}})", 0, 0, "SetConfig", ""},
        {R"({"Request":{"OperateType":"GetConfig"}})", 1, 0, "GetConfig", ""},
        {R"({"Request":{"OperateType":"SetConfig"}})", 1, 0, "SetConfig", ""},
        {R"({"Request":{"OperateType":"Notify"}})", 1, 0, "", ""},
        {R"({"Notify":{"OperateType":"Notify","Name":"B"}})", 1, 0, "Notify", "B"},
        {R"({"Notify":{"OperateType":"Other","Name":"B"}})", 0, 0, "", ""},
        // Members of the wrong type.
        {R"({"Request":7})", 0, 0, "", ""},
        {R"({"Request":[{"OperateType":"GetConfig"}]})", 0, 0, "", ""},
        {R"({"Request":{"OperateType":{"a":1},"Name":[2]}})", 0, 0, "", ""},
        {R"({"Notify":null})", 0, 0, "", ""},
        {std::string(100000, '['), 0, 0, "", ""},
    };
    for (const auto& [strText, nKind, nSubId, strOperateType, strName] : kCases) {
        SCOPED_TRACE(strText.substr(0, 60));
        const CDvripBase frame = Parsed(MakeFrame(0xF5, "", ToBytes(strText)));
        EXPECT_EQ(frame.GetKind(), nKind);
        EXPECT_EQ(frame.GetSubId(), nSubId);
        EXPECT_EQ(frame.GetOperateType(), strOperateType);
        EXPECT_EQ(frame.GetJsonName(), strName);
    }
}

TEST(DvripMessage, TellsWhatItIs) {
    const auto login = CDvripLogin::Create(-2);
    EXPECT_EQ(login->GetProtocolType(), "kodvrip");
    EXPECT_EQ(login->GetCmdId(), "210");
    EXPECT_EQ(login->GetSubId(), "-2");
    EXPECT_EQ(login->GetContentType(), "octets");
    EXPECT_EQ(CJsonF5Config::Create()->GetContentType(), "F5/json/32octets");
    EXPECT_EQ(CF6Protocol::Create()->GetContentType(), "F6/json/32octets");

    const auto bare = AX_OS::MakeRef<CDvripLogin>();
    EXPECT_EQ(bare->GetCmdId(), "");
    EXPECT_EQ(bare->GetSubId(), "");
    EXPECT_EQ(bare->GetPduKind(), -1);
    EXPECT_EQ(bare->GetContentType(), "octets");
    EXPECT_FALSE(bare->Encode());
    Bytes two(2);
    EXPECT_EQ(bare->ReadExtData(0, two), -1);
    EXPECT_FALSE(bare->WriteBytes(0, two));
}

TEST(DvripMessage, ReadsItsExtension) {
    const auto media = CRealMedia::Create();
    EXPECT_TRUE(media->WriteBytes(0, "abcd"));
    Bytes buffer(3, 0xFF);
    EXPECT_EQ(media->ReadExtData(0, buffer), 3);
    EXPECT_EQ(buffer, ToBytes("abc"));
    EXPECT_EQ(media->ReadExtData(3, buffer), 1);
    EXPECT_EQ(buffer, FromHex("640000"));
    EXPECT_EQ(media->ReadExtData(4, buffer), 0);
    EXPECT_EQ(buffer, Bytes(3));
    EXPECT_EQ(media->GetExtBuffer(1).size(), 3u);
    EXPECT_TRUE(media->GetExtBuffer(5).empty());
}

TEST(DvripMessage, IsPackedOnceForAllThatEncodeIt) {
    for (int nRound = 0; nRound < 50; ++nRound) {
        const auto request = CDevStatus::Create();
        request->m_nType = 5;
        std::atomic<int> nPacked{0};
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i) {
            threads.emplace_back([&] { nPacked += request->Encode()->GetData()[8] == 5; });
        }
        for (std::thread& thread : threads)
            thread.join();
        ASSERT_EQ(nPacked, 4);
        request->m_nType = 6;
        ASSERT_EQ(request->Encode()->GetData()[8], 5);
        request->WriteBytes(8, FromHex("07"), kFrameHeader);
        ASSERT_EQ(request->Encode()->GetData()[8], 7);
    }
}

}  // namespace
