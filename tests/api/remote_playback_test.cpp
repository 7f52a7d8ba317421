#include <array>
#include <numeric>

#include "api/recordings_test.h"
#include "qvnet/live_view.h"
#include "runtime/settings.h"
#include "simulator/test_desktop.h"

namespace {

using Receiver = CRecordingReceiver;

class RemotePlayback : public RecordingsTest {
  protected:
    static CAsked Start() { return Either(0xC2, "fileStream.factory.create"); }
    static CAsked Seek() { return Either(0xCA, "fileStream.seekByTime"); }

    int32_t ByTime(Receiver& receiver, uint32_t nFlags = 0, void* hWindow = nullptr) {
        const PlaybackTimeParam param{0, 0, RecordingTime(0), RecordingTime(kDay), hWindow, nFlags, {}};
        return QVNET_PlayBackByTimeV3(m_lLoginID, &param, Receiver::OnPosition, &receiver, Receiver::OnData, &receiver);
    }
    int32_t ByFile(const RecordFileInfo& record, const PlaybackOptions* pOptions = nullptr) {
        return QVNET_PlayBackByRecordFileV3(m_lLoginID, &record, nullptr, Receiver::OnPosition, &m_receiver,
                                            Receiver::OnData, pOptions, &m_receiver);
    }
};
class RemotePlaybackF6 : public RemotePlayback {};
class RemotePlaybackDvrip : public RemotePlayback {};
INSTANTIATE_TEST_SUITE_P(Both, RemotePlayback, testing::Bool(), NameProtocol);
INSTANTIATE_TEST_SUITE_P(Only, RemotePlaybackF6, testing::Values(true), NameProtocol);
INSTANTIATE_TEST_SUITE_P(Only, RemotePlaybackDvrip, testing::Values(false), NameProtocol);

TEST_P(RemotePlayback, GivesPiecesAndFramesAndOneEnd) {
    const std::string strAll = AddRecordings(3, 20);
    m_recordings.SetRules({.nPiece = 700});
    m_receiver.m_onData = [&](int32_t, uint32_t nType, const uint8_t* pBuffer, uint32_t nLength) {
        if (nType == QVNET_DATA_VIDEO_FRAME) {
            const auto& frame = *reinterpret_cast<const PlaybackVideoFrame*>(pBuffer);
            EXPECT_EQ(nLength, sizeof(frame));
            EXPECT_EQ(frame.info.byFrameType, frame.info.nSequence % 10 == 0 ? 0 : 1);
            EXPECT_EQ(frame.pData[3], 1);
            EXPECT_GE(frame.pData[frame.nLength - 1], 0x80);
        } else if (nType == QVNET_DATA_AUDIO_FRAME) {
            EXPECT_EQ(nLength, sizeof(PlaybackAudioFrame));
            EXPECT_EQ(reinterpret_cast<const PlaybackAudioFrame*>(pBuffer)->info.byEncode, 2);
        }
        return true;
    };
    const int32_t lHandle = ByTime(m_receiver, QVNET_WANT_RAW | QVNET_WANT_VIDEO_FRAMES | QVNET_WANT_AUDIO_FRAMES);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(QVNET_StopPlayBack(lHandle), 1);
    auto seen = m_receiver.Get();
    EXPECT_TRUE(AreSameBytes(seen.strRaw, strAll));
    EXPECT_EQ(seen.calls[QVNET_DATA_VIDEO_FRAME], 48U);
    EXPECT_EQ(seen.calls[QVNET_DATA_AUDIO_FRAME], 12U);
    EXPECT_TRUE(std::ranges::is_sorted(seen.positions));
    EXPECT_EQ(std::tuple(seen.nTotal, seen.positions.back(), seen.nDataEnds, seen.nEnds), std::tuple(60U, 59U, 1, 1));
}

TEST_P(RemotePlayback, BeginsAtAnOffsetAndSavesWithoutADataCallback) {
    const std::string strAll = AddRecordings(1, 100);
    const RecordFileInfo record = Find().at(0);
    m_recordings.SetRules({.bWaitsForSeek = true});
    PlaybackOptions options{};
    options.nOffset = 50 * 1024;
    const int32_t lHandle = QVNET_PlayBackByRecordFileV3(m_lLoginID, &record, nullptr, Receiver::OnPosition,
                                                         &m_receiver, nullptr, &options, nullptr);
    DateTime picture, start, end;
    ASSERT_EQ(QVNET_GetPlayBackOsdTime(lHandle, &picture, &start, &end), 1);
    EXPECT_EQ(TimeText(start) + TimeText(end), "2024-03-05 00:00:502024-03-05 00:01:40");

    const media_test::TestFolder folder;
    ASSERT_EQ(QVNET_SaveRealData(lHandle, (folder / "saved").c_str()), 1);
    m_device.WaitFor(Start());
    m_recordings.SetRules({});
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(ReadSaved(folder / "saved"), strAll.substr(50 * 1024)));
    EXPECT_EQ(m_receiver.Get().nTotal, 50U);
}

