// Live views: what the application gets of them, and snapshots.
#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>

#include <future>
#include <list>
#include <numeric>

#include "api/live_test.h"
#include "runtime/data_center_ex.h"
#include "runtime/settings.h"
#include "simulator/talk_partner.h"
#include "simulator/test_desktop.h"

namespace {

using namespace media_test;

class LiveView : public ApiTest {
  protected:
    ~LiveView() override { QVNET_Logout(m_lLoginID); }

    CLiveDevice m_live;
    const int32_t m_lLoginID = m_live.LogIn();
    const TestFolder m_folder;
};

// How many pictures a player finds in a file.
int CountPictures(const std::string& strPath) {
    const std::string strCommand =
        "ffprobe -v error -select_streams v -count_frames -of csv=p=0 -show_entries "
        "stream=nb_read_frames " +
        strPath + " > " + strPath + ".count";
    int nPictures = -1;
    if (std::system(strCommand.c_str()) == 0) std::ifstream(strPath + ".count") >> nPictures;
    return nPictures;
}

// Tells each call of an extended callback as a line, its record as numbers.
void Describe(int32_t, uint32_t nType, const uint8_t* pData, uint32_t nLength, void* pInfo, void* pUser) {
    std::string strLine = std::to_string(nType) + " " + std::string(pData, pData + (nType == 0 ? 0 : nLength));
    if (pInfo) {
        const auto* const pBytes = static_cast<const uint8_t*>(pInfo);
        for (int i = 0; i < 4; ++i)
            strLine += " " + std::to_string(pBytes[i]);
        for (int i = 1; i < 11; ++i)
            strLine += " " + std::to_string(static_cast<const uint32_t*>(pInfo)[i]);
    }
    static_cast<CEvents*>(pUser)->Add(strLine);
}

TEST_F(LiveView, FramesComeWithTheirRecords) {
    Bytes stream = KeyPicture(7, Text("a key picture"), {.nCodec = 12});
    Append(stream, Sound(8, 14, 4, Text("sound in A-law"), 0));
    Append(stream, Sound(9, 23, 2, Text("sound as speech"), 2));
    Append(stream, OtherPicture(10, Text("another picture")));
    CViewer viewer(m_lLoginID, 0);
    CEvents pictures;
    ASSERT_EQ(QVNET_SetRealDataCallBackEx(viewer.GetHandle(), Describe, &pictures, QVNET_WANT_VIDEO_FRAMES), 1);
    m_live.cameras.Send({0, 0}, stream, 13);
    EXPECT_TRUE(pictures.AwaitEvent("1 another picture 7 1 0 0 0 0 2023 5 6 7 8 9 4660 10"));
    EXPECT_TRUE(pictures.Has("1 a key picture 11 0 25 0 640 480 2023 5 6 7 8 9 4660 7"));
    EXPECT_TRUE(viewer.Gets(stream)) << "the plain callback keeps its user word";

    const std::string strALaw = "4 sound in A-law 2 1 2 16 0 2023 5 6 7 8 9 4660 8 0";
    EXPECT_FALSE(pictures.Has(strALaw) || pictures.Has("0 "));
    QVNET_SetRealDataCallBackEx(viewer.GetHandle(), Describe, &m_events, QVNET_WANT_AUDIO_FRAMES | QVNET_WANT_RAW);
    m_live.cameras.Send({0, 0}, stream, stream.size());
    EXPECT_TRUE(m_events.AwaitEvent("4 sound as speech 10 2 0 32 2 2023 5 6 7 8 9 4660 9 0"));
    EXPECT_TRUE(m_events.Has(strALaw) && m_events.Has("0 "));
}

TEST_F(LiveView, GoesOnSavingAfterAReconnectionAndALogoutFinishesTheFiles) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const Bytes clip = MakeClip({.nPictures = 20}).GetStream();
    const std::string strRaw = m_folder / "a.mp4.mp4", strMp4 = m_folder / "b.mp4";
    CViewer viewer(m_lLoginID, 1), stopped(m_lLoginID, 2);
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), strRaw.c_str()), 1);
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), strMp4.c_str()), 1);
    EXPECT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "second.mp4").c_str()), 0);
    EXPECT_EQ(std::system(("! ls -l /proc/self/fd | grep -F '" + m_folder / "" + "'").c_str()), 0)
        << "children inherit the files";
    m_live.cameras.Send({1, 0}, clip, 333);
    EXPECT_TRUE(viewer.Gets(clip));

    m_live.device.GoOffline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
    EXPECT_EQ(QVNET_StopRealPlay(stopped.GetHandle()), 1);
    m_live.device.GoOnline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    m_live.Sync(m_lLoginID);
    EXPECT_TRUE(m_live.cameras.AwaitStreams(1));
    m_live.cameras.Send({1, 0}, clip, 333);
    EXPECT_TRUE(viewer.Gets(clip));

    EXPECT_EQ(QVNET_Logout(m_lLoginID), 1);
    Bytes twice = clip;
    Append(twice, clip);
    EXPECT_TRUE(ReadFile(strRaw) == twice);
    EXPECT_EQ(CountPictures(strMp4), 40);
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(LiveView, GoesOnSavingWhenTheNextFileCannotBeMade) {
    CViewer viewer(m_lLoginID, 0);
    const std::string strFirst = m_folder / "first", strSecond = m_folder / "second";
    Bytes sent;
    const auto send = [&](uint8_t nSeed) {
        m_live.cameras.Send({0, 0}, MakeLiveBytes(nSeed));
        Append(sent, MakeLiveBytes(nSeed));
        EXPECT_TRUE(viewer.Gets(MakeLiveBytes(nSeed)));
    };
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), strFirst.c_str()), 1);
    send(1);
    EXPECT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "no/folder").c_str()), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
    send(2);
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), strSecond.c_str()), 1);
    EXPECT_TRUE(ReadFile(strFirst) == std::exchange(sent, {}));
    send(3);
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 1);
    EXPECT_TRUE(ReadFile(strSecond) == sent);
}

