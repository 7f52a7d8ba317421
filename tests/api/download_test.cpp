#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <future>

#include "api/recordings_test.h"
#include "runtime/settings.h"

namespace {

using testing::ElementsAre;
using Receiver = CRecordingReceiver;

class Download : public RecordingsTest {
  protected:
    static CAsked Start() { return Either(0xCB, "fileStream.factory.create"); }

    int32_t ByTime(const std::string& strPath, DownloadDataCallBack pOnData = nullptr, int32_t nStreamType = 0) {
        DownloadTimeParam param{0, nStreamType, 0, RecordingTime(0), RecordingTime(kDay), {}, {}};
        SafeStrCopy(param.szPath, strPath);
        return QVNET_DownloadByTimeV3(m_lLoginID, &param, Receiver::OnTimePosition, &m_receiver, pOnData, &m_receiver);
    }
    static std::pair<uint32_t, uint32_t> GetPos(int32_t lHandle) {
        std::pair<uint32_t, uint32_t> pos;
        EXPECT_EQ(QVNET_GetDownloadPos(lHandle, &pos.first, &pos.second), 1);
        return pos;
    }

    const media_test::TestFolder m_folder;
    const std::string m_strPath = m_folder / "saved";
};
class DownloadF6 : public Download {};
class DownloadDvrip : public Download {};
INSTANTIATE_TEST_SUITE_P(Both, Download, testing::Bool(), NameProtocol);
INSTANTIATE_TEST_SUITE_P(Only, DownloadF6, testing::Values(true), NameProtocol);
INSTANTIATE_TEST_SUITE_P(Only, DownloadDvrip, testing::Values(false), NameProtocol);

TEST_P(Download, ByTimeGivesAllRecordsWithRisingPositionsAndOneEnd) {
    const std::string strAll = AddRecordings(3, 100);
    m_recordings.SetRules({.nPiece = 1500, .bBytesWithEnd = true});
    m_receiver.m_onPosition = [](int32_t lHandle, uint32_t nPosition) {
        if (nPosition != QVNET_POSITION_END) {
            EXPECT_LT(GetPos(lHandle).second, 300U) << "the file isn't whole";
        }
    };
    const DateTime start = RecordingTime(10), end = RecordingTime(250);
    const int32_t lHandle =
        QVNET_DownloadByTime(m_lLoginID, 0, 4, &start, &end, m_strPath.c_str(), Receiver::OnTimePosition, &m_receiver);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(ReadSaved(m_strPath), strAll));
    EXPECT_EQ(GetPos(lHandle), std::pair(300U, 300U));
    EXPECT_EQ(QVNET_StopDownload(lHandle), 1);
    EXPECT_EQ(QVNET_StopDownload(lHandle), 0);

    const auto seen = m_receiver.Get();
    EXPECT_TRUE(std::ranges::is_sorted(seen.positions));
    EXPECT_EQ(std::tuple(seen.nTotal, seen.positions.back(), seen.nEnds), std::tuple(300U, 299U, 1));
    EXPECT_THAT(seen.indexes, ElementsAre(0, 1, 2));
    const CDeviceRequest second = m_device.WaitFor(Start(), 2);
    if (IsF6()) {
        EXPECT_EQ(second.GetJson()["params"].ToText(),
                  R"({"condition":{"Channel":0,"PlayByTime":{"EndTime":"2024-03-05 00:03:20",)"
                  R"("StartTime":"2024-03-05 00:01:40"},"VideoStream":"Main"}})"
                  "\n");
        m_device.WaitFor("fileStream.factory.destroy");
        EXPECT_EQ(m_device.CountRequests("fileStream.factory.destroy"), 1U);  // of the last one only
    } else {
        EXPECT_EQ(second.GetHeader(8, 20), std::string("\1\xE8\7\3\5\0\1\x28\2\1\0\0\0\0\x15\0\0\0\0\1", 20));
        EXPECT_EQ(second.Get32(28), PackDateTime(GetRecordingTime(200)));
        m_device.WaitFor(0xC9);
    }
}

