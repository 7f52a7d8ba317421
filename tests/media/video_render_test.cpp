// The render with the real player behind it, fed with streams.
#include "media/render/video_render.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/resource.h>

#include <cmath>
#include <future>
#include <random>
#include <set>
#include <stdexcept>

#include "media/codecs/amr_encoder.h"
#include "media/formats/mp4_recorder.h"
#include "media/mp4_reader.h"
#include "media/render/player_access.h"
#include "platform/player_loader.h"
#include "runtime/diagnostics.h"
#include "runtime/threads.h"
#include "simulator/await.h"
#include "simulator/test_desktop.h"

namespace {

using namespace media_test;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Samples = std::vector<int16_t>;

std::vector<int> Count(int nFirst, int nCount, int nStep = 1) {
    std::vector<int> numbers;
    for (int n = 0; n < nCount; ++n)
        numbers.push_back(nFirst + n * nStep);
    return numbers;
}

int GetLargestDifference(const Samples& a, const Samples& b) {
    if (a.size() != b.size()) return INT_MAX;
    int nLargest = 0;
    for (size_t n = 0; n < a.size(); ++n)
        nLargest = std::max(nLargest, std::abs(a[n] - b[n]));
    return nLargest;
}

struct Decoded {
    std::vector<int> numbers;
    std::vector<int> times;
    std::vector<int> widths;
    Samples sound;
    uint32_t nSampleRate = 0;
};

class VideoRenderTest : public testing::Test {
  protected:
    ~VideoRenderTest() override { ShutdownPlayer(); }

    PlayCallbacks Collect() {
        return {.onPicture =
                    [this](const DecodedPicture& picture) {
                        std::lock_guard lock(m_mutex);
                        m_decoded.numbers.push_back(GetPictureNumber(picture.data, picture.nWidth, picture.nHeight));
                        m_decoded.times.push_back(static_cast<int>(picture.nTimeMs));
                        m_decoded.widths.push_back(picture.nWidth);
                    },
                .onSound =
                    [this](const DecodedSound& sound) {
                        std::lock_guard lock(m_mutex);
                        std::ranges::copy(ToSamples(sound.data), std::back_inserter(m_decoded.sound));
                        m_decoded.nSampleRate = sound.nSampleRate;
                    },
                .onRoom = [this] { ++m_nRoomCalls; }};
    }
    Decoded GetDecoded() {
        std::lock_guard lock(m_mutex);
        return m_decoded;
    }

    static int32_t Feed(CVideoRender& render, std::span<const uint8_t> piece) {
        return render.InputData(piece.data(), piece.size());
    }
    static void PlayOut(CVideoRender& render) {
        render.FinishInput();
        EXPECT_TRUE(Await([&] { return render.GetBufferedCount() == 1; }));
    }
    // As fast as it goes, in pieces that cut the frames anywhere.
    Decoded Decode(std::span<const uint8_t> stream, int32_t nSkippedBPictures = 0) {
        m_decoded = {};
        CVideoRender render(nullptr, Collect());
        EXPECT_EQ(render.OpenStream(false), 0);
        render.AdjustFluency(0);
        render.ThrowBFrameNum(nSkippedBPictures);
        while (render.Fast()) {
        }
        for (size_t nAt = 0; nAt < stream.size(); nAt += 333)
            EXPECT_EQ(Feed(render, stream.subspan(nAt, std::min<size_t>(333, stream.size() - nAt))), 1);
        PlayOut(render);
        return GetDecoded();
    }

