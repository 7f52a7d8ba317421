#include "api/recordings_test.h"
#include "qvnet/remote_playback.h"
#include "runtime/byte_writer.h"
#include "simulator/test_zone.h"

namespace {

using testing::SizeIs;

class RecordSearch : public RecordingsTest {
  protected:
    static CAsked Page() { return Either(0xA5, "mediaFileFind.findNextFile"); }

    // Ten seconds each, with gaps.
    void AddShortOnes(uint32_t nCount) {
        for (uint32_t i = 0; i < nCount; ++i)
            m_recordings.Add({.nStart = 20 * i, .nSeconds = 10, .strBytes = std::string(2048, 'x')});
    }
};
INSTANTIATE_TEST_SUITE_P(Both, RecordSearch, testing::Bool(), NameProtocol);
class RecordSearchDvrip : public RecordSearch {};
class RecordSearchF6 : public RecordSearch {};
INSTANTIATE_TEST_SUITE_P(Only, RecordSearchDvrip, testing::Values(false), NameProtocol);
INSTANTIATE_TEST_SUITE_P(Only, RecordSearchF6, testing::Values(true), NameProtocol);

TEST_P(RecordSearch, GoesThroughPagesUntilTheRangeOrTheRoomEnds) {
    AddShortOnes(40);
    const auto records = Find();
    ASSERT_THAT(records, SizeIs(40));
    EXPECT_EQ(m_device.CountRequests(Page()), 3U);
    for (uint32_t i = 0; i < 40; ++i)
        EXPECT_EQ(records[i].nCluster, i);
    EXPECT_EQ(TimeText(records[17].stStartTime), "2024-03-05 00:05:40");
    EXPECT_EQ(TimeText(records[17].stEndTime), "2024-03-05 00:05:50");
    EXPECT_EQ(records[17].nLength, 2U);
    EXPECT_EQ(records[17].nDisk, 2U);
    EXPECT_EQ(records[17].byRecordType, 1);
    EXPECT_STREQ(records[17].szFilePath, IsF6() ? "/mnt/dvr/17.dav" : "");

    EXPECT_THAT(Find(19), SizeIs(19));
    EXPECT_THAT(Find(100, 20 * 18), SizeIs(18));  // not the one that begins at the end

    const RecordQueryParam query = MakeQuery();
    std::vector<uint8_t> tooSmall(sizeof(RecordFileInfo) - 1);
    int32_t nCount = -1;
    EXPECT_EQ(QVNET_QueryRecordFileEx(m_lLoginID, &query, reinterpret_cast<RecordFileInfo*>(tooSmall.data()),
                                      sizeof(RecordFileInfo) - 1, &nCount, kWait),
              1);
    EXPECT_EQ(nCount, 0);
}

TEST_P(RecordSearch, GoesOnBehindOneDuringWhichTheClockWasSetBack) {
    AddShortOnes(31);
    m_recordings.Add({.nStart = 620, .nSeconds = 10 - 600U});  // the last of its page
    m_recordings.Add({.nStart = 640});
    EXPECT_THAT(Find(), SizeIs(33));
}

TEST_P(RecordSearch, ARepeatedPageEndsIt) {
    AddShortOnes(16);
    if (IsF6()) {
        std::string strInfos;
        for (int i = 0; i < 16; ++i) {
            strInfos += (i > 0 ? "," : "") + std::string(R"({"Channel":0,"Length":1,"Disk":0,"Cluster":)") +
                        std::to_string(i) + R"(,"StartTime":"2024-03-05 01:00:00","EndTime":"2024-03-05 02:00:00"})";
        }
        m_device.On(Page(), F6Reply(R"({"result":true,"params":{"infos":[)" + strInfos + "]}}"));
    } else {
        CByteWriter page;
        for (uint32_t i = 0; i < 16; ++i) {
            for (const uint32_t nWord :
                 {1U << 24, PackDateTime(GetRecordingTime(i)), PackDateTime(GetRecordingTime(i + 1)), 1U, i, 0U}) {
                page.U32(nWord);
            }
        }
        const auto bytes = page.Take();
        m_device.On(Page(), [=](const CDeviceRequest&) { return CDeviceFrame(0xB6, {bytes.begin(), bytes.end()}); });
    }
    EXPECT_THAT(Find(), SizeIs(16));
    EXPECT_EQ(m_device.CountRequests(Page()), 2U);
}

// All that these find lies in an hour that the machine's clock skips.
class RecordingsInASkippedHour : private CTestZone, public RecordingsTest {
  protected:
    RecordingsInASkippedHour() : CTestZone("STD0DST,M3.1.2/0,M11.1.0") {}
};
INSTANTIATE_TEST_SUITE_P(Both, RecordingsInASkippedHour, testing::Bool(), NameProtocol);

TEST_P(RecordingsInASkippedHour, AreFoundAndPlayedLikeOthers) {
    const std::string strAll = AddRecordings(40, 20);
    const auto records = Find();
    ASSERT_EQ(records.size(), 40U);
    EXPECT_EQ(Find(100, 20 * 39).size(), 39U);

    m_recordings.SetRules({.bWaitsForSeek = true});
    const PlaybackTimeParam range{0, 0, RecordingTime(0), RecordingTime(3600), nullptr, 0, {}};
    const int32_t lHandle = QVNET_PlayBackByTimeV3(m_lLoginID, &range, CRecordingReceiver::OnPosition, &m_receiver,
                                                   CRecordingReceiver::OnData, &m_receiver);
    EXPECT_EQ(QVNET_SeekPlayBack(lHandle, 790, QVNET_SEEK_NONE), 1);
    EXPECT_TRUE(m_receiver.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(m_receiver.Get().strRaw, strAll.substr(790 * 1024)));
    EXPECT_EQ(m_receiver.Get().nTotal, 800U);

    PlaybackOptions options{};
    options.nOffset = 5 * 1024;
    CRecordingReceiver second;
    m_recordings.SetRules({});
    QVNET_PlayBackByRecordFileV3(m_lLoginID, &records[3], nullptr, CRecordingReceiver::OnPosition, &second,
                                 CRecordingReceiver::OnData, &options, &second);
    EXPECT_TRUE(second.AwaitEnd());
    EXPECT_TRUE(AreSameBytes(second.Get().strRaw, strAll.substr(65 * 1024, 15 * 1024)));
}

TEST_P(RecordSearch, SilenceInTheMiddleFailsIt) {
    AddShortOnes(40);
    m_device.Disturb(Page(), {.nCopies = 0});
    m_device.Disturb(Page(), {}, 1);
    EXPECT_THAT(Find(100, kDay, 1000), SizeIs(0));
    EXPECT_FALSE(m_bFound);
    EXPECT_EQ(QVNET_GetLastError(), IsF6() ? QVNET_ERROR_FAILED : QVNET_ERROR_NO_ANSWER);
}

TEST_P(RecordSearch, FindHandlesGiveOneAtATimeAndOutlastTheLogin) {
    AddShortOnes(2);
    const DateTime start = RecordingTime(0), end = RecordingTime(kDay);
    const int32_t lFind = QVNET_FindFile(m_lLoginID, 0, 3, nullptr, &start, &end, 1, kWait);
    const int32_t lLeftOpen = QVNET_FindFile(m_lLoginID, 1, 0, nullptr, &start, &end, 0, kWait);
    ASSERT_GT(lFind, 0);
    if (!IsF6()) {
        EXPECT_EQ(m_device.WaitFor(0xA5).Get8(16), 6);
    }
    QVNET_Logout(m_lLoginID);

    RecordFileInfo record;
    EXPECT_EQ(QVNET_FindNextFile(lFind, &record), 1);
    EXPECT_EQ(QVNET_FindNextFile(lFind, &record), 1);
    EXPECT_EQ(record.nCluster, 1U);
    EXPECT_EQ(QVNET_FindNextFile(lFind, &record), 0);
    EXPECT_EQ(record.nLength, 0U);
    EXPECT_EQ(QVNET_FindNextFile(lFind, nullptr), -1);
    EXPECT_EQ(QVNET_FindClose(lFind), 1);
    EXPECT_EQ(QVNET_FindClose(lFind), -1);
    EXPECT_EQ(QVNET_FindNextFile(lFind, &record), -1);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);

