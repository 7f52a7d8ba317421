/*
 * Drives the sensor calls of the library against a simulated device and checks both directions:
 * the JSON that reaches the device, and the plain structures that the caller gets back. A test
 * first gives the simulator its answers, then makes a call, then compares the recorded request
 * with the expected one. Structures are mostly compared byte by byte, so unused fields and
 * reserved space must be zero too. The subscription tests add callbacks, which run beside the test
 * and leave short texts in a shared event list that the test waits on. The configuration tests
 * write records, read them back and expect the same bytes.
 */
#include "qvnet/sensors.h"

#include <memory>

#include "api/gateway_test.h"
#include "qvnet/device_config.h"
#include "qvnet/measuring_points.h"
#include "qvnet/sensor_history.h"
#include "simulator/keyed_search.h"
#include "simulator/sensor_gateway.h"

namespace {

using testing::ElementsAre;

// The simulated gateway and a subscription are ready for each test; the login and the event list
// come from the base class.
class SensorsTest : public GatewayTest {
  protected:
    // Fills all the value fields at once with different contents, so the request shows which of
    // them the type selected. A wrong choice can't go unnoticed, as it would with a single filled
    // field.
    int32_t SetPoint(const char* szPointID, int32_t nType, float fValue = 21.5F) const {
        SENSOR_POINT_VALUE value{};
        SafeStrCopy(value.szPointID, szPointID);
        value.nValueType = nType;
        value.nValue = 7;
        value.fValue = fValue;
        SafeStrCopy(value.szValue, "text");
        value.stValue = {2024, 3, 1, 8, 5, 9};
        return QVNET_SetMeasuringValue(m_lLoginID, 3, &value, kWait);
    }

    // Built on the device of the base class, which is constructed earlier and destroyed later than
    // this member.
    CSensorGateway m_gateway{m_device};
    // Starts zeroed, which means an interval of 0 and all sensors. Tests that want a list must set
    // bListedOnly themselves.
    const std::unique_ptr<SENSOR_SUBSCRIBE_CFG> m_pSubscription = std::make_unique<SENSOR_SUBSCRIBE_CFG>();
};

TEST_F(SensorsTest, CapabilitiesAndState) {
    // The null entry keeps its place in the list: two models are counted, and the first has -1 in
    // all its interfaces.
    m_device.SetF6("sensor.getCaps", R"({"caps":{"SupportSensor":[null,{"ProtocolType":"Bus","SensorFactory":"f",
        "SensorModel":"m","SensorMainType":"SMART_SENSOR","SensorType":"t","ChannelType":["RS485","new","AI"]}]}})");
    SENSOR_CAPS caps;
    ASSERT_EQ(QVNET_GetSensorCaps(m_lLoginID, &caps, kWait), 1);
    EXPECT_EQ(caps.nModelCount, 2);
    EXPECT_THAT(caps.models[0].nInterfaces, testing::Each(-1));
    // SMART_SENSOR is read as 5. Of the channel types, RS485 becomes 9 and AI becomes 8, while the
    // unknown "new" becomes 0 and still takes a slot. The free slots hold -1, so 0 and -1 must not
    // be mixed up.
    const SENSOR_MODEL_INFO model = {"Bus", "f", "m",
                                     5,     "t", {9, 0, 8, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1}};
    EXPECT_EQ(std::memcmp(&caps.models[1], &model, sizeof(model)), 0);

    // The status stands beside "result" here, not inside "params". ValueStrike is expected as
    // event 3.
    m_device.On("sensor.getState", F6Reply(R"({"result":true,"sensorStatus":2,
        "pointStatus":[{"EventCode":"ValueStrike","pointID":"t1","value":4}]})"));
    const auto pState = std::make_unique<SENSOR_STATE>();
    // Sensor 0 is refused as a parameter, though the device has an answer ready.
    EXPECT_FAILS_WITH(QVNET_QuerySensorState(m_lLoginID, 0, pState.get(), kWait), QVNET_ERROR_PARAMETER);
    ASSERT_EQ(QVNET_QuerySensorState(m_lLoginID, 6, pState.get(), kWait), 1);
    EXPECT_EQ(Asked("sensor.getState"), Json(R"({"SensorID":6})"));
    EXPECT_THAT((std::array{pState->nSensorID, pState->nStatus, pState->nPointCount, pState->points[0].nEvent,
                            pState->points[0].value.nValue}),
                ElementsAre(6, 2, 1, 3, 4));
    // The same status wrapped in "params" isn't accepted as an answer, so the call returns 0.
    m_device.On("sensor.getState", F6Reply(R"({"result":true,"params":{"sensorStatus":2}})"));
    EXPECT_EQ(QVNET_QuerySensorState(m_lLoginID, 6, pState.get(), kWait), 0);

    // A device without features doesn't speak F6, and the call says so with an error of its own.
    const CSimulatedDevice old({.features = {}});
    EXPECT_FAILS_WITH(QVNET_GetSensorCaps(LogIn(old), &caps, kWait), QVNET_ERROR_NO_F6);
}