    std::mutex m_mutex;
    Decoded m_decoded;
    std::atomic<int> m_nRoomCalls{0};
};

// One stream that changes its codec and its size on the way, and that is joined in the middle.
TEST_F(VideoRenderTest, DecodesEveryKindOfPicture) {
    const struct {
        uint8_t nCodec;
        uint16_t nWidth;
        int nBPictures;
    } parts[] = {{2, 64, 0}, {2, 96, 2}, {4, 64, 0},  {1, 80, 0}, {1, 64, 2},
                 {3, 51, 0}, {5, 64, 0}, {12, 64, 0}, {12, 96, 2}};
    constexpr int kEach = 25;
    Bytes stream;
    std::vector<int> widths;
    for (const auto& part : parts) {
        const auto nFirst = static_cast<int>(widths.size());
        Clip clip = MakeClip({.picture = {part.nCodec, 25, part.nWidth, 48},
                              .nPictures = kEach,
                              .nFirstNumber = nFirst,
                              .nBPictures = part.nBPictures,
                              .nFirstSecond = static_cast<uint32_t>(nFirst / kEach)});
        if (nFirst == 0) clip.frames.erase(clip.frames.begin(), clip.frames.begin() + 3);
        Append(stream, clip.GetStream());
        Append(stream, KeyPicture(0, Bytes(50, 1), {.nCodec = 99}));
        widths.insert(widths.end(), kEach, part.nWidth);
    }
    widths.erase(widths.begin(), widths.begin() + 10);  // up to the second key picture

    const Decoded decoded = Decode(stream);
    EXPECT_EQ(decoded.numbers, Count(10, static_cast<int>(widths.size())));
    EXPECT_EQ(decoded.times, Count(0, static_cast<int>(widths.size()), 40));
    EXPECT_EQ(decoded.widths, widths);
}

TEST_F(VideoRenderTest, CapturesTheColoursOfOldAndHdCameras) {
    const TestFolder folder;
    const std::string strPath = folder / "picture.bmp";
    const struct {
        std::string strMatrix;
        uint16_t nHeight;
        int nNamed;  // in the stream; only 1 and from 4 on tell anything
    } cameras[] = {{"bt601", 576, 2}, {"bt709", 720, 2}, {"bt601", 576, 0}, {"bt709", 720, 3}, {"bt601", 720, 6}};
    for (const auto& [strMatrix, nHeight, nNamed] : cameras) {
        const std::string strScale = "-vf scale=64:" + std::to_string(nHeight) + ":out_color_matrix=" + strMatrix;
        const std::string strName = " -bsf:v h264_metadata=matrix_coefficients=" + std::to_string(nNamed);
        const Bytes data = RunFfmpeg("-f rawvideo -pix_fmt rgb24 -s 1x1", Bytes{200, 50, 20},
                                     strScale + " -pix_fmt yuv420p -c:v libx264" + strName + " -f h264");
        CVideoRender render(nullptr, Collect());
        ASSERT_EQ(render.OpenStream(false), 0);
        Feed(render, KeyPicture(1, data, {.nCodec = 2, .nWidth = 64, .nHeight = nHeight}));
        PlayOut(render);
        ASSERT_EQ(render.CapturePicture(strPath.c_str()), 1);
        const Bytes bitmap = ReadFile(strPath);
        EXPECT_THAT(
            Bytes(bitmap.end() - 3, bitmap.end()),
            testing::ElementsAre(testing::Lt(26), testing::AllOf(testing::Gt(44), testing::Lt(56)), testing::Gt(194)));
    }
}

TEST_F(VideoRenderTest, SkipsBPicturesInARow) {
    const Bytes stream = MakeClip({.nPictures = 10, .nBPictures = 2}).GetStream();
    EXPECT_THAT(Decode(stream, 1).numbers, testing::ElementsAre(0, 2, 3, 5, 6, 8, 9));
    EXPECT_THAT(Decode(stream, 2).numbers, testing::ElementsAre(0, 3, 6, 9));
}

TEST_F(VideoRenderTest, SpacesPicturesByTheirRateAndHoldsThemToTheirSeconds) {
    const Bytes jpeg = RunFfmpeg("-f rawvideo -pix_fmt gray -s 16x16", Bytes(256), "-pix_fmt yuvj420p -f mjpeg");
    const struct {
        const char* szCase;
        uint8_t nRate;
        std::vector<uint32_t> seconds;
        std::vector<int> times;
    } cases[] = {
        {"no rate", 0, {0, 0, 0}, {0, 40, 80}},
        {"joined late in a second", 4, {0, 1, 1, 1, 1, 2}, {0, 250, 500, 750, 1000, 1250}},
        {"too few", 2, {0, 0, 1, 2, 4}, {0, 500, 1000, 2000, 4000}},
        {"too many", 2, {0, 0, 0, 0, 1}, {0, 500, 999, 999, 1499}},
        {"jumps", 2, {9, 9, 40, 40, 3, 3, 4}, {0, 500, 1000, 1500, 2000, 2500, 3000}},
        {"a clock that stands", 1, {0, 0, 0, 0, 0}, {0, 999, 999, 1999, 2999}},
        {"on the edge of the clock's seconds",
         2,
         {0, 0, 1, 2, 2, 2, 3, 4, 4, 4, 5, 5},
         {0, 500, 1000, 2000, 2500, 2999, 3499, 4000, 4500, 4999, 5499, 5999}},
        {"joined again and again", 4, {10, 11, 40, 41, 3, 4, 4, 4}, {0, 250, 500, 750, 1000, 1250, 1500, 1750}},
        {"half the rate",
         8,
         {0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3},
         {0, 125, 250, 375, 500, 625, 1250, 1500, 1750, 2000, 2250}},
        {"one odd second",
         4,
         {0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 4, 4, 4, 4, 5},
         {0, 250, 500, 750, 1000, 1250, 1500, 1750, 2000, 2250, 3250, 3500, 3750, 4000, 4250}},
        {"more from a movement on",
         8,
         {0, 1, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5},
         {0, 125, 1125, 2125, 3124, 3124, 3124, 3374, 3624, 3874, 4124, 4374}},
    };
    for (const auto& row : cases) {
        Bytes stream;
        for (const uint32_t nSecond : row.seconds)
            Append(stream, Frame{0xFD, 0, {0x81, 0, 3, row.nRate}, jpeg, kPackedTime + nSecond}.Make());
        EXPECT_EQ(Decode(stream).times, row.times) << row.szCase;
    }
}

std::vector<Bytes> EncodeAmr(Samples tone) {
    void* pEncoder = nullptr;
    AmrEncoderInit(&pEncoder, 0);
    std::vector<Bytes> blocks;
    for (size_t nAt = 0; nAt < tone.size(); nAt += kAmrFrameSamples) {
        Bytes block(kAmrMaxFrameSize);
        block.resize(static_cast<size_t>(AmrEncoderFrame(pEncoder, &tone[nAt], block.data(), 6, 0)));
        blocks.push_back(block);
    }
    AmrEncoderExit(&pEncoder);
    return blocks;
}

class SoundCodecTest : public VideoRenderTest, public testing::WithParamInterface<int> {};

TEST_P(SoundCodecTest, DecodesWhatFfmpegHears) {
    const int nCodec = GetParam();
    const uint32_t nRate = nCodec == 26 ? 22050 : (nCodec == 16 ? 16000 : 8000);
    const uint8_t nRateCode = nCodec == 26 ? 0 : (nCodec == 16 ? 4 : 2);
    const Samples tone = MakeTone(3200, nRate);
    Bytes stream = Sound(0, 14, 5, Bytes(320));  // an unknown rate, and an unknown codec
    Append(stream, Sound(0, 99, 2, Bytes(320)));
    Bytes sound;
    for (const Bytes& block : nCodec == 0 ? EncodeAmr(tone) : EncodeSound(tone, nCodec, nRate)) {
        Append(sound, block);
        Append(stream, Sound(1, static_cast<uint8_t>(nCodec), nRateCode, block));
    }
    const Decoded decoded = Decode(stream);
    EXPECT_EQ(decoded.nSampleRate, nRate);
    EXPECT_LE(GetLargestDifference(decoded.sound, DecodeSound(sound, nCodec, nRate)), 1);
    ASSERT_GE(decoded.sound.size(), tone.size());
    EXPECT_GT(std::ranges::max(decoded.sound), 10000);
}
INSTANTIATE_TEST_SUITE_P(All, SoundCodecTest,
                         testing::Values(0, 7, 10, 12, 13, 14, 16, 17, 18, 19, 20, 21, 22, 23, 24, 26));

TEST_F(VideoRenderTest, HearsAndRecordsSoundOfEveryRate) {
    const TestFolder folder;
    const std::string strPath = folder / "clip.mp4";
    const Bytes picture = MakeClip({.nPictures = 1}).GetStream();
    for (const auto& [nCode, nRate] :
         {std::pair{2, 8000U}, {3, 11025U}, {4, 16000U}, {6, 22050U}, {7, 32000U}, {8, 44100U}, {9, 48000U}}) {
        Bytes stream = picture;
        Append(stream, Sound(2, 14, static_cast<uint8_t>(nCode), Bytes(nRate / 5)));
        const Decoded decoded = Decode(stream);
        EXPECT_EQ(decoded.nSampleRate, nRate);
        EXPECT_EQ(decoded.sound.size(), nRate / 5);

        CMp4Recorder recorder;
        ASSERT_EQ(recorder.Open(strPath.c_str()), 1);
        recorder.WriteFrame(stream.data(), stream.size());
        ASSERT_EQ(recorder.Close(), 1);
        EXPECT_EQ(Mp4File(ReadFile(strPath)).Number("moov/trak2/mdia/mdhd", 12), nRate);
    }
}

TEST_F(VideoRenderTest, MixesChannels) {
    const Samples both{100, 300, -1000, 0, 7, 7, 0, 0};
    const Bytes payload(AsBytes(both).begin(), AsBytes(both).end());
    EXPECT_THAT(Decode(Sound(1, 16, 2, payload, 2)).sound, testing::ElementsAre(200, -500, 7, 0));
}

TEST(SpeechCodecTest, EncodesAndDecodesBlockByBlockAsFfmpegDoes) {
    const SpeechDecoder* const pCodec = GetSpeechCodec();
    ASSERT_TRUE(pCodec);
    const Samples tone = MakeTone(3 * kSpeechBlockSamples);
    SpeechDecoderState encoder;
    SpeechDecoderState decoder;
    for (const auto& [nCodec, nType] :
         {std::pair{17, 36}, {18, 37}, {19, 38}, {20, 39}, {21, 4}, {22, 5}, {23, 6}, {24, 7}}) {
        SCOPED_TRACE(nCodec);
        ASSERT_TRUE(pCodec->HI_VOICE_EncReset(encoder, nType));
        ASSERT_TRUE(pCodec->HI_VOICE_DecReset(decoder, nType));
        Bytes sound;
        Samples heard(tone.size());
        size_t nAt = 0;
        for (const Bytes& block : EncodeSound(tone, nCodec)) {
            Bytes expected{0, 1, static_cast<uint8_t>(block.size() / 2), 0};
            Append(expected, block);
            Append(sound, block);
            Bytes frame(kMaxSpeechFrameSize);
            frame.resize(
                pCodec->HI_VOICE_EncodeFrame(encoder, std::span(tone).subspan(nAt, kSpeechBlockSamples), frame));
            EXPECT_EQ(frame, expected);
            nAt += pCodec->HI_VOICE_DecodeFrame(decoder, expected, std::span(heard).subspan(nAt));
        }
        EXPECT_EQ(heard, DecodeSound(sound, nCodec));
    }
    EXPECT_FALSE(pCodec->HI_VOICE_EncReset(encoder, 8));
    pCodec->HI_VOICE_Free(encoder);
    pCodec->HI_VOICE_Free(decoder);
}

TEST(SpeechCodecTest, GivesARecordingItsTrack) {
    const TestFolder folder;
    const Bytes stream = MakeClip({.nSoundCodec = 23}).GetStream();
    CMp4Recorder recorder;
    ASSERT_EQ(recorder.Open((folder / "clip.mp4").c_str()), 1);
    recorder.WriteFrame(stream.data(), stream.size());
    ASSERT_EQ(recorder.Close(), 1);
    const Samples heard = ToSamples(RunFfmpeg("", ReadFile(folder / "clip.mp4"), "-vn -f s16le"));
    ASSERT_GT(heard.size(), 6000U);
    EXPECT_NEAR(*std::max_element(&heard[3000], &heard[4000]), 16384, 2000);
}

TEST_F(VideoRenderTest, PlaysTheSoundOfATalkAtItsPaceAndVolume) {
    const CTestSoundCard card;
    CVideoRender render(nullptr, Collect());
    ASSERT_EQ(render.OpenStream(false, CVideoRender::kTalkSamplesPort), 0);
    int32_t nPercent = 0;
    EXPECT_EQ(render.SetVolume(65535), 1);
    EXPECT_EQ(render.GetVolume(nPercent), 1);
    EXPECT_EQ(nPercent, 100);
    render.SetVolume(20);
    const auto start = Clock::now();
    Feed(render, Bytes(4000, static_cast<uint8_t>(-100)));
    PlayOut(render);
    EXPECT_GE(Clock::now() - start, 250ms);
    render.Close();
    EXPECT_EQ(card.GetPlayed(), Samples(4000, -5120));
    EXPECT_EQ(GetDecoded().sound, Samples(4000, -25600));

    CTestSoundCard::Remove();
    CVideoRender silent(nullptr);
    EXPECT_EQ(silent.OpenStream(false, CVideoRender::kTalkFramesPort), 0);
    EXPECT_EQ(silent.OpenSound(), 0);
}

// Sound comes with the pictures of a live view or in a talk: first much at once, and then as it is made.
class LateSoundTest : public VideoRenderTest, public testing::WithParamInterface<CVideoRender::EPortChoice> {};
INSTANTIATE_TEST_SUITE_P(All, LateSoundTest, testing::Values(CVideoRender::kFreePort, CVideoRender::kTalkFramesPort));

TEST_P(LateSoundTest, IsNotLateForGood) {
    constexpr int16_t kBlocks = 170;
    constexpr int16_t kHeldUp = 50;  // two seconds
    constexpr size_t kSamples = 320;
    const bool bLive = GetParam() == CVideoRender::kFreePort;
    const CTestSoundCard card({}, CTestSoundCard::kRealTime);
    const Clip clip = MakeClip({.nPictures = bLive ? kBlocks : 1});
    CVideoRender render(nullptr);
    ASSERT_EQ(render.OpenStream(false, GetParam()), 0);
    if (bLive) render.OpenSound();
    const auto start = Clock::now();
    for (int16_t n = 0; n < kBlocks; ++n) {
        std::this_thread::sleep_until(start + std::max(n - kHeldUp, 0) * 40ms);
        const Samples block(kSamples, n);  // its number is what will be heard
        if (bLive) Feed(render, clip.frames[static_cast<size_t>(n)]);
        Feed(render, Sound(1, 16, 2, Bytes(AsBytes(block).begin(), AsBytes(block).end())));
    }
    const Samples heard = card.GetPlayed();
    ASSERT_FALSE(heard.empty());
    EXPECT_GT(heard.back(), kBlocks - 25);
}

// Some devices send the sound of a second at once.
TEST_F(VideoRenderTest, PlaysAllSoundThatComesInBursts) {
    const CTestSoundCard card({}, CTestSoundCard::kRealTime);
    CVideoRender render(nullptr);
    ASSERT_EQ(render.OpenStream(false), 0);
    render.OpenSound();
    const auto start = Clock::now();
    for (int nSecond = 0; nSecond < 3; ++nSecond) {
        std::this_thread::sleep_until(start + nSecond * 1s);
        for (int n = 0; n < 25; ++n)
            Feed(render, Sound(1, 14, 2, Bytes(320)));
    }
    EXPECT_TRUE(Await([&] {
        Feed(render, Sound(1, 14, 2, Bytes(20)));  // the card tells what has been heard when it gets more
        return card.GetPlayed().size() >= 3 * 8000;
    }));
}

// What has come late bridges the next halt.
TEST_F(VideoRenderTest, LosesLittleSoundOnALineThatHaltsAgainAndAgain) {
    constexpr int16_t kBlocks = 190;
    constexpr int kRound = 60;
    constexpr int kHalt = 30;  // in each round
    const CTestSoundCard card({}, CTestSoundCard::kRealTime);
    CVideoRender render(nullptr);
    ASSERT_EQ(render.OpenStream(false), 0);
    render.OpenSound();
    const auto start = Clock::now();
    for (int16_t n = 0; n < kBlocks; ++n) {
        std::this_thread::sleep_until(start + std::max<int>(n, n / kRound * kRound + kHalt) * 40ms);
        Feed(render, Sound(1, 14, 2, Bytes(320)));
    }
    EXPECT_GT(card.GetPlayed().size(), 115 * 320U);
}

TEST_F(VideoRenderTest, CapturesTheMicrophoneInBlocks) {
    const Samples tone = MakeTone(10 * 320 + 7);
    const CTestSoundCard card(tone);
    IPlayer& player = *GetPlayer();
    Samples heard;
    std::promise<void> stopped;
    const auto start = Clock::now();
    ASSERT_TRUE(player.StartCapture([&](std::span<const uint8_t> block) {
        EXPECT_EQ(block.size(), 640U);
        EXPECT_TRUE(AX_OS::IsLibraryThread());
        std::ranges::copy(ToSamples(block), std::back_inserter(heard));
        if (heard.size() < 3200) return;
        EXPECT_TRUE(player.StopCapture());
        stopped.set_value();
    }));
    ASSERT_EQ(stopped.get_future().wait_for(20s), std::future_status::ready);
    EXPECT_GE(Clock::now() - start, 390ms);
    EXPECT_FALSE(player.StopCapture());
    ShutdownPlayer();
    EXPECT_EQ(heard, Samples(tone.begin(), tone.begin() + 3200));

    CTestSoundCard::Remove();
    EXPECT_FALSE(player.StartCapture([](std::span<const uint8_t>) {}));
}

TEST_F(VideoRenderTest, KeepsNoMoreOfALiveStreamThanItsFluency) {
    CVideoRender render(nullptr, Collect());
    ASSERT_EQ(render.OpenStream(false), 0);
    EXPECT_EQ(render.AdjustFluency(7), 0);
    while (render.Slow()) {  // half a second for each picture
    }
    Feed(render, MakeClip({.picture = {2, 16, 64, 48}, .nPictures = 20}).GetStream());
    for (const int nLevel : {6, 2, 0}) {
        if (nLevel != 6) render.AdjustFluency(nLevel);
        EXPECT_TRUE(Await([&] { return std::ssize(GetDecoded().numbers) >= 20 - nLevel; }));
        std::this_thread::sleep_for(50ms);
        EXPECT_EQ(GetDecoded().numbers, Count(0, 20 - nLevel));
    }
}

TEST_F(VideoRenderTest, StaysNoSecondsBehindALiveStreamOfFewPictures) {
    CVideoRender render(nullptr, Collect());
    ASSERT_EQ(render.OpenStream(false), 0);
    while (render.Slow()) {  // 8 seconds for each picture
    }
    const auto start = Clock::now();
    Feed(render, MakeClip({.picture = {2, 1, 64, 48}, .nPictures = 20}).GetStream());
    EXPECT_TRUE(Await([&] { return GetDecoded().numbers == Count(0, 20); }));
    EXPECT_LT(Clock::now() - start, 8s);
}

TEST_F(VideoRenderTest, GoesOnDrawingALiveStreamThatItCannotFollow) {
    CTestDisplay display;
    std::atomic<int> nPictures{0};
    std::atomic<int> nDrawnBehind{0};
    const auto onPicture = [&](const DecodedPicture&) {
        std::this_thread::sleep_for(20ms);
        ++nPictures;
    };
    const auto onDraw = [&](void*) { nDrawnBehind += nPictures > 10 && nPictures < 110; };
    CVideoRender render(display.MakeWindow(), {.onPicture = onPicture, .onDraw = onDraw});
    ASSERT_EQ(render.OpenStream(false), 0);
    render.InputLiveData(MakeClip({.nPictures = 150}).GetStream());
    EXPECT_TRUE(Await([&] { return nPictures == 150; }));
    EXPECT_GE(nDrawnBehind, 4);
}

TEST_F(VideoRenderTest, CatchesUpWithALiveStreamOfSoundAlone) {
    constexpr size_t kBlocks = 2000;  // 80 seconds
    CVideoRender render(nullptr, Collect());
    ASSERT_EQ(render.OpenStream(false), 0);
    for (size_t n = 0; n < kBlocks; ++n)
        ASSERT_EQ(Feed(render, Sound(1, 14, 2, Bytes(320))), 1);
    PlayOut(render);
    EXPECT_EQ(GetDecoded().sound.size(), kBlocks * 320);
}

TEST_F(VideoRenderTest, KnowsNoTimeOfAPictureWithoutOne) {
    const Bytes jpeg = RunFfmpeg("-f rawvideo -pix_fmt gray -s 16x16", Bytes(256), "-pix_fmt yuvj420p -f mjpeg");
    CVideoRender render(nullptr);
    ASSERT_EQ(render.OpenStream(false), 0);
    for (const uint32_t nPackedTime : {kPackedTime, 0U}) {
        Feed(render, Frame{0xFD, 0, {0x81, 0, 3, 25}, jpeg, nPackedTime}.Make());
        PlayOut(render);
        EXPECT_EQ(render.GetOsdTime().has_value(), nPackedTime != 0);
    }
}

TEST_F(VideoRenderTest, TakesAPieceWholeOrNotAtAll) {
    const Clip clip = MakeClip();
    const Bytes large = KeyPicture(1, Bytes(1500000, 1));
    CVideoRender render(nullptr, Collect());
    EXPECT_EQ(Feed(render, large), 1) << "nothing is open";
    ASSERT_EQ(render.OpenStream(true), 0);
    render.Pause(true);
    EXPECT_EQ(Feed(render, std::span(large).first(1000000)), 1);
    EXPECT_EQ(render.GetBufferedCount(), 1) << "an unfinished frame doesn't count";
    EXPECT_EQ(Feed(render, std::span(large).subspan(1000000)), 1);
    EXPECT_EQ(render.GetBufferedCount(), 0);
    EXPECT_EQ(Feed(render, clip.frames[0]), 0);

    EXPECT_EQ(render.ResetBuffer(), 0);
    EXPECT_TRUE(Await([&] { return m_nRoomCalls == 1; }));
    EXPECT_EQ(Feed(render, clip.GetStream()), 1);
    EXPECT_EQ(Feed(render, std::span(large).first(100)), 1);
    EXPECT_EQ(render.StepBackward(false), 0);
    EXPECT_EQ(render.SetCurrentFrame(1), 0);
    EXPECT_EQ(render.StepForward(false), 1);
    EXPECT_EQ(render.StepForward(false), 1);
    EXPECT_TRUE(Await([&] { return GetDecoded().numbers == Count(0, 2); }));

    const auto start = Clock::now();
    EXPECT_EQ(render.StepForward(true), 1);
    render.FinishInput();
    EXPECT_TRUE(Await([&] { return m_nRoomCalls == 2; }));
    EXPECT_GE(Clock::now() - start, 22 * 40ms);
    EXPECT_EQ(render.GetBufferedCount(), 1);
    EXPECT_EQ(GetDecoded().numbers, Count(0, 25));
}

// Of memory that the player shares with the X server.
size_t CountSharedPictures() {
    std::ifstream maps("/proc/self/maps");
    size_t nCount = 0;
    for (std::string strLine; std::getline(maps, strLine);)
        nCount += strLine.find("memfd:qvplaysdk") != strLine.npos;
    return nCount;
}

class VideoWindowTest : public VideoRenderTest, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(All, VideoWindowTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "SharedMemory" : "Socket"; });

