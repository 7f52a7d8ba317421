// The configuration of alarms: which bytes are read, which are changed, and that all others stay.
#include <atomic>
#include <cstring>
#include <memory>

#include "api/config_test.h"
#include "device/endpoint/sdk_device_info.h"
#include "runtime/data_center_ex.h"
#include "simulator/device_alarms.h"

namespace {

constexpr uint32_t kFailed = QVNET_ERROR_FAILED;
constexpr int kRead = 0xA3;
constexpr int kWrite = 0xC1;
constexpr int kSheets = 125;

using Blocks = CDeviceAlarms::Blocks;
using Words = std::map<size_t, uint32_t>;  // by their number

CAsked BlockOf(int nCommand, int nType) {
    return [=](const CDeviceRequest& request) {
        return request.GetCommand() == nCommand && request.Get8(16) == 0x7C && request.Get8(24) == nType - 242;
    };
}

// Any sheet of the kind, without a number.
CAsked SheetOf(int nCommand, int nKind, int nSheet = -1) {
    return [=](const CDeviceRequest& request) {
        return request.GetCommand() == nCommand && request.Get8(16) == kSheets && request.Get8(24) == nKind &&
               (nSheet < 0 || request.Get8(25) == nSheet + 1);
    };
}

// Zeros but for these words.
std::string MakeRecord(size_t nSize, const Words& words) {
    std::string strRecord(nSize, '\0');
    for (const auto& [nWord, nValue] : words)
        std::memcpy(&strRecord.at(4 * nWord), &nValue, 4);
    return strRecord;
}

uint32_t WordAt(const std::string& strBlock, size_t nPlace) {
    uint32_t nWord = 0;
    std::memcpy(&nWord, &strBlock.at(nPlace), 4);
    return nWord;
}

struct CAlarmDevice {
    const char* szName;
    CDeviceSettings settings;
    CDeviceAlarms::EForm eForm;
};
void PrintTo(const CAlarmDevice& device, std::ostream* pOut) {
    *pOut << device.szName;
}

const CAlarmDevice kNarrow{"Narrow", {}, CDeviceAlarms::kNarrow};
const CAlarmDevice kWide{"WideByItsFlag", {.nByte2 = 1}, CDeviceAlarms::kWide};
const CAlarmDevice kWideUntold{"WideWithoutTelling", {}, CDeviceAlarms::kWide};
const CAlarmDevice kManyInputs{"ManyInputs", {.nChannels = 16, .nAlarmInputs = 20}, CDeviceAlarms::kWide};
const CAlarmDevice kLarge{"Large", {.nChannels = 40, .nAlarmInputs = 36, .nAlarmOutputs = 40}, CDeviceAlarms::kWide};
const CAlarmDevice kOld{"Old", {.nVersion = 2}, CDeviceAlarms::kOld};

class AlarmConfigFixture : public DeviceConfigTest {
  protected:
    explicit AlarmConfigFixture(const CAlarmDevice& device)
        : DeviceConfigTest(device.settings), m_alarms(m_device, device.eForm) {}

    template <class T>
    uint32_t GetOne(uint32_t dwCommand, T& config, int32_t lChannel = -1) {
        return Get(dwCommand, lChannel, &config, sizeof(config));
    }
    template <class T>
    uint32_t SetOne(uint32_t dwCommand, const T& config, int32_t lChannel = -1) {
        return Set(dwCommand, lChannel, &config, sizeof(config));
    }
    uint32_t GetAll() { return GetOne(QVNET_CONFIG_ALARMS, m_all); }
    uint32_t SetAll() { return SetOne(QVNET_CONFIG_ALARMS, m_all); }

    bool IsSheet(const QVNET_SCHEDULE& schedule, uint32_t nKind, uint32_t nSheet) const {
        return m_device.GetConfig(kSheets, CDeviceAlarms::SheetOf(nKind, nSheet)).substr(4) ==
               std::string_view(reinterpret_cast<const char*>(&schedule), sizeof(schedule));
    }

    CDeviceAlarms m_alarms;
    const std::unique_ptr<QVNET_ALARM_CFG> m_pAll = std::make_unique<QVNET_ALARM_CFG>();
    QVNET_ALARM_CFG& m_all = *m_pAll;
};

template <const CAlarmDevice& kDevice>
struct AlarmsOf : AlarmConfigFixture {
    AlarmsOf() : AlarmConfigFixture(kDevice) {}
};
using NarrowAlarmsTest = AlarmsOf<kNarrow>;
using WideAlarmsTest = AlarmsOf<kWide>;
using ManyInputAlarmsTest = AlarmsOf<kManyInputs>;
using LargeAlarmsTest = AlarmsOf<kLarge>;
using OldAlarmsTest = AlarmsOf<kOld>;

// --- To set what was got changes nothing

class AlarmRoundTripTest : public AlarmConfigFixture, public testing::WithParamInterface<CAlarmDevice> {
  protected:
    AlarmRoundTripTest() : AlarmConfigFixture(GetParam()) {}