TEST_P(RemotePlayback, TellsAfterTheEndWhatCouldNotBeSaved) {
    const media_test::Bytes mpeg4 = media_test::KeyPicture(1, media_test::Bytes(2000, 0x55), {.nCodec = 3});
    m_recordings.Add({.strBytes = {mpeg4.begin(), mpeg4.end()}});
    const media_test::TestFolder folder;
    m_receiver.m_onData = [&](int32_t lHandle, uint32_t, const uint8_t* pBuffer, uint32_t) {
        if (pBuffer) QVNET_SaveRealData(lHandle, (folder / "saved.mp4").c_str());
        return true;
    };
    const int32_t lHandle = ByTime(m_receiver);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(QVNET_StopSaveRealData(lHandle), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FILE);
    EXPECT_EQ(QVNET_StopSaveRealData(lHandle), 1);
}

TEST_P(RemotePlayback, SeeksWithinARecordIntoAnotherAndAfterTheEnd) {
    const std::string strAll = AddRecordings(3, 100);
    struct Case {
        uint32_t nSeconds, nKiB;
        size_t nStarts;  // until the device is told where to go
    };
    for (const Case& seek : std::initializer_list<Case>{{40, QVNET_SEEK_NONE, 1},
                                                        {QVNET_SEEK_NONE, 60, 1},
                                                        {130, QVNET_SEEK_NONE, 2},
                                                        {QVNET_SEEK_NONE, 250, 2}}) {
        const uint32_t nTarget = std::min(seek.nSeconds, seek.nKiB);
        SCOPED_TRACE(nTarget);
        const media_test::TestFolder folder;
        Receiver receiver;
        m_device.ForgetRequests();
        m_recordings.SetRules({.bWaitsForSeek = true});
        const int32_t lHandle = ByTime(receiver);
        QVNET_SaveRealData(lHandle, (folder / "saved").c_str());
        QVNET_PausePlayBack(lHandle, 1);
        ASSERT_EQ(QVNET_SeekPlayBack(lHandle, seek.nSeconds, seek.nKiB), 1);
        m_device.WaitFor(Seek());
        EXPECT_EQ(m_device.CountRequests(Start()), seek.nStarts);
        EXPECT_TRUE(Await([&] { return m_recordings.CountPausedStreams() == 1 && m_recordings.CountStreams() == 1; }));
        EXPECT_EQ(receiver.CountBytes(), 0U);

        Find();  // the device has dealt with all before
        m_recordings.SetRules({});
        QVNET_PausePlayBack(lHandle, 0);
        EXPECT_TRUE(receiver.AwaitEnd());
        EXPECT_TRUE(AreSameBytes(receiver.Get().strRaw, strAll.substr(nTarget * 1024)));
        EXPECT_TRUE(AreSameBytes(ReadSaved(folder / "saved"), strAll.substr(nTarget * 1024)));
        EXPECT_EQ(receiver.Get().positions.front(), nTarget + 1);

        m_recordings.SetRules({.bWaitsForSeek = true});
        const size_t nBefore = receiver.CountBytes();
        EXPECT_EQ(QVNET_SeekPlayBack(lHandle, 290, QVNET_SEEK_NONE), 1);
        EXPECT_TRUE(receiver.AwaitEnd(2));
        EXPECT_TRUE(AreSameBytes(receiver.Get().strRaw.substr(nBefore), strAll.substr(290 * 1024)));

        EXPECT_EQ(QVNET_SeekPlayBack(lHandle, kDay, QVNET_SEEK_NONE), 0);
        EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
        EXPECT_EQ(QVNET_SeekPlayBack(lHandle, QVNET_SEEK_NONE, 300), 0);
        EXPECT_EQ(QVNET_SeekPlayBack(lHandle, 300, QVNET_SEEK_NONE), 0);  // in the range, but in no record
        QVNET_StopPlayBack(lHandle);
    }
}

