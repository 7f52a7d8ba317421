#include <atomic>
#include <memory>

#include "alarm_test.h"
#include "device/endpoint/login_callbacks.h"
#include "runtime/date_time.h"
#include "simulator/media_frames.h"

namespace {

void OnEvent(int32_t, const F6_ALARM_INFO* pAlarm, void* pUser) {
    CTold::Add(pUser, Line("event", pAlarm->szIndex, pAlarm->nAlarmType));
}

void OnPicture(int32_t, const F6_ALARM_PICTURE* pPicture, void* pUser) {
    CTold::Add(pUser,
               Line(pPicture->szIndex, AsText(pPicture->pData, pPicture->dwLength).substr(0, 20), pPicture->bNoData));
}

std::string AsString(const media_test::Bytes& bytes) {
    return {bytes.begin(), bytes.end()};
}

class F6EventsTest : public AlarmTest {
  protected:
    void Listen() {
        ASSERT_EQ(QVNET_F6_SetAlarmUpCallback(0, OnEvent, &m_told), 1);
        ASSERT_EQ(QVNET_F6_SetAlarmPictureCallback(m_lLoginID, OnPicture, &m_told), 1);
        ASSERT_EQ(QVNET_F6_ListenAlarm(m_lLoginID, &m_all), 1);
        m_alarms.WaitForSubscribers(CAlarmSource::kF6Events);
    }
    void Send(const CFrames& frames) { ASSERT_EQ(m_alarms.Send(CAlarmSource::kF6Events, frames), 1U); }
    static CFrames Event(const std::string& strIndex) {
        return F6Event(R"({"code":"VideoMotion","index":")" + strIndex + "\"}");
    }
    static CFrames Picture(const std::string& strIndex, const std::string& strData) {
        return F6EventPicture(R"("realtime":true,"index":")" + strIndex + "\"", strData);
    }
    std::string ParamsOf(const char* szMethod, size_t n = 1) {
        return std::string(TrimBlanks(m_device.WaitFor(szMethod, n).GetJson()["params"].ToText()));
    }

    const F6_ALARM_SUBSCRIBE m_all{};
};

TEST_F(F6EventsTest, AStopDropsWhatIsQueued) {
    Listen();
    m_told.Block(true);
    for (const char* szIndex : {"a", "b", "c", "d"})
        Send(Event(szIndex));
    ASSERT_EQ(m_told.Take(1).size(), 1U);
    const std::jthread releaser([&] {
        m_device.WaitFor("eventManager.detach");
        std::this_thread::sleep_for(200ms);
        m_told.Block(false);
    });
    EXPECT_EQ(QVNET_F6_StopListenAlarm(m_lLoginID), 1);
    EXPECT_TRUE(IsQuiet());
}

TEST_F(F6EventsTest, EventsComeOverASecondSubLinkUntilTheStop) {
    Listen();
    EXPECT_EQ(ParamsOf("eventManager.attach"), R"({"channel":-1,"codes":["All"],"needVideo":false,"subcon":true})");
    EXPECT_EQ(m_device.CountLinks(CDeviceLink::kSub), 2U);
    Send(Event("a"));
    EXPECT_EQ(m_told.Take(1), Lines{"event a 1"});

    ASSERT_EQ(QVNET_F6_StopListenAlarm(m_lLoginID), 1);
    EXPECT_EQ(ParamsOf("eventManager.detach"), R"({"SID":41,"codes":["All"]})");
    m_device.Push(Event("late"));
    EXPECT_TRUE(IsQuiet());

    Listen();
    EXPECT_EQ(m_device.CountLinks(CDeviceLink::kSub), 2U);
    Send(Event("b"));
    EXPECT_EQ(m_told.Take(1), Lines{"event b 1"});
}

// Devices number their own messages, too.
TEST_F(F6EventsTest, AnEventSaysNothingOfACallWithItsNumber) {
    Listen();
    m_device.On("configManager.setConfig", [](const CDeviceRequest& call) {
        CFrames frames = Event("a");
        frames[0].Set32(8, call.Get32(8));
        frames.push_back(F6Reply(R"({"result":false})")(call)[0]);
        return frames;
    });
    const std::string strTable = R"({"params":{"table":{"Enable":true}}})";
    const auto nLength = static_cast<uint32_t>(strTable.size());
    EXPECT_EQ(QVNET_SetF6DevConfig(m_lLoginID, QVNET_F6_ALARM, 0, 1, strTable.data(), nLength, 0), 0);
    EXPECT_EQ(m_told.Take(1), Lines{"event a 1"});
}

