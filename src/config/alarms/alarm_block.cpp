#include "config/alarms/alarm_block.h"

#include <algorithm>
#include <utility>

#include "config/alarms/old_alarms.h"
#include "config/blocks/block_exchange.h"

static_assert(sizeof(QVNET_ALARM_ENTRY) == 1696);
static_assert(sizeof(QVNET_REGION_ALARM_ENTRY) == 2724);
static_assert(offsetof(QVNET_REGION_ALARM_ENTRY, stuSchedule) == 1032);
static_assert(sizeof(QVNET_ALARM_SECTION_252) == 520);

// The structures of a type begin alike, so that one table serves them.
static_assert(offsetof(QVNET_ALARM_CHANNEL_CFG, byValue0) == offsetof(QVNET_ALARM_ENTRY, byValue0));
static_assert(offsetof(QVNET_ALARM_CHANNEL_CFG, byValue1) == offsetof(QVNET_ALARM_ENTRY, byValue1));
static_assert(offsetof(QVNET_REGION_CHANNEL_CFG, byEnable) == offsetof(QVNET_REGION_ALARM_ENTRY, byEnable));
static_assert(offsetof(QVNET_REGION_CHANNEL_CFG, wLevel) == offsetof(QVNET_REGION_ALARM_ENTRY, wLevel));
static_assert(offsetof(QVNET_ALARM_CFG_252, byEnable) == offsetof(QVNET_ALARM_SECTION_252, byEnable));
static_assert(offsetof(QVNET_ALARM_CFG_257_ENTRY, dwEnable) == offsetof(QVNET_ALARM_CFG_259, dwEnable));

namespace {

BLOCK_TABLE(InputWords, QVNET_ALARM_ENTRY, 8) = {AT(0, byValue1).U32(), AT(4, byValue0).U32()};
BLOCK_TABLE(OneValue, QVNET_ALARM_ENTRY, 4) = {AT(0, byValue0).U32()};
BLOCK_TABLE(TwoValues, QVNET_ALARM_ENTRY, 8) = {AT(0, byValue0).U32(), AT(4, byValue1).U32()};
BLOCK_TABLE(RegionWords, QVNET_REGION_ALARM_ENTRY, 136) = {AT(0, byEnable).U32(), AT(4, wLevel).U32()};  // and the grid
BLOCK_TABLE(EnableByte, QVNET_ALARM_SECTION_252, 4) = {AT(0, byEnable).U32()};
BLOCK_TABLE(EnableWord, QVNET_ALARM_CFG_259, 4) = {AT(0, dwEnable)};

using enum CAlarmType::EHandler;

}  // namespace

// clang-format off
constexpr CAlarmType
    kAlarm243{243, kBlock<InputWords>,  kInfoAlarmInputs,  kAlarm243Sheets, kParamH,                &kOldAlarm243},
    kAlarm244{244, kBlock<InputWords>,  kInfoAlarmInputs,  kAlarm244Sheets, kAllChannels},
    kAlarm246{246, kBlock<RegionWords>, kInfoChannelCount, kAlarm246Sheets, kParamH | kAllChannels, &kOldAlarm246},
    kAlarm247{247, kBlock<TwoValues>,   kInfoChannelCount, kAlarm247Sheets, kParamH | kAllChannels, &kOldAlarm247},
    kAlarm248{248, kBlock<OneValue>,    kInfoChannelCount, kAlarm248Sheets, kParamH | kAllChannels, &kOldAlarm248},
    kAlarm249{249, kBlock<OneValue>,    {},                {},              kParamH | kMirroredOutputs},
    kAlarm250{250, kBlock<OneValue>,    {},                {},              kParamH},
    kAlarm251{251, kBlock<TwoValues>,   {},                {},              kParamH},
    kAlarm252{252, kBlock<EnableByte>,  {},                {},              kParamH},
    kAlarm257{257, kBlock<EnableWord>,  kInfoChannelCount, kAlarm257Sheets},
    kAlarm258{258, kBlock<EnableWord>,  kInfoChannelCount, kAlarm258Sheets},
    kAlarm259{259, kBlock<EnableWord>,  {},                {},              kParamH},
    kAlarm260{260, kBlock<EnableWord>,  {},                {},              kParamH};
// clang-format on

CHandlerScope ScopeOfDevice(const CConfigCall& call) {
    return {.nChannels = call.device->GetInfo(kInfoChannelCount),
            .nOutputs = call.device->GetInfo(kInfoAlarmOutputs),
            .nLinks = 16};
}

CAlarmBlock::CAlarmBlock(const CConfigCall& call, const CAlarmType& type, EForms eForms)
    : m_call(call), m_type(type), m_eForms(eForms), m_bWide(eForms == kWideOnly || IsLargeDevice()) {}

bool CAlarmBlock::IsLargeDevice() const {
    const CSDKDeviceInfo& device = *m_call.device;
    return device.GetInfo(kInfoAnswerByte2) == 1 || device.GetInfo(kInfoChannelCount) > kNarrowRecords ||
           (m_type.IsOfInputs() && m_type.CountOn(m_call) > kNarrowRecords);
}

// Nothing in an answer tells its form, and many lengths are whole records of both.
bool CAlarmBlock::IsWideAnswer(size_t nBytes) const {
    const size_t nWide = m_type.GetRecordSize(true);
    const size_t nNarrow = m_type.GetRecordSize(false);
    if (nBytes % nWide != 0 || nBytes % nNarrow != 0) return nBytes % nWide == 0;
    if (IsLargeDevice()) return true;
    const auto isUsual = [&](size_t nRecord) {
        return nBytes == nRecord * kNarrowRecords || nBytes == nRecord * m_type.CountOn(m_call);
    };
    return isUsual(nWide) != isUsual(nNarrow) ? isUsual(nWide) : m_eForms == kWideOnly;
}

bool CAlarmBlock::Query(const CBlockLength& length) {
    std::vector<uint8_t> answer;
    if (m_call.QueryBlock({m_type.nType}, length, answer) != kSuccess) return false;
    const bool bWide = IsWideAnswer(answer.size());
    if (answer.size() % m_type.GetRecordSize(bWide) != 0 || (!bWide && m_eForms == kWideOnly)) return false;
    m_bWide = bWide;
    m_bytes = std::move(answer);
    return true;
}

uint32_t CAlarmBlock::Setup(uint32_t nWaitMs) const {
    return FailureAs(m_call.Waiting(nWaitMs).SetupBlock({m_type.nType}, m_bytes), QVNET_ERROR_FAILED);
}

void CAlarmBlock::FillUp(size_t nRecords) {
    m_bytes.resize(std::max(m_bytes.size(), nRecords * m_type.GetRecordSize(m_bWide)));
}
