// What becomes of each message. A row either names what is done with many commands or has a handler of its own.
#include <algorithm>
#include <iterator>

#include "device/connection/device_comm_mdl.h"
#include "runtime/diagnostics.h"

using CoreFrame::CPduRef;

namespace {

template <class Row, class Match>
const Row* FindRow(const Row* pBegin, const Row* pEnd, Match match) {
    const Row* const pRow = std::find_if(pBegin, pEnd, match);
    return pRow == pEnd ? nullptr : pRow;
}

}  // namespace

void CDeviceCommMdl::DealPdu(const CPduRef& pdu) {
    if (const auto request = pdu.Cast<IDvripRequst>()) {
        if (!Offer(&CDeviceFeature::OnRequest, request)) SendOut(request);
    } else if (const auto message = pdu.Cast<CInterPdu>()) {
        if (!Offer(&CDeviceFeature::OnInnerMessage, message)) DealInterPdu(message);
    }
}

void CDeviceCommMdl::OnNetPacket(CPduRef pdu, ISDKConnection*, uint32_t nClientId) {
    if (const auto frame = pdu.Cast<CDvripPDU>()) {
        if (!Offer(&CDeviceFeature::OnFrame, frame, nClientId)) AckDispatch(frame, nClientId);
    } else {
        CInterOnDisconnect(pdu);
    }
}

// --- Requests for the device

struct CDeviceCommMdl::RequestRow {
    uint8_t nCommand;
    ESendMode eMode;
    uint8_t
        nTypeByte;  // of the header: answers repeat it, and so requests of different types don't wait for each other
    void (CDeviceCommMdl::*pHandler)(const Request&);

    constexpr RequestRow(uint8_t nCommand_, ESendMode eMode_, uint8_t nTypeByte_ = 0)
        : nCommand(nCommand_), eMode(eMode_), nTypeByte(nTypeByte_), pHandler(nullptr) {}
    constexpr RequestRow(uint8_t nCommand_, void (CDeviceCommMdl::*pHandler_)(const Request&))
        : nCommand(nCommand_), eMode(kPlain), nTypeByte(0), pHandler(pHandler_) {}
};

void CDeviceCommMdl::SendOut(const Request& request) {
    static constexpr RequestRow kRows[] = {
        {0x1B, kAskDevice},
        {0x23, kAskDevice},
        {0x24, kAskDevice},
        {0x31, kAskDevice},
        {0x60, kAskDevice},
        {0x61, kConfirm},
        {0x80, kConfirm},
        {0x83, kAskDevice},
        {0x90, kConfirm},
        {0x91, kAskDevice},
        {0x99, kConfirm},
        {0xA1, kAskDevice, 8},
        {0xA2, kAskDevice},
        {0xA3, kAskDevice, 16},
        {0xA4, kAskDevice, 8},
        {0xA5, kAskDevice},
        {0xA6, kAskDevice},
        {0xA8, kAskDevice, 8},
        {0xC1, kAskDevice},
        {0xC5, kConfirm},
        {0xC6, kConfirm},
        {0xCA, kConfirm},
        {0xCC, kConfirm},
        {0xCD, kAskDevice},
        {0xD2, &CDeviceCommMdl::LoginReq},
        {0xF2, kAskDevice},
        {0xF5, kAskDevice},
    };
    const uint8_t nCommand = request->GetCommand();
    const auto* const pRow = FindRow(std::begin(kRows), std::end(kRows),
                                     [nCommand](const RequestRow& row) { return row.nCommand == nCommand; });
    if (!pRow) {
        DebugLine("CDeviceCommMdl Drop unknown DvripPacket before sendout, id = %d.\n", nCommand);
    } else if (pRow->pHandler) {
        (this->*pRow->pHandler)(request);
    } else if (IsP2P()) {
        AnswerItself(request, -2);  // there is nothing to send it over
    } else {
        SendToConnection(request, pRow->eMode, pRow->nTypeByte);
    }
}

struct CDeviceCommMdl::InnerRow {
    EInnerId nInnerId;
    void (CDeviceCommMdl::*pHandler)(const AX_OS::CRefPtr<CInterPdu>&);
};