TEST_P(VideoWindowTest, LetsTheOwnerDrawOnEachPicture) {
    CTestDisplay display({.bSharesMemory = GetParam()});
    void* const hWindow = display.MakeWindow(601, 477);  // more than one request holds
    std::atomic<int> nLastDrawn{-1};
    CVideoRender render(hWindow, {.onDraw = [&](void* pContext) {
                            display.DrawMark(pContext);
                            nLastDrawn = display.GetPictureNumber(pContext);
                        }});
    ASSERT_EQ(render.OpenStream(false), 0);
    Feed(render, MakeClip({.nPictures = 5}).GetStream());
    PlayOut(render);
    EXPECT_EQ(nLastDrawn, 4);
    EXPECT_EQ(display.GetPictureNumber(hWindow), 4);
    EXPECT_TRUE(display.GetColour(hWindow, 1, 1).IsWhite());
    EXPECT_TRUE(display.GetColour(hWindow, 600, 476).IsWhite());

    display.Resize(hWindow, 333, 222);
    EXPECT_TRUE(Await([&] { return display.GetColour(hWindow, 332, 221).IsWhite(); }));
    EXPECT_EQ(CountSharedPictures(), GetParam() ? 1U : 0U);
    render.Close();
    EXPECT_EQ(CountSharedPictures(), 0U);
}

