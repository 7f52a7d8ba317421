#include "device/requests/f6_message_calls.h"

#include <algorithm>

#include "device/requests/f6_calls.h"
#include "runtime/text_bytes.h"

uint32_t CallF6(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, std::span<uint8_t> output,
                size_t& nLength, int32_t nChannel, uint32_t nWaitMs, std::string* pstrReply) {
    nLength = 0;
    std::ranges::fill(output, uint8_t{0});
    std::string strUnwanted;
    std::string& strReply = pstrReply ? *pstrReply : strUnwanted;
    const uint32_t nResult = CallF6ForText(nLoginID, message, strMethod, strReply, nullptr, nChannel, nWaitMs);
    if (nResult != kSuccess || message.ParseJson(strReply, output, nLength)) return nResult;
    std::ranges::fill(output, uint8_t{0});
    return QVNET_ERROR_WRONG_ANSWER;
}

uint32_t CallF6(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, int32_t nChannel,
                uint32_t nWaitMs) {
    std::string strReply;
    return CallF6ForText(nLoginID, message, strMethod, strReply, nullptr, nChannel, nWaitMs);
}

uint32_t CallF6ForText(int32_t nLoginID, CF6JsonParser& message, std::string_view strMethod, std::string& strReply,
                       CAnswerBuffer tail, int32_t nChannel, uint32_t nWaitMs) {
    std::string strRequest;
    if (!message.BuildJson(strRequest, strMethod, nChannel)) return QVNET_ERROR_PARAMETER;
    return F6MethodCall(nLoginID, strRequest, strReply, message.m_nResult, nWaitMs, tail);
}

uint32_t ChangeF6Config(int32_t nLoginID, CF6JsonParser& message, int32_t nChannel, uint32_t nWaitMs,
                        const std::function<uint32_t(CJsonRef params)>& change) {
    // Both requests name the table in the same words.
    std::string strText;
    CJson request;
    if (!message.BuildJson(strText, "configManager.getConfig", nChannel)) return QVNET_ERROR_PARAMETER;
    request.Parse(strText);
    std::string strReply;
    uint32_t nReadError = F6MethodCall(nLoginID, strText, strReply, message.m_nResult, nWaitMs);
    // The set would empty what the device has refused to tell this once. One without the table refuses again.
    if (message.m_nResult < 0) nReadError = F6MethodCall(nLoginID, strText, strReply, message.m_nResult, nWaitMs);
    const bool bRefused = message.m_nResult < 0;
    if (nReadError != kSuccess && !bRefused) return nReadError;

    CJson reply;
    reply.Parse(strReply);
    const CJsonView table = reply.View()["params"]["table"];
    if (!table.IsAbsent()) request["params"]["table"] = table;
    if (const uint32_t nError = change(request["params"])) return nError;
    request["method"] = "configManager.setConfig";
    return F6MethodCall(nLoginID, request.ToText(), strReply, message.m_nResult, nWaitMs);
}

AX_OS::CRefPtr<CInterPdu> MakeF6Call(const CF6JsonParser& message, std::string_view strMethod, int32_t nChannel) {
    std::string strText;
    if (!message.BuildJson(strText, strMethod, nChannel)) return nullptr;
    return CInterPdu::createF6PDU(TextAsBytes(strText), strText.size(), 0, false);
}
