// The log, the network's state, self-tests, lists of vehicles and heat maps of F6 devices.
#include "api/f6_test.h"
#include "simulator/f6_records.h"

namespace {

using F6Queries = F6DeviceTest;
using testing::ElementsAre;

// The simulated log holds 1003 records, three more than one call brings even when 5000 are asked
// for, so the second call has to return exactly 3. The token alone ties the calls together;
// reading names no login.
TEST_F(F6Queries, LogIsReadPageByPage) {
    std::vector<std::string> records(1003, Quoted("{'Even':'Later'}"));
    // This record carries values that don't fit: 600 characters of event text come back as an
    // empty string, while 70 characters of user name are cut to 63. Of the channel '12ab' the
    // leading 12 is read, and a time without leading zeros is understood.
    records[0] = Quoted("{'Time':'2019-5-6 7:8:9','Even':'" + std::string(600, 'e') + "','loginAs':'Web','User':'" +
                        std::string(70, 'u') +
                        "','Type':'Alarms','Detail':{'Type':'Motion','Address':'192.0.2.1','Channel':'12ab'}}");
    const CF6Records log(m_device, CF6Records::kLog, records, 7);
    LOG_FIND_CONDITION condition{};
    condition.stStartTime = {2020, 1, 2, 3, 4, 5};
    SafeStrCopy(condition.szUser[0], "a");
    SafeStrCopy(condition.szUser[2], "c");
    // Types are sent by name, 3 as 'Operation' and 2 as 'Excetion'. The 9 has no name and becomes
    // null, just as the empty second user does, so that later entries keep their positions.
    std::ranges::copy(std::array{3, 9, 2, 0, 5}, condition.nType);
    condition.nOrder = 2;
    ASSERT_EQ(QVNET_F6_QueryLogStart(m_lLoginID, &condition), 7);
    EXPECT_TRUE(WasSent("log.startFind",
                        "{'params':{'condition':{'StartTime':'2020-01-02 03:04:05','EndTime':'0000-00-00 00:00:00',"
                        "'Users':['a',null,'c'],'Types':['Operation',null,'Excetion'],'Translate':0,'Location':0}}}"));

    const auto page = std::make_unique<LOG_FIND_RESULT>();
    EXPECT_EQ(FailureOf(QVNET_F6_QueryLogNext(7, -1, page.get())), QVNET_ERROR_PARAMETER);
    ASSERT_EQ(QVNET_F6_QueryLogNext(7, 5000, page.get()), 1);
    EXPECT_EQ(page->nFound, 1000);
    const LOG_ITEM& item = page->stItem[0];
    EXPECT_EQ(item.stTime.dwSecond, 9U);
    EXPECT_THAT((std::array<std::string, 4>{item.szEvent, item.szLoginAs, item.szUser, item.szDetailAddress}),
                ElementsAre("", "Web", std::string(63, 'u'), "192.0.2.1"));
    EXPECT_EQ(item.nDetailChannel, 12);
    ASSERT_EQ(QVNET_F6_QueryLogNext(7, 5000, page.get()), 1);
    EXPECT_EQ(page->nFound, 3);
    // The page is used again, and its entry 3 held 'Later' from the first call. An empty event
    // here shows that entries behind the 3 new ones were cleared.
    EXPECT_STREQ(page->stItem[3].szEvent, "");

    // This reply brings 1200 items for a request of 10. The count isn't cut to what was asked for,
    // so a caller must go by nFound; the zeros in byReserved show that the surplus didn't run into
    // that field.
    Answers("log.doFind", "{'found':1200,'items':" + ListOf(1200, "{'Even':'Many'}") + "}");
    ASSERT_EQ(QVNET_F6_QueryLogNext(7, 10, page.get()), 1);
    EXPECT_EQ(page->nFound, 1200);
    EXPECT_THAT(page->byReserved, testing::Each(0));

    EXPECT_EQ(QVNET_F6_QueryLogStop(7), 1);
    EXPECT_EQ(log.CountOpenSearches(), 0U);
    EXPECT_EQ(FailureOf(QVNET_F6_QueryLogStop(7)), QVNET_ERROR_NO_F6);
}

TEST_F(F6Queries, LogTokensOfTwoDevicesStayApartAndEndWithTheLogin) {
    CSimulatedDevice other;
    const CF6Records first(m_device, CF6Records::kLog, {Quoted("{'Even':'First'}")});
    const CF6Records second(other, CF6Records::kLog, {Quoted("{'Even':'Second'}")}, 0);
    const int32_t lOther = LogIn(other);
    const LOG_FIND_CONDITION condition{};
    ASSERT_EQ(QVNET_F6_QueryLogStart(m_lLoginID, &condition), 1);
    const auto page = std::make_unique<LOG_FIND_RESULT>();
    // The other device hands out 0 and then 1, which the first login's search already uses. Since
    // QVNET_F6_QueryLogNext gets a token and no login, equal numbers would mix up the devices.
    // Both searches therefore reach the caller under a number above 1, and reads with it must
    // still find the second device's records.
    for (int nDeviceToken : {0, 1}) {
        const int32_t lToken = QVNET_F6_QueryLogStart(lOther, &condition);
        ASSERT_GT(lToken, 1) << nDeviceToken;
        ASSERT_EQ(QVNET_F6_QueryLogNext(lToken, 1, page.get()), 1);
        EXPECT_STREQ(page->stItem[0].szEvent, "Second");
    }
    ASSERT_EQ(QVNET_F6_QueryLogNext(1, 1, page.get()), 1);
    EXPECT_STREQ(page->stItem[0].szEvent, "First");

    // The logout frees token 1 although its search wasn't stopped. The other device, now fixed to
    // answer 1, therefore gets its own number passed through instead of a replacement.
    QVNET_Logout(m_lLoginID);
    other.SetF6("log.startFind", R"({"token":1})");
    other.On("log.startFind", nullptr);
    EXPECT_EQ(QVNET_F6_QueryLogStart(lOther, &condition), 1);
    // lOther is still logged in and holds token 1. Cleanup has to drop that entry too, or the
    // search after the new QVNET_Init would get another number.
    QVNET_Cleanup();
    ASSERT_EQ(QVNET_Init(nullptr, nullptr), 1);
    EXPECT_EQ(QVNET_F6_QueryLogStart(LogIn(other), &condition), 1);
}

TEST_F(F6Queries, NetworkStates) {
    Answers("netApp.scanWLanDevices",
            "{'wlanDevice':" + ListOf(55, "{'SSID':'" + std::string(50, 's') + "','ApNetWorkType':2}") + "}");
    WLAN_DEVICE_LIST networks;
    ASSERT_EQ(QVNET_F6_GetScanWifiNetwork(m_lLoginID, &networks), 1);
    EXPECT_EQ(networks.nCount, 40);
    EXPECT_EQ(networks.stNetwork[39].szSSID, std::string(35, 's'));
    EXPECT_EQ(networks.stNetwork[39].nApNetWorkType, 2);

    Answers("netApp.getDialInfo",
            "{'IPAddress':'192.0.2.7','IMEI':'35','NetServiceStatus':'NormalService','Calebration':'Uncalibrated'}");
    DIAL_INFO dial;
    ASSERT_EQ(QVNET_GetNetDailInfo(m_lLoginID, "ppp0", &dial, kWait), 1);
    EXPECT_TRUE(WasSent("netApp.getDialInfo", "{'params':{'Name':'ppp0'}}"));
    EXPECT_EQ(dial.nServiceStatus, 2);
    EXPECT_EQ(dial.nCalibration, 2);
    EXPECT_EQ(FailureOf(QVNET_GetNetDailInfo(m_lLoginID, "", &dial, kWait)), QVNET_ERROR_PARAMETER);
    const auto getDialState = [&] {
        int32_t nState = 0;
        return QVNET_GetDialStatus(m_lLoginID, "ppp0", &nState, kWait) ? nState : -1;
    };
    EXPECT_EQ(getDialState(), QVNET_DIAL_CONNECTED);
    // With an empty dial answer the state comes from the 'Wireless' configuration instead. Before
    // that is set the call fails; then 'Activate' under '3G' gives QVNET_DIAL_ACTIVE, and 'Enable'
    // alone gives QVNET_DIAL_INACTIVE.
    Answers("netApp.getDialInfo", "{}");
    EXPECT_EQ(getDialState(), -1);
    Holds("Wireless", "{'3G':{'Activate':true}}");
    EXPECT_EQ(getDialState(), QVNET_DIAL_ACTIVE);
    Holds("Wireless", "{'3G':{'Enable':true}}");
    EXPECT_EQ(getDialState(), QVNET_DIAL_INACTIVE);

    // The caller's 'TD_LTE' is looked up as the device's 'TD-LTE', so 37 is expected and not the 1
    // stored under the caller's spelling. '5G' gives 0 even though the reply has it, and so does
    // 'WCDMA', which the reply lacks; the call succeeds in both cases.
    Answers("netApp.getMobileRSSI", "{'TD-LTE':37,'TD_LTE':1,'EDGE':20,'5G':9}");
    for (const auto& [szNetwork, nRSSI] :
         {std::pair{"TD_LTE", 37}, {"TD-LTE", 0}, {"EDGE", 20}, {"5G", 0}, {"WCDMA", 0}}) {
        MOBILE_RSSI_INFO signal;
        ASSERT_EQ(QVNET_GetMobileRSSI(m_lLoginID, "ppp0", szNetwork, &signal, kWait), 1);
        EXPECT_EQ(signal.nRSSI, nRSSI) << szNetwork;
    }

    // A missing upload entry counts as 1, 'Fail' as 2, and a value that isn't text as 0. A missing
    // state gives 0.
    for (const auto& [szParams, nState, nUpload] : {std::tuple{"{'State':'Online'}", 1, 1},
                                                    {"{'State':'Unline','IMEIUpLoad':'Fail'}", 2, 2},
                                                    {"{'IMEIUpLoad':true}", 0, 0}}) {
        Answers("P2PCon.getState", szParams);
        P2P_STATE_INFO state;
        ASSERT_EQ(QVNET_GetDevP2PState(m_lLoginID, &state, kWait), 1);
        EXPECT_EQ(std::pair(state.nState, state.nIMEIUpload), std::pair(nState, nUpload)) << szParams;
    }
    // The output pointer is null, yet the error names the lack of F6: the device is checked before
    // the arguments.
    CSimulatedDevice old({.features = {}});
    EXPECT_EQ(FailureOf(QVNET_GetDevP2PState(LogIn(old), nullptr, kWait)), QVNET_ERROR_NO_F6);
}

// After the logout these calls must report the handle. QVNET_ERROR_NO_F6 would tell the caller
// that the device lacks the protocol, which doesn't follow from a login that has merely ended.
TEST_F(F6Queries, AnEndedLoginIsNoDeviceWithoutF6) {
    QVNET_Logout(m_lLoginID);
    const F6_ALARM_SUBSCRIBE events{};
    const SYS_OPTION_CMP_INFO option{};
    char szText[64];
    uint32_t nLength = 0;
    DEVICE_TEST_ITEMS items;
    constexpr uint32_t kNoLogin = QVNET_ERROR_INVALID_HANDLE;
    EXPECT_EQ(FailureOf(QVNET_F6_GetTestCaps(m_lLoginID, &items, kWait)), kNoLogin);
    EXPECT_EQ(FailureOf(QVNET_F6_ListenAlarm(m_lLoginID, &events)), kNoLogin);
    EXPECT_EQ(FailureOf(QVNET_F6_QueryOptionCmp(m_lLoginID, &option)), kNoLogin);
    EXPECT_EQ(FailureOf(QVNET_GetF6DevConfig(m_lLoginID, 0, 0, 0, szText, sizeof(szText), &nLength, kWait)), kNoLogin);
    EXPECT_EQ(FailureOf(QVNET_SubscribeSensorData(m_lLoginID, nullptr)), kNoLogin);
    EXPECT_EQ(FailureOf(QVNET_FACE_DelGroup(m_lLoginID, "1")), kNoLogin);
}

TEST_F(F6Queries, SelfTests) {
    DEVICE_TEST_ITEMS items;
    Answers("deviceTest.getCaps", "{'caps':{'items':['4G','Laser','SD']}}");
    ASSERT_EQ(QVNET_F6_GetTestCaps(m_lLoginID, &items, kWait), 1);
    EXPECT_THAT(items.nItem, ElementsAre(0, 1, 0, 0, 0, 1, 0, 0, 0, 0));

    Answers("deviceTest.start", "{'notsupport':['4G','Battery']}");
    // The same structure is input and output, so the request must be built before the result is
    // written. The request lists the two chosen items; afterwards 1 stands for what the device
    // didn't refuse, chosen or not, and '4G' at 1 and 'Battery' at 9 are 0.
    ASSERT_EQ(QVNET_F6_TestStart(m_lLoginID, &items, &items, kWait), 1);
    EXPECT_TRUE(WasSent("deviceTest.start", "{'params':{'items':['4G','SD']}}"));
    EXPECT_THAT(items.nItem, ElementsAre(1, 0, 1, 1, 1, 1, 1, 1, 1, 0));
    m_device.On("deviceTest.start", F6Reply("{}"));  // no refusal, but no "result" either
    items = {};
    EXPECT_EQ(QVNET_F6_TestStart(m_lLoginID, &items, &items, kWait), 0);
    EXPECT_TRUE(WasSent("deviceTest.start", "{}"));

    // A test under 'Progressing' gets state 1, one under 'Finished' state 2. Being listed is
    // enough, as 'SD' with its null value shows at index 5.
    Answers("deviceTest.getResult",
            "{'Progressing':{'AlarmOut':{},'Comm':null,'PTZ':1,'SD':null,'MAC':1},'Finished':{'PTZ':1,'Audio':null,"
            "'4G':{'RSSI':17,'Calebration':'Calibrated'},'YRP2P':null,'Battery':{'Percent':80,'Charging':true}}}");
    items.nAll = items.nItem[0] = 1;
    DEVICE_TEST_RESULT result;
    ASSERT_EQ(QVNET_F6_GetTestResult(m_lLoginID, &items, &result, kWait), 1);
    EXPECT_TRUE(WasSent("deviceTest.getResult", "{'params':{'items':['all']}}"));
    EXPECT_THAT(result.nState, ElementsAre(1, 2, 0, 2, 0, 1, 2, 0, 0, 2));
    EXPECT_THAT(
        (std::array{result.stModem.nRSSI, result.stModem.nCalibrated, result.nBatteryPercent, result.nBatteryCharging}),
        ElementsAre(17, 1, 80, 1));
}

TEST_F(F6Queries, VehicleIsReadAndChanged) {
    const std::string strValues =
        "'ControlledType':'Other','BeginTime':'2020-01-02 03:04:05','CancelTime':'2021-01-02 00:00:00',"
        "'MasterOfCar':'Somebody','PlateNumber':'A1','PlateColor':'BlackBottomWhiteText','PlateType':'WarCar','"
        "VehicleColor':'Yellow','VehicleType':'Trailer'";
    // 'CreateTime' counts seconds from the start of 1970: 86461 is one day, one minute and one
    // second, hence day 2 and minute 1.
    Answers("RecordUpdater.get", "{'record':{'RecNo':7,'CreateTime':86461," + strValues + "}}");
    const TRAFFIC_LIST_CONDITION condition = {QVNET_VEHICLE_FIND_BY_NUMBER, "", 7, {}};
    TRAFFIC_LIST_RECORD record;
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_F6_QueryGatewayList(m_lLoginID, QVNET_VEHICLE_RED_LIST, &condition, &record, 1, &nCount, kWait), 1);
    EXPECT_TRUE(WasSent("RecordUpdater.get", "{'params':{'recno':7,'name':'TrafficRedList'}}"));
    EXPECT_THAT((std::array{nCount, record.nControlledType, record.nVehicleColor, record.nVehicleType}),
                ElementsAre(1, 4, 3, 15));
    EXPECT_THAT((std::array{record.stCreateTime.dwYear, record.stCreateTime.dwDay, record.stCreateTime.dwMinute}),
                ElementsAre(1970, 2, 1));