TEST_F(VideoRenderTest, ComesToRestThoughTheDrawCallbackSetsItsControls) {
    CTestDisplay display;
    std::atomic<int> nDrawn{0};
    CVideoRender render(display.MakeWindow(), {.onDraw = [&](void*) {
                            render.SetVideoEffect(200, 128, 128, 128);
                            render.SetDisplayRegion(0, 0, 32, 24);
                            ++nDrawn;
                        }});
    ASSERT_EQ(render.OpenStream(false), 0);
    Feed(render, MakeClip({.nPictures = 1}).GetStream());
    PlayOut(render);
    EXPECT_TRUE(Await([&] { return nDrawn >= 2; }));  // the picture, and once more for the change
    std::this_thread::sleep_for(100ms);
    render.Close();
    EXPECT_EQ(nDrawn, 2);
}

TEST_F(VideoRenderTest, AdjustsWhatIsDrawn) {
    CTestDisplay display;
    void* const hWindow = display.MakeWindow();
    CVideoRender render(hWindow);
    ASSERT_EQ(render.OpenStream(false), 0);
    Feed(render, MakeClip({.nPictures = 1, .nFirstNumber = 227}).GetStream());  // red 170, green and blue 70
    const struct {
        uint8_t nBrightness, nContrast, nHue, nSaturation;
        Colour expected;
    } cases[] = {
        {168, 128, 128, 128, {217, 117, 117}}, {128, 0, 128, 0, {130, 130, 130}},   {128, 128, 128, 0, {100, 100, 100}},
        {128, 128, 255, 128, {30, 130, 130}},  {127, 127, 127, 127, {170, 70, 70}},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(render.SetVideoEffect(row.nBrightness, row.nContrast, row.nHue, row.nSaturation), 1);
        EXPECT_TRUE(Await([&] {
            const Colour shown = display.GetColour(hWindow, 8, 8);
            return std::hypot(shown.nRed - row.expected.nRed, shown.nGreen - row.expected.nGreen,
                              shown.nBlue - row.expected.nBlue) < 12;
        })) << row.expected.nRed;
    }
    uint8_t values[4] = {};
    render.SetVideoEffect(255, 0, 10, 128);
    EXPECT_EQ(render.GetVideoEffect(values[0], values[1], values[2], values[3]), 1);
    EXPECT_THAT(values, testing::ElementsAre(255, 0, 9, 127));
}