TEST_F(F6EventsTest, TheGroupsOfTheDeviceDecide) {
    EXPECT_EQ(QVNET_F6_ListenAlarm(m_lLoginID, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);

    m_device.SetF6("Global.getCaps", R"({"caps":["eventManager"]})");
    LogInAgain();
    Listen();
    EXPECT_FALSE(m_device.WaitFor("eventManager.attach").GetJson()["params"]["subcon"].Or(true));
    EXPECT_EQ(QVNET_F6_SetAlgoDebugOption(m_lLoginID, 0, nullptr, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_F6);

    m_device.SetF6("Global.getCaps", R"({"caps":["devVideoAnalyse"]})");
    LogInAgain();
    EXPECT_EQ(QVNET_F6_ListenAlarm(m_lLoginID, &m_all), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NOT_SUPPORTED);
}

TEST_F(F6EventsTest, ASubscriptionWithoutItsLinkIsRefused) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    m_device.GoOffline();
    ASSERT_TRUE(m_events.AwaitEvent(ApiTest::Event("lost", m_lLoginID)));
    EXPECT_EQ(QVNET_F6_ListenAlarm(m_lLoginID, &m_all), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FAILED);
    m_device.GoOnline();
    ASSERT_TRUE(m_events.AwaitEvent(ApiTest::Event("back", m_lLoginID)));
    Listen();
    Send(Event("a"));
    EXPECT_EQ(m_told.Take(1), Lines{"event a 1"});
}

TEST_F(F6EventsTest, PicturesFollowTheirEventInTheirOrder) {
    Listen();
    const auto start = std::chrono::steady_clock::now();
    CFrames frames;
    for (const CFrames& more : {Picture("a", "early"), Picture("x", "stray"), Event("a"),
                                Picture("a", std::string(70000, 'p')), Picture("a", "")})
        frames.insert(frames.end(), more.begin(), more.end());
    Send(frames);
    EXPECT_EQ(m_told.Take(4), (Lines{"event a 1", "a early 0", "a pppppppppppppppppppp 0", "a null0 1"}));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 1s);
    Send(Picture("a", "late"));
    EXPECT_EQ(m_told.Take(1), Lines{"a late 0"});
}

TEST_F(F6EventsTest, ARunOfEventsPutsOffNoPicture) {
    Intervals().nF6PictureHoldMs = 300;
    Listen();
    QVNET_F6_SetAlarmUpCallback(0, nullptr, nullptr);
    Send(Picture("a", "picture"));
    EXPECT_TRUE(Await([&] {
        Send(Event("a"));
        return !m_told.TakeAll().empty();
    }));
}

TEST_F(F6EventsTest, TheOldestIndexesAreForgottenBeforeAnEventIsRefused) {
    Intervals().nF6PictureHoldMs = 0;
    SetSetting("alarms.limit", "100000");  // two events, or one and some hundred indexes
    LogInAgain();
    Listen();
    for (int i = 0; i < 200; ++i) {
        Send(Event(std::to_string(i)));
        ASSERT_EQ(m_told.Take(1), Lines{Line("event", i, 1)});
    }
    Send(Picture("0", "forgotten"));
    Send(Picture("199", "known"));
    EXPECT_EQ(m_told.Take(1), Lines{"199 known 0"});
}

