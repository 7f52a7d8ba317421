#include <atomic>
#include <tuple>

#include "alarm_test.h"
#include "runtime/library_log.h"

namespace {

// "id announced picture picture ..."; long pictures by their length.
void OnAlarm(int32_t, const IVA_SCENE_ALARM* pAlarm, void* pUser) {
    std::string strLine = Line(pAlarm->record.head.dwAlarmID, +pAlarm->record.head.byPicNum);
    for (const IVA_ALARM_PICTURE& picture : pAlarm->pictures) {
        if (!picture.pData) continue;
        strLine +=
            " " + (picture.dwLength > 99 ? std::to_string(picture.dwLength) : AsText(picture.pData, picture.dwLength));
    }
    CTold::Add(pUser, strLine);
}

class AnalyticsAlarmsTest : public AlarmTest {
  protected:
    void Listen() {
        ASSERT_EQ(QVNET_IVA_ListenAlarmATMIDVR(m_lLoginID, OnAlarm, &m_told), 1);
        m_alarms.WaitForSubscribers(160);
    }
    void SendAlarm(uint32_t nId, uint8_t nPictures, const std::string& strPicture = "") {
        m_alarms.Send(160, AlarmEvent(160, AnalyticsRecord({.nId = nId, .nPictures = nPictures}) + strPicture));
    }
    void SendPicture(uint32_t nId, const std::string& strPicture, const std::vector<uint8_t>& order = {}) {
        m_alarms.Send(160, AnalyticsPicture({.nId = nId}, strPicture, order));
    }
};

TEST_F(AnalyticsAlarmsTest, PicturesComeBeforeOrAfterTheirRecord) {
    Intervals().nAlarmPictureWaitMs = 100000;
    Listen();
    SendAlarm(0, 2);
    SendPicture(1, "early");
    SendAlarm(1, 2, "appended");  // passes the one that waits
    SendPicture(0, "first", {2, 0, 1});
    SendAlarm(0, 5);  // a repetition changes nothing
    SendPicture(0, "twice", {0, 0});
    SendPicture(0, "beyond", {0, 2});
    SendPicture(0, "second", {0});
    SendAlarm(0, 0);  // a new one, while the first is delivered
    for (char c = '0'; c <= '9'; ++c)
        SendPicture(7, {c});
    SendAlarm(7, 1);
    SendAlarm(7, 0);
    EXPECT_EQ(m_told.Take(5), (Lines{"1 2 early appended", "0 2 first second", "0 0", "7 8 0 1 2 3 4 5 6 7", "7 0"}));
}

TEST_F(AnalyticsAlarmsTest, NeitherWaitsForEver) {
    Intervals().nAlarmPictureWaitMs = 300;
    Intervals().nStrayPictureMs = 100;
    Listen();
    SendPicture(5, "stray");
    const auto start = std::chrono::steady_clock::now();
    SendAlarm(9, 2, "only");
    SendAlarm(8, 1);
    EXPECT_EQ(m_told.Take(2), (Lines{"9 2 only", "8 1"}));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 300ms);
    SendAlarm(5, 0);
    EXPECT_EQ(m_told.Take(1), Lines{"5 0"});
}

template <char cListener, class Alarm>
void OnKind(int32_t, const Alarm* pAlarm, void* pUser) {
    const IVA_RECORD_HEAD& head = pAlarm->record.head;
    const std::string strSent = AnalyticsRecord({head.dwAlarmID, head.wAlarmType, 1, sizeof(pAlarm->record)});
    EXPECT_EQ(AsText(&pAlarm->record, sizeof(pAlarm->record)).substr(4), strSent.substr(4));
    EXPECT_EQ(head.dwSize, sizeof(Alarm));
    const IVA_ALARM_PICTURE& picture = pAlarm->pictures[0];
    CTold::Add(pUser, Line(cListener, picture.dwValue1, picture.dwValue2, AsText(picture.pData, picture.dwLength)));
}

