// What becomes of each message. A row either names what is done with many commands or has a handler of its own.
#include <algorithm>
#include <iterator>

#include "device/connection/device_comm_mdl.h"
#include "protocol/alarm_messages.h"
#include "protocol/control_messages.h"
#include "protocol/media_messages.h"
#include "protocol/playback_messages.h"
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
        // Anybody can register. Until a device has accepted a login, nothing that it says is kept or read.
        if (!m_bAccepted && frame->GetCommand() != CDvripLoginAck::kCommand) return;
        if (!Offer(&CDeviceFeature::OnFrame, frame, nClientId)) AckDispatch(frame, nClientId);
    } else {
        CInterOnDisconnect(pdu);
    }
}

// --- Requests for the device

struct CDeviceCommMdl::RequestRow {
    uint8_t nCommand;
    ESendMode eMode;
    uint8_t nTypeByte;  // of the header: answers repeat it, so that requests of other types needn't wait
    void (CDeviceCommMdl::*pHandler)(const Request&);

    constexpr RequestRow(uint8_t nCommand_, ESendMode eMode_, uint8_t nTypeByte_ = 0)
        : nCommand(nCommand_), eMode(eMode_), nTypeByte(nTypeByte_), pHandler(nullptr) {}
    constexpr RequestRow(uint8_t nCommand_, void (CDeviceCommMdl::*pHandler_)(const Request&))
        : nCommand(nCommand_), eMode(kPlain), nTypeByte(0), pHandler(pHandler_) {}
};

void CDeviceCommMdl::SendOut(const Request& request) {
    static constexpr RequestRow kRows[] = {
        {CDevAlarmoutOnOff::kCommand, kAskDevice},
        {CAlarmDeploy::kCommand, kAskDevice},
        {CTimeManage::kCommand, kAskDevice},
        {CInfoRefresh::kCommand, kAskDevice},
        {CDevControl::kCommand, kAskDevice},
        {CDevDealInfo::kCommand, kConfirm},
        {CSetIFrame::kCommand, kConfirm},
        {CDevDSPCapacity::kCommand, kAskDevice},
        {CNVRSearch::kCommand, kConfirm},
        {CIPCOperate::kCommand, kAskDevice},
        {CNetKeyControl::kCommand, kConfirm},
        {CDevStatus::kCommand, kAskDevice, 8},
        {CDevQueryLog::kCommand, kAskDevice},
        {CDevConfigInfo::kCommand, kAskDevice, 16},
        {CDevSystemInfo::kCommand, kAskDevice, 8},
        {CDevQueryRecord::kCommand, kAskDevice},
        {CDevAccount::kCommand, kAskDevice},
        {CDevChannelName::kCommand, kAskDevice, 8},
        {CDevConfigSet::kCommand, kAskDevice},
        {CRecordControl::kCommand, kConfirm},
        {CSetChannelName::kCommand, kConfirm},
        {CRecordTimeControl::kCommand, kConfirm},
        {CDevPausePlayback::kCommand, kConfirm},
        {CDevProtocal::kCommand, kAskDevice},
        {CDvripLogin::kCommand, &CDeviceCommMdl::LoginReq},
        {CIAlarmFile::kCommand, kAskDevice},
        {CJsonF5Config::kCommand, kAskDevice},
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
        {CDevAlarmoutOnOffAck::kCommand, CDevAlarmoutOnOff::kCommand},
        {CTimeManageAck::kCommand, CTimeManage::kCommand},
        {CInfoRefreshAck::kCommand, CInfoRefresh::kCommand},
        {CDevControlAck::kCommand, CDevControl::kCommand},
        {CDevDealInfoAck::kCommand, CDevDealInfo::kCommand},
        {CDevDSPCapacityAck::kCommand, CDevDSPCapacity::kCommand},
        {kReply, CNVRSearchAck::kCommand, &CDeviceCommMdl::OnNVRSearchAck},
        {kReply, CIPCOperateAck::kCommand, &CDeviceCommMdl::OnIPCOperateAck},
        {CNetKeyControlAck::kCommand, CNetKeyControl::kCommand},
        {kReply, CDvripLoginAck::kCommand, &CDeviceCommMdl::LoginPop},
        {kReply, CDevStatusAck::kCommand, &CDeviceCommMdl::OnDevStatusAck},
        {kReply, CDevQueryLogAck::kCommand, &CDeviceCommMdl::OnQueryLogAck},
        {CDevConfigInfoAck::kCommand, CDevConfigInfo::kCommand, 16},
        {CDevSystemInfoAck::kCommand, CDevSystemInfo::kCommand, 8},
        {CDevAccountAck::kCommand, CDevAccount::kCommand},
        {CDevQueryRecordAck::kCommand, CDevQueryRecord::kCommand},
        {CDevChannelNameAck::kCommand, CDevChannelName::kCommand, 8},
        {CDevConfigSetAck::kCommand, CDevConfigSet::kCommand},
        {CAlarmDeployAck::kCommand, CAlarmDeploy::kCommand},
        {CDevProtocalAck::kCommand, CDevProtocal::kCommand},
        {kReply, CRelateLoginAck::kCommand, &CDeviceCommMdl::OnRelateLoginAck},
        {CIAlarmFileAck::kCommand, CIAlarmFile::kCommand},
        {CJsonF5ConfigAck::kCommand, CJsonF5Config::kCommand},
        {kReply, CF6ProtocolAck::kCommand, &CDeviceCommMdl::OnF6ProtocolAck},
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