TEST_F(F6EventsTest, VideoComesFrameByFrame) {
    QVNET_F6_SetAlarmVideoCallback(
        m_lLoginID,
        [](int32_t, const F6_ALARM_VIDEO* pVideo, void* pUser) {
            CTold::Add(pUser, Line(pVideo->nChannel, pVideo->szIndex, pVideo->stTime.nYear, pVideo->stTime.nSecond,
                                   AsText(pVideo->pData, pVideo->dwLength)));
        },
        &m_told);
    Listen();
    const std::string strKey = AsString(media_test::KeyPicture(1, media_test::Bytes(20, 1)));
    const std::string strSound = AsString(media_test::Sound(2, 14, 2, media_test::Bytes(20, 2)));
    const auto send = [this](int nChannel, const std::string& strData) {
        Send(F6EventVideo(R"("realtime":true,"index":"a","src":")" + std::to_string(nChannel) + R"(.V.0@host")",
                          strData));
    };
    send(1, strKey + strSound + strSound.substr(0, 10));
    send(2, strSound);
    send(1, strSound.substr(10));
    send(1, "");
    EXPECT_EQ(m_told.Take(5), (Lines{"1 a 2023 9 " + strKey, "1 a 2023 9 " + strSound, "2 a 0 0 " + strSound,
                                     "1 a 2023 9 " + strSound, "1 a 0 0 null0"}));

    // With the 65th stream the longest unused one loses what it had.
    for (int nChannel = 3; nChannel <= 65; ++nChannel)
        send(nChannel, "x");
    send(1, strSound);
    for (int nChannel = 2; nChannel <= 65; ++nChannel)
        send(nChannel, "x");
    send(1, strSound);
    EXPECT_EQ(m_told.Take(2), (Lines{"1 a 2023 9 " + strSound, "1 a 0 0 " + strSound}));
}

