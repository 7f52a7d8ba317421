#include "device/features/file_transfers.h"

#include <algorithm>
#include <utility>

#include "framework/sdk_data_center.h"
#include "runtime/log_writer.h"
#include "transport/sdk_clients.h"

using AX_OS::CRefPtr;

namespace {

// Of the header. An import and an export wait for their answers side by side.
constexpr uint8_t kOperationByte = 8;

}  // namespace

CFileTransfers::CFileTransfers(IDeviceConnection& connection)
    : CDeviceFeature(connection),
      m_keys(
          connection, [this](const Request& start) { SendStart(start); },
          [this](const Request& stop) { m_connection.SendToConnection(stop, kConfirm); }) {}

bool CFileTransfers::OnRequest(const Request& request) {
    const uint8_t nCommand = request->GetCommand();
    if (nCommand != CDevUpgrage::kCommand && nCommand != CImExDevConfig::kCommand &&
        nCommand != CIDVRDownload::kCommand) {
        return false;
    }
    if (m_connection.IsP2P()) {
        m_connection.AnswerItself(request, -2);
    } else if (const auto upgrade = request.Cast<CDevUpgrage>()) {
        OnSetSendQueueReq(upgrade);
    } else if (const auto config = request.Cast<CImExDevConfig>()) {
        config->m_nOperation == CImExDevConfig::kImport ? OnImExConfigSubReq(config) : OnImExConfigReq(config);
    } else if (const auto download = request.Cast<CIDVRDownload>()) {
        OnIDVRDownloadReq(download);
    }
    return true;
}

bool CFileTransfers::OnFrame(const Answer& frame, uint32_t) {
    switch (frame->GetCommand()) {
        case CDevUpgrageAck::kCommand:
            if (const auto answer = frame.Cast<CDevUpgrageAck>()) OnUpgradeDeviceAck(answer);
            return true;
        case CImExDevConfigAck::kCommand:
            if (const auto answer = frame.Cast<CImExDevConfigAck>()) OnImExConfigAck(answer);
            return true;
        case CIDVRDownloadAck::kCommand:
            OnDataOf(&Requesters::strDownload, frame);
            return true;
        default:
            return false;
    }
}

void CFileTransfers::OnSessionDropped() {
    if (m_bAwaitsVerdict && IsEndUntaken()) {
        // Its sender has done its part, and the device will never say anything.
        const auto failure = CDevUpgrageAck::Create();
        failure->m_strText = "error";
        PostTo(&Requesters::strUpgrade, failure);
    }
    m_bAwaitsVerdict = m_bEndOnItsWay = false;
    m_keys.Clear();
    std::lock_guard lock(m_mutex);
    m_requesters = {};
}

// --- Firmware

// The blocks are sent without waiting for the device, so the link's queue must hold them all.
void CFileTransfers::OnSetSendQueueReq(const CRefPtr<CDevUpgrage>& request) {
    if (request->m_nStep == CDevUpgrage::kStart) {
        SetRequester(&Requesters::strAnnounced, request->GetSrcCommMdl());
        m_bEndOnItsWay = false;
        SetSendQueueMax(request->m_nFileSize / CDevUpgrage::kBlockSize);
        m_bQueueFitted = true;
        m_connection.SendToConnection(request, kAskDevice);
        return;
    }
    // The blocks name nobody: those of another file would get into the one that the device takes.
    if (request->GetSrcCommMdl() != GetRequester(&Requesters::strUpgrade)) {
        return m_connection.AnswerItself(request, kTransportWrongState);
    }
    // Its sender has to know whether a full queue has refused it, or there is no link any more.
    const int32_t nResult = m_connection.SendToConnection(request, kPlain);
    m_connection.AnswerItself(request, std::min(nResult, 0));
    if (request->m_nStep != CDevUpgrage::kEnd || nResult <= 0) return;
    m_bEndOnItsWay = true;
    ResetSendQueue();
}

void CFileTransfers::OnUpgradeDeviceAck(const CRefPtr<CDevUpgrageAck>& answer) {
    if (const auto start = m_connection.GetPending().Take({CDevUpgrage::kCommand, 0}, answer.Get())) {
        if (answer->IsAccepted()) {
            SetRequester(&Requesters::strUpgrade, start->GetSrcCommMdl());
            m_bAwaitsVerdict = true;
        }
        SetRequester(&Requesters::strAnnounced, {});
        m_connection.Post(answer, start);
        return;
    }
    if (answer->IsDone() || answer->HasFailed()) m_bAwaitsVerdict = false;
    const CDeviceCommInfo info = m_connection.GetDeviceInfo();
    WriteLog("CDeviceCommMdl::OnUpgradeDeviceAck %s:%u, %d, %d", info.strAddress.c_str(), info.nPort, answer->m_nState,
             answer->m_nPosition);
    PostTo(&Requesters::strUpgrade, answer);
}

