#include "transport/receive_ring.h"

#include "transport/test_peer.h"

namespace {

class CommHelperTest : public testing::Test, public CCommHelper {
  protected:
    CommHelperTest() { SetProtocolParser(kTestParser, &m_parser); }
    ~CommHelperTest() override { SetProtocolParser(kTestParser, nullptr); }

    void OnRecvPdu(CoreFrame::CPduRef pdu) override { m_texts.push_back(pdu->GetCmdId()); }
    // The results of all pieces that were not kDone.
    std::vector<int32_t> Feed(const Bytes& bytes, size_t nPiece) {
        std::vector<int32_t> results;
        for (size_t n = 0; n < bytes.size(); n += nPiece) {
            const int32_t nResult =
                OnRecvData(kTestParser, std::span(bytes).subspan(n).first(std::min(nPiece, bytes.size() - n)));
            if (nResult != kDone) results.push_back(nResult);
        }
        return results;
    }
    bool IsPeerKnown() override { return m_bPeerKnown; }
    std::vector<std::string> m_texts;
    bool m_bPeerKnown = true;

  private:
    CTestParser m_parser;
};

TEST_F(CommHelperTest, CutsFramesFromPiecesOfAnySize) {
    const Bytes stream = Join({MakeFrame('a', 0), MakeFrame('b', 200000), MakeFrame('c', 1), MakeFrame('d', 8160),
                               MakeFrame('e', kMaxFrame - 32), MakeFrame('f', 33)});
    for (const size_t nPiece : {size_t{1}, size_t{31}, size_t{1460}, size_t{65536}, stream.size()}) {
        m_texts.clear();
        EXPECT_TRUE(Feed(stream, nPiece).empty());
        EXPECT_EQ(m_texts, (std::vector<std::string>{"a0", "b200000", "c1", "d8160", "e492448", "f33"})) << nPiece;
    }
}

TEST_F(CommHelperTest, SkipsAFrameThatIsTooLarge) {
    const Bytes stream = Join({MakeFrame('a', 5), MakeFrame('x', 600000), MakeFrame('b', 5)});
    for (const size_t nPiece : {size_t{7}, size_t{1460}, size_t{131072}}) {
        m_texts.clear();
        EXPECT_EQ(Feed(stream, nPiece), std::vector<int32_t>{kTooLarge}) << nPiece;
        EXPECT_EQ(m_texts, (std::vector<std::string>{"a5", "b5"})) << nPiece;
    }
}

TEST_F(CommHelperTest, KeepsNoLongFrameOfAStranger) {
    const Bytes stream = Join({MakeFrame('a', 4064), MakeFrame('x', 4065), MakeFrame('b', 5)});
    m_bPeerKnown = false;
    EXPECT_EQ(Feed(stream, 1460), std::vector<int32_t>{kTooLarge});
    EXPECT_EQ(m_texts, (std::vector<std::string>{"a4064", "b5"}));
    m_bPeerKnown = true;
    EXPECT_TRUE(Feed(stream, 1460).empty());
    EXPECT_EQ(m_texts, (std::vector<std::string>{"a4064", "b5", "a4064", "x4065", "b5"}));
}

TEST_F(CommHelperTest, ReportsAStreamThatMakesNoSense) {
    EXPECT_EQ(Feed(Bytes(100, 0xFF), 100), std::vector<int32_t>{kBroken});
    EXPECT_EQ(OnRecvData(kTestParser, {}), kInvalidParameter);
    EXPECT_EQ(OnRecvData(kTestParser + 1, MakeFrame('a', 5)), kInvalidParameter);
}

}  // namespace
