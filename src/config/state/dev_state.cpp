// The states of a device by their numbers.
#include <algorithm>
#include <array>
#include <iterator>

#include "config/dev_config_converter.h"
#include "config/state/device_attributes.h"
#include "config/state/device_query.h"
#include "config/state/disk_states.h"
#include "config/state/f6_disks.h"
#include "config/state/state_texts.h"
#include "device/requests/control_requests.h"
#include "device/requests/device_status.h"
#include "device/requests/f6_message_calls.h"
#include "f6/network_status.h"
#include "qvnet/device_state.h"

static_assert(sizeof(QVNET_DEV_FLAGS) == 104);
static_assert(sizeof(QVNET_TIMED_STATE) == 48);
static_assert(sizeof(QVNET_MOBILE_NETWORKS) == 280);

namespace {

template <int32_t nStatus>
uint32_t AskStatus(const CDeviceQuery& query) {
    return QueryDevStatus(query.nLoginID, nStatus, query.buffer, *query.pnReturned, query.nWaitMs);
}

uint32_t QueryChannelValues(const CDeviceQuery& query) {
    if (query.buffer.size() / sizeof(uint32_t) < query.device->GetInfo(kInfoChannelCount)) return QVNET_ERROR_PARAMETER;
    return AskStatus<12>(query);
}

uint32_t QueryAlarmStates(const CDeviceQuery& query, QVNET_ALARM_STATES& states) {
    constexpr std::array<uint8_t, 16> kAskClass4{1, 4};
    std::vector<uint8_t> answer;
    if (AlarmEventRequest(query.nLoginID, kAskClass4, answer) != kSuccess) return QVNET_ERROR_FAILED;
    if (answer.size() != sizeof(uint32_t)) return QVNET_ERROR_FAILED;
    for (size_t i = 0; i < std::size(states.byState); ++i)
        states.byState[i] = answer[i / 8] >> (i % 8) & 1;
    return kSuccess;
}

uint32_t QueryProtocolVersion(const CDeviceQuery& query) {
    query.Put(query.device->GetInfo(kInfoProtocolVersion));
    return kSuccess;
}

// --- Texts: they need their zero byte, too, but their length is told without it.

uint32_t PutText(const CDeviceQuery& query, std::string_view strText) {
    if (strText.size() >= query.buffer.size()) return QVNET_ERROR_FAILED;
    query.Put(strText.data(), strText.size());
    return kSuccess;
}

template <EInfoText eText>
uint32_t GetText(const CDeviceQuery& query) {
    return PutText(query, query.device->GetInfo(eText));
}

uint32_t QueryText34(const CDeviceQuery& query) {
    std::string strText;
    const uint32_t nResult = query.AskText(34, strText);
    return nResult == kSuccess ? PutText(query, strText) : nResult;
}

uint32_t QueryCloudID(const CDeviceQuery& query) {
    CF6JsonCloudID message;
    size_t nLength = 0;
    const uint32_t nResult =
        CallF6(query.nLoginID, message, "P2PCon.getUuid", query.buffer, nLength, -1, query.nWaitMs);
    return nResult == kSuccess ? kSuccess : QVNET_ERROR_FAILED;
}

// Known, but nothing that devices are asked for.
template <uint32_t nError>
uint32_t Refuse(const CDeviceQuery&) {
    return nError;
}

constexpr CDeviceQueryType kStates[] = {
    {QVNET_DEVSTATE_FLAGS, 104, AskStatus<0>},
    Fills<QueryAlarmStates>(QVNET_DEVSTATE_ALARMS, QVNET_ERROR_BUFFER_TOO_SMALL),
    {QVNET_DEVSTATE_CHANNEL_FLAGS, 16, AskStatus<1>},
    {QVNET_DEVSTATE_DISKS, 388, QueryDiskState},
    {QVNET_DEVSTATE_THREE_VALUES, 12, AskStatus<11>},
    {QVNET_DEVSTATE_CHANNEL_VALUES, 0, QueryChannelValues},
    {QVNET_DEVSTATE_ACCOUNT_ADDRESSES, 4, QueryAccountAddresses},
    {QVNET_DEVSTATE_PROTOCOL_VERSION, 4, QueryProtocolVersion},
    Fills<QueryTalkFormats>(QVNET_DEVSTATE_TALK_FORMATS, QVNET_ERROR_BUFFER_TOO_SMALL),
    Fills<QueryDiskList>(QVNET_DEVSTATE_DISK_LIST),
    Fills<QueryItems>(QVNET_DEVSTATE_ITEMS),
    {QVNET_DEVSTATE_TIMED, 48, AskStatus<4>, QVNET_ERROR_BUFFER_TOO_SMALL},
    {QVNET_DEVSTATE_RAW_12, 0, AskInfo<12>},
    {QVNET_DEVSTATE_RAW_16, 136, AskInfo<16>, QVNET_ERROR_BUFFER_TOO_SMALL},
    Fills<QueryAttributes>(QVNET_DEVSTATE_ATTRIBUTES, QVNET_ERROR_BUFFER_TOO_SMALL),
    Fills<QueryLanguages>(QVNET_DEVSTATE_LANGUAGES),
    Fills<QueryDspAbility>(QVNET_DEVSTATE_DSP, QVNET_ERROR_BUFFER_TOO_SMALL),
    Fills<QueryTextPair>(QVNET_DEVSTATE_TEXT_PAIR, QVNET_ERROR_BUFFER_TOO_SMALL),
    Fills<QueryStateList>(QVNET_DEVSTATE_LIST, QVNET_ERROR_BUFFER_TOO_SMALL),
    {QVNET_DEVSTATE_TYPE_NAME, 0, GetText<kInfoTypeName>},
    Fills<QuerySnapAbility>(QVNET_DEVSTATE_SNAPSHOTS, QVNET_ERROR_FAILED),
    {QVNET_DEVSTATE_RECORD_TIMES, 176, QueryRecordTimes},
    {QVNET_DEVSTATE_MOBILE_NETWORKS, 280, AskStatus<13>, QVNET_ERROR_BUFFER_TOO_SMALL},
    {24, 0, Refuse<QVNET_ERROR_FAILED>},
    {25, 0, Refuse<QVNET_ERROR_FAILED>},
    {26, 172, Refuse<QVNET_ERROR_PARAMETER>, QVNET_ERROR_FAILED},
    {27, 40, Refuse<QVNET_ERROR_PARAMETER>, QVNET_ERROR_FAILED},
    {28, 0, Refuse<QVNET_ERROR_FAILED>},
    {29, 0, Refuse<QVNET_ERROR_FAILED>},
    {QVNET_DEVSTATE_TEXT_34, 0, QueryText34},
    {QVNET_DEVSTATE_MODEL, 0, GetText<kInfoModel>},
    {QVNET_DEVSTATE_SERIAL, 0, GetText<kInfoSerialNumber>},
    {QVNET_DEVSTATE_TEXT_37, 0, GetText<kInfoSystemText37>},
    {QVNET_DEVSTATE_CLOUD_ID, 0, QueryCloudID},
    {QVNET_DEVSTATE_STORAGE_HEALTH, 0, QueryStorageHealth},
};

}  // namespace

uint32_t CDevConfigConverter::QueryDevState(int32_t nLoginID, uint32_t nType, void* pBuffer, uint32_t nSize,
                                            uint32_t* pnReturned, uint32_t nWaitMs) {
    if (nLoginID < 1 || !pBuffer || !pnReturned) return QVNET_ERROR_PARAMETER;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    *pnReturned = 0;
    const std::span buffer(static_cast<uint8_t*>(pBuffer), nSize);
    std::ranges::fill(buffer, uint8_t{0});
    const auto it = std::ranges::find(kStates, nType, &CDeviceQueryType::nType);
    return it == std::end(kStates) ? QVNET_ERROR_PARAMETER : it->Run({nLoginID, nWaitMs, device, buffer, pnReturned});
}