    // Without padding and what is always derived.
    Blocks GetKeptBytes() const {
        Blocks blocks = m_alarms.GetBlocks();
        for (auto& [place, strBlock] : blocks) {
            strBlock.erase(strBlock.find_last_not_of('\0') + 1);
            if (place.first == kSheets) strBlock.erase(0, 4);
            if (place.first == 249) strBlock.erase(strBlock.size() - 28, 4);
            for (size_t i = 40; place.first == 7 && i < strBlock.size(); i += 56)
                strBlock.replace(i, 8, 8, static_cast<char>(strBlock[i] & 2));
        }
        return blocks;
    }

    bool Serves(uint32_t dwCommand) const {
        if (GetParam().eForm == CDeviceAlarms::kOld) return dwCommand == 57 || (dwCommand >= 59 && dwCommand <= 61);
        return GetParam().eForm == CDeviceAlarms::kWide || dwCommand < 57 || dwCommand > 63;
    }
};

TEST_P(AlarmRoundTripTest, LeavesTheDeviceAsItWas) {
    const Blocks before = GetKeptBytes();
    const std::string strSwitches = m_alarms.GetSwitches();
    std::string strBuffer(sizeof(QVNET_ALARM_CFG), '\0');
    for (const uint32_t dwCommand : {57, 58, 59, 60, 61, 62, 63, 7, 50, 51, 52, 55, 72}) {
        for (const int32_t lChannel : {2, -1}) {
            SCOPED_TRACE(testing::Message() << "command " << dwCommand << ", channel " << lChannel);
            ASSERT_EQ(Get(dwCommand, lChannel, strBuffer.data(), strBuffer.size()), Serves(dwCommand) ? 0 : kFailed);
            if (!Serves(dwCommand)) continue;
            m_device.ForgetRequests();
            ASSERT_EQ(Set(dwCommand, lChannel, strBuffer.data(), m_nReturned), 0U);
            EXPECT_GT(m_device.CountRequests(kWrite), 0U);
            for (const auto& [place, strBlock] : GetKeptBytes())
                ASSERT_TRUE(DiffersAt(strBlock, before.at(place), {})) << "type " << place.first;
        }
    }
    EXPECT_EQ(m_alarms.GetSwitches(), strSwitches);
}

INSTANTIATE_TEST_SUITE_P(Devices, AlarmRoundTripTest,
                         testing::Values(kNarrow, kWide, kWideUntold, kManyInputs, kLarge, kOld),
                         testing::PrintToStringParamName());

// --- The layouts

template <class Handler>
void FillHandler(Handler& handler) {
    handler.dwActionMask = 0x1002;
    handler.byChannelA[1] = handler.byAlarmOut[0] = handler.byAlarmOutEx[1] = 1;
    handler.dwParamA = 77;
}

// A record with these leading words, and the handler of FillHandler behind so many of them.
std::string MakeAlarm(bool bWide, size_t nLeading, Words words, uint32_t nSecondOutputs = 2) {
    const size_t h = nLeading;
    const size_t nFurther = bWide ? 32 : 0;
    words.insert({{h, 2}, {h + 4, 1}, {h + nFurther + 38, 1}, {h + nFurther + 53, 77}});
    words.insert({{h + nFurther + 55, nSecondOutputs}, {h + nFurther + 59, 1}});
    return MakeRecord(4 * (h + nFurther + 62), words);
}

void FillAll(QVNET_ALARM_CFG& all) {
    for (QVNET_ALARM_ENTRY* pEntry : {&all.stAlarm243[1], &all.stAlarm244[1], &all.stAlarm247[1], &all.stAlarm248[1],
                                      &all.stAlarm251[0], &all.stAlarm251[1], &all.stAlarm251[2]}) {
        pEntry->byValue0 = 10;
        pEntry->byValue1 = 11;
        pEntry->stuSchedule.stSect[1][2].iEndMin = 12;
        FillHandler(pEntry->stuHandler);
    }
    all.stAlarm251[2].byValue0 = 13;
    QVNET_REGION_ALARM_ENTRY& region = all.stAlarm246[1];
    region.byEnable = 1;
    region.wLevel = 0x1234;
    region.wRows = region.wCols = 40;
    region.abyRegion[0][3] = region.abyRegion[31][31] = 9;
    FillHandler(region.stuHandler);
    all.stAlarm252.byEnable = 14;
    FillHandler(all.stAlarm252.stuHandler);
}

// What FillAll makes of a device with four inputs and channels that has told nothing.
void ExpectAllWritten(const CSimulatedDevice& device, bool bWide) {
    const auto second = [&](const std::string& strRecord, size_t nWideRecords = 4) {
        const size_t nBehind = (bWide ? nWideRecords : 16) - 2;
        return std::string(strRecord.size(), '\0') + strRecord + std::string(nBehind * strRecord.size(), '\0');
    };
    const std::map<int, std::string> blocks = {
        {243, second(MakeAlarm(bWide, 2, {{0, 11}, {1, 10}}))},
        {244, second(MakeAlarm(bWide, 2, {{0, 11}, {1, 10}}), 32)},
        {246, second(MakeAlarm(bWide, 34, {{0, 1}, {1, 0x1234}, {2, 8}, {33, 0x80000000}}))},
        {247, second(MakeAlarm(bWide, 2, {{0, 10}, {1, 11}}))},
        {248, second(MakeAlarm(bWide, 1, {{0, 10}}))},
        {249, MakeAlarm(bWide, 1, {{0, 10}}, 1)},
        {250, MakeAlarm(bWide, 1, {{0, 13}})},
        {251, MakeAlarm(bWide, 2, {{0, 10}, {1, 11}})},
        {252, MakeAlarm(bWide, 1, {{0, 14}})},
    };
    for (const auto& [nType, strBlock] : blocks)
        EXPECT_TRUE(DiffersAt(device.GetConfig(nType), strBlock, {})) << "type " << nType;
    for (const uint32_t nKind : {2, 3, 5, 6}) {
        const std::string strSheet = device.GetConfig(kSheets, CDeviceAlarms::SheetOf(nKind, 1));
        EXPECT_TRUE(DiffersAt(strSheet, MakeRecord(1180, {{0, 1}, {62, 12}}), {})) << "kind " << nKind;
    }
    EXPECT_EQ(device.CountRequests({kWrite, kSheets}), 5 * 4U);
    EXPECT_EQ(device.CountRequests(BlockOf(kWrite, 256)), 0U);
}

TEST_F(NarrowAlarmsTest, BuildsWhatCannotBeReadFromZeros) {
    FillAll(m_all);
    m_device.Disturb(kRead, {.bodySize = 500});
    ASSERT_EQ(SetAll(), 0U);
    ExpectAllWritten(m_device, false);
}

TEST_F(WideAlarmsTest, BuildsWhatCannotBeReadFromZeros) {
    FillAll(m_all);
    m_device.Disturb(kRead, {.refusal = 1});
    ASSERT_EQ(SetAll(), 0U);
    ExpectAllWritten(m_device, true);

    QVNET_ALARM_CFG_257 channels{};
    channels.dwCount = 1;
    channels.stEntry[0].dwEnable = 0x10001;
    FillHandler(channels.stEntry[0].stuHandler);
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_257, channels), 0U);
    EXPECT_EQ(m_device.GetConfig(257), MakeAlarm(true, 1, {{0, 0x10001}}) + std::string(15 * 380, '\0'));
}