TEST_F(LiveView, TellsWhatCouldNotBeSaved) {
    CViewer viewer(m_lLoginID, 0);
    EXPECT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "no/folder").c_str()), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
    std::filesystem::create_symlink("/dev/full", m_folder / "full");
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "full").c_str()), 1);
    m_live.cameras.Send({0, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 1);
}

// A pipe that nobody reads is as slow as a disk can be.
class LiveViewIntoAPipe : public LiveView {
  protected:
    void SetUp() override {
        Intervals().nCallbackEndWaitMs = 300;
        ASSERT_EQ(mkfifo(m_strPipe.c_str(), 0600), 0);
    }
    void TearDown() override { Intervals().nCallbackEndWaitMs = 3000; }

    void AwaitFullPipe() const {
        const CFileDescriptor pipe(open(m_strPipe.c_str(), O_RDONLY | O_NONBLOCK));
        EXPECT_TRUE(Await([&] {
            int nBytes = 0;
            return ioctl(pipe.Get(), FIONREAD, &nBytes) == 0 && nBytes >= 60'000;
        }));
    }

    const std::string m_strPipe = m_folder / "pipe";
};

TEST_F(LiveViewIntoAPipe, AStopDoesNotWaitForAReaderThatHasGone) {
    CViewer viewer(m_lLoginID, 0);
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), m_strPipe.c_str()), 1);
    std::promise<Bytes> promise;
    std::thread reader([&] {
        std::ifstream pipe(m_strPipe, std::ios::binary);
        Bytes read(9001);
        pipe.read(reinterpret_cast<char*>(read.data()), std::ssize(read));
        promise.set_value(read);
    });
    m_live.cameras.Send({0, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
    EXPECT_TRUE(promise.get_future().get() == MakeLiveBytes(1));
    reader.join();

    const Bytes much = MakeLiveBytes(2, 300'000);
    const auto sendMuch = [&] { m_live.cameras.Send({0, 0}, much, 100'000); };  // the first piece fills the pipe
    sendMuch();
    AwaitFullPipe();
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
    EXPECT_TRUE(viewer.Gets(much)) << "the view goes on";
    EXPECT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "next").c_str()), 1);
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 1);

    std::filesystem::create_symlink(m_strPipe, m_folder / "pipe.mp4");
    EXPECT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "pipe.mp4").c_str()), 0);
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), m_strPipe.c_str()), 1);
    sendMuch();
    AwaitFullPipe();
    EXPECT_EQ(QVNET_Logout(m_lLoginID), 1);
}