TEST_F(VideoRenderTest, ShowsInAWindowThatReachesTheServerLate) {
    const Bytes stream = MakeClip({.nPictures = 5}).GetStream();
    CTestDisplay display;
    void* const hNext = static_cast<char*>(display.MakeWindow()) + 1;
    CVideoRender render(hNext, Collect());
    ASSERT_EQ(render.OpenStream(false), 0);
    Feed(render, stream);
    EXPECT_TRUE(Await([&] { return !GetDecoded().numbers.empty(); }));
    ASSERT_EQ(display.MakeWindow(), hNext);
    Feed(render, stream);
    PlayOut(render);
    EXPECT_EQ(display.GetPictureNumber(hNext), 4);
}

TEST_F(VideoRenderTest, GoesOnWithoutItsWindow) {
    const Bytes stream = MakeClip({.nPictures = 5}).GetStream();
    std::atomic<int> nComplaints{0};
    SetDiagnosticSink([&](std::string_view strLine) { nComplaints += strLine.find("is not drawn") != strLine.npos; });
    CTestDisplay display;
    enum { kNeverThere, kDestroyed, kServerGone, kNoServer };
    for (const int nCase : {kNeverThere, kDestroyed, kServerGone, kNoServer}) {
        m_decoded = {};
        void* const hWindow =
            nCase == kDestroyed || nCase == kServerGone ? display.MakeWindow() : reinterpret_cast<void*>(0x7654321);
        CVideoRender render(hWindow, Collect());
        ASSERT_EQ(render.OpenStream(false), 0);
        Feed(render, stream);
        EXPECT_TRUE(Await([&] { return !GetDecoded().numbers.empty(); }));
        if (nCase == kDestroyed) display.Destroy(hWindow);
        if (nCase == kServerGone) display.StopServer();
        Feed(render, stream);
        PlayOut(render);
        EXPECT_EQ(GetDecoded().numbers.size(), 10U);
        EXPECT_EQ(nComplaints, nCase + 1);
    }
    SetDiagnosticSink({});
}

