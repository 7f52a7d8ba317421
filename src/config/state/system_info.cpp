#include "config/state/system_info.h"

#include <iterator>

#include "config/abilities.h"
#include "config/dev_config_converter.h"
#include "config/state/alarm_io.h"
#include "config/tables/text_table.h"
#include "qvnet/alarm_io.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_SDK_INFO_289) == 48);
static_assert(sizeof(QVNET_PARTITION_ABILITY) == 40);
static_assert(sizeof(QVNET_RESOLUTION_ABILITY) == 6276);

namespace {

// Without any abilities nothing is filled, and that is no failure.
uint32_t QueryAbilityList(const CDeviceQuery& query) {
    std::string strList;
    const uint32_t nResult = query.AskText(26, strList);
    if (nResult != kSuccess || strList.empty()) return nResult;
    CAbilities abilities;
    if (!ParseAbilities(strList, abilities)) return QVNET_ERROR_FAILED;
    query.Put(abilities);
    return kSuccess;
}

// --- From the answer to the login

uint32_t GetAnswerFlag(const CDeviceQuery& query) {
    query.Put(query.device->GetInfo(kInfoAnswerFlag31) & 0xFF);
    return kSuccess;
}
uint32_t GetAnswerByte1(const CDeviceQuery& query) {
    query.Put(std::array{query.device->GetInfo(kInfoAnswerByte1), 0U, 0U});
    return kSuccess;
}
uint32_t GetAnswerByte20(const CDeviceQuery& query) {
    query.Put(query.device->GetInfo(kInfoAnswerByte20) & 0xFF);
    return kSuccess;
}

// --- From texts

TEXT_TABLE(SdkInfo, QVNET_SDK_INFO_289, "::") = {
    AT(0, bEnable),
    AT(1, dwValue1),
    AT(2, dwValue2),
    AT(3, dwValue3),
};

// An empty answer fills nothing, either, but the structure is cleared in any case.
uint32_t QuerySdkInfo(const CDeviceQuery& query) {
    QVNET_SDK_INFO_289 info{};
    std::ranges::fill(query.buffer.first(sizeof(info)), uint8_t{0});
    std::string strText;
    const uint32_t nResult = query.AskText(27, strText);
    if (nResult != kSuccess || strText.empty()) return nResult;
    ReadText(strText, info, kText<SdkInfo>);
    info.bEnable = info.bEnable == 1;
    query.Put(info);
    return kSuccess;
}

uint32_t QueryAlarmOutputs(const CDeviceQuery& query) {
    uint32_t nCount = 0;
    if (QueryIOControlState(query.nLoginID, QVNET_IO_ALARM_OUTPUT, nullptr, 0, &nCount, query.nWaitMs) != kSuccess) {
        return QVNET_ERROR_FAILED;
    }
    query.Put(nCount);
    return kSuccess;
}

// --- Resolutions: lines such as "MainResolution:3&1", the number of a resolution and what the channel can do in it

void ReadResolutions(std::string_view strText, std::string_view strKey, std::span<uint8_t> abilities) {
    constexpr int32_t kResolutions = 58;
    char szValue[64];
    for (;;) {
        const size_t nNext = FindKeyValue(strText, strKey, "\r\n", szValue, sizeof(szValue));
        if (nNext == std::string_view::npos) return;
        strText.remove_prefix(nNext);
        const std::vector<std::string> fields = SplitText(szValue, "&");
        const int32_t nResolution = fields.size() < 2 ? -1 : TextToInt(fields[0]);
        if (nResolution < 0 || nResolution >= kResolutions) continue;
        abilities[static_cast<size_t>(nResolution)] = static_cast<uint8_t>(TextToInt(fields[1]));
    }
}

uint32_t QueryResolutions(const CDeviceQuery& query, QVNET_RESOLUTION_ABILITY& ability) {
    constexpr uint8_t kResolutionsOfChannel = 2;
    constexpr size_t kExtraStream = 32;
    ability.dwChannelNum = std::min<uint32_t>(query.device->GetInfo(kInfoChannelCount), std::size(ability.stChannel));
    for (uint8_t i = 0; i < ability.dwChannelNum; ++i) {
        std::string strText;
        const uint32_t nResult = QueryDSPCapacity(query.nLoginID, kResolutionsOfChannel, static_cast<uint8_t>(i + 1),
                                                  strText, query.nWaitMs);
        if (nResult != kSuccess || strText.empty()) return QVNET_ERROR_FAILED;
        const std::span<uint8_t> abilities(ability.stChannel[i].byAbility);
        ReadResolutions(strText, "MainResolution:", abilities);
        ReadResolutions(strText, "ExtraResolution_1:", abilities.subspan(kExtraStream));
    }
    return ability.dwChannelNum > 0 ? kSuccess : QVNET_ERROR_FAILED;
}

// The parameters of media streams, for which devices have no question.
uint32_t QueryStreamMediaParam(const CDeviceQuery&) {
    return QVNET_ERROR_NO_STREAM_PARAMETERS;
}

constexpr CDeviceQueryType kInfos[] = {
    {17, 4, AskInfo<17>},
    {18, 4, AskInfo<18>},
    {26, sizeof(CAbilities), QueryAbilityList},
    {256, 4, GetAnswerFlag},
    {257, 12, GetAnswerByte1},
    {258, 4, GetAnswerByte20},
    {289, sizeof(QVNET_SDK_INFO_289), QuerySdkInfo},
    {305, 4, QueryAlarmOutputs},
    Fills<QueryPartitions>(321),
    Fills<QueryResolutions>(337),
    {353, 20, QueryStreamMediaParam},
};

}  // namespace