// From the announcement to the device's verdict, unless the application gives its handle up before.
bool CFileTransfers::IsUpgrading() const {
    const auto exists = [this](Requester pRequester) {
        return CSDKDataCenter::GetInstance().FindCommMdl(GetRequester(pRequester));
    };
    return exists(&Requesters::strAnnounced) || (m_bAwaitsVerdict && exists(&Requesters::strUpgrade));
}

// An upgrade that breaks off sends no end, and would leave the link with what may be a tiny queue.
void CFileTransfers::Poll() {
    if (m_bEndOnItsWay && !IsEndUntaken()) m_bEndOnItsWay = false;
    if (m_bQueueFitted && !IsUpgrading()) ResetSendQueue();
}

// A device that has everything may well restart without a verdict.
bool CFileTransfers::IsEndUntaken() const {
    if (!m_bEndOnItsWay) return false;
    const Link link = m_connection.GetLink(kMainLink);
    return link && !link->HasPeerTakenAll();
}

void CFileTransfers::ResetSendQueue() {
    constexpr uint32_t kUsualQueue = 1000;
    m_bQueueFitted = false;
    SetSendQueueMax(kUsualQueue);
}

void CFileTransfers::SetSendQueueMax(uint32_t nMax) {
    if (const auto link = m_connection.GetLink(kMainLink).Cast<CSDKTcpClient>()) {
        link->SetSendQueueMax(static_cast<int32_t>(nMax));
    }
}

// --- The configuration

void CFileTransfers::OnImExConfigReq(const CRefPtr<CImExDevConfig>& request) {
    if (request->m_nOperation != CImExDevConfig::kStopExport) return m_keys.Start(CImExDevConfig::kCommand, request);
    SetRequester(&Requesters::strExport, {});
    m_keys.Stop(CImExDevConfig::kCommand, request);
}

void CFileTransfers::OnImExConfigSubReq(const CRefPtr<CImExDevConfig>& request) {
    const bool bData = request->m_nStep == CImExDevConfig::kData;
    m_connection.SendToConnection(request, bData ? kConfirm : kAskDevice, kOperationByte);
}

// A device need not repeat the operation. But what it marks as a piece of an export never answers an import.
void CFileTransfers::OnImExConfigAck(const CRefPtr<CImExDevConfigAck>& answer) {
    const auto take = [&](uint8_t nOperation) {
        return m_connection.GetPending().Take({CImExDevConfig::kCommand, nOperation}, answer.Get());
    };
    CoreFrame::CPduRef request = answer->IsOfExport() ? nullptr : take(CImExDevConfig::kImport);
    if (!request) request = take(CImExDevConfig::kExport);
    if (request) {
        m_connection.Post(answer, request);
    } else {
        OnDataOf(&Requesters::strExport, answer);
    }
}

// --- The files of an alarm

void CFileTransfers::OnIDVRDownloadReq(const CRefPtr<CIDVRDownload>& request) {
    if (request->m_nStop == 0) return m_keys.Start(CIDVRDownload::kCommand, request);
    SetRequester(&Requesters::strDownload, {});
    m_keys.Stop(CIDVRDownload::kCommand, request);
}

// --- Streams whose data names nobody

void CFileTransfers::SendStart(const Request& request) {
    if (request->GetCommand() == CImExDevConfig::kCommand) {
        SetRequester(&Requesters::strExport, request->GetSrcCommMdl());
        m_connection.SendToConnection(request, kAskDevice, kOperationByte);
    } else {
        SetRequester(&Requesters::strDownload, request->GetSrcCommMdl());
        m_connection.SendToConnection(request, kConfirm);
    }
}

void CFileTransfers::OnDataOf(Requester pRequester, const Answer& frame) {
    if (!PostTo(pRequester, frame)) m_keys.OnStrayData(frame->GetCommand());
}

// --- Requesters

void CFileTransfers::SetRequester(Requester pRequester, std::string strName) {
    std::lock_guard lock(m_mutex);
    m_requesters.*pRequester = std::move(strName);
}

std::string CFileTransfers::GetRequester(Requester pRequester) const {
    std::lock_guard lock(m_mutex);
    return m_requesters.*pRequester;
}

bool CFileTransfers::PostTo(Requester pRequester, const Answer& frame) {
    std::string strName = GetRequester(pRequester);
    if (strName.empty()) return false;
    frame->SetDirect(true);
    frame->SetStream(true);
    frame->AddDstCommMdl(std::move(strName));
    m_connection.Post(frame);
    return true;
}
