// Face events, measuring points, and the history of sensors: what holds for all searches that come in pages.
#include <numeric>

#include "api/gateway_test.h"
#include "qvnet/face_search.h"
#include "qvnet/measuring_points.h"
#include "qvnet/sensor_history.h"
#include "qvnet/sensors.h"
#include "simulator/keyed_search.h"
#include "simulator/test_texts.h"

namespace {

using Numbers = std::vector<int>;

// What came of a call that fills an array. Each record carries a number.
struct CFound {
    int32_t nResult;
    uint32_t nLastError;
    Numbers numbers;
    bool operator==(const CFound&) const = default;
};
void PrintTo(const CFound& found, std::ostream* pOut) {
    *pOut << found.nResult << ", error " << found.nLastError << ", " << testing::PrintToString(found.numbers);
}

int GetNumber(const FACE_MATCH_RECORD& event) {
    return TextToInt(event.szPersonID);
}
int GetNumber(const MEASURING_POINT_INFO& point) {
    return TextToInt(point.szPointID);
}
int GetNumber(const SENSOR_POINT_VALUE& value) {
    return value.nValue;
}
int GetNumber(const F6_ALARM_INFO& alarm) {
    return alarm.detail.sensor.nSensorID;
}

// The first argument is a handle or a login, and any others stand between it and the array.
template <class Record, auto pFunction, auto... kArguments>
CFound Read(int32_t lId, int32_t nCapacity, int32_t nWait) {
    std::vector<Record> records(static_cast<size_t>(nCapacity));
    int32_t nCount = -1;
    const int32_t nResult = pFunction(lId, kArguments..., records.data(), nCapacity, &nCount, nWait);
    CFound found{nResult, QVNET_GetLastError(), {}};
    for (const Record& record : std::span(records).first(static_cast<size_t>(nCount)))
        found.numbers.push_back(GetNumber(record));
    return found;
}

template <auto pFunction, auto... kArguments>
int32_t Begin(int32_t lLoginID) {
    return pFunction(lLoginID, kArguments..., 20000);
}

constexpr FACE_SEARCH_CONDITION kFaces{};
constexpr MEASURING_POINT_CONDITION kPoints{};
constexpr SENSOR_DATA_CONDITION kHistory{};

struct CSearchKind {
    const char* szName;
    const CKeyedSearch::CForm* pForm;
    const char* szElement;  // with # for its number
    int32_t (*pBegin)(int32_t lLoginID);
    CFound (*pNext)(int32_t lHandle, int32_t nCapacity, int32_t nWait);
    int32_t (*pEnd)(int32_t lHandle);
    CFound (*pAll)(int32_t lLoginID, int32_t nCapacity, int32_t nWait);  // in one call; face events have none
};
void PrintTo(const CSearchKind& kind, std::ostream* pOut) {
    *pOut << kind.szName;
}

const CSearchKind kKinds[] = {
    {"FaceEvents", &CKeyedSearch::kFaceEvents,
     R"({"code":"FaceAlignment","Data":{"Target":[{"person":{"personID":"#"}}]}})",
     Begin<QVNET_FACE_SearchBegin, &kFaces>, Read<FACE_MATCH_RECORD, QVNET_FACE_SearchNext>, QVNET_FACE_SearchEnd,
     nullptr},
    {"Points", &CKeyedSearch::kMeasuringPoints, R"({"pointID":"#"})", Begin<QVNET_QueryMeasuringPointBegin, &kPoints>,
     Read<MEASURING_POINT_INFO, QVNET_QueryMeasuringPointNext>, QVNET_QueryMeasuringPointEnd,
     Read<MEASURING_POINT_INFO, QVNET_QueryMeasuringPoint, &kPoints>},
    {"Values", &CKeyedSearch::kHistoryValues, R"({"value":#})",
     Begin<QVNET_GetHistoryMeasuringBegin, QVNET_HISTORY_VALUES, &kHistory>,
     Read<SENSOR_POINT_VALUE, QVNET_GetHistoryMeasuringNext>, QVNET_GetHistoryMeasuringEnd,
     Read<SENSOR_POINT_VALUE, QVNET_GetHistoryMeasuringValue, &kHistory>},
    {"Alarms", &CKeyedSearch::kHistoryAlarms, R"({"code":"SmartSensorAlarm","Data":{"SensorID":#}})",
     Begin<QVNET_GetHistoryMeasuringBegin, QVNET_HISTORY_ALARMS, &kHistory>,
     Read<F6_ALARM_INFO, QVNET_GetHistoryMeasuringNext>, QVNET_GetHistoryMeasuringEnd,
     Read<F6_ALARM_INFO, QVNET_GetHistoryMeasuringAlarm, &kHistory>},
};

Numbers Range(int nFirst, int nLast) {
    Numbers numbers(static_cast<size_t>(nLast - nFirst + 1));
    std::iota(numbers.begin(), numbers.end(), nFirst);
    return numbers;
}

class KeyedSearchTest : public GatewayTest, public testing::WithParamInterface<CSearchKind> {
  protected:
    // Elements with the numbers from 1 on.
    std::vector<std::string> MakeElements(int nCount) const {
        std::vector<std::string> elements;
        for (const int nNumber : Range(1, nCount)) {
            std::string& strElement = elements.emplace_back(m_kind.szElement);
            strElement.replace(strElement.find('#'), 1, std::to_string(nNumber));
        }
        return elements;
    }
    // From now on only the first request for a page is answered.
    void FallSilentAfterAPage() {
        m_device.Disturb([szNext = m_kind.pForm->szNext, pSeen = std::make_shared<int>()](
                             const CDeviceRequest& request) { return request.m_strName == szNext && ++*pSeen > 1; },
                         {.nCopies = 0});
    }