TEST_F(SensorsTest, TheListComesAtOnceOrInPortions) {
    // Twelve sensors in all: one with every field that is checked, four that differ in their kind,
    // and seven with the numbers 6 to 12.
    std::string strList = R"({"SensorID":1,"SensorName":"n","PointCounts":4,"SubDevices":["a","b"],"ChannelType":"RJ45",
                              "Channel":2,"SensorMainType":"AI_SENSOR","SensorType":"t"})";
    for (const char* szKind : {"CAMERA_SENSOR", "DO_SENSOR", "DI_SENSOR", "TRANSPARENT_SENSOR"})
        strList += R"(,{"SensorMainType":")" + std::string(szKind) + "\"}";
    for (int i = 6; i <= 12; ++i)
        strList += R"(,{"SensorID":)" + std::to_string(i) + "}";
    m_device.SetF6("sensor.getList", R"({"Devices":[)" + strList + "]}");
    SENSOR_DEVICE_INFO sensors[5];
    int32_t nCount = 0;
    // With room for five, the call succeeds and reports 5, the number of records filled in, not
    // the 12 that the device has.
    ASSERT_EQ(QVNET_QuerySensorDevice(m_lLoginID, sensors, 5, &nCount, kWait), 1);
    EXPECT_EQ(nCount, 5);
    // The count of 2 comes from the length of "SubDevices". RJ45 is read as 11 and AI_SENSOR as 4.
    const SENSOR_DEVICE_INFO first = {1, "n", 4, 2, {"a", "b"}, 11, 2, 4, "t", {}};
    EXPECT_EQ(std::memcmp(&sensors[0], &first, sizeof(first)), 0);
    EXPECT_THAT((std::array{sensors[1].nKind, sensors[2].nKind, sensors[3].nKind, sensors[4].nKind}),
                ElementsAre(1, 2, 3, 6));

    const int32_t lHandle = QVNET_QuerySensorDeviceBegin(m_lLoginID, kWait);
    // Twelve sensors in portions of five: 5 from number 1, 5 from number 6, 2 from number 11. Then
    // the list is at its end, which is a success with a count of 0. The first record must read 0
    // by then, so the 11 of the portion before may not be left in the buffer.
    for (const auto& [nExpected, nFirstId] : {std::pair(5, 1), {5, 6}, {2, 11}, {0, 0}}) {
        ASSERT_EQ(QVNET_QuerySensorDeviceNext(lHandle, sensors, 5, &nCount, 0), 1);
        EXPECT_EQ(std::pair(nCount, sensors[0].nSensorID), std::pair(nExpected, nFirstId));
    }
    EXPECT_EQ(QVNET_QuerySensorDeviceEnd(lHandle), 1);
    // Once ended, the handle is refused rather than treated as an empty list.
    EXPECT_FAILS_WITH(QVNET_QuerySensorDeviceNext(lHandle, sensors, 5, &nCount, 0), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(SensorsTest, PointsAreAskedForAndRead) {
    CKeyedSearch search(m_device, CKeyedSearch::kMeasuringPoints);
    // The first element has all fields, the second has a continuous range without its numbers, and
    // the third has a discrete range with one text and one value that isn't a text.
    search.SetElements({R"({"pointID":"p","platformID":"q","name":"n","unit":"°C","desc":"d","mode":["read","write"],
                            "type":"string/time","rangeType":"continuous","continuous":[-40,0,125.5]})",
                        R"({"rangeType":"continuous"})", R"({"rangeType":"discrete","discrete":{"1":"on","0":5}})"});
    // An empty name between two others goes out as null and keeps its position, while the empty
    // ones after "c" are dropped. The 0 before "unused" turns that text off, so "SubDevice" is
    // null although something is filled in.
    const MEASURING_POINT_CONDITION condition = {9, 1, {"a", "", "c"}, 1, {2, 8}, 0, {"unused"}, {}};
    std::vector<MEASURING_POINT_INFO> points(3);
    ASSERT_EQ(QVNET_QueryMeasuringPoint(m_lLoginID, &condition, points.data(), 3, nullptr, kWait), 1);
    EXPECT_EQ(Asked("sensor.findPointStruct"),
              Json(R"({"condition":{"SensorID":9,"NameKeys":["a",null,"c"],"IndexRange":[2,8],"SubDevice":null}})"));
    // The device is asked for 32 elements at a time, though the caller has room for three. The key
    // it gave out must come back in both the next and the closing request.
    EXPECT_EQ(Asked("sensor.findNext"), Json(R"({"SensorID":9,"count":32,"findKey":1})"));
    EXPECT_EQ(Asked("sensor.findClose"), Json(R"({"SensorID":9,"findKey":1})"));
    // The sensor number 9 comes from the condition, since the elements don't have one. Read and
    // write together make 3. Of the range [-40,0,125.5] the first and the last number are kept,
    // and a missing range gives zeros. Discrete values come sorted by their key, "0" before "1",
    // and the 5 that isn't a text leaves an empty one.
    const MEASURING_POINT_INFO expected[] = {
        {9, "p", "q", "n", "°C", "d", 3, QVNET_VALUE_TIME, QVNET_RANGE_CONTINUOUS, -40, 125.5, 0, {}},
        {9, "", "", "", "", "", 0, 0, 0, 0, 0, 0, {}},
        {9, "", "", "", "", "", 0, 0, QVNET_RANGE_DISCRETE, 0, 0, 2, {{"0", ""}, {"1", "on"}}}};
    for (size_t i = 0; i < points.size(); ++i)
        EXPECT_EQ(std::memcmp(&points[i], &expected[i], sizeof(expected[i])), 0) << i;
    // A missing condition is a wrong parameter, not a search for everything.
    EXPECT_FAILS_WITH(QVNET_QueryMeasuringPointBegin(m_lLoginID, nullptr, kWait), QVNET_ERROR_PARAMETER);
}