    EXPECT_EQ(QVNET_FindNextFile(lLeftOpen, &record), 0);
    QVNET_Cleanup();
    QVNET_Init(nullptr, nullptr);
    EXPECT_EQ(QVNET_FindNextFile(lLeftOpen, &record), -1);
}

TEST_P(RecordSearch, TellsTheEarliestRecordingOfEachChannel) {
    m_recordings.Add({.nChannel = 0, .nStart = 100});
    m_recordings.Add({.nChannel = 2, .nStart = 200});
    m_recordings.Add({.nChannel = 2, .nStart = 300});
    std::string strDisks(144 + 48, '\0');
    CFieldWriter disks(strDisks.data(), strDisks.size());
    disks.U32At(0, 1);
    disks.U32At(144 + 12, PackDateTime(GetRecordingTime(50)));
    disks.U32At(144 + 16, PackDateTime(GetRecordingTime(500)));
    m_device.SetAnswer(0xA4, 2, strDisks);

    FurthestRecordTime result;
    ASSERT_EQ(QVNET_QueryFurthestRecordTime(m_lLoginID, 0, nullptr, &result, kWait), 1);
    EXPECT_EQ(result.nChannelCount, 4U);
    EXPECT_EQ(TimeText(result.stTime[0]), "2024-03-05 00:01:40");
    EXPECT_EQ(result.stTime[1].dwYear, 0U);
    EXPECT_EQ(TimeText(result.stTime[2]), "2024-03-05 00:03:20");
}

