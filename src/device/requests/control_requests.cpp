#include "device/requests/control_requests.h"

#include <algorithm>

#include "device/requests/request.h"
#include "protocol/alarm_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"

namespace {

// For answers that only have to come.
template <class Ack>
uint32_t Accept(const Ack&) {
    return kSuccess;
}

uint32_t SendDevControl(int32_t nLoginID, uint8_t nControl, uint8_t nParam1, uint8_t nParam2,
                        std::span<const uint8_t> data, uint32_t nWaitMs, const CRequestPolicy& policy) {
    const auto request = CDevControl::Create();
    request->m_nType = nControl;
    request->m_nParam1 = nParam1;
    request->m_nParam2 = nParam2;
    request->WriteBytes(0, data);
    return AskDevice<CDevControlAck>(nLoginID, request, nWaitMs, policy, [](const CDevControlAck& ack) -> uint32_t {
        switch (ack.m_nResult) {
            case 0:
                return kSuccess;
            case 1:
                return QVNET_ERROR_NO_RIGHT;
            case 2:
                return QVNET_ERROR_NOT_NOW;
            default:
                return QVNET_ERROR_FAILED;
        }
    });
}

}  // namespace

uint32_t DevControlRequest(int32_t nLoginID, uint8_t nControl, uint8_t nParam1, uint8_t nParam2,
                           std::span<const uint8_t> data, uint32_t nWaitMs) {
    return SendDevControl(nLoginID, nControl, nParam1, nParam2, data, nWaitMs, {});
}

uint32_t BeginDevControl(int32_t nLoginID, uint8_t nControl, uint8_t nParam1, uint8_t nParam2,
                         std::span<const uint8_t> data, uint32_t nWaitMs) {
    return SendDevControl(nLoginID, nControl, nParam1, nParam2, data, nWaitMs, {.nSilence = kSuccess});
}

uint32_t DevDealInfoRequest(int32_t nLoginID, const std::array<uint8_t, 5>& fields, std::span<const uint8_t> data,
                            uint32_t nWaitMs) {
    const auto request = CDevDealInfo::Create();
    request->m_params = fields;
    request->WriteBytes(0, data);
    return AskDevice<CDevDealInfoAck>(nLoginID, request, nWaitMs, {}, Accept<CDevDealInfoAck>);
}

uint32_t InfoRefreshRequest(int32_t nLoginID, uint8_t nChannel, uint8_t nParam1, uint8_t nParam2,
                            std::span<const uint8_t> data, uint32_t nWaitMs) {
    const auto request = CInfoRefresh::Create();
    request->m_nChannel = nChannel;
    request->m_nByte16 = nParam1;
    request->m_nByte17 = nParam2;
    request->WriteBytes(0, data);
    return AskDevice<CInfoRefreshAck>(nLoginID, request, nWaitMs, {}, [](const CInfoRefreshAck& ack) {
        return ack.m_nResult == 0 ? kSuccess : QVNET_ERROR_FAILED;
    });
}

uint32_t TimeManageRequest(int32_t nLoginID, bool bRead, CDateTime& time, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_PARAMETER;
    const auto request = CTimeManage::Create();
    request->SetDirect(true);
    if (!bRead) {
        request->m_nSet = 1;
        request->m_time = time;
    }
    return AskDevice<CTimeManageAck>(nLoginID, request, nWaitMs, {}, [&](const CTimeManageAck& ack) {
        constexpr uint8_t kNoRight = 2;
        if (ack.m_nResult == kNoRight) return QVNET_ERROR_NO_RIGHT;
        if (ack.m_nResult != 0) return QVNET_ERROR_FAILED;
        if (bRead) time = ack.m_time;
        return kSuccess;
    });
}

uint32_t SetChannelNameRequest(int32_t nLoginID, std::string_view strNames, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_PARAMETER;
    const auto request = CSetChannelName::Create();
    request->WriteBytes(0, strNames);
    return AskDevice<CSetChannelNameAck>(nLoginID, request, nWaitMs, {.nNoAnswer = QVNET_ERROR_FAILED},
                                         Accept<CSetChannelNameAck>);
}