TEST_F(SensorsTest, HistoryIsAskedForByKeysOrPoints) {
    CKeyedSearch search(m_device, CKeyedSearch::kHistoryValues);
    search.SetElements({R"({"valuetype":"string/time","value":"080509"})"});
    // The first name is empty on purpose: it must go out as null, so that "b" stays second.
    SENSOR_DATA_CONDITION condition = {
        4, {2024, 3, 1, 0, 0, 0, 0, 0, 0}, {2024, 3, 2, 8, 5, 9, 0, 0, 0}, 0, {"", "b"}, 40, {}};
    const std::string strCommon =
        R"({"condition":{"SensorID":4,"StartTime":"2024-03-01 00:00:00","EndTime":"2024-03-02 08:05:09",)";
    SENSOR_POINT_VALUE value;
    ASSERT_EQ(QVNET_GetHistoryMeasuringValue(m_lLoginID, &condition, &value, 1, nullptr, kWait), 1);
    EXPECT_EQ(Asked("SensorData.findData"), Json(strCommon + R"("Type":1,"PointID":[null,"b"]}})"));
    // Here the count follows the room of the caller, one value, and the search is named by a
    // "transaction".
    EXPECT_EQ(Asked("SensorData.findNextData"), Json(R"({"transaction":1,"count":1})"));
    // Waits for the closing request, which is sent without any "params".
    EXPECT_TRUE(m_device.WaitFor("SensorData.close").GetJson()["params"].IsAbsent());
    // "080509" is a time without a date: eight hours, five minutes, nine seconds.
    EXPECT_EQ(value.stValue.dwMinute, 5U);

    // The same names now travel as "Keys" instead of "PointID".
    condition.bByKeys = 1;
    // The 2 is the number for alarms in the request, not in the call: passed here it is refused,
    // while QVNET_HISTORY_ALARMS is accepted and goes out as "Type" 2.
    EXPECT_FAILS_WITH(QVNET_GetHistoryMeasuringBegin(m_lLoginID, 2, &condition, kWait), QVNET_ERROR_PARAMETER);
    EXPECT_GT(QVNET_GetHistoryMeasuringBegin(m_lLoginID, QVNET_HISTORY_ALARMS, &condition, kWait), 0);
    EXPECT_EQ(Asked("SensorData.findData"), Json(strCommon + R"("Type":2,"Keys":[null,"b"]}})"));
}