// Of a device without F6, whose pages of all channels leave out what overlaps.
class SearchOfAllChannels : public RecordSearchDvrip {
  protected:
    using Found = std::vector<std::pair<uint32_t, uint32_t>>;  // channels and clusters

    // All channels record at the same time, a minute each.
    static void AddOverlappingOnes(CDeviceRecordings& recordings, uint32_t nChannels, uint32_t nEach) {
        for (uint32_t i = 0; i < nChannels * nEach; ++i)
            recordings.Add({.nChannel = static_cast<uint8_t>(i % nChannels), .nStart = i / nChannels * 60});
    }
    static Found MakeExpected(uint32_t nChannels, uint32_t nCount) {
        Found expected;
        for (uint32_t i = 0; i < nCount; ++i)
            expected.emplace_back(i % nChannels, i);
        return expected;
    }
    static Found FindAll(int32_t lLoginID, uint32_t nWait = kWait) {
        const DateTime start = RecordingTime(0), end = RecordingTime(kDay);
        const int32_t lFind = QVNET_FindFile(lLoginID, 255, 0, nullptr, &start, &end, 1, nWait);
        EXPECT_GT(lFind, 0);
        Found found;
        for (RecordFileInfo record; QVNET_FindNextFile(lFind, &record) == 1;)
            found.emplace_back(record.nChannel, record.nCluster);
        QVNET_FindClose(lFind);
        return found;
    }
};
INSTANTIATE_TEST_SUITE_P(Only, SearchOfAllChannels, testing::Values(false), NameProtocol);

TEST_P(SearchOfAllChannels, AsksOnlyOnceWhenAPageHoldsThemAll) {
    AddOverlappingOnes(m_recordings, 4, 3);
    for (const bool bNewEntries : {true, false}) {
        m_recordings.SetRules({.bNewEntries = bNewEntries});
        m_device.ForgetRequests();
        EXPECT_EQ(FindAll(m_lLoginID), MakeExpected(4, 12));
        EXPECT_EQ(m_device.CountRequests(0xA5), 1U);
    }
}

TEST_P(SearchOfAllChannels, LosesNoneThatOverlap) {
    AddOverlappingOnes(m_recordings, 3, 40);
    EXPECT_EQ(FindAll(m_lLoginID), MakeExpected(3, 120));
    // With a channel that isn't answered the device's own pages have to do.
    m_device.Disturb([](const CDeviceRequest& asked) { return asked.GetCommand() == 0xA5 && asked.Get8(8) == 3; },
                     {.nCopies = 0});
    const Found found = FindAll(m_lLoginID, 1000);
    EXPECT_GT(found.size(), 16U);
    EXPECT_LT(found.size(), 120U);
    m_device.StopDisturbing();
    EXPECT_EQ(FindAll(m_lLoginID), MakeExpected(3, 120));
}

