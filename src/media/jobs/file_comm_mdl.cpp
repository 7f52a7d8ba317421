#include "media/jobs/file_comm_mdl.h"

#include <algorithm>
#include <string>
#include <utility>

#include "framework/sdk_data_center.h"
#include "media/jobs/file_job.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/playback_messages.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

CFileCommMdl::CFileCommMdl(int32_t nHandle, int32_t nLoginId) : CSDKMediaMdl(nHandle, nLoginId, 1) {
    for (const uint8_t nCommand :
         {CDevUpgrageAck::kCommand, CImExDevConfigAck::kCommand, CIDVRDownloadAck::kCommand, CPlaybackData::kCommand}) {
        SetStreamKey(std::to_string(nCommand), kStream);
    }
}

CFileCommMdl::~CFileCommMdl() = default;

// The job holds its module, so here the two are parted.
void CFileCommMdl::Stop() {
    std::unique_lock lock(m_jobMutex);
    m_bStopped = true;
    const auto job = std::exchange(m_job, nullptr);
    lock.unlock();

    GetGate().Shut();
    if (job) job->Close();
    CEventDriver::Stop();
}

void CFileCommMdl::StopJob(bool bFreeHandle) {
    const auto job = GetJob();
    if (job) {
        job->OnStop();
        std::unique_lock lock(m_jobMutex);
        m_nLastStopped = std::max(m_nLastStopped.load(), job->m_nNumber);
        lock.unlock();
        job->Close();
    }
    if (bFreeHandle) CSDKDataCenter::GetInstance().FreeHandle(kFileModule, GetModuleId());
    GetGate().AwaitEmpty();
}

bool CFileCommMdl::SetJob(CRefPtr<CFileJob> job) {
    ClearStreamQueue(kStream);
    m_bGap = false;
    std::lock_guard lock(m_jobMutex);
    if (m_bStopped) return false;
    std::swap(m_job, job);  // the old one is let go after the lock
    return true;
}

CRefPtr<CFileJob> CFileCommMdl::GetJob() const {
    std::lock_guard lock(m_jobMutex);
    return m_job;
}

CPduRef CFileCommMdl::DealApiRequest(const CPduRef& request, bool bWait) {
    const bool bServed =
        request.Cast<CDevRecordVideo>() || request.Cast<CDevStopPlayback>() || request.Cast<CIDVRDownload>();
    return bServed ? SendToDevice(request, bWait) : nullptr;
}

void CFileCommMdl::DealPdu(const CPduRef& pdu) {
    const auto job = pdu->IsStream() ? GetJob() : nullptr;
    if (!job) return;
    if (m_bGap.exchange(false)) {
        job->OnGap();
    } else {
        job->OnMessage(pdu);
    }
}

// The job hears of it on the stream's thread, behind whatever it is reporting there. A message that means nothing to it
// sees to it that this thread runs once more.
void CFileCommMdl::OnStreamOverflow(int32_t) {
    if (m_bGap.exchange(true)) return;
    ClearStreamQueue(kStream);
    const auto nudge = CIDVRDownload::Create();
    nudge->SetStream(true);
    PushStreamPdu(nudge);
}

int32_t CFileCommMdl::OnEvent(uint32_t, EEventKind) {
    const auto job = GetJob();
    return job ? job->Step() : 0;
}
