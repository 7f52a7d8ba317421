#include "device/requests/device_requests.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

#include "device/requests/request.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/query_messages.h"
#include "runtime/text.h"

static_assert(sizeof(DateTime) == 24);
static_assert(sizeof(RecordQueryParam) == 164);

namespace {

// The first of these bytes of a block travels in the header, as a number.
constexpr size_t kConfigPrefix = 4;

bool HasConfigPrefix(int32_t nType) {
    return nType == 13 || nType == 14;
}

uint32_t PutConfig(const CDevConfigInfoAck& ack, bool bPrefix, CAnswerBuffer answer) {
    const auto extension = ack.GetExtBuffer();
    if (!bPrefix) return answer.Put(extension);
    uint8_t nByte = 0;
    ack.ReadBytes(20, {&nByte, 1}, kFrameHeader);
    char szPrefix[kConfigPrefix + 1];
    std::snprintf(szPrefix, sizeof(szPrefix), "%04d", static_cast<int8_t>(nByte));
    std::vector<uint8_t> block(szPrefix, szPrefix + kConfigPrefix);
    block.insert(block.end(), extension.begin(), extension.end());
    return answer.Put(block);
}

}  // namespace

uint32_t QueryDevConfig(int32_t nLoginID, int32_t nType, uint32_t nIndex, CAnswerBuffer answer, uint32_t nWaitMs,
                        bool* pbInDoubt) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    answer.Clear();
    const auto request = CDevConfigInfo::Create();
    request->SetTarget(nType, nIndex);
    return AskDevice<CDevConfigInfoAck>(
        nLoginID, request, nWaitMs, {.nNoLogin = QVNET_ERROR_FAILED}, [&](const CDevConfigInfoAck& ack) {
            if (pbInDoubt && request->IsInDoubt()) *pbInDoubt = true;
            return ack.m_nResult == 0 ? PutConfig(ack, HasConfigPrefix(nType), answer) : QVNET_ERROR_FAILED;
        });
}

uint32_t SetupDevConfig(int32_t nLoginID, int32_t nType, uint32_t nIndex, std::span<const uint8_t> data,
                        uint32_t nWaitMs) {
    constexpr uint8_t kFrameVersion = 5;
    if (nLoginID <= 0 || data.empty()) return QVNET_ERROR_PARAMETER;
    const auto request = CDevConfigSet::Create(0, kFrameVersion, data.size());
    request->SetTarget(nType, nIndex);
    if (HasConfigPrefix(nType)) {
        request->m_nByte20 = data[0];
        data = data.subspan(std::min(data.size(), kConfigPrefix));
    }
    request->WriteBytes(0, data);
    return AskDevice<CDevConfigSetAck>(nLoginID, request, nWaitMs, {}, [](const CDevConfigSetAck& ack) {
        return ack.m_nResult == 0 ? kSuccess : QVNET_ERROR_FAILED;
    });
}