    const CSearchKind& m_kind = GetParam();
    CKeyedSearch m_search{m_device, *m_kind.pForm};
};

TEST_P(KeyedSearchTest, GivesWhatTheArrayHoldsAndIsClosed) {
    const struct {
        int nStored;
        int32_t nCapacity;
        size_t nPages;
    } kCases[] = {{0, 5, 1}, {32, 40, 2}, {32, 32, 1}, {70, 40, 2}};
    for (const auto& [nStored, nCapacity, nPages] : kCases) {
        SCOPED_TRACE(testing::Message() << nStored << " into " << nCapacity);
        m_search.SetElements(MakeElements(nStored));
        m_device.ForgetRequests();
        const int nFirst = std::min(nStored, nCapacity);
        const int32_t lHandle = m_kind.pBegin(m_lLoginID);
        EXPECT_EQ(m_kind.pNext(lHandle, nCapacity, kWait), (CFound{1, 0, Range(1, nFirst)}));
        EXPECT_EQ(m_device.CountRequests(m_kind.pForm->szNext), nPages);
        EXPECT_EQ(m_kind.pNext(lHandle, nCapacity, kWait), (CFound{1, 0, Range(nFirst + 1, nStored)}));
        EXPECT_EQ(m_kind.pEnd(lHandle), 1);
        EXPECT_FAILS_WITH(m_kind.pEnd(lHandle), QVNET_ERROR_INVALID_HANDLE);
        if (m_kind.pAll) {
            EXPECT_EQ(m_kind.pAll(m_lLoginID, nCapacity, kWait), (CFound{1, 0, Range(1, nFirst)}));
        }
        EXPECT_EQ(m_search.CountOpen(), 0U);
    }
}

TEST_P(KeyedSearchTest, AnUnreadableElementDoesNotEndIt) {
    std::vector<std::string> elements = MakeElements(40);
    elements[2] = "null";
    elements[3] = R"({"code":"FaceStranger"})";
    m_search.SetElements(elements);
    Numbers expected = Range(1, 40);
    expected[2] = expected[3] = 0;
    if (m_kind.pForm == &CKeyedSearch::kFaceEvents) std::erase(expected, 0);  // elsewhere they keep their places
    EXPECT_EQ(m_kind.pNext(m_kind.pBegin(m_lLoginID), 50, kWait), (CFound{1, 0, expected}));
}

TEST_P(KeyedSearchTest, SilenceIsNotTheEnd) {
    m_search.SetElements(MakeElements(40));
    const int32_t lHandle = m_kind.pBegin(m_lLoginID);
    FallSilentAfterAPage();
    EXPECT_EQ(m_kind.pNext(lHandle, 40, 1500), (CFound{1, QVNET_ERROR_NO_ANSWER, Range(1, 32)}));
    EXPECT_EQ(m_kind.pNext(lHandle, 40, 50), (CFound{0, QVNET_ERROR_NO_ANSWER, {}}));
    EXPECT_EQ(m_kind.pEnd(lHandle), 1);
    if (m_kind.pAll) {
        m_device.StopDisturbing();
        FallSilentAfterAPage();
        EXPECT_EQ(m_kind.pAll(m_lLoginID, 40, 1500), (CFound{0, QVNET_ERROR_NO_ANSWER, Range(1, 32)}));
    }
    EXPECT_TRUE(Await([&] { return m_search.CountOpen() == 0; }));
}

TEST_P(KeyedSearchTest, FailsWithoutAKey) {
    m_device.On(m_kind.pForm->szOpen, F6Reply(R"({"result":0,"params":{"findToken":0,"findKey":"5"}})"));
    EXPECT_FAILS_WITH(m_kind.pBegin(m_lLoginID), QVNET_ERROR_WRONG_ANSWER);
    if (m_kind.pAll) {
        EXPECT_EQ(m_kind.pAll(m_lLoginID, 1, kWait), (CFound{0, QVNET_ERROR_WRONG_ANSWER, {}}));
    }
    EXPECT_EQ(m_device.CountRequests(m_kind.pForm->szClose), 0U);
}

TEST_P(KeyedSearchTest, ItsHandleIsOfItsKindAndEndsWithTheLogin) {
    const int32_t lHandle = m_kind.pBegin(m_lLoginID);
    ASSERT_GT(lHandle, 0);
    for (const CSearchKind& other : kKinds) {
        if (other.pEnd == m_kind.pEnd) continue;
        EXPECT_EQ(other.pNext(lHandle, 1, kWait), (CFound{0, QVNET_ERROR_INVALID_HANDLE, {}}));
        EXPECT_FAILS_WITH(other.pEnd(lHandle), QVNET_ERROR_INVALID_HANDLE);
    }
    EXPECT_FAILS_WITH(QVNET_QuerySensorDeviceEnd(lHandle), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(m_kind.pNext(lHandle, 1, kWait), (CFound{1, 0, {}}));
    ASSERT_EQ(QVNET_Logout(m_lLoginID), 1);
    EXPECT_EQ(m_kind.pNext(lHandle, 1, kWait), (CFound{0, QVNET_ERROR_INVALID_HANDLE, {}}));
    EXPECT_GT(m_kind.pBegin(LogIn(m_device)), 0);  // is left to the clean-up
}

using FaceEventsTest = KeyedSearchTest;

TEST_P(FaceEventsTest, ALongRunOfStrangersIsNotTheEnd) {
    std::vector<std::string> elements = MakeElements(24);
    elements.insert(elements.begin() + 19, 1100, R"({"code":"FaceStranger"})");
    m_search.SetElements(elements);
    const int32_t lHandle = m_kind.pBegin(m_lLoginID);
    EXPECT_EQ(m_kind.pNext(lHandle, 20, kWait), (CFound{1, 0, Range(1, 20)}));
    EXPECT_EQ(m_kind.pNext(lHandle, 20, kWait), (CFound{1, 0, Range(21, 24)}));
}

// Some count their pages all the same.
TEST_P(FaceEventsTest, ADeviceThatRepeatsItsPagesIsNotAskedForEver) {
    for (const int nPages : {1, 2, 5}) {
        m_device.On(m_kind.pForm->szNext, [nPages, pSeen = std::make_shared<int>()](const CDeviceRequest& request) {
            const std::string strEvent = R"({"code":"FaceStranger","Data":)" + std::to_string(++*pSeen % nPages) + "}";
            return F6Reply(R"({"result":true,"params":{"Page":)" + std::to_string(*pSeen) + R"(,"Datas":)" +
                           ListOf(32, strEvent) + "}}")(request);
        });
        EXPECT_EQ(m_kind.pNext(m_kind.pBegin(m_lLoginID), 32, kWait), (CFound{0, QVNET_ERROR_WRONG_ANSWER, {}}));
    }
}

INSTANTIATE_TEST_SUITE_P(All, FaceEventsTest, testing::Values(kKinds[0]), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(All, KeyedSearchTest, testing::ValuesIn(kKinds), testing::PrintToStringParamName());

}  // namespace
