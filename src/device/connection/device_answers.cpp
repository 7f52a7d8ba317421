// Answers that need more than a row in the tables of device_dispatch.cpp.
#include "device/connection/device_comm_mdl.h"
#include "protocol/control_messages.h"
#include "runtime/text.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

// Answers a question, or is the device's sign of life or an alarm state.
void CDeviceCommMdl::OnDevStatusAck(const Answer& answer) {
    if (NormalAck(answer, CDevStatus::kCommand, 8)) return;
    answer->SetDirect(true);
    PostToApi(answer);
}

// A device that speaks up on a sub-link will go on doing so.
void CDeviceCommMdl::OnSubLinkStatus(uint32_t nSlot) {
    if (nSlot >= kSlots) return;
    if (const auto link = GetLink(static_cast<ESlot>(nSlot)).Cast<CSDKTcpClient>()) link->EnableHeartbeat(true);
}

void CDeviceCommMdl::OnRelateLoginAck(const Answer& answer) {
    constexpr uint8_t kSecond = 5;
    const auto claim = answer.Cast<CRelateLoginAck>();
    if (!claim) return;
    const Link link = GetLink(claim->m_nLinkType == kSecond ? kSecondSubLink : kFirstSubLink);
    const bool bAccepted = claim->m_nResult == 0 || claim->m_nResult == 2;
    if (link) link->SetConState(bAccepted ? CVideoChannel::kClaimed : CVideoChannel::kRefused);
}

// Answers a request, or reports what has come of one.
void CDeviceCommMdl::OnIPCOperateAck(const Answer& answer) {
    constexpr size_t kReportSize = 16;
    const bool bReport = answer->GetExtBuffer().size() == kReportSize;
    if (bReport || !NormalAck(answer, CIPCOperate::kCommand, 0)) PostToApi(answer);
}

// A log comes in pieces. Some devices send a long one only when they are asked for it.
void CDeviceCommMdl::OnQueryLogAck(const Answer& answer) {
    constexpr size_t kLongPiece = 2048;
    constexpr CPendingRequests::Key kQuery{CDevQueryLog::kCommand, 0};
    const auto piece = answer.Cast<CDevQueryLogAck>();
    // The pieces belong to the request, so those of a log that was given up never get into the next one.
    const CPduRef request = piece ? m_pending.Peek(kQuery) : nullptr;
    if (!request) return;
    const auto nRequest = static_cast<uint32_t>(TextToInt(request->GetSerial()));
    const auto pieces = m_fragments.Add({piece->GetCommand(), nRequest}, answer, {.nBytes = piece->m_nTotalLength});
    if (pieces.empty()) {
        // What nobody waits for any more may end here, or its rest would come behind the next log's beginning.
        const bool bAskForMore =
            piece->m_nByte12 == 0 && piece->GetExtBuffer().size() > kLongPiece && request->HasSynchronize();
        if (bAskForMore) SendToConnection(CDevQueryLog::Create(), kPlain);
        return;
    }

    const auto log = CDevQueryLogAck::Create(0, 0, piece->m_nTotalLength);
    log->m_nTotalLength = piece->m_nTotalLength;
    log->m_nByte12 = piece->m_nByte12;
    log->m_nByte16 = piece->m_nByte16;
    for (const auto& part : pieces)
        log->WriteBytes(log->GetExtBuffer().size(), part->GetExtBuffer());
    if (m_pending.Take(kQuery) == request) PostPdu(log, request);
}