TEST_F(WideAlarmsTest, AQuestionThatIsRefusedOnceIsAskedAgain) {
    ASSERT_EQ(GetAll(), 0U);
    for (const int nType : {246, 252}) {
        const std::string strBlock = m_device.GetConfig(nType);
        m_device.Disturb(BlockOf(kRead, nType), {.refusal = 1}, 1);
        EXPECT_EQ(SetAll(), 0U);
        EXPECT_EQ(m_device.GetConfig(nType), strBlock);
    }
}

TEST_F(NarrowAlarmsTest, SetsTheDevicesOwnAlarmsWideWhateverTheAnswer) {
    QVNET_ALARM_CFG_249_251 three{};
    FillHandler(three.stEntry[2].stuHandler);
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_249_251, three), 0U);
    EXPECT_EQ(m_device.GetConfig(250), MakeAlarm(true, 1, {}));
    EXPECT_EQ(m_device.CountRequests(BlockOf(kWrite, 256)), 0U);

    QVNET_ALARM_CFG_252 one{};
    FillHandler(one.stuHandler);
    one.stuHandler.byChannelA[4] = one.stuHandler.byAlarmOut[2] = 1;  // which the device hasn't
    one.stuHandler.stLink[16].dwType = 1;
    m_device.Disturb(kRead, {.nCopies = 0});
    ASSERT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_ALARM_252, -1, &one, sizeof(one), 30), 1);
    EXPECT_EQ(m_device.GetConfig(252), MakeAlarm(true, 1, {}));
}

TEST_F(WideAlarmsTest, TheSingleCommandsGetWhatAllHaveSet) {
    FillAll(m_all);
    ASSERT_EQ(SetAll(), 0U);
    const auto expectFilled = [](const auto& entry, int nSecondOutput = 1) {
        EXPECT_EQ(entry.dwSupportActions, 0x1FFFU);
        EXPECT_EQ(entry.stuHandler.dwActionMask, 0x1002U);
        EXPECT_EQ(entry.stuHandler.byChannelA[1], 1);
        EXPECT_EQ(entry.stuHandler.byAlarmOutEx[nSecondOutput], 1);
        EXPECT_EQ(entry.stuHandler.byAlarmOutEx[1 - nSecondOutput], 0);
        EXPECT_EQ(entry.stuHandler.dwParamA, 77U);
    };
    for (const uint32_t dwCommand : {57, 58, 60, 61}) {
        SCOPED_TRACE(dwCommand);
        QVNET_ALARM_CHANNEL_CFG entry;
        ASSERT_EQ(GetOne(dwCommand, entry, 1), 0U);
        EXPECT_EQ(entry.byValue0, 10);
        EXPECT_EQ(entry.byValue1, dwCommand == 60 ? 0 : 11);
        EXPECT_EQ(entry.stuSchedule.stSect[1][2].iEndMin, 12);
        expectFilled(entry);
    }
    QVNET_REGION_CHANNEL_CFG regions[4];
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_246, regions), 0U);
    EXPECT_EQ(regions[1].wLevel, 0x1234);
    EXPECT_EQ(regions[1].abyRegion[0][3], 1);
    expectFilled(regions[1]);
    QVNET_ALARM_CFG_249_251 three;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_249_251, three), 0U);
    expectFilled(three.stEntry[0], 0);
    EXPECT_EQ(three.stEntry[1].byValue1, 11);
    EXPECT_EQ(three.stEntry[2].byValue0, 13);
    EXPECT_EQ(three.stEntry[2].byValue1, 11);
    EXPECT_EQ(WordAt(m_device.GetConfig(256), 4), 11U);
    QVNET_ALARM_CFG_252 one;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_252, one), 0U);
    EXPECT_EQ(one.byEnable, 14);
    expectFilled(one);
}

