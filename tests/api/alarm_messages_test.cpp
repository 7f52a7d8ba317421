#include <atomic>
#include <cstring>

#include "alarm_test.h"
#include "device/endpoint/login_callbacks.h"
#include "simulator/test_texts.h"

using namespace std::string_literals;

namespace {

void OnMessage(int32_t nCode, int32_t, const void* pBuffer, uint32_t dwLength, const char*, int32_t, void* pUser) {
    CTold::Add(pUser, Line(nCode, AsText(pBuffer, dwLength)));
}

std::string Words(std::initializer_list<uint32_t> words, size_t nSize = 0) {
    std::string strBytes(reinterpret_cast<const char*>(words.begin()), words.size() * 4);
    strBytes.resize(std::max(nSize, strBytes.size()));
    return strBytes;
}

std::string Flags(size_t nFlags, std::initializer_list<size_t> set) {
    std::string strFlags(nFlags, '\0');
    for (const size_t i : set)
        strFlags[i] = 1;
    return strFlags;
}

struct CCase {
    CDeviceFrame frame;
    int32_t nCode = 0;  // 0: no message
    std::string strPayload = "null0";
};

class AlarmMessagesTest : public AlarmTest {
  protected:
    AlarmMessagesTest() { QVNET_SetDVRMessCallBack(OnMessage, &m_told); }

    // Each frame is followed by one that is known to give a message.
    void Check(const std::vector<CCase>& cases, const CCase& mark) {
        for (const CCase& test : cases) {
            m_device.Push({test.frame, mark.frame});
            Lines expected{Line(mark.nCode, mark.strPayload)};
            if (test.nCode != 0) expected.insert(expected.begin(), Line(test.nCode, test.strPayload));
            ASSERT_EQ(m_told.Take(expected.size()), expected) << "case " << &test - cases.data();
        }
    }