TEST_F(SensorsTest, ValuesAreSetByTheirTypeAndRead) {
    // The index is the value type. Types 0 to 4 send the number, the float, the text, the date
    // with time, and the time alone. Type 5 isn't known: the call still succeeds, but the request
    // has no "value".
    const char* const kSent[] = {R"(,"value":7)",        R"(,"value":21.5)",
                                 R"(,"value":"text")",   R"(,"value":"20240301_080509")",
                                 R"(,"value":"080509")", ""};
    for (int32_t nType = 0; nType < std::ssize(kSent); ++nType) {
        ASSERT_EQ(SetPoint("x", nType), 1);
        EXPECT_EQ(Asked("sensor.setPointValue"),
                  Json(std::string(R"({"SensorID":3,"pointID":"x")") + kSent[nType] + "}"));
    }
    EXPECT_FAILS_WITH(QVNET_SetMeasuringValue(m_lLoginID, 3, nullptr, kWait), QVNET_ERROR_PARAMETER);

    ASSERT_EQ(SetPoint("t", QVNET_VALUE_NUMBER), 1);
    // Asks for three names, of which one is unknown and one is repeated. A single value comes
    // back, so the count has to be used and not the number of names.
    const MEASURING_VALUE_CONDITION condition = {3, {}, {"t", "unknown", "t"}, 3, {}};
    SENSOR_POINT_VALUE values[3];
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_GetMeasuringValue(m_lLoginID, &condition, values, 3, &nCount, kWait), 1);
    EXPECT_EQ(nCount, 1);
    EXPECT_STREQ(values[0].szPointID, "t");
    EXPECT_EQ(values[0].fValue, 21.5F);
}

// --- Subscriptions

void OnValues(int32_t, int32_t nSensorID, const SENSOR_POINT_VALUE* pValues, int32_t nCount, void* pUser) {
    // The pointer is read only when there are values, because a notice may come with a count of 0.
    static_cast<CEvents*>(pUser)->Add(std::to_string(nSensorID) + " " + (nCount > 0 ? pValues->szValue : "none"));
}
void OnValuesEx(int32_t, const SENSOR_DATA_SOURCE* pSource, const SENSOR_POINT_VALUE*, int32_t nCount, void* pUser) {
    // Tells its events from those of the plain callback by the custom key, so both can write to
    // the same list.
    static_cast<CEvents*>(pUser)->Add(std::string(pSource->szCustomKey) + " " + std::to_string(nCount));
}
void OnOwnValues(int32_t, int32_t nSensorID, const SENSOR_POINT_VALUE*, int32_t, void* pUser) {
    // The word "own" shows that the callback of the login was called and not the general one.
    static_cast<CEvents*>(pUser)->Add("own " + std::to_string(nSensorID));
}