// The seek has to wait until nothing more of the stopped stream can come, and would do so in vain.
TEST_P(RemotePlaybackDvrip, AStopDoesNotWaitForASeekIntoAnotherRecord) {
    AddRecordings(2, 100);
    m_recordings.SetRules({.bWaitsForSeek = true});
    SetWaitTime(60000);
    const int32_t lHandle = ByTime(m_receiver);
    m_device.Stall();
    std::thread seek([lHandle] { EXPECT_EQ(QVNET_SeekPlayBack(lHandle, 150, QVNET_SEEK_NONE), 0); });
    m_device.WaitFor(0xC9);
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(QVNET_StopPlayBack(lHandle), 1);
    seek.join();
    m_device.ReleaseAnswers();
    EXPECT_EQ(m_device.CountRequests(Start()), 1U);
    SetWaitTime(5000);
}

TEST_P(RemotePlaybackDvrip, ADeviceThatIgnoresStopsIsStartedAnew) {
    AddRecordings(2, 2000);
    m_recordings.SetRules({.nPerSecond = 100});
    m_device.On(0xC9, [](const CDeviceRequest&) { return CFrames(); });
    for (const bool bFences : {true, false}) {
        SCOPED_TRACE(bFences);
        if (!bFences) {
            m_device.On({0xA4, 7}, [](const CDeviceRequest&) { return CFrames(); });
            QVNET_Logout(m_lLoginID);
            m_lLoginID = LogIn(m_device);
        }
        Receiver receiver;
        const int32_t lHandle = ByTime(receiver);
        ASSERT_TRUE(Await([&] { return receiver.CountBytes() > 0; }));
        EXPECT_EQ(QVNET_SeekPlayBack(lHandle, 3000, QVNET_SEEK_NONE), 1);
        EXPECT_EQ(QVNET_StopPlayBack(lHandle), 1);
    }
}

// Nothing shows any more that the stopped stream is over, and nothing has to.
TEST_P(RemotePlaybackDvrip, AStartBehindAStopFailsAtOnceWhenTheDeviceIsLost) {
    AddRecordings(1, 100);
    m_recordings.SetRules({.bWaitsForSeek = true});
    SetWaitTime(60000);
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    Intervals().nReconnectMs = 60000;
    const RecordFileInfo record = Find().at(0);
    const int32_t lFirst = ByFile(record);
    const int32_t lSecond = ByFile(record);
    const auto begin = std::chrono::steady_clock::now();
    m_device.Stall();
    EXPECT_EQ(QVNET_StopPlayBack(lFirst), 1);
    std::thread waiting([&] { EXPECT_EQ(ByFile(record), 0); });
    std::this_thread::sleep_for(100ms);
    m_device.GoOffline();
    waiting.join();
    EXPECT_EQ(QVNET_StopPlayBack(lSecond), 1);
    EXPECT_EQ(ByFile(record), 0);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 30s);
    SetWaitTime(5000);
}