uint32_t QueryPartitions(const CDeviceQuery& query, QVNET_PARTITION_ABILITY& ability) {
    std::string strText;
    if (query.AskText(33, strText) != kSuccess || strText.empty()) return QVNET_ERROR_FAILED;
    std::string_view strValue;
    if (SplitLines(strText, "support_part", strValue)) {
        ability.dwSupportPart = static_cast<uint32_t>(TextToInt(strValue));
    }
    if (static_cast<int32_t>(ability.dwSupportPart) > 0 && SplitLines(strText, "max_partnum", strValue)) {
        ability.dwMaxPartNum = static_cast<uint32_t>(TextToInt(strValue));
    }
    return kSuccess;
}

uint32_t CDevConfigConverter::QuerySystemInfo(int32_t nLoginID, int32_t nType, void* pBuffer, uint32_t nSize,
                                              uint32_t* pnReturned, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (!pBuffer || !pnReturned) return QVNET_ERROR_PARAMETER;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    *pnReturned = 0;
    const CDeviceQuery query{nLoginID, nWaitMs, device, {static_cast<uint8_t*>(pBuffer), nSize}, pnReturned};
    const auto it = std::ranges::find(kInfos, static_cast<uint32_t>(nType), &CDeviceQueryType::nType);
    return it == std::end(kInfos) ? query.AskInfo(nType) : it->Run(query);
}

bool CDevConfigConverter::CheckLogFormat(int32_t nLoginID, uint32_t nWaitMs) {
    constexpr int32_t kXmlLogs = 28;
    constexpr uint32_t kXml = 4, kPlain = 0;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return false;
    if (const uint32_t nFormat = device->GetInfo(kInfoLogFormat); nFormat != kInfoUnknown) return nFormat == kXml;
    std::vector<uint8_t> answer;
    const uint32_t nResult = QueryDevSystemInfo(nLoginID, kXmlLogs, {answer, 4}, nWaitMs);
    if (nResult != kSuccess || answer.size() != 4) return false;  // it may answer another time
    device->SetInfo(kInfoLogFormat, answer[0] == 1 ? kXml : kPlain);
    return answer[0] == 1;
}
