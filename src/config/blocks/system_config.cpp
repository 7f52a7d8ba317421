#include "config/blocks/system_config.h"

#include "config/blocks/block_exchange.h"
#include "config/tables/text_table.h"
#include "device/requests/control_requests.h"
#include "device/requests/device_requests.h"
#include "runtime/text.h"

static_assert(offsetof(QVNET_GENERAL_CFG, szIdentText) == 476);
static_assert(offsetof(QVNET_GENERAL_CFG, byAlarmInCount) == 562);
static_assert(offsetof(QVNET_GENERAL_CFG, wSetting8) == 584);

namespace {

// --- General settings

constexpr int32_t kAttributesInfo = 1;

uint32_t ToBuildDate(uint32_t nYearMonthDay) {
    return nYearMonthDay << 16 | __builtin_bswap16(static_cast<uint16_t>(nYearMonthDay >> 16));
}
uint32_t FirstThreeReversed(uint32_t nBytes) {
    return __builtin_bswap32(nBytes) >> 8;
}

BLOCK_TABLE(Attributes, QVNET_GENERAL_CFG, 32) = {
    AT(2, byAttr2),
    AT(3, byAttr3),
    AT(4, byAlarmInCount),
    AT(5, byAlarmOutCount),
    AT(6, byAttr6),
    AT(7, byAttr7),
    AT(8, byAttr8),
    AT(9, byAttr9),
    AT(10, byAttr10),
    AT(11, byAttr11),
    AT(12, dwBuildDate).By<ToBuildDate, nullptr>(),
    AT(18, dwAttr18),
    AT(22, dwAttr22).By<FirstThreeReversed, nullptr>(),
};

constexpr CBlockExchange kGeneral{
    .place = {0}, .length = {22}, .nWrongLength = QVNET_ERROR_SET_GENERAL, .nNotWritten = QVNET_ERROR_SET_GENERAL};
BLOCK_TABLE(General, QVNET_GENERAL_CFG, 22) = {
    AT(8, wSetting8),    AT(10, bySetting10), AT(11, bySetting11), AT(12, bySetting12), AT(13, bySetting13),
    AT(15, bySetting15), AT(16, bySetting16), AT(17, bySetting17), AT(18, bySetting18), AT(19, wSetting19).U8(),
};

BLOCK_TABLE(Capacity0, QVNET_GENERAL_CFG, 8) = {AT(0, dwDspCapA), AT(4, dwDspCapB)};
BLOCK_TABLE(Capacity1, QVNET_GENERAL_CFG, 260) = {AT(0, dwDspCap1), AT(4, byDspCap1Data)};

constexpr CBlockExchange kType16{.place = {16}, .length = {388}};
BLOCK_TABLE(Type16, QVNET_GENERAL_CFG, 388) = {AT(0, byConfig16)};

bool ReadCapacity(const CConfigCall& call, uint8_t nKind, QVNET_GENERAL_CFG& config,
                  CBlockTable<QVNET_GENERAL_CFG> table) {
    std::vector<uint8_t> answer;
    return QueryDSPCapacity(call.nLoginID, nKind, 0, {answer, table.nSize}, call.nWaitMs) == kSuccess &&
           ReadBlock(answer, config, table);
}

// The first two numbers of a version such as "4.2.1.100"; 0 for one without a dot.
uint32_t ParseGeneralCfgText(std::string_view strVersion) {
    constexpr size_t kCounted = 32;
    const std::vector<std::string> numbers = SplitText(strVersion.substr(0, kCounted), ".");
    if (numbers.size() < 2) return 0;
    return static_cast<uint32_t>(TextToInt(numbers[0])) << 16 | static_cast<uint32_t>(TextToInt(numbers[1]));
}

// --- Transfer policy

constexpr CBlockPlace kPolicyBlock{133};
constexpr CWords kPolicies[] = {"ImgQlty-First", "Fluency-First", "Auto"};

TEXT_TABLE(Policy, QVNET_TRANSFER_POLICY, "::") = {
    AT(0, dwEnable).Flag().Whole(),
    AT(1, dwPolicy).Words(kPolicies).Whole(),
};

}  // namespace

uint32_t GetGeneralCfg(const CConfigCall& call, QVNET_GENERAL_CFG& config) {
    std::vector<uint8_t> answer;
    if (QueryDevSystemInfo(call.nLoginID, kAttributesInfo, {answer, Attributes::kSize}, call.nWaitMs) != kSuccess ||
        !ReadBlock(answer, config, kBlock<Attributes>)) {
        return QVNET_ERROR_GET_ATTRIBUTES;
    }
    if (kGeneral.Get(call, config, kBlock<General>) != kSuccess) return QVNET_ERROR_GET_GENERAL;
    if (!ReadCapacity(call, 0, config, kBlock<Capacity0>)) return QVNET_ERROR_GET_DSP_CAPACITY;
    // Not all devices have these two.
    if (!ReadCapacity(call, 1, config, kBlock<Capacity1>)) config.dwDspCap1 = 1;
    kType16.Get(call, config, kBlock<Type16>);

    config.dwSoftwareVersion = ParseGeneralCfgText(call.device->GetInfo(kInfoSoftwareVersion));
    config.byDeviceType = static_cast<uint8_t>(call.device->GetInfo(kInfoDeviceType));
    SafeStrCopy(config.szIdentText, call.device->GetInfo(kInfoSerialNumber));
    SafeStrCopy(config.szModel, call.device->GetInfo(kInfoTypeName));
    config.dwFlags = 0b11;
    config.byFixed559 = config.byFixed560 = config.byFixed561 = config.byFixed569 = 1;
    return kSuccess;
}

uint32_t SetGeneralCfg(const CConfigCall& call, const QVNET_GENERAL_CFG& config) {
    return kGeneral.Set(call, config, kBlock<General>);
}

uint32_t GetDevTimeCfg(const CConfigCall& call, QVNET_TIME& config) {
    CDateTime time;
    const uint32_t nResult = TimeManageRequest(call.nLoginID, true, time, call.nWaitMs);
    config = {time.nYear, time.nMonth, time.nDay, time.nHour, time.nMinute, time.nSecond};
    return nResult;
}

uint32_t SetDevTimeCfg(const CConfigCall& call, const QVNET_TIME& config) {
    CDateTime time{config.dwYear, config.dwMonth, config.dwDay, config.dwHour, config.dwMinute, config.dwSecond};
    return TimeManageRequest(call.nLoginID, false, time, call.nWaitMs);
}

uint32_t GetTransferPolicyCfg(const CConfigCall& call, QVNET_TRANSFER_POLICY& config) {
    const CTextBlock block = call.QueryText(kPolicyBlock, 500);
    if (!block.bAnswered) return QVNET_ERROR_FAILED;
    if (block.strText.find("::") == std::string::npos) return kSuccess;
    return ReadText(block.strText, config, kText<Policy>.Untrimmed()) ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t SetTransferPolicyCfg(const CConfigCall& call, const QVNET_TRANSFER_POLICY& config) {
    std::string strText;
    return WriteText(strText, config, kText<Policy>) ? call.SetupBlock(kPolicyBlock, strText) : QVNET_ERROR_FAILED;
}
