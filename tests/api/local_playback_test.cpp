// Local files through the exported functions, judged by what reaches the window and the sound card.
#include <fstream>

#include "api/api_test.h"
#include "runtime/settings.h"
#include "simulator/test_desktop.h"

namespace {

using namespace media_test;
using Clock = std::chrono::steady_clock;

std::string ToText(const DateTime& time) {
    char szText[80];
    std::snprintf(szText, sizeof(szText), "%u-%u-%u %u:%u:%u", time.dwYear, time.dwMonth, time.dwDay, time.dwHour,
                  time.dwMinute, time.dwSecond);
    return szText;
}

std::vector<std::string> GetTimes(int32_t lPlayHandle) {
    DateTime times[3];
    std::memset(times, 0xFF, sizeof(times));
    EXPECT_EQ(QVNET_GetPlayBackOsdTime(lPlayHandle, &times[0], &times[1], &times[2]), 1);
    return {ToText(times[0]), ToText(times[1]), ToText(times[2])};
}

testing::AssertionResult FailsWith(int32_t nResult, uint32_t nError) {
    if (nResult == 0 && QVNET_GetLastError() == nError) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "result " << nResult << ", last error " << std::hex << QVNET_GetLastError();
}

class LocalPlaybackTest : public ApiTest {
  protected:
    // With its position told to m_events.
    int32_t Play(const Bytes& stream) {
        WriteFile(m_strPath, stream);
        return QVNET_PlayBackLocalFile(m_strPath.c_str(), m_hWindow, OnPosition, &m_events);
    }
    static void OnPosition(int32_t, uint32_t dwTotal, uint32_t dwPosition, void* pUser) {
        static_cast<CEvents*>(pUser)->Add(std::to_string(dwPosition) + " of " + std::to_string(dwTotal));
    }
    // Paused at a picture.
    int32_t Show(const Bytes& stream, int32_t nFrame) {
        const int32_t lPlayHandle = Play(stream);
        EXPECT_EQ(QVNET_PausePlayBack(lPlayHandle, 1), 1);
        EXPECT_EQ(QVNET_SetFramePlayBack(lPlayHandle, nFrame), 1);
        return lPlayHandle;
    }
    int GetShown() { return m_display.GetPictureNumber(m_hWindow); }
    bool Shows(int nNumber) {
        return Await([&] { return GetShown() == nNumber; });
    }