TEST_P(Download, StaysBelowATotalThatTheDeviceHasNotTold) {
    for (uint32_t i = 0; i < 3; ++i)
        m_recordings.Add({.nStart = i, .nSeconds = 1, .strBytes = std::string(900, 'x')});  // 0 KiB each
    m_receiver.m_onPosition = [](int32_t lHandle, uint32_t nPosition) {
        const auto [nTotal, nKiB] = GetPos(lHandle);
        if (nPosition != QVNET_POSITION_END) {
            EXPECT_LT(nKiB, nTotal);
        }
    };
    const int32_t lHandle = ByTime(m_strPath);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(ReadSaved(m_strPath).size(), 2700U);
    EXPECT_EQ(GetPos(lHandle), std::pair(1U, 1U));
}

// A camera that records movements makes them in a day or a week.
TEST_P(Download, TakesThousandsOfRecordingsAndTellsOfMore) {
    for (uint32_t i = 0; i < 10001; ++i)
        m_recordings.Add({.nStart = i * 2, .nSeconds = 2, .strBytes = std::string(1024, 'x')});
    m_recordings.SetRules({.bWaitsForSeek = true});
    const int32_t lHandle = ByTime(m_strPath);
    EXPECT_EQ(GetPos(lHandle).first, 10000U);
    EXPECT_EQ(QVNET_SeekPlayBack(lHandle, QVNET_SEEK_NONE, 9999), 1);  // to the last one
    m_recordings.SetRules({});
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(m_receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
}

TEST_P(Download, EachFileModeHasItsDestinations) {
    struct Case {
        int32_t nMode;
        bool bByTime, bPath, bCallback;
        std::map<uint32_t, size_t> calls;
    };
    const std::string strAll = AddRecordings(1, 20);
    const RecordFileInfo record = Find().at(0);
    for (const Case& c : std::initializer_list<Case>{
             {QVNET_DOWNLOAD_RAW, false, true, false, {}},
             {QVNET_DOWNLOAD_RAW, false, true, true, {{QVNET_DATA_RAW, 20}}},
             {7, true, false, true, {{QVNET_DATA_RAW, 20}}},
             {QVNET_DOWNLOAD_FRAMES, false, true, true, {{QVNET_DATA_VIDEO_FRAME, 16}}},
             {QVNET_DOWNLOAD_FRAMES, true, true, true, {{QVNET_DATA_VIDEO_FRAME, 16}, {QVNET_DATA_AUDIO_FRAME, 4}}},
             {QVNET_DOWNLOAD_MP4, true, true, true, {}},
             {QVNET_DOWNLOAD_MP4, false, false, true, {{QVNET_DATA_RAW, 20}}},
         }) {
        SCOPED_TRACE(testing::Message() << c.nMode << c.bByTime << c.bPath << c.bCallback);
        std::filesystem::remove(m_strPath);
        Receiver receiver;
        const DownloadDataCallBack pOnData = c.bCallback ? Receiver::OnData : nullptr;
        DownloadTimeParam param{0, 0, 0, RecordingTime(0), RecordingTime(kDay), {}, {}};
        if (c.bPath) SafeStrCopy(param.szPath, m_strPath);
        ASSERT_EQ(QVNET_SetDownloadFileMode(m_lLoginID, c.nMode), 1);
        const int32_t lHandle =
            c.bByTime
                ? QVNET_DownloadByTimeV3(m_lLoginID, &param, Receiver::OnTimePosition, &receiver, pOnData, &receiver)
                : QVNET_DownloadByRecordFileV3(m_lLoginID, &record, c.bPath ? param.szPath : nullptr,
                                               Receiver::OnPosition, &receiver, pOnData, nullptr, &receiver);
        EXPECT_TRUE(receiver.AwaitEnd());
        QVNET_StopDownload(lHandle);
        EXPECT_EQ(receiver.Get().calls, c.calls);
        EXPECT_EQ(receiver.Get().positions.back(), 19U);
        EXPECT_EQ(receiver.Get().nDataEnds, 0);
        if (c.bPath && c.nMode == QVNET_DOWNLOAD_MP4) {
            EXPECT_NE(ReadSaved(m_strPath).find("moov"), std::string::npos);
        } else {
            EXPECT_TRUE(AreSameBytes(ReadSaved(m_strPath), c.bPath ? strAll : ""));
        }
    }
}

TEST_P(Download, BeginsAtAnOffset) {
    const std::string strAll = AddRecordings(1, 100);
    const RecordFileInfo record = Find().at(0);
    PlaybackOptions options{};
    options.nOffset = 25 * 1024;
    options.byDevice[3] = 0x77;
    const auto start = [&] {
        return QVNET_DownloadByRecordFileEx(m_lLoginID, &record, m_strPath.c_str(), Receiver::OnPosition, &options,
                                            &m_receiver);
    };
    ASSERT_GT(start(), 0);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(ReadSaved(m_strPath), strAll.substr(25 * 1024)));
    EXPECT_EQ(m_receiver.Get().nTotal, 75U);
    if (!IsF6()) {
        EXPECT_EQ(m_device.WaitFor(0xCB).GetBody(), std::string(reinterpret_cast<char*>(&options), sizeof(options)));
    }
    options.nOffset = 100 * 1024;
    EXPECT_EQ(start(), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NOT_SUPPORTED);
}