TEST_F(LiveViewIntoAPipe, ACleanupWaitsOnceForAllWritesThatHang) {
    Intervals().nCallbackEndWaitMs = 500;
    std::list<CLiveDevice> devices(4);
    for (CLiveDevice& device : devices) {
        const int32_t lLoginID = device.LogIn();
        const int32_t lHandle = QVNET_RealPlayEx(lLoginID, 0, nullptr, QVNET_PLAY_REAL);
        const std::string strPipe = m_strPipe + std::to_string(lHandle);
        ASSERT_EQ(mkfifo(strPipe.c_str(), 0600), 0);
        ASSERT_EQ(QVNET_SaveRealData(lHandle, strPipe.c_str()), 1);
        device.cameras.Send({0, 0}, MakeLiveBytes(1, 300'000));
        device.Sync(lLoginID);
    }
    const auto start = std::chrono::steady_clock::now();
    QVNET_Cleanup();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(1500));
}

TEST_F(LiveViewIntoAPipe, TellsWhatWasDroppedBehindASlowDisk) {
    SetSetting("stream.limit", "100000");
    const int32_t lLoginID = m_live.LogIn(QVNET_LOGIN_ADDRESS_OLD);
    ClearSetting("stream.limit");
    CViewer viewer(lLoginID, 0);
    ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), m_strPipe.c_str()), 1);
    const CFileDescriptor reader(open(m_strPipe.c_str(), O_RDONLY | O_NONBLOCK));
    for (uint32_t i = 0; i < 30; ++i)
        m_live.device.Push(CDeviceFrame(0xBC, MakeStreamBody(i, 10000)));
    m_live.Sync(lLoginID);
    Bytes piece(100'000);
    EXPECT_TRUE(Await([&] {
        while (read(reader.Get(), piece.data(), piece.size()) > 0) {
            // all that has been kept
        }
        return viewer.GetBytes().size() >= 80'000;
    }));
    EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
    QVNET_Logout(lLoginID);
}

TEST_F(LiveView, TellsOfAnMp4FileWithoutItsPictures) {
    CViewer viewer(m_lLoginID, 0);
    const std::pair<Bytes, int32_t> cases[] = {
        {OtherPicture(1, Bytes(100, 0x55)), 1},  // a key picture may still have come
        {KeyPicture(2, Bytes(100, 0x55), {.nCodec = 3}), 0},
    };
    for (const auto& [stream, nResult] : cases) {
        ASSERT_EQ(QVNET_SaveRealData(viewer.GetHandle(), (m_folder / "gate.mp4").c_str()), 1);
        m_live.cameras.Send({0, 0}, stream);
        EXPECT_TRUE(viewer.Gets(stream));
        EXPECT_EQ(QVNET_StopSaveRealData(viewer.GetHandle()), nResult);
    }
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
}

TEST_F(LiveView, ACallbackMayAskStopAndLogOut) {
    for (const bool bLogout : {false, true}) {
        const int32_t lLoginID = m_live.LogIn(QVNET_LOGIN_ADDRESS_OLD);  // data and answers share a link
        CViewer viewer(lLoginID, 0, QVNET_PLAY_REAL, [&](int32_t lHandle) {
            m_live.Sync(lLoginID);
            const int32_t nResult = bLogout ? QVNET_Logout(lLoginID) : QVNET_StopRealPlay(lHandle);
            m_events.Add("ended " + std::to_string(lHandle * nResult));
        });
        m_live.Sync(lLoginID);
        m_live.cameras.Send({0, 0}, MakeLiveBytes(1), 100);
        EXPECT_TRUE(m_events.AwaitEvent("ended " + std::to_string(viewer.GetHandle())));
        EXPECT_EQ(viewer.GetBytes().size(), 100U);
        QVNET_Logout(lLoginID);
    }
}

