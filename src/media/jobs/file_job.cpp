#include "media/jobs/file_job.h"

#include <utility>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/login_caps.h"
#include "runtime/callback_threads.h"
#include "runtime/data_center_ex.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

CFileJob::CFileJob(CFileCommMdl& module, FileParam param)
    : m_param(std::move(param)), m_module(&module), m_nNumber(++module.m_nJobs) {}

void CFileJob::Close() {
    m_bRunning = false;
    OnClose();
}

bool CFileJob::Fail(uint32_t nError) {
    CSDKDataCenterEx::SetLastError(nError);
    return false;
}

void CFileJob::BeginSteps(uint32_t nDelayMs) {
    m_module->AddEvent(CFileCommMdl::kStepEvent, nDelayMs);
    if (nDelayMs == 0) m_module->UpdateEvent(CFileCommMdl::kStepEvent, 0);
}

// --- The device

CPduRef CFileJob::Ask(const CPduRef& request) {
    const CPduRef answer = GetAnswer(request);
    return answer && answer->GetSubId() == "0" ? answer : nullptr;
}

CRefPtr<CInterPdu> CFileJob::CallMethod(const CRefPtr<CInterPdu>& call, int32_t nWaitMs) {
    const auto device = CSDKDeviceInfo::Find(GetLoginId());
    if (!call || !device || !SpeaksF6(GetLoginId(), *device)) return nullptr;
    call->SetTimeout(nWaitMs);
    const auto answer = GetAnswer(call).Cast<CInterPdu>();
    return answer && answer->m_nResult >= 0 ? answer : nullptr;
}

// --- The application

void CFileJob::ReportProgress(int64_t nTotal, int64_t nPosition) {
    if (!m_param.cbProgress) return;
    CallApplication(
        [&] { m_param.cbProgress(GetHandle(), static_cast<int32_t>(nTotal), static_cast<int32_t>(nPosition)); });
}

void CFileJob::ReportAsEvent(int64_t nTotal, int64_t nPosition) {
    if (!m_param.cbProgress) return;
    ++m_nWaitingEvents;
    const bool bPosted = CCallbackThreads::Events().Post(GetLoginId(), [self = CRefPtr(this), nTotal, nPosition] {
        --self->m_nWaitingEvents;
        self->ReportProgress(nTotal, nPosition);
    });
    if (!bPosted) --m_nWaitingEvents;
}