TEST_F(F6EventsTest, ALongPieceOfVideoLosesNoFrame) {
    QVNET_F6_SetAlarmVideoCallback(
        m_lLoginID,
        [](int32_t, const F6_ALARM_VIDEO* pVideo, void* pUser) { CTold::Add(pUser, Line(pVideo->dwLength)); }, &m_told);
    Listen();
    const std::string strKey = AsString(media_test::KeyPicture(1, media_test::Bytes(900'000, 1)));
    Send(F6EventVideo(R"("realtime":true)", strKey + strKey + strKey));
    EXPECT_EQ(m_told.Take(3), Lines(3, Line(strKey.size())));
}

TEST_F(F6EventsTest, NoFrameFollowsALogoutFromInsideTheCallback) {
    QVNET_F6_SetAlarmVideoCallback(
        0,
        [](int32_t lLoginID, const F6_ALARM_VIDEO*, void* pUser) { CTold::Add(pUser, Line(QVNET_Logout(lLoginID))); },
        &m_told);
    const std::string strKey = AsString(media_test::KeyPicture(1, media_test::Bytes(20, 1)));
    m_device.Push(F6EventVideo(R"("realtime":true)", strKey + strKey + strKey));
    EXPECT_EQ(m_told.Take(1), Lines{"1"});
    QVNET_Logout(m_lLoginID);  // waits for the callback
    EXPECT_EQ(m_told.TakeAll(), Lines{});
}

TEST_F(F6EventsTest, Downloads) {
    const auto answerWith = [](CFrames more) {
        return [more](const CDeviceRequest& call) {
            CFrames frames = F6Reply(R"({"result":true})")(call);
            frames.insert(frames.end(), more.begin(), more.end());
            return frames;
        };
    };
    m_device.On("eventManager.downloadEventRecord", answerWith(F6EventVideo(R"("size":9,"offset":4)", "video")));
    m_device.On("eventManager.downloadEventSnapshot", answerWith(F6EventPicture(R"("index":"i")", "picture")));
    const auto onVideo = [](int32_t, const F6_ALARM_VIDEO* pVideo, uint32_t dwSize, uint32_t dwOffset, void* pUser) {
        CTold::Add(pUser, Line(AsText(pVideo->pData, pVideo->dwLength), dwSize, dwOffset));
    };
    ALARM_FILE_DOWNLOAD file{"own", "tag--/a--b", "i", 3};
    ASSERT_EQ(QVNET_F6_DownloadAlarmVideo(m_lLoginID, &file, onVideo, &m_told), 1);
    SafeStrCopy(file.szPath, "/c");
    ASSERT_EQ(QVNET_F6_DownloadAlarmPicture(m_lLoginID, &file, OnPicture, &m_told), 1);
    EXPECT_EQ(m_told.Take(2), (Lines{"video 9 4", "i picture 0"}));
    EXPECT_EQ(ParamsOf("eventManager.downloadEventRecord"), R"({"MediaTag":"tag","videoPath":"/a--b"})");
    EXPECT_EQ(ParamsOf("eventManager.downloadEventSnapshot"),
              R"({"MediaTag":"own","Path":"/c","index":"i","snapSno":3})");
    m_device.WaitForLinks(CDeviceLink::kSub, 2);
}

TEST_F(F6EventsTest, APieceThatAnswersTheDownloadKeepsItsPlace) {
    m_device.On("eventManager.downloadEventRecord", [](const CDeviceRequest& call) {
        CFrames frames;
        for (const char* szData : {"first", "second", "third"})
            frames.push_back(F6Message(R"({"method":"eventManager.videoData"})", szData, {.nId = call.Get32(8)})[0]);
        return frames;
    });
    const auto onVideo = [](int32_t, const F6_ALARM_VIDEO* pVideo, uint32_t, uint32_t, void* pUser) {
        CTold::Add(pUser, AsText(pVideo->pData, pVideo->dwLength));
    };
    const ALARM_FILE_DOWNLOAD file{};
    ASSERT_EQ(QVNET_F6_DownloadAlarmVideo(m_lLoginID, &file, onVideo, &m_told), 1);
    EXPECT_EQ(m_told.Take(3), (Lines{"first", "second", "third"}));
}

TEST_F(F6EventsTest, AQueryGoesOverPagesWhateverTheDevicesZone) {
    const int64_t nStart = MakeTime64(2024, 3, 5, 0, 0, 0, kLocalZone);
    for (int i = 0; i < 70; ++i)
        m_alarms.StoreEvent("VideoMotion", nStart + i * 60, i < 40 ? 8 : -8);
    F6_ALARM_CONDITION condition{2, QVNET_EVENT_VIDEO_MOTION, {2024, 3, 5, 0, 0, 0}, {2024, 3, 6, 0, 0, 0}};
    const auto query = [&](int32_t nMax, size_t nPages) {
        m_device.ForgetRequests();
        std::vector<F6_ALARM_INFO> alarms(static_cast<size_t>(nMax));
        int32_t nCount = -1;
        EXPECT_EQ(QVNET_F6_QueryAlarm(m_lLoginID, &condition, alarms.data(), nMax, &nCount, 20000), 1);
        EXPECT_EQ(m_device.CountRequests("eventManager.queryEventList"), nPages);
        for (int32_t i = 0; i < nCount; ++i)
            EXPECT_EQ(alarms[static_cast<size_t>(i)].nEventID, i % 70);
        return nCount;
    };
    EXPECT_EQ(query(80, 4), 70);
    EXPECT_EQ(query(40, 2), 40);
    EXPECT_EQ(query(10, 1), 10);
    EXPECT_EQ(ParamsOf("eventManager.queryEventList"),
              R"({"BeginTimeUTC":)" + std::to_string(nStart) + R"(.0,"DataType":1,"EndTimeUTC":)" +
                  std::to_string(nStart + 86400) + R"(.0,"channel":2,"codes":["VideoMotion"],"limit":10})");
    condition.stEndTime = {2024, 3, 5, 0, 4, 0};
    EXPECT_EQ(query(80, 1), 5);

    m_device.On("eventManager.queryEventList",
                F6Reply(R"({"result":true,"params":{"Datas":[{},{"code":"x","Data":{"UTC":5}}]}})"));
    EXPECT_EQ(query(80, 1), 1);  // it would never get on
    F6_ALARM_INFO alarm;
    EXPECT_EQ(QVNET_F6_QueryAlarm(m_lLoginID, &condition, &alarm, -1, nullptr, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
}

TEST_F(F6EventsTest, CapsVersionsAndOptions) {
    m_device.SetF6(
        "eventManager.getEventTypes",
        R"({"supportEvent":[{"channel":[3],"eventCodes":["FlowStat"]},{"channel":[-1],"eventCodes":["VideoLoss","VideoBlind"]},
        {"channel":[2,5000,3],"eventCodes":["Unknown","VideoMotion"]}]})");
    const auto pCaps = std::make_unique<ALARM_TYPE_CAPS>();
    ASSERT_EQ(QVNET_F6_GetAlarmCaps(m_lLoginID, -1, pCaps.get(), 20000), 1);
    EXPECT_EQ(ParamsOf("eventManager.getEventTypes"), R"({"channel":-1})");
    const auto& types = pCaps->nAlarmTypes;
    EXPECT_EQ(Line(types[2][0], types[2][1], types[3][0], types[3][1], types[1023][0], types[1023][2]), "1 0 3 2 3 0");

    m_device.SetF6("devVideoAnalyse.getAlgorithmVersion",
                   R"({"versions":[{"Major":1,"Minor":2,"Revision":3,"Svn":4,"Name":"n","Date":"d"},null,{}]})");
    ALGO_VERSION_INFO v[2];
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_F6_GetAlgoVersion(m_lLoginID, v, 2, &nCount, 20000), 1);
    EXPECT_EQ(Line(nCount, v->nMajor, v->nMinor, v->nRevision, v->nSvn, v->szName, v->szDate), "2 1 2 3 4 n d");
    EXPECT_EQ(QVNET_F6_GetAlgoVersion(m_lLoginID, v, -1, &nCount, 20000), 0);

    for (const char* szMethod : {"forceEvent", "tuneInternalOptions", "resetInternalOptions"})
        m_device.SetF6(std::string("devVideoAnalyse.") + szMethod, "null");
    const ALARM_SIMULATE_INFO simulated{1, QVNET_EVENT_FLOW_STAT, 2};
    ASSERT_EQ(QVNET_F6_SimulateAlarm(m_lLoginID, &simulated, 20000), 1);
    EXPECT_EQ(ParamsOf("devVideoAnalyse.forceEvent"), R"({"channel":1,"ruleIndex":2,"ruleType":"FlowStat"})");

    IVA_DEBUG_OPTION option{9, 1, 300, 0, 1, {}};
    ASSERT_EQ(QVNET_F6_SetAlgoDebugOption(m_lLoginID, -1, &option, 20000), 1);
    EXPECT_EQ(ParamsOf("devVideoAnalyse.tuneInternalOptions"),
              R"({"channel":-1,"options":[{"Key":"ImageDebugType","Value":1},{"Key":"AlgmodeTpye","Value":1}]})");
    ASSERT_EQ(QVNET_F6_SetAlgoDebugOption(m_lLoginID, 2, nullptr, 20000), 1);
    EXPECT_EQ(ParamsOf("devVideoAnalyse.resetInternalOptions"), R"({"channel":2})");
    m_device.SetF6("devVideoAnalyse.getInternalOptions",
                   R"({"options":[{"Key":"x","Value":7},{"Key":"ImageIntervalTime","Value":20}]})");
    ASSERT_EQ(QVNET_F6_GetAlgoDebugOption(m_lLoginID, 0, &option, 20000), 1);
    EXPECT_EQ(Line(option.nPrintDebugFlag, option.nImageIntervalTime), "0 20");
    EXPECT_EQ(QVNET_F6_GetAlgoDebugOption(m_lLoginID, -1, &option, 20000), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
}

TEST_F(F6EventsTest, SensorValuesReachBothCallbacks) {
    SetLoginCallback(
        *CApiCommMdl::Find(m_lLoginID), kSensorCallback,
        [](int32_t, int32_t nSensorID, const SENSOR_POINT_VALUE* pValues, int32_t nCount, void* pUser) {
            CTold::Add(pUser, Line(nSensorID, nCount, pValues[1].szValue));
        },
        &m_told);
    CSDKDataCenterEx::GetInstance().SetCallback<SensorDataCallBackEx>(
        kSensorExCallback,
        [](int32_t, const SENSOR_DATA_SOURCE* pSource, const SENSOR_POINT_VALUE* pValues, int32_t nCount, void* pUser) {
            CTold::Add(pUser, Line(pSource->nSensorID, pSource->szCustomKey, nCount, pValues[0].nValue));
        },
        &m_told);
    m_device.Push(F6Message(R"({"method":"sensor.notify","params":{"SensorID":7,"CustomKey":")" + std::string(40, 'k') +
                            R"(","Values":[{"value":25},{"value":"on"}]}})"));
    EXPECT_EQ(m_told.Take(2), (Lines{"7 2 on", Line(7, std::string(31, 'k'), 2, 25)}));
}

}  // namespace