TEST_F(VideoRenderTest, IsClosedFromInsideEachCallback) {
    const Bytes stream = MakeClip({.nPictures = 5, .nSoundCodec = 14}).GetStream();
    CTestDisplay display;
    for (int nCallback = 0; nCallback < 4; ++nCallback) {
        std::shared_ptr<CVideoRender> pRender;
        std::atomic<int> nCalls{0};
        auto pOwner = std::make_shared<int>();
        const std::weak_ptr<int> pWatched = pOwner;
        PlayCallbacks callbacks;
        {
            const auto close = [&, pHeld = std::move(pOwner)](const auto&...) {
                EXPECT_TRUE(AX_OS::IsLibraryThread());
                EXPECT_EQ(pRender->SetVolume(1), 1);
                EXPECT_EQ(pRender->Close(), 0);
                EXPECT_EQ(pRender->SetVolume(1), 0);
                ++nCalls;
            };
            if (nCallback == 0) callbacks.onPicture = close;
            if (nCallback == 1) callbacks.onSound = close;
            if (nCallback == 2) callbacks.onDraw = close;
            if (nCallback == 3) callbacks.onRoom = close;
        }
        pRender = std::make_shared<CVideoRender>(display.MakeWindow(), std::exchange(callbacks, {}));
        ASSERT_EQ(pRender->OpenStream(false), 0);
        Feed(*pRender, stream);
        pRender->FinishInput();
        EXPECT_TRUE(Await([&] { return pWatched.expired(); })) << "the callbacks are let go";
        ShutdownPlayer();
        EXPECT_EQ(nCalls, 1);
    }
}

