#include "config/state/device_attributes.h"

#include <vector>

#include "config/dev_config_converter.h"
#include "config/tables/block_table.h"
#include "runtime/byte_reader.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_DEV_ITEM_LIST) == 1540);
static_assert(sizeof(QVNET_DEV_ATTRIBUTE) == 1000);
static_assert(sizeof(QVNET_DSP_ABILITY) == 660);
static_assert(sizeof(QVNET_CHANNEL_TALK_LIST) == 4932);

namespace {

BLOCK_TABLE(Item, QVNET_DEV_ITEM, 192) = {
    AT(8, szName), AT(40, dwValue1), AT(44, dwValue2), AT(48, dwValue3), AT(52, dwValue4),
};

BLOCK_TABLE(TalkType, QVNET_TALK_TYPE, 72) = {
    AT(0, encodeType).U16(),
    AT(2, nAudioBit).U16(),
    AT(4, dwSampleRate),
    AT(8, bySubType),
};

template <size_t N>
void CopyBytes(std::span<const uint8_t> source, uint8_t (&field)[N]) {
    std::copy_n(source.begin(), std::min(source.size(), N), field);
}

}  // namespace

uint32_t QueryItems(const CDeviceQuery& query, QVNET_DEV_ITEM_LIST& list) {
    constexpr size_t kRecord = kBlock<Item>.nSize;
    std::vector<uint8_t> answer;
    const uint32_t nResult =
        QueryDevSystemInfo(query.nLoginID, 6, {answer, kRecord * std::size(list.stItem)}, query.nWaitMs);
    if (nResult != kSuccess) return nResult;
    if (answer.size() % kRecord != 0) return QVNET_ERROR_WRONG_ANSWER;
    list.dwCount = static_cast<uint32_t>(answer.size() / kRecord);
    for (size_t i = 0; i < list.dwCount; ++i)
        ReadBlock(answer, list.stItem[i], kBlock<Item>, i);
    return kSuccess;
}

uint32_t QueryAttributes(const CDeviceQuery& query, QVNET_DEV_ATTRIBUTE& attributes) {
    constexpr size_t kAnswer = 32;
    std::vector<uint8_t> answer;
    const uint32_t nResult = QueryDevSystemInfo(query.nLoginID, 1, {answer, kAnswer}, query.nWaitMs);
    if (nResult != kSuccess || answer.size() != kAnswer) return QVNET_ERROR_GET_ATTRIBUTES;
    attributes.dwVersion = static_cast<uint32_t>(CByteReader(answer).U16At(12) << 16 | answer[14] << 8 | answer[15]);
    attributes.byAttr31 = answer[31];
    attributes.byAttr29 = answer[29];

    const CSDKDeviceInfo& device = *query.device;
    attributes.dwProtocolVersion = device.GetInfo(kInfoProtocolVersion);
    attributes.dwDevType = device.GetInfo(kInfoDeviceType);
    SafeStrCopy(attributes.szModel, device.GetInfo(kInfoTypeName));
    SafeStrCopy(attributes.szSoftwareVersion, device.GetInfo(kInfoSoftwareVersion));
    SafeStrCopy(attributes.szIdentText, device.GetInfo(kInfoSerialNumber));
    SafeStrCopy(attributes.szField7, device.GetInfo(kInfoWebVersion));
    return kSuccess;
}

// Only the first answer must be there.
uint32_t QueryDspAbility(const CDeviceQuery& query, QVNET_DSP_ABILITY& ability) {
    constexpr size_t kValues = 8, kEncoding = 16640, kChannel = 32, kFurther = 36;
    std::vector<uint8_t> answer;
    uint32_t nResult = QueryDSPCapacity(query.nLoginID, 0, 0, {answer, kValues}, query.nWaitMs);
    if (nResult != kSuccess || answer.size() != kValues) return QVNET_ERROR_GET_DSP_CAPACITY;
    ability.dwKind = 3;
    ability.dwDspValue0 = CByteReader(answer).U32At(0);
    ability.dwDspValue1 = CByteReader(answer).U32At(4);

    ability.dwEncodeCount = 1;
    nResult = QueryDSPCapacity(query.nLoginID, 1, 0, {answer, kEncoding}, query.nWaitMs);
    if (nResult == kSuccess && answer.size() > kValues) {
        ability.dwEncodeCount = CByteReader(answer).U32At(0);
        CopyBytes(std::span(answer).subspan(4), ability.byEncodeInfo);
    }

    nResult = QueryDevConfig(query.nLoginID, 16, 0, {answer, sizeof(ability.byEncodeConfig)}, query.nWaitMs);
    if (nResult == kSuccess && answer.size() == sizeof(ability.byEncodeConfig)) {
        CopyBytes(answer, ability.byEncodeConfig);
    }

    nResult = QueryDevSystemInfo(query.nLoginID, 32, {answer, 1024}, query.nWaitMs);
    if (nResult == kSuccess && answer.size() % kChannel == 0) {
        for (size_t i = 0; i < answer.size(); i += kChannel)
            if (answer[i] < std::size(ability.byChannelAbility)) ability.byChannelAbility[answer[i]] = answer[i + 1];
    }

    nResult = QueryDevSystemInfo(query.nLoginID, 4, {answer, kFurther}, query.nWaitMs);
    if (nResult == kSuccess && answer.size() == kFurther) ability.byAttr18 = answer[18];
    return kSuccess;
}

// A device that doesn't tell understands what all do.
uint32_t QueryTalkFormats(const CDeviceQuery& query, QVNET_CHANNEL_TALK_LIST& list) {
    return CDevConfigConverter::QueryTalkAudioFormats(query.nLoginID, &list, query.nWaitMs);
}

uint32_t CDevConfigConverter::QueryTalkAudioFormats(int32_t nLoginID, QVNET_CHANNEL_TALK_LIST* pList,
                                                    uint32_t nWaitMs) {
    constexpr size_t kHead = 32, kMost = 32, kRecord = kBlock<TalkType>.nSize;
    constexpr int32_t kUsualBits = 16;
    constexpr uint32_t kUsualRate = 8000;
    if (!pList) return QVNET_ERROR_PARAMETER;
    *pList = {};
    std::vector<uint8_t> answer;
    const uint32_t nResult = QueryDevSystemInfo(nLoginID, 10, {answer, kHead + kMost * kRecord}, nWaitMs);
    if (nResult == kSuccess && answer.size() >= kHead && (answer.size() - kHead) % kRecord == 0) {
        const auto records = std::span<const uint8_t>(answer).subspan(kHead);
        pList->nSupportNum = static_cast<int32_t>(std::min<size_t>(answer[0], records.size() / kRecord));
        for (int32_t i = 0; i < pList->nSupportNum; ++i) {
            QVNET_TALK_TYPE& type = pList->type[i];
            ReadBlock(records, type, kBlock<TalkType>, static_cast<size_t>(i));
            if (type.nAudioBit == 0) type.nAudioBit = kUsualBits;
            if (type.dwSampleRate == 0) type.dwSampleRate = kUsualRate;
        }
    }
    if (pList->nSupportNum == 0) {
        pList->nSupportNum = 1;
        pList->type[0].nAudioBit = 8;
        pList->type[0].dwSampleRate = kUsualRate;
    }
    return kSuccess;
}