TEST_F(SensorsTest, ValuesReachBothCallbacksUntilTheStop) {
    ASSERT_EQ(SetPoint("t", QVNET_VALUE_TEXT), 1);
    // Login 0 sets the callback for logins that have none of their own. It is a special value, not
    // a wrong handle like the -1 below.
    ASSERT_EQ(QVNET_SetSensorDataCallback(0, OnValues, &m_events), 1);
    ASSERT_EQ(QVNET_SetSensorDataCallbackEx(m_lLoginID, OnValuesEx, &m_events), 1);
    EXPECT_FAILS_WITH(QVNET_SetSensorDataCallback(-1, OnOwnValues, &m_events), QVNET_ERROR_INVALID_HANDLE);
    const int32_t nId = QVNET_SubscribeSensorData(m_lLoginID, m_pSubscription.get());
    EXPECT_EQ(Asked("sensor.attach"), Json(R"({"timeInterval":0,"AllSensor":true})"));
    // One notice must reach both kinds of callback: "3 text" comes from the plain one, "key3 1"
    // from the extended one.
    m_gateway.Notify(3);
    EXPECT_TRUE(m_events.AwaitEvent("3 text"));
    EXPECT_TRUE(m_events.AwaitEvent("key3 1"));

    ASSERT_EQ(QVNET_SetSensorDataCallback(m_lLoginID, OnOwnValues, &m_events), 1);
    // So many notices that some can still be on their way when the subscription is stopped after
    // the first one has arrived.
    for (int i = 0; i < 200; ++i)
        m_gateway.Notify(4);
    EXPECT_TRUE(m_events.AwaitEvent("own 4"));
    ASSERT_EQ(QVNET_StopSensorDataCallback(m_lLoginID, nId), 1);
    // Counted after the stop has returned. From here on the number may not grow, so the stop has
    // to deal with callbacks that are running or waiting before it returns.
    const ptrdiff_t nAtStop = m_events.CountOf("own 4");
    // Sent by the device directly, without asking the gateway for subscribers, so it reaches the
    // library although nobody is subscribed.
    m_device.Push(F6Message(R"({"method":"sensor.notify","params":{"SensorID":4}})"));
    Settle(m_device, m_lLoginID);
    std::this_thread::sleep_for(50ms);
    EXPECT_EQ(m_events.CountOf("own 4"), nAtStop);
    // Sensor 4 has no values, so the general callback would have written "4 none". It must stay
    // silent while the login has its own.
    EXPECT_FALSE(m_events.Has("4 none"));

    // The stop ends the subscription but doesn't take the callback away: it works again without
    // being set anew.
    ASSERT_GT(QVNET_SubscribeSensorData(m_lLoginID, m_pSubscription.get()), 0);
    m_gateway.Notify(5);
    EXPECT_TRUE(m_events.AwaitEvent("own 5"));
}

TEST_F(SensorsTest, SubscriptionsEndWithTheConnection) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    ASSERT_EQ(QVNET_SetSensorDataCallback(m_lLoginID, OnOwnValues, &m_events), 1);
    const int32_t nLost = QVNET_SubscribeSensorData(m_lLoginID, m_pSubscription.get());
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    // The number of a subscription from before the loss is no longer valid, although the login
    // itself is back under its old number.
    EXPECT_FAILS_WITH(QVNET_StopSensorDataCallback(m_lLoginID, nLost), QVNET_ERROR_PARAMETER);

    // The caller has to subscribe again. The callback set before the loss is still in place and
    // isn't set a second time.
    const int32_t nRenewed = QVNET_SubscribeSensorData(m_lLoginID, m_pSubscription.get());
    const CFrames value = F6Message(R"({"method":"sensor.notify","params":{"SensorID":4}})");
    m_device.Push(value);
    EXPECT_TRUE(m_events.AwaitEvent("own 4"));
    ASSERT_EQ(QVNET_StopSensorDataCallback(m_lLoginID, nRenewed), 1);
    m_device.Push(value);
    Settle(m_device, m_lLoginID);
    std::this_thread::sleep_for(50ms);
    // Exactly one: the first push arrived, and the one after the stop did not.
    EXPECT_EQ(m_events.CountOf("own 4"), 1);
}