    std::vector<int> GetClasses(size_t nFrames) {
        m_device.WaitFor(0x68, nFrames);
        std::vector<int> classes;
        for (const CDeviceRequest& request : m_device.GetRequests(0x68))
            classes.push_back(request.Get8(12));
        return classes;
    }
};

TEST_F(AlarmMessagesTest, EventsGiveTheirMessages) {
    ASSERT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
    const std::string strMask = Words({0x8005}), strSixteen = Flags(16, {0, 2, 15}), strFour = Flags(4, {0, 2});
    const std::string strRecord = AnalyticsRecord({.nSize = 840});
    const auto levels = [](const std::string& strText) { return AlarmEvent(5, strText).Set8(13, 1); };
    Check(
        {
            {AlarmEvent(1, strMask), 0x2101, strFour},
            {AlarmEvent(1, strMask + "x")},
            {AlarmEvent(2, strMask), 0x2102, strFour},
            {AlarmEvent(3, strMask), 0x2103, strFour},
            {AlarmEvent(4, strMask), 0x2104, strFour},
            {AlarmEvent(4, "abc")},
            {AlarmEvent(4, strMask, 2)},
            {AlarmEvent(5, strMask), 0x2105, strSixteen},
            {levels("1::audio-HIGH&&2::Audio-Low"), 0x210D, Words({2, 1, 1}, 272) + Words({2}, 8308)},
            {levels(Repeat(40, "7::x&&") + "7"), 0x210D, Words({32}) + Repeat(32, Words({7}, 268))},
            {levels("1::x&&&&2::x")},
            {AlarmEvent(6, strMask), 0x2106, "\1"},
            {AlarmEvent(7, "\x02"), 0x2107, Flags(32, {1})},
            {AlarmEvent(8, strMask)},
            {AlarmEvent(9, strMask + strMask), 0x2109, strFour},
            {AlarmEvent(10, strMask), 0x210A, strSixteen},
            {AlarmEvent(11, strMask), 0x210B, strSixteen},
            {AlarmEvent(12, strMask), 0x210C, strSixteen},
            {AlarmEvent(13, "DecoderAbility:259\r\n"), 0x210F, "\3"},
            {AlarmEvent(13, "DecoderAbility:7\r\nxx"), 0x210F, "\7"},
            {AlarmEvent(13, "x"), 0x210F, "\0"s},
            {AlarmEvent(14, "FiberState:1\r\nFiberState:2\r\nFiberState:3"), 0x2110, Words({2, 0x0201}, 260)},
            {AlarmEvent(14, Repeat(300, "FiberState:1\r\n")), 0x2110, Words({256}) + Repeat(256, "\1")},
            {AlarmEvent(15, strMask), 0x2111, strSixteen},
            {AlarmEvent(16, strMask), 0x2112, strSixteen},
            {AlarmEvent(17, "DSPState:1\r\nErrorID:0&3&32&-1\r\nDecodeChannel:" + Repeat(40, "1&") + "0&2&32&33\r\n"),
             0x2114, Words({1, 9, 0x80000003}, 40)},
            {AlarmEvent(17, "DSPState:1\r\nDecodeChannel:1\r\n"), 0x2114, Words({1}, 40)},
            {AlarmEvent(17, "DSPState:0\r\nErrorID:1\r\n"), 0x2114, Words({}, 40)},
            {AlarmEvent(17, "ErrorID:1\r\n")},
            {AlarmEvent(18, "Channel:3\r\nChannel:9\r\n"), 0x2116, Words({3}, 16) + Words({9}, 16)},
            {AlarmEvent(18, Repeat(9, "Channel:3\r\n")), 0x2116, Repeat(4, Words({3}, 16))},
            {AlarmEvent(18, "xx"), 0x2116},
            {AlarmEvent(19, "x"), 0x2118},
            {AlarmEvent(19, "")},
            {AlarmEvent(156, "0123456789abcdef"), 0x210E, Words({2}) + "0123456789abcdef" + Words({}, 144)},
            {AlarmEvent(156, Repeat(21, "01234567")), 0x210E, Words({20}) + Repeat(20, "01234567")},
            {AlarmEvent(156, "0123456789ab")},
            {AlarmEvent(160, strRecord.substr(0, 300)), 0x1106, strRecord.substr(0, 300)},
            {AlarmEvent(160, strRecord.substr(0, 299))},
            {AlarmEvent(161, "0123456789abcdefg"), 0x2113, "f"},
            {AlarmEvent(161, "short"), 0x2113, "\0"s},
            {AlarmEvent(162, strRecord), 0x1107, strRecord},
            {AlarmEvent(162, strRecord.substr(0, 839))},
            {AlarmEvent(163, strRecord), 0x1108, strRecord},
            {AlarmEvent(163, strRecord.substr(0, 391))},
        },
        {AlarmEvent(20, "x"), 0x2117});
}

TEST_F(AlarmMessagesTest, AMaskHasAWordForEvery32Channels) {
    CSimulatedDevice device({.nChannels = 70});
    ASSERT_EQ(QVNET_StartListenEx(LogIn(device)), 1);
    device.Push(AlarmEvent(9, Words({1, 2})));
    EXPECT_EQ(m_told.Take(1), Lines{Line(0x2109, Flags(70, {0, 33}))});
}

TEST_F(AlarmMessagesTest, ADeviceThatHasNotToldItsInputsLosesNoAlarm) {
    m_device.Disturb({0xA4, 1}, {.nCopies = 0}, 2);
    LogInAgain();
    ASSERT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
    m_device.Push(AlarmEvent(1, Words({0x80000005})));
    EXPECT_EQ(m_told.Take(1), Lines{Line(0x2101, Flags(32, {0, 2, 31}))});
}

TEST_F(AlarmMessagesTest, StatesGiveTheirMessages) {
    ASSERT_EQ(QVNET_StartListen(m_lLoginID), 1);
    const auto state = [](uint8_t nType, const std::string& strBody = "") {
        return CDeviceFrame(0xB1, strBody).Set8(8, nType);
    };
    // The answer to a heartbeat is a state, too.
    m_device.On(0xA1, [](const CDeviceRequest&) { return CFrames(); });
    m_device.Push(state(9, "last"));
    ASSERT_TRUE(Await([&] { return m_told.Take(1) == Lines{Line(0x1103, "last")}; }));
    Check(
        {
            {state(0).Set8(16, 1).Set8(20, 2).Set8(24, 4), 0x1100, Words({4, 4}) + Flags(96, {0, 34, 65})},
            {state(0).Set8(13, 5), 0x1100, Words({4, 4}) + Repeat(32, "\x7F") + Flags(64, {})},
            {state(2, "abcd")},
            {state(3, "0123456789abcdefg"), 0x1105, "0123456789abcdef"},
            {state(3)},
            {state(6, "abcd"), 0x1101, "abcd" + Words({}, 12)},
            {state(8, "ab"), 0x1102, "ab\0\0"s},
            {state(10).Set8(30, 1), 0x1104, Flags(16, {8})},
        },
        {state(9, "mark"), 0x1103, "mark"});
}

TEST_F(AlarmMessagesTest, ASubscriptionNamesEveryClassInOrder) {
    ASSERT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
    ASSERT_EQ(QVNET_IVA_SubcribleAlarmInfo(m_lLoginID, 0x11AB22CD), 1);
    ASSERT_EQ(QVNET_IVA_StartListen(m_lLoginID), 1);
    const std::vector<int> all{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 156};
    std::vector<int> expected = all;
    expected.insert(expected.end(), all.begin(), all.end());
    expected.insert(expected.end(), {160, 160, 162, 163, 165});
    ASSERT_EQ(GetClasses(49), expected);
    const auto requests = m_device.GetRequests(0x68);
    for (size_t i = 0; i < requests.size(); ++i) {
        EXPECT_EQ(requests[i].Get8(8), 2);
        EXPECT_EQ(requests[i].Get16(14), i == 22 || i >= 44 ? 0xCDAB : 0) << i;
    }
}

TEST_F(AlarmMessagesTest, TheLoginsCallbackStandsBeforeTheSharedOne) {
    ASSERT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
    const auto onOwn = [](int32_t, int32_t lLoginID, const void*, uint32_t, const char* szDevIP, int32_t nPort,
                          void* pUser) { CTold::Add(pUser, Line(lLoginID, szDevIP, nPort)); };
    QVNET_SetDVRMessCallBackEx(0, onOwn, nullptr, 1);  // does nothing
    QVNET_SetDVRMessCallBackEx(m_lLoginID, onOwn, &m_told, 1);
    m_device.Push(AlarmEvent(20, "x"));
    EXPECT_EQ(m_told.Take(1), Lines{Line(m_lLoginID, "127.0.0.1", m_device.GetPort())});
    QVNET_SetDVRMessCallBackEx(m_lLoginID, onOwn, &m_told, 0);
    m_device.Push(AlarmEvent(20, "x"));
    EXPECT_EQ(m_told.Take(1), Lines{Line(0x2117, "null0")});
}

TEST_F(AlarmMessagesTest, AStopWaitsForTheCallbackAndDropsWhatIsQueued) {
    m_device.Push(AlarmEvent(20, "x"));
    EXPECT_TRUE(IsQuiet());
    ASSERT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
    m_told.Block(true);
    m_device.Push(CFrames(20, AlarmEvent(20, "x")));
    ASSERT_EQ(m_told.Take(1).size(), 1U);
    std::atomic<bool> bReleased = false;
    const std::jthread releaser([&] {
        Await([&] { return !CApiCommMdl::Find(m_lLoginID)->GetLoginParam(&LoginParam::bAlarmSubscribed); });
        std::this_thread::sleep_for(50ms);
        bReleased = true;
        m_told.Block(false);
    });
    EXPECT_EQ(QVNET_StopListen(m_lLoginID), 1);
    EXPECT_TRUE(bReleased);
    EXPECT_TRUE(IsQuiet());
}

TEST_F(AlarmMessagesTest, AFailedSubscriptionLeavesNothingSwitchedOn) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    m_device.GoOffline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
    EXPECT_EQ(QVNET_StartListenEx(m_lLoginID), 0);
    EXPECT_EQ(QVNET_IVA_StartListen(m_lLoginID), 0);
    EXPECT_EQ(QVNET_IVA_ListenAlarmIvaDVR(m_lLoginID, nullptr, nullptr), 1);
    EXPECT_EQ(QVNET_SubcribeGPS(m_lLoginID, 1, 0, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FAILED);
    m_device.GoOnline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    m_device.Push(AlarmEvent(20, "x"));
    EXPECT_TRUE(IsQuiet());
    EXPECT_EQ(m_device.CountRequests({0x68, 0}), 0U);

    EXPECT_EQ(QVNET_StopListen(12345), 0);
    EXPECT_EQ(QVNET_StartListenEx(0), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_FAILED);  // still
    EXPECT_EQ(QVNET_StartListen(12345), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(AlarmMessagesTest, AQueryIsAnsweredByTheDevice) {
    m_alarms.SetState(4, Words({0x8002}));
    QVNET_ALARM_STATES states;
    uint32_t nLength = 0;
    ASSERT_EQ(QVNET_QueryDevState(m_lLoginID, QVNET_DEVSTATE_ALARMS, &states, sizeof(states), &nLength, 20000), 1);
    EXPECT_EQ(AsText(&states, sizeof(states)), Flags(16, {1, 15}));
}

TEST_F(AlarmMessagesTest, GpsReports) {
    QVNET_SetSubcribeGPSCallBack(
        [](int32_t, QVNET_GPS_INFO gps, void* pUser) {
            const auto& [a, b, c, d, e] = gps.fValues;
            CTold::Add(pUser, Line(gps.stTime.dwYear, gps.stTime.dwMonth, gps.stTime.dwDay, gps.stTime.dwSecond, a, b,
                                   c, d, e, gps.wCount, gps.bFlags[0], gps.bFlags[1]));
        },
        &m_told);
    ASSERT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
    ASSERT_EQ(QVNET_SubcribeGPS(m_lLoginID, 1, 0x20, 0x10), 1);
    EXPECT_EQ(m_device.WaitFor({0x68, 155}).GetHeader(24, 8), Words({0x10, 0x20}));
    m_alarms.WaitForSubscribers(155);
    m_alarms.Send(155, {AlarmEvent(155, "0,1,2,3,4,5,6,7,8", 2), AlarmEvent(155, "0,1,2,3,4,5,6,7,8,9", 1),
                        AlarmEvent(155, "0.5,,-1.5,+2,3,x,20240131235958,1,0,8,9", 2),
                        AlarmEvent(155, "0,1,2,3,4,20241,0,1x,8,9,10", 2)});
    EXPECT_EQ(m_told.Take(2), (Lines{"2024 1 31 58 -1.5 0.5 3 0 2 8 1 0", "2024 1 0 0 1 0 3 4 2 8 0 1"}));
    ASSERT_EQ(QVNET_SubcribeGPS(m_lLoginID, 0, 0, 0), 1);
    EXPECT_EQ(m_device.WaitFor({0x68, 155}, 2).Get8(8), 3);
}

template <int nCallback, class Record>
void OnDebug(int32_t, int32_t nSubType, Record record, void* pUser) {
    CTold::Add(pUser, Line(nCallback, nSubType, AsText(&record, sizeof(record))));
}

TEST_F(AlarmMessagesTest, DebugRecordsGoByTheKindOfTheSubscription) {
    QVNET_IVA_SetSubcribeAlarmDebugCallBack(OnDebug<1>, &m_told);
    QVNET_IVA_SetSubcribeAlarmSSBDebugCallBack(OnDebug<2>, &m_told);
    QVNET_IVA_SetSubcribeAlarmBZSDebugCallBack(OnDebug<3>, &m_told);
    QVNET_IVA_SetSubcribeAlarmBZSDebugCallBackEx(OnDebug<4>, &m_told);
    QVNET_IVA_SetSubcribeAlarmFaceDebugCallBack(OnDebug<5>, &m_told);
    QVNET_IVA_SetSubcribeAlarmStaffDebugCallBack(OnDebug<6>, &m_told);
    QVNET_IVA_SetDebugInfoCallBack([](int32_t, int32_t nSubType, const IVA_DEBUG_INFO* pInfo, int32_t,
                                      void* pUser) { OnDebug<7>(0, nSubType, *pInfo, pUser); },
                                   &m_told);
    const struct {
        int32_t (*pSubscribe)(int32_t, int32_t, int32_t);
        size_t nSent;
        int nCallback;
        std::string strRecord;
    } kCases[] = {
        {QVNET_IVA_SubcribeAlarmDebug, 20, 1, Repeat(20, "d")},
        {QVNET_IVA_SubcribeAlarmDebug, 21, 1, Words({}, 20)},
        {QVNET_IVA_SubcribeAlarmSSBDebug, 244, 2, Repeat(244, "d")},
        {QVNET_IVA_SubcribeAlarmBZSDebug, 244, 3, Repeat(244, "d")},
        {QVNET_IVA_SubcribeAlarmBZSDebug, 484, 4, Repeat(484, "d")},
        {QVNET_IVA_SubcribeAlarmFaceDebug, 244, 5, Repeat(244, "d")},
        {QVNET_IVA_SubcribeAlarmStaffDebug, 732, 6, Repeat(732, "d")},
        {QVNET_IVA_SubcribeDebugInfo, 99, 7, "dddd" + Words({}, 1024) + Repeat(20, "d") + Words({}, 2028)},
        {QVNET_IVA_SubcribeDebugInfo, 2, 7, "dd" + Words({}, 3074)},
    };
    for (const auto& test : kCases) {
        ASSERT_EQ(test.pSubscribe(m_lLoginID, 9, 1), 1);
        m_device.Push(AlarmEvent(161, Repeat(test.nSent, "d")).Set8(13, 6));
        EXPECT_EQ(m_told.Take(1), Lines{Line(test.nCallback, 6, test.strRecord)});
    }
    ASSERT_EQ(QVNET_IVA_SubcribeAlarmFaceDebug(m_lLoginID, 9, 0), 1);
    const CDeviceRequest last = m_device.WaitFor(0x68, std::size(kCases) + 1);
    EXPECT_EQ(Line(+last.Get8(8), +last.Get8(12), +last.Get8(13)), "3 161 9");
}

TEST_F(AlarmMessagesTest, ReportsOfOrderedWork) {
    const auto onBytes = [](int32_t, const auto* pRecord, void* pUser) {
        CTold::Add(pUser, AsText(pRecord, sizeof(*pRecord)));
    };
    CSDKDataCenterEx::GetInstance().SetCallback<NvrSearchCallBack>(kNvrSearchCallback, onBytes, &m_told);
    CSDKDataCenterEx::GetInstance().SetCallback<FrontEndOperateCallBack>(kFrontEndCallback, onBytes, &m_told);
    SetLoginCallback(
        *CApiCommMdl::Find(m_lLoginID), kRevLinkCallback,
        [](int32_t, const QVNET_REV_LINK_INFO* pInfo, void* pUser) {
            CTold::Add(pUser, Line(pInfo->ip, pInfo->port, pInfo->linkcount));
        },
        &m_told);
    for (const auto& [nCommand, nSize] : {std::pair<uint8_t, size_t>{0x90, 168}, {0x91, 16}}) {
        m_device.Push({CDeviceFrame(nCommand, Repeat(nSize + 1, "a")), CDeviceFrame(nCommand, Repeat(nSize, "b"))});
        EXPECT_EQ(m_told.Take(1), Lines{Repeat(nSize, "b")});
    }
    const auto report = [](const std::string& strOperation, const std::string& strName, int nPort) {
        return F5Message(Line(R"({"Notify":{"OperateType":")" + strOperation + R"(","Name":")" + strName +
                                  R"("},"ip":"192.0.2.1","ret":3,"port":)",
                              nPort, "}"));
    };
    m_device.Push(
        {report("GetConfig", "REVERSE_INFO", 1), report("Notify", "OTHER", 2), report("Notify", "REVERSE_INFO", 80)});
    EXPECT_EQ(m_told.Take(1), Lines{"192.0.2.1 80 3"});
}

}  // namespace