TEST_F(NarrowAlarmsTest, EachSectionShowsItsOwnShare) {
    for (const int nType : {243, 244, 247})
        m_device.SetConfig(nType, std::string(4 * 256, '\xFF'));
    ASSERT_EQ(GetAll(), 0U);
    EXPECT_EQ(m_all.dwSize, 309868U);
    const auto shareOf = [](const QVNET_ALARM_ENTRY(&entries)[32]) {
        const QVNET_EVENT_HANDLER& handler = entries[3].stuHandler;
        const auto nEntries = std::ranges::count(entries, 0x1FFFU, &QVNET_ALARM_ENTRY::dwSupportActions);
        return std::tuple(nEntries, std::ranges::count(handler.byChannelB, 1), handler.dwParamH != 0);
    };
    EXPECT_EQ(shareOf(m_all.stAlarm243), std::tuple(32, 16, true));
    EXPECT_EQ(shareOf(m_all.stAlarm244), std::tuple(16, 32, false));
    EXPECT_EQ(shareOf(m_all.stAlarm247), std::tuple(4, 32, true));
    EXPECT_EQ(m_device.CountRequests({kRead, kSheets}), 5 * 4U);
}

// --- The form

TEST_F(ManyInputAlarmsTest, InputsAndChannelsHaveFormsOfTheirOwn) {
    m_device.SetConfig(246, std::string(384, '\0') + MakeAlarm(false, 34, {{1, 5}}) + std::string(14 * 384, '\0'));
    const std::string strInputs = m_device.GetConfig(244);
    ASSERT_EQ(GetAll(), 0U);
    EXPECT_EQ(m_all.stAlarm246[1].wLevel, 5);
    EXPECT_EQ(m_all.stAlarm246[1].stuHandler.dwParamA, 77U);
    EXPECT_EQ(m_all.stAlarm243[19].byValue1, static_cast<uint8_t>(m_device.GetConfig(243)[19 * 384]));
    EXPECT_TRUE(IsSheet(m_all.stAlarm243[19].stuSchedule, 2, 19));

    ++m_all.stAlarm244[19].stuHandler.dwChannelAParam;
    m_all.stAlarm244[19].stuSchedule = {};
    ASSERT_EQ(SetAll(), 0U);
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(244), strInputs, {19 * 384 + 12}));
    EXPECT_TRUE(IsSheet({}, 3, 19));

    QVNET_REGION_CHANNEL_CFG region{};  // 16 narrow records are as long as 12 wide ones
    EXPECT_EQ(GetOne(QVNET_CONFIG_ALARM_246, region, 1), kFailed);
}

TEST_F(NarrowAlarmsTest, AnAnswerOfBothFormsIsWhatTheCommandExpects) {
    m_device.SetConfig(247, MakeRecord(768, {{64, 1}, {96, 2}}));
    ASSERT_EQ(GetAll(), 0U);
    EXPECT_EQ(m_all.stAlarm247[1].byValue0, 1);
    QVNET_ALARM_CHANNEL_CFG entry;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_247, entry, 1), 0U);
    EXPECT_EQ(entry.byValue0, 2);

    // It has too few records for this.
    EXPECT_EQ(GetOne(QVNET_CONFIG_ALARM_247, entry, 2), kFailed);
    EXPECT_EQ(SetOne(QVNET_CONFIG_ALARM_247, entry, 1), kFailed);
    EXPECT_EQ(m_device.CountRequests(kWrite), 0U);
}

TEST_F(LargeAlarmsTest, ReachesAllInputsAndChannels) {
    std::vector<QVNET_ALARM_CHANNEL_CFG> entries(40);
    const size_t nSize = entries.size() * sizeof(entries[0]);
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_243, entries[0], 35), 0U);
    EXPECT_TRUE(IsSheet(entries[0].stuSchedule, 2, 35));
    EXPECT_EQ(SetOne(QVNET_CONFIG_ALARM_243, entries[0], 32), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(GetOne(QVNET_CONFIG_ALARM_243, entries[0], 36), QVNET_ERROR_PARAMETER);

    const std::string strBefore = m_device.GetConfig(248);
    ASSERT_EQ(Get(QVNET_CONFIG_ALARM_248, -1, entries.data(), nSize), 0U);
    entries[39].stuHandler.byAlarmOut[31] ^= 1;
    entries[39].stuSchedule = {};
    ASSERT_EQ(Set(QVNET_CONFIG_ALARM_248, -1, entries.data(), nSize), 0U);
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(248), strBefore, {39 * 380 + 23}));
    EXPECT_EQ(m_device.GetConfig(kSheets, CDeviceAlarms::SheetOf(6, 39)), MakeRecord(1180, {{0, 39}}));

    QVNET_ALARM_CFG_257 channels;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_258, channels), 0U);
    EXPECT_EQ(channels.dwCount, 16U);
}