namespace {

uint32_t SendRecordControl(int32_t nLoginID, const AX_OS::CRefPtr<CRecordControl>& request, uint32_t nWaitMs) {
    constexpr CRequestPolicy kPolicy{.nNoLogin = QVNET_ERROR_FAILED, .nRefused = QVNET_ERROR_NO_ANSWER};
    return AskDevice<CRecordControlAck>(nLoginID, request, nWaitMs, kPolicy, Accept<CRecordControlAck>);
}

}  // namespace

uint32_t RecordControlRequest(int32_t nLoginID, std::span<const uint8_t> states, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (!states.data()) return QVNET_ERROR_PARAMETER;
    const auto request = CRecordControl::Create();
    if (states.size() <= request->m_control.size()) {
        std::copy(states.begin(), states.end(), request->m_control.begin());
    } else {
        request->WriteBytes(0, states);
    }
    return SendRecordControl(nLoginID, request, nWaitMs);
}

uint32_t RecordControlRequest(int32_t nLoginID, const CRecordCommand& command, std::span<const uint8_t> data,
                              uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    const auto request = CRecordControl::Create();
    CFieldWriter control(request->m_control.data(), request->m_control.size());
    control.U32At(0, command.nValue);
    control.BytesAt(4, command.params);
    request->WriteBytes(0, data);
    return SendRecordControl(nLoginID, request, nWaitMs);
}

uint32_t NetKeyControlRequest(int32_t nLoginID, const std::array<uint8_t, 7>& key, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    const auto request = CNetKeyControl::Create();
    request->m_nByte17 = key[0];
    request->m_nKey = key[1];
    request->m_nByte19 = key[2];
    request->m_nByte20 = key[3];
    request->m_nByte22 = key[4];
    constexpr CRequestPolicy kPolicy{.nNoLogin = QVNET_ERROR_FAILED, .nRefused = QVNET_ERROR_NO_ANSWER};
    return AskDevice<CNetKeyControlAck>(nLoginID, request, nWaitMs, kPolicy, Accept<CNetKeyControlAck>);
}

uint32_t NVRSearchRequest(int32_t nLoginID, bool bStart, uint8_t nSearchType) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    const auto request = CNVRSearch::Create();
    request->m_nOperation = bStart ? 1 : 2;
    request->m_nParam = nSearchType;
    return AskDevice<CNVRSearchAck>(nLoginID, request, 0, {.nRefused = QVNET_ERROR_NO_ANSWER}, Accept<CNVRSearchAck>);
}

uint32_t IPCOperateRequest(int32_t nLoginID, bool bOn, uint8_t nValue) {
    const auto request = CIPCOperate::Create();
    request->m_nOperation = bOn ? 1 : 2;
    request->m_nParam = nValue;
    return AskDevice<CIPCOperateAck>(nLoginID, request, 0, {}, [](const CIPCOperateAck& ack) {
        return ack.m_nResult == 0 ? kSuccess : QVNET_ERROR_FAILED;
    });
}

uint32_t AlarmEventRequest(int32_t nLoginID, std::span<const uint8_t, 16> record, CAnswerBuffer answer) {
    const auto request = CDevAlarmEvent::Create();
    request->m_nOperation = record[0];
    request->m_nClass = record[1];
    request->m_nClassParam = record[2];
    request->m_nByte14 = record[3];
    request->m_nByte15 = record[4];
    request->m_nByte18 = record[5];
    CByteReader words(record);
    request->m_nWord1 = words.U32At(8);
    request->m_nWord2 = words.U32At(12);
    return AskDevice<CDevAlarmEventAck>(nLoginID, request, 0, {}, [&](const CDevAlarmEventAck& ack) -> uint32_t {
        switch (ack.m_nResult) {
            case 0:
                answer.PutWhatFits(ack.GetExtBuffer());
                return kSuccess;
            case 2:
                return QVNET_ERROR_NO_RIGHT;
            case 3:
                return QVNET_ERROR_DEVICE_BUSY;
            default:
                return QVNET_ERROR_FAILED;
        }
    });
}