// The device has sent all of the record, and knows the stream no more.
TEST_P(RemotePlayback, ASeekRestartsAStreamWhoseEndStillWaits) {
    const std::string strSub = MakeRecordedFrames(3, 50);
    m_recordings.Add({.bSubStream = true, .nSeconds = 50, .strBytes = strSub});
    RecordQueryParam query = MakeQuery();
    query.nStreamType = 1;
    RecordFileInfo record;
    int32_t nCount = 0;
    QVNET_QueryRecordFileEx(m_lLoginID, &query, &record, sizeof(record), &nCount, kWait);
    m_recordings.SetRules({.bIgnoresPause = true, .bWaitsForSeek = true});
    PlaybackOptions options{};
    options.byStreamType = 1;
    const int32_t lHandle = ByFile(record, &options);
    QVNET_PausePlayBack(lHandle, 1);
    m_device.WaitFor(Start());
    Find();
    m_recordings.SetRules({.bIgnoresPause = true});
    ASSERT_TRUE(AwaitNoStream());
    Find();

    m_recordings.SetRules({.bWaitsForSeek = true});
    ASSERT_EQ(QVNET_SeekPlayBack(lHandle, 20, QVNET_SEEK_NONE), 1);
    QVNET_PausePlayBack(lHandle, 0);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(m_receiver.Get().strRaw, strSub.substr(20 * 1024)));
    if (!IsF6()) {
        EXPECT_EQ(m_device.WaitFor(0xC2, 2).Get8(21), 3);
    }
}

// The device has sent all of the record by the time that the seek reaches it.
TEST_P(RemotePlaybackF6, ASeekThatCrossesTheEndOfItsRecordStillArrives) {
    const std::string strAll = AddRecordings(3, 20);
    m_recordings.SetRules({.bWaitsForSeek = true});
    const int32_t lHandle = ByTime(m_receiver);
    QVNET_PausePlayBack(lHandle, 1);
    m_recordings.SetRules({});
    m_device.Disturb("fileStream.play", {.delay = 100ms}, 1);
    ASSERT_EQ(QVNET_SeekPlayBack(lHandle, 25, QVNET_SEEK_NONE), 1);
    QVNET_PausePlayBack(lHandle, 0);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(m_receiver.Get().strRaw, strAll.substr(25 * 1024)));
}

TEST_P(RemotePlayback, RefusingCallbacksGetTheirPiecesAgainAndHoldUpNobody) {
    const std::string strAll = AddRecordings(1, 10);
    std::atomic<bool> bTakes{false};
    std::atomic<int> nRefusing{0};
    std::array<Receiver, 8> receivers;
    for (Receiver& receiver : receivers) {
        receiver.m_onData = [&, bFirst = true](auto...) mutable {
            if (std::exchange(bFirst, false)) ++nRefusing;
            return bTakes.load();
        };
        EXPECT_GT(ByTime(receiver), 0);
    }
    EXPECT_TRUE(Await([&] { return nRefusing == 8; }));
    EXPECT_GT(ByTime(m_receiver), 0);
    EXPECT_TRUE(m_receiver.AwaitEnd());
    bTakes = true;
    for (const Receiver& receiver : receivers) {
        EXPECT_TRUE(receiver.AwaitEnd());
        EXPECT_TRUE(AreSameBytes(receiver.Get().strRaw, strAll));
    }
    QVNET_Logout(m_lLoginID);
}

// Its pictures carry filling, so that it is more than a render takes at a time.
std::string MakeLargeClip(int nPictures) {
    std::string strClip;
    for (media_test::Bytes frame : media_test::MakeClip({.nPictures = nPictures, .nSoundCodec = 14}).frames) {
        if (frame[4] != 0xF0) {
            const auto payload = frame.begin() + 24 + frame[22];
            media_test::Frame large{frame[4], 1, {frame.begin() + 24, payload}, {payload, frame.end() - 8}};
            media_test::Append(large.payload, media_test::Bytes{0, 0, 1, 12});
            large.payload.resize(50000, 0xFF);
            large.payload.push_back(0x80);
            const media_test::Bytes head(frame.begin(), frame.begin() + 24);
            frame = large.Make();
            std::copy_n(head.begin() + 8, 4, frame.begin() + 8);    // its number
            std::copy_n(head.begin() + 16, 4, frame.begin() + 16);  // and its time
        }
        strClip.append(frame.begin(), frame.end());
    }
    return strClip;
}

