#include "media/jobs/config_import_job.h"

#include <array>

#include "media/jobs/config_block.h"
#include "runtime/log_writer.h"

namespace {

enum EImportState : uint8_t { kImportReady = 4, kImportRefused = 5, kImportDone = 6, kImportThirdResult = 8 };

// Empty for a path without a folder.
std::string_view GetFileName(std::string_view strPath) {
    const size_t nSeparator = strPath.find_last_of("/\\");
    return nSeparator == std::string_view::npos ? std::string_view() : strPath.substr(nSeparator + 1);
}

}  // namespace

bool CConfigImportJob::Start() {
    const auto answer = Ask(MakeRequest(CImExDevConfig::kStart)).Cast<CImExDevConfigAck>();
    if (!answer) return Fail(QVNET_ERROR_NO_ANSWER);
    if (answer->m_nState == kImportRefused) return Fail(QVNET_ERROR_NOT_SUPPORTED);
    if (answer->m_nState != kImportReady) return false;
    if (!m_file.Open(m_param.strFilePath.c_str(), "rb")) {
        WriteLog("CFileCommMdl::ConfigUpload can't open file %s.", m_param.strFilePath.c_str());
        return Fail(QVNET_ERROR_FILE);
    }
    m_bRunning = true;
    BeginSteps();
    return true;
}

int32_t CConfigImportJob::Step() {
    if (!m_bRunning) return 0;
    std::array<uint8_t, CConfigFileBlock::kMaxData> data;
    const size_t nRead = m_file.Read(data.data(), data.size());
    const bool bSent = nRead == 0 || SendBlock({data.data(), nRead});
    if (bSent && nRead == data.size()) return kStepPauseMs;
    if (!m_bRunning) return 0;  // stopped from inside the report: the device must not take the file

    const int32_t nResult = bSent && m_file.Tell() == m_file.GetSize() ? AskResult() : QVNET_TRANSFER_FAILED;
    m_file.Close();
    m_bRunning = false;
    ReportProgress(0, nResult);
    return 0;
}

AX_OS::CRefPtr<CImExDevConfig> CConfigImportJob::MakeRequest(CImExDevConfig::EStep eStep) const {
    const auto request = CImExDevConfig::Create();
    request->m_nOperation = CImExDevConfig::kImport;
    request->m_nFileKind = m_nType;
    request->m_nStep = eStep;
    request->m_nData = eStep == CImExDevConfig::kStart ? 0 : 1;
    return request;
}

bool CConfigImportJob::SendBlock(std::span<const uint8_t> data) {
    const CConfigFileBlock block{.nTotalSize = static_cast<uint32_t>(m_file.GetSize()),
                                 .strFileName = GetFileName(m_param.strFilePath),
                                 .nNumber = m_file.GetReadCount() - 1,
                                 .data = data};
    const auto request = MakeRequest(CImExDevConfig::kData);
    request->WriteBytes(0, block.Write());
    request->SetTimeout(kSendWaitMs);
    if (!Ask(request)) return false;
    ReportProgress(m_file.GetSize(), m_file.Tell());
    return true;
}

// Ends the file, and gives the position of the last report.
int32_t CConfigImportJob::AskResult() {
    const auto answer = Ask(MakeRequest(CImExDevConfig::kEnd)).Cast<CImExDevConfigAck>();
    switch (answer ? answer->m_nState : 0) {
        case kImportDone:
            return QVNET_TRANSFER_DONE;
        case kImportThirdResult:
            return QVNET_TRANSFER_REFUSED;
        default:
            return QVNET_TRANSFER_FAILED;
    }
}
