#include "protocol/qvav/frame_splitter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "runtime/resident_memory.h"
#include "simulator/media_frames.h"

namespace {

using media_test::Append;
using media_test::Bytes;
using media_test::Frame;
using media_test::KeyPicture;
using testing::ElementsAre;

class FrameSplitterTest : public testing::Test {
  protected:
    void SetUp() override { ASSERT_EQ(FrameSplitter_Create(m_pSplitter), FrameSplitter_Ok); }

    void Input(std::span<const uint8_t> data) {
        ASSERT_EQ(FrameSplitter_InputData(m_pSplitter.get(), data.data(), data.size()), FrameSplitter_Ok);
    }
    uint32_t Get() { return FrameSplitter_GetFrame(m_pSplitter.get(), &m_frame); }

    // The sequence numbers of the frames in a stream that comes in pieces of nPiece bytes.
    std::vector<uint32_t> Cut(std::span<const uint8_t> stream, size_t nPiece = SIZE_MAX) {
        std::vector<uint32_t> sequences;
        while (!stream.empty()) {
            const auto piece = stream.first(std::min(nPiece, stream.size()));
            stream = stream.subspan(piece.size());
            Input(piece);
            while (Get() == FrameSplitter_Ok)
                sequences.push_back(m_frame.nSequence);
        }
        return sequences;
    }

    FrameSplitterPtr m_pSplitter;
    FrameInfo m_frame;
};

TEST_F(FrameSplitterTest, TellsWhatIsInAKeyPicture) {
    const Bytes payload(100, 7);
    Bytes extension{0x82, 0, 0, 0, 0x80, 7, 0x38, 4, 0x81, 0, 12, 30, 0x88, 0, 0, 0, 0, 0, 0, 2};
    Input(Frame{0xFD, 77, extension, payload}.Make());
    ASSERT_EQ(Get(), FrameSplitter_Ok);
    EXPECT_EQ(m_frame.nFrameLength, 24 + 20 + 100 + 8U);
    EXPECT_EQ(Bytes(m_frame.pPayload, m_frame.pPayload + m_frame.nPayloadLength), payload);
    EXPECT_EQ(m_frame.pPayload - m_frame.pFrame, 44);
    EXPECT_EQ(m_frame.nKind, FrameKind_Video);
    EXPECT_EQ(m_frame.nVideoKind, 1U);
    EXPECT_THAT((std::array{m_frame.nCodec, m_frame.nFrameRate, m_frame.nWidth, m_frame.nHeight}),
                ElementsAre(12, 30, 1920, 1080));
    EXPECT_THAT((std::array{m_frame.nYear, m_frame.nMonth, m_frame.nDay, m_frame.nHour, m_frame.nMinute,
                            m_frame.nSecond, m_frame.nHeaderValue, m_frame.nSequence}),
                ElementsAre(23, 5, 6, 7, 8, 9, 0x1234, 77));
    EXPECT_EQ(Get(), FrameSplitter_NeedData);
}

TEST_F(FrameSplitterTest, TellsOnlyWhatTheTypeOfTheFrameCarries) {
    const Bytes extension{0x80, 0, 80, 60, 0x55, 0x81, 0, 2, 25, 0x83, 2, 14, 4};
    struct Case {
        uint8_t nType;
        std::vector<uint32_t> expected;  // kind, video kind, codec, rate, width, height, channels, rate code, year
    };
    for (const Case& test : {Case{0xFD, {1, 1, 14, 25, 640, 480, 0, 0, 23}}, Case{0xFC, {1, 2, 14, 0, 0, 0, 0, 0, 23}},
                             Case{0xFB, {1, 3, 14, 0, 640, 480, 0, 0, 23}}, Case{0xF0, {2, 0, 14, 0, 0, 0, 2, 4, 23}},
                             Case{0xF1, {3, 0, 0, 0, 0, 0, 0, 0, 23}}, Case{0x17, {0, 0, 0, 0, 0, 0, 0, 0, 0}}}) {
        Input(Frame{test.nType, 1, extension, Bytes(20)}.Make());
        ASSERT_EQ(Get(), FrameSplitter_Ok);
        EXPECT_THAT((std::array{m_frame.nKind, m_frame.nVideoKind, m_frame.nCodec, m_frame.nFrameRate, m_frame.nWidth,
                                m_frame.nHeight, m_frame.nChannels, m_frame.nSampleRateCode, m_frame.nYear}),
                    testing::ElementsAreArray(test.expected))
            << "type " << int{test.nType};
    }
}

TEST_F(FrameSplitterTest, SkipsTheExtraAreaOfPicturesOnly) {
    const Bytes payload{0x89, 0, 0, 6, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14};
    Input(Frame{0xFC, 1, {}, payload}.Make());
    Input(Frame{0xF0, 2, {}, payload}.Make());
    ASSERT_EQ(Get(), FrameSplitter_Ok);
    EXPECT_EQ(m_frame.nPayloadLength, 12U);
    EXPECT_EQ(m_frame.pPayload[0], 3);
    ASSERT_EQ(Get(), FrameSplitter_Ok);
    EXPECT_EQ(m_frame.nPayloadLength, 18U);
}

TEST_F(FrameSplitterTest, FindsTheSameFramesWhateverThePieces) {
    Bytes stream = media_test::Text("something else QVA");
    for (uint32_t n = 1; n <= 9; ++n) {
        Append(stream, KeyPicture(n, Bytes(n * 700, static_cast<uint8_t>(n))));
        if (n % 3 == 0) Append(stream, media_test::Text("QQVAVnoise qvav"));
    }
    Append(stream, Bytes(64));
    for (const size_t nPiece : {size_t{1}, size_t{7}, size_t{1000}, stream.size()}) {
        EXPECT_THAT(Cut(stream, nPiece), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9)) << nPiece;
    }
}