TEST_F(SensorsTest, SubscriptionsEndOneByOneOrAll) {
    m_pSubscription->nTimeInterval = 5;
    m_pSubscription->bListedOnly = 1;
    // The count of 2 cuts the list of points, so "c" isn't sent. Sensor 4 has no points and goes
    // out without "Points". The third place is empty and ends the list, so sensor 5 behind it
    // isn't sent either.
    m_pSubscription->sensors[0] = {3, 2, {"a", "b", "c"}};
    m_pSubscription->sensors[1].nSensorID = 4;
    m_pSubscription->sensors[3].nSensorID = 5;
    // The same subscription may be made several times; each time it gets the next number, starting
    // at 1.
    for (int32_t nId = 1; nId <= 3; ++nId)
        EXPECT_EQ(QVNET_SubscribeSensorData(m_lLoginID, m_pSubscription.get()), nId);
    EXPECT_EQ(Asked("sensor.attach"),
              Json(R"({"timeInterval":5,"AllSensor":false,"sensorIDS":[{"ID":3,"Points":["a","b"]},{"ID":4}]})"));
    EXPECT_FAILS_WITH(QVNET_StopSensorDataCallback(m_lLoginID, 9), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_StopSensorDataCallback(m_lLoginID, 2), 1);
    EXPECT_EQ(m_gateway.CountSubscriptions(), 2U);
    // Number 0 stands for all that are left. With the one ended above, that makes three detach
    // requests, one for each subscription.
    EXPECT_EQ(QVNET_StopSensorDataCallback(m_lLoginID, 0), 1);
    EXPECT_EQ(m_gateway.CountSubscriptions(), 0U);
    EXPECT_EQ(m_device.CountRequests("sensor.detach"), 3U);
}

TEST_F(SensorsTest, ALaterLoginOfTheSameNumberInheritsNothing) {
    m_device.SetF6("sensor.getList", R"({"Devices":[{"SensorID":1}]})");
    const int32_t lList = QVNET_QuerySensorDeviceBegin(m_lLoginID, kWait);
    ASSERT_GT(lList, 0);
    // Leaves a subscription and an open list behind, which the clean-up has to end.
    ASSERT_GT(QVNET_SubscribeSensorData(m_lLoginID, m_pSubscription.get()), 0);
    QVNET_Cleanup();
    ASSERT_EQ(QVNET_Init(nullptr, nullptr), 1);
    // The test depends on this: only if the number is given out again could the new login be taken
    // for the old one.
    ASSERT_EQ(LogIn(m_device), m_lLoginID);
    // To stop all is an error when there is nothing to stop, which shows that the old subscription
    // is gone.
    EXPECT_FAILS_WITH(QVNET_StopSensorDataCallback(m_lLoginID, 0), QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(QVNET_QuerySensorDeviceEnd(lList), QVNET_ERROR_INVALID_HANDLE);
}

// --- Configuration

class SensorConfigTest : public SensorsTest {
  protected:
    template <class T>
    std::vector<T> Get(uint32_t dwCommand, int32_t lChannel = -1) const {
        // Room for four records, as much as the tests here need. The size is given in bytes, and
        // so is the size returned, which must be a whole number of records before it is divided.
        std::vector<T> records(4);
        uint32_t nReturned = 0;
        EXPECT_EQ(QVNET_GetDevConfig(m_lLoginID, dwCommand, lChannel, records.data(), 4 * sizeof(T), &nReturned, kWait),
                  1);
        EXPECT_EQ(nReturned % sizeof(T), 0U);
        records.resize(nReturned / sizeof(T));
        return records;
    }
    template <class T>
    void Set(uint32_t dwCommand, const std::vector<T>& records) const {
        // Written with channel -1, so the channel has to come from the records themselves.
        const auto nSize = static_cast<uint32_t>(records.size() * sizeof(T));
        EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, dwCommand, -1, records.data(), nSize, kWait), 1);
    }
    // The records travel as these "params", and come back as they were.
    template <class T>
    void RoundTrip(uint32_t dwCommand, int32_t lChannel, const std::vector<T>& records, const std::string& strParams) {
        // The order matters: the reading below relies on the simulator having kept what was just
        // written.
        Set(dwCommand, records);
        EXPECT_EQ(Asked("configManager.setConfig"), Json(strParams));
        const std::vector<T> read = Get<T>(dwCommand, lChannel);
        ASSERT_EQ(read.size(), records.size()) << dwCommand;
        EXPECT_EQ(std::memcmp(read.data(), records.data(), records.size() * sizeof(T)), 0) << dwCommand;
    }
};

