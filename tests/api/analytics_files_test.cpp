#include <future>
#include <map>
#include <numeric>

#include "api/transfer_test.h"
#include "runtime/settings.h"
#include "simulator/file_offers.h"

namespace {

// --- Records

class AnalyticsRecordsTest : public TransferTest {
  protected:
    // Into a buffer of exactly that size. Gives the bytes of the records.
    std::string Query(int32_t nKind, size_t nRecordSize, size_t nRoom, int32_t bByID = 0, uint32_t nWaitMs = 20000) {
        std::vector<char> buffer(nRoom);
        int32_t nCount = -1;
        m_nResult = QVNET_IVA_QueryRecordFile(m_lLoginID, 1, &kStart, &kEnd, 5, 0, buffer.data(),
                                              static_cast<int32_t>(nRoom), &nCount, nWaitMs, bByID, nKind);
        m_nError = QVNET_GetLastError();
        return {buffer.data(), static_cast<size_t>(nCount) * nRecordSize};
    }
    static std::string Records(uint32_t nRecords, size_t nSize) {
        std::string strRecords;
        for (uint32_t i = 0; i < nRecords; ++i)
            strRecords += MakeAnalyticsRecord(i, nSize);
        return strRecords;
    }

    static constexpr DateTime kStart{2024, 5, 6, 0, 0, 0};
    static constexpr DateTime kEnd{2024, 5, 7, 0, 0, 0};
    CSimulatedDevice m_device{{.nType = 142}};
    const int32_t m_lLoginID = LogIn(m_device);
    int32_t m_nResult = 0;
    uint32_t m_nError = 0;
};

TEST_F(AnalyticsRecordsTest, ComePageByPageInEachSize) {
    const struct {
        int32_t nKind;
        size_t nSize;
        uint32_t nOffered, nRoom;
        int32_t bByID;
    } cases[] = {{141, 392, 40, 10, 0}, {142, 840, 0, 5, 0},   {143, 300, 32, 32, 0}, {149, 652, 70, 64, 1},
                 {150, 300, 37, 99, 0}, {153, 300, 70, 70, 1}, {0, 840, 3, 3, 0}};
    for (const auto& [nKind, nSize, nOffered, nRoom, bByID] : cases) {
        SCOPED_TRACE(nKind);
        OfferAnalyticsRecords(m_device, nOffered, nSize);
        EXPECT_TRUE(Query(nKind, nSize, nRoom * nSize + 7, bByID) == Records(std::min(nOffered, nRoom), nSize));
        EXPECT_EQ(m_nResult, 1);
        EXPECT_EQ(m_nError, nOffered > nRoom ? QVNET_ERROR_BUFFER_TOO_SMALL : 0);
    }
    Query(146, 0, 1000);
    EXPECT_EQ(std::pair(m_nResult, m_nError), std::pair(0, QVNET_ERROR_PARAMETER));
}

TEST_F(AnalyticsRecordsTest, DeviceThatFallsSilentOrRepeatsItself) {
    OfferAnalyticsRecords(m_device, 40, 300);
    m_device.Disturb([](const CDeviceRequest& asked) { return asked.GetCommand() == 0xA5 && asked.Get8(13) == 7; },
                     {.nCopies = 0});
    EXPECT_TRUE(Query(150, 300, 30000, 0, 1000) == Records(32, 300));
    EXPECT_EQ(std::pair(m_nResult, m_nError), std::pair(1, QVNET_ERROR_NO_ANSWER));
    m_device.Disturb(0xA5, {.nCopies = 0});
    EXPECT_EQ(Query(150, 300, 30000, 0, 50), "");
    EXPECT_EQ(std::pair(m_nResult, m_nError), std::pair(0, QVNET_ERROR_NO_ANSWER));

    m_device.StopDisturbing();
    m_device.On(0xA5, [](const CDeviceRequest&) { return CDeviceFrame(0xB6, Records(32, 300)); });
    EXPECT_EQ(Query(150, 300, 300000).size(), 32U * 300);
    EXPECT_EQ(m_nError, 0U);
}

// It gives those of the time or from the id that it is asked for, three in each second.
TEST_F(AnalyticsRecordsTest, DeviceThatBeginsWithTheRecordAskedFor) {
    std::vector<std::string> records;
    for (uint32_t i = 0; i < 100; ++i) {
        records.push_back(MakeAnalyticsRecord(i, 300));
        records.back().replace(8, 4, MakeAnalyticsRecord(i / 3, 300), 8, 4);
    }
    m_device.On({0xA5, 7}, [=](const CDeviceRequest& asked) {
        const bool bFirst = asked.Get8(18) != 0 ? asked.Get32(9) < 1000 : asked.Get8(13) != 7;
        const uint32_t nFirst = bFirst ? 0 : asked.Get8(18) != 0 ? asked.Get32(9) - 1000 : 3U * asked.Get8(15);
        std::string strPage;
        for (uint32_t i = nFirst; i < std::min<size_t>(records.size(), nFirst + 32); ++i)
            strPage += records[i];
        return CDeviceFrame(0xB6, strPage);
    });
    const std::string strAll = std::accumulate(records.begin(), records.end(), std::string());
    for (const int32_t bByID : {0, 1}) {
        EXPECT_TRUE(Query(150, 300, strAll.size(), bByID) == strAll);
        EXPECT_EQ(m_nError, 0U);
        EXPECT_TRUE(Query(150, 300, 32 * 300, bByID) == strAll.substr(0, 32 * 300));
        EXPECT_EQ(m_nError, QVNET_ERROR_BUFFER_TOO_SMALL);
    }
}

TEST_F(AnalyticsRecordsTest, OfARecorderWithTheirText) {
    OfferAnalyticsRecords(m_device, 3, sizeof(IVA_DVR_RECORD));
    std::vector<IVA_DVR_RECORD> records(3);
    const std::string strText = MakeFileBytes(64);
    int32_t nCount = 0;
    ASSERT_EQ(
        QVNET_IVA_DVR_QueryRecordFile(m_lLoginID, 255, &kStart, &kEnd, records.data(), 3, &nCount, strText.data()), 1);
    EXPECT_EQ(nCount, 3);
    EXPECT_EQ(records[2].head.dwAlarmID, 1002U);
    EXPECT_EQ(m_device.WaitFor(0xA5).GetBody(), strText);
    EXPECT_EQ(m_device.WaitFor(0xA5).Get8(8), 255);
    EXPECT_FAILS_WITH(QVNET_IVA_DVR_QueryRecordFile(m_lLoginID, 0, &kStart, &kEnd, records.data(), 3, nullptr, nullptr),
                      QVNET_ERROR_PARAMETER);
}

// --- The files of an alarm

// What both callbacks have got. Only to be read when the download has ended or has been stopped.
struct CAlarmDownload : CTransferReports {
    static void OnData(int32_t, uint32_t dwAlarmID, int32_t nChannel, int32_t nKind, int32_t nState,
                       const uint8_t* pData, uint32_t dwLength, void* pUser) {
        auto& self = *static_cast<CAlarmDownload*>(static_cast<CTransferReports*>(pUser));
        EXPECT_EQ(dwAlarmID, 77U);
        if (nState != QVNET_ALARM_DOWNLOAD_END) self.files[{nKind, nChannel}].append(pData, pData + dwLength);
        self.strStates += std::to_string(nState);
        if (self.insideData) self.insideData();
        ++self.nCalls;
        if (nState == QVNET_ALARM_DOWNLOAD_END) self.bEnded = true;
    }
    bool AwaitEnd() const {
        return Await([this] { return bEnded.load(); });
    }