TEST_P(RemotePlayback, EightWithWindowsShowEveryPictureBesideADownload) {
    m_recordings.Add({.nSeconds = 100, .strBytes = MakeLargeClip(30)});
    CTestDisplay display;
    std::array<Receiver, 8> receivers;
    std::array<std::vector<int>, 8> pictures;
    std::array<int32_t, 8> handles{};
    m_recordings.SetRules({.bWaitsForSeek = true});
    for (size_t i = 0; i < receivers.size(); ++i) {
        receivers[i].m_onData = [&, i](int32_t, uint32_t nType, const uint8_t* pBuffer, uint32_t) {
            if (nType != QVNET_DATA_DECODED_VIDEO) return true;
            const auto& picture = *reinterpret_cast<const PlaybackPicture*>(pBuffer);
            pictures[i].push_back(
                media_test::GetPictureNumber({picture.pData, picture.nLength}, picture.nWidth, picture.nHeight));
            return true;
        };
        handles[i] = ByTime(receivers[i], QVNET_WANT_DECODED_VIDEO | QVNET_WANT_DECODED_AUDIO, display.MakeWindow());
        ASSERT_EQ(QVNET_StepPlayBack(handles[i], 0), 1);  // stands still, and fills up
    }
    Find();
    m_recordings.SetRules({.nPiece = 32000});

    const RecordFileInfo record = Find().at(0);
    QVNET_DownloadByRecordFileV3(m_lLoginID, &record, nullptr, Receiver::OnPosition, &m_receiver, Receiver::OnData,
                                 nullptr, &m_receiver);
    EXPECT_TRUE(m_receiver.AwaitEnd());
    for (size_t i = 0; i < receivers.size(); ++i) {
        EXPECT_TRUE(Await([&] { return receivers[i].Get().positions.size() > 20; }));
        EXPECT_LT(receivers[i].Get().positions.back(), 90U);
        QVNET_NormalPlayBack(handles[i]);
    }
    std::vector<int> all(30);
    std::iota(all.begin(), all.end(), 0);
    for (size_t i = 0; i < receivers.size(); ++i) {
        EXPECT_TRUE(receivers[i].AwaitEnd());
        QVNET_StopPlayBack(handles[i]);
        EXPECT_EQ(pictures[i], all);
        EXPECT_GT(receivers[i].Get().calls[QVNET_DATA_DECODED_AUDIO], 0U);
    }
}

TEST_P(RemotePlayback, NeedsThePlayerOnlyForPictures) {
    AddRecordings(1, 5);
    SetSetting("player.library", "/nonexistent");
    EXPECT_EQ(ByTime(m_receiver, QVNET_WANT_DECODED_VIDEO), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NOT_SUPPORTED);
    EXPECT_EQ(QVNET_PausePlayBack(ByTime(m_receiver), 0), 1);
    EXPECT_TRUE(m_receiver.AwaitEnd());
    ClearSetting("player.library");
}

TEST_P(RemotePlayback, EachTakesASlotOfItsChannel) {
    AddRecordings(1, 5);
    m_recordings.SetRules({.bWaitsForSeek = true});
    const RecordFileInfo record = Find().at(0);
    std::vector<int32_t> handles;
    for (int i = 0; i < 16; ++i)
        handles.push_back(ByFile(record));
    EXPECT_TRUE(Await([&] { return m_recordings.CountStreams() == 16; }));
    EXPECT_EQ(ByFile(record), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_PLAYBACK_SLOT);
    QVNET_StopPlayBack(handles[5]);
    EXPECT_TRUE(Await([&] { return m_recordings.CountStreams() == 15; }));
    EXPECT_GT(ByFile(record), 0);
}