TEST_F(SensorConfigTest, EachTableComesBackAsItWasWritten) {
    // The 9 is the same number for RS485 as in the capabilities. The name of each table is part of
    // the check.
    RoundTrip<SMART_SENSOR_CFG>(
        QVNET_CONFIG_SMART_SENSORS, 1, {{1, 2, 9, 3, "n", "t", "p", "f", "m", "::1", 4, 5, 6, {}}},
        R"({"name":"SmartSensor","table":[{"DeviceEnable":true,"RefreshTime":2,"ChannelType":"RS485","Channel":3,
            "Name":"n","SensorType":"t","ProtocolType":"p","SensorFactory":"f","SensorModel":"m","IPAddress":"::1",
            "Port":4,"Address":5,"StorageInterval":6}]})");
    // Two records become one table entry with two conditions. The texts "3" and "-5" go out as
    // numbers. In the second record the 1 after the group name selects another form: the byte in
    // the place of the point is then a flag, sent as "disconnect", and "pointId" is empty.
    RoundTrip<SENSOR_ALARM_CFG>(
        QVNET_CONFIG_SENSOR_ALARMS, -1,
        {{1, 1, "g", 0, {"p"}, {-1.5, 2.5}, 2, {{"3", {}}, {"-5", {}}}}, {2, 0, "h", 1, {"\1"}, {}, 0, {}}},
        R"({"name":"SensorAlarm","table":[{"Conditions":[
            {"SensorID":1,"Enable":true,"GroupName":"g","pointId":"p","continuous":[-1.5,2.5],"discrete":[3,-5]},
            {"SensorID":2,"Enable":false,"GroupName":"h","pointId":"","disconnect":true}]}]})");
    // The channel 3 of the record appears twice, beside the table and inside it.
    RoundTrip<ANALOG_ALARM_CFG>(
        QVNET_CONFIG_ANALOG_INPUTS, 3, {{1, 2, 3, 4, "n", "m", "t", "u", 1, 5, 6, 7, 8, "d", 0, 9, 10, {}}},
        R"({"name":"AnalogAlarm","channel":3,"table":[{"DeviceEnable":true,"RefreshTime":2,"Channel":3,
            "SamplingPrecision":4,"Name":"n","SensorMethod":"m","Type":"t","ChannelUnit":"u","ChannelType":"VT",
            "SignalHigh":5,"SignalLow":6,"RangeHigh":7,"RangeLow":8,"DefenceAreaType":"d","Enable":false,
            "DisableDelay":9,"EnableDelay":10}]})");
    RoundTrip<ALARM_IN_CFG>(
        QVNET_CONFIG_ALARM_INPUTS, 2, {{0, 2, 1, 3, "n", "m", "t", "d", 1, 4, 5, {}}},
        R"({"name":"Alarm","channel":2,"table":[{"DeviceEnable":false,"Channel":2,"SensorType":"NC","Pole":3,"Name":"n",
            "SensorMethod":"m","Type":"t","DefenceAreaType":"d","Enable":true,"DisableDelay":4,"EnableDelay":5}]})");
    // A time of the switch is split over two lists: {8, 30, 9, 60} becomes the start "083009" and
    // the duration 60 at the same position. The single contact type is written under two names.
    RoundTrip<ALARM_OUT_CFG>(
        QVNET_CONFIG_ALARM_OUTPUTS, 3, {{1, 3, 1, "n", "t", 2, 4, 1, 1, {{8, 30, 9, 60}}, {}}},
        R"({"name":"AlarmOut","channel":3,"table":[{"DeviceEnable":true,"SensorType":"NC","ChannelType":"NC","Name":"n",
            "Type":"t","Mode":2,"ManualDurationTime":4,"TimeSwitch":true,"TimeSwitchDate":["083009"],
            "TimeSwitchDurationTime":[60]}]})");
    // The table is one object here, not a list. The empty text for the idle display isn't sent,
    // but its colour is. Colours are 0 for red, 1 for green and 2 for yellow.
    RoundTrip<GATEWAY_WORK_MODE_CFG>(
        QVNET_CONFIG_GATEWAY_MODE, 1, {{1, 0, 1, 0, 3, "", 2, "Go", 1, "Stop", 0, 1, {}}},
        R"({"name":"GatewayWorkMode","table":{"Direction":"Exit","Pattern":"MasterPattern","AudioBroadOn":true,
            "FuzzyPlateVerify":false,"VerifyMode":3,"IdleLedDispClr":"Yellow","PassLedDisp":"Go",
            "PassLedDispClr":"Green","BanLedDisp":"Stop","BanLedDispClr":"Red","TempVehicleAllow":true}})");
    // The mode was read with channel 1, yet the request has none, because this table isn't divided
    // into channels.
    EXPECT_TRUE(m_device.GetRequests("configManager.getConfig").back().GetJson()["channel"].IsAbsent());
}

