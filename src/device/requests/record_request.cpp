// The question for recordings: its form depends on the type of what is looked for.
#include <vector>

#include "device/requests/device_requests.h"
#include "device/requests/request.h"
#include "protocol/query_messages.h"
#include "runtime/byte_writer.h"
#include "runtime/public_time.h"
#include "runtime/text.h"

namespace {

constexpr uint32_t kAnalyticsRecords = 7;
constexpr uint32_t kPackedCondition = 15;

void SetHeader(CDevQueryRecord& request, const RecordQueryParam& query) {
    constexpr uint32_t kAllChannels = 255;
    request.m_nChannel = static_cast<uint8_t>(query.nChannel == kAllChannels ? kAllChannels : query.nChannel + 1);
    request.m_start = FromPublicTime(query.stStartTime);
    request.m_nType = static_cast<uint8_t>(query.nRecordType);
    request.m_nStream = query.nStreamType != 0 ? 2 : 0;
    if (query.nRecordType != kAnalyticsRecords) return;
    request.m_nForm = static_cast<uint8_t>(query.nMode);
    request.m_end = FromPublicTime(query.stEndTime);
    request.m_nParam1 = query.nRecordId[0];
    request.m_nParam2 = query.nRecordId[1];
    if (request.m_nForm != 0) request.m_nByte27 = static_cast<uint8_t>(query.nSubKind);
}

std::vector<uint8_t> MakeExtension(const RecordQueryParam& query) {
    const std::string_view strCondition = FieldText(query.szCardNo);
    const CDateTime end = FromPublicTime(query.stEndTime);
    CByteWriter extension;
    switch (query.nRecordType) {
        case 4:
        case 5:
        case 10:
            extension.Text(strCondition);
            break;
        case kAnalyticsRecords:
            if (query.nTextFlag != 0) extension.Bytes(query.byText);
            break;
        case kPackedCondition: {
            const std::string_view strField = strCondition.substr(0, sizeof(query.szCardNo) - 1);
            extension.U32(PackDateTime(end));
            extension.Text(strField);
            extension.Zeros(sizeof(query.szCardNo) - strField.size());
            extension.U8(static_cast<uint8_t>(strCondition.size()));
            extension.Zeros(3);
            break;
        }
        default:
            extension.U16(static_cast<uint16_t>(end.nYear));
            for (const uint32_t nField : {end.nMonth, end.nDay, end.nHour, end.nMinute, end.nSecond})
                extension.U8(static_cast<uint8_t>(nField));
            break;
    }
    return extension.Take();
}

}  // namespace

uint32_t QueryDevRecord(int32_t nLoginID, const RecordQueryParam& query, CAnswerBuffer answer, uint32_t nWaitMs) {
    if (nLoginID <= 0 || answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    const auto request = CDevQueryRecord::Create();
    SetHeader(*request, query);
    request->WriteBytes(0, MakeExtension(query));
    return AskDevice<CDevQueryRecordAck>(nLoginID, request, nWaitMs, {.nRefused = QVNET_ERROR_NO_ANSWER},
                                         [&](const CDevQueryRecordAck& ack) { return answer.Put(ack.GetExtBuffer()); });
}