// --- The grid

TEST_F(WideAlarmsTest, TheGridHasTheDevicesSize) {
    const std::string strFull(4 * 512, '\xFF');
    m_device.SetConfig(246, strFull);
    QVNET_REGION_CHANNEL_CFG regions[4];
    const auto gridWith = [&](const std::string& strInfo) {
        m_device.SetAnswer(0xA4, 14, strInfo);
        EXPECT_EQ(GetOne(QVNET_CONFIG_ALARM_246, regions), 0U);
        int nCells = 0;
        for (const auto& row : regions[3].abyRegion)
            nCells += static_cast<int>(std::ranges::count(row, 1));
        return std::vector<int>{regions[3].wRows, regions[3].wCols, nCells};
    };
    EXPECT_THAT(gridWith(MakeRecord(16, {{0, 1}, {1, 22}, {2, 0x10001}})), testing::ElementsAre(32, 22, 32 * 22));
    EXPECT_THAT(gridWith(MakeRecord(16, {{0, 2}, {1, 22}, {2, 18}})), testing::ElementsAre(12, 16, 12 * 16));
    EXPECT_THAT(gridWith(MakeRecord(20, {{0, 1}, {1, 22}, {2, 18}})), testing::ElementsAre(12, 16, 12 * 16));
    EXPECT_EQ(m_device.CountRequests({0xA4, 14}), 3U);

    regions[3].abyRegion[11][15] = 0;
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_246, regions[3], 3), 0U);
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(246), strFull, {3 * 512 + 8 + 11 * 4 + 1}));
    EXPECT_EQ(m_device.CountRequests({kWrite, kSheets}), 1U);
}

// --- Failures and rights

TEST_F(WideAlarmsTest, ARefusalInTheMiddleFailsTheCall) {
    std::vector<QVNET_ALARM_CFG_245> entries(8);
    const size_t nSize = entries.size() * sizeof(entries[0]);
    const auto refusing = [&](const CAsked& asked, auto call) {
        m_device.Disturb(asked, {.refusal = 1}, 1);
        m_device.ForgetRequests();
        return call();
    };
    for (const int nCommand : {kRead, kWrite}) {
        const auto all = [&] { return nCommand == kRead ? GetAll() : SetAll(); };
        const auto eight = [&] {
            return nCommand == kRead ? Get(52, -1, entries.data(), nSize) : Set(52, -1, entries.data(), nSize);
        };
        for (const CAsked& asked : {BlockOf(nCommand, 244), SheetOf(nCommand, 4, 1), BlockOf(nCommand, 249)}) {
            EXPECT_EQ(refusing(asked, all), kFailed);
            EXPECT_EQ(m_device.CountRequests(BlockOf(nCommand, 250)), 0U);
        }
        EXPECT_EQ(refusing(BlockOf(nCommand, 256), all), nCommand == kRead ? 0 : kFailed);
        EXPECT_EQ(refusing(BlockOf(nCommand, 245), eight), kFailed);
        EXPECT_EQ(refusing(SheetOf(nCommand, 11, 3), eight), kFailed);
    }
}

TEST_F(WideAlarmsTest, SomeWritesHaveWaitsOfTheirOwn) {
    const QVNET_ALARM_CHANNEL_CFG entry{};
    const auto start = std::chrono::steady_clock::now();
    for (const CAsked& asked : {SheetOf(kWrite, 6), BlockOf(kWrite, 248)}) {
        m_device.Disturb(asked, {.nCopies = 0});
        EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_ALARM_248, 0, &entry, sizeof(entry), 60000), 0);
        EXPECT_EQ(QVNET_GetLastError(), kFailed);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, 60s);
    m_device.StopDisturbing();
    m_device.Disturb(SheetOf(kWrite, 6), {.delay = 1200ms});
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_ALARM_248, 0, &entry, sizeof(entry), 500), 1);
}