TEST_F(LiveView, BlockedCallbacksLoseTheNewestDataAndHoldUpNobody) {
    SetSetting("stream.limit", "100000");
    std::promise<void> release;
    const auto released = release.get_future().share();
    // More logins than there are threads to receive.
    std::list<std::pair<int32_t, CViewer>> blocked;
    for (uint32_t i = 0; i < std::min(2 * std::thread::hardware_concurrency() + 3, 40U); ++i) {
        const int32_t lLoginID = m_live.LogIn(QVNET_LOGIN_ADDRESS_OLD);
        blocked.emplace_back(std::piecewise_construct, std::tuple(lLoginID),
                             std::tuple(lLoginID, 0, QVNET_PLAY_REAL, [released](int32_t) { released.wait(); }));
    }
    ClearSetting("stream.limit");
    m_live.device.Push(CDeviceFrame(0xBC, "first"));
    for (auto& [lLoginID, viewer] : blocked)
        EXPECT_TRUE(viewer.Gets(Text("first")));

    Bytes kept;
    for (uint32_t i = 0; i < 30; ++i) {
        m_live.device.Push(CDeviceFrame(0xBC, MakeStreamBody(i, 10000)));
        if (i < 9) Append(kept, MakeLiveBytes(i, 10000));
    }
    for (auto& [lLoginID, viewer] : blocked)
        m_live.Sync(lLoginID);
    CViewer other(m_lLoginID, 1);
    m_live.cameras.Send({1, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(other.Gets(MakeLiveBytes(1)));

    release.set_value();
    for (auto& [lLoginID, viewer] : blocked)
        EXPECT_TRUE(viewer.Gets(kept));
    m_live.device.Push(CDeviceFrame(0xBC, "next"));
    EXPECT_TRUE(blocked.front().second.Gets(Text("next")));
}

TEST_F(LiveView, AStopWaitsForTheRunningCallback) {
    std::atomic<bool> bReturned = false;
    CViewer viewer(m_lLoginID, 0, QVNET_PLAY_REAL, [&](int32_t) {
        m_live.device.WaitFor(0x11, 2);
        std::this_thread::sleep_for(50ms);
        bReturned = true;
    });
    m_live.cameras.Send({0, 0}, Text("one"));
    EXPECT_TRUE(viewer.Gets(Text("one")));
    EXPECT_EQ(QVNET_StopMultiPlay(viewer.GetHandle()), 1);
    EXPECT_TRUE(bReturned);
}

// --- The player

void DescribeDecoded(int32_t, uint32_t nType, const uint8_t* pData, uint32_t nLength, void* pInfo, void* pUser) {
    auto& events = *static_cast<CEvents*>(pUser);
    if (nType == QVNET_DATA_DECODED_VIDEO) {
        EXPECT_EQ(reinterpret_cast<uintptr_t>(pInfo), 64U * 65536 + 48);
        events.Add("picture " + std::to_string(GetPictureNumber({pData, nLength}, 64, 48)));
    } else {
        const auto& info = *static_cast<const DecodedSoundInfo*>(pInfo);
        events.Add("sound " + std::to_string(info.byChannels * info.byBits * info.nSampleRate));
    }
}

TEST_F(LiveView, DecodesWithoutAWindow) {
    CViewer viewer(m_lLoginID, 0);
    ASSERT_EQ(QVNET_SetRealDataCallBackEx(viewer.GetHandle(), DescribeDecoded, &m_events,
                                          QVNET_WANT_DECODED_VIDEO | QVNET_WANT_DECODED_AUDIO),
              1);
    m_live.cameras.Send({0, 0}, MakeClip({.nSoundCodec = 14}).GetStream(), 777);
    EXPECT_TRUE(m_events.AwaitEvent("picture 15"));
    EXPECT_TRUE(m_events.Has("picture 0"));
    EXPECT_TRUE(m_events.AwaitEvent("sound 128000"));
}

// What has been held up comes at once, while the player is still at the first picture.
class LiveViewAfterAStall : public LiveView {
  protected:
    std::vector<int> Decode(int nPictures, size_t nLeastPicture = 16'000'000 / 8 / 25) {
        const Bytes stream = MakeClip({.nPictures = nPictures, .nLeastPicture = nLeastPicture}).GetStream();
        m_nToCome = std::ssize(stream);
        const int32_t lHandle = QVNET_RealPlay(m_lLoginID, 0, nullptr);
        QVNET_SetRealDataCallBackEx(lHandle, OnData, this, QVNET_WANT_RAW | QVNET_WANT_DECODED_VIDEO);
        m_live.cameras.Send({0, 0}, stream, 32000);
        for (ptrdiff_t nLeft = m_nToCome; nLeft > 0 && Await([&] { return m_nToCome < nLeft; });)
            nLeft = m_nToCome;
        EXPECT_EQ(m_nToCome.exchange(0), 0);
        EXPECT_TRUE(Await([&] { return m_nLast == nPictures - 1; }));
        QVNET_StopRealPlay(lHandle);
        return std::exchange(m_numbers, {});
    }

  private:
    static void OnData(int32_t, uint32_t nType, const uint8_t* pData, uint32_t nLength, void*, void* pUser) {
        auto& self = *static_cast<LiveViewAfterAStall*>(pUser);
        if (nType == QVNET_DATA_RAW) {
            self.m_nToCome -= nLength;
            return;
        }
        while (self.m_nToCome > 0)
            std::this_thread::sleep_for(1ms);
        self.m_numbers.push_back(GetPictureNumber({pData, nLength}, 64, 48));
        self.m_nLast = self.m_numbers.back();
    }

    std::atomic<ptrdiff_t> m_nToCome{0};
    std::atomic<int> m_nLast{-1};
    std::vector<int> m_numbers;
};

TEST_F(LiveViewAfterAStall, LosesNoPictureInFiveSeconds) {
    std::vector<int> all(125);
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(Decode(125), all);
}

TEST_F(LiveViewAfterAStall, GoesOnAtAKeyPictureWhenTooMuchWaits) {
    for (std::vector<int> numbers : {Decode(220), Decode(800, 0)}) {
        std::erase(numbers, 0);  // the player has it already, or not yet
        ASSERT_FALSE(numbers.empty());
        EXPECT_GT(numbers.front(), 1);
        EXPECT_EQ(numbers.front() % 10, 0);
        EXPECT_EQ(numbers.back() - numbers.front(), std::ssize(numbers) - 1) << "no gap behind it";
    }
}

TEST_F(LiveView, AStopWaitsOnlyOnceForABlockedPlayer) {
    const auto block = [](int32_t, uint32_t, const uint8_t*, uint32_t, void*, void* pUser) {
        static_cast<CEvents*>(pUser)->Add("blocked");
        static_cast<CEvents*>(pUser)->AwaitEvent("go on");
    };
    const int32_t lHandle = QVNET_RealPlay(m_lLoginID, 0, nullptr);
    ASSERT_EQ(QVNET_SetRealDataCallBackEx(lHandle, block, &m_events, QVNET_WANT_DECODED_VIDEO), 1);
    m_live.cameras.Send({0, 0}, MakeClip().GetStream());
    ASSERT_TRUE(m_events.AwaitEvent("blocked"));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(QVNET_StopRealPlay(lHandle), 1);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 6s);
    m_events.Add("go on");
}

TEST_F(LiveView, ShowsInAWindowAndTakesTheControls) {
    CTestDisplay display;
    const CTestSoundCard card;
    void* const hWindow = display.MakeWindow();
    QVNET_RigisterDrawFun(
        [](int32_t lLoginID, int32_t lHandle, void*, void* pUser) {
            static_cast<CEvents*>(pUser)->Add("drawn " + std::to_string(lLoginID) + " " + std::to_string(lHandle));
        },
        &m_events);
    const int32_t lHandle = QVNET_RealPlay(m_lLoginID, 0, hWindow);
    EXPECT_EQ(QVNET_AdjustFluency(lHandle, 7), 0);
    EXPECT_EQ(QVNET_AdjustFluency(lHandle, 0), 1);
    EXPECT_EQ(QVNET_ThrowBFrameNum(lHandle, 1), 1);
    EXPECT_EQ(QVNET_OpenSound(lHandle), 1);
    m_live.cameras.Send({0, 0}, MakeClip().GetStream());
    EXPECT_TRUE(Await([&] { return display.GetPictureNumber(hWindow) >= 15; }));
    EXPECT_TRUE(m_events.Has("drawn " + std::to_string(m_lLoginID) + " " + std::to_string(lHandle)));

    int32_t nWidth = 0, nHeight = 0, nVolume = 0;
    EXPECT_EQ(QVNET_GetPictureSize(lHandle, &nWidth, &nHeight), 1);
    EXPECT_EQ(std::pair(nWidth, nHeight), std::pair(64, 48));
    EXPECT_EQ(QVNET_CapturePicture(lHandle, (m_folder / "now.jpg").c_str()), 1);
    EXPECT_EQ(CountPictures(m_folder / "now.jpg"), 1);
    EXPECT_EQ(QVNET_SetDisplayRegion(lHandle, 40, 30, 64, 48), 1);
    m_live.cameras.Send({0, 0}, MakeClip().GetStream());
    EXPECT_TRUE(Await([&] { return display.GetColour(hWindow, 8, 8).IsWhite(); }));
    std::array<uint8_t, 4> effect{};
    EXPECT_EQ(QVNET_QVSetVideoEffect(lHandle, 255, 0, 10, 21), 1);
    EXPECT_EQ(QVNET_QVGetVideoEffect(lHandle, &effect[0], &effect[1], &effect[2], &effect[3]), 1);
    EXPECT_THAT(effect, testing::ElementsAre(255, 0, 9, 21));
    for (int32_t nPercent = 0; nPercent <= 100; ++nPercent) {
        EXPECT_EQ(QVNET_SetVolume(lHandle, nPercent), 1);
        EXPECT_EQ(QVNET_GetVolume(lHandle, &nVolume), 1);
        EXPECT_EQ(nVolume, nPercent);
    }
    EXPECT_EQ(QVNET_CloseSound(), 1);
    EXPECT_EQ(QVNET_OpenSound(lHandle), 1) << "it was off again";

    EXPECT_EQ(QVNET_StopRealPlay(lHandle), 1);
    EXPECT_EQ(QVNET_GetVolume(lHandle, &nVolume), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(LiveView, WithoutThePlayerOnlyWhatNeedsItFails) {
    const auto isUnsupported = [](int32_t nResult) {
        return nResult == 0 && QVNET_GetLastError() == QVNET_ERROR_NOT_SUPPORTED && QVNET_StopRealPlay(0) == 0;
    };
    SetSetting("player.library", "/nonexistent");
    CViewer viewer(m_lLoginID, 0);
    EXPECT_TRUE(isUnsupported(QVNET_RealPlay(m_lLoginID, 1, &viewer)));
    EXPECT_TRUE(
        isUnsupported(QVNET_SetRealDataCallBackEx(viewer.GetHandle(), Describe, nullptr, QVNET_WANT_DECODED_AUDIO)));
    EXPECT_TRUE(isUnsupported(QVNET_SetVolume(viewer.GetHandle(), 1)));
    EXPECT_TRUE(isUnsupported(QVNET_AdjustFluency(viewer.GetHandle(), 1)));
    EXPECT_TRUE(isUnsupported(QVNET_RecordStart()));
    const CTalkPartner partner(m_live.device);
    EXPECT_TRUE(isUnsupported(QVNET_SetAudioClientVolume(QVNET_StartTalkEx(m_lLoginID, nullptr, nullptr), 1)));
    m_live.cameras.Send({0, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
    ClearSetting("player.library");
}

// --- Snapshots and key frames

void OnSnapshot(int32_t, const uint8_t* pPicture, uint32_t nLength, uint32_t nType, uint32_t nSerial, void* pUser) {
    static_cast<CEvents*>(pUser)->Add(std::string(pPicture, pPicture + nLength) + " " + std::to_string(nType) + " " +
                                      std::to_string(nSerial));
}

TEST_F(LiveView, SnapshotsReachTheLoginsCallbackElseTheGlobalOne) {
    ASSERT_EQ(QVNET_SnapPicture(m_lLoginID, {2, 11, 3, 4, 5, 65535 + 9, {12, 13, 14, 15}}), 1);
    const CDeviceRequest request = m_live.device.WaitFor(0x11);
    const uint32_t record[10] = {2, 0, 3, 4, 5, 9, 1};
    EXPECT_EQ(request.GetBody(), std::string(reinterpret_cast<const char*>(record), sizeof(record)));
    EXPECT_EQ(request.Get8(28), 10);

    CEvents own;
    QVNET_SetSnapRevCallBack(OnSnapshot, &m_events);
    QVNET_IVA_SetSnapRevCallBack(OnSnapshot, &own, m_lLoginID, 1);
    QVNET_IVA_SetSnapRevCallBack(nullptr, nullptr, m_lLoginID, 1);
    const CFrames one = CLiveCameras::MakeSnapshot(2, 9, "picture", 4),
                  two = CLiveCameras::MakeSnapshot(3, 9, "other", 9);
    m_live.device.Push({one[2], one[0], two[0], one[1], one[2], two[1]});
    EXPECT_TRUE(own.AwaitEvent("other 10 9"));
    EXPECT_TRUE(own.Has("picture 10 9"));

    QVNET_IVA_SetSnapRevCallBack(OnSnapshot, &own, m_lLoginID, 0);
    CViewer viewer(m_lLoginID, 1);
    m_live.device.WaitForLinks(CDeviceLink::kMedia, 1);
    m_live.device.PushMedia(1, CLiveCameras::MakeSnapshot(1, 300, MakeStreamBody(1, 100000), 8192));
    EXPECT_TRUE(m_events.AwaitEvent(MakeStreamBody(1, 100000) + " 10 300"));
    EXPECT_FALSE(m_events.Has("picture 10 9"));
    EXPECT_THAT(viewer.GetBytes(), testing::IsEmpty());

    QVNET_IVA_SetSnapRevCallBack(OnSnapshot, &own, m_lLoginID, 1);
    QVNET_Logout(m_lLoginID);
    EXPECT_FALSE(CSDKDataCenterEx::GetInstance().GetSnapCallback<SnapRevCallBack>(m_lLoginID));
}

TEST_F(LiveView, SnapshotsThatStayInPiecesAreForgotten) {
    SetSetting("fragments.limit", "100000");
    CSimulatedDevice device;
    const int32_t lLoginID = LogIn(device);
    ClearSetting("fragments.limit");
    QVNET_SetSnapRevCallBack(OnSnapshot, &m_events);
    const std::string strLarge(120000, 'x');
    device.Push(CLiveCameras::MakeSnapshot(0, 1, strLarge, 60000));
    device.Push(CLiveCameras::MakeSnapshot(0, 2, "small", 5));
    EXPECT_TRUE(m_events.AwaitEvent("small 10 2"));
    EXPECT_FALSE(m_events.Has(strLarge + " 10 1"));

    Intervals().nFragmentAgeMs = 1;
    EXPECT_TRUE(Await([&, nSerial = uint16_t{2}]() mutable {  // the look at their age may be late
        const CFrames late = CLiveCameras::MakeSnapshot(0, ++nSerial, "late", 4);
        device.Push(late[0]);
        std::this_thread::sleep_for(50ms);
        device.Push(late[1]);
        device.Push(CLiveCameras::MakeSnapshot(1, nSerial, "next", 4));
        m_events.AwaitEvent("next 10 " + std::to_string(nSerial));
        return !m_events.Has("late 10 " + std::to_string(nSerial));
    }));
    // What has been forgotten takes no room, either.
    for (uint16_t nSerial = 1000; nSerial < 1010; ++nSerial) {
        device.Push(CLiveCameras::MakeSnapshot(0, nSerial, std::string(40000, 'x'), 20000)[0]);
        device.Push(CLiveCameras::MakeSnapshot(1, nSerial, "next", 4));
        EXPECT_TRUE(m_events.AwaitEvent("next 10 " + std::to_string(nSerial)));
    }
    std::this_thread::sleep_for(100ms);
    Intervals().nFragmentAgeMs = 15000;
    const std::string strWhole(60000, 'y');
    device.Push(CLiveCameras::MakeSnapshot(0, 2000, strWhole, 30000));
    EXPECT_TRUE(m_events.AwaitEvent(strWhole + " 10 2000"));
    Intervals().nFragmentAgeMs = 15000;
    QVNET_Logout(lLoginID);
}

TEST_F(LiveView, AsksForAKeyFrame) {
    EXPECT_EQ(QVNET_MakeKeyFrame(m_lLoginID, 3, 1), 1);
    EXPECT_EQ(m_live.device.WaitFor(0x80).GetHeader(8, 2), "\3\1");
    EXPECT_EQ(QVNET_MakeKeyFrame(77, 3, 1), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

}  // namespace