TEST_F(FrameSplitterTest, CutsPiecesThatAreLongerThanItself) {
    Bytes stream;
    for (const size_t nLength : {900'000, 1'900'000, 2'097'000, 100, 1'500'000}) {
        const auto nSequence = static_cast<uint32_t>(nLength);
        Append(stream, KeyPicture(nSequence, Bytes(nLength, 1)));
    }
    std::vector<uint32_t> sequences;
    for (const size_t nPiece : {stream.size(), size_t{2'500'000}}) {
        sequences.clear();
        for (std::span<const uint8_t> left = stream; !left.empty();
             left = left.subspan(std::min(nPiece, left.size()))) {
            FrameSplitter_Split(m_pSplitter.get(), left.first(std::min(nPiece, left.size())),
                                [&](const FrameInfo& frame) { sequences.push_back(frame.nSequence); });
        }
        EXPECT_THAT(sequences, ElementsAre(900'000, 1'900'000, 2'097'000, 100, 1'500'000)) << nPiece;
    }
    FrameSplitter_Split(nullptr, stream, [](const FrameInfo&) { ADD_FAILURE(); });
}

TEST_F(FrameSplitterTest, GoesOnAfterDamage) {
    const Bytes good = KeyPicture(2, Bytes(500, 1));
    const auto Damaged = [](size_t nAt, uint32_t nValue) {
        Bytes frame = KeyPicture(1, Bytes(60, 1));
        CFieldWriter(frame.data(), frame.size()).U32At(nAt, nValue);
        return frame;
    };
    const Bytes cut = KeyPicture(1, Bytes(300));
    Bytes longExtra = Frame{0xFC, 1, {0x89, 0, 0xFF, 0xFF}, Bytes(60)}.Make();
    longExtra[22] = 0;
    Bytes longExtension = Frame{0xFC, 1, Bytes(16), {}}.Make();
    longExtension[22] = 255;
    struct Case {
        const char* szName;
        Bytes frame;
    };
    for (const Case& test :
         {Case{"cut off", Bytes(cut.begin(), cut.begin() + 200)}, Case{"length too short", Damaged(12, 70)},
          Case{"no length", Damaged(12, 0)}, Case{"length beyond every frame", Damaged(12, 0x7FFFFFFF)},
          Case{"extra area longer than the frame", longExtra},
          Case{"extension longer than the frame", longExtension}}) {
        Bytes stream = test.frame;
        Append(stream, good);
        Append(stream, KeyPicture(3, Bytes(500, 1)));
        EXPECT_THAT(Cut(stream), ElementsAre(2, 3)) << test.szName;
    }
}

// A long frame seems to begin every 16 bytes, and each is waited for.
TEST_F(FrameSplitterTest, FindsAFrameBehindManyFalseOnesInGoodTime) {
    Bytes stream;
    for (int n = 0; n < 1 << 16; ++n)
        Append(stream, media_test::Text({"QVAV\0\0\0\0\0\0\0\0\0\0\x20\0", 16}));
    Append(stream, KeyPicture(7, Bytes(500, 1)));
    Append(stream, Bytes(kFrameSplitterCapacity));
    std::vector<uint32_t> sequences;
    const std::clock_t start = std::clock();
    FrameSplitter_Split(m_pSplitter.get(), stream,
                        [&](const FrameInfo& frame) { sequences.push_back(frame.nSequence); });
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC);
    EXPECT_THAT(sequences, ElementsAre(7));
}

TEST_F(FrameSplitterTest, KeepsAFrameInPlaceWhileMoreComesIn) {
    const Bytes first = KeyPicture(1, Bytes(1'500'000, 1));
    const Bytes second = KeyPicture(2, Bytes(700'000, 2));
    Input(first);
    ASSERT_EQ(Get(), FrameSplitter_Ok);
    const FrameInfo held = m_frame;
    for (int i = 0; i < 7; ++i)
        Input(second);  // overflows, which drops what waits and not what is held
    EXPECT_EQ(Bytes(held.pFrame, held.pFrame + held.nFrameLength), first);
    ASSERT_EQ(Get(), FrameSplitter_Ok);
    EXPECT_EQ(m_frame.nSequence, 2U);
    EXPECT_EQ(Bytes(m_frame.pFrame, m_frame.pFrame + m_frame.nFrameLength), second);
}

// Splitters come and go with the recordings, for months, and what the application allocates meanwhile lies behind them.
TEST_F(FrameSplitterTest, GivesTheSystemItsMemoryBack) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "a sanitizer keeps what is freed, or takes memory of its own for it";
#endif
    FrameSplitter_Destroy(m_pSplitter);  // once such a block has been freed, the heap keeps the next ones
    const Bytes piece(1 << 20);
    std::vector<FrameSplitterPtr> splitters(16);
    std::vector<std::unique_ptr<uint8_t[]>> others;
    for (FrameSplitterPtr& pSplitter : splitters) {
        ASSERT_EQ(FrameSplitter_Create(pSplitter), FrameSplitter_Ok);
        FrameSplitter_InputData(pSplitter.get(), piece.data(), piece.size());
        others.push_back(std::make_unique_for_overwrite<uint8_t[]>(piece.size()));
    }
    const size_t nFilled = GetResidentBytes();
    splitters.clear();
    EXPECT_LT(GetResidentBytes() + 12 * piece.size(), nFilled);
}

TEST_F(FrameSplitterTest, AnswersWrongCalls) {
    uint8_t byte = 0;
    EXPECT_EQ(FrameSplitter_InputData(nullptr, &byte, 1), FrameSplitter_BadHandle);
    EXPECT_EQ(FrameSplitter_InputData(m_pSplitter.get(), nullptr, 1), FrameSplitter_BadData);
    EXPECT_EQ(FrameSplitter_GetFrame(nullptr, &m_frame), FrameSplitter_BadHandle);
    EXPECT_EQ(FrameSplitter_GetFrame(m_pSplitter.get(), nullptr), FrameSplitter_BadInfo);
    const Bytes whole = KeyPicture(1, Bytes(100));
    Input(std::span(whole).first(60));
    EXPECT_EQ(Get(), FrameSplitter_Incomplete);
    EXPECT_EQ(FrameSplitter_Destroy(m_pSplitter), FrameSplitter_Ok);
    EXPECT_EQ(FrameSplitter_Destroy(m_pSplitter), FrameSplitter_BadHandle);
}

// Meant for the address sanitizer: whatever comes in, every frame lies within the splitter's memory.
TEST_F(FrameSplitterTest, SurvivesRandomStreams) {
    std::mt19937 random(1);
    size_t nFrames = 0;
    for (int nRound = 0; nRound < 3000; ++nRound) {
        Bytes stream;
        for (uint32_t n = 1; n <= 5; ++n) {
            Bytes extension(random() % 50);
            for (uint8_t& byte : extension)
                byte = static_cast<uint8_t>(random() % 4 == 0 ? 0x80 + random() % 10 : 0);
            Append(stream,
                   Frame{static_cast<uint8_t>(0xF0 + random() % 16), n, extension, Bytes(random() % 200)}.Make());
        }
        for (uint32_t n = random() % 12; n > 0; --n)
            stream[random() % stream.size()] = static_cast<uint8_t>(random());
        Input(stream);
        while (Get() == FrameSplitter_Ok) {
            ++nFrames;
            uint32_t nSum = 0;
            for (uint32_t i = 0; i < m_frame.nPayloadLength; ++i)
                nSum += m_frame.pPayload[i];
            ASSERT_LE(nSum, 255 * m_frame.nPayloadLength);
            ASSERT_LE(m_frame.pPayload + m_frame.nPayloadLength, m_frame.pFrame + m_frame.nFrameLength);
        }
    }
    EXPECT_GT(nFrames, 3000U);
}

}  // namespace