TEST_P(RemotePlayback, StopsFromInsideItsCallbacks) {
    AddRecordings(2, 10);
    for (const bool bAtTheEnd : {false, true}) {
        Receiver receiver;
        std::atomic<int> nStops{0}, nLateCalls{0};
        receiver.m_onPosition = [&](int32_t lHandle, uint32_t nPosition) {
            nLateCalls += nStops;
            if (!bAtTheEnd || nPosition == QVNET_POSITION_END) nStops += QVNET_StopPlayBack(lHandle);
        };
        ByTime(receiver);
        EXPECT_TRUE(
            Await([&] { return nStops == 1 && (bAtTheEnd ? receiver.Get().nEnds : receiver.Get().positions.size()); }));
        EXPECT_TRUE(AwaitNoStream());
        Find();
        EXPECT_EQ(nLateCalls, 0);
        EXPECT_EQ(receiver.Get().nDataEnds, bAtTheEnd ? 1 : 0);
    }
    m_receiver.m_onPosition = [&](auto...) { QVNET_Logout(m_lLoginID); };
    ByTime(m_receiver);
    EXPECT_TRUE(Await([&] { return m_receiver.Get().positions.size() == 1; }));
}

// The library has freed the handle by itself, on a thread that waits for no callback.
TEST_P(RemotePlayback, AStopOrLogoutBehindAReconnectionWaitsForTheCallback) {
    AddRecordings(1, 10);
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    for (const int nRound : {1, 2}) {
        Receiver receiver;
        std::atomic<bool> bCalled{false};
        receiver.m_onPosition = [&](auto...) {
            bCalled = true;
            m_events.AwaitEvent(Event("back", m_lLoginID), nRound);
            std::this_thread::sleep_for(100ms);
        };
        const int32_t lHandle = ByTime(receiver);
        ASSERT_TRUE(Await([&] { return bCalled.load(); }));
        m_device.DropLinks();
        EXPECT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID), nRound));
        EXPECT_EQ(nRound == 1 ? QVNET_StopPlayBack(lHandle) : QVNET_Logout(m_lLoginID), nRound - 1);
        EXPECT_EQ(receiver.Get().positions.size(), 1U);
    }
}

// Stops and seeks meet the starts of further records, and the end.
TEST_P(RemotePlayback, NothingFollowsAStopWheneverItComes) {
    AddRecordings(3, 2);
    for (uint32_t i = 0; i < 24; ++i) {
        auto pReceiver = std::make_unique<Receiver>();
        const int32_t lHandle = ByTime(*pReceiver);
        while (pReceiver->CountBytes() < i % 7 * 1024)
            std::this_thread::yield();
        if (i % 3 == 0) QVNET_SeekPlayBack(lHandle, i % 6, QVNET_SEEK_NONE);
        EXPECT_EQ(QVNET_StopPlayBack(lHandle), 1);
        pReceiver.reset();  // the sanitizer sees a late callback
        Find();
        EXPECT_EQ(m_recordings.CountStreams(), 0U);
    }
}

TEST_P(RemotePlaybackF6, AStreamThatNobodyGetsIsDestroyed) {
    AddRecordings(1, 5);
    m_recordings.SetRules({.bWaitsForSeek = true});
    const RecordFileInfo record = Find().at(0);
    const std::pair<const char*, CDisturbance> kCases[] = {{"fileStream.play", {.refusal = -1}},
                                                           {"fileStream.play", {.nCopies = 0}},
                                                           {"fileStream.factory.create", {.bHold = true}}};
    for (const auto& [szMethod, disturbance] : kCases) {
        m_device.ForgetRequests();
        m_device.Disturb(szMethod, disturbance, 1);
        SetWaitTime(disturbance.refusal ? kWait : 500);
        EXPECT_EQ(ByFile(record), 0);
        EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_ANSWER);
        m_device.WaitFor(szMethod);
        m_device.ReleaseAnswers();
        m_device.WaitFor("fileStream.factory.destroy");
        EXPECT_TRUE(AwaitNoStream());
    }
    SetWaitTime(kWait);
    m_device.On(Start(), F6Reply(R"({"result":false,"error":"Device is being used"})"));
    EXPECT_EQ(ByFile(record), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_DEVICE_IN_USE);
}

}  // namespace
