#include "f6/self_test.h"

#include <algorithm>
#include <iterator>

static_assert(sizeof(DEVICE_TEST_ITEMS) == 384);
static_assert(sizeof(DEVICE_TEST_RESULT) == 2584 && offsetof(DEVICE_TEST_RESULT, nSDCount) == 952 &&
              offsetof(DEVICE_TEST_RESULT, nP2POnline) == 1212);

namespace {

// How the lists of a result show that they hold an item.
enum EMark { kNever, kByValue, kByMember /* even a null one */ };

struct CTestItem {
    const char* szName;
    EMark eInProgress;
    EMark eFinished;
};

constexpr CTestItem kItems[QVNET_TEST_ITEM_COUNT] = {
    {"AlarmOut", kByValue, kByValue}, {"4G", kNever, kByMember},     {"Comm", kByValue, kByValue},
    {"PTZ", kByValue, kByValue},      {"Focus", kByValue, kByValue}, {"SD", kByMember, kByMember},
    {"YRP2P", kNever, kByMember},     {"MAC", kNever, kByMember},    {"Audio", kByValue, kByValue},
    {"Battery", kNever, kByMember},
};

void WriteSelection(CJsonRef request, const DEVICE_TEST_ITEMS& selection) {
    if (selection.nAll != 0) {
        request["params"]["items"].Append() = "all";
        return;
    }
    for (int32_t i = 0; i < QVNET_TEST_ITEM_COUNT; ++i) {
        if (selection.nItem[i] != 0) request["params"]["items"].Append() = TestItemName(i);
    }
}

JSON_TABLE(Selection, DEVICE_TEST_ITEMS) = {
    CODE(nullptr, WriteSelection),
};

void SetNamed(CJsonView names, DEVICE_TEST_ITEMS& items, int32_t nValue) {
    for (size_t i = 0; i < names.GetSize(); ++i) {
        const auto it = std::ranges::find(kItems, names[i].Or(""), &CTestItem::szName);
        if (it != std::end(kItems)) items.nItem[it - std::begin(kItems)] = nValue;
    }
}

void ReadTestable(CJsonView reply, DEVICE_TEST_ITEMS& items) {
    SetNamed(reply["params"]["caps"]["items"], items, 1);
}

JSON_TABLE(Testable, DEVICE_TEST_ITEMS) = {
    NeedsTrue("result"),
    NeedsObject("params.caps"),
    CODE(ReadTestable, nullptr),
};

void ReadStarted(CJsonView reply, DEVICE_TEST_ITEMS& items) {
    std::ranges::fill(items.nItem, 1);
    SetNamed(reply["params"]["notsupport"], items, 0);
}

JSON_TABLE(Started, DEVICE_TEST_ITEMS) = {
    NeedsTrue("result"),
    CODE(ReadStarted, nullptr),
};

bool IsMarked(CJsonView value, EMark eMark) {
    return eMark != kNever && !value.IsAbsent() && (eMark == kByMember || !value.IsNull());
}

void ReadStates(CJsonView reply, DEVICE_TEST_RESULT& result) {
    const CJsonView params = reply["params"];
    for (size_t i = 0; i < std::size(kItems); ++i) {
        const CTestItem& item = kItems[i];
        if (IsMarked(params["Progressing"][item.szName], item.eInProgress)) result.nState[i] = QVNET_TEST_IN_PROGRESS;
        if (IsMarked(params["Finished"][item.szName], item.eFinished)) result.nState[i] = QVNET_TEST_FINISHED;
    }
}

constexpr CJsonWord kCalibrated[] = {{"Calibrated", 1}};
constexpr CJsonWord kOnline[] = {{"Online", 1}};

JSON_TABLE(Modem, DEVICE_TEST_MODEM) = {
    FIELD_AS("RSSI", nRSSI),
    FIELD_AS("IMEI", szIMEI),
    FIELD_AS("ICCID", szICCID),
    FIELD_AS("Calebration", nCalibrated).Words(kCalibrated),
    FIELD_AS("IPAddress", szIPAddress),
    FIELD_AS("SubnetMask", szSubnetMask),
    FIELD_AS("DefaultGateway", szDefaultGateway),
};

JSON_TABLE(Result, DEVICE_TEST_RESULT) = {
    NeedsTrue("result"),
    CODE(ReadStates, nullptr),
    FIELD_AS("params.Finished.4G", stModem).Of<Modem>(),
    FIELD_AS("params.Finished.SD.count", nSDCount),
    FIELD_AS("params.Finished.YRP2P.State", nP2POnline).Words(kOnline),
    FIELD_AS("params.Finished.YRP2P.Uuid", szP2PUuid),
    FIELD_AS("params.Finished.MAC", szMAC),
    FIELD_AS("params.Finished.Battery.Percent", nBatteryPercent),
    FIELD_AS("params.Finished.Battery.Charging", nBatteryCharging).Truth(),
};

}  // namespace

const char* TestItemName(int32_t nItem) {
    return nItem >= 0 && nItem < QVNET_TEST_ITEM_COUNT ? kItems[nItem].szName : "";
}

CF6GetTestCaps::CF6GetTestCaps() : CF6Message({.reply = kTable<Testable>}) {}

CF6TestStart::CF6TestStart() : CF6Message({.request = kTable<Selection>, .reply = kTable<Started>}) {}

CF6GetTestResult::CF6GetTestResult() : CF6Message({.request = kTable<Selection>, .reply = kTable<Result>}) {}