TEST_P(SearchOfAllChannels, FindsThemOnASlowLineToo) {
    CSimulatedDevice device({.nChannels = 64, .features = {}});
    CDeviceRecordings recordings(device, false);
    AddOverlappingOnes(recordings, 64, 8);
    const int32_t lLoginID = LogIn(device);
    EXPECT_EQ(FindAll(lLoginID), MakeExpected(64, 500));
    EXPECT_LT(device.CountRequests(0xA5), 200U);

    device.Disturb(0xA5, {.delay = 20ms});
    EXPECT_EQ(FindAll(lLoginID, 1000), MakeExpected(64, 500));
    QVNET_Logout(lLoginID);
}

TEST_P(RecordSearchDvrip, ReadsEntriesOfBothForms) {
    struct Case {
        uint32_t nHead;
        int32_t bByTime;
        int nType, nExtra1, nExtra2;
    };
    for (const Case& entry : std::initializer_list<Case>{{0x01000200, 0, 4, 0, 0x15},
                                                         {0x01030000, 0, 3, 0, 0x15},
                                                         {0x43, 0, 4, 0x16, 0x15},
                                                         {0x53, 0, 1, 0x16, 0x15},
                                                         {0xA3, 1, 2, 0, 0}}) {
        // More than any page should have, and the rest of an entry behind them.
        CByteWriter page;
        for (int i = 0; i < 110; ++i) {
            for (const uint32_t nWord : {entry.nHead, 0x60A2C83BU, 0x60A2C83BU, 7U, 9U, 0x00161502U})
                page.U32(nWord);
        }
        page.Zeros(23);
        const auto bytes = page.Take();
        m_device.On(0xA5, [=](const CDeviceRequest&) { return CDeviceFrame(0xB6, {bytes.begin(), bytes.end()}); });
        const DateTime start = RecordingTime(0), end = RecordingTime(kDay);
        const int32_t lFind = QVNET_FindFile(m_lLoginID, 1, 0, nullptr, &start, &end, entry.bByTime, kWait);
        RecordFileInfo record{}, next{};
        int nCount = 0;
        for (; QVNET_FindNextFile(lFind, &next) == 1; ++nCount)
            record = next;
        EXPECT_EQ(nCount, 110) << entry.nHead;
        EXPECT_EQ(std::tuple(record.nChannel, record.byRecordType, record.byExtra1, record.byExtra2),
                  std::tuple(1U, entry.nType, entry.nExtra1, entry.nExtra2));
        EXPECT_EQ(TimeText(record.stStartTime), "2024-02-17 12:32:59");
    }
}

