#include "media/jobs/face_import_job.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "device/requests/f6_message_calls.h"

CFaceImportJob::CFaceImportJob(CFileCommMdl& module, FileParam param, const CFaceTransferInfo& transfer)
    : CFaceJob(module, std::move(param), kStepPauseMs), m_transfer(transfer) {}

int32_t CFaceImportJob::Step() {
    const bool bSent = m_bRunning && SendBlock();
    if (!m_bRunning) return 0;
    const bool bGoesOn = bSent && m_nDone < m_transfer.nTotal;
    if (!bGoesOn) {
        m_bRunning = false;
        m_file.Close();
    }
    ReportProgress(bSent ? m_transfer.nTotal : 0, bSent ? m_nDone : 0);
    return bGoesOn ? m_nPauseMs : 0;
}

uint32_t CFaceImportJob::TellEnd() {
    return CallEndMethod(CF6JsonFaceImportEnd(m_transfer.nId), "FaceAlignment.importFinish");
}

// False also for a file that has become shorter than announced.
bool CFaceImportJob::SendBlock() {
    constexpr int32_t kBlockSize = 30720;
    std::vector<uint8_t> block(static_cast<size_t>(std::min(kBlockSize, m_transfer.nTotal - m_nDone)));
    block.resize(m_file.Read(block.data(), block.size()));
    const auto call = MakeF6Call(CF6JsonFaceImportNext(m_transfer.nId, block.size()), "FaceAlignment.importNext");
    if (block.empty() || !call) return false;
    call->SetTailData(block);
    m_nDone += static_cast<int32_t>(block.size());
    return !CallMethod(call, kBlockWaitMs).IsNull();
}