    std::function<void()> insideData;
    std::map<std::pair<int32_t, int32_t>, std::string> files;  // by kind and channel
    std::string strStates;
    std::atomic<int> nCalls{0};
    std::atomic<bool> bEnded{false};
};

// The parameter says whether the device has the new file system.
class AlarmFilesTest : public TransferTest, public testing::WithParamInterface<bool> {
  protected:
    AlarmFilesTest() { OfferAlarmFiles(m_device, m_files); }

    int32_t Download(const char* szFolder, CAlarmDownload& download, AlarmDownloadOptions options = {}) {
        const std::vector<uint32_t> alarm{77, 0, 0, 0, 0, 0x11223344, 0x55667788};
        return QVNET_IVA_DownloadFileEx(m_lLoginID, szFolder, alarm.data(), CAlarmDownload::OnData, kOnTransfer,
                                        static_cast<CTransferReports*>(&download), &options);
    }
    CDeviceFrame Piece(const std::string& strData) const {
        if (!GetParam()) return CDeviceFrame(0xBB, strData).Set8(8, 1).Set32(15, 18);  // which ends nothing here
        return CDeviceFrame(0xD3, strData).Set8(18, 2).Set8(19, 1);
    }
    void AnswerWith(const CFrames& frames) {
        m_device.On(GetParam() ? 0xD3 : 0xCB, [=](const CDeviceRequest& request) {
            return request.GetCommand() == 0xD3 && request.Get8(17) == 1 ? CFrames() : frames;
        });
    }
    void ExpectStopRequests() {
        const CDeviceRequest stop = m_device.WaitFor(
            [](const CDeviceRequest& request) { return request.GetCommand() == 0xD3 && request.Get8(17) == 1; });
        EXPECT_EQ(stop.Get32(12), 0x55667788U);
        if (GetParam()) return;
        EXPECT_EQ(m_device.WaitFor(0xC9).Get8(8), 1);
    }
    int32_t GetTotal() const { return GetParam() ? 20000 + 8192 + 100 + 9000 : 0; }