    CTestDisplay m_display;
    void* const m_hWindow = m_display.MakeWindow();
    const TestFolder m_folder;
    const std::string m_strPath = m_folder / "clip.raw";
};

class LocalPlaybackCodecTest : public LocalPlaybackTest, public testing::WithParamInterface<std::pair<int, int>> {};

TEST_P(LocalPlaybackCodecTest, StepsJumpsAndSeeks) {
    const auto [nCodec, nBPictures] = GetParam();
    const Bytes stream = MakeClip({.picture = {static_cast<uint8_t>(nCodec), 25, 64, 48},
                                   .nPictures = 90,
                                   .nBPictures = nBPictures,
                                   .nSoundCodec = 14})
                             .GetStream();
    const int32_t lPlay = Show(stream, 0);
    EXPECT_EQ(lPlay / 100000000, 6);
    int32_t frames[2] = {};
    EXPECT_EQ(QVNET_GetFramePlayBack(lPlay, &frames[0], nullptr), 0);
    EXPECT_EQ(QVNET_GetFramePlayBack(lPlay, nullptr, &frames[1]), 0);
    EXPECT_THAT(frames, testing::Each(90));

    EXPECT_EQ(QVNET_StepPlayBack(lPlay, 1), 0) << "it isn't stepping";
    EXPECT_EQ(QVNET_StepBackwardPlayBack(lPlay, 0), 0);
    for (int n = 1; n <= 32; ++n) {
        ASSERT_EQ(QVNET_StepPlayBack(lPlay, 0), 1);
        ASSERT_TRUE(Shows(n)) << n;
    }
    for (int n = 31; n >= 0; --n) {
        ASSERT_EQ(QVNET_StepBackwardPlayBack(lPlay, 0), 1);
        ASSERT_TRUE(Shows(n)) << n;
    }
    for (const int n : {89, 40, 88, 19}) {
        EXPECT_EQ(QVNET_SetFramePlayBack(lPlay, n), 1);
        EXPECT_TRUE(Shows(n)) << n;
        EXPECT_EQ(QVNET_StepPlayBack(lPlay, 0), n == 89 ? 0 : 1);
    }
    EXPECT_EQ(QVNET_SetFramePlayBack(lPlay, 90), 0);
    EXPECT_EQ(QVNET_SetFramePlayBack(lPlay, -1), 0);

    const auto nSize = static_cast<uint32_t>(stream.size());
    EXPECT_EQ(QVNET_SeekPlayBack(lPlay, QVNET_SEEK_NONE, nSize - 1), 1);
    EXPECT_TRUE(Shows(75));
    EXPECT_EQ(QVNET_SeekPlayBack(lPlay, 2, 0), 1);
    EXPECT_TRUE(FailsWith(QVNET_SeekPlayBack(lPlay, 4, 0), QVNET_ERROR_PARAMETER));
    EXPECT_TRUE(FailsWith(QVNET_SeekPlayBack(lPlay, QVNET_SEEK_NONE, nSize), QVNET_ERROR_PARAMETER));
    EXPECT_TRUE(FailsWith(QVNET_SeekPlayBack(lPlay, QVNET_SEEK_NONE, QVNET_SEEK_NONE), QVNET_ERROR_PARAMETER));
    EXPECT_TRUE(Shows(50));
    EXPECT_THAT(GetTimes(lPlay), testing::ElementsAre("2023-5-6 7:8:11", "2023-5-6 7:8:9", "2023-5-6 7:8:13"));

    QVNET_SetFramePlayBack(lPlay, 84);
    EXPECT_EQ(QVNET_StepPlayBack(lPlay, 1), 1);
    EXPECT_TRUE(Shows(89));
    EXPECT_EQ(QVNET_StopPlayBack(lPlay), 1);
    EXPECT_TRUE(FailsWith(QVNET_StopPlayBack(lPlay), QVNET_ERROR_INVALID_HANDLE));
}
INSTANTIATE_TEST_SUITE_P(All, LocalPlaybackCodecTest,
                         testing::Values(std::pair{2, 0}, std::pair{2, 2}, std::pair{1, 2}, std::pair{12, 3},
                                         std::pair{3, 0}));

TEST_F(LocalPlaybackTest, PlaysAtItsSpeedWithSoundOnlyAtTheNormalOne) {
    const CTestSoundCard card;
    const int32_t lPlay = Show(MakeClip({.nPictures = 50, .nSoundCodec = 16}).GetStream(), 0);
    ASSERT_EQ(QVNET_OpenSound(lPlay), 1);
    const auto playThrough = [&] {
        const auto start = Clock::now();
        QVNET_PausePlayBack(lPlay, 0);
        EXPECT_TRUE(Shows(49));
        return Clock::now() - start;
    };
    const auto normal = playThrough();
    EXPECT_GE(normal, 49 * 40ms);
    EXPECT_TRUE(m_events.AwaitEvent("2 of 2"));
    EXPECT_EQ(GetShown(), 49);
    EXPECT_THAT(GetTimes(lPlay), testing::ElementsAre("2023-5-6 7:8:10", "2023-5-6 7:8:9", "2023-5-6 7:8:11"));

    QVNET_PausePlayBack(lPlay, 1);
    QVNET_SeekPlayBack(lPlay, 0, 0);
    ASSERT_TRUE(Shows(0));
    for (const int32_t nResult : {1, 1, 1, 0})
        EXPECT_EQ(QVNET_FastPlayBack(lPlay), nResult);
    EXPECT_EQ(QVNET_SlowPlayBack(lPlay), 1);
    const auto fast = playThrough();
    EXPECT_GE(fast, 49 * 10ms);
    EXPECT_LT(fast, normal);
    QVNET_StopPlayBack(lPlay);
    EXPECT_EQ(card.GetPlayed(), MakeTone(16000));
}

TEST_F(LocalPlaybackTest, TellsNoPositionWhilePausedAndStopsFromItsCallback) {
    WriteFile(m_strPath, MakeClip().GetStream());
    const auto stop = [](int32_t lPlayHandle, uint32_t, uint32_t, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("stopped " + std::to_string(QVNET_StopPlayBack(lPlayHandle)));
    };
    const int32_t lPaused = Show(ReadFile(m_strPath), 0);
    const int32_t lStopping = QVNET_PlayBackLocalFile(m_strPath.c_str(), m_display.MakeWindow(), stop, &m_events);
    EXPECT_TRUE(m_events.AwaitEvent("stopped 1"));
    EXPECT_TRUE(FailsWith(QVNET_NormalPlayBack(lStopping), QVNET_ERROR_INVALID_HANDLE));
    EXPECT_FALSE(m_events.Has("0 of 1"));
    QVNET_PausePlayBack(lPaused, 0);
    EXPECT_TRUE(m_events.AwaitEvent("1 of 1"));  // and it is left to the clean-up
}

TEST_F(LocalPlaybackTest, FollowsTheWindowAndTheRegionAndSavesSnapshots) {
    const int32_t lPlay = Show(MakeClip().GetStream(), 17);
    m_display.Resize(m_hWindow, 301, 203);
    EXPECT_TRUE(Await([&] { return m_display.GetColour(m_hWindow, 300, 202).IsWhite(); }));
    EXPECT_EQ(GetPictureNumber(m_display.GetColour(m_hWindow, 120, 90)), 17);

    EXPECT_EQ(QVNET_SetDisplayRegion(lPlay, 9, 0, 9, 5), 0);
    EXPECT_EQ(QVNET_SetDisplayRegion(lPlay, 41, 31, 1000, 1000), 1);
    EXPECT_TRUE(Await([&] { return m_display.GetColour(m_hWindow, 8, 8).IsWhite(); }));
    for (const auto& [szName, szMagic] : {std::pair{"a.jpg", "\xFF\xD8"}, {"a.jpeg", "\xFF\xD8"}, {"a.png", "BM"}}) {
        ASSERT_EQ(QVNET_CapturePicture(lPlay, (m_folder / szName).c_str()), 1);
        const Bytes file = ReadFile(m_folder / szName);
        EXPECT_EQ(std::string(file.begin(), file.begin() + 2), szMagic);
        EXPECT_EQ(GetPictureNumber(RunFfmpeg("", file, "-vf scale=out_range=tv -pix_fmt yuv420p -f rawvideo"), 64, 48),
                  17);
    }
    EXPECT_TRUE(FailsWith(QVNET_CapturePicture(lPlay, (m_folder / "none/a.jpg").c_str()), QVNET_ERROR_FILE));
    EXPECT_EQ(QVNET_SetDisplayRegion(lPlay, 0, 0, 0, 0), 1);
    EXPECT_TRUE(Shows(17));

    m_display.Destroy(m_hWindow);
    QVNET_PausePlayBack(lPlay, 0);
    EXPECT_TRUE(m_events.AwaitEvent("1 of 1"));
}

// 50 seconds, a hole of 128 MiB, and one more second: total time and offset multiply to more than 32 bits.
TEST_F(LocalPlaybackTest, SeeksByOffsetInALargeFile) {
    constexpr uint32_t kHole = 1U << 27;
    const ClipSettings first{.picture = {2, 1, 64, 48}, .nPictures = 50};
    WriteFile(m_strPath, MakeClip(first).GetStream());
    std::filesystem::resize_file(m_strPath, kHole);
    const Bytes rest =
        MakeClip({.picture = first.picture, .nPictures = 1, .nFirstNumber = 50, .nFirstSecond = 3600}).GetStream();
    std::ofstream(m_strPath, std::ios::app) << std::string(rest.begin(), rest.end());
    const int32_t lPlay = QVNET_PlayBackLocalFile(m_strPath.c_str(), m_hWindow, nullptr, nullptr);
    QVNET_PausePlayBack(lPlay, 1);
    EXPECT_EQ(QVNET_SeekPlayBack(lPlay, QVNET_SEEK_NONE, kHole), 1);
    EXPECT_TRUE(Shows(50));
}

TEST_F(LocalPlaybackTest, PlaysWhatIsLeftOfADamagedFile) {
    Clip clip = MakeClip({.nPictures = 30});
    clip.frames.front().erase(clip.frames.front().begin(), clip.frames.front().begin() + 20);
    clip.frames[19][14] = 0x10;  // a length far beyond the end of the file
    clip.frames.back().resize(30);
    const int32_t lPlay = Show(clip.GetStream(), 0);
    EXPECT_TRUE(Shows(10));
    int32_t nFrames = 0;
    QVNET_GetFramePlayBack(lPlay, &nFrames, nullptr);
    EXPECT_EQ(nFrames, 18);
    EXPECT_EQ(QVNET_NormalPlayBack(lPlay), 1);
    EXPECT_TRUE(Shows(28));
}

TEST_F(LocalPlaybackTest, PlaysSoundAloneAndKnowsNoPictureTime) {
    Bytes stream;
    for (uint32_t n = 0; n < 30; ++n)
        Append(stream, Frame{0xF0, n, {0x83, 1, 14, 2}, Bytes(320), kPackedTime + n / 25}.Make());
    const int32_t lPlay = Play(stream);
    EXPECT_THAT(GetTimes(lPlay), testing::Each("0-0-0 0:0:0"));
    EXPECT_EQ(QVNET_CapturePicture(lPlay, (m_folder / "a.bmp").c_str()), 0);
    EXPECT_EQ(QVNET_SeekPlayBack(lPlay, 1, 0), 1);
    EXPECT_TRUE(m_events.AwaitEvent("2 of 2"));
}

TEST_F(LocalPlaybackTest, RefusesWhatItCannotPlay) {
    const Bytes stream = MakeClip().GetStream();
    const auto open = [&](const char* szPath) { return QVNET_PlayBackLocalFile(szPath, m_hWindow, nullptr, nullptr); };
    EXPECT_TRUE(FailsWith(open(nullptr), QVNET_ERROR_PARAMETER));
    EXPECT_TRUE(FailsWith(QVNET_PlayBackLocalFile("a", nullptr, nullptr, nullptr), QVNET_ERROR_PARAMETER));
    EXPECT_TRUE(FailsWith(open(m_strPath.c_str()), QVNET_ERROR_FILE));
    EXPECT_TRUE(FailsWith(open((m_folder / ".").c_str()), QVNET_ERROR_FILE));
    EXPECT_TRUE(FailsWith(Play({}), QVNET_ERROR_FILE));
    EXPECT_TRUE(
        FailsWith(Play(RunFfmpeg("-f rawvideo -pix_fmt gray -s 16x16", Bytes(2560), "-f mp4")), QVNET_ERROR_FILE));

    SetSetting("player.library", "/nonexistent");
    EXPECT_TRUE(FailsWith(Play(stream), QVNET_ERROR_NOT_SUPPORTED));
    ClearSetting("player.library");

    DateTime time{};
    const int32_t lPlay = Play(stream);
    EXPECT_TRUE(FailsWith(QVNET_GetPlayBackOsdTime(lPlay, &time, nullptr, &time), QVNET_ERROR_PARAMETER));
    for (const int32_t lOther : {0, -1, 2, 100000002, lPlay + 1}) {
        int32_t nFrames = -7;
        EXPECT_TRUE(FailsWith(QVNET_GetPlayBackOsdTime(lOther, &time, &time, &time), QVNET_ERROR_INVALID_HANDLE));
        EXPECT_TRUE(FailsWith(QVNET_SeekPlayBack(lOther, 0, 0), QVNET_ERROR_INVALID_HANDLE));
        EXPECT_TRUE(FailsWith(QVNET_GetFramePlayBack(lOther, &nFrames, &nFrames), QVNET_ERROR_INVALID_HANDLE));
        EXPECT_EQ(nFrames, -7);
    }
}

// Another test of this process may have loaded the player, so the login happens in a new one.
TEST(PlayerLoadingDeathTest, ALoginLoadsNoPlayer) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto countPlayersAfterLogin = [] {
        CSimulatedDevice device;
        QVNET_Init(nullptr, nullptr);
        int nCount = LogIn(device) > 0 ? 0 : 1;
        std::ifstream mappings("/proc/self/maps");
        for (std::string strLine; std::getline(mappings, strLine);) {
            for (const char* szLibrary : {"libqvplaysdk", "libavcodec", "libasound"})
                nCount += strLine.find(szLibrary) != std::string::npos;
        }
        return nCount;
    };
    EXPECT_EXIT(_exit(countPlayersAfterLogin()), testing::ExitedWithCode(0), "");
}

}  // namespace