TEST_F(WideAlarmsTest, SendsNothingWithoutTheRight) {
    const auto device = CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(m_lLoginID);
    const auto typesWithout = [&](size_t nRight) {
        auto rights = device->GetRights();
        rights.fill(1);
        rights[nRight] = 0;
        device->SetRights(rights);
        m_device.ForgetRequests();
        EXPECT_EQ(GetAll(), 0U);
        EXPECT_EQ(SetAll(), 0U);
        std::vector<int> types;  // in the order in which they are written
        for (const CDeviceRequest& request : m_device.GetRequests({kWrite, 0x7C}))
            types.push_back(242 + request.Get8(24));
        EXPECT_EQ(m_device.CountRequests({kRead, 0x7C}), 2 * types.size());
        return types;
    };
    EXPECT_THAT(typesWithout(72), testing::ElementsAre(243, 244, 251, 249, 250, 256, 252));
    EXPECT_THAT(typesWithout(71), testing::ElementsAre(246, 248, 247, 251, 249, 250, 256, 252));
    m_device.ForgetRequests();
    for (uint32_t dwCommand = 57; dwCommand <= 61; ++dwCommand) {
        EXPECT_EQ(GetOne(dwCommand, m_all), kFailed);
        EXPECT_EQ(SetOne(dwCommand, m_all), kFailed);
    }
    EXPECT_EQ(m_device.CountRequests(kRead) + m_device.CountRequests(kWrite), 0U);

    device->SetInfo(kInfoAlarmInputs, 0);
    device->SetInfo(kInfoChannelCount, 0);
    EXPECT_THAT(typesWithout(0), testing::ElementsAre(246, 248, 247, 251, 249, 250, 256, 252));
    EXPECT_EQ(GetOne(QVNET_CONFIG_ALARM_243, m_all), kFailed);
}

// --- Older devices

TEST_F(OldAlarmsTest, InputsHaveABlockAndSwitches) {
    const std::string strZeros(56, '\0');
    const std::string strRecord =
        MakeRecord(56, {{2, 0x8001}, {3, 0x80000002}, {4, 300}, {5, 0x010605}, {10, 3}, {11, 3}, {13, 0x010001}});
    m_device.SetConfig(7, strZeros + strZeros + strZeros + strZeros);
    QVNET_ALARM_CHANNEL_CFG entry{};
    entry.byValue0 = 5;
    entry.byValue1 = 2;
    entry.dwSupportActions = 0xFB;
    entry.stuHandler.dwActionMask = 0x73;
    entry.stuHandler.byAlarmOut[0] = entry.stuHandler.byAlarmOut[15] = entry.stuHandler.byAlarmOut[16] = 1;
    entry.stuHandler.byChannelA[1] = entry.stuHandler.byChannelA[31] = 1;
    entry.stuHandler.dwAlarmOutParam = 300;
    entry.stuHandler.dwChannelAParam = 6;
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_243, entry, 2), 0U);
    EXPECT_EQ(m_device.WaitFor(kWrite).GetBody(), strZeros + strZeros + strRecord);
    EXPECT_EQ(m_device.WaitFor({0x23, 2}).GetHeader(12, 5), std::string("\0\1\1\1\2", 5));

    QVNET_ALARM_CHANNEL_CFG read[4];
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_243, read), 0U);
    entry.byValue1 = 1;
    entry.stuHandler.byAlarmOut[16] = entry.stuHandler.byChannelA[31] = 0;
    EXPECT_EQ(std::memcmp(&read[2], &entry, sizeof(entry)), 0);
    EXPECT_EQ(read[0].byValue1, 0);

    // Only a set needs the switches.
    m_device.Disturb(0x23, {.refusal = 1});
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_243, entry, 0), 0U);
    EXPECT_EQ(entry.byValue1, 1);
    EXPECT_EQ(SetOne(QVNET_CONFIG_ALARM_243, entry, 0), kFailed);
}

TEST_F(OldAlarmsTest, ThreeAlarmsShareTheBlockOfChannels) {
    m_device.SetConfig(6, std::string(4 * 112, '\0'));
    m_device.SetAnswer(0xA4, 14, MakeRecord(16, {{0, 1}, {1, 22}, {2, 40}}));
    QVNET_REGION_CHANNEL_CFG region;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_246, region, 1), 0U);
    EXPECT_EQ(std::tuple(region.byEnable, region.wRows, region.dwSupportActions), std::tuple(1, 18, 0x4BU));
    region.wLevel = 0x106;
    region.wRows = 32;
    region.abyRegion[0][0] = region.abyRegion[17][21] = region.abyRegion[18][0] = 1;
    region.stuHandler.dwActionMask = 0x08;
    region.stuHandler.byChannelA[3] = region.stuHandler.byAlarmOut[1] = 1;
    region.stuHandler.dwAlarmOutParam = 300;
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_246, region, 1), 0U);

    QVNET_ALARM_CHANNEL_CFG entry;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_247, entry, 1), 0U);
    EXPECT_EQ(std::tuple(entry.byValue0, entry.dwSupportActions, entry.stuHandler.dwActionMask),
              std::tuple(1, 0x68U, 0x48U));
    entry.stuHandler.dwActionMask |= 0x20;
    entry.stuHandler.byAlarmOut[0] = entry.stuHandler.byAlarmOut[15] = 1;
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_247, entry, 1), 0U);
    EXPECT_EQ(WordAt(m_device.GetConfig(6), 112 + 104), 0x000100U);
    entry.stuHandler.dwActionMask |= 0x01;
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_248, entry, 1), 0U);

    const std::string strRecord = MakeRecord(
        112,
        {{2, 8}, {3, 2}, {4, 300}, {5, 1}, {22, 1 << 21}, {23, 0x8001}, {24, 1}, {25, 0x01000006}, {26, 0x010101}});
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(6), std::string(112, '\0') + strRecord + std::string(14 * 112, '\0'), {}));
    EXPECT_EQ(m_device.CountRequests({kWrite, kSheets}), 0U);
}