TEST_F(SensorConfigTest, AnOutputIsWrittenBackToItsOwnChannel) {
    m_gateway.SetChannelTable("AlarmOut", R"([{"Name":"zero"},{"Name":"one"},{"Name":"two"}])");
    // Asking for channel 2 gives a single record, at index 0, that remembers its channel.
    std::vector<ALARM_OUT_CFG> outputs = Get<ALARM_OUT_CFG>(QVNET_CONFIG_ALARM_OUTPUTS, 2);
    outputs.at(0).nMode = 7;
    // Only the number inside the record says where it belongs. If its index were used, "zero"
    // would be overwritten.
    Set(QVNET_CONFIG_ALARM_OUTPUTS, outputs);
    std::vector<std::string> all;
    // Read without a channel, so all the outputs come. A missing "Mode" reads as 0.
    for (const ALARM_OUT_CFG& output : Get<ALARM_OUT_CFG>(QVNET_CONFIG_ALARM_OUTPUTS))
        all.push_back(std::to_string(output.nChannel) + output.szName + std::to_string(output.nMode));
    EXPECT_THAT(all, ElementsAre("0zero0", "1one0", "2two7"));
}

TEST_F(SensorConfigTest, VerificationItemsComeAsText) {
    // The text around the x's has 15 characters with the line break; sizeof adds the terminating
    // zero, which makes 16. So 4096 - 16 = 4080 x's give a text that takes exactly 4096 bytes.
    constexpr size_t kFrame = sizeof(R"({"table":[""]})"
                                     "\n");
    // The largest text that fits, and one that is a byte too long. For the second the length is
    // still reported, so the caller can tell, but the text is empty rather than cut.
    for (const size_t nLength : {size_t{4096}, size_t{4097}}) {
        const std::string strTable = "[\"" + std::string(nLength - kFrame, 'x') + "\"]";
        m_device.SetF6Config("VerificationItem", strTable);
        const auto items = Get<VERIFICATION_ITEM_CFG>(QVNET_CONFIG_VERIFICATION);
        ASSERT_EQ(items.size(), 1U);
        EXPECT_EQ(items[0].nLength, static_cast<int32_t>(nLength));
        EXPECT_EQ(items[0].szJson, nLength == 4096 ? "{\"table\":" + strTable + "}\n" : "");
    }
}

}  // namespace