    const COfferedAlarmFiles m_files{{2, 0, MakeFileBytes(20000, 1)},
                                     {1, 0, MakeFileBytes(8192, 2)},
                                     {0, 0, MakeFileBytes(100, 3)},
                                     {2, 31, MakeFileBytes(9000, 4)}};
    const std::string m_strFolder = m_folder / "alarm/77";
    CSimulatedDevice m_device{{.features = {{GetParam() ? "NewFs" : "JSONF6", 1}}}};
    int32_t m_lLoginID = LogIn(m_device);
};
INSTANTIATE_TEST_SUITE_P(, AlarmFilesTest, testing::Bool());

TEST_P(AlarmFilesTest, AreSavedAndHandedOver) {
    const char* const kNames[] = {"/1.dav", "/1.jpg", "/1_p.jpg", "/32.dav"};
    const char* const kStates[] = {"00111012", "112", "001012"};
    int32_t lFirst = 0;
    for (const int32_t nFilter : {0, 1, 2}) {
        SCOPED_TRACE(nFilter);
        std::filesystem::remove_all(m_strFolder);
        CAlarmDownload download;
        const int32_t lHandle = Download(m_strFolder.c_str(), download, {0, nFilter});
        if (lFirst == 0) lFirst = lHandle;
        EXPECT_EQ(lHandle, lFirst);
        ASSERT_TRUE(download.AwaitEnd());
        EXPECT_EQ(download.strStates, kStates[nFilter]);
        EXPECT_EQ(download.AwaitLast(GetTotal(), GetTotal()).size(), GetParam() ? 8U : 1U);
        for (size_t i = 0; i < m_files.size(); ++i) {
            const auto& [nKind, nChannel, strBytes] = m_files[i];
            const std::string strExpected = nFilter == 0 || (nFilter == 2) == (nKind == 2) ? strBytes : "";
            EXPECT_TRUE(ReadFileBytes(m_strFolder + kNames[i]) == strExpected) << i;
            EXPECT_TRUE(download.files[std::pair(nKind, nChannel)] == strExpected) << i;
        }
    }
    if (GetParam()) {
        EXPECT_EQ(m_device.WaitFor(0xD3).GetHeader(8, 10), std::string("\x44\x33\x22\x11\x88\x77\x66\x55\2\0", 10));
    } else {
        EXPECT_EQ(m_device.WaitFor(0xA5).Get32(20), 77U);
        EXPECT_EQ(m_device.WaitFor(0xCB, 4).GetHeader(8, 9), std::string("\x20\xE8\7\5\6\7\0\0\3", 9));
    }
}

TEST_P(AlarmFilesTest, AreKeptHoweverManyThereAre) {
    COfferedAlarmFiles files;
    for (int i = 0; i < 3; ++i) {
        for (const uint8_t nKind : {0, 1, 2})
            files.push_back({nKind, 0, MakeFileBytes(9000, files.size())});
    }
    for (uint8_t nChannel = 1; nChannel < 64; ++nChannel)
        files.push_back({2, nChannel, MakeFileBytes(100, nChannel)});
    OfferAlarmFiles(m_device, files);
    for (int i = 0; i < 2; ++i) {  // the second time over those of the first
        CAlarmDownload download;
        ASSERT_GT(Download(m_strFolder.c_str(), download), 0);
        ASSERT_TRUE(download.AwaitEnd());
        const int32_t nTotal = GetParam() ? 9 * 9000 + 63 * 100 : 0;
        download.AwaitLast(nTotal, nTotal);
        EXPECT_EQ(CountEntries(m_strFolder.c_str()), 9 + 63);
        const char* const kNames[] = {"/1_1_p.jpg", "/1_1.jpg", "/1_1.dav", "/1_2_p.jpg", "/1_2.jpg",
                                      "/1_2.dav",   "/1_p.jpg", "/1.jpg",   "/1.dav"};
        for (size_t n = 0; n < std::size(kNames); ++n)
            EXPECT_TRUE(ReadFileBytes(m_strFolder + kNames[n]) == files[n].strBytes) << kNames[n];
        EXPECT_TRUE(ReadFileBytes(m_strFolder + "/64.dav") == files.back().strBytes);
        EXPECT_TRUE((download.files[{2, 63}]) == files.back().strBytes);
    }
}

TEST_P(AlarmFilesTest, WhatCannotBeSavedShowsInTheLastReport) {
    std::filesystem::create_directories(m_strFolder);
    std::filesystem::create_symlink("/dev/full", m_strFolder + "/1_p.jpg");
    for (const std::string& strFolder : {m_strFolder, MakeFile("file", "x") + "/folder"}) {
        CAlarmDownload download;
        ASSERT_GT(Download(strFolder.c_str(), download), 0);
        ASSERT_TRUE(download.AwaitEnd());
        download.AwaitLast(GetTotal(), -2);
    }
    CAlarmDownload download;
    EXPECT_FAILS_WITH(Download(std::string(260, 'x').c_str(), download), QVNET_ERROR_FILE);
    EXPECT_FAILS_WITH(QVNET_IVA_DownloadFileIDVR(m_lLoginID, 77, nullptr, 0, nullptr, nullptr, 0),
                      QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(QVNET_IVA_DownloadFile(m_lLoginID, "a", nullptr, nullptr, nullptr), QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(QVNET_IVA_StopDownload(0), QVNET_ERROR_INVALID_HANDLE);
}

TEST_P(AlarmFilesTest, QueueThatOverflowsEndsTheDownload) {
    SetSetting("stream.limit", "100000");
    AnswerWith(CFrames(200, Piece(MakeFileBytes(8192))));
    CAlarmDownload download;
    download.insideData = [&] {
        if (download.nCalls == 0) Settle(m_device, m_lLoginID);
    };
    ASSERT_GT(Download(nullptr, download), 0);
    ClearSetting("stream.limit");
    ASSERT_TRUE(download.AwaitEnd());
    download.AwaitLast(0, -2);
    ExpectStopRequests();
}

TEST_P(AlarmFilesTest, NothingIsTakenOnceItHasBeenEnded) {
    enum EEnd { kStop, kFromInside, kLogout, kCleanup };
    for (const EEnd eEnd : {kStop, kFromInside, kLogout, kCleanup}) {
        SCOPED_TRACE(eEnd);
        m_device.ForgetRequests();
        AnswerWith(Piece("first"));
        CAlarmDownload download, other;
        if (eEnd == kFromInside) download.insideData = [&] { EXPECT_EQ(QVNET_IVA_StopDownload(m_lLoginID), 1); };
        ASSERT_GT(Download(m_strFolder.c_str(), download), 0);
        ASSERT_TRUE(Await([&] { return download.nCalls == 1; }));
        if (eEnd != kFromInside) EXPECT_FAILS_WITH(Download(nullptr, other), QVNET_ERROR_BUSY);

        if (eEnd == kStop) QVNET_IVA_StopDownload(m_lLoginID);
        if (eEnd == kLogout) QVNET_Logout(m_lLoginID);
        if (eEnd == kCleanup) QVNET_Cleanup();
        EXPECT_EQ(ReadFileBytes(m_strFolder + "/1.dav"), "first");
        if (eEnd == kCleanup) QVNET_Init(CEvents::OnDisconnect, &m_events);
        if (eEnd >= kLogout) {
            m_lLoginID = LogIn(m_device);
            continue;
        }
        ExpectStopRequests();
        m_device.Push(Piece("late"));
        Settle(m_device, m_lLoginID);
        std::this_thread::sleep_for(20ms);
        EXPECT_EQ(download.nCalls, 1);
        EXPECT_EQ(ReadFileBytes(m_strFolder + "/1.dav"), "first");
    }
}

TEST_P(AlarmFilesTest, TakeNothingOfAStoppedDownload) {
    AnswerWith(Piece("first"));
    CAlarmDownload stopped, download;
    ASSERT_GT(Download(nullptr, stopped), 0);
    ASSERT_TRUE(Await([&] { return stopped.nCalls == 1; }));
    m_device.Stall();
    EXPECT_EQ(QVNET_IVA_StopDownload(m_lLoginID), 1);
    auto second = std::async(std::launch::async, [&] { return Download(m_strFolder.c_str(), download); });
    std::this_thread::sleep_for(200ms);
    m_device.Push(Piece("late"));
    m_device.ReleaseAnswers();
    EXPECT_GT(second.get(), 0);
    ASSERT_TRUE(Await([&] { return download.nCalls > 0; }));
    QVNET_IVA_StopDownload(m_lLoginID);
    EXPECT_EQ(ReadFileBytes(m_strFolder + "/1.dav"), "first");
}

TEST_P(AlarmFilesTest, ModesAndOddPieces) {
    CAlarmDownload download;
    if (GetParam()) {
        AnswerWith(
            {Piece("nowhere").Set8(19, 0), Piece("unknown").Set8(18, 3), Piece("last").Set8(21, 2), Piece("late")});
        ASSERT_GT(Download(m_strFolder.c_str(), download), 0);
        ASSERT_TRUE(download.AwaitEnd());
        EXPECT_EQ(download.strStates, "012");
        EXPECT_EQ(CountEntries(m_strFolder.c_str()), 1);
        EXPECT_EQ(ReadFileBytes(m_strFolder + "/1.dav"), "last");
        return;
    }
    ASSERT_GT(Download(nullptr, download, {QVNET_ALARM_DOWNLOAD_TELL_ONLY, 0}), 0);
    EXPECT_EQ(m_device.WaitFor(0xA5).Get8(27), 2);
    OfferAlarmFiles(m_device, {m_files[0]});
    ASSERT_GT(Download(nullptr, download, {0, QVNET_ALARM_FILES_PICTURES}), 0);
    EXPECT_EQ(m_device.CountRequests(0xCB), 0U);

    AnswerWith({Piece("all"), Piece("")});
    ASSERT_GT(Download(nullptr, download, {QVNET_ALARM_DOWNLOAD_AND_TELL, 0}), 0);
    ASSERT_TRUE(download.AwaitEnd());
    EXPECT_EQ(download.strStates, "02");
    EXPECT_EQ(m_device.WaitFor(0xA5, 4).Get8(27), 2);
}

TEST_P(AlarmFilesTest, ThosePlayedBackTakeASlotOfTheirChannel) {
    const auto play = [](int32_t lLoginID, uint32_t nChannel) {
        RecordFileInfo record{};
        record.nChannel = nChannel;
        record.nLength = 9;
        return QVNET_PlayBackByRecordFile(lLoginID, &record, nullptr, nullptr, nullptr);
    };
    CAlarmDownload download;
    CSimulatedDevice oneSlot({.features = {{GetParam() ? "NewFs" : "CHANNEL", GetParam()}}}),
        manySlots({.features = {{"CHANNEL", 0x10}}});
    OfferAlarmFiles(oneSlot, m_files);
    OfferAlarmFiles(manySlots, m_files);
    m_lLoginID = LogIn(oneSlot);
    const int32_t lPlayback = play(m_lLoginID, 31);
    ASSERT_GT(lPlayback, 0);
    if (GetParam()) {
        EXPECT_GT(Download(nullptr, download), 0) << "it needs none";
        ASSERT_TRUE(download.AwaitEnd());
        return;
    }
    EXPECT_FAILS_WITH(Download(nullptr, download), QVNET_ERROR_NO_PLAYBACK_SLOT);
    EXPECT_EQ(oneSlot.CountRequests(0xCB), 0U);
    QVNET_StopPlayBack(lPlayback);

    oneSlot.On(0xCB, [this](const CDeviceRequest&) { return Piece("first"); });
    ASSERT_GT(Download(nullptr, download), 0);
    EXPECT_FAILS_WITH(play(m_lLoginID, 0), QVNET_ERROR_NO_PLAYBACK_SLOT);
    QVNET_IVA_StopDownload(m_lLoginID);
    for (const uint32_t nChannel : {0, 31})
        EXPECT_GT(play(m_lLoginID, nChannel), 0);

    m_lLoginID = LogIn(manySlots);
    ASSERT_GT(play(m_lLoginID, 0), 0);
    ASSERT_GT(Download(nullptr, download), 0);
    EXPECT_EQ(manySlots.WaitFor(0xCB).Get8(26), 1);
}

}  // namespace