// --- The alarms outside the large structure

TEST_F(NarrowAlarmsTest, ChangesAsManyChannelsAsAreCounted) {
    const std::string strBefore = m_device.GetConfig(258);
    QVNET_ALARM_CFG_257 config;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_258, config), 0U);
    EXPECT_EQ(config.dwCount, 4U);
    EXPECT_TRUE(IsSheet(config.stEntry[3].stuSchedule, 15, 3));
    config.dwCount = 0;
    EXPECT_EQ(SetOne(QVNET_CONFIG_ALARM_258, config), kFailed);
    EXPECT_EQ(m_device.CountRequests(kWrite), 0U);

    config.dwCount = 2;
    config.stEntry[1].dwEnable ^= 0x01000000;
    config.stEntry[2] = {};
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_258, config), 0U);
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(258), strBefore, {383}));
    EXPECT_EQ(m_device.CountRequests(SheetOf(kWrite, 15)), 2U);
    config.dwCount = UINT32_MAX;
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_258, config), 0U);
    EXPECT_EQ(m_device.CountRequests(SheetOf(kWrite, 15)), 2U + 4);

    m_device.SetConfig(258, MakePattern(5700));
    EXPECT_EQ(GetOne(QVNET_CONFIG_ALARM_258, config), kFailed);
}

TEST_F(NarrowAlarmsTest, AnEntryHasEightHandlers) {
    m_device.SetConfig(245, std::string(3112, '\0'), 7);
    QVNET_ALARM_CFG_245 entry;
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_245, entry, 7), 0U);
    EXPECT_EQ(std::ranges::count(entry.byValues, 0xFF), 32);
    EXPECT_EQ(std::ranges::count(entry.stHandler, 0x1FFFU, &QVNET_ALARM_ACTIONS::dwSupportActions), 8);
    EXPECT_EQ(std::tuple(entry.dwValuesCount, entry.dwHandlerCount), std::tuple(8U, 8U));
    EXPECT_TRUE(IsSheet(entry.stuSchedule, 11, 7));

    entry.dwValue1 = 1;
    entry.dwValue2 = 2;
    entry.byValues[28] = 3;
    FillHandler(entry.stHandler[7].stuHandler);
    entry.stHandler[7].stuHandler.dwParamF = 4;  // doesn't travel
    entry.stuSchedule = {};
    ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_245, entry, 7), 0U);
    const std::string strHead = MakeRecord(40 + 7 * 384, {{0, 1}, {1, 2}, {9, 3}});
    EXPECT_TRUE(DiffersAt(m_device.GetConfig(245, 7), strHead + MakeAlarm(true, 2, {}), {}));
    EXPECT_EQ(m_device.GetConfig(kSheets, CDeviceAlarms::SheetOf(11, 7)), MakeRecord(1180, {{0, 7}}));
}

TEST_F(NarrowAlarmsTest, SourcesHaveTheFormOfTheAnswer) {
    QVNET_ALARM_CFG_259 one{};
    one.dwEnable = 0x100;
    FillHandler(one.stuHandler);
    QVNET_ALARM_CFG_260 many{};
    many.dwEnable[1] = many.dwEnable[2] = 0x100;
    many.stEntry[1].stuHandler = one.stuHandler;
    for (const bool bWide : {false, true}) {
        const std::string strRecord = MakeAlarm(bWide, 1, {{0, 0x100}});
        const std::string strZeros(strRecord.size(), '\0');
        m_device.SetConfig(259, strZeros);
        m_device.SetConfig(260, strZeros + strZeros);
        ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_259, one), 0U);
        ASSERT_EQ(SetOne(QVNET_CONFIG_ALARM_260, many), 0U);
        EXPECT_EQ(m_device.GetConfig(259), strRecord);
        EXPECT_EQ(m_device.GetConfig(260), strZeros + strRecord);
    }
    m_device.SetConfig(260, "");
    ASSERT_EQ(GetOne(QVNET_CONFIG_ALARM_260, many), 0U);
    EXPECT_EQ(many.stEntry[0].dwSupportActions, 0U);
    m_device.Disturb(kRead, {.bodySize = 1000});
    EXPECT_EQ(SetOne(QVNET_CONFIG_ALARM_259, one), kFailed);
    EXPECT_EQ(SetOne(QVNET_CONFIG_ALARM_260, many), kFailed);
}

// One that is only slow at the login tells them later. Both have other alarms too.
TEST_F(WideAlarmsTest, TellASlowDeviceFromOneThatNeverTellsItsInputs) {
    for (const bool bSlow : {true, false}) {
        m_device.Disturb({0xA4, 1}, {.nCopies = 0}, bSlow ? 2 : INT32_MAX);
        const int32_t lLoginID = LogIn(m_device);
        m_device.ForgetRequests();
        uint32_t nReturned = 0;
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(QVNET_GetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, &m_all, sizeof(m_all), &nReturned, 2000),
                      1);
        }
        EXPECT_EQ(QVNET_SetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, &m_all, sizeof(m_all), 2000), 1);
        EXPECT_EQ(m_device.CountRequests({0xA4, 1}), bSlow ? 1U : 2U);
        EXPECT_EQ(m_device.CountRequests(BlockOf(kWrite, 243)), bSlow ? 1U : 0U);
        EXPECT_EQ(m_device.CountRequests(BlockOf(kWrite, 252)), 1U);
    }
}