void CDeviceCommMdl::DealInterPdu(const AX_OS::CRefPtr<CInterPdu>& message) {
    static constexpr InnerRow kRows[] = {
        {kInterDeviceReConnect, &CDeviceCommMdl::Reconnect},
        {kInterF6Common, &CDeviceCommMdl::SendF6Request},
    };
    const uint32_t nInnerId = message->GetInnerId();
    const auto* const pRow =
        FindRow(std::begin(kRows), std::end(kRows), [=](const InnerRow& row) { return row.nInnerId == nInnerId; });
    if (pRow) (this->*pRow->pHandler)(message);
}

// --- Frames from the device

struct CDeviceCommMdl::AnswerRow {
    EFrameKind eKind;  // a reply, or what the device sends of its own accord
    uint8_t nCommand;
    uint8_t nRequest;  // that it answers
    uint8_t nTypeByte;
    void (CDeviceCommMdl::*pHandler)(const Answer&);

    constexpr AnswerRow(uint8_t nCommand_, uint8_t nRequest_, uint8_t nTypeByte_ = 0)
        : eKind(kReply), nCommand(nCommand_), nRequest(nRequest_), nTypeByte(nTypeByte_), pHandler(nullptr) {}
    constexpr AnswerRow(EFrameKind eKind_, uint8_t nCommand_, void (CDeviceCommMdl::*pHandler_)(const Answer&))
        : eKind(eKind_), nCommand(nCommand_), nRequest(0), nTypeByte(0), pHandler(pHandler_) {}
};

void CDeviceCommMdl::AckDispatch(const Answer& frame, uint32_t nSlot) {
    static constexpr AnswerRow kRows[] = {
        {0x1B, 0x1B},
        {0x24, 0x24},
        {0x31, 0x31},
        {0x60, 0x60},
        {0x61, 0x61},
        {0x83, 0x83},
        {kReply, 0x90, &CDeviceCommMdl::OnNVRSearchAck},
        {kReply, 0x91, &CDeviceCommMdl::OnIPCOperateAck},
        {0x99, 0x99},
        {kReply, 0xB0, &CDeviceCommMdl::LoginPop},
        {kReply, 0xB1, &CDeviceCommMdl::OnDevStatusAck},
        {kReply, 0xB2, &CDeviceCommMdl::OnQueryLogAck},
        {0xB3, 0xA3, 16},
        {0xB4, 0xA4, 8},
        {0xB5, 0xA6},
        {0xB6, 0xA5},
        {0xB8, 0xA8, 8},
        {0xC1, 0xC1},
        {0xE3, 0x23},
        {0xE4, 0xCD},
        {kReply, 0xF1, &CDeviceCommMdl::OnRelateLoginAck},
        {0xF2, 0xF2},
        {0xF5, 0xF5},
        {kReply, 0xF6, &CDeviceCommMdl::OnF6ProtocolAck},
    };
    const uint8_t nCommand = frame->GetCommand();
    const int32_t nKind = frame->GetPduKind();
    if (nCommand == CDevStatusAck::kCommand && nSlot != kMainLink) return OnSubLinkStatus(nSlot);
    const auto* const pRow = FindRow(std::begin(kRows), std::end(kRows), [=](const AnswerRow& row) {
        return row.nCommand == nCommand && row.eKind == nKind;
    });
    if (!pRow) return;
    if (pRow->pHandler) return (this->*pRow->pHandler)(frame);
    if (!NormalAck(frame, pRow->nRequest, pRow->nTypeByte)) {
        DebugLine("[Konetsdk]CDeviceCommMdl::NormalAck nCmdId = %d, find no request.\n", pRow->nRequest);
    }
}

bool CDeviceCommMdl::NormalAck(const Answer& answer, uint32_t nRequest, uint8_t nTypeByte) {
    uint8_t nType = 0;
    if (nTypeByte != 0) answer->ReadBytes(nTypeByte, {&nType, 1}, kFrameHeader);
    const CPduRef request = m_pending.Take({nRequest, nType}, answer.Get());
    if (!request) return false;
    PostPdu(answer, request);
    return true;
}
