#include <gtest/gtest.h>

#include <random>

#include "frames.h"
#include "protocol/parsers.h"
#include "protocol/playback_messages.h"
#include "protocol/search_messages.h"
#include "runtime/diagnostics.h"

namespace {

class CReceiver : public IPduReceiver {
  public:
    void OnRecvPdu(CoreFrame::CPduRef pdu) override { m_pdus.push_back(std::move(pdu)); }

    std::string Commands() const {
        std::string strCommands;
        for (const auto& pdu : m_pdus)
            strCommands += pdu->GetCmdId() + " ";
        return strCommands;
    }

    std::vector<CoreFrame::CPduRef> m_pdus;
};

class CLines {
  public:
    CLines() {
        SetDiagnosticSink([this](std::string_view strLine) { m_strAll += strLine; });
    }
    ~CLines() { SetDiagnosticSink(nullptr); }
    std::string Take() { return std::exchange(m_strAll, {}); }

  private:
    std::string m_strAll;
};

int32_t Feed(IInnerParser& parser, std::span<const uint8_t> bytes, IPduReceiver& receiver) {
    return parser.Parse(bytes.data(), static_cast<int32_t>(bytes.size()), receiver);
}

Bytes Joined(std::initializer_list<Bytes> parts) {
    Bytes all;
    for (const Bytes& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

TEST(DvripParser, FindsTheFramesWhereverTheStreamIsSplit) {
    const Bytes stream = Joined({MakeFrame(0xB1, "8:01"), MakeFrame(0xBC, "8:02", Bytes(50, 1)), MakeFrame(0x00),
                                 MakeFrame(0xF5, "", ToBytes("{\"Request\":{}}")), MakeFrame(0xBB, "", Bytes(7, 2))});
    CKodvripParser parser;
    for (size_t nFirst = 0; nFirst <= stream.size(); ++nFirst) {
        for (size_t nSecond = nFirst; nSecond <= stream.size(); nSecond += 13) {
            CReceiver receiver;
            Bytes kept;
            size_t nFrom = 0;
            for (const size_t nTo : {nFirst, nSecond, stream.size()}) {
                kept.insert(kept.end(), stream.begin() + static_cast<ptrdiff_t>(nFrom),
                            stream.begin() + static_cast<ptrdiff_t>(nTo));
                nFrom = nTo;
                const int32_t nRest = Feed(parser, kept, receiver);
                ASSERT_GE(nRest, 0);
                kept.erase(kept.begin(), kept.end() - nRest);
            }
            ASSERT_TRUE(kept.empty());
            ASSERT_EQ(receiver.Commands(), "177 188 245 187 ");
            ASSERT_EQ(receiver.m_pdus[1].Cast<CDvripPDU>()->GetExtBuffer().size(), 50u);
        }
    }
}

TEST(DvripParser, TellsADeveloperWhatIsUnusual) {
    CLines lines;
    CKodvripParser parser;
    CReceiver receiver;
    EXPECT_EQ(Feed(parser, Joined({MakeFrame(0x00, "", Bytes(3)), MakeFrame(0xB0, "", Bytes(300))}), receiver), 0);
    EXPECT_EQ(receiver.Commands(), "176 ");
    EXPECT_EQ(lines.Take(), "[invalid pdu ] pdu first data :0x0, extend data len : 3, rest data len : 332\n");
    Feed(parser, MakeFrame(0xB0, "", Bytes(400)), receiver);
    EXPECT_EQ(lines.Take(), "[++++++++++++++ new pdu info] max pdu ext len :400\n");
    Feed(parser, MakeFrame(0xB0, "", Bytes(350)), receiver);
    EXPECT_EQ(lines.Take(), "");
}

TEST(SearchParser, TakesOneFrameFromADatagram) {
    CLines lines;
    CKoSearchParser parser;
    CReceiver receiver;
    const Bytes answer = MakeFrame(0xB3);
    EXPECT_EQ(Feed(parser, std::span(answer).first(31), receiver), 0);
    EXPECT_EQ(Feed(parser, MakeFrame(0xB3, "2:01"), receiver), 0);  // the extra part is missing
    EXPECT_TRUE(receiver.m_pdus.empty());
    EXPECT_EQ(Feed(parser, Joined({answer, MakeFrame(0xB0)}), receiver), 0);
    EXPECT_EQ(receiver.Commands(), "179 ");
    EXPECT_EQ(lines.Take(), "");
    EXPECT_EQ(Feed(parser, MakeFrame(0x10, "", Bytes(8)), receiver), 0);
    EXPECT_EQ(lines.Take(), "[invalid pdu ] pdu first data :16, data len : 40\n");
}

// Whatever arrives, a parser takes whole frames, stays within the bytes, and its messages can be used.
TEST(Parsers, SurviveDamagedFrames) {
    std::vector<Bytes> seeds;
    for (int i = 0; i < 256; ++i)
        seeds.push_back(MakeFrame(static_cast<uint8_t>(i), "13:05 18:01 24:01", Bytes(static_cast<size_t>(i) % 90, 3)));
    seeds.push_back(MakeFrame(0xF5, "", ToBytes(R"({"Request":{"OperateType":"GetConfig","Name":"x"}})")));
    seeds.push_back(MakeFrame(0xF5, "", ToBytes(R"({"Notify":{"OperateType":"Notify","Name":["x",1.5e3]}})")));
    CKodvripParser dvrip;
    CKoSearchParser search;
    std::mt19937 random(1);
    for (int nRound = 0; nRound < 30000; ++nRound) {
        Bytes bytes = seeds[random() % seeds.size()];
        const Bytes& next = seeds[random() % seeds.size()];
        bytes.insert(bytes.end(), next.begin(), next.end());
        for (unsigned n = random() % 6; n > 0; --n)
            bytes[random() % bytes.size()] = static_cast<uint8_t>(random());
        bytes.resize(random() % 4 == 0 ? random() % bytes.size() : bytes.size());
        bytes.shrink_to_fit();

        CReceiver receiver;
        const int32_t nRest = Feed(dvrip, bytes, receiver);
        ASSERT_GE(nRest, 0);
        ASSERT_LE(nRest, static_cast<int32_t>(bytes.size()));
        for (const auto& pdu : receiver.m_pdus) {
            const auto message = pdu.Cast<CDvripPDU>();
            ASSERT_EQ(message->Encode()->GetLength(), static_cast<int32_t>(32 + message->GetExtBuffer().size()));
        }
        receiver.m_pdus.clear();
        ASSERT_EQ(Feed(search, bytes, receiver), 0);
        for (const auto& pdu : receiver.m_pdus) {
            const auto message = pdu.Cast<CSearchPDU>();
            ASSERT_LE(message->Encode()->GetLength(), static_cast<int32_t>(bytes.size()) + 512);
        }
    }
}

}  // namespace