// It refuses to tell them while it starts.
TEST_F(WideAlarmsTest, InputsAndOutputsThatTheLoginHasNotLearntAreKeptAndSet) {
    m_device.On({0xA4, 1}, [](const CDeviceRequest&) { return CDeviceFrame(0xB4).Set8(8, 1).Set8(16, 1); });
    const int32_t lLoginID = LogIn(m_device);
    const auto pAlarm = std::make_unique<QVNET_ALARM_CHANNEL_CFG>();
    uint32_t nReturned = 0;
    const auto get = [&](uint32_t nCommand) {
        return QVNET_GetDevConfig(lLoginID, nCommand, 0, pAlarm.get(), sizeof(*pAlarm), &nReturned, 2000);
    };
    ASSERT_EQ(QVNET_GetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, &m_all, sizeof(m_all), &nReturned, 2000), 1);
    ASSERT_EQ(get(QVNET_CONFIG_ALARM_247), 1);
    uint8_t& nOutput = pAlarm->stuHandler.byAlarmOut[1];
    const uint8_t nOther = nOutput == 0 ? 1 : 0;
    nOutput = nOther;
    EXPECT_EQ(QVNET_SetDevConfig(lLoginID, QVNET_CONFIG_ALARM_247, 0, pAlarm.get(), sizeof(*pAlarm), 2000), 1);
    ASSERT_EQ(get(QVNET_CONFIG_ALARM_247), 1);
    EXPECT_EQ(nOutput, nOther);

    m_device.On({0xA4, 1}, nullptr);
    EXPECT_EQ(get(QVNET_CONFIG_ALARM_243), 1);
    EXPECT_EQ(QVNET_SetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, &m_all, sizeof(m_all), 2000), 1);
    EXPECT_EQ(m_device.CountRequests(BlockOf(kWrite, 243)), 0U);

    m_all = {};  // which is to clear them
    EXPECT_EQ(QVNET_SetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, &m_all, sizeof(m_all), 2000), 1);
    EXPECT_EQ(m_device.CountRequests(BlockOf(kWrite, 243)), 1U);
}

// It takes longer for them than the callers wait for each answer, and answers nothing else meanwhile.
TEST_F(WideAlarmsTest, ADeviceThatIsAlwaysSlowWithItsInputsTellsThem) {
    m_device.On({0xA4, 1}, [this](const CDeviceRequest& request) {
        std::this_thread::sleep_for(1200ms);
        return m_device.AnswerItself(request);
    });
    const int32_t lLoginID = LogIn(m_device);
    uint32_t nReturned = 0;
    EXPECT_EQ(QVNET_GetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, &m_all, sizeof(m_all), &nReturned, 500), 1);
    EXPECT_NE(m_all.stAlarm243[0].dwSupportActions, 0U);
}

TEST_F(WideAlarmsTest, ASlowDeviceTellsItsInputsToAllThreads) {
    m_device.Disturb({0xA4, 1}, {.delay = 2500ms});
    const int32_t lLoginID = LogIn(m_device);
    std::vector<std::thread> threads;
    std::atomic<int> nShown = 0;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([&] {
            const auto pAll = std::make_unique<QVNET_ALARM_CFG>();
            uint32_t nReturned = 0;
            QVNET_GetDevConfig(lLoginID, QVNET_CONFIG_ALARMS, -1, pAll.get(), sizeof(*pAll), &nReturned, 3000);
            nShown += pAll->stAlarm243[0].dwSupportActions != 0 ? 1 : 0;
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(nShown, 8);
}

TEST_F(NarrowAlarmsTest, PassesABlockToTheChannelThatItNames) {
    std::string strBlock = MakePattern(2772);
    m_device.SetConfig(45, strBlock, 1);
    QVNET_CFG_45 config;
    EXPECT_EQ(GetOne(QVNET_CONFIG_73, config, 2), kFailed);
    EXPECT_EQ(config.dwSize, 2772U);
    ASSERT_EQ(GetOne(QVNET_CONFIG_73, config, 1), 0U);
    config.dwChannel = 3;
    ASSERT_EQ(SetOne(QVNET_CONFIG_73, config, 1), 0U);
    EXPECT_EQ(m_device.GetConfig(45, 3), strBlock.replace(40, 4, MakeRecord(4, {{0, 3}})));

    EXPECT_EQ(Set(QVNET_CONFIG_73, 1, &m_all, 2773), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_73, 1, &config, sizeof(config), 0x80000000), 0);
    m_device.Disturb(kWrite, {.refusal = 1});
    EXPECT_EQ(SetOne(QVNET_CONFIG_73, config, 1), QVNET_ERROR_SET_GENERAL);
}

}  // namespace