TEST_P(RecordSearchDvrip, AsksByTypeCardAndStream) {
    const DateTime start = RecordingTime(0), end = RecordingTime(kDay);
    RecordFileInfo record;
    int32_t nCount = 0;
    const auto ask = [&](int32_t nType, const char* szCardNo) {
        m_device.ForgetRequests();
        EXPECT_EQ(QVNET_QueryRecordFile(m_lLoginID, 1, nType, &start, &end, szCardNo, &record, sizeof(record), &nCount,
                                        kWait, 0),
                  1);
    };
    ask(6, nullptr);
    EXPECT_EQ(m_device.WaitFor(0xA5).Get8(16), 21);
    ask(4, "0123456789012345678901234");
    EXPECT_EQ(m_device.WaitFor(0xA5).GetBody(), "0123456789012345678");
    ask(5, nullptr);  // pictures are always looked for in F6
    EXPECT_EQ(m_device.CountRequests("mediaFileFind.findFile"), 1U);

    int32_t bFound = -1;
    m_recordings.Add({.nChannel = 1});
    EXPECT_EQ(QVNET_QueryRecordTime(m_lLoginID, 1, 0, &start, &end, nullptr, &bFound, kWait), 1);
    EXPECT_EQ(bFound, 1);
    EXPECT_EQ(QVNET_QueryRecordTime(m_lLoginID, 2, 4, &start, &end, std::string(59, 'c').c_str(), &bFound, kWait), 1);
    EXPECT_EQ(bFound, 0);
    EXPECT_EQ(QVNET_QueryRecordTime(m_lLoginID, 2, 4, &start, &end, std::string(60, 'c').c_str(), &bFound, kWait), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    // The device can't be told the end of such a range, and gives what begins behind it.
    m_recordings.Add({.nChannel = 2, .nStart = kDay});
    for (const int32_t nType : {4, 0}) {
        EXPECT_EQ(QVNET_QueryRecordTime(m_lLoginID, 2, nType, &start, &end, "4711", &bFound, kWait), 1);
        EXPECT_EQ(bFound, 0) << nType;
    }

    m_recordings.Add({.nChannel = 0, .nStart = 1000});
    const DateTime later = RecordingTime(500);
    EXPECT_EQ(QVNET_QueryRecordTime(m_lLoginID, 255, 0, &later, &end, nullptr, &bFound, kWait), 1);
    EXPECT_EQ(bFound, 1) << "behind one of another channel";

    // Some devices have their sub streams as further channels.
    CSimulatedDevice other({.features = {{"CHANNEL", 0x20000}}});
    CDeviceRecordings recordings(other, false);
    recordings.Add({.nChannel = 17, .bSubStream = true});
    RecordQueryParam query = MakeQuery();
    query.nChannel = 1;
    query.nStreamType = 1;
    EXPECT_EQ(QVNET_QueryRecordFileEx(LogIn(other), &query, &record, sizeof(record), &nCount, kWait), 1);
    EXPECT_EQ(std::tuple(nCount, record.nChannel), std::tuple(1, 1U));
}

TEST_P(RecordSearchDvrip, RefusesBadArguments) {
    RecordQueryParam query = MakeQuery();
    RecordFileInfo record;
    int32_t nCount = 0;
    const auto errorOf = [](int32_t nResult) { return nResult == 0 ? QVNET_GetLastError() : 0; };
    EXPECT_EQ(errorOf(QVNET_QueryRecordFileEx(m_lLoginID, &query, &record, 0, &nCount, 0)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(errorOf(QVNET_QueryRecordFileEx(5, &query, &record, 196, &nCount, 0)), QVNET_ERROR_INVALID_HANDLE);
    query.nChannel = 4;
    EXPECT_EQ(errorOf(QVNET_QueryRecordFileEx(m_lLoginID, &query, &record, 196, &nCount, 0)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(errorOf(QVNET_FindFile(0, 0, 0, nullptr, nullptr, nullptr, 0, 0)), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(errorOf(QVNET_FindFile(m_lLoginID, 0, 0, nullptr, nullptr, nullptr, 0, 0)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(errorOf(QVNET_QueryFurthestRecordTime(m_lLoginID, 0, nullptr, nullptr, 0)), QVNET_ERROR_PARAMETER);
}

TEST_P(RecordSearchF6, WritesTheConditionOfEachType) {
    const std::string strEnd = R"("EndTime":"2024-03-06 00:00:00",)";
    const std::string strRest = R"("Order":"Ascent","StartTime":"2024-03-05 00:00:00","Types":["dav"],)";
    const std::pair<uint32_t, std::string> kCases[] = {
        {0, R"({"Channel":0,)" + strEnd + R"("Flags":null,)" + strRest},
        {1, R"({"Channel":0,)" + strEnd + R"("Events":["AlarmLocal"],"Flags":["Event"],)" + strRest},
        {2, R"({"Channel":0,)" + strEnd + R"("Events":["VideoMotion"],"Flags":["Event"],)" + strRest},
        {3, R"({"Channel":0,)" + strEnd + R"("Flags":["Event"],)" + strRest},
        {4, R"({"CardNo":["1234"],"Channel":0,)" + strEnd + R"("Flags":null,)" + strRest},
        {5, R"({"Channel":0,"Dirs":["/mnt/dvr"],)" + strEnd + R"("Flags":null,"Order":"Ascent",)" +
                R"("Redundant":"Exclusion","StartTime":"2024-03-05 00:00:00","Types":["jpg"],)"},
        {6, R"({"Channel":0,)" + strEnd + R"("Flags":["Manual"],)" + strRest},
    };
    for (const auto& [nType, strCondition] : kCases) {
        RecordQueryParam query = MakeQuery();
        query.nRecordType = nType;
        query.nStreamType = 2;
        SafeStrCopy(query.szCardNo, "1234");
        RecordFileInfo record;
        int32_t nCount = 0;
        m_device.ForgetRequests();
        EXPECT_EQ(QVNET_QueryRecordFileEx(m_lLoginID, &query, &record, sizeof(record), &nCount, kWait), 1);
        EXPECT_EQ(m_device.WaitFor("mediaFileFind.findFile").GetJson()["params"]["condition"].ToText(),
                  strCondition + "\"VideoStream\":\"Extra2\"}\n");
    }
}

TEST_P(RecordSearchF6, PassesOverWhatItCannotRead) {
    const std::string strTimes = R"("StartTime":"2024-3-5 1:00:00","EndTime":"2024-03-05 02:00:00")";
    const std::string strGood =
        R"({"Channel":0,"Length":5368709120,"Disk":1,"Cluster":2,"Type":"jpg",)" + strTimes + "}";
    const std::string strBad = R"({"Channel":0,"Length":1,"Cluster":2,)" + strTimes + "}";
    std::string strItems = strGood;
    for (int i = 0; i < 15; ++i)
        strItems += "," + strBad;
    // A full page with one record that can be read, and then one of two, of which only the first counts.
    m_device.On(Page(), [=, this](const CDeviceRequest& call) {
        const std::string strSecond =
            R"("found":1,"infos":[{"Channel":0,"Length":2048,"Disk":1,"Cluster":3,)" + strTimes + "}," + strGood + "]";
        const bool bFirst = m_device.CountRequests(Page()) == 1;
        return F6Reply(R"({"result":true,"params":{)" + (bFirst ? R"("items":[)" + strItems + "]" : strSecond) +
                       "}}")(call);
    });
    const auto records = Find();
    ASSERT_THAT(records, SizeIs(2));
    EXPECT_EQ(records[0].nLength, 5U << 20);
    EXPECT_EQ(records[0].byRecordType, QVNET_RECORD_PICTURE);
    EXPECT_EQ(records[1].nCluster, 3U);
}

TEST_P(RecordSearchF6, TellsTheDaysOfAMonth) {
    m_recordings.Add({.nChannel = 1, .nStart = 0});
    m_recordings.Add({.nChannel = 1, .nStart = 26 * kDay});
    const RECORD_MONTH_CONDITION condition{2024, 3, 1, 2, {}};
    RECORD_MONTH_DAYS days;
    ASSERT_EQ(QVNET_QueryRecodeExistByMonth(m_lLoginID, &condition, &days, kWait), 1);
    for (int nDay = 1; nDay <= 31; ++nDay)
        EXPECT_EQ(days.byDay[nDay - 1], nDay == 5 || nDay == 31) << nDay;
    const CDeviceRequest call = m_device.WaitFor("workDirectory.getBitmapEx");
    EXPECT_EQ(call.GetJson()["params"].ToText(),
              "{\"condition\":{\"Channel\":1,\"Events\":\"*\",\"Month\":3,\"Types\":[\"jpg\"],\"Year\":2024}}\n");
    EXPECT_EQ(call.GetJson()["workdirectoryname"].Or(""), "/mnt/dvr1");

    m_device.On("workDirectory.getBitmapEx", F6Reply(R"({"result":true,"params":{"bitmap":1e300}})"));
    EXPECT_EQ(QVNET_QueryRecodeExistByMonth(m_lLoginID, &condition, &days, kWait), -1);
    m_device.On("workDirectory.getBitmapEx", F6Reply(R"({"result":true,"params":{"bitmap":-2}})"));
    EXPECT_EQ(QVNET_QueryRecodeExistByMonth(m_lLoginID, &condition, &days, kWait), 1);

    m_device.Disturb("workDirectory.getBitmapEx", {.refusal = -1});
    EXPECT_EQ(QVNET_QueryRecodeExistByMonth(m_lLoginID, &condition, &days, kWait), -1);
    EXPECT_EQ(QVNET_QueryRecodeExistByMonth(m_lLoginID, nullptr, &days, kWait), 0);
}

}  // namespace