TEST_P(Download, ASlowCallbackPausesTheDeviceAndLosesNothing) {
    const std::string strAll = AddRecordings(2, 1500);
    m_recordings.SetRules({.nPerSecond = 5000});
    std::atomic<bool> bWaited{false};
    m_receiver.m_onData = [&](auto...) {
        if (!bWaited.exchange(true)) m_device.WaitFor(Either(0xCC, "fileStream.pause"));
        return true;
    };
    const int32_t lHandle = ByTime("", Receiver::OnData);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(m_receiver.Get().strRaw, strAll));
    QVNET_StopDownload(lHandle);
}

TEST_P(Download, EndsEarlyWhenTheDeviceIgnoresThePause) {
    const std::string strAll = AddRecordings(1, 3000);
    m_recordings.SetRules({.bIgnoresPause = true});
    m_receiver.m_onData = [&](auto...) { return AwaitNoStream() && !Find().empty(); };  // all has come by then
    SetSetting("stream.limit", "500000");
    const int32_t lHandle = ByTime(m_strPath, Receiver::OnData);
    ClearSetting("stream.limit");
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(m_receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
    EXPECT_LT(GetPos(lHandle).second, 3000U);
    EXPECT_TRUE(strAll.starts_with(ReadSaved(m_strPath)));
}

TEST_P(Download, TellsOfAFullDisk) {
    AddRecordings(1, 20);
    m_recordings.Add({.nChannel = 1, .strBytes = MakeRecordedFrames(0, 1)});
    const DateTime start = RecordingTime(0), end = RecordingTime(kDay);
    std::filesystem::create_symlink("/dev/full", m_strPath);
    // The recording of channel 1 is so small that only the closing of the file fails.
    for (const int32_t nChannel : {0, 1}) {
        Receiver receiver;
        RecordFileInfo record;
        int32_t nCount = 0;
        QVNET_QueryRecordFile(m_lLoginID, nChannel, 0, &start, &end, nullptr, &record, sizeof(record), &nCount, kWait,
                              0);
        const int32_t lHandle =
            QVNET_DownloadByRecordFile(m_lLoginID, &record, m_strPath.c_str(), Receiver::OnPosition, &receiver);
        ASSERT_GT(lHandle, 0);
        EXPECT_TRUE(receiver.AwaitEnd());
        EXPECT_LT(GetPos(lHandle).second, record.nLength);
        QVNET_StopDownload(lHandle);
        EXPECT_EQ(receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
    }
}

TEST_P(Download, TellsOfAnMp4FileThatCannotGrow) {
    AddRecordings(1, 200);
    QVNET_SetDownloadFileMode(m_lLoginID, QVNET_DOWNLOAD_MP4);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{50000, before.rlim_max};
    const auto pHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const bool bEnded = ByTime(m_strPath) > 0 && m_receiver.AwaitEnd();
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, pHandler);
    ASSERT_TRUE(bEnded);
    EXPECT_EQ(m_receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
}

TEST_P(Download, TellsOfAnMp4FileWithoutItsPictures) {
    QVNET_SetDownloadFileMode(m_lLoginID, QVNET_DOWNLOAD_MP4);
    const media_test::Bytes withoutKey = media_test::OtherPicture(1, media_test::Bytes(2000, 0x55));
    m_recordings.Add({.strBytes = {withoutKey.begin(), withoutKey.end()}});
    ASSERT_GT(ByTime(m_strPath), 0);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(m_receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
}

TEST_P(Download, RefusesWhatCannotBeDone) {
    const DateTime start = RecordingTime(0), end = RecordingTime(kDay);
    const auto errorOf = [&](int32_t nChannel, const std::string& strPath) {
        EXPECT_EQ(QVNET_DownloadByTime(m_lLoginID, nChannel, 0, &start, &end, strPath.c_str(), nullptr, nullptr), 0);
        return QVNET_GetLastError();
    };
    AddRecordings(1, 1);
    EXPECT_EQ(errorOf(0, ""), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(errorOf(-1, m_strPath), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(errorOf(1, m_strPath), QVNET_ERROR_NO_RECORDING);
    EXPECT_EQ(errorOf(0, m_strPath + "/in/no/folder"), QVNET_ERROR_FILE);
    EXPECT_EQ(errorOf(0, m_folder / "" + std::string(300, '/') + "saved"), QVNET_ERROR_FILE);
    EXPECT_EQ(m_device.CountRequests(Start()), 0U);

    RecordFileInfo picture = Find().at(0);
    picture.byRecordType = QVNET_RECORD_PICTURE;
    EXPECT_EQ(QVNET_DownloadByRecordFileV3(m_lLoginID, &picture, nullptr, nullptr, nullptr, Receiver::OnData, nullptr,
                                           nullptr),
              0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_GetDownloadPos(ByTime(m_strPath), nullptr, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_TRUE(m_receiver.AwaitEnd());
}

TEST_P(Download, ARangeOfEmptyRecordsHasThePositionZero) {
    m_recordings.Add({.nSeconds = 5, .strBytes = "less than a KiB"});
    ASSERT_GT(ByTime(m_strPath), 0);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_THAT(m_receiver.Get().positions, testing::Each(0U));
}

TEST_P(Download, ALogoutLeavesAWholeFile) {
    AddRecordings(1, 2000);
    m_recordings.SetRules({.nPerSecond = 200});
    QVNET_SetDownloadFileMode(m_lLoginID, QVNET_DOWNLOAD_MP4);
    const int32_t lHandle = ByTime(m_strPath);
    ASSERT_TRUE(Await([&] { return GetPos(lHandle).second > 12; }));
    QVNET_Logout(m_lLoginID);
    EXPECT_NE(ReadSaved(m_strPath).find("moov"), std::string::npos);
    EXPECT_EQ(m_receiver.Get().nEnds, 0);
    EXPECT_EQ(QVNET_StopDownload(lHandle), 0);
}

// A slow line may carry the rest of it for seconds, also after the loss of another link.
TEST_P(DownloadDvrip, TakesNothingOfAStoppedOne) {
    Intervals().nOfflineHoldMs = 60000;
    const std::string strAll = AddRecordings(1, 20);
    const RecordFileInfo record = Find().at(0);
    for (const bool bLinkLost : {false, true}) {
        SCOPED_TRACE(bLinkLost);
        for (const CDeviceLink& link : m_device.GetLinks()) {
            if (bLinkLost && link.eKind == CDeviceLink::kSub) m_device.DropLink(link.nId);
        }
        m_device.ForgetRequests();
        m_recordings.SetRules({.bWaitsForSeek = true});
        Receiver stopped, receiver;
        const auto start = [&](const std::string& strPath, Receiver& user) {
            return QVNET_DownloadByRecordFileV3(m_lLoginID, &record, strPath.c_str(), Receiver::OnPosition, &user,
                                                nullptr, nullptr, nullptr);
        };
        const int32_t lStopped = start(m_folder / "stopped", stopped);
        m_device.WaitFor(0xCB);
        m_device.Stall();
        EXPECT_EQ(QVNET_StopDownload(lStopped), 1);
        auto second = std::async(std::launch::async, start, m_strPath, std::ref(receiver));
        std::this_thread::sleep_for(200ms);
        EXPECT_EQ(m_device.CountRequests(0xCB), 1U);
        m_device.Push(CDeviceFrame(0xBB, std::string(1000, 'x')).Set8(8, 1));
        m_device.ReleaseAnswers();
        const int32_t lHandle = second.get();
        EXPECT_GT(lHandle, 0);
        m_device.WaitFor(0xCB, 2);
        m_recordings.SetRules({});
        ASSERT_TRUE(receiver.AwaitEnd());
        EXPECT_TRUE(AreSameBytes(ReadSaved(m_strPath), strAll));
        EXPECT_EQ(QVNET_StopDownload(lHandle), 1);
    }
}

// Without F6 a start has no answer.
TEST_P(DownloadDvrip, TellsOfARecordingThatIsGone) {
    AddRecordings(2, 10);
    m_recordings.SetRules({.bWaitsForSeek = true});
    ASSERT_GT(ByTime(m_strPath), 0);
    m_device.Push(CDeviceFrame(0xBB).Set8(8, 1));
    m_device.WaitFor(0xCB, 2);
    m_recordings.SetRules({});  // the other one is there
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(m_receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
}

TEST_P(DownloadF6, FetchesTheStreamThatItHasFound) {
    const std::string strSub = MakeRecordedFrames(9, 5);
    m_recordings.Add({.bSubStream = true, .strBytes = strSub});
    AddRecordings(1, 10);
    ASSERT_GT(ByTime(m_strPath, nullptr, 1), 0);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(ReadSaved(m_strPath), strSub));
}

TEST_P(DownloadF6, ARefusedOneLeavesTheFileOfItsNameAlone) {
    AddRecordings(1, 10);
    m_device.On(Start(), F6Reply(R"({"result":false})"));
    for (const int32_t nMode : {QVNET_DOWNLOAD_RAW, QVNET_DOWNLOAD_MP4}) {
        QVNET_SetDownloadFileMode(m_lLoginID, nMode);
        EXPECT_EQ(ByTime(m_strPath), 0);
        EXPECT_FALSE(std::filesystem::exists(m_strPath));
        media_test::WriteFile(m_strPath, media_test::Text("precious"));
        EXPECT_EQ(ByTime(m_strPath), 0);
        EXPECT_EQ(ReadSaved(m_strPath), "precious");
        std::filesystem::remove(m_strPath);
    }
}

TEST_P(DownloadF6, EndsEarlyWhenTheNextRecordIsRefused) {
    const std::string strAll = AddRecordings(2, 10);
    m_receiver.m_onPosition = [&](auto...) { m_device.On(Start(), F6Reply(R"({"result":false})")); };
    const int32_t lHandle = ByTime(m_strPath);
    ASSERT_TRUE(m_receiver.AwaitEnd());
    EXPECT_EQ(m_receiver.Get().positions.back(), QVNET_DOWNLOAD_FAILED);
    EXPECT_EQ(GetPos(lHandle), std::pair(20U, 10U));
    EXPECT_TRUE(AreSameBytes(ReadSaved(m_strPath), strAll.substr(0, 10 * 1024)));
    QVNET_StopDownload(lHandle);
    Find();
    EXPECT_EQ(m_device.CountRequests("fileStream.factory.destroy"), 0U);
}

}  // namespace
