#include "media/jobs/face_export_job.h"

#include <utility>

#include "device/requests/f6_message_calls.h"

CFaceExportJob::CFaceExportJob(CFileCommMdl& module, FileParam param, const CFaceTransferInfo& transfer,
                               CCallbackPair<FaceExportCallBack> cbData)
    : CFaceJob(module, std::move(param), kStepPauseMs), m_transfer(transfer), m_cbData(cbData) {}

bool CFaceExportJob::Prepare() {
    return m_param.strFilePath.empty() || m_file.Open(m_param.strFilePath.c_str(), "w+b");
}

int32_t CFaceExportJob::Step() {
    constexpr int32_t kBlocksOfStep = 2;
    for (int32_t i = 0; i < kBlocksOfStep && m_bRunning; ++i) {
        if (!FetchBlock()) m_bRunning = false;
    }
    return m_bRunning ? m_nPauseMs : 0;
}

uint32_t CFaceExportJob::TellEnd() {
    return CallEndMethod(CF6JsonFaceExportEnd(m_transfer.nId), "FaceAlignment.exportFinish");
}

// False after the last one, which reaches the total or is empty, and after a failure.
bool CFaceExportJob::FetchBlock() {
    const auto answer =
        CallMethod(MakeF6Call(CF6JsonFaceExportNext(m_transfer.nId), "FaceAlignment.exportNext"), kBlockWaitMs);
    if (!m_bRunning) return false;
    const auto block = answer ? answer->GetTailData() : std::span<const uint8_t>();
    const bool bStored = answer && Store(block);
    if (bStored && !block.empty() && m_nDone != m_transfer.nTotal) {
        ReportBlock(block, m_transfer.nTotal, m_nDone);
        return true;
    }
    // Who hears of the end may use the file at once.
    if (m_file.Close() && bStored) {
        ReportBlock(block, m_transfer.nTotal, m_transfer.nTotal);
    } else {
        ReportBlock({}, 0, 0);
    }
    return false;
}

bool CFaceExportJob::Store(std::span<const uint8_t> block) {
    constexpr size_t kMaxBlock = 256 * 1024;
    m_nDone += std::ssize(block);
    if (block.size() > kMaxBlock || m_nDone > INT32_MAX) return false;
    return m_param.strFilePath.empty() || m_file.Write(block.data(), block.size());
}

void CFaceExportJob::ReportBlock(std::span<const uint8_t> block, int32_t nTotal, int64_t nPosition) {
    static constexpr uint8_t kNothing = 0;  // applications hand the pointer on without a look at the length
    CallApplication([&] {
        m_cbData(GetHandle(), block.empty() ? &kNothing : block.data(), static_cast<int32_t>(block.size()), nTotal,
                 static_cast<int32_t>(nPosition));
    });
}
