#include "media/jobs/file_download_job.h"

#include "device/requests/f6_message_calls.h"
#include "f6/file_download.h"
#include "runtime/sdk_file.h"

bool CFileDownloadJob::Start() {
    constexpr uint32_t kDelayMs = 100;
    if (m_strRemotePath.empty()) return Fail(QVNET_ERROR_PARAMETER);
    BeginSteps(kDelayMs);
    return true;
}

int32_t CFileDownloadJob::Step() {
    constexpr int32_t kWaitMs = 4000;
    constexpr size_t kMaxSize = 4 << 20;
    const CF6JsonFileDownload message(m_strRemotePath);
    const auto answer = CallMethod(MakeF6Call(message, "FileManager.downloadFile"), kWaitMs);
    if (IsClosed()) return 0;

    const auto data = answer ? answer->GetTailData() : std::span<const uint8_t>();
    const auto nSize = static_cast<int64_t>(data.size());
    if (data.empty() || data.size() > kMaxSize) {
        ReportProgress(0, 0);
    } else if (Save(data)) {
        ReportProgress(nSize, nSize);
        ReportProgress(nSize, QVNET_TRANSFER_DONE);
    } else {
        ReportProgress(nSize, QVNET_TRANSFER_FAILED);
    }
    return 0;
}

bool CFileDownloadJob::Save(std::span<const uint8_t> data) const {
    CSDKFile file;
    return file.Open(m_param.strFilePath.c_str(), "w+b") && file.Write(data.data(), data.size()) && file.Close();
}