TEST_F(VideoRenderTest, ClosesOnlyWhenARunningCallbackHasReturned) {
    std::atomic<int> nStage{0};
    CVideoRender render(nullptr, {.onSound = [&](const DecodedSound&) {
                            nStage = 1;
                            while (render.Fast() + render.Slow() > 0)  // until it finds the render closed
                                std::this_thread::yield();
                            std::this_thread::sleep_for(50ms);
                            nStage = 2;
                        }});
    ASSERT_EQ(render.OpenStream(false, CVideoRender::kFreePort), 0);
    Feed(render, Sound(1, 14, 2, Bytes(320)));
    ASSERT_TRUE(Await([&] { return nStage == 1; }));
    EXPECT_EQ(render.Close(), 0);
    EXPECT_EQ(nStage, 2);
    EXPECT_EQ(render.Close(), -1);
    EXPECT_EQ(render.OpenStream(false), -1);
}

TEST_F(VideoRenderTest, ServesManyStreamsWithFewThreads) {
    std::set<uint32_t> threads;
    for (int n = 0; n < 20; ++n) {
        CVideoRender render(nullptr, {.onSound = [&](const DecodedSound&) {
                                threads.insert(AX_OS::GetCurrentThreadNo());
                                if (n % 2 != 0) throw std::runtime_error("from the application");
                            }});
        ASSERT_EQ(render.OpenStream(false), 0);
        Feed(render, Sound(1, 14, 2, Bytes(320)));
        PlayOut(render);
        EXPECT_EQ(render.Close(), 0);
    }
    EXPECT_THAT(threads, testing::SizeIs(testing::AllOf(testing::Ge(1U), testing::Le(5U))));
}