    // The record read above goes out again and is compared with the same strValues, so a value
    // lost in either direction shows up. The number stands beside the record for an update and
    // alone for a removal. A removal with a null record clears the whole list.
    const struct {
        int32_t nOperation;
        const TRAFFIC_LIST_RECORD* pRecord;
        const char* szMethod;
        std::string strMembers;
    } cases[] = {{QVNET_VEHICLE_INSERT, &record, "RecordUpdater.insert", ",'record':{" + strValues + "}"},
                 {QVNET_VEHICLE_UPDATE, &record, "RecordUpdater.update", ",'recno':7,'record':{" + strValues + "}"},
                 {QVNET_VEHICLE_REMOVE, &record, "RecordUpdater.remove", ",'recno':7"},
                 {QVNET_VEHICLE_REMOVE, nullptr, "RecordUpdater.clear", ""}};
    for (const auto& call : cases) {
        Answers(call.szMethod);
        EXPECT_EQ(QVNET_F6_OperateGatewayList(m_lLoginID, 0, call.nOperation, call.pRecord, kWait), 1);
        EXPECT_TRUE(WasSent(call.szMethod, "{'params':{'name':'TrafficBlackList'" + call.strMembers + "}}"));
    }
    EXPECT_EQ(FailureOf(QVNET_F6_OperateGatewayList(m_lLoginID, 0, 3, &record, kWait)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_F6_OperateGatewayList(m_lLoginID, 0, QVNET_VEHICLE_UPDATE, nullptr, kWait)),
              QVNET_ERROR_PARAMETER);
}

