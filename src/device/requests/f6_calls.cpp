#include "device/requests/f6_calls.h"

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/login_caps.h"
#include "device/requests/request.h"
#include "message/inner_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/text_bytes.h"

namespace {

AX_OS::CRefPtr<CInterPdu> MakeCall(const std::string& strRequest) {
    const std::span text = TextAsBytes(strRequest);
    return CInterPdu::createF6PDU(text, text.size(), 0, false);
}

// 0 when the login's device understands F6.
uint32_t CheckDevice(int32_t nLoginID) {
    const auto record = CSDKDeviceInfo::Find(nLoginID);
    if (!record) return QVNET_ERROR_INVALID_HANDLE;
    return SpeaksF6(nLoginID, *record) ? kSuccess : QVNET_ERROR_NO_F6;
}

uint32_t Call(int32_t nLoginID, const AX_OS::CRefPtr<CInterPdu>& request, uint32_t nWaitMs, std::string& strAnswer,
              int32_t& nResult, CAnswerBuffer tail) {
    // The result of a call is the result value of its answer.
    return AskDevice<CInterPdu>(nLoginID, request, nWaitMs, {.nRefused = kSuccess}, [&](const CInterPdu& answer) {
        nResult = answer.m_nResult;
        if (nResult < 0) return QVNET_ERROR_FAILED;
        strAnswer = answer.GetJsonText();
        const auto data = answer.GetTailData();
        return tail.IsMissing() || data.empty() ? kSuccess : tail.Put(data);
    });
}

}  // namespace

uint32_t F6MethodCall(int32_t nLoginID, const std::string& strRequest, std::string& strAnswer, int32_t& nResult,
                      uint32_t nWaitMs, CAnswerBuffer tail) {
    nResult = 0;
    if (nLoginID <= 0) return QVNET_ERROR_PARAMETER;
    if (const uint32_t nError = CheckDevice(nLoginID)) return nError;
    const auto request = MakeCall(strRequest);
    return request ? Call(nLoginID, request, nWaitMs, strAnswer, nResult, tail) : QVNET_ERROR_FAILED;
}

uint32_t F6MethodCallWithData(int32_t nLoginID, const std::string& strRequest, std::span<const uint8_t> tail,
                              std::string& strAnswer, uint32_t nWaitMs) {
    uint32_t nError = nLoginID <= 0 ? QVNET_ERROR_PARAMETER : CheckDevice(nLoginID);
    if (nError == kSuccess) {
        const auto request = MakeCall(strRequest);
        if (!request) return QVNET_ERROR_FAILED;
        request->SetTailData(tail);
        int32_t nResult = 0;
        nError = Call(nLoginID, request, nWaitMs, strAnswer, nResult, nullptr);
    }
    CSDKDataCenterEx::SetLastError(nError);
    return nError;
}