TEST_F(AnalyticsAlarmsTest, EachTypeHasItsListener) {
    QVNET_IVA_ListenAlarmAtmSsbIDVR(0, OnKind<'x'>, &m_told);
    QVNET_IVA_ListenAlarmPlateIdIDVR(0, OnKind<'p'>, &m_told);
    QVNET_IVA_ListenAlarmParkingIDVR(0, OnKind<'k'>, &m_told);
    QVNET_IVA_ListenAlarmStaffCountIDVR(0, OnKind<'c'>, &m_told);
    QVNET_IVA_ListenAlarmBZSIDVR(0, OnKind<'b'>, &m_told);
    QVNET_IVA_ListenAlarmFaceIDVR(0, OnKind<'?'>, &m_told);
    QVNET_IVA_ListenAlarmIvaDVR(0, OnKind<'d'>, &m_told);
    EXPECT_EQ(m_device.CountRequests(0x68), 0U);
    QVNET_IVA_ListenAlarmFaceIDVR(m_lLoginID, OnKind<'f'>, &m_told);
    const auto check = [this](uint16_t nType, size_t nSize, char cListener) {
        m_device.Push(AnalyticsPicture({nType, nType, 1, nSize}, "picture")[0].Set8(13, 3).Set8(8, 2));
        m_device.Push(AlarmEvent(160, AnalyticsRecord({nType, nType, 1, nSize})));
        if (cListener == 0) return;
        EXPECT_EQ(m_told.Take(1), Lines{Line(cListener, "3 2 picture")}) << nType;
    };
    const std::tuple<uint16_t, size_t, char> kTypes[] = {
        {25, 300, 0},    {26, 300, 'x'},  {50, 300, 'x'},  {51, 392, 'p'},  {54, 392, 'p'}, {55, 332, 'k'},
        {56, 840, 0},    {60, 840, 0},    {61, 840, 'c'},  {70, 840, 'c'},  {71, 300, 'x'}, {100, 300, 'x'},
        {101, 300, 'b'}, {130, 300, 'b'}, {131, 300, 'f'}, {150, 300, 'f'}, {152, 652, 0},  {151, 652, 'd'}};
    for (const auto& type : kTypes)
        std::apply(check, type);
    QVNET_IVA_ListenAlarmATMIDVR(0, OnKind<'a'>, &m_told);
    QVNET_IVA_ListenAlarmSSBIDVR(0, OnKind<'s'>, &m_told);
    check(26, 300, 'a');
    check(71, 300, 's');
    EXPECT_EQ(QVNET_IVA_ListenAlarmATMIDVR(12345, OnAlarm, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(AnalyticsAlarmsTest, AnAlarmThatAnswersTheSubscriptionIsNotLost) {
    m_device.On({0x68, 160},
                [](const CDeviceRequest&) -> CFrames { return AlarmEvent(160, AnalyticsRecord({.nId = 3})); });
    ASSERT_EQ(QVNET_IVA_ListenAlarmATMIDVR(m_lLoginID, OnAlarm, &m_told), 1);
    EXPECT_EQ(m_told.Take(2), (Lines{"3 0", "3 0"}));
}

TEST_F(AnalyticsAlarmsTest, VideoHasABeginningAndAnEnd) {
    const auto onVideo = [](int32_t, uint32_t dwSerial, DateTime, int32_t nState, int32_t nChannel,
                            const uint8_t* pData, uint32_t dwLength, void* pUser) {
        CTold::Add(pUser, Line(dwSerial, nState, nChannel, AsText(pData, dwLength)));
    };
    EXPECT_EQ(QVNET_IVA_SetAlarmUpVideoIDVR(0, onVideo, &m_told), 0);
    ASSERT_EQ(QVNET_IVA_SetAlarmUpVideoIDVR(m_lLoginID, onVideo, &m_told), 1);
    Listen();
    const auto block = [](const char* szData) { return CDeviceFrame(0xEE, szData).Set8(8, 1).Set32(17, 77); };
    m_device.Push({block("a"), block("b"), block("other").Set8(8, 3), block("none").Set8(8, 4), block("c"), block(""),
                   block(""), block("d"), block("x").Set8(15, 18), block("e"), block("x").Set8(22, 18)});
    EXPECT_EQ(m_told.Take(9), (Lines{"77 1 1 a", "77 2 1 b", "77 1 3 other", "77 2 1 c", "77 3 1 null0", "77 1 1 d",
                                     "77 3 1 null0", "77 1 1 e", "77 3 1 null0"}));
}

TEST_F(AnalyticsAlarmsTest, AlarmsComeAgainAfterAReconnection) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    QVNET_IVA_SubcribleAlarmInfo(m_lLoginID, 0x00AB00CD);
    Listen();
    m_alarms.WaitForSubscribers(165);
    m_device.ForgetRequests();
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    EXPECT_EQ(m_device.WaitFor(0x68).GetHeader(12, 4), std::string("\0\0\xAB\xCD", 4));
    EXPECT_EQ(m_device.WaitFor(0x68, 22).Get8(12), 156);
    EXPECT_EQ(m_device.WaitFor(0x68, 23).GetHeader(12, 4), std::string("\xA0\0\xAB\xCD", 4));
    m_alarms.WaitForSubscribers(165);
    SendAlarm(4, 0);
    EXPECT_EQ(m_told.Take(1), Lines{"4 0"});

    // Only for those who had asked for them.
    QVNET_StopListen(m_lLoginID);
    QVNET_StartListenEx(m_lLoginID);
    m_alarms.WaitForSubscribers(156);
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID), 2));
    m_alarms.WaitForSubscribers(156);
    EXPECT_EQ(m_alarms.Send(160, {}), 0U);
    QVNET_SetDVRMessCallBack([](int32_t nCode, int32_t, const void*, uint32_t, const char*, int32_t,
                                void* pUser) { CTold::Add(pUser, Line(nCode)); },
                             &m_told);
    m_alarms.Send(20, AlarmEvent(20, "x"));
    EXPECT_EQ(m_told.Take(1), Lines{Line(QVNET_MSG_EVENT_20)});
}