TEST_F(F6Queries, VehicleSearchGoesOverPagesAndIsAlwaysClosed) {
    std::vector<std::string> vehicles;
    // Record numbers follow the position, so the last one read must equal the count. Vehicle 5 has
    // no number: it reads as 0 but keeps its place at index 4.
    for (int i = 1; i <= 37; ++i)
        vehicles.push_back(i == 5 ? R"({"PlateNumber":"None"})" : R"({"RecNo":)" + std::to_string(i) + "}");
    CF6Records list(m_device, CF6Records::kVehicles, vehicles);
    const TRAFFIC_LIST_CONDITION condition = {QVNET_VEHICLE_FIND_BY_PLATE, "A1", 0, {}};
    // The 37 vehicles come in pages of 16, 16 and 5. Room for 20 is used up within the second
    // page. Room for 32 is filled exactly by two pages, and a third request still follows. If page
    // 2 is refused, the call fails but leaves the 16 records of page 1 and their count.
    const struct {
        int32_t nCapacity;
        size_t nRefusedPage;
        int32_t nCount;
        size_t nPages;
    } cases[] = {{100, 0, 37, 3}, {20, 0, 20, 2}, {32, 0, 32, 3}, {100, 2, 16, 2}};
    for (const auto& search : cases) {
        m_device.ForgetRequests();
        list.RefusePage(search.nRefusedPage);
        std::vector<TRAFFIC_LIST_RECORD> records(static_cast<size_t>(search.nCapacity));
        int32_t nCount = 0;
        EXPECT_EQ(FailureOf(QVNET_F6_QueryGatewayList(m_lLoginID, 0, &condition, records.data(), search.nCapacity,
                                                      &nCount, kWait)),
                  search.nRefusedPage ? QVNET_ERROR_FAILED : 1);
        ASSERT_EQ(nCount, search.nCount);
        EXPECT_EQ(records[4].nRecNo, 0);
        EXPECT_EQ(records[static_cast<size_t>(nCount) - 1].nRecNo, nCount);
        EXPECT_EQ(m_device.CountRequests("RecordFinder.doFind"), search.nPages);
        EXPECT_EQ(list.CountOpenSearches(), 0U);
    }
    EXPECT_TRUE(HoldsJson(Sent("RecordFinder.startFind").View(),
                          "{'params':{'name':'TrafficBlackList','condition':{'PlateNumberVague':'A1'}}}"));
    EXPECT_TRUE(HoldsJson(Sent("RecordFinder.stopFind").View(), "{'params':null}"));
    TRAFFIC_LIST_RECORD record;
    int32_t nCount = 0;
    EXPECT_EQ(FailureOf(QVNET_F6_QueryGatewayList(m_lLoginID, 0, &condition, &record, -1, &nCount, kWait)),
              QVNET_ERROR_PARAMETER);
}

