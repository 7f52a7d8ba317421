#include "device/requests/channel_requests.h"

#include <cstdlib>

#include "device/requests/request.h"
#include "protocol/control_messages.h"
#include "runtime/text.h"

namespace {

AX_OS::CRefPtr<CDevSerial> MakeSerialRequest(const CSerialSettings& settings, std::span<const uint8_t> data) {
    const bool bFromZero = settings.nOperation == CDevSerial::kData || settings.nOperation == CDevSerial::kSwitch;
    const auto request = CDevSerial::Create();
    request->m_nPort = static_cast<uint8_t>(settings.nPort + (bFromZero ? 0 : 1));
    request->m_nOperation = settings.nOperation;
    request->m_params = settings.line;
    request->m_nEnable = settings.bOn;
    request->WriteBytes(0, data);
    return request;
}

}  // namespace

uint32_t DevSerialRequest(const RequestGateway& gateway, const CSerialSettings& settings,
                          std::span<const uint8_t> data) {
    const auto ack = gateway(MakeSerialRequest(settings, data)).Cast<CDevSerialAck>();
    return ack && TextToInt(ack->GetSubId()) == 0 && ack->m_nResult == 0 ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t DevSerialRequest(int32_t nLoginID, const CSerialSettings& settings, CAnswerBuffer answer) {
    const auto judge = [&](const CDevSerialAck& ack) -> uint32_t {
        if (ack.m_nResult != 0) return QVNET_ERROR_FAILED;
        return answer.IsMissing() ? QVNET_ERROR_PARAMETER : answer.Put(ack.GetExtBuffer());
    };
    return AskDevice<CDevSerialAck>(nLoginID, MakeSerialRequest(settings, {}), 0, {.nNoAnswer = QVNET_ERROR_FAILED},
                                    judge);
}

uint32_t TunnelProtoRequest(const RequestGateway& gateway, const CTunnelAddress& tunnel, uint8_t nOperation,
                            std::span<const uint8_t> data) {
    const auto request = CTunnelProto::Create();
    request->SetDirect(true);
    request->m_nOperation = nOperation;
    request->m_nTunnelId = static_cast<uint32_t>(std::strtoll(request->GetSerial().c_str(), nullptr, 10));
    request->m_nKind = tunnel.nType;
    request->m_nByte20 = tunnel.nNumber;
    request->WriteBytes(0, data);
    const auto ack = gateway(request).Cast<CTunnelProtoAck>();
    if (!ack) return QVNET_ERROR_NO_ANSWER;
    return TextToInt(ack->GetSubId()) == 0 && ack->m_nOperation == 0 ? kSuccess : QVNET_ERROR_FAILED;
}