TEST_F(AnalyticsAlarmsTest, AreSubscribedToWhileTheDeviceIsOffline) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    m_device.GoOffline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
    ASSERT_EQ(QVNET_IVA_ListenAlarmATMIDVR(m_lLoginID, OnAlarm, &m_told), 1);
    m_device.GoOnline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    m_alarms.WaitForSubscribers(160);
    SendAlarm(5, 0);
    EXPECT_EQ(m_told.Take(1), Lines{"5 0"});
}

TEST_F(AnalyticsAlarmsTest, StrayPicturesGiveWayAndThenTheNewestIsRefused) {
    SetSetting("alarms.limit", "350000");
    LogInAgain();
    Listen();
    const std::string strPicture(100000, 'p');
    for (uint32_t nId = 1; nId <= 4; ++nId)
        SendPicture(nId, strPicture);
    SendAlarm(1, 0);
    EXPECT_EQ(m_told.Take(1), Lines{"1 0"});

    const CLibraryLog log;
    m_told.Block(true);
    for (uint32_t nId = 10; nId < 14; ++nId) {
        SendAlarm(nId, 1);
        SendPicture(nId, strPicture);
    }
    EXPECT_TRUE(log.AwaitLine("alarms.limit"));
    m_told.Block(false);
    EXPECT_EQ(m_told.Take(3), (Lines{"10 1 100000", "11 1 100000", "12 1 100000"}));

    SendAlarm(4, 0);
    SendPicture(13, strPicture + "p");
    EXPECT_EQ(m_told.Take(2), (Lines{"4 0", "13 1 100001"}));
}

struct CBurst {
    int32_t (*pEnd)(int32_t);
    std::atomic<int> nCalls = 0;
    std::atomic<bool> bEnded = false;
};

TEST_F(AnalyticsAlarmsTest, CallbacksMayAskStopAndLogOutDuringABurst) {
    for (const auto pEnd : {QVNET_StopListen, QVNET_Logout}) {
        CBurst burst{pEnd};
        const auto onAlarm = [](int32_t lLoginID, const IVA_SCENE_ALARM*, void* pUser) {
            auto& state = *static_cast<CBurst*>(pUser);
            if (++state.nCalls == 5) {
                EXPECT_EQ(QVNET_StartListen(lLoginID), 1);
            } else if (state.nCalls == 10) {
                EXPECT_EQ(state.pEnd(lLoginID), 1);
                state.bEnded = true;
            }
        };
        ASSERT_EQ(QVNET_IVA_ListenAlarmATMIDVR(m_lLoginID, onAlarm, &burst), 1);
        m_alarms.WaitForSubscribers(160);
        for (uint32_t nId = 0; nId < 200; ++nId) {
            SendAlarm(nId, 1);
            SendPicture(nId, "picture", {1, 0});
        }
        ASSERT_TRUE(Await([&] { return burst.bEnded.load(); }));
        if (pEnd == QVNET_StopListen) {
            EXPECT_TRUE(IsQuiet());
        } else {
            QVNET_Logout(m_lLoginID);  // waits for the callback
        }
        EXPECT_EQ(burst.nCalls, 10);
    }
}

}  // namespace