uint32_t QueryDevSystemInfo(int32_t nLoginID, int32_t nType, CAnswerBuffer answer, uint32_t nWaitMs) {
    if (nLoginID <= 0 || answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    answer.Clear();
    const auto request = CDevSystemInfo::Create();
    request->m_nType = static_cast<uint8_t>(nType);
    if (nType == 4) request->m_nByte12 = 255;
    if (nType == 31) request->m_nByte20 = 1;
    return AskDevice<CDevSystemInfoAck>(nLoginID, request, nWaitMs, {}, [&](const CDevSystemInfoAck& ack) {
        return ack.m_nResult == 0 ? answer.Put(ack.GetExtBuffer()) : QVNET_ERROR_FAILED;
    });
}

uint32_t QueryDSPCapacity(int32_t nLoginID, uint8_t nType, uint8_t nChannel, CAnswerBuffer answer, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    answer.Clear();
    const auto request = CDevDSPCapacity::Create();
    request->m_nChannel = nChannel;
    request->m_nType = nType;
    constexpr CRequestPolicy kPolicy{.nNoLogin = QVNET_ERROR_FAILED, .nNoAnswer = QVNET_ERROR_FAILED};
    return AskDevice<CDevDSPCapacityAck>(nLoginID, request, nWaitMs, kPolicy, [&](const CDevDSPCapacityAck& ack) {
        return ack.m_nResult == 0 ? answer.Put(ack.GetExtBuffer()) : QVNET_ERROR_FAILED;
    });
}

uint32_t QueryDevChannelName(int32_t nLoginID, uint8_t nType, CAnswerBuffer answer, uint32_t nWaitMs) {
    if (nLoginID <= 0 || answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    const auto request = CDevChannelName::Create();
    request->m_nType = nType;
    return AskDevice<CDevChannelNameAck>(nLoginID, request, nWaitMs, {}, [&](const CDevChannelNameAck& ack) {
        return ack.m_nType == nType ? answer.Put(ack.GetExtBuffer()) : QVNET_ERROR_WRONG_ANSWER;
    });
}

uint32_t DevProtocalRequest(int32_t nLoginID, uint8_t nList, uint8_t nSelector, CAnswerBuffer answer,
                            CProtocolValues& values, uint32_t nWaitMs) {
    if (nLoginID <= 0 || answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    const auto request = CDevProtocal::Create();
    request->m_nType = nList;
    request->m_nParam = nSelector;
    return AskDevice<CDevProtocalAck>(nLoginID, request, nWaitMs, {.nNoAnswer = QVNET_ERROR_FAILED},
                                      [&](const CDevProtocalAck& ack) {
                                          const uint32_t nResult = answer.Put(ack.GetExtBuffer());
                                          if (nResult == kSuccess) values = {ack.m_nByte9, ack.m_nWord10};
                                          return nResult;
                                      });
}

uint32_t QueryDevLog(int32_t nLoginID, const CLogQuery& query, CAnswerBuffer answer, uint32_t nWaitMs) {
    constexpr uint8_t kByCondition = 2;
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (answer.IsMissing()) return QVNET_ERROR_PARAMETER;
    answer.Clear();
    const auto request = CDevQueryLog::Create();
    request->m_nMode = query.nForm;
    request->m_nType = query.nLogType;
    request->m_nXml = query.nXml;
    if (query.nForm == kByCondition) request->WriteBytes(0, query.strCondition);
    return AskDevice<CDevQueryLogAck>(nLoginID, request, nWaitMs, {.nNoLogin = QVNET_ERROR_FAILED},
                                      [&](const CDevQueryLogAck& ack) { return answer.Put(ack.GetExtBuffer()); });
}

uint32_t F5JsonRequest(int32_t nLoginID, std::string_view strJson, CAnswerBuffer answer, CF5Result& result,
                       uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    const auto request = CJsonF5Config::Create();
    request->WriteBytes(0, strJson);
    // An answer without JSON has a result byte, too.
    return AskDevice<CJsonF5ConfigAck>(
        nLoginID, request, nWaitMs, {.nRefused = kSuccess}, [&](const CJsonF5ConfigAck& ack) -> uint32_t {
            const bool bJson = ack.GetSubId() == "0";
            if (bJson) result = {ack.m_nResult, ack.m_nSecondResult};
            switch (ack.m_nResult) {
                case 0:
                    if (!bJson) return QVNET_ERROR_WRONG_ANSWER;
                    return answer.IsMissing() ? kSuccess : answer.Put(ack.GetExtBuffer());
                case 3:
                    return QVNET_ERROR_NOT_SUPPORTED;
                case 5:
                    return QVNET_ERROR_F5_RESULT_5;
                case 6:
                    return QVNET_ERROR_F5_RESULT_6;
                default:
                    return QVNET_ERROR_WRONG_ANSWER;
            }
        });
}

uint32_t QueryIPByResolveSvr(int32_t nLoginID, const CResolveQuery& query, CAnswerBuffer answer, uint32_t nWaitMs) {
    const auto request = CDDNSRequest::Create();
    request->m_nKind = query.nKind;
    request->m_nByte9 = query.nSubKind;
    request->m_strServerAddress = query.strServer;
    request->m_nServerPort = query.nPort;
    request->WriteBytes(0, query.strName);
    return AskDevice<CDDNSRequestAck>(
        nLoginID, request, nWaitMs, {.nNoLogin = QVNET_ERROR_FAILED}, [&](const CDDNSRequestAck& ack) {
            return ack.m_nResult == 0 ? answer.Put(ack.GetExtBuffer()) : QVNET_ERROR_FAILED;
        });
}