// Some runtimes wait at the program's end for every thread that has called into them.
TEST_F(VideoRenderTest, EndsAThreadThatNobodyNeeds) {
    const Bytes sound = Sound(1, 14, 2, Bytes(320));
    std::promise<void> ended;
    CVideoRender render(nullptr, {.onSound = [&](const DecodedSound&) { ended.set_value_at_thread_exit(); }});
    ASSERT_EQ(render.OpenStream(false), 0);
    Feed(render, sound);
    PlayOut(render);
    EXPECT_EQ(render.Close(), 0);
    EXPECT_EQ(ended.get_future().wait_for(kPatience), std::future_status::ready);
    EXPECT_EQ(Decode(sound).sound.size(), 320U) << "another takes its place";
}

TEST_F(VideoRenderTest, RunsAtThePriorityOfWhoOpensIt) {
    for (const int nNice : {0, 10, 0}) {
        std::thread([&] {
            const int nOwn = getpriority(PRIO_PROCESS, 0) + nNice;
            EXPECT_EQ(setpriority(PRIO_PROCESS, 0, nOwn), 0);
            CVideoRender render(nullptr, {.onSound = [&](const DecodedSound&) {
                                    EXPECT_EQ(getpriority(PRIO_PROCESS, 0), std::min(nOwn, 19));
                                    if (nNice == 0) setpriority(PRIO_PROCESS, 0, 19);  // only of this thread
                                }});
            ASSERT_EQ(render.OpenStream(false), 0);
            Feed(render, Sound(1, 14, 2, Bytes(320)));
            PlayOut(render);
        }).join();
    }
}

TEST_F(VideoRenderTest, RunsOnTheProcessorsOfWhoOpensIt) {
    for (const int nProcessor : {0, 1}) {
        std::thread([&] {
            cpu_set_t own{};
            CPU_SET(nProcessor, &own);
            if (sched_setaffinity(0, sizeof(own), &own) != 0) return;  // it isn't for this process
            CVideoRender render(nullptr,
                                {.onSound = [&](const DecodedSound&) { EXPECT_EQ(sched_getcpu(), nProcessor); }});
            ASSERT_EQ(render.OpenStream(false), 0);
            Feed(render, Sound(1, 14, 2, Bytes(320)));
            PlayOut(render);
        }).join();
    }
}

// Meant for the address sanitizer. What is whole again at the end is shown.
TEST_F(VideoRenderTest, SurvivesDamagedAndCutStreams) {
    std::mt19937 random(1);
    const Bytes whole = MakeClip({.picture = {2, 25, 48, 32}, .nPictures = 3, .nFirstNumber = 500}).GetStream();
    for (const auto& [nCodec, nSoundCodec] : {std::pair<uint8_t, int>{1, 26}, {2, 18}, {3, 16}, {12, 10}}) {
        const Bytes clip =
            MakeClip({.picture = {nCodec, 25, 64, 48}, .nBPictures = nCodec == 3 ? 0 : 2, .nSoundCodec = nSoundCodec})
                .GetStream();
        Bytes stream;
        for (int nRound = 0; nRound < 12; ++nRound) {
            Bytes damaged(clip.begin(), clip.end() - random() % 500);
            for (int n = 0; n < 10 * nRound; ++n)
                damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
            Append(stream, damaged);
        }
        Append(stream, Bytes(4));  // a frame cut in its last bytes would take them from the next
        Append(stream, whole);
        const std::vector<int> numbers = Decode(stream).numbers;
        ASSERT_GT(numbers.size(), 3U);
        EXPECT_EQ(std::vector(numbers.end() - 3, numbers.end()), Count(500, 3));
    }
}

}  // namespace
