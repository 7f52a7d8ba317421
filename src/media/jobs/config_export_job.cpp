#include "media/jobs/config_export_job.h"

#include <utility>

#include "media/jobs/config_block.h"
#include "runtime/threads.h"

CConfigExportJob::CConfigExportJob(CFileCommMdl& module, FileParam param, int32_t nType)
    : CFileJob(module, std::move(param)), m_nType(static_cast<uint8_t>(nType)) {
    m_bRunning = true;
}

// The file is made only when the device has agreed, and by then its first blocks may be here.
bool CConfigExportJob::Start() {
    const auto request = CImExDevConfig::Create();
    request->m_nOperation = CImExDevConfig::kExport;
    request->m_nFileKind = m_nType;
    HoldMessages();
    const auto answer = Ask(request).Cast<CImExDevConfigAck>();
    if (answer && answer->m_nRefused == 1) return Fail(QVNET_ERROR_NOT_SUPPORTED);
    if (answer && m_file.Open(m_param.strFilePath.c_str(), "w+b")) {
        ReleaseMessages();
        return true;
    }
    OnStop();  // what the device sends would get into the next export
    return answer ? false : Fail(QVNET_ERROR_NO_ANSWER);
}

void CConfigExportJob::OnStop() {
    const auto request = CImExDevConfig::Create();
    request->m_nOperation = CImExDevConfig::kStopExport;
    // Waiting keeps a logout from overtaking it. A thread of the library may be the one that has to carry it.
    if (AX_OS::IsLibraryThread()) {
        Post(request);
    } else {
        Ask(request);
    }
}

void CConfigExportJob::OnMessage(const CoreFrame::CPduRef& pdu) {
    const auto answer = pdu.Cast<CImExDevConfigAck>();
    if (answer && answer->IsOfExport() && m_file.IsOpen()) OnConfigExportData(*answer);
}

void CConfigExportJob::OnConfigExportData(const CImExDevConfigAck& answer) {
    constexpr uint8_t kNoData = 1;
    constexpr uint8_t kLast = 3;
    if (answer.m_nRefused == 1) {
        m_file.Close();
        m_bRunning = false;
        return ReportAsEvent(0, 0);
    }
    if (answer.m_nState == kNoData) return;
    if (answer.m_nOperation != CImExDevConfig::kExport || answer.m_nState == kLast) return Finish();
    TakeBlock(answer.GetExtBuffer());
}

void CConfigExportJob::TakeBlock(std::span<const uint8_t> bytes) {
    // An application that doesn't keep up misses some progress, so that the queue of events has room for the end.
    constexpr size_t kMaxWaitingReports = 4096;
    if (bytes.empty()) return;
    const auto block = CConfigFileBlock::Read(bytes);
    if (!block) {
        m_bComplete = false;
        return;
    }
    m_nTotal = block->nTotalSize;
    m_nDone += static_cast<int64_t>(block->data.size());
    if (!m_file.Write(block->data.data(), block->data.size())) m_bComplete = false;
    if (CountWaitingEvents() < kMaxWaitingReports) ReportAsEvent(m_nTotal, m_nDone);
}

void CConfigExportJob::OnGap() {
    if (!m_file.IsOpen()) return;
    m_bComplete = false;
    Finish();
}

void CConfigExportJob::Finish() {
    const bool bStored = m_file.Close();
    ReportAsEvent(m_nTotal,
                  bStored && m_bComplete && m_nDone >= m_nTotal ? QVNET_TRANSFER_DONE : QVNET_TRANSFER_FAILED);
}