TEST_F(F6Queries, HeatMapComesWithItsPicture) {
    m_device.SetF6("HeatMap.getPicByTime", R"({"width":352,"height":288,"dataInfo":{"EndTime":"2020-1-2 4:0:1"}})",
                   "PICTURE");
    const DateTime start = {2020, 1, 2, 3, 4, 5}, end = {2020, 1, 2, 4, 0, 0};
    HEATMAP_PIC_INFO info;
    char picture[7];
    uint32_t nLength = 0;
    ASSERT_EQ(QVNET_HeatMapGetPicByTime(m_lLoginID, &start, &end, &info, picture, 7, &nLength, kWait), 1);
    EXPECT_TRUE(WasSent("HeatMap.getPicByTime",
                        "{'params':{'info':{'StartTime':'2020-01-02 03:04:05','EndTime':'2020-01-02 04:00:00'}}}"));
    EXPECT_EQ(std::string(picture, nLength), "PICTURE");
    EXPECT_EQ(info.nHeight, 288);
    EXPECT_EQ(info.stEndTime.dwSecond, 1U);
    // The picture has 7 bytes, so 6 are refused instead of cutting it. nLength held 7 from the
    // call before and must go to 0; a caller can't learn the needed size from it.
    EXPECT_EQ(FailureOf(QVNET_HeatMapGetPicByTime(m_lLoginID, &start, &end, &info, picture, 6, &nLength, kWait)),
              QVNET_ERROR_BUFFER_TOO_SMALL);
    EXPECT_EQ(nLength, 0U);
}

}  // namespace
